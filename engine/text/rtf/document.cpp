/*
 * Reads Rich Text Format into characters, runs of looks, hotwords, fonts and pictures.
 * Reader::read splits the document into raw stretches, braces and backslash words. Words go
 * through apply, which changes the current place, letters or paragraph, and all characters go
 * through add, which sends them where the current place wants them. An opening brace saves
 * letters, place and substitutes, and the closing one restores them. Only the first paragraph's
 * look is handed back.
 */
#include "engine/text/rtf/document.h"

#include "data/rtf-words.h"
#include "platform/text.h"

#include <algorithm>
#include <climits>

namespace engine {
namespace {

using data::RtfEffect, data::RtfWord;

struct Paragraph {
    ParagraphLook look;
    int spacing = 0; // page units from line to line; 0: as the letters want it
    bool hasTab = false, hasTabKind = false, isInTable = false;
};

// Negative lengths become 0. The upper end, 31680, still fits into 16 bits with a sign.
int16_t limited(int length) {
    constexpr int longest = 22 * 1440; // 22 inches, as in word processors
    return static_cast<int16_t>(std::clamp(length, 0, longest));
}

const RtfWord *findWord(std::string_view word) {
    // Built at the first call. Of a word listed twice the first entry stays.
    static const auto words = [] {
        std::unordered_map<std::string_view, const RtfWord *> all;
        for (const RtfWord &each : data::rtfWords) all.emplace(each.word, &each);
        return all;
    }();
    const auto found = words.find(word);
    return found == words.end() ? nullptr : found->second;
}

int hexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    // Setting bit 0x20 makes capitals small: 'B' becomes 'b', 1 behind 'a', which gives 11.
    const int letter = (c | 0x20) - 'a';
    return letter >= 0 && letter < 6 ? letter + 10 : -1;
}

class Reader {
public:
    Reader(const BookFile &book, RtfBooks books, std::string_view document, uint8_t style,
           const ParagraphLook &paragraph)
        : book_(book), books_(books), rest_(document), untouched_{.style = style},
          letters_(untouched_), plain_{.look = paragraph} {
        // The paragraph that plainParagraph goes back to: the field's own, but flush left and
        // without indents. Its other settings, such as the tabs, stay those of the field.
        plain_.look.alignment = textAlignment::left;
        plain_.look.leftIndent = plain_.look.rightIndent = plain_.look.firstIndent = 0;
        first_ = paragraph_ = plain_;
    }

    RtfDocument read(int fontHeight) { // of the field, in whole points
        while (!rest_.empty() && !isAtEnd_ && found_.characters.size() <= longestFieldText) {
            const size_t special = std::min(rest_.find_first_of("\\{}"), rest_.size());
            if (special > 0) {
                addRaw(take(special));
                continue;
            }
            switch (take(1)[0]) {
            case '{':
                // The paragraph is not saved, so what a group sets there holds on after its end.
                groups_.push_back({letters_, place_, substitutes_});
                opensGroup_ = true;
                toSkip_ = 0;
                break;
            case '}': closeGroup(); break;
            default: readWord();
            }
        }
        ParagraphLook &look = found_.paragraph = first_.look;
        // The document counts the first line's indent from the left indent, the field from the
        // edge: 720 and -360 give 360. It has to be worked out before leftIndent is limited.
        look.firstIndent = limited(look.leftIndent + look.firstIndent);
        look.leftIndent = limited(look.leftIndent);
        // From the distance of lines to the nearest step below. For letters of 12 points, which
        // are 240 units, 480 gives 2, 360 gives 1 and 240 gives 0.
        look.spacing = first_.spacing >= 2 * fontHeight ? 2 : 2 * first_.spacing >= 3 * fontHeight ? 1 : 0;
        return std::move(found_);
    }

private:
    enum class Place : uint8_t { text, fonts, colors, picture, resource, nowhere };
    // What holds until a group ends.
    struct Group {
        RtfLetters letters;
        Place place;
        int substitutes;
    };

    std::string_view take(size_t count) {
        const std::string_view taken = rest_.substr(0, count);
        rest_.remove_prefix(taken.size());
        return taken;
    }

