/*
 * Writes the tree of one handler as indented text, one line for each node that has something to
 * show, two spaces for each level. treeText() runs a Printer, which goes down from the handler
 * through its statements to their expressions and appends to a single string. The lines get their
 * indentation from a shared depth, which has to be back at its old value after each branch. Enum
 * values serve as indexes into the name tables, and spans are looked up in the script, so the
 * script must be the text from which the tree was built.
 */
#include "compiler/tree.h"

#include "data/lookup.h"
#include "data/tokens.h"

namespace compiler {
namespace {

// Indexed by NodeKind, so the order must be that of the enum. The assertion below compares only
// the number of entries: two names in the wrong order would still compile and label nodes wrongly.
constexpr const char *kindNames[] = {
    "StatementNode",
    "ContainerCommand",
    "PopStatement",
    "SendStatement",
    "SelectStatement",
    "InsertGraphicStatement",
    "DrawStatement",
    "SortStatement",
    "JumpStatement",
    "LinkDllStatement",
    "IfStatement",
    "LoopStatement",
    "StepStatement",
    "ConditionsStatement",
    "SpoolerBlock",
    "InContextBlock",
    "TranslateMessagesBlock",
    "PointExpr",
    "ArgumentList",
    "FunctionCallExpr",
    "PageRefExpr",
    "ObjectKeywordExpr",
    "UnaryExpr",
    "NotExpr",
    "BinaryExpr",
    "VariableRef",
    "SystemPropertyRef",
    "ObjectPropertyRef",
    "TextOfRef",
    "UserPropertyRef",
    "KeywordContainerRef",
    "ArrayElementRef",
    "KeywordConstant",
    "LiteralConstant",
    "NamedConstant",
};
static_assert(std::size(kindNames) == size_t(NodeKind::NamedConstant) + 1);

// These tables are also indexed by enum values, and no assertion guards them. A new enumerator
// needs its entry at the same position.
constexpr const char *unitNames[] = {"character", "item", "textline", "word"};
constexpr const char *placementNames[] = {"into", "before", "after"};
// The first entry is empty, so a comparison without a mode shows only its sign.
constexpr const char *modeNames[] = {"", "as number", "as text", "as date", "as name"};
// The empty entry keeps `this window` at index 6; without it the later name would move up by one.
constexpr const char *keywordObjectNames[] = {"this book", "this background", "this page", "self", "target",
                                              "",          "this window"};

// A token that the table does not hold is shown as its decimal number, so that the output never
// loses it.
std::string tokenName(Token token) {
    const data::TokenInfo *info = data::find(data::tokens, &data::TokenInfo::number, token);
    return info ? std::string(info->name) : std::to_string(int(token));
}

// The overloads of `print` are chosen by the type of the argument: nodes write their own line,
// while those with a label write the label and put the branch one level below it.
class Printer {
public:
    explicit Printer(std::string_view script) : script(script) {}

    void print(const HandlerNode &handler) {
        // A handler that consists of an expression shows just that expression, without a heading
        // or declarations.
        if (handler.expression) return print(handler.expression);
        // Without a name there is no heading, and the contents start at the left edge. The test is
        // repeated at the end, so that depth is lowered only if it was raised.
        if (handler.name) {
            const char *kind = handler.kind == HandlerKind::HANDLE          ? "handle"
                               : handler.kind == HandlerKind::GET           ? "get"
                               : handler.kind == HandlerKind::SET           ? "set"
                               : handler.kind == HandlerKind::NOTIFY_BEFORE ? "notifyBefore"
                                                                            : "notifyAfter";
            line("HandlerNode", kind, handler.name->text);
            ++depth;
        }
        for (const auto *item = handler.parameters; item; item = item->next) print(*item);
        for (const auto *item = handler.declarations; item; item = item->next) print(*item);
        printBody(handler.body);
        if (handler.name) --depth;
    }

    std::string text;

private:
    // One line; empty words are left out.
    template<class... Words>
    void line(const Words &...words) {
        // Words are joined by single spaces. The comma fold runs from left to right, so
        // content.empty() already sees the words before: `local`, `x`, an empty word and `fixed`
        // become `local x fixed`. Callers can therefore pass an empty word for whatever does not
        // apply.
        std::string content;
        ((content +=
          std::string_view(words).empty() ? "" : (content.empty() ? "" : " ") + std::string(words)),
         ...);
        text.append(size_t(depth) * 2, ' ').append(content) += '\n';
    }

