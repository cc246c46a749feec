/*
 * Gives the parser its tokens and settles words with several meanings by what the parser can take
 * at that moment. next() takes a token from the scanner, notes its place and number in the symbol,
 * and passes words with a meaning to word() and the others to name(). Where the state is not
 * enough, following words are read ahead and either joined to the token or put back, sometimes
 * stripped of their meaning. The choices depend on the present state, so the parser must have
 * dealt with one token before it asks for the next.
 */
#include "compiler/classifier.h"

#include <algorithm>
#include <utility>

namespace compiler {

using data::Token;
using data::WordRule;
using data::WordTable;

namespace {

// The token for a word whose table decides alone.
Token tokenOf(const Meaning &meaning) {
    // These tokens tell only the kind of word; which word it is stays in symbol.number. In the
    // other tables the number is itself the token.
    switch (meaning.table) {
    case WordTable::dllTypes: return Token::TOK_DLLTYPE;
    case WordTable::variableTypes: return Token::TOK_VARTYPE;
    case WordTable::keys: return Token::TOK_CONSTANT;
    case WordTable::systemProperties: return Token::TOK_SYSTEMPROP;
    case WordTable::resourceClasses: return Token::TOK_RESCLASS;
    case WordTable::objectProperties: return Token::TOK_OBJECTPROP;
    case WordTable::functions: return Token::TOK_FUNCTIONNAME;
    case WordTable::objectTypes: return Token::TOK_TOOLNAME;
    default: return Token(meaning.number);
    }
}

} // namespace

Token Classifier::next(Symbol &symbol) {
    // A start token goes out once, before anything is scanned, and leaves the symbol untouched.
    if (start != Token::END_OF_TEXT) return std::exchange(start, Token::END_OF_TEXT);
    ScannerToken token;
    scanner.next(token);
    symbol.start = token.start;
    symbol.end = token.end;
    symbol.number = int(token.hash);
    switch (token.kind) {
    case ScannerToken::LINE_END: return Token::LINE_END;
    case ScannerToken::TEXT: return Token::TOK_STRINGLITERAL;
    case ScannerToken::NUMBER: return Token::TOK_NUMBERLITERAL;
    case ScannerToken::WORD: return token.meaning ? word(token, symbol) : name(symbol);
    case ScannerToken::END: break;
    }
    return end();
}

// The last line needs no line end.
Token Classifier::end() {
    // Adds the line end only once; a state that takes line ends but not the end would otherwise
    // get them forever.
    const bool first = !std::exchange(ended, true);
    return first && !states.canTake(Token::END_OF_TEXT) && states.canTake(Token::LINE_END)
               ? Token::LINE_END
               : Token::END_OF_TEXT;
}

Token Classifier::word(const ScannerToken &word, Symbol &symbol) {
    const Meaning &meaning = *word.meaning;
    symbol.number = meaning.table == WordTable::keys ? -meaning.number : meaning.number;
    // Prefers the word's own token. The number changes only with the fallback, since it has to fit
    // the token returned.
    const auto choose = [&](Token otherwise, int number) {
        if (states.canTake(Token(meaning.number))) return Token(meaning.number);
        symbol.number = number;
        return otherwise;
    };
    switch (meaning.rule) {
    // The hash is the number that next() gives to plain names.
    case WordRule::elseIdentifier: return choose(Token::TOK_IDENTIFIER, int(word.hash));
    case WordRule::elseConstant: return choose(Token::TOK_CONSTANT, meaning.otherwise);
    case WordRule::elseProperty: return choose(Token::TOK_OBJECTPROP, meaning.otherwise);
    case WordRule::constant: symbol.number = meaning.otherwise; return Token::TOK_CONSTANT;
    case WordRule::readsAhead: return settleByNext(word, symbol);
    case WordRule::firstPossible:
        // The order of the tokens is their preference.
        for (int i = 0; i < meaning.tokenCount; ++i)
            if (states.canTake(meaning.tokens[i])) return meaning.tokens[i];
        return tokenOf(meaning);
    default: break;
    }
    // Called only for its check for two names in a row, so the result is dropped.
    if (meaning.table == WordTable::objectTypes) namesFollow(true);
    return tokenOf(meaning);
}

Token Classifier::settleByNext(const ScannerToken &word, Symbol &symbol) {
    if (word.is(Token::TOK_EXIT)) {
        nameNext({Token::TOK_CONDITIONS, Token::TOK_DO, Token::TOK_IN, Token::TOK_STEP, Token::TOK_TO,
                  Token::TOK_WHILE});
        return Token::TOK_EXIT;
    }
    if (!word.is(Token::TOK_FORWARD)) return is(symbol);
    const ScannerToken following = scanner.readAhead();
    if (following.is(Token::TOK_TO)) return Token::TOK_FORWARDTO;
    // Has to go back first, because nameNext() reads the same word again.
    scanner.putBack(following);
    nameNext({});
    return Token::TOK_FORWARD;
}

// Makes the next word a plain name unless it is one of the exceptions.
void Classifier::nameNext(std::initializer_list<Token> exceptions) {
    ScannerToken following = scanner.readAhead();
    const bool isWord = following.hash != 0; // and no sign, text or end
    // Without a meaning the word goes to name() when next() reaches it.
    if (isWord &&
        std::none_of(exceptions.begin(), exceptions.end(), [&](Token token) { return following.is(token); }))
        following.meaning = nullptr;
    scanner.putBack(following);
}

// `is`, `is in`, `is not`, `is not in`
Token Classifier::is(Symbol &symbol) {
    Token result = Token::TOK_OPIS;
    ScannerToken following = scanner.readAhead();
    const auto takeFollowing = [&](Token token) {
        result = token;
        symbol.end = following.end;
    };
    // For `is not in` this takes `not`, then `in` below turns TOK_OPISNOT into TOK_OPISNOTIN. For
    // `is not x` the x is put back and the symbol ends at `not`.
    if (following.is(Token::TOK_OPNOT)) {
        takeFollowing(Token::TOK_OPISNOT);
        following = scanner.readAhead();
    }
    if (following.is(Token::TOK_IN))
        takeFollowing(result == Token::TOK_OPIS ? Token::TOK_OPISIN : Token::TOK_OPISNOTIN);
    else
        scanner.putBack(following);
    return result;
}

// A word that means nothing else. Before `id`, a text or another name it is the type of an extension's
// control.
Token Classifier::name(Symbol &symbol) {
    // namesFollow() comes last because it can fail, which it may do only where an object's type is
    // possible.
    if (scanner.signFollows() || !states.canTake(Token::TOK_TOOLNAME) || !namesFollow(false))
        return Token::TOK_IDENTIFIER;
    symbol.number = int(Token::TOK_VBXBINDING);
    return Token::TOK_TOOLNAME;
}

// Whether a text, a name or `id` comes next, as behind the type of an object. Two names in a row are a
// mistake.
bool Classifier::namesFollow(bool isClass) {
    if (scanner.signFollows()) return false;
    const ScannerToken first = scanner.readAhead();
    const bool isName = first.kind == ScannerToken::TEXT || first.isName();
    if (isName) {
        const ScannerToken second = scanner.readAhead();
        if (second.kind == ScannerToken::TEXT || second.isName() || second.is(Token::TOK_ID))
            fail(Error::SYNTAX, second.span());
        // Put back in reverse order, so that the first is read first again.
        scanner.putBack(second);
    }
    scanner.putBack(first);
    return isName || (!isClass && first.is(Token::TOK_ID));
}

} // namespace compiler