    void closeGroup() {
        // A closing brace without an open group is passed over.
        if (groups_.empty()) return;
        const Place closed = place_;
        // For a last font that no semicolon ended. addFont ignores an entry without a name.
        if (closed == Place::fonts) addFont();
        letters_ = groups_.back().letters;
        place_ = groups_.back().place;
        substitutes_ = groups_.back().substitutes;
        groups_.pop_back();
        toSkip_ = 0;
        // Only after the restoring above, so that the picture gets the looks of the text around
        // it. A group nested inside a picture returns to the picture and adds nothing yet.
        if (closed == Place::picture && place_ == Place::text) addPicture();
        opensGroup_ = isOptional_ = false;
        // The end of the outermost group ends the document, whatever follows it.
        isAtEnd_ = groups_.empty();
    }

    // ---- Words ----

    void readWord() {
        const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
        const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
        const auto lengthOf = [&](auto matches) {
            return static_cast<size_t>(std::ranges::find_if_not(rest_, matches) - rest_.begin());
        };
        if (rest_.empty()) return;
        // At least one character, since a sign that is no letter is a word by itself.
        std::string word(take(std::max<size_t>(lengthOf(isLetter), 1)));
        if (word == "*") {
            isOptional_ = true;
            return;
        }
        if (word == "'") return addEscaped(take(2));

        std::optional<int> number;
        if (isLetter(word[0])) {
            std::ranges::transform(word, word.begin(), [](char c) { return static_cast<char>(c | 0x20); });
            // A minus without a digit behind it is not part of the word and stays as text.
            const bool isNegative = rest_.size() > 1 && rest_[0] == '-' && isDigit(rest_[1]);
            if (isNegative) take(1);
            const std::string_view digits = take(lengthOf(isDigit));
            if (!digits.empty()) {
                int value = 0;
                // Sticks at INT_MAX - 1 instead of overflowing: 9999999999 reaches 999999999 after
                // nine digits, and the tenth sets the limit. The value can therefore be negated
                // too.
                for (const char digit : digits)
                    value = value > INT_MAX / 10 - 1 ? INT_MAX - 1 : value * 10 + (digit - '0');
                number = isNegative ? -value : value;
            }
            // One blank ends the word and belongs to it. A second one is text.
            if (!rest_.empty() && (rest_[0] == ' ' || rest_[0] == '\t')) take(1);
        }
        // Both hold for one word only. The star returns before this line, so the word behind it
        // still counts as the first of its group.
        const bool begins = std::exchange(opensGroup_, false), isOptional = std::exchange(isOptional_, false);
        if (const RtfWord *const known = findWord(word))
            apply(*known, number, begins);
        else if (isOptional)
            place_ = Place::nowhere;
    }

    void apply(const RtfWord &word, std::optional<int> given, bool beginsGroup) {
        const int number = given.value_or(1);
        // Only a few words mean something outside of the text.
        if (word.effect == RtfEffect::data) {
            // Taken even where the group is skipped, as these bytes may contain braces and
            // backslashes that would be read as such. Without a number nothing is taken.
            const std::string_view bytes = take(static_cast<size_t>(std::max(given.value_or(0), 0)));
            if (place_ == Place::picture) picture_.metafile = bytes;
            return;
        }
        if (place_ == Place::nowhere) return;
        const auto goTo = [&](Place place) {
            // Only the first word of a group may change the place. Further on it would swallow the
            // rest of a group that has begun as something else.
            if (beginsGroup) place_ = place;
        };
        switch (word.effect) {
        case RtfEffect::fonts: return goTo(Place::fonts);
        case RtfEffect::colors: return goTo(Place::colors);
        case RtfEffect::skipped: return goTo(Place::nowhere);
        case RtfEffect::picture:
            picture_ = {};
            halfByte_ = -1;
            return goTo(Place::picture);
        case RtfEffect::resource: return goTo(Place::resource);
        case RtfEffect::pictureNumber: picture_.number[static_cast<size_t>(word.value)] = number; return;
        case RtfEffect::resourceType: picture_.type = number; return;
        case RtfEffect::resourceId: picture_.id = number; return;
        case RtfEffect::resourceText: resourceText_ = static_cast<size_t>(word.value); return;
        case RtfEffect::defaultFont: defaultFont_ = number; return;
        case RtfEffect::family: newFont_.family = static_cast<uint8_t>(word.value); return;
        case RtfEffect::color: {
            const auto part = static_cast<uint32_t>(std::clamp(number, 0, 255));
            // word.value is the number of bits to shift by: 128 with 8 sets 0x8000. The first part
            // given turns an absent color into one whose other parts are 0.
            newColor_ = (newColor_.value_or(0) & ~(0xFFU << word.value)) | part << word.value;
            return;
        }
        case RtfEffect::font:
            // Among the fonts the number names the entry being read. Elsewhere it chooses one, and
            // a number without an entry leaves the font as it was.
            if (place_ == Place::fonts)
                newFontNumber_ = number;
            else if (found_.fonts.contains(number))
                letters_.font = number;
            return;
        case RtfEffect::substitutes: substitutes_ = std::clamp(number, 0, 9); return;
        case RtfEffect::letterSet: newFont_.letters = letterSet(number); return;
        case RtfEffect::unicode: // 16 bits with a sign
            // Cleared first, or the character itself would be skipped. The substitutes are skipped
            // only if it could be added, otherwise they stand in for it. A number such as -3913
            // becomes 61623 by the cast.
            toSkip_ = 0;
            if (addUnicode(static_cast<char16_t>(number))) toSkip_ = substitutes_;
            return;
        case RtfEffect::character: return add(std::string(1, static_cast<char>(word.value)));
        case RtfEffect::cellEnd: dropParagraphEnd(); return add("\t");
        case RtfEffect::paragraphEnd:
            toSkip_ = 0;
            add("\r\n");
            // Set after add, because adding visible text clears it.
            endsInCell_ = word.value && paragraph_.isInTable && place_ == Place::text && !letters_.isHidden;
            return;
        default: break;
        }
        if (place_ != Place::text) return;
        applyToLetters(word, number);
        applyToParagraph(word, number);
    }

