// The syntax tree of a script: what the parser builds and code generation walks.
//
// The parser hands one handler after the other to a HandlerSink; a tree lives until the sink returns. Nodes
// are plain records in the compile's arena: whoever walks them switches on `kind` or asks with as<T>(). A
// node's class says what it holds, its token tells statements or operators of one class apart (numbers of
// data/tokens.tsv).
//
// How deep a tree can be: the parser's stack allows about 600 levels, so walking it by calls is safe, with
// one exception. The left side of a binary operator can be as long as the text (`a & b & c ...`). So whoever
// walks a BinaryExpr goes down `inner` in a loop, and up again by `outer`:
//
//     BinaryExpr *level = &top;
//     while (level->inner) level = level->inner; // what comes before the operands, outermost first
//     for (;; level = level->outer) {            // then each operator; its `inner` is done
//         ...
//         if (level == &top) break;
//     }
//
// Operands stand in the order in which the routine of their command, function or operator wants them. Parts
// that the text leaves out are there as constants, except where a field says that it may be null.
#pragma once

#include "compiler/arena.h"
#include "compiler/compiler.h"
#include "data/tokens.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace compiler {

using data::Token;

enum class NodeKind : uint8_t {
    // Statements.
    StatementNode,
    ContainerCommand,
    PopStatement,
    SendStatement,
    SelectStatement,
    InsertGraphicStatement,
    DrawStatement,
    SortStatement,
    JumpStatement,
    LinkDllStatement,
    // Control structures.
    IfStatement,
    LoopStatement,
    StepStatement,
    ConditionsStatement,
    SpoolerBlock,
    InContextBlock,
    TranslateMessagesBlock,
    // Expressions.
    PointExpr,
    ArgumentList,
    FunctionCallExpr,
    PageRefExpr,
    ObjectKeywordExpr,
    UnaryExpr,
    NotExpr,
    BinaryExpr,
    // Containers: expressions that can be assigned.
    VariableRef,
    SystemPropertyRef,
    ObjectPropertyRef,
    TextOfRef,
    UserPropertyRef,
    KeywordContainerRef,
    ArrayElementRef,
    // Constants.
    KeywordConstant,
    LiteralConstant,
    NamedConstant,
};

constexpr bool isContainer(NodeKind kind) {
    return kind >= NodeKind::VariableRef && kind <= NodeKind::ArrayElementRef;
}

struct Variable;

// A name of a script. Within a handler there is one Name for each spelling, letter case ignored, so names are
// equal when their addresses are.
struct Name {
    std::string_view text; // as first written
    uint32_t hash = 0;
    Variable *variable = nullptr; // null from the parser; settled for the whole handler before code is made
    Name *next = nullptr;         // in the parser's table
};

struct SyntaxNode {
    NodeKind kind{};      // set by Arena::make
    bool hasSpan = false; // without it the place is unknown and `span` is empty
    Token token{};
    Span span;
};

template<class T>
T *as(SyntaxNode *node) {
    return node && node->kind == T::KIND ? static_cast<T *>(node) : nullptr;
}
template<class T>
const T *as(const SyntaxNode *node) {
    return node && node->kind == T::KIND ? static_cast<const T *>(node) : nullptr;
}

// ---- Expressions ----

struct ChunkExpr;

struct ExpressionNode : SyntaxNode {
    ExpressionNode *next = nullptr; // in the list of operands, arguments or indices that holds this node
    ChunkExpr *chunks = nullptr;    // parts taken of the value, in the order in which they apply

    // What is to be done with the value: a type number (data/types.tsv), negative for raw forms. Set after
    // parsing.
    int16_t wantedType = 0;
};

enum class ChunkUnit : uint8_t { CHARACTER = 0, ITEM = 1, ROW = 2, WORD = 3 };