    // Type 0 is left out, so a variable without a declared type shows only its name and flags. A
    // local array of type 3 with two dimensions reads `local x type 3 array of 2`, with the
    // dimensions one level below.
    void print(const Declaration &item) {
        const char *kind = item.kind == DeclarationKind::PARAMETER
                               ? item.isValue ? "value parameter" : "parameter"
                           : item.kind == DeclarationKind::LOCAL ? "local"
                                                                 : "system";
        line(kind, item.name->text, item.type ? "type " + std::to_string(item.type) : "",
             item.isArray ? "array of " + std::to_string(item.dimensionCount) : "",
             item.isFixed ? "fixed" : "", item.byReference ? "by ref" : "");
        printAll(item.dimensions);
    }

    // A branch of a node with its label; nothing when the text has left it out.
    void print(const char *label, const ExpressionNode *node) {
        if (!node) return;
        line(label);
        inside([&] { print(node); });
    }

    void print(const char *label, const StatementNode *body) {
        // An empty body is null and loses its label too, so an `else` without statements looks
        // like none at all.
        if (!body) return;
        line(label);
        inside([&] { printBody(body); });
    }

    // Everything that indents goes through here, except the heading of a handler. A `return`
    // within the action leaves only the action, so depth is still lowered afterwards.
    template<class Action>
    void inside(Action action) {
        ++depth;
        action();
        --depth;
    }

    // Puts the list one level below the current line, while printList keeps the level of its
    // caller. Both follow `next` until null, so they need lists whose ring has been opened.
    void printAll(const ExpressionNode *list) {
        inside([&] {
            for (; list; list = list->next) print(list);
        });
    }

    void printBody(const StatementNode *statement) {
        for (; statement; statement = statement->next) print(*statement);
    }

    // The span counts from the start of the script. substr cuts a length that reaches past the
    // end, but throws std::out_of_range when the start lies beyond it.
    std::string_view written(Span span) const { return script.substr(span.start, span.length); }

    void print(const StatementNode &node) {
        // A node has one kind, so at most one of these tests sets the detail. A message that is
        // computed has no name to show here and appears as a branch instead.
        std::string detail;
        if (const auto *command = as<ContainerCommand>(&node))
            detail = placementNames[int(command->placement)];
        if (const auto *send = as<SendStatement>(&node); send && send->message) detail = send->message->text;
        if (const auto *pop = as<PopStatement>(&node)) detail = placementNames[int(pop->placement)];
        if (const auto *insert = as<InsertGraphicStatement>(&node))
            detail = placementNames[int(insert->placement)];
        if (const auto *select = as<SelectStatement>(&node); select && select->extend) detail = "extend";
        if (const auto *draw = as<DrawStatement>(&node))
            detail = "class " + std::to_string(draw->objectClass) + " keys " + std::to_string(draw->keys);
        line(kindNames[int(node.kind)], tokenName(node.token), detail);
        // Operands come before the labelled branches, and both stand one level below the line of
        // the statement.
        printAll(node.operands);
        inside([&] { printBranches(node); });
    }