    void applyToLetters(const RtfWord &word, int number) {
        const auto setStyle = [&](uint8_t mask, uint8_t bits) {
            letters_.style = static_cast<uint8_t>((letters_.style & ~mask) | bits);
        };
        switch (word.effect) {
        case RtfEffect::plainLetters:
            // Without a default font in the document the field's own letters return. The size
            // becomes 12 points in either case.
            letters_ = found_.fonts.contains(defaultFont_) ? RtfLetters{.font = defaultFont_} : untouched_;
            letters_.points = 12;
            break;
        // Given in half points: 24 makes 12, and an odd 25 makes 12 as well.
        case RtfEffect::size: letters_.points = static_cast<int16_t>(std::clamp(number / 2, 1, 1024)); break;
        case RtfEffect::letterColor: {
            const auto index = static_cast<size_t>(std::max(number, 0));
            // A number beyond the table, like an entry without parts, leaves the text its own
            // color.
            letters_.color = index < colors_.size() ? colors_[index] : std::nullopt;
            break;
        }
        case RtfEffect::hidden: letters_.isHidden = number != 0; break;
        case RtfEffect::style: {
            const auto bit = static_cast<uint8_t>(word.value);
            setStyle(bit, number ? bit : 0);
            // Underline and mark replace each other, here and in the next case, so letters never
            // carry both.
            if (bit == fontStyle::underline) letters_.isMarked = false;
            break;
        }
        case RtfEffect::marked:
        case RtfEffect::notUnderlined:
            letters_.isMarked = word.effect == RtfEffect::marked && number;
            setStyle(fontStyle::underline, 0);
            break;
        case RtfEffect::position: {
            // The sign decides, and the product is taken in 64 bits so that a huge number cannot
            // overflow. A value of -1 with 6 gives subscript, and 0 gives neither.
            const int64_t raised = int64_t{word.value} * number;
            setStyle(fontStyle::position, raised > 0   ? fontStyle::superscript
                                          : raised < 0 ? fontStyle::subscript
                                                       : uint8_t{0});
            break;
        }
        default: break;
        }
    }