// `word 2 of`, `items 3 to 4 of`, `last char of`. It belongs to the expression after `of`: in `char 1 of word
// 2 of x` the variable x carries word 2 and then char 1.
struct ChunkExpr {
    ChunkExpr *next = nullptr;
    Span span;
    ExpressionNode *from = nullptr; // null: `position` tells
    ExpressionNode *to = nullptr;   // null: one chunk
    int16_t position = 0;           // first 1 to tenth 10, last -1, any -2, middle -3
    ChunkUnit unit = ChunkUnit::CHARACTER;
};

// `x, y`
struct PointExpr : ExpressionNode {
    static constexpr auto KIND = NodeKind::PointExpr;
    ExpressionNode *x = nullptr;
    ExpressionNode *y = nullptr;
};

// Several values that go in as one list.
struct ArgumentList : ExpressionNode {
    static constexpr auto KIND = NodeKind::ArgumentList;
    ExpressionNode *items = nullptr;
};

struct FunctionCallExpr : ExpressionNode {
    static constexpr auto KIND = NodeKind::FunctionCallExpr;
    uint16_t function = 0;               // built-in function number (functions of data/catalogue.tsv)
    ExpressionNode *arguments = nullptr; // as written; their number is not checked yet
};

// How a page, background, book, object or resource is referred to.
enum class ReferenceForm : uint8_t {
    POSITION = 0, // `last page`: position as in ChunkExpr
    NAME = 1,     // `page 3`, `page "index"`: by number or name
    RELATIVE = 2, // `next page` -4, `previous page` -5
    ID = 3,       // `page id 5`
};

// The token says what is referred to: TOK_BOOK, TOK_BACKGROUND, TOK_PAGE, TOK_TOOLNAME (an object),
// TOK_RESCLASS.
struct PageRefExpr : ExpressionNode {
    static constexpr auto KIND = NodeKind::PageRefExpr;
    uint16_t referredClass = 0; // book 1, background 4, page 5; the class number of an object or resource
    ReferenceForm form = ReferenceForm::NAME;
    int16_t position = 0;
    ExpressionNode *designator = nullptr; // name, number or id; null when `position` tells
    ExpressionNode *owner = nullptr;      // after `of`; null = where the script runs
    std::string_view className;           // of a control of an extension: only the run knows its class
};

enum class KeywordObject : uint8_t {
    THIS_BOOK = 0,
    THIS_BACKGROUND = 1,
    THIS_PAGE = 2,
    SELF = 3,
    TARGET = 4,
    THIS_WINDOW = 6,
};

struct ObjectKeywordExpr : ExpressionNode {
    static constexpr auto KIND = NodeKind::ObjectKeywordExpr;
    KeywordObject object = KeywordObject::SELF;
};

// TOK_OPMINUS, TOK_OPBITNOT, TOK_OPARGUMENT, TOK_OPDIMENSIONS
struct UnaryExpr : ExpressionNode {
    static constexpr auto KIND = NodeKind::UnaryExpr;
    ExpressionNode *operand = nullptr;
};

struct NotExpr : ExpressionNode {
    static constexpr auto KIND = NodeKind::NotExpr;
    ExpressionNode *operand = nullptr;
};

// The `as` clause of a comparison.
enum class ComparisonMode : uint8_t { NONE, NUMBER, TEXT, DATE, NAME };

// Every operator with two sides, `and` and `or` among them. Comparisons have the tokens TOK_OPEQ,
// TOK_OPNOTEQ, TOK_OPLSS and TOK_OPLSSEQ only: `a > b` is `b < a`.
struct BinaryExpr : ExpressionNode {
    static constexpr auto KIND = NodeKind::BinaryExpr;
    ExpressionNode *first =
        nullptr; // operands in the order in which they are computed; `first->next` is `second`
    ExpressionNode *second = nullptr;
    BinaryExpr *inner = nullptr; // the side written on the left, when it is an operator without chunks
    BinaryExpr *outer = nullptr; // the operator whose `inner` this is
    ComparisonMode mode = ComparisonMode::NONE;
    bool isExchanged = false; // written the other way round
};