    void printBranches(const StatementNode &node) {
        // The kind decides the cast, so it must match the type with which the node was made. Kinds
        // without a case, such as SelectStatement and DrawStatement, have shown everything in
        // their line and operands.
        switch (node.kind) {
        case NodeKind::ContainerCommand: {
            const auto &command = static_cast<const ContainerCommand &>(node);
            print("target", command.target);
            print("source", command.source);
            print("from", command.from);
            break;
        }
        case NodeKind::PopStatement:
            print("stack", static_cast<const PopStatement &>(node).stack);
            print("destination", static_cast<const PopStatement &>(node).destination);
            break;
        case NodeKind::SendStatement: {
            const auto &send = static_cast<const SendStatement &>(node);
            print("message", send.computedMessage);
            print("to", send.receiver);
            print("in", send.viewer);
            break;
        }
        case NodeKind::InsertGraphicStatement:
            print("graphic", static_cast<const InsertGraphicStatement &>(node).graphic);
            print("container", static_cast<const InsertGraphicStatement &>(node).container);
            break;
        case NodeKind::SortStatement: {
            const auto &sort = static_cast<const SortStatement &>(node);
            print("from", sort.from);
            print("to", sort.to);
            // Each key is labelled with its order, as in `key 1`. The temporary string lives until
            // the call has returned, which is long enough for its c_str().
            for (const SortKey *key = sort.keys; key; key = key->next)
                print(("key " + std::to_string(key->order)).c_str(), key->key);
            break;
        }
        case NodeKind::JumpStatement: print(static_cast<const JumpStatement &>(node).value); break;
        case NodeKind::LinkDllStatement: printLibrary(static_cast<const LinkDllStatement &>(node)); break;
        case NodeKind::IfStatement: {
            const auto &block = static_cast<const IfStatement &>(node);
            print("condition", block.condition);
            print("then", block.body);
            print("else", block.elseBody);
            break;
        }
        case NodeKind::LoopStatement: {
            const auto &block = static_cast<const LoopStatement &>(node);
            print("condition", block.condition);
            print("body", block.body);
            break;
        }
        case NodeKind::StepStatement: {
            const auto &block = static_cast<const StepStatement &>(node);
            print(block.variable);
            print("from", block.from);
            print("to", block.to);
            print("by", block.by);
            print("body", block.body);
            break;
        }
        case NodeKind::ConditionsStatement: {
            const auto &block = static_cast<const ConditionsStatement &>(node);
            // The clauses are not nested: `when` and `then` alternate on one level, and the final
            // `else` stands beside them.
            for (const WhenClause *clause = block.clauses; clause; clause = clause->next) {
                print("when", clause->condition);
                print("then", clause->body);
            }
            print("else", block.body);
            break;
        }
        case NodeKind::SpoolerBlock: printBody(static_cast<const SpoolerBlock &>(node).body); break;
        case NodeKind::InContextBlock:
            print("context", static_cast<const InContextBlock &>(node).context);
            print("body", static_cast<const InContextBlock &>(node).body);
            break;
        case NodeKind::TranslateMessagesBlock: {
            const auto &block = static_cast<const TranslateMessagesBlock &>(node);
            print("window", block.window);
            for (const auto *clause = block.clauses; clause; clause = clause->next) {
                // The numbers of a clause stand in its own line; only the two expressions are
                // branches below it.
                line("TranslateMessageClause", clause->name->text, "order", std::to_string(clause->order),
                     "result", std::to_string(clause->result));
                inside([&] {
                    print("message", clause->message);
                    print("destination", clause->destination);
                });
            }
            break;
        }
        default: break;
        }
    }

    void printLibrary(const LinkDllStatement &link) {
        print("library", link.library);
        for (const DllFunctionDecl *function = link.functions; function; function = function->next) {
            // Return type 2 with arguments of types 3 and 5 gives `type 2 (3, 5)`, and a function
            // without arguments gives `type 2 ()`. The name in the library follows behind `=` only
            // if the script gave one, and an ordinal is shown there as it was written.
            std::string types = "type " + std::to_string(function->returnType) + " (";
            for (const DllArgType *type = function->arguments; type; type = type->next)
                types += std::to_string(type->type) + (type->next ? ", " : "");
            line("DllFunctionDecl", function->name->text, types + ")", function->hasAlias ? "=" : "",
                 function->hasAlias ? function->libraryName : "");
        }
    }

    void print(const ExpressionNode *node) {
        // Null stands for an omitted branch, so callers can pass optional fields without testing
        // them.
        if (!node) return;
        line(kindNames[int(node->kind)], detail(*node));
        inside([&] {
            printOperands(*node);
            // Chunks follow the operands on the same level, in the order in which they are cut out
            // of the value.
            for (const ChunkExpr *chunk = node->chunks; chunk; chunk = chunk->next) {
                // The position counts only for a chunk without a `from` expression; otherwise its
                // bounds are printed below.
                line("ChunkExpr", unitNames[int(chunk->unit)],
                     chunk->from ? "" : std::to_string(chunk->position));
                inside([&] {
                    print(chunk->from);
                    print(chunk->to);
                });
            }
        });
    }

    // Gives the words behind the kind. An empty result, as for PointExpr or BinaryExpr, is dropped
    // by line(), and what such a node holds shows in the lines below it.
    std::string detail(const ExpressionNode &node) const {
        switch (node.kind) {
        case NodeKind::FunctionCallExpr:
            return std::to_string(static_cast<const FunctionCallExpr &>(node).function);
        case NodeKind::PageRefExpr: {
            const auto &reference = static_cast<const PageRefExpr &>(node);
            // The position is shown only when no designator says which object is meant.
            return tokenName(node.token) + " class " + std::to_string(reference.referredClass) + " form " +
                   std::to_string(int(reference.form)) +
                   (reference.designator ? "" : " position " + std::to_string(reference.position));
        }
        case NodeKind::ObjectKeywordExpr:
            return keywordObjectNames[int(static_cast<const ObjectKeywordExpr &>(node).object)];
        case NodeKind::UnaryExpr:
        case NodeKind::KeywordContainerRef: return tokenName(node.token);
        case NodeKind::VariableRef: return std::string(written(node.span));
        case NodeKind::SystemPropertyRef:
            return std::to_string(static_cast<const SystemPropertyRef &>(node).property);
        case NodeKind::ObjectPropertyRef:
            return std::to_string(static_cast<const ObjectPropertyRef &>(node).property);
        case NodeKind::UserPropertyRef:
            return std::string(static_cast<const UserPropertyRef &>(node).name->text);
        case NodeKind::ArrayElementRef:
            return std::string(static_cast<const ArrayElementRef &>(node).name->text);
        // An argument put in by the tree builder for an omitted part reads `omitted`. The unit
        // `tab` of a fill reads `4 of set 152`.
        case NodeKind::KeywordConstant: {
            const auto &constant = static_cast<const KeywordConstant &>(node);
            return constant.set == KeywordConstant::OMITTED
                       ? "omitted"
                       : std::to_string(constant.value) + " of set " + std::to_string(constant.set);
        }
        // Only a LONG has its value printed. The other literals appear as they stand in the
        // script.
        case NodeKind::LiteralConstant: {
            const auto &literal = static_cast<const LiteralConstant &>(node);
            return literal.literal == LiteralKind::LONG ? std::to_string(literal.value)
                                                        : std::string(written(literal.span));
        }
        case NodeKind::NamedConstant: return std::to_string(static_cast<const NamedConstant &>(node).number);
        default: return "";
        }
    }

