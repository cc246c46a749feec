/*
 * Reads references out of script texts such as `button "OK" of page id 3`, and writes references
 * back as such texts. A text is cut into tokens, from which come a key (id or name), then the book
 * or layer that holds the object, and from these a counted engine reference. The makers try the
 * lookup and turn its status into a script error in the call record, which also supplies the book,
 * page and background that a text leaves out. In the other direction `ObjectText` puts the words
 * together by options. Texts kept in a book have their paths swapped for an empty one and back.
 * `supplyReferences` connects all this to script values.
 */
#include "engine/clients/object_texts.h"

#include "data/lookup.h"
#include "engine/books/book_file.h"
#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/classes/class_table.h"
#include "engine/clients/clients.h"
#include "engine/clients/reference_table.h"
#include "engine/clients/references.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "engine/status.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "engine/values/strings.h"
#include "platform/text.h"
#include "utilities/texts.h"

#include <functional>
#include <optional>
#include <vector>

namespace engine {
namespace {

namespace missing {
// 8012, 8023 and 8026 tell of a page or background that was looked for and not found. 8040 and
// 8149 are what the readers fall back on when nothing more exact has been recorded. 8150 serves
// both for a text that names no book and for a path at which none is found.
inline constexpr uint16_t noPageNamed = 8012, noBackgroundNamed = 8023, noBackgroundId = 8026,
                          notAGraphic = 8040, notALayer = 8149, notABook = 8150;
}

// The words of references, by the numbers of their texts.
enum class Word : uint16_t { id = 5300, of, page, background, this_ = 5305, book = 5311 };

// A word whose text can't be loaded becomes empty. No token equals it then, because each token has
// at least one character.
std::string_view wordText(Word word) {
    return utilities::LOADRESSTR(static_cast<uint16_t>(word)).value_or("");
}

// ---- Reading ----

// The words of a reference, names with their quotes.
class Tokens {
public:
    // A text of more words than a reference can have has none.
    Tokens(std::string_view text, size_t most) {
        constexpr std::string_view blanks = " \t\r\n";
        // `page "My Map" of book "C:\A B.QVN"` gives five words: blanks between quotes don't
        // separate, and the quotes stay on so that a name can be told from a keyword.
        for (size_t at; (at = text.find_first_not_of(blanks)) != text.npos;) {
            text.remove_prefix(at);
            // A quote that is never closed takes the rest of the text as one word. `isQuoted` then
            // refuses it, unless the text happens to end in a quote that belongs to the same word.
            const size_t close = text[0] == '"' ? text.find('"', 1) : text.npos;
            const size_t end = text[0] != '"'       ? text.find_first_of(blanks)
                               : close == text.npos ? text.npos
                                                    : close + 1;
            words_.push_back(text.substr(0, end));
            text.remove_prefix(words_.back().size());
        }
        if (words_.size() > most) words_.clear();
    }

