#include "compiler/parser.h"

#include "data/trial-texts.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cctype>
#include <random>

namespace compiler {
namespace {

struct NoSink : HandlerSink {
    void take(HandlerNode &, Arena &) override { ++handlers; }
    int handlers = 0;
};

// Writes an expression with every operator and reference in brackets. Signs and reference words come from the
// text between the operands.
class Grouping : public HandlerSink {
public:
    explicit Grouping(std::string_view script) : script(script) {}

    void take(HandlerNode &handler, Arena &) override { text = write(*handler.expression); }

    std::string text;

private:
    struct Extent {
        unsigned start, end;
    };

    // The words between two places, without brackets.
    std::string words(unsigned from, unsigned to) const {
        std::string result;
        for (const char c : script.substr(from, to - from))
            if (c != '(' && c != ')') result += c;
        while (!result.empty() && result.back() == ' ') result.pop_back();
        while (!result.empty() && result.front() == ' ') result.erase(0, 1);
        return result;
    }

    static Extent extent(const ExpressionNode &node) {
        Extent all{node.span.start, node.span.end()};
        for (const ChunkExpr *chunk = node.chunks; chunk; chunk = chunk->next)
            all = {std::min<unsigned>(all.start, chunk->span.start), all.end};
        return all;
    }

    std::string write(const ExpressionNode &node) const {
        std::string result = writeWhole(node);
        for (const ChunkExpr *chunk = node.chunks; chunk; chunk = chunk->next) {
            std::string part =
                words(chunk->span.start, extent(*chunk->from).start) + " " + write(*chunk->from);
            if (chunk->to) part += " to " + write(*chunk->to);
            result = "(" + part + " of " + result + ")";
        }
        return result;
    }

    std::string writeWhole(const ExpressionNode &node) const {
        const auto prefixed = [&](const ExpressionNode &operand) {
            return "(" + words(node.span.start, extent(operand).start) + " " + write(operand) + ")";
        };
        if (const auto *operation = as<BinaryExpr>(&node)) {
            const ExpressionNode *a = operation->first, *b = operation->second;
            if (operation->isExchanged) std::swap(a, b);
            std::string mode = words(extent(*b).end, node.span.end());
            if (!mode.empty()) mode = " " + mode;
            return "(" + write(*a) + " " + words(extent(*a).end, extent(*b).start) + " " + write(*b) + mode +
                   ")";
        }
        if (const auto *operation = as<UnaryExpr>(&node)) return prefixed(*operation->operand);
        if (const auto *operation = as<NotExpr>(&node)) return prefixed(*operation->operand);
        if (const auto *reference = as<PageRefExpr>(&node)) {
            std::string result = prefixed(*reference->designator);
            return reference->owner ? "(" + result + " of " + write(*reference->owner) + ")" : result;
        }
        if (const auto *property = as<TextOfRef>(&node)) return prefixed(*property->object);
        if (const auto *property = as<ObjectPropertyRef>(&node)) return prefixed(*property->object);
        if (const auto *property = as<UserPropertyRef>(&node)) return prefixed(*property->owner);
        return std::string(script.substr(node.span.start, node.span.length));
    }

    std::string_view script;
};

// The failure of a text, or nothing.
std::optional<Failure> parse(const std::string &text, data::TextForm form, HandlerSink &sink) {
    try {
        Parser(text, int(form), sink).parse();
        return std::nullopt;
    } catch (const Failure &failure) {
        return failure;
    }
}

std::optional<Failure> parse(const std::string &text, data::TextForm form) {
    NoSink sink;
    return parse(text, form, sink);
}

TEST(Parser, TakesAndRefusesTheTrialTexts) {
    for (const data::TrialText &trial : data::trialTexts) {
        const std::string text(trial.text);
        SCOPED_TRACE(text);
        const auto failure = parse(text, trial.form);
        if (trial.error < 0) {
            EXPECT_FALSE(failure) << int(failure->error) << " at " << failure->place.start;
            continue;
        }
        ASSERT_TRUE(failure);
        EXPECT_EQ(int(failure->error), trial.error);
        if (trial.start >= 0) {
            EXPECT_EQ(failure->place.start, trial.start);
            EXPECT_EQ(failure->place.length, trial.length);
        }
    }
}

// Spaces beside brackets differ; only the brackets count.
std::string withoutBlanks(std::string text) {
    std::erase(text, ' ');
    return text;
}

TEST(Parser, GroupsOperatorsByTheirPrecedence) {
    for (const data::TrialText &trial : data::trialTexts) {
        if (trial.grouping.empty()) continue;
        const std::string text(trial.text);
        Grouping grouping(text);
        EXPECT_FALSE(parse(text, trial.form, grouping)) << text;
        EXPECT_EQ(withoutBlanks(grouping.text), withoutBlanks(std::string(trial.grouping))) << text;
    }
}

} // namespace
} // namespace compiler