// A name by itself: a variable, a keyword value or just its own text, which only the whole handler tells.
struct VariableRef : ExpressionNode {
    static constexpr auto KIND = NodeKind::VariableRef;
    Name *name = nullptr;
};

struct SystemPropertyRef : ExpressionNode {
    static constexpr auto KIND = NodeKind::SystemPropertyRef;
    uint16_t property = 0;
};

struct ObjectPropertyRef : ExpressionNode {
    static constexpr auto KIND = NodeKind::ObjectPropertyRef;
    uint16_t property = 0;
    ExpressionNode *object = nullptr;
};

// The property `text`.
struct TextOfRef : ExpressionNode {
    static constexpr auto KIND = NodeKind::TextOfRef;
    ExpressionNode *object = nullptr;
};

// A property that scripts define: `price of this page`, `my price`, `price(1, 2)`.
struct UserPropertyRef : ExpressionNode {
    static constexpr auto KIND = NodeKind::UserPropertyRef;
    Name *name = nullptr;
    ExpressionNode *arguments = nullptr;
    ExpressionNode *owner = nullptr; // null when none is written: `price(1)`
    bool isOfClass = false;          // the owner's class, from an extension, knows it: no handler is asked
};

// `it` (TOK_IT) and `command` (TOK_COMMAND)
struct KeywordContainerRef : ExpressionNode {
    static constexpr auto KIND = NodeKind::KeywordContainerRef;
};

struct ArrayElementRef : ExpressionNode {
    static constexpr auto KIND = NodeKind::ArrayElementRef;
    Name *name =
        nullptr; // not checked yet: error 25 unless it is an array that was declared before this place
    Span nameSpan;
    uint16_t indexCount = 0;
    ExpressionNode *indices = nullptr;
};

// A value of a keyword set, by the set's runtime type code (128 and up).
struct KeywordConstant : ExpressionNode {
    static constexpr auto KIND = NodeKind::KeywordConstant;
    // A set that is none: an omitted part. It is 0 where a number is wanted, a null pointer for a raw text,
    // and the null value, without any conversion, for everything else.
    static constexpr uint16_t OMITTED = 1;
    uint16_t set = OMITTED;
    uint16_t value = 1;
};

enum class LiteralKind : uint8_t {
    STRING = 0, // the span covers the text with its quotes
    NUMBER = 2, // the span covers its digits
    LONG = 3,   // `value`
    WORD = 4,   // the span covers the text itself
};

struct LiteralConstant : ExpressionNode {
    static constexpr auto KIND = NodeKind::LiteralConstant;
    LiteralKind literal = LiteralKind::STRING;
    int32_t value = 0;
};

// `pi` 2, `cr` 4, `red` 12, `null` 1 (constants of data/scanner-words.tsv); a negative number is a key code
// (`keyTab` is -9).
struct NamedConstant : ExpressionNode {
    static constexpr auto KIND = NodeKind::NamedConstant;
    int16_t number = 0;
};

// ---- Statements ----

// A command: its token selects the routine (keywords of data/catalogue.tsv). Some have no routine or need
// more than its call: TOK_GET, TOK_ASK, TOK_ASKPASSWORD, TOK_GO, TOK_RESET, TOK_CLEAR and the plain forms of
// `forward` (TOK_FORWARDSHAREDSCRIPT, to parent TOK_FORWARDHDLER, to system TOK_FORWARDSYSTEM).
struct StatementNode : SyntaxNode {
    static constexpr auto KIND = NodeKind::StatementNode;
    StatementNode *next = nullptr;
    ExpressionNode *operands = nullptr;
};

// Where a value goes in its container.
enum class Placement : uint8_t { INTO = 0, BEFORE = 1, AFTER = 2 };