    size_t left() const { return words_.size() - at_; }
    // Past the end this answers an empty view instead of failing, so readers can ask for a word
    // first and treat an empty one as missing.
    std::string_view next() { return left() ? words_[at_++] : std::string_view(); }
    // Moves on only when the word fits, ignoring case. After a miss the same token can be tried
    // against another word, which is how `readLayer` chooses between page and background.
    bool take(Word word) {
        const bool fits = left() && platform::lstrcmpi(words_[at_], wordText(word)) == 0;
        at_ += fits;
        return fits;
    }

private:
    // These are views into the text given to the constructor, which has to live as long as the
    // tokens and the names taken from them.
    std::vector<std::string_view> words_;
    size_t at_ = 0;
};

// Two characters at least, or a lone quote would count as both the opening and the closing one.
bool isQuoted(std::string_view token) {
    return token.size() >= 2 && token.front() == '"' && token.back() == '"';
}
// Each end is looked at by itself, so a name without quotes passes unchanged and `"OK` still gives
// OK.
std::string_view withoutQuotes(std::string_view token) {
    if (!token.empty() && token.front() == '"') token.remove_prefix(1);
    if (!token.empty() && token.back() == '"') token.remove_suffix(1);
    return token;
}

// How an object is named: by its id or by its name.
struct Key {
    std::optional<uint32_t> id;
    std::string_view name;
};
// Takes `id 3` or a name, with or without quotes. An object that is named id can still be reached
// as `"id"`, since the quotes keep that token from matching the keyword. No word at all, or an id
// that is no number, gives no key.
std::optional<Key> readKey(CallRecord &call, Tokens &tokens) {
    if (!tokens.take(Word::id)) {
        const std::string_view name = tokens.next();
        return name.empty() ? std::nullopt : std::optional(Key{.name = withoutQuotes(name)});
    }
    const TryOnly trying(call);
    const Value text = VALUENEWSTRING(call, tokens.next());
    const auto number = VALUEASC<int32_t>(call, constraintType::long_, text);
    return number ? std::optional(Key{.id = static_cast<uint32_t>(*number)}) : std::nullopt;
}

// The first failure is the one that tells something.
Value refuse(CallRecord &call, uint16_t error, std::string_view text) {
    if (!call.error) CDBSETPLERR(call, error, text);
    return noValue;
}

// A status of the engine is the number of a script error, too.
void recordStatus(CallRecord &call, std::string_view argument) {
    CDBSETPLERR(call, call.status, argument);
}

// An unquoted path gives no value and records no error; the readers above do that by `refuse`. The
// path `""` stands for `ownBook`, which gets one more count because the caller owns what is
// returned.
Value bookAt(CallRecord &call, std::string_view quotedPath, Value ownBook) {
    if (!isQuoted(quotedPath)) return noValue;
    const std::string_view path = withoutQuotes(quotedPath);
    return path.empty() ? CDBREFVALUE(ownBook) : CDBVALUENEWBOOKREF(call, path);
}

// The end of a reference: nothing, or `of book "PATH"`.
Reference readBookPart(CallRecord &call, Tokens &tokens, Value ownBook) {
    if (!tokens.left()) return Reference(CDBREFVALUE(ownBook));
    if (!tokens.take(Word::of) || !tokens.take(Word::book)) return {};
    return Reference(bookAt(call, tokens.next(), ownBook));
}

Value readLayer(CallRecord &call, Tokens &tokens, Value ownBook) {
    // The page or background of the call is meant here even when `ownBook` is some other book.
    if (tokens.take(Word::this_)) {
        if (tokens.take(Word::page)) return CDBREFVALUE(call.page);
        return tokens.take(Word::background) ? CDBREFVALUE(call.background) : noValue;
    }
    const bool isPage = tokens.take(Word::page);
    if (!isPage && !tokens.take(Word::background)) return noValue;
    const auto key = readKey(call, tokens);
    // An empty reference stands for a missing key as well as for a bad book part. Once `book`
    // holds, `key` does too, and the lines below use it without asking again.
    const Reference book = key ? readBookPart(call, tokens, ownBook) : Reference();
    if (!book) return noValue;
    const uint16_t classId = isPage ? objectClass::Page : objectClass::Background;
    if (key->id)
        return CDBVALUENEWLAYERREF(call, book, classId, isPage ? pageKind::id : pageKind::ofBackground,
                                   *key->id);
    // The name is passed by its address, so `key` has to stay alive until the call returns.
    return CDBVALUENEWLAYERREF(call, book, classId, isPage ? pageKind::name : pageKind::ofNamedBackground,
                               &key->name);
}

// Of an object: nothing stands for the page that is shown.
Reference readParent(CallRecord &call, Tokens &tokens, bool isViewer) {
    // A viewer belongs to a book and anything else to a layer: `viewer "Map"` is looked for in the
    // call's book, `button "OK"` on the call's page.
    if (!tokens.left()) return Reference(CDBREFVALUE(isViewer ? call.book : call.page));
    if (!tokens.take(Word::of) || !tokens.left()) return {};
    if (!isViewer) return Reference(readLayer(call, tokens, call.book));
    return tokens.take(Word::book) ? Reference(bookAt(call, tokens.next(), call.book)) : Reference();
}

Value readResource(CallRecord &call, std::string_view text) {
    // The longest form has six words, as in `bitmap id 5 of book "X"`.
    Tokens tokens(text, 6);
    const data::Symbol *const type = data::findSymbol(data::SymbolTable::resourceTypes, tokens.next());
    const auto key = type ? readKey(call, tokens) : std::nullopt;
    const Reference book = key ? readBookPart(call, tokens, call.book) : Reference();
    // Words that make no sense end here. A resource that is well named but can't be found is
    // reported below by the status of the search instead.
    if (!book) return refuse(call, errorNumber::notAResource, text);
    const ResourceReference resource = key->id ? findResource(call, book, type->number, *key->id)
                                               : findResource(call, book, type->number, key->name);
    if (!resource) return recordStatus(call, text), noValue;
    return resourceValue(call, resource);
}

} // namespace

bool saysThatObjectIsMissing(uint16_t error) {
    // These are the errors left by `recordNoLayer` and `newGraphic` for something that isn't
    // there. `notABook`, `notALayer` and `notAGraphic` aren't among them, so a text that can't be
    // read doesn't count as a missing object.
    for (const uint16_t known :
         {errorNumber::noSuchPage, missing::noPageNamed, errorNumber::noLongerThere,
          missing::noBackgroundNamed, missing::noBackgroundId, errorNumber::noSuchObject,
          errorNumber::notAReference, errorNumber::otherClass})
        if (error == known) return true;
    return false;
}

Value CDBVALUEBOOKFROMSTRING(CallRecord &call, std::string_view text) {
    Tokens tokens(text, 2);
    const Value book =
        tokens.left() == 2 && tokens.take(Word::book) ? bookAt(call, tokens.next(), call.book) : noValue;
    return book.isEngineReference() ? book : refuse(call, missing::notABook, text);
}

Value CDBVALUELAYERFROMSTRING(CallRecord &call, std::string_view text) {
    return CDBVALUELAYERFROMSTRBOOK(call, text, call.book);
}
Value CDBVALUELAYERFROMSTRBOOK(CallRecord &call, std::string_view text, Value book) {
    Tokens tokens(text, 6);
    const Value layer = readLayer(call, tokens, book);
    // For `page "Sea"` without such a page, `recordNoLayer` has already set 8012, and `refuse`
    // leaves it. Only a text like `page of` gets 8149.
    return layer.isEngineReference() ? layer : refuse(call, missing::notALayer, text);
}

Value CDBVALUEGRAPHICFROMSTRING(CallRecord &call, std::string_view text) {
    // Ten words are the most: `button id 2 of page id 0 of book "X"`.
    Tokens tokens(text, 10);
    const std::string_view className = tokens.next();
    const auto key = readKey(call, tokens);
    // This has to be known before the parent is read, because it decides whether a book or a layer
    // may follow `of`.
    const bool isViewer = classInformation().idOf(className) == objectClass::Viewer;
    const Reference parent = key ? readParent(call, tokens, isViewer) : Reference();
    // The class name is resolved for the parent that was found, which is why the parent comes
    // first. Zero covers a bad key, a bad parent and an unknown class alike.
    const uint16_t classId = parent ? CDBGETCLASSIDVALUE(call, parent, className) : 0;
    if (!classId) return refuse(call, missing::notAGraphic, text);
    return key->id ? CDBVALUENEWGRAPHICREF(call, parent, classId, *key->id)
                   : CDBVALUENEWGRAPHICREF(call, parent, classId, key->name);
}

// ---- Making ----

Value CDBVALUENEWBOOKREF(CallRecord &call, std::string_view path) {
    Value book = CDBCREATEBOOKREF(call, path, call.client);
    // When memory is short, the book references are cleared and the book is tried once more. There
    // is no third try: the status that stands after it is reported below.
    if (call.status == status::noLocalMemory || call.status == status::noMemory) {
        CDBCLEARBOOKREFS(call);
        book = CDBCREATEBOOKREF(call, path, call.client);
    }
    if (call.status == status::notFound)
        CDBSETPLERR(call, missing::notABook, path);
    else if (call.status)
        recordStatus(call, path);
    return book;
}

namespace {

// What a user is told when a page or background isn't there depends on how it was looked for.
void recordNoLayer(CallRecord &call, uint16_t kind, MessageValue key) {
    const auto name = [&](uint16_t error, std::string_view wanted) {
        // An empty name can't be quoted in a message, so the error without an argument is used.
        wanted.empty() ? CDBSETPLERR(call, errorNumber::notAReference) : CDBSETPLERR(call, error, wanted);
    };
    const auto number = static_cast<int32_t>(key);
    switch (kind) {
    case pageKind::position:
    case pageKind::nextOfBackground:
    // Positions count from 0 but users count pages from 1: key 6 is reported as page 7.
    case pageKind::previousOfBackground: return CDBSETPLERR(call, errorNumber::noSuchPage, number + 1);
    case pageKind::nthOfBackground:
        return CDBSETPLERR(call, errorNumber::noSuchPage, key.to<BackgroundPage>()->count + 1);
    case pageKind::name: return name(missing::noPageNamed, *key.to<std::string_view>());
    case pageKind::namedOfBackground: return name(missing::noPageNamed, key.to<BackgroundPage>()->name);
    case pageKind::ofNamedBackground: return name(missing::noBackgroundNamed, *key.to<std::string_view>());
    case pageKind::ofBackground: return CDBSETPLERR(call, missing::noBackgroundId, number);
    default: return CDBSETPLERR(call, errorNumber::noLongerThere, number);
    }
}

// Pages may be named by their numbers.
std::optional<uint16_t> pageNumber(CallRecord &call, std::string_view name) {
    // Only a leading digit makes a number possible, so `-1` stays a name. So does `0`, since the
    // first page is 1.
    if (name.empty() || name[0] < '0' || name[0] > '9') return {};
    const TryOnly trying(call);
    const auto number = VALUEASC<uint16_t>(call, constraintType::word, VALUENEWSTRING(call, name));
    return number && *number ? number : std::nullopt;
}

// From a value that scripts hold to the engine's reference.
Value engineReferenceOf(const CallRecord &call, Value object) {
    return object.isObject() ? referenceOf(call, object) : object;
}

// From a counted reference to a value that scripts hold.
Value heapValue(CallRecord &call, Value counted) {
    const Reference reference(counted);
    return reference ? VALUEFROMCDBVALUE(call, reference) : noValue;
}

template<class Key>
Value newGraphic(CallRecord &call, Value parent, uint16_t classId, Key key) {
    const Value made = CDBCREATEGRAPHICREF(call, parent, classId, key);
    if (made.isEngineReference()) return made;
    // Reached only on failure. A RHOTWORD is reported under the class name of Hotword.
    const std::string className =
        classInformation().nameOf(classId == objectClass::RHOTWORD ? objectClass::Hotword : classId);
    // An object of another class is told by the class that was wanted. If that class has no name,
    // the error falls through to the last two cases, as for an object that isn't found: a name can
    // be put into the message, while an id only gives `notAReference`.
    if (call.status == status::wrongType && !className.empty())
        CDBSETPLERR(call, errorNumber::otherClass, className);
    else if (call.status != status::objectNotFound && call.status != status::wrongType)
        recordStatus(call, "");
    else if constexpr (std::is_same_v<Key, std::string_view>)
        CDBSETPLERR(call, errorNumber::noSuchObject, key);
    else
        CDBSETPLERR(call, errorNumber::notAReference);
    return noValue;
}

} // namespace

Value CDBVALUENEWLAYERREF(CallRecord &call, Value book, uint16_t classId, uint16_t kind, MessageValue key) {
    if (kind == pageKind::name) {
        // The name `3` becomes position 2. Kind and key are both replaced, so if there is no such
        // page `recordNoLayer` sees a position and reports 2 + 1 = 3, the number that was written.
        if (const auto number = pageNumber(call, *key.to<std::string_view>())) {
            kind = pageKind::position;
            key = *number - 1;
        }
    }
    Reference page(CDBCREATEPAGEREF(call, book, kind, key));
    if (!page && call.status == status::objectNotFound)
        recordNoLayer(call, kind, key);
    else if (!page && call.status == status::wrongType) // there is no book
        CDBSETPLERR(call, errorNumber::notAReference);
    else if (!page)
        recordStatus(call, "");
    // A background is reached through one of its pages: the page reference is made first and the
    // background's taken from it. For a page, `release` hands the count to the caller.
    return !page || classId == objectClass::Page ? page.release() : CDBCREATEBKGNDREF(call, page);
}

Value CDBVALUENEWGRAPHICREF(CallRecord &call, Value parent, uint16_t classId, uint32_t id) {
    return newGraphic(call, parent, classId, id);
}
Value CDBVALUENEWGRAPHICREF(CallRecord &call, Value parent, uint16_t classId, std::string_view name) {
    return newGraphic(call, parent, classId, name);
}

Value VALUENEWBOOK(CallRecord &call, std::string_view path) {
    return heapValue(call, CDBVALUENEWBOOKREF(call, path));
}
Value VALUENEWLAYER(CallRecord &call, Value book, uint16_t classId, uint16_t kind, MessageValue key) {
    return heapValue(call, CDBVALUENEWLAYERREF(call, engineReferenceOf(call, book), classId, kind, key));
}
// Without a parent there is nothing to complain about: whoever should have given one has done so.
Value VALUENEWGRAPHIC(CallRecord &call, Value parent, uint16_t classId, uint32_t id) {
    return parent ? heapValue(call, newGraphic(call, engineReferenceOf(call, parent), classId, id)) : noValue;
}
Value VALUENEWGRAPHIC(CallRecord &call, Value parent, uint16_t classId, std::string_view name) {
    return parent ? heapValue(call, newGraphic(call, engineReferenceOf(call, parent), classId, name))
                  : noValue;
}

// ---- To texts ----

namespace {

constexpr std::string_view inBook = " of "; // between an object and its book

std::string bookText(std::string_view path) {
    return std::string(wordText(Word::book)).append(" \"").append(path) + '"';
}
std::string bookText(Value object) {
    // Queries for a text use a call record of their own, so that their failures don't show up as
    // errors of the script's call.
    CallRecord own;
    return bookText(CDBQUERYFILEPATH(own, object));
}

// `Button id 2 of Page id 0 of ` and `bitmap "sun" of ` say enough within their book. Pages, backgrounds and
// viewers always name it. Any other words in front of it belong to a text that tells of the book.
bool needsNoBook(std::string_view object, const ClassTable &classes) {
    // Without ` of ` right before the book there is nothing that could be cut off, and the book
    // stays.
    if (!object.ends_with(inBook)) return false;
    object.remove_suffix(inBook.size());
    // What remains has to end in a name's quote or an id's digit. Otherwise the words in front
    // aren't a complete reference.
    const bool endsAsOne =
        !object.empty() && (object.back() == '"' || (object.back() >= '0' && object.back() <= '9'));
    // More than ten words leave no tokens. The name is then empty, neither an id nor a quoted name
    // follows, and the answer is false.
    Tokens tokens(object, 10);
    const std::string_view name = tokens.next();
    const bool hasId = tokens.take(Word::id);
    if (!endsAsOne || (!hasId && !isQuoted(tokens.next()))) return false;
    if (data::findSymbol(data::SymbolTable::resourceTypes, name)) return true;
    const ClassRow *const row = classes.find(name);
    return row && row->id != objectClass::Page && row->id != objectClass::Background &&
           row->id != objectClass::Viewer;
}

// `change` gets the text of each reference that names the book of this path, up to that name.
std::string changeBooks(std::string_view text, std::string_view path,
                        const std::function<std::string(std::string_view)> &change) {
    // The closing quote is part of what is searched for, so a path that merely begins with this
    // one isn't taken for it. With an empty path this finds `book ""`.
    const std::string wanted = bookText(path);
    std::string changed;
    for (size_t at; (at = text.find(wanted)) != text.npos; text.remove_prefix(at + wanted.size())) {
        // In `page id 1 of book "A",page id 2 of book "A"` the first round finds no comma, and
        // `npos + 1` gives 0. The second begins at the comma, gives 1, and copies the comma
        // unchanged before `change` gets `page id 2 of `.
        const size_t start = text.substr(0, at).rfind(',') + 1; // behind the one before in a list
        changed.append(text.substr(0, start)).append(change(text.substr(start, at - start)));
    }
    return changed.append(text);
}

// The text is put together from parts that depend on the options.
class ObjectText {
public:
    explicit ObjectText(uint16_t options) : options_(options) {}

