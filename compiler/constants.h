// The constants of a script: what each of them is, and how it comes onto the stack in the form that is
// wanted.
#pragma once

#include "compiler/emitter.h"

#include <deque>
#include <memory>
#include <optional>

namespace engine {
struct CallRecord;
struct Value;
} // namespace engine

namespace compiler {

struct Constant {
    enum Kind : uint8_t { OMITTED, NOTHING, INTEGER, REAL, TEXT, KEYWORD, POINT };

    Kind kind;
    int32_t integer = 0; // of a point: x in the low half, y in the high half
    double real = 0;
    std::string_view text;
    uint16_t keywordSet = 0, keyword = 0;
    bool isCode = false;  // an integer that the compiler has put there: the number of any keyword
    bool isColor = false; // the text is that of a colour, by a word like `red`

    bool isNumber() const { return kind == INTEGER || kind == REAL; }
    bool isWhole() const { return kind == INTEGER; }
    // A text that is no number in any country.
    bool isWord() const {
        return kind == TEXT &&
               std::none_of(text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; });
    }
    // The type that it has by itself.
    TypeNumber type() const;
};

class Constants {
public:
    Constants(std::string_view script, Emitter &emitter);
    ~Constants();
    Constants(const Constants &) = delete;
    Constants &operator=(const Constants &) = delete;

    // What a node stands for, its chunks left aside; nothing when it is no constant. A minus before a number
    // belongs to it, and two whole numbers make a point. Names are not asked for here.
    std::optional<Constant> constantOf(const ExpressionNode &node);
    static Constant textOf(const Name &name) { return {Constant::TEXT, 0, 0, name.text}; }

    // Writes a constant that must fit the type: errors 2 and 3 at `place`.
    void write(const Constant &constant, TypeNumber wanted, const ExpressionNode &place);
    // The same for one that is only stored as that type. What does not fit is left to the run, whose error
    // then concerns this statement and not the whole script; only numbers out of range are errors here too.
    void writeForStore(const Constant &constant, TypeNumber wanted, const ExpressionNode &place);

    // Whether a text is a keyword of the set.
    bool isKeyword(std::string_view text, TypeNumber set);
    // Whether objects of a class belong to a constraint type.
    bool isObjectType(uint16_t objectClass, uint8_t constraint);

    // Values can refer to constants only in the code of the handler that runs. A text that runs in the frame
    // of another one must make values of its own.
    void copyLiterals(bool yes) { copiesLiterals = yes; }

private:
    std::string_view contentsOf(Span literal);
    void writeValue(const Constant &constant);
    void writeLiteral(std::string_view bytes, bool isText);
    // False: nothing was written, because it does not fit or only the run can tell.
    bool writeText(const Constant &constant, TypeNumber wanted);
    bool writeNumber(const Constant &constant, TypeNumber wanted, const ExpressionNode &place);
    bool writeByEngine(const Constant &constant, TypeNumber wanted);
    bool writeFitting(const Constant &constant, TypeNumber wanted, const ExpressionNode &place);

    engine::CallRecord &engineCall();
    engine::Value valueOf(const Constant &constant);

    std::string_view script;
    Emitter &emitter;
    bool copiesLiterals = false;
    std::deque<std::string> contents;         // of texts with quotes inside
    std::unique_ptr<engine::CallRecord> call; // made when the engine has to convert something
};

} // namespace compiler