// put (also `=` and `set`), push, increment, decrement, format number, date and time, and `pop into`
// (TOK_POPHISTORY).
struct ContainerCommand : StatementNode {
    static constexpr auto KIND = NodeKind::ContainerCommand;
    Placement placement = Placement::INTO;
    ExpressionNode *target = nullptr;
    ExpressionNode *source = nullptr; // value, amount, or the format after `as`; null when none is written
    ExpressionNode *from = nullptr;   // the format after `from`; null when none is written
};

struct PopStatement : StatementNode {
    static constexpr auto KIND = NodeKind::PopStatement;
    Placement placement = Placement::INTO;
    ExpressionNode *stack = nullptr;
    ExpressionNode *destination = nullptr;
};

// TOK_SEND, TOK_SENDBEFORE, TOK_SENDAFTER, TOK_SENDSYSTEM, and TOK_FORWARD for `forward` with a message. The
// operands are the message's arguments.
struct SendStatement : StatementNode {
    static constexpr auto KIND = NodeKind::SendStatement;
    Name *message = nullptr;                   // null: computed
    ExpressionNode *computedMessage = nullptr; // null: named
    ExpressionNode *receiver = nullptr;        // after `to`; null when none is written
    ExpressionNode *viewer = nullptr;          // after `in`; null when none is written
};

// TOK_SELECTALL, TOK_SELECTTYPE, TOK_SELECTNET, TOK_SELECTOBJECTS
struct SelectStatement : StatementNode {
    static constexpr auto KIND = NodeKind::SelectStatement;
    bool extend = false;
};

struct InsertGraphicStatement : StatementNode {
    static constexpr auto KIND = NodeKind::InsertGraphicStatement;
    Placement placement = Placement::INTO;
    ExpressionNode *graphic = nullptr;
    ExpressionNode *container = nullptr;
};

// The operands are the points.
struct DrawStatement : StatementNode {
    static constexpr auto KIND = NodeKind::DrawStatement;
    uint16_t objectClass = 0;
    uint16_t keys = 0;
};

// `descending date x`
struct SortKey {
    SortKey *next = nullptr;
    uint16_t order = 0; // 1 when descending, and 0 for text, 2 for numbers, 4 for names, 6 for dates
    ExpressionNode *key = nullptr;
};

struct SortStatement : StatementNode {
    static constexpr auto KIND = NodeKind::SortStatement;
    ExpressionNode *from = nullptr; // null: all pages
    ExpressionNode *to = nullptr;
    SortKey *keys = nullptr; // null: by the text of the first record field
};

// return, break and continue in all their forms (TOK_RETURN, TOK_EXIT..., TOK_CONTINUE...).
struct JumpStatement : StatementNode {
    static constexpr auto KIND = NodeKind::JumpStatement;
    ExpressionNode *value = nullptr; // what is returned, or the control variable of the `step`; can be null
};

struct DllArgType {
    DllArgType *next = nullptr;
    uint8_t type = 0; // number of a library type
};

struct DllFunctionDecl {
    DllFunctionDecl *next = nullptr;
    Span span;
    uint8_t returnType = 0;
    Name *name = nullptr;         // under which scripts call it
    std::string_view libraryName; // or the digits of its ordinal
    bool hasAlias = false;        // written `name = library name`
    bool byOrdinal = false;
    uint16_t ordinal = 0;
    DllArgType *arguments = nullptr;
};

struct LinkDllStatement : StatementNode {
    static constexpr auto KIND = NodeKind::LinkDllStatement;
    ExpressionNode *library = nullptr;
    DllFunctionDecl *functions = nullptr;
};

// ---- Control ----
// structures

struct BlockStatement : StatementNode {
    StatementNode *body = nullptr;
    Span end; // the word `end` or `until`
};

struct IfStatement : BlockStatement {
    static constexpr auto KIND = NodeKind::IfStatement;
    ExpressionNode *condition = nullptr;
    StatementNode *elseBody = nullptr;
};

