/*
 * Makes random scenarios from a text grammar. A session draws a choice of a named rule, fills in
 * the rules that stand in braces in it and cuts the result at bars into steps. The rules come from
 * the grammar and are completed from the data tables; then each list is cut to a few choices, and
 * only after that are steps drawn. Rules, random numbers and collected steps belong to one
 * Session, which sessionFor takes from the beginning through the repeated steps to the end.
 */
#include "tools/tireless/sessions.h"

#include "data/catalogue.h"
#include "data/class-properties.h"
#include "data/classes.h"
#include "data/default-handlers.h"
#include "data/keyword-types.h"
#include "data/lookup.h"
#include "data/menus.h"
#include "data/trial-texts.h"
#include "data/types.h"
#include "platform/text.h"
#include "tools/tireless/grammar.h"

#include <algorithm>
#include <map>
#include <random>
#include <stdexcept>

namespace tireless {
namespace {

// Tells lines apart by their indentation: none names a rule, four spaces begin a choice of it, and
// eight continue the last choice on a new line. Each line, the last one too, must end in a line
// break, because the next start is computed from its position.
std::map<std::string, std::vector<std::string>, std::less<>> readGrammar() {
    std::map<std::string, std::vector<std::string>, std::less<>> rules;
    std::vector<std::string> *rule = nullptr;
    constexpr std::string_view indent = "    ", below = "        ";
    for (size_t at = 1; at < grammar.size();) {
        const size_t end = grammar.find('\n', at);
        const std::string_view line = grammar.substr(at, end - at);
        // Tested first, because eight spaces also begin with four. Only four are taken off, so the
        // continued line keeps the rest of its indentation.
        if (line.starts_with(below))
            (rule->back() += '\n').append(line.substr(indent.size()));
        else if (line.starts_with(indent))
            rule->emplace_back(line.substr(indent.size()));
        else
            rule = &rules[std::string(line)];
        at = end + 1;
    }
    return rules;
}

// The letter behind the &, which opens a menu or chooses an item.
std::string mnemonicOf(std::string_view text) {
    return std::string(1, text[text.find('&') + 1]);
}

// Builds the keys to an item from those of the menu above it: a popup "&File" in the bar and an
// item "&Open..." in it give "key Alt+F|key O", which Session::add later cuts into two steps.
// Items with three dots go to the questions, the others to the commands.
void addMenuCommands(std::vector<std::string> &commands, std::vector<std::string> &questions) {
    constexpr uint16_t barOfNewBooks = 803;
    std::map<std::string_view, std::string> ways; // to each menu
    for (const data::MenuRow &row : data::menus) {
        if (row.bar != barOfNewBooks || row.text.find('&') == row.text.npos) continue;
        // A popup must stand in the table before its own rows, or ways has nothing for it and
        // their keys lack the beginning.
        const std::string above = row.menu.empty() ? "key Alt+" : ways[row.menu] + "|key ";
        const std::string way = above + mnemonicOf(row.text);
        if (row.kind == data::MenuRowKind::popup)
            ways[row.message] = way;
        else
            (row.text.find("...") == row.text.npos ? commands : questions).push_back(way);
    }
}

// What a property can be set to: its own words, or anything.
std::vector<std::string> valuesOf(const data::CatalogueEntry &property) {
    const int16_t type =
        property.type < 0 ? -property.type : property.type; // its raw form is the same to scripts
    const int16_t set = data::find(data::types, &data::Type::number, type)->runtimeCode;
    const auto words = std::ranges::find(data::keywordTypes, set, &data::KeywordType::number);
    // A type without words gets placeholders, which Session::choice fills in when it draws the
    // change.
    if (words == std::end(data::keywordTypes) || words->members.empty())
        return {"{digit}", "{place}", "{text}"};
    std::vector<std::string> values;
    for (const data::Choice &word : words->members) values.emplace_back(word.text);
    return values;
}

// Each property of each class, so that what many have comes often, and each of the system.
std::vector<std::string> changes() {
    const std::map<uint16_t, std::string> single = {{data::objectClass::Book, "this book"},
                                                    {data::objectClass::Background, "this background"},
                                                    {data::objectClass::Page, "this page"},
                                                    {data::objectClass::Viewer, "viewer \"v\""}};
    std::vector<std::string> all;
    // Makes one entry for each value, so a property with 3 words that 2 classes have brings 6
    // changes.
    const auto add = [&](const data::CatalogueEntry &property, const std::string &of) {
        for (const std::string &value : valuesOf(property))
            all.push_back(std::string(property.word) + of + " = " + value);
    };
    for (const data::CatalogueEntry &entry : data::catalogue) {
        if (entry.access != data::Access::readWrite) continue;
        if (entry.kind == data::CatalogueKind::systemProperty) add(entry, "");
        if (entry.kind != data::CatalogueKind::objectProperty) continue;
        for (const data::ClassProperty &one : data::classProperties) {
            const auto object = single.find(one.owner);
            if (one.property == entry.number)
                add(entry, " of " + (object == single.end() ? "{thing}" : object->second));
        }
    }
    return all;
}

// Those that the compiler is tested with, in one line.
std::vector<std::string> trials() {
    std::vector<std::string> all;
    // A remark runs to the end of its line, so once a text is joined to one line it would swallow
    // the statements behind it. Texts with -- are therefore left out.
    for (const data::TrialText &one : data::trialTexts) {
        if (one.form != data::TextForm::statements || one.error >= 0 || one.text.find("--") != one.text.npos)
            continue;
        std::string line;
        for (const char c : one.text)
            if (c == '\n')
                line += "; ";
            else if (c != '\r')
                line += c;
        all.push_back(platform::toUtf8(line));
    }
    return all;
}

class Session {
public:
    // The tables add to what the grammar may already hold for a rule, except that change and trial
    // are replaced. chooseFew comes last, since a choice added later would escape the cut.
    explicit Session(uint32_t seed) : random_(seed) {
        for (const data::ObjectClass &one : data::classes)
            if (one.marks & data::classMark::creatable) rules_["class"].emplace_back(one.name);
        for (const data::DefaultHandler &one : data::defaultHandlers)
            if (!one.name.empty() && one.kind == data::DefaultKind::runs)
                rules_["message"].emplace_back(one.name);
            else if (!one.name.empty() && one.kind == data::DefaultKind::none)
                rules_["news"].emplace_back(one.name);
        addMenuCommands(rules_["menu"], rules_["question"]);
        rules_["change"] = changes();
        rules_["trial"] = trials();
        chooseFew();
    }