    void applyToParagraph(const RtfWord &word, int number) {
        constexpr int furthest = 22 * 1440;
        const auto length = static_cast<int16_t>(std::clamp(number, -furthest, furthest));
        ParagraphLook &look = paragraph_.look;
        switch (word.effect) {
        case RtfEffect::plainParagraph: paragraph_ = plain_; break;
        case RtfEffect::inTable: paragraph_.isInTable = true; break;
        case RtfEffect::alignment: look.alignment = static_cast<uint8_t>(word.value); break;
        case RtfEffect::firstIndent: look.firstIndent = length; break;
        case RtfEffect::leftIndent: look.leftIndent = length; break;
        case RtfEffect::rightIndent: look.rightIndent = limited(number); break;
        case RtfEffect::spacing: paragraph_.spacing = length; break;
        case RtfEffect::tabKind:
            // The kind stands before its tab, so it counts only until the first tab has come.
            if (!paragraph_.hasTab) look.decimalTabs = word.value != 0;
            paragraph_.hasTabKind = true;
            break;
        case RtfEffect::tab:
            // The field has one distance for all tabs, so the first one sets it and later ones are
            // passed over. Without a kind before it the tabs are not decimal.
            if (std::exchange(paragraph_.hasTab, true)) break;
            if (length > 0) look.tabSpacing = length;
            if (!paragraph_.hasTabKind) look.decimalTabs = false;
            break;
        default: break;
        }
    }

    // ---- Characters ----

    // As they stand in the document, where lines end anywhere.
    void addRaw(std::string_view raw) {
        std::string text;
        std::ranges::copy_if(raw, std::back_inserter(text),
                             [](char c) { return static_cast<unsigned char>(c) >= ' ' || c == '\t'; });
        // A stretch of nothing but line breaks does not reach add, so a word after it can still be
        // the first of its group.
        if (!text.empty()) add(text);
    }

    void addEscaped(std::string_view digits) {
        if (digits.size() < 2 || hexDigit(digits[0]) < 0 || hexDigit(digits[1]) < 0) return;
        const auto character = static_cast<char>(hexDigit(digits[0]) << 4 | hexDigit(digits[1]));
        // A picture would stand there, and a text has no NUL.
        if (character == '\0' || character == embeddedCharacter) return;
        // Letters without a font of the document are read by its default font.
        const auto font =
            found_.fonts.find(letters_.font == RtfLetters::ofField ? defaultFont_ : letters_.font);
        const RtfLetterSet *const others = font == found_.fonts.end() ? nullptr : font->second.letters;
        // Characters to be skipped go to add as they are, which counts them. addUnicode could
        // change the letter before them. Otherwise only the upper half is looked up: 0xE4 is entry
        // 0x64 of the letter set.
        if (!others || character > 0 || toSkip_)
            add({&character, 1});
        else if (!addUnicode(others->at(character & 0x7F)))
            add("?");
    }

    // False: the system has nothing like it.
    bool addUnicode(char16_t character) {
        const bool isVisible = place_ == Place::text && !letters_.isHidden && !found_.characters.empty();
        // The letter before goes along, so that an accent can join it. Then the first character is
        // written back, and only what follows it is added, which may be nothing.
        std::string letters(1, isVisible ? found_.characters.back() : ' ');
        platform::appendUnicode(letters, character);
        if (character < ' ' || (letters.ends_with('?') && character != '?')) return false;
        if (isVisible) found_.characters.back() = letters[0]; // an accent may have joined it
        add(letters.substr(1));
        return true;
    }

    // Some programs end the last paragraph of a cell before the cell itself.
    void dropParagraphEnd() {
        if (place_ != Place::text || !std::exchange(endsInCell_, false)) return;
        // endsInCell_ ensures that the last two characters are the line end. Runs that begin there
        // go with them, and the beginning of a mark moves back to the new end.
        const size_t end = found_.characters.size() - 2;
        found_.characters.resize(end);
        while (!found_.runs.empty() && found_.runs.back().start >= static_cast<int>(end))
            found_.runs.pop_back();
        if (markedFrom_) markedFrom_ = std::min(*markedFrom_, static_cast<int>(end));
    }

    void add(std::string_view text) {
        opensGroup_ = isOptional_ = false;
        // May use up only part of the text: with 1 to skip, "?abc" leaves "abc".
        const size_t skipped = std::min(text.size(), static_cast<size_t>(toSkip_));
        toSkip_ -= static_cast<int>(skipped);
        text.remove_prefix(skipped);
        if (text.empty()) return;
        switch (place_) {
        case Place::text: return letters_.isHidden ? addHidden(text) : addVisible(text);
        case Place::fonts:
            for (const char c : text)
                if (c == ';')
                    addFont();
                else
                    newFont_.face += c;
            return;
        case Place::colors:
            // Only the semicolon matters, as the parts came as words. An entry without any is kept
            // as nothing, so that later numbers still fit.
            for (const char c : text)
                if (c == ';') colors_.push_back(std::exchange(newColor_, std::nullopt));
            return;
        case Place::picture:
            for (const char c : text)
                if (const int digit = hexDigit(c); digit >= 0) {
                    // The first digit waits in halfByte_ across calls, so a pair may be split by a
                    // line end or a word: 4 and then d make 0x4D. Other characters are ignored.
                    if (halfByte_ >= 0) picture_.metafile += static_cast<char>(halfByte_ << 4 | digit);
                    halfByte_ = halfByte_ < 0 ? digit : -1;
                }
            return;
        case Place::resource: picture_.text[resourceText_] += text; return;
        case Place::nowhere: return;
        }
    }