    // `ownBook` goes without saying.
    std::string of(Value object, Value ownBook) {
        CallRecord own;
        const ReferenceDetails details = CDBQUERYVALUE(own, object);
        if (object.type() == valueType::bookReference) return bookText(object);
        text_ = className(object);
        // The number stands in when names aren't wanted or the object has none, so the text always
        // has one or the other.
        if (!appendName(object)) appendNumber(object, details);
        const bool isViewer = details.classId == objectClass::Viewer;
        if (object.type() == valueType::graphicReference && !isViewer && has(textOption::layer))
            appendLayer(object);
        const bool isLayer = object.type() == valueType::layerReference;
        // Viewers name their book at all times, and so do layers told without the name option.
        // Others do so only when asked to or when their book isn't `ownBook`.
        const bool namesBook = isViewer || has(textOption::book) || (isLayer && !has(textOption::name)) ||
                               !CDBSAMEVALUEP(object, ownBook, Sameness::book);
        if (namesBook) text_ += " of " + bookText(object);
        return text_;
    }

private:
    bool has(uint16_t option) const { return options_ & option; }

    std::string className(Value object) {
        CallRecord own;
        const std::string name = CDBGETCLASSNAMEVALUE(own, object);
        return name.empty() ? classInformation().nameOf(object.referenceClass()) : name;
    }