// TOK_WHILE, or TOK_DO for `do ... until`
struct LoopStatement : BlockStatement {
    static constexpr auto KIND = NodeKind::LoopStatement;
    ExpressionNode *condition = nullptr;
};

struct StepStatement : BlockStatement {
    static constexpr auto KIND = NodeKind::StepStatement;
    VariableRef *variable = nullptr;
    ExpressionNode *from = nullptr;
    ExpressionNode *to = nullptr;
    ExpressionNode *by = nullptr; // null: 1
};

struct WhenClause {
    WhenClause *next = nullptr;
    Span span;
    ExpressionNode *condition = nullptr;
    StatementNode *body = nullptr; // null: shares the statements of the next clause
};

struct ConditionsStatement : BlockStatement { // its body are the statements of `else`
    static constexpr auto KIND = NodeKind::ConditionsStatement;
    WhenClause *clauses = nullptr;
    bool hasElse = false;
};

struct SpoolerBlock : BlockStatement {
    static constexpr auto KIND = NodeKind::SpoolerBlock;
};

struct InContextBlock : BlockStatement {
    static constexpr auto KIND = NodeKind::InContextBlock;
    ExpressionNode *context = nullptr;
};

// `before 3 send moved to self`, `on 6 get answer return LONG`
struct TranslateMessageClause {
    TranslateMessageClause *next = nullptr;
    Span span;
    uint16_t order = 0;  // before 0, after 1, instead 2, on 3
    uint16_t result = 0; // library type of the answer of `get`; 10 (none) for `send`
    ExpressionNode *message = nullptr;
    Name *name = nullptr;
    ExpressionNode *destination = nullptr; // null when none is written
};

struct TranslateMessagesBlock : BlockStatement { // no body
    static constexpr auto KIND = NodeKind::TranslateMessagesBlock;
    ExpressionNode *window = nullptr;
    TranslateMessageClause *clauses = nullptr;
};

// ---- Handlers ----

enum class DeclarationKind : uint8_t { PARAMETER = 0, LOCAL = 1, SYSTEM = 2 };

// A parameter, or an item of `local` or `system`. The parser only notes it; whether the name is free is
// checked later.
struct Declaration {
    Declaration *next = nullptr;
    Name *name = nullptr;
    Span span; // of the name
    DeclarationKind kind = DeclarationKind::LOCAL;
    int16_t type = 0;     // as written, 0 when none is; for arrays the type of the elements
    bool isValue = false; // the value parameter of `to set`
    bool isArray = false;
    bool isFixed = false;
    bool byReference = false;
    uint16_t dimensionCount = 0;
    ExpressionNode *dimensions = nullptr; // sizes, or null for `[,]`
};

// The numbers stand in compiled scripts.
enum class HandlerKind : uint8_t { HANDLE = 0, GET = 1, SET = 2, NOTIFY_BEFORE = 4, NOTIFY_AFTER = 8 };

// One handler of a script, or the whole of a text that is compiled as statements or as an expression.
struct HandlerNode {
    HandlerKind kind = HandlerKind::HANDLE;
    Name *name = nullptr; // null for statements and expressions
    Span head;            // its first line
    Span end;             // its last line: `end` and the name after it
    Span text;            // all of it
    Declaration *parameters = nullptr;
    Declaration *declarations = nullptr; // in the order of the text
    StatementNode *body = nullptr;
    ExpressionNode *expression = nullptr; // only for an expression
};

// Takes the handlers of a text as the parser finds them. What an earlier handler does wrong is so reported
// before a syntax error further down.
class HandlerSink {
public:
    virtual ~HandlerSink() = default;
    // The tree and all names are gone when this returns.
    virtual void take(HandlerNode &handler, Arena &arena) = 0;
};

// The tree as text, two blanks a level, for `velaxis tree`. A chain of operators stands on one level, in the
// order in which it is computed.
std::string treeText(const HandlerNode &handler, std::string_view scriptText);

} // namespace compiler