    void addFont() {
        if (!newFont_.face.empty()) found_.fonts[newFontNumber_] = newFont_;
        newFont_ = {};
    }

    void addPicture() {
        // A few words can ask for any number of large pictures.
        constexpr size_t mostBytes = size_t{64} << 20;
        // Looks at the sum of the pictures before this one, so the last one accepted may go beyond
        // the limit.
        if (letters_.isHidden || pictureBytes_ > mostBytes) return;
        std::optional<KeptResource> made = pictureFrom(book_, std::exchange(picture_, {}), books_);
        if (!made) return;
        pictureBytes_ += made->data.size();
        addVisible({&embeddedCharacter, 1});
        // addVisible continues a run of equal looks. The picture needs one that starts at its own
        // character, and the text after it begins another.
        if (found_.runs.back().start != static_cast<int>(found_.characters.size()) - 1)
            found_.runs.push_back({static_cast<int>(found_.characters.size()) - 1, letters_});
        found_.runs.back().picture = std::move(made);
    }

    void addVisible(std::string_view text) {
        endsInCell_ = false;
        const int at = static_cast<int>(found_.characters.size());
        // Taken at the first visible character, so words that set the paragraph before it still
        // count, and later ones do not.
        if (at == 0) first_ = paragraph_;
        const bool beginsMark = letters_.isMarked && !markedFrom_;
        if (found_.runs.empty() || beginsMark || found_.runs.back().letters != letters_ ||
            found_.runs.back().picture)
            found_.runs.push_back({at, letters_});
        // Plain words after marked ones end the mark, so hidden text behind them makes no hotword.
        if (!letters_.isMarked) markedFrom_.reset();
        if (beginsMark) markedFrom_ = at;
        found_.characters += text;
    }

    void addHidden(std::string_view text) {
        const int at = static_cast<int>(found_.characters.size());
        // In "See here" with "here" marked, hidden text at 8 makes a hotword from 4 to 8. The mark
        // is used up, and further hidden text joins the same properties as long as nothing visible
        // has come between.
        if (markedFrom_) found_.hotwords.push_back({{*std::exchange(markedFrom_, std::nullopt), at}, {}});
        if (!found_.hotwords.empty() && found_.hotwords.back().range.to == at)
            found_.hotwords.back().properties += text;
    }

    RtfDocument found_;
    const BookFile &book_;
    const RtfBooks books_;
    std::string_view rest_;
    RtfLetters untouched_, letters_;
    Place place_ = Place::text;
    Paragraph plain_, paragraph_, first_;
    std::vector<Group> groups_;
    bool opensGroup_ = false, isOptional_ = false, isAtEnd_ = false;
    // For old readers so many letters follow each one that is told by its Unicode. They are still to be
    // skipped.
    int substitutes_ = 1, toSkip_ = 0;
    bool endsInCell_ = false;       // what was read last is the end of a paragraph in a cell
    std::optional<int> markedFrom_; // where words begin that become a hotword if hidden text follows

    int defaultFont_ = 0, newFontNumber_ = 0;
    RtfDocument::Font newFont_;
    std::vector<std::optional<uint32_t>> colors_; // nothing: that of the text
    std::optional<uint32_t> newColor_;
    RtfPicture picture_;
    size_t pictureBytes_ = 0; // of all so far
    int halfByte_ = -1;       // the first digit of the next byte
    size_t resourceText_ = 0;
};

} // namespace

RtfDocument ReadRtfDocument(const data::Field &field, const FontDescription &plain, std::string_view document,
                            RtfBooks books) {
    // A point has 20 page units, the measure of line spacing in the document, so a font height of
    // -240 is handed on as 240.
    return Reader(*bookOfObject(&field), books, document, plain.style & fontStyle::look, ParagraphGet(field))
        .read(20 * wholePoints(plain));
}

} // namespace engine