    bool appendName(Value object) {
        if (!has(textOption::name)) return false;
        CallRecord own;
        std::string name;
        CDBGETVALUE(own, object, property::name, &name);
        if (!name.empty()) text_ += " \"" + name + '"';
        return !name.empty();
    }
    void appendNumber(Value object, const ReferenceDetails &details) {
        // Both options are needed: with name and pageNumber (1 + 4 = 5) a nameless page at
        // position 2 is told as ` 3`. With either one alone its id is written.
        constexpr uint16_t numbered = textOption::name | textOption::pageNumber;
        if (details.classId == objectClass::Page && (options_ & numbered) == numbered)
            text_ += ' ' + std::to_string(details.position + 1);
        else
            text_ += " id " + std::to_string(object.type() == valueType::graphicReference ? details.id
                                                                                          : details.layerId);
    }
    void appendLayer(Value object) {
        CallRecord own;
        const Reference layer(CDBLAYEROFVALUE(own, object));
        // Without a layer this part is left out and the text goes on with the book.
        if (!layer) return;
        text_ += " of " + className(layer);
        if (!appendName(layer)) appendNumber(layer, CDBQUERYVALUE(own, layer));
    }

    uint16_t options_;
    std::string text_;
};

std::string resourceText(CallRecord &call, ResourceReference resource, uint16_t options) {
    CallRecord own;
    std::string text(resourceTypeName(resource.type));
    const std::string name = options & textOption::name ? RESMGRGETNAME(own, resource) : std::string();
    text += name.empty() ? " id " + std::to_string(resource.id) : " \"" + name + '"';
    // The resource knows its book by number only. If no book has that number, the text names none,
    // even with the book option.
    BookFile *const book = bookByNumber(resource.book);
    const Reference home(book ? referenceTo(*book) : noValue);
    if (home && (options & textOption::book || !CDBSAMEVALUEP(home, call.book, Sameness::book)))
        text += " of " + bookText(home);
    return text;
}

} // namespace

Value OBJECTNAME(CallRecord &call, Value object, uint16_t options) {
    // Resources are tried first because they are named by type and book, with no layer, and don't
    // go through `ObjectText`.
    if (const ResourceReference resource = resourceBehind(call, object))
        return VALUENEWSTRING(call, resourceText(call, resource, options));
    const Value reference = engineReferenceOf(call, object);
    if (!reference.isEngineReference()) return CDBSETPLERR(call, errorNumber::notAReference), noValue;
    return VALUENEWSTRING(call, ObjectText(options).of(reference, call.book));
}

Value LAYERNAMEID(CallRecord &call, Value layer, Value book) {
    const Value reference = engineReferenceOf(call, layer);
    // With the name option alone, a layer of `book` is told without its book.
    return VALUENEWSTRING(call, ObjectText(textOption::name).of(reference, engineReferenceOf(call, book)));
}

std::string withoutOwnPath(std::string_view text, std::string_view ownPath) {
    return changeBooks(text, ownPath,
                       [](std::string_view object) { return std::string(object) + bookText(""); });
}
std::string withOwnPath(std::string_view kept, std::string_view ownPath) {
    return changeBooks(kept, "",
                       [&](std::string_view object) { return std::string(object) + bookText(ownPath); });
}
std::string withOwnPath(const CallRecord &call, std::string_view kept, const BookFile &keeper) {
    // Leaving out the book is right only if the caller would look in the keeper when none is
    // named, as the readers do with `call.book`.
    const bool isCallersBook = bookBehind(call.book) == &keeper;
    return changeBooks(kept, "", [&](std::string_view object) {
        // `Button id 2 of Page id 0 of ` loses its last four characters and becomes `Button id 2
        // of Page id 0`. Other texts get the keeper's path, `Page id 0 of ` among them.
        return isCallersBook && needsNoBook(object, *keeper.classes)
                   ? std::string(object.substr(0, object.size() - inBook.size()))
                   : std::string(object) + bookText(keeper.path);
    });
}

// ---- For script values ----

namespace {

class CoreReferences : public EngineReferences {
    void add(Value reference) override { CDBREFVALUE(reference); }
    void release(Value reference) override { CDBDEREFVALUE(reference); }
    bool sameLayer(CallRecord &call, Value a, Value b) override {
        return CDBSAMEVALUEP(engineReferenceOf(call, a), engineReferenceOf(call, b), Sameness::layer);
    }

