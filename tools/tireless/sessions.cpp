#include "tools/tireless/sessions.h"

#include "data/catalogue.h"
#include "data/classes.h"
#include "data/default-handlers.h"
#include "data/keyword-types.h"
#include "data/lookup.h"
#include "data/menus.h"
#include "data/types.h"

#include <algorithm>
#include <map>
#include <random>
#include <stdexcept>

namespace tireless {
namespace {

// A name, and below it what may take its place: one choice a line, each as likely as the others. Names in braces stand
// for a choice of their own, with quotes doubled in {"name}. `|` begins a new step.
//
// Besides these there are some from the tables in data/: {class}, {message}, {change}, which sets a property, and {menu},
// which chooses a command from the menu bar.
constexpr std::string_view grammar = R"(
book
    size 640 480|{page}|{page}|{background}|{page}|{page}|{window}
page
    {object}|{object}|{object}|{group}|{object}|{object}|script send newPage
    {object}|{object}|{object}|{object}|{handler}|script send newPage
object
    script draw {class} from {place} to {place}; name of selection = "{name}"
    script draw {class} from {place} to {place}; name of selection = "{name}"; {change}
    script draw {textClass} from {place} to {place}; name of selection = "{name}"; text of selection = {text}
    script draw {textClass} from {place} to {place}; name of selection = "{name}"; text of selection = {text}
group
    script selection = items 1 to {digit} of objects of this page; send group; name of selection = "{name}"
background
    script send background|{object}|{object}|script draw recordField from {place} to {place}; name of selection = "{name}"|{object}|script send foreground
window
    script new viewer; name of it = "second"; defaultPage of it = page {digit}; open it; show it
step
    {click}
    {click}
    {keys}
    {keys}
    {menu}
    {menu}
    {script}
    {script}
    {script}
click
    click {spot}
    click {spot}
    click {spot}
    dblclick {spot}
    rclick {spot}
    press {spot}|move {spot}|release {spot}
    move {spot}
keys
    type "{letters}"
    type "{letters}"
    key {key}
    key {key}
    key Shift+{key}
    key Ctrl+{key}
    key Ctrl+Z
    key Ctrl+Z
    key Escape
    key Enter
key
    Tab
    Enter
    Escape
    Space
    Delete
    Back
    Home
    End
    LeftArrow
    RightArrow
    UpArrow
    DownArrow
    A
    C
    V
    X
script
    script {statement}
    script {statement}
    script {statement}
    script {statement}; {statement}
    {handler}
    {object}
    wait 100
    script sysSuspend = {logical}
handler
    script script of {thing} = "to handle {event}" & CRLF & "{"statement}" & CRLF & "end"
    script script of {thing} = "to handle {event}" & CRLF & "{"statement}" & CRLF & "forward" & CRLF & "end"
event
    buttonClick
    destroy
    make
    selectionChanged
    enterPage
    leavePage
    enterField
    leaveField
    enterRecordField
    leaveRecordField
    enterButton
    leaveButton
    enterDropDown
    selectChange
    buttonDown
    buttonUp
    moved
    sized
    keyChar
    {message}
statement
    {change}
    {change}
    send {message}
    send {message}
    send {message} to {thing}
    select {thing}
    selection = {thing}
    selection = null
    clear {thing}
    focus = {thing}
    focus = null
    {verb} {thing}
    move {thing} to {place}
    go to page {digit}
    select {textPart} of text of {thing}
    text of {thing} = {text}
    {textPart} of text of {thing} = {text}
    put {text} after text of {thing}
    clear {textPart} of text of {thing}
    fontStyle of {textPart} of text of {thing} = {style}
    fontSize of {textPart} of text of {thing} = {size}
    draw {class} from {place} to {place}
    step i from 1 to 3; draw {class} from i * 400,{digit}00 to i * 400 + 300,900; end
    {window}
    close viewer "second"
    show viewer "second"
    hide viewer "second"
    currentPage of viewer "second" = page {digit}
    in viewer "second"; {plain}; end in
    clear viewer "second"
    ask {text}
    request {text} with "One" or "Two"
    save as "{name}.qvn", true
    save changes to this book
    beep none
    search by case for {text}
    sort items 1 to {digit} of this page
plain
    {change}
    send {message}
    clear {thing}
    go to page {digit}
    text of {thing} = {text}
verb
    hide
    show
thing
    selection
    self
    item {digit} of objects of this page
    item {digit} of objects of this page
    item {digit} of objects of this page
    item {digit} of objects of this background
    item {digit} of objects of item {digit} of objects of this page
    item {digit} of objects of page {digit}
    {class} "{name}"
    {textClass} "{name}"
    {textClass} "{name}" of page {digit}
    recordField "{name}"
    group "{name}"
    this page
    page {digit}
    this background
    this book
    viewer "second"
textClass
    field
    field
    recordField
    comboBox
    button
