/*
 * Finds out which expressions are constants and writes code that pushes them in the type wanted.
 * constantOf turns a tree node into a Constant; write and writeForStore then send it through
 * writeFitting, which chooses between plain pushes, conversions at compile time and conversions
 * left to the run. Colours, points and keywords are converted by the script engine itself, on a
 * heap of its own that is made at the first need. The writers return false only before they have
 * emitted anything, so a caller can still report an error or write the constant in another way.
 */
#include "compiler/constants.h"

#include "compiler/scanner.h"
#include "engine/values/conversion.h"
#include "engine/values/keywords.h"
#include "engine/values/numbers.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"

#include <charconv>
#include <cmath>
#include <cstring>

namespace compiler {
namespace {

constexpr double PI = 3.14159265358979323846;

// Named constants from 3 on; 0 is a form feed, 1 nothing, 2 pi. The colours are hue, lightness and
// saturation.
constexpr std::string_view NAMED_TEXTS[] = {
    "\"",         "\r",          "\n",          "\r\n",      " ",          "\t",         ",",
    "0,100,0",    "0,0,0",       "0,50,100",    "60,50,100", "120,50,100", "180,50,100", "240,50,100",
    "300,50,100", "0,50.1875,0", "0,75.3125,0", "\xAB",      "\xBB",       "\x1A",
};

// A whole value that fits 32 bits becomes an integer however it was written, so 1e3 and 1000 are
// the same constant. The lowest integer has its own test because its absolute value is beyond the
// limit above; what is larger, or infinite, stays a real.
Constant number(double value) {
    if (value == std::floor(value) && std::abs(value) <= 2147483647.0)
        return {Constant::INTEGER, int32_t(value)};
    if (value == -2147483648.0) return {Constant::INTEGER, INT32_MIN};
    return {Constant::REAL, 0, value};
}

// A number as scripts write it, in the same way in every country.
std::optional<Constant> readNumber(std::string_view text) {
    const char *const end = text.data() + text.size();
    // Setting bit 0x20 accepts both x and X: "0x1F" gives 31. Digits that exceed 64 bits give
    // infinity, while a character that is no hex digit makes the text no number at all.
    if (text.size() > 2 && text[0] == '0' && (text[1] | 0x20) == 'x') {
        uint64_t value = 0;
        const auto result = std::from_chars(text.data() + 2, end, value, 16);
        if (result.ptr != end) return std::nullopt;
        return number(result.ec == std::errc() ? double(value) : HUGE_VAL);
    }
    // Whole numbers are tried first. "3000000000" does not fit 32 bits and goes on to the reading
    // as a double, which makes it a real.
    int32_t whole = 0;
    if (const auto result = std::from_chars(text.data(), end, whole);
        result.ptr == end && result.ec == std::errc())
        return Constant{Constant::INTEGER, whole};
    double value = 0;
    const auto result = std::from_chars(text.data(), end, value);
    // For an empty text the reading stops at once, which is also its end, so emptiness needs a
    // test of its own.
    if (result.ptr != end || text.empty()) return std::nullopt;
    if (result.ec == std::errc::result_out_of_range) value = text.find('-') == text.npos ? HUGE_VAL : 0;
    return number(value);
}

bool isEngineSet(const data::Type &info) { // converted by the engine
    return info.kind == data::TypeKind::keywordSet || info.number == type::Color ||
           info.number == type::rgbColor || info.number == type::Point;
}

} // namespace

// The type in which the constant is at hand without a conversion. Negative type numbers are the
// raw forms, positive ones the forms that are script values; keywords, nothing and an omitted part
// exist only as values.
TypeNumber Constant::type() const {
    switch (kind) {
    case INTEGER: return -type::Long;
    case REAL: return -type::Number;
    case TEXT: return -type::String;
    case POINT: return -type::Point;
    default: return type::Value;
    }
}

// Constants hold views into the script, so the script must outlive them.
Constants::Constants(std::string_view script, Emitter &emitter) : script(script), emitter(emitter) {}

Constants::~Constants() {
    // Without an engine call there has been no heap to give back.
    if (call) engine::HEAPDEREGISTER(call->heap);
}

// Answers nothing for whatever only the run can know. A literal that was scanned as a number but
// can't be read as one fails here instead.
std::optional<Constant> Constants::constantOf(const ExpressionNode &node) {
    switch (node.kind) {
    case NodeKind::LiteralConstant: {
        const auto &literal = static_cast<const LiteralConstant &>(node);
        switch (literal.literal) {
        case LiteralKind::STRING: return Constant{Constant::TEXT, 0, 0, contentsOf(node.span)};
        case LiteralKind::NUMBER: {
            const auto read = readNumber(script.substr(node.span.start, node.span.length));
            if (!read) fail(Error::NOT_A_NUMBER, node);
            return read;
        }
        case LiteralKind::LONG:
            // isCode says that the integer may already be a keyword's number, which writeByEngine
            // then pushes without asking the engine.
            return Constant{.kind = Constant::INTEGER, .integer = literal.value, .isCode = true};
        case LiteralKind::WORD:
            return Constant{Constant::TEXT, 0, 0, script.substr(node.span.start, node.span.length)};
        }
        break;
    }
    case NodeKind::KeywordConstant: {
        const auto &keyword = static_cast<const KeywordConstant &>(node);
        if (keyword.set == KeywordConstant::OMITTED) return Constant{Constant::OMITTED};
        return Constant{Constant::KEYWORD, 0, 0, {}, keyword.set, keyword.value};
    }
    case NodeKind::NamedConstant: {
        const int which = static_cast<const NamedConstant &>(node).number;
        // A negative number carries a whole number itself: -5 stands for the constant 5.
        if (which < 0) return Constant{Constant::INTEGER, -which};
        if (which == 0) return Constant{Constant::TEXT, 0, 0, "\f"};
        if (which == 1) return Constant{Constant::NOTHING};
        if (which == 2) return Constant{Constant::REAL, 0, PI};
        // These are numbers of constants, not places in the table: WHITE is 10 and finds its text
        // at place 7.
        constexpr int WHITE = 10, LIGHT_GRAY = 19;
        return Constant{.kind = Constant::TEXT,
                        .text = NAMED_TEXTS[which - 3],
                        .isColor = which >= WHITE && which <= LIGHT_GRAY};
    }
    case NodeKind::UnaryExpr: {
        const ExpressionNode &operand = *static_cast<const UnaryExpr &>(node).operand;
        const auto *literal = as<LiteralConstant>(&operand);
        // Only a minus directly before a literal without chunks is folded; anything else is left
        // to the run.
        if (node.token != Token::TOK_OPMINUS || !literal || operand.chunks) break;
        const auto positive = constantOf(operand);
        if (!positive->isNumber()) break;
        // The sign is changed as a double so that the lowest integer comes out whole: 2147483648
        // is read as a real, and its negative fits 32 bits again.
        return number(positive->isWhole() ? -double(positive->integer) : -positive->real);
    }
    case NodeKind::PointExpr: {
        const auto &point = static_cast<const PointExpr &>(node);
        // A point is a constant only if both parts are whole numbers of 16 bits with sign.
        // Negative parts qualify too, since constantOf folds their minus.
        if (point.x->chunks || point.y->chunks) break;
        const auto x = constantOf(*point.x), y = constantOf(*point.y);
        const auto fits = [](const auto &part) {
            return part && part->isWhole() && std::in_range<int16_t>(part->integer);
        };
        if (!fits(x) || !fits(y)) break;
        // x takes the low word and y the high one: (3, -2) becomes 0xFFFE0003. The cast of x keeps
        // the sign of a negative x out of y's half.
        return Constant{Constant::POINT, int32_t(uint16_t(x->integer) | uint32_t(y->integer) << 16)};
    }
    default: break;
    }
    return std::nullopt;
}

// The literal includes its quotes, so its length is at least 2. Contents without inner quotes are
// a view into the script; others are built in contents, whose elements must stay in place as it
// grows, because constants keep views of them.
std::string_view Constants::contentsOf(Span literal) {
    const std::string_view inside = script.substr(literal.start + 1, literal.length - 2);
    if (std::none_of(inside.begin(), inside.end(), isQuote)) return inside;
    std::string &text = contents.emplace_back();
    // Inner quotes come in pairs, and the second of each pair is kept: a""b gives a"b.
    for (size_t i = 0; i < inside.size(); ++i) text += isQuote(inside[i]) ? inside[++i] : inside[i];
    return text;
}

// ---- Writing ----

void Constants::write(const Constant &constant, TypeNumber wanted, const ExpressionNode &place) {
    // Clears an older error, so that the message taken below belongs to this constant.
    if (call) engine::CDBRESETPLERR(*call);
    if (writeFitting(constant, wanted, place)) return;
    Failure failure{Error::CONSTANT_TYPE, place.span};
    // The engine's own message, if there is one, says more than the general one.
    if (call && call->error) failure.message = call->error.message;
    throw failure;
}

// Where write reports an error, this leaves the conversion to the run. A number outside the range
// of an integer type still fails, since writeNumber throws.
void Constants::writeForStore(const Constant &constant, TypeNumber wanted, const ExpressionNode &place) {
    if (writeFitting(constant, wanted, place)) return;
    writeValue(constant);
    emitter.convert(type::Value, wanted);
}

// True when the constant has been written, or for Void, where nothing is to be pushed. False means
// that no code has been emitted.
bool Constants::writeFitting(const Constant &constant, TypeNumber wanted, const ExpressionNode &place) {
    const data::Type &info = typeInfo(wanted);
    if (wanted == type::Void) return true;
    if (constant.kind == Constant::OMITTED) {
        // An omitted part still has to fill its place on the stack, so it becomes a zero of the
        // width of the raw type. Raw numbers are asked for before the size, because they have a
        // form of their own with a flag word.
        if (!isRaw(wanted) || (info.kind == data::TypeKind::object && wanted != -type::Point))
            emitter.pushValue(NULL_VALUE);
        else if (wanted == -type::Number)
            emitter.pushNumber(0);
        else if (info.rawSize == 8)
            emitter.pushReal(0);
        else if (info.rawSize == 4)
            emitter.pushLong(0);
        else
            emitter.pushWord(0);
        return true;
    }
    // This comes before the switch because colours and points are picked by their type number,
    // whatever their kind.
    if (isEngineSet(info)) return writeByEngine(constant, wanted);
    switch (info.kind) {
    case data::TypeKind::base: writeValue(constant); return true;
    case data::TypeKind::string: return writeText(constant, wanted);
    case data::TypeKind::number:
    case data::TypeKind::double_:
    case data::TypeKind::integer: return writeNumber(constant, wanted, place);
    default: // lists, objects and what else only the run can make of a text
        writeValue(constant);
        emitter.convert(type::Value, wanted);
        return true;
    }
}

void Constants::writeValue(const Constant &constant) {
    switch (constant.kind) {
    case Constant::OMITTED:
    case Constant::NOTHING: emitter.pushValue(NULL_VALUE); break;
    case Constant::INTEGER:
        // Integers in this range fit into the value word itself. Larger ones are pushed raw and
        // made into a value by the run.
        if (constant.integer >= engine::smallestInteger && constant.integer <= engine::largestInteger) {
            emitter.pushValue(engine::Value::integer(constant.integer).word);
        } else {
            emitter.pushLong(constant.integer);
            emitter.convert(-type::Long, type::Value);
        }
        break;
    case Constant::REAL:
        writeLiteral({reinterpret_cast<const char *>(&constant.real), sizeof constant.real}, false);
        break;
    case Constant::TEXT:
        if (constant.isColor)
            emitter.pushValue(valueOf(constant).word);
        else
            writeLiteral(constant.text, true);
        break;
    case Constant::KEYWORD:
        emitter.pushValue(
            engine::Value::keyword(engine::TypeCode(constant.keywordSet), constant.keyword).word);
        break;
    case Constant::POINT:
        emitter.pushLong(constant.integer);
        emitter.convert(-type::Point, type::Value);
        break;
    }
}

// A value that refers to a text or a real in the code.
void Constants::writeLiteral(std::string_view bytes, bool isText) {
    // Without copiesLiterals the value refers to the bytes in the code by a near address. With it,
    // the run makes the value from a far address or from the pushed real.
    if (!copiesLiterals) {
        emitter.reference(Opcode::OP_PUSH_CODE_NEAR, emitter.constant(bytes, isText));
        emitter.op(isText ? Opcode::OP_PUSH_LITERAL_4 : Opcode::OP_PUSH_LITERAL_5);
    } else if (isText) {
        emitter.reference(Opcode::OP_PUSH_CODE_FAR, emitter.constant(bytes, isText));
        emitter.convert(-type::String, type::String);
    } else {
        double real;
        std::memcpy(&real, bytes.data(), sizeof real);
        emitter.pushReal(real);
        emitter.convert(-type::Double, type::Value);
    }
}

bool Constants::writeText(const Constant &constant, TypeNumber wanted) {
    // The longest integer, -2147483648, takes 11 characters. The text is a view of this array, so
    // it must be written before the method ends.
    char digits[16];
    std::string_view text = constant.text;
    // Integers are turned into digits here; reals, keywords and points are converted by the run.
    if (constant.kind == Constant::INTEGER)
        text = {digits, size_t(std::to_chars(digits, std::end(digits), constant.integer).ptr - digits)};
    else if (constant.kind != Constant::TEXT && constant.kind != Constant::NOTHING) {
        writeValue(constant);
        emitter.convert(type::Value, wanted);
        return true;
    }
    // As a value, nothing stays the null value and differs from an empty text. As a raw string
    // both are a null pointer, and no constant is put into the code.
    if (!isRaw(wanted))
        writeValue(constant.kind == Constant::NOTHING ? constant : Constant{Constant::TEXT, 0, 0, text});
    else if (text.empty())
        emitter.pushLong(0);
    else
        emitter.reference(Opcode::OP_PUSH_CODE_FAR, emitter.constant(text, true));
    return true;
}

// Brings the constant to a number first, then checks it against the type and pushes it in the raw
// form or as a value.
bool Constants::writeNumber(const Constant &given, TypeNumber wanted, const ExpressionNode &place) {
    Constant constant = given;
    if (constant.kind == Constant::TEXT) {
        // What a text with digits means depends on the country where the script runs.
        if (const auto read = readNumber(constant.text))
            constant = *read;
        else if (constant.isWord())
            return writeByEngine(constant, wanted); // which says why it is none
    }
    const data::Type &info = typeInfo(wanted);
    if (!constant.isNumber()) {
        writeValue(constant);
        emitter.convert(type::Value, wanted);
        return true;
    }
    const double value = constant.isWhole() ? constant.integer : constant.real;
    if (info.kind == data::TypeKind::integer) {
        // The rows are signClass 0, 1 and 2: from 0 with all bits, from 0 without the top bit, and
        // from 1. Class 255 is signed and does not use the table, so it must not be taken as an
        // index.
        static constexpr struct {
            double low, high16, high32;
        } ranges[] = {{0, 65535, 4294967295.0}, {0, 32767, 2147483647}, {1, 65535, 2147483647}};
        const bool isSigned = info.signClass == 255, isSmall = info.rawSize == 2;
        // Halves go up: 2.5 becomes 3 and -2.5 becomes -2. The range is tested after rounding, so
        // 65535.4 still fits an unsigned word.
        const double rounded = std::floor(value + 0.5);
        const double low = !isSigned ? ranges[info.signClass].low : isSmall ? -32768.0 : -2147483648.0;
        const double high = isSigned  ? (isSmall ? 32767.0 : 2147483647.0)
                            : isSmall ? ranges[info.signClass].high16
                                      : ranges[info.signClass].high32;
        // Written as a negation so that a value that is not a number, for which every comparison
        // is false, is refused as well.
        if (!(rounded >= low && rounded <= high)) fail(Error::INTEGER_RANGE, place);
        // number() makes a real of what exceeds 32 bits with sign. The raw long goes through 64
        // bits instead, so 4294967295 keeps its bits and is pushed as -1.
        if (!isRaw(wanted))
            writeValue(number(rounded));
        else if (isSmall)
            emitter.pushWord(uint16_t(int32_t(rounded)));
        else
            emitter.pushLong(int32_t(int64_t(rounded)));
    } else if (!isRaw(wanted)) {
        writeValue(constant);
    } else if (wanted != -type::Number) {
        emitter.pushReal(value);
    } else if (constant.isWhole()) {
        emitter.pushNumber(constant.integer);
    } else { // the flag word says that it is a real
        emitter.pushReal(value);
        emitter.pushWord(0);
    }
    return true;
}

// ---- The engine ----

engine::CallRecord &Constants::engineCall() {
    // Registering the heap waits until a constant needs the engine. If it fails, call stays empty,
    // so the destructor has nothing to release.
    if (!call) {
        constexpr uint32_t HEAP_SIZE = 1 << 20;
        engine::ScriptHeap *heap = engine::HEAPREGISTER(HEAP_SIZE);
        if (!heap) fail(Error::NO_MEMORY, Span{});
        call = std::make_unique<engine::CallRecord>();
        call->heap = heap;
    }
    // Every use starts without an error, so an error has to be read before the next call of this
    // method.
    engine::CDBRESETPLERR(*call);
    return *call;
}

engine::Value Constants::valueOf(const Constant &constant) {
    using namespace engine;
    CallRecord &call = engineCall();
    switch (constant.kind) {
    case Constant::INTEGER: return VALUENEWFROMLONG(call, constant.integer);
    case Constant::REAL: return VALUENEWFROMDOUBLE(call, constant.real);
    case Constant::TEXT: {
        const Value text = VALUENEWSTRING(call, constant.text);
        // A named colour is stored as text and becomes a colour value here, before any conversion
        // to the type wanted.
        return constant.isColor ? VALUEAS(call, valueType::color, text) : text;
    }
    case Constant::KEYWORD: return VALUENEWKEYWORD(call, TypeCode(constant.keywordSet), constant.keyword);
    case Constant::POINT:
        return VALUENEWPOINT(call, {int16_t(constant.integer), int16_t(constant.integer >> 16)});
    default: return noValue;
    }
}

// Converts during the compile as the engine would at the run, and emits code only when that has
// succeeded.
bool Constants::writeByEngine(const Constant &constant, TypeNumber wanted) {
    using namespace engine;
    const data::Type &info = typeInfo(wanted);
    if (constant.isCode && info.kind == data::TypeKind::keywordSet) {
        if (isRaw(wanted))
            emitter.pushWord(uint16_t(constant.integer));
        else
            emitter.pushValue(Value::keyword(TypeCode(info.runtimeCode), uint16_t(constant.integer)).word);
        return true;
    }
    if (constant.kind == Constant::NOTHING) {
        // Nothing has no raw form as a keyword, colour or point: write reports an error for it,
        // and writeForStore leaves it to the run.
        if (isRaw(wanted)) return false;
        emitter.pushValue(NULL_VALUE);
        return true;
    }
    // The point is already packed as the raw form needs it, so the engine is not asked.
    if (constant.kind == Constant::POINT && info.number == type::Point) {
        emitter.pushLong(constant.integer);
        emitter.convert(-type::Point, wanted);
        return true;
    }
    // valueOf also creates the call that the next lines use, so it has to come first.
    const Value value = valueOf(constant);
    const Value converted = value ? VALUEAS(*call, TypeCode(info.runtimeCode), value) : noValue;
    if (!converted) return false;

    if (info.kind == data::TypeKind::keywordSet) {
        if (isRaw(wanted))
            emitter.pushWord(converted.keywordNumber());
        else
            emitter.pushValue(converted.word);
        return true;
    }
    // A colour or point is pushed raw and then converted to the type wanted; a point is packed
    // with x in the low word, as in constantOf.
    const Native native = VALUEVALUE(*call, converted);
    if (const auto *color = std::get_if<uint32_t>(&native))
        emitter.pushLong(int32_t(*color));
    else if (const auto *point = std::get_if<Point>(&native))
        emitter.pushLong(int32_t(uint16_t(point->x) | uint32_t(uint16_t(point->y)) << 16));
    else
        return false;
    emitter.convert(-info.number, wanted);
    return true;
}

// Asks for the same conversion by which writeByEngine writes a keyword, so a text accepted here
// can also be written for that set.
bool Constants::isKeyword(std::string_view text, TypeNumber set) {
    engine::CallRecord &call = engineCall();
    const engine::TryOnly attempt(call);
    const engine::Value value = engine::VALUENEWSTRING(call, text);
    return value && engine::VALUEAS(call, engine::TypeCode(typeInfo(set).runtimeCode), value);
}

// Only the success of the conversion counts; the number that it yields is dropped.
bool Constants::isObjectType(uint16_t objectClass, uint8_t constraint) {
    engine::CallRecord &call = engineCall();
    const engine::TryOnly attempt(call);
    engine::Native number;
    return engine::VALUEASC(call, constraint, number,
                            engine::Value::keyword(engine::keywordType::objectType, objectClass));
}

} // namespace compiler
