#include "compiler/scanner.h"

#include "compiler/hash.h"
#include "compiler/tables.h"
#include "data/characters.h"

#include <cstring>

namespace compiler {
namespace {

using Character = unsigned char;

enum CharacterClass : uint8_t { LETTER = 1, DIGIT = 2, HEX_DIGIT = 4 };

bool is(Character character, int classes) {
    return data::characters[character].digits & classes;
}

bool startsWord(Character character) {
    return is(character, LETTER) || character == '_';
}

bool continuesWord(Character character) {
    return is(character, LETTER | DIGIT) || character == '_' || character == '\'';
}

bool isBlank(Character character) {
    return (character <= ' ' && character != 0 && character != '\n') || character == 127;
}

const Character *afterBlanks(const Character *at) {
    while (isBlank(*at)) ++at;
    return at;
}

// A word's entry in the dictionary; the hash is that of its lower-case form.
const DictionaryWord *findWord(const Character *word, size_t length, uint32_t hash) {
    constexpr uint32_t places = std::size(DICTIONARY);
    for (uint32_t place = hash % places; DICTIONARY[place].meaningCount; place = (place + 1) % places) {
        const DictionaryWord &entry = DICTIONARY[place];
        if (entry.hash != hash || entry.length != length) continue;
        const char *text = WORD_CHARACTERS + entry.text;
        size_t i = 0;
        while (i < length && data::characters[word[i]].lower == Character(text[i])) ++i;
        if (i == length) return &entry;
    }
    return nullptr;
}

} // namespace

Scanner::Scanner(const std::string &text, const StateStack &states)
    : begin(reinterpret_cast<const Character *>(text.c_str())), at(begin), states(states) {}

ScannerToken Scanner::next() {
    if (forced) forced = forced == 1 ? 2 : 0;
    if (waitingCount) return waiting[--waitingCount];
    const ScannerToken token = scan();
    if (token.span.end() > MAX_TEXT_LENGTH) fail(Error::TOO_LARGE, token.span);
    return token;
}

ScannerToken Scanner::readAhead() {
    ahead = true;
    const ScannerToken token = next();
    ahead = false;
    return token;
}

void Scanner::putBack(const ScannerToken &token) {
    if (waitingCount == waiting.size()) fail(Error::INTERNAL, token.span);
    waiting[waitingCount++] = token;
}

bool Scanner::signFollows() {
    if (waitingCount) return false;
    skipBlanks();
    return !startsWord(*at) && !isQuote(*at) && *at != '@';
}

Span Scanner::spanFrom(const Character *start, const Character *end) const {
    return {uint16_t(start - begin), uint16_t(end - start)};
}

ScannerToken Scanner::finish(ScannerToken::Kind kind, const Character *start) {
    return {kind, spanFrom(start, at)};
}

ScannerToken Scanner::scan() {
    for (;;) {
        skipBlanks();
        const Character *start = at;
        if (startsWord(*at)) {
            ScannerToken token;
            if (scanWord(token, forced != 0)) return token;
            continue; // a word that means nothing
        }
        if (*at == 0) return finish(ScannerToken::END, start);
        if (*at == '\n') {
            if (at > begin && at[-1] == '\r') --start;
            const ScannerToken token{ScannerToken::LINE_END, spanFrom(start, start)};
            ++at;
            return token;
        }
        if (*at == ';') {
            ++at;
            return finish(ScannerToken::LINE_END, start);
        }
        if (isQuote(*at)) return scanText();
        if (*at == '@' && startsWord(at[1])) {
            ++at;
            ScannerToken token;
            if (scanWord(token, true)) return token;
            continue;
        }
        if (is(*at, DIGIT) || (*at == '.' && is(at[1], DIGIT))) return scanNumber();
        return scanOperator();
    }
}

// False for a word that is dropped wherever it stands.
bool Scanner::scanWord(ScannerToken &token, bool isName) {
    const Character *start = at;
    uint32_t hash = HASH_START;
    do hash = hashStep(hash, data::characters[*at].lower);
    while (continuesWord(*++at));
    token = finish(ScannerToken::WORD, start);
    token.hash = hash;

    const DictionaryWord *word = findWord(start, size_t(at - start), hash);
    if (!word) return true;
    const Meaning *meaning = MEANINGS + word->firstMeaning;
    if (meaning->rule == WordRule::dropped) return false;
    if (isName) return true;
    for (int i = 0; i < word->meaningCount; ++i, ++meaning)
        if (canMean(*meaning)) {
            token.meaning = meaning;
            return true;
        }
    return true;
}

bool Scanner::canMean(const Meaning &meaning) const {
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
    uint32_t hash = HASH_START;
    for (const Character character : text) hash = hashStep(hash, data::characters[character].lower);
    const DictionaryWord *word =
        findWord(reinterpret_cast<const Character *>(text.data()), text.size(), hash);
    for (int i = 0; word && i < word->meaningCount; ++i)
        if (MEANINGS[word->firstMeaning + i].table == table) return &MEANINGS[word->firstMeaning + i];
    return nullptr;
}

// A quote inside a text is written twice; any of the three quotes ends a text that another one has opened.
ScannerToken Scanner::scanText() {
    const Character *start = at++;
    for (;; ++at) {
        if (*at == 0 || *at == '\n') {
            if (at[-1] == '\r') --at;
            fail(Error::UNTERMINATED_STRING, spanFrom(start, at));
        }
        if (!isQuote(*at)) continue;
        if (!isQuote(at[1])) break;
        ++at;
    }
    ++at;
    return finish(ScannerToken::TEXT, start);
}

ScannerToken Scanner::scanNumber() {
    const Character *start = at;
    bool hasExponent = false;
    if (*at == '0' && (at[1] | 0x20) == 'x' && is(at[2], HEX_DIGIT)) {
        for (at += 2; is(*at, HEX_DIGIT);) ++at;
    } else {
        while (is(*at, DIGIT)) ++at;
        if (*at == '.') ++at;
        while (is(*at, DIGIT)) ++at;
        const Character *digits = at + (at[1] == '+' || at[1] == '-' ? 2 : 1);
        hasExponent = (*at | 0x20) == 'e' && is(*digits, DIGIT);
        if (hasExponent)
            for (at = digits; is(*at, DIGIT);) ++at;
    }
    // `1e+` and `0x` are a number and a word; any other letter behind a number is a mistake.
    const bool isBareMark = (*at | 0x20) == 'e' || ((*at | 0x20) == 'x' && *start == '0' && at == start + 1);
    if (is(*at, LETTER) && !hasExponent && !(isBareMark && !is(at[1], LETTER | DIGIT))) {
        while (is(*at, LETTER | DIGIT)) ++at;
        fail(Error::NOT_A_NUMBER, spanFrom(start, at));
    }
    return finish(ScannerToken::NUMBER, start);
}

ScannerToken Scanner::scanOperator() {
    for (const Operator &sign : OPERATORS) {
        if (std::strncmp(reinterpret_cast<const char *>(at), sign.text, sign.length) != 0) continue;
        const Character *start = at;
        at += sign.length;
        ScannerToken token = finish(ScannerToken::WORD, start);
        token.meaning = MEANINGS + sign.meaning;
        return token;
    }
    fail(Error::SYNTAX, spanFrom(at, at + 1));
}

void Scanner::skipBlanks() {
    for (;;) {
        at = afterBlanks(at);
        if (at[0] == '-' && at[1] == '-') {
            skipComment();
        } else if (*at == '\\') { // the next line continues this one
            const Character *end = afterBlanks(at + 1);
            if (*end != '\n' && *end != 0) return;
            at = end + (*end == '\n');
        } else {
            return;
        }
    }
}

void Scanner::skipComment() {
    for (; *at != 0 && *at != '\n'; ++at) {
        if (*at != '\\') continue;
        const Character *end = afterBlanks(at + 1);
        if (*end != '\n' && *end != 0) continue;
        at = end + (*end == '\n');
        return;
    }
}

} // namespace compiler