name
    a
    b
    c
text
    "{letters}"
    "{letters}"
    "{letters}" & CRLF & "{letters}"
    ""
letters
    a
    Some words
    one two, three
    12
    Words that are long enough to need more than a single line.
textPart
    word 1
    words 1 to 2
    character {digit}
    characters 2 to 5
    textLine 1
    textLine 2
style
    bold
    italic
    underline
    plain
    superscript
size
    8
    14
    30
logical
    true
    false
digit
    1
    1
    2
    2
    3
    4
    5
    9
place
    {across},{down}
across
    150
    300
    900
    1500
    2400
    3300
    4500
    6000
down
    150
    300
    700
    1200
    1900
    2700
    3600
    4200
spot
    {x} {y}
x
    20
    35
    70
    110
    150
    190
    240
    300
    360
    430
    600
y
    10
    30
    55
    70
    90
    120
    150
    190
    240
    290
    340
    460
)";

std::map<std::string, std::vector<std::string>, std::less<>> readGrammar() {
    std::map<std::string, std::vector<std::string>, std::less<>> rules;
    std::vector<std::string> *rule = nullptr;
    for (size_t at = 1; at < grammar.size();) {
        const size_t end = grammar.find('\n', at);
        const std::string_view line = grammar.substr(at, end - at);
        if (line.starts_with(' '))
            rule->emplace_back(line.substr(line.find_first_not_of(' ')));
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

std::vector<std::string> menuCommands() {
    constexpr uint16_t barOfNewBooks = 803;
    std::vector<std::string> commands;
    std::map<std::string_view, std::string> ways; // to each menu
    for (const data::MenuRow &row : data::menus) {
        if (row.bar != barOfNewBooks || row.text.find('&') == row.text.npos) continue;
        const std::string above = row.menu.empty() ? "key Alt+" : ways[row.menu] + "|key ";
        const std::string way = above + mnemonicOf(row.text);
        if (row.kind == data::MenuRowKind::popup)
            ways[row.message] = way;
        else
            commands.push_back(way);
    }
    return commands;
}

// Each property of objects, with what it can be set to.
std::vector<std::string> changes() {
    std::vector<std::string> all;
    for (const data::CatalogueEntry &entry : data::catalogue) {
        if (entry.kind != data::CatalogueKind::objectProperty || entry.access != data::Access::readWrite)
            continue;
        const std::string begin = std::string(entry.word) + " of {thing} = ";
        const int16_t type = entry.type < 0 ? -entry.type : entry.type; // its raw form is the same to scripts
        const auto words =
            std::ranges::find(data::keywordTypes, data::find(data::types, &data::Type::number, type)->runtimeCode,
                              &data::KeywordType::number);
        if (words != std::end(data::keywordTypes) && !words->members.empty())
            for (const data::Choice &word : words->members) all.push_back(begin + std::string(word.text));
        else
            for (const char *const value : {"{digit}", "{place}", "{text}"}) all.push_back(begin + value);
    }
    return all;
}

class Session {
public:
    explicit Session(uint32_t seed) : random_(seed) {
        for (const data::ObjectClass &one : data::classes)
            if (one.marks & data::classMark::creatable) rules_["class"].emplace_back(one.name);
        for (const data::DefaultHandler &one : data::defaultHandlers)
            if (one.kind == data::DefaultKind::runs && !one.name.empty()) rules_["message"].emplace_back(one.name);
        rules_["menu"] = menuCommands();
        rules_["change"] = changes();
    }

    // Adds what a rule becomes, as steps.
    void add(std::string_view rule) {
        const std::string text = choice(rule);
        for (size_t at = 0; at <= text.size();) {
            const size_t end = std::min(text.find('|', at), text.size());
            steps_.push_back(text.substr(at, end - at));
            at = end + 1;
        }
    }
    Steps steps() { return std::move(steps_); }

private:
    std::string choice(std::string_view rule) {
        const auto found = rules_.find(rule);
        if (found == rules_.end()) throw std::logic_error("There is no {" + std::string(rule) + "}.");
        std::string text = found->second[random_() % found->second.size()];
        for (size_t at = 0; (at = text.find('{', at)) != text.npos;) {
            const size_t end = text.find('}', at);
            const bool isQuoted = text[at + 1] == '"';
            const std::string chosen = choice(text.substr(at + 1 + isQuoted, end - at - 1 - isQuoted));
            text.replace(at, end + 1 - at, chosen);
            at += chosen.size();
        }
        return text;
    }

    std::mt19937 random_;
    std::map<std::string, std::vector<std::string>, std::less<>> rules_ = readGrammar();
    Steps steps_;
};

} // namespace

Steps sessionFor(uint32_t seed) {
    constexpr int steps = 40;
    Session session(seed);
    session.add("book");
    for (int i = 0; i < steps; ++i) session.add("step");
    return session.steps();
}

} // namespace tireless
