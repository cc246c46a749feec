/*
 * Turns a text into tokens one at a time, moving a single pointer forward to the 0 at its end.
 * Blanks, comments and continued lines are passed over first, and then the next character decides
 * how the token is read. A word is looked up by the hash of its lower-case form and gets the first
 * of its meanings that the parser could take in its present state, so tokens must be asked for in
 * step with the parser. Tokens that were put back are handed out before the text is read further.
 */
#include "compiler/scanner.h"

#include "compiler/hash.h"
#include "compiler/tables.h"

namespace compiler {
namespace {

using Character = unsigned char;

using enum CharacterInfo::Class;

bool is(Character character, int classes) {
    return CHARACTERS[character].classes & classes;
}

const Character *afterBlanks(const Character *at) {
    while (is(*at, BLANK)) ++at;
    return at;
}

// A word's entry in the dictionary; the hash is that of its lower-case form.
const DictionaryWord *findWord(const Character *word, size_t length, uint32_t hash) {
    constexpr uint32_t places = std::size(DICTIONARY);
    // A collision moves on to the next place, from the last one back to 0, and a place without
    // meanings ends the search. The table must keep such a place, or an unknown word would go
    // round for ever.
    for (uint32_t place = hash % places; DICTIONARY[place].meaningCount; place = (place + 1) % places) {
        const DictionaryWord &entry = DICTIONARY[place];
        if (entry.hash != hash || entry.length != length) continue;
        const char *text = WORD_CHARACTERS + entry.text;
        size_t i = 0;
        while (i < length && CHARACTERS[word[i]].lower == Character(text[i])) ++i;
        if (i == length) return &entry;
    }
    return nullptr;
}

// Types stand where nothing else can, and key names are older than they look.
bool isSettledByPlace(const Meaning *meaning) {
    // Without a meaning the answer is false, so a reserved word that fits nowhere still becomes a
    // name in an older script.
    return meaning && (meaning->table == WordTable::dllTypes || meaning->table == WordTable::variableTypes ||
                       meaning->table == WordTable::keys);
}

} // namespace

Scanner::Scanner(const std::string &text, const StateStack &states)
    : begin(reinterpret_cast<const Character *>(text.c_str())), at(begin), states(states) {}

void Scanner::next(ScannerToken &token) {
    // A value of 1 becomes 2 for this call and 0 at the following one, so exactly one token is
    // read as a name.
    if (forced) forced = forced == 1 ? 2 : 0;
    if (waitingCount)
        token = waiting[--waitingCount];
    else
        scan(token);
}

ScannerToken Scanner::readAhead() {
    // The parser's state belongs to an earlier token, so canMean() must not judge by it here. The
    // token is not kept: a caller that wants it read again has to put it back.
    ahead = true;
    ScannerToken token;
    next(token);
    ahead = false;
    return token;
}

void Scanner::putBack(const ScannerToken &token) {
    if (waitingCount == waiting.size()) fail(Error::INTERNAL, token.span());
    // The last one put back comes out first, so several have to be put back in reverse order.
    waiting[waitingCount++] = token;
}

bool Scanner::signFollows() {
    // With a token waiting, the pointer is already behind it and tells nothing about what comes
    // next.
    if (waitingCount) return false;
    skipBlanks();
    // Numbers, line ends and the end of the text count as signs here.
    return !is(*at, WORD_START | QUOTE) && *at != '@';
}

Span Scanner::spanFrom(const Character *start, const Character *end) const {
    // The casts rely on the length limit that the parser sets before it reads.
    return {uint16_t(start - begin), uint16_t(end - start)};
}

// The token ends at the pointer, which therefore has to be moved first. Hash and meaning are
// cleared because the caller's token may hold an earlier word.
void Scanner::finish(ScannerToken &token, ScannerToken::Kind kind, const Character *start) {
    token.kind = kind;
    token.start = unsigned(start - begin);
    token.end = unsigned(at - begin);
    token.hash = 0;
    token.meaning = nullptr;
}

void Scanner::scan(ScannerToken &token) {
    for (;;) {
        skipBlanks();
        const Character *start = at;
        if (is(*at, WORD_START)) {
            if (scanWord(token, forced != 0)) return;
        } else if (*at == 0) {
            return finish(token, ScannerToken::END, start);
        } else if (*at == '\n') { // a carriage return before it belongs to it, but both count as no character
            // In "a\r\n" the token is empty and lies at 1, in front of both characters, and
            // reading goes on at 3.
            at -= at > begin && at[-1] == '\r';
            finish(token, ScannerToken::LINE_END, at);
            at = start + 1;
            return;
        } else if (*at == ';') {
            ++at;
            return finish(token, ScannerToken::LINE_END, start);
        } else if (is(*at, QUOTE)) {
            return scanText(token);
        } else if (*at == '@' && is(at[1], WORD_START)) {
            // The token starts behind the @. The answer of scanWord() can be ignored, since it
            // fills the token even for a word that it drops.
            ++at;
            scanWord(token, true); // whatever it spells
            return;
        } else if (is(*at, DIGIT) || (*at == '.' && is(at[1], DIGIT))) {
            return scanNumber(token);
        } else {
            return scanSign(token);
        }
    }
}

// False for a word that is dropped wherever it stands.
bool Scanner::scanWord(ScannerToken &token, bool isName) {
    const Character *start = at;
    uint32_t hash = HASH_START;
    do hash = hashStep(hash, CHARACTERS[*at].lower);
    while (is(*++at, WORD));
    finish(token, ScannerToken::WORD, start);
    token.hash = hash;

    const DictionaryWord *word = findWord(start, size_t(at - start), hash);
    if (!word) return true;
    const Meaning *meaning = MEANINGS + word->firstMeaning;
    // Stands before the test for names, so a dropped word is passed over even where a name is
    // forced. scan() then reads the next word as that name.
    if (meaning->rule == WordRule::dropped) return false;
    if (isName) return true;
    for (int i = 0; i < word->meaningCount; ++i, ++meaning)
        if (canMean(*meaning)) {
            token.meaning = meaning;
            break;
        }
    if (newWords && word->reserved && !isSettledByPlace(token.meaning)) {
        newWords->push_back(token.start);
        token.meaning = nullptr;
    }
    return true;
}

bool Scanner::canMean(const Meaning &meaning) const {
    // While reading ahead, types are never taken and the other tables always are, because the
    // state cannot tell. A resource class gives way wherever a menu bar could stand.
    switch (meaning.table) {
    case WordTable::dllTypes: return !ahead && states.canTake(Token::TOK_DLLTYPE);
    case WordTable::variableTypes: return !ahead && states.canTake(Token::TOK_VARTYPE);
    case WordTable::resourceClasses:
        return ahead || (states.canTake(Token::TOK_RESCLASS) && !states.canTake(Token::TOK_MENUBAR));
    case WordTable::objectProperties:
        return ahead || states.canTake(Token::TOK_OBJECTPROP) ||
               (meaning.tokenCount && states.canTake(meaning.tokens[0]));
    case WordTable::functions: return ahead || states.canTake(Token::TOK_FUNCTIONNAME);
    case WordTable::objectTypes: return ahead || states.canTake(Token::TOK_TOOLNAME);
    default: return true;
    }
}

const Meaning *Scanner::meaningOf(std::string_view text, WordTable table) {
    const auto *characters = reinterpret_cast<const Character *>(text.data());
    const DictionaryWord *word = findWord(characters, text.size(), hashOfWord(text));
    for (int i = 0; word && i < word->meaningCount; ++i)
        if (MEANINGS[word->firstMeaning + i].table == table) return &MEANINGS[word->firstMeaning + i];
    return nullptr;
}

// Must hash exactly as scanWord() does, or findWord() misses the entry.
uint32_t Scanner::hashOfWord(std::string_view word) {
    uint32_t hash = HASH_START;
    for (const Character character : word) hash = hashStep(hash, CHARACTERS[character].lower);
    return hash;
}

// A quote inside a text is written twice; any of the three quotes ends a text that another one has opened.
void Scanner::scanText(ScannerToken &token) {
    const Character *start = at++;
    for (;; ++at) {
        if (*at == 0 || *at == '\n') {
            // The error leaves out the carriage return of the line break. Looking back is possible
            // at once, as the opening quote lies behind the pointer.
            if (at[-1] == '\r') --at;
            fail(Error::UNTERMINATED_STRING, spanFrom(start, at));
        }
        if (!is(*at, QUOTE)) continue;
        // Two quotes in a row, alike or not, do not end the text: "a""b" is one token of six
        // characters.
        if (!is(at[1], QUOTE)) break;
        ++at;
    }
    ++at;
    finish(token, ScannerToken::TEXT, start);
}

void Scanner::scanNumber(ScannerToken &token) {
    const Character *start = at;
    bool hasExponent = false;
    // Setting 0x20 turns a capital into its small letter. The tests run from left to right and
    // stop at the first that fails, so none looks past the 0 at the end.
    if (*at == '0' && (at[1] | 0x20) == 'x' && is(at[2], HEX_DIGIT)) {
        for (at += 2; is(*at, HEX_DIGIT);) ++at;
    } else {
        while (is(*at, DIGIT)) ++at;
        if (*at == '.') ++at;
        while (is(*at, DIGIT)) ++at;
        if ((*at | 0x20) == 'e') {
            // The pointer moves only when digits follow: 1e5 is read whole, while 1e+ stays behind
            // the 1.
            const Character *digits = at + (at[1] == '+' || at[1] == '-' ? 2 : 1);
            hasExponent = is(*digits, DIGIT);
            if (hasExponent)
                for (at = digits; is(*at, DIGIT);) ++at;
        }
    }
    // `1e+` and `0x` are a number and a word; any other letter behind a number is a mistake.
    const bool isBareMark = (*at | 0x20) == 'e' || ((*at | 0x20) == 'x' && *start == '0' && at == start + 1);
    // 12ab and 0xFFg fail with the whole run of letters and digits as their place. Behind an
    // exponent a letter starts a new word, so 1e5x is 1e5 and x.
    if (is(*at, LETTER) && !hasExponent && !(isBareMark && !is(at[1], LETTER | DIGIT))) {
        while (is(*at, LETTER | DIGIT)) ++at;
        fail(Error::NOT_A_NUMBER, spanFrom(start, at));
    }
    finish(token, ScannerToken::NUMBER, start);
}

void Scanner::scanSign(ScannerToken &token) {
    const Character *start = at;
    size_t index = *at < std::size(FIRST_OPERATOR) ? FIRST_OPERATOR[*at] : std::size(OPERATORS);
    // Signs with the same first character must lie side by side, and a longer one before its own
    // beginning, because the first match wins: >= has to come before >.
    for (; index < std::size(OPERATORS) && OPERATORS[index].text[0] == char(*start); ++index) {
        const Operator &sign = OPERATORS[index];
        for (at = start + 1; at < start + sign.length && char(*at) == sign.text[at - start];) ++at;
        if (at < start + sign.length) continue;
        finish(token, ScannerToken::WORD, start);
        token.meaning = MEANINGS + sign.meaning;
        return;
    }
    fail(Error::SYNTAX, spanFrom(start, start + 1));
}

void Scanner::skipBlanks() {
    for (;;) {
        at = afterBlanks(at);
        if (at[0] == '-' && at[1] == '-') {
            skipComment();
        } else if (*at == '\\') { // the next line continues this one
            // Only blanks may stand between the backslash and the line break. Otherwise the
            // pointer stays on the backslash, which is then read as a sign.
            const Character *end = afterBlanks(at + 1);
            if (*end != '\n' && *end != 0) return;
            // The line break is swallowed, so no line end is reported, but the 0 at the end of the
            // text is never passed.
            at = end + (*end == '\n');
        } else {
            return;
        }
    }
}

void Scanner::skipComment() {
    // Stops in front of the line break, so a line with a comment still gives its line end.
    for (; *at != 0 && *at != '\n'; ++at) {
        if (*at != '\\') continue;
        const Character *end = afterBlanks(at + 1);
        if (*end != '\n' && *end != 0) continue;
        // The comment ends here although its line is continued: what follows on the next line is
        // code again and belongs to the same statement.
        at = end + (*end == '\n');
        return;
    }
}

} // namespace compiler