    // Adds what a rule becomes, as steps.
    void add(std::string_view rule) {
        const std::string text = choice(rule);
        // Going on while the position equals the size keeps an empty last part: "a|" gives the
        // steps "a" and "".
        for (size_t at = 0; at <= text.size();) {
            const size_t end = std::min(text.find('|', at), text.size());
            steps_.push_back(text.substr(at, end - at));
            at = end + 1;
        }
    }
    Steps steps() { return std::move(steps_); }

private:
    // A session does few different things, but those often, so that they meet in all orders. The seed says
    // which.
    void chooseFew() {
        constexpr size_t most = 4;
        for (auto &[name, choices] : rules_) {
            std::ranges::shuffle(choices, random_);
            // Keeps 1 to 4 choices: with a remainder of 2, the first 3 of 10 shuffled ones stay. A
            // rule needs at least one, because choice divides by their number.
            choices.resize(std::min(choices.size(), 1 + random_() % most));
        }
    }

    // Draws one choice of a rule and replaces each {name} in it by a choice of that rule, found by
    // recursion. With {"name} the quotation marks of the inserted text are doubled, so that it can
    // stand inside a quoted text: say "hi" becomes say ""hi"".
    std::string choice(std::string_view rule) {
        const auto found = rules_.find(rule);
        if (found == rules_.end()) throw std::logic_error("There is no {" + std::string(rule) + "}.");
        std::string text = found->second[random_() % found->second.size()];
        for (size_t at = 0; (at = text.find('{', at)) != text.npos;) {
            const size_t end = text.find('}', at);
            const bool isQuoted = text[at + 1] == '"';
            std::string chosen = choice(text.substr(at + 1 + isQuoted, end - at - 1 - isQuoted));
            // The search steps over both marks, or it would find the same one again and never end.
            if (isQuoted)
                for (size_t quote = 0; (quote = chosen.find('"', quote)) != chosen.npos; quote += 2)
                    chosen.insert(quote, 1, '"');
            text.replace(at, end + 1 - at, chosen);
            at += chosen.size();
        }
        return text;
    }

    std::mt19937 random_;
    std::map<std::string, std::vector<std::string>, std::less<>> rules_ = readGrammar();
    Steps steps_;
};

struct Kind {
    std::string_view name, beginning, step, end;
    int steps;
    bool interferes = false; // with handlers that come in the midst of it
};
// Without a known name the seed chooses the row: 8 % 6 is 2, which is books. Adding or moving rows
// changes what such seeds make.
constexpr Kind kinds[] = {
    {"commands", "book", "step", "", 40}, // nothing interferes: it is known what undo must bring back
    {"handlers", "book", "step", "", 40, true}, {"books", "books", "reading", "leaving", 20},
    {"samples", "samples", "step", "", 40},     {"full", "full", "crowding", "", 40},
    {"texts", "texts", "changingText", "", 40},
};

} // namespace

bool isKind(std::string_view name) {
    return std::ranges::find(kinds, name, &Kind::name) != std::end(kinds);
}

// An unknown name is treated like none and leaves the kind to the seed; isKind can tell
// beforehand.
Steps sessionFor(uint32_t seed, std::string_view kindName) {
    const auto *const named = std::ranges::find(kinds, kindName, &Kind::name);
    const Kind &kind = named == std::end(kinds) ? kinds[seed % std::size(kinds)] : *named;
    Session session(seed);
    session.add(kind.beginning);
    for (int i = 0; i < kind.steps; ++i) {
        // With 40 steps this adds a handler before steps 0, 5 and so on up to 35, 8 in all.
        if (kind.interferes && i % 5 == 0) session.add("handler");
        session.add(kind.step);
    }
    if (!kind.end.empty()) session.add(kind.end);
    return session.steps();
}

} // namespace tireless