    // Runs inside the level that print() has opened for the node, so lists are printed with
    // printList and not indented once more.
    void printOperands(const ExpressionNode &node) {
        switch (node.kind) {
        case NodeKind::PointExpr:
            print(static_cast<const PointExpr &>(node).x);
            print(static_cast<const PointExpr &>(node).y);
            break;
        case NodeKind::ArgumentList: printList(static_cast<const ArgumentList &>(node).items); break;
        case NodeKind::FunctionCallExpr:
            printList(static_cast<const FunctionCallExpr &>(node).arguments);
            break;
        case NodeKind::PageRefExpr:
            print(static_cast<const PageRefExpr &>(node).designator);
            print("of", static_cast<const PageRefExpr &>(node).owner);
            break;
        case NodeKind::UnaryExpr: print(static_cast<const UnaryExpr &>(node).operand); break;
        case NodeKind::NotExpr: print(static_cast<const NotExpr &>(node).operand); break;
        case NodeKind::BinaryExpr: printChain(static_cast<const BinaryExpr &>(node)); break;
        case NodeKind::ObjectPropertyRef: print(static_cast<const ObjectPropertyRef &>(node).object); break;
        case NodeKind::TextOfRef: print(static_cast<const TextOfRef &>(node).object); break;
        case NodeKind::UserPropertyRef:
            printList(static_cast<const UserPropertyRef &>(node).arguments);
            print("of", static_cast<const UserPropertyRef &>(node).owner);
            break;
        case NodeKind::ArrayElementRef: printList(static_cast<const ArrayElementRef &>(node).indices); break;
        default: break;
        }
    }

    void printList(const ExpressionNode *list) {
        for (; list; list = list->next) print(list);
    }

    // Shows a chain of operations flat and in written order instead of as a nested tree: `a + b >
    // c` gives a, the plus sign with b below it, then the greater sign with c below it.
    void printChain(const BinaryExpr &top) {
        // Goes down the left sides to the operation that was written first. Its left operand opens
        // the chain; if its sides were exchanged, that one is now `second`.
        const BinaryExpr *level = &top;
        while (level->inner) level = level->inner;
        print(level->isExchanged ? level->second : level->first);
        for (;; level = level->outer) {
            // Undoes the exchange made by the tree builder. It exchanges only the two greater
            // signs, so an exchanged TOK_OPLSS was TOK_OPGRT, and otherwise the sign was
            // TOK_OPGRTEQ.
            const Token sign = !level->isExchanged                ? level->token
                               : level->token == Token::TOK_OPLSS ? Token::TOK_OPGRT
                                                                  : Token::TOK_OPGRTEQ;
            line(tokenName(sign), modeNames[int(level->mode)]);
            // The left side is already printed by the levels before, so only the operand written
            // on the right is left.
            inside([&] { print(level->isExchanged ? level->first : level->second); });
            // Stops at the node that was asked for, which is compared by address, and not at the
            // end of the `outer` links.
            if (level == &top) break;
        }
    }

    // Only a view: the script must stay in place until printing is done.
    std::string_view script;
    int depth = 0;
};

} // namespace

// The result is a string of its own and stays valid when the memory of the handler is used again.
std::string treeText(const HandlerNode &handler, std::string_view scriptText) {
    Printer printer(scriptText);
    printer.print(handler);
    // A member of a local object is not moved by itself on return; without std::move the whole
    // text would be copied.
    return std::move(printer.text);
}

} // namespace compiler
