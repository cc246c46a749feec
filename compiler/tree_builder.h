// Builds the syntax tree while the parser reads: one call for each production that it has found.
//
// What a production does stands in data/grammar.tsv (`does` and `parts`); here is how it is done. Whole
// handlers go to the sink, and their memory is used again for the next one.
#pragma once

#include "compiler/classifier.h"
#include "compiler/tree.h"

#include <array>
#include <utility>

namespace compiler {

class TreeBuilder {
public:
    // The text must stay as long as the builder.
    TreeBuilder(const std::string &text, int textKind, Scanner &scanner, HandlerSink &sink);

    // Puts what the left side of a production stands for in the place of its right side, which begins there.
    // The symbols that were read before stand in front.
    void build(const ProductionInfo &production, Symbol *right);

private:
    // The parts of the production, counted from 0 as the grammar lists them. Those that it does not have are
    // empty.
    const Symbol *symbol(int part) const;
    int number(int part) const;
    ExpressionNode *expression(int part); // null for an omitted part
    ExpressionNode *operand(int part);    // a constant for an omitted part
    ExpressionNode *operands();           // all of them, as a list
    const Symbol &word(int part) const;   // the symbol of a part that is a word
    Name *name(int part);
    VariableRef *variable(int part);

    // A list that is still growing: its symbol holds the last item, whose `next` is the first, and the number
    // of items.
    template<class Item>
    void add(Item *item);
    template<class Item>
    void join();
    template<class Item>
    Item *list(int part) const;

    // Makes a node in the place of the production, whose parts can still be asked for.
    template<class Node>
    Node *make();
    template<class Node>
    Node *makeItem(); // the first one of a list
    template<class Node>
    Node *makeWithoutPlace(data::Token token);
    ExpressionNode *keywordObject(KeywordObject object);

    void pass();
    void fillUnit(uint16_t value);
    void startHandler();
    void finishHandler();
    void finishText();
    void deliver();
    void declare(DeclarationKind kind, int type);
    void menuList();

    void buildStatement();
    void containerCommand();
    void send();
    void insertGraphic();
    void fill();
    void libraryName();

    void buildExpression();
    void binary();
    void property(int number, ExpressionNode *object);
    void bareProperty();
    void resourceProperty();
    void chunkOf();

    Name *name(std::string_view spelling, uint32_t hash);
    std::string_view textOf(const Symbol &word) const {
        return text.substr(word.start, word.end - word.start);
    }
    int objectClass(const Symbol &word) const;

    std::string_view text;
    int textKind;
    Scanner &scanner;
    HandlerSink &sink;
    Arena arena;
    std::array<Name *, 256> names{};

    HandlerNode *handler = nullptr;
    Declaration **nextParameter = nullptr, **nextDeclaration = nullptr;

    // Set by the empty productions in the middle of others, for what follows them.
    DeclarationKind scope = DeclarationKind::LOCAL;
    int declaredType = 0;
    bool isValueParameter = false;
    bool inResourceStatement = false;
    bool inContainer = false;

    // The production that is built: its rule, its right side, its place in the text, and what it stands for.
    const ProductionInfo *production = nullptr;
    const Symbol *right = nullptr;
    Span place;
    void *made = nullptr;
    int madeNumber = 0;
};

template<class Item>
void TreeBuilder::add(Item *item) {
    auto *last = static_cast<Item *>(made);
    item->next = last ? std::exchange(last->next, item) : item;
    made = item;
    ++madeNumber;
}

// The list of part 0 and behind it the one of part 1.
template<class Item>
void TreeBuilder::join() {
    auto *last = static_cast<Item *>(symbol(0)->node), *added = static_cast<Item *>(symbol(1)->node);
    if (last && added) std::swap(last->next, added->next);
    made = added ? added : last;
    madeNumber = symbol(0)->number + symbol(1)->number;
}

template<class Item>
Item *TreeBuilder::list(int part) const {
    const Symbol *holder = symbol(part);
    auto *last = holder ? static_cast<Item *>(holder->node) : nullptr;
    return last ? std::exchange(last->next, nullptr) : nullptr;
}

template<class Node>
Node *TreeBuilder::make() {
    auto *node = arena.make<Node>();
    if constexpr (std::is_base_of_v<SyntaxNode, Node>) {
        // Where several words can begin a command, the first symbol passes the token up.
        node->token = production->token != data::Token() ? production->token : data::Token(right[0].number);
        node->hasSpan = place.length != 0;
    }
    if constexpr (requires { node->span; }) node->span = place;
    made = node;
    return node;
}

template<class Node>
Node *TreeBuilder::makeItem() {
    auto *node = make<Node>();
    madeNumber = 1;
    return node->next = node;
}

template<class Node>
Node *TreeBuilder::makeWithoutPlace(data::Token token) {
    auto *node = arena.make<Node>();
    node->token = token;
    return node;
}

} // namespace compiler