    Value toText(CallRecord &call, Value object) override {
        if (object.type() == valueType::resourceRef) return OBJECTNAME(call, object, textOption::name);
        // Objects are told by ids with their layer, as in `Button id 2 of Page id 0`; books and
        // layers are told with their book. `fromText` can read either form.
        const bool isGraphic = engineReferenceOf(call, object).type() == valueType::graphicReference;
        return OBJECTNAME(call, object, isGraphic ? textOption::layer : textOption::book);
    }
    Value fromText(CallRecord &call, TypeCode type, Value text) override {
        // The tokens point into this copy, so it has to last until the reference is made.
        const std::string characters(textOf(call, text));
        switch (type) {
        case valueType::book: return heapValue(call, CDBVALUEBOOKFROMSTRING(call, characters));
        case valueType::layer: return heapValue(call, CDBVALUELAYERFROMSTRING(call, characters));
        case valueType::graphic: return heapValue(call, CDBVALUEGRAPHICFROMSTRING(call, characters));
        default: return readResource(call, characters);
        }
    }
};

// With those that extensions have brought into the book at hand.
class ClassesOfBook : public ClassInformation {
    std::optional<uint16_t> idOf(std::string_view name) override {
        const ClassTable *const known = classesAtHand();
        const ClassRow *const row = known ? known->find(name) : nullptr;
        // Only rows that come from an extension are used from the table. For built-in classes, or
        // with no book at hand, the base class answers.
        return row && row->extension ? row->id : ClassInformation::idOf(name);
    }
    std::string nameOf(uint16_t id) override {
        const ClassTable *const known = classesAtHand();
        const ClassRow *const row = known ? known->row(id) : nullptr;
        return row && row->extension ? std::string(row->name) : ClassInformation::nameOf(id);
    }
    bool hasProperty(std::string_view className, std::string_view property) override {
        const ClassTable *const known = classesAtHand();
        const ClassRow *const row = known ? known->find(className) : nullptr;
        // Unlike the two above, this has no fallback: without a table or a row the answer is
        // false.
        return row && libraryProperty(*row, property);
    }

    static const ClassTable *classesAtHand() {
        return context().book ? context().book->classes.get() : nullptr;
    }
};

} // namespace

void supplyReferences() {
    // `CoreReferences` needs class names in both directions, to find an object's class in a text
    // and to write it, and gets them through `classInformation()`.
    setClassInformation(std::make_unique<ClassesOfBook>());
    setEngineReferences(std::make_unique<CoreReferences>());
}

} // namespace engine
