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

#include <algorithm>
#include <map>
#include <random>
#include <stdexcept>

namespace tireless {
namespace {

// A name, and below it what may take its place: one choice a line, each as likely as the others. Names in
// braces stand for a choice of their own, with quotes doubled in {"name}. `|` begins a new step. No choice
// leads back to its own name: each session has only a few of them, and that one could be the last.
//
// Besides these there are some from the tables in data/: {class}; {message}, a command, and {news}, what else
// scripts are told; {change}, which sets a property; {menu}, which chooses a command from the menu bar, and
// {question}, one that opens a dialog; {trial}, all kinds of statements.
constexpr std::string_view grammar = R"(
book
    size 640 480|{page}|script send newPage|{background}|{page}
    size 640 480|{page}|{background}|script send newPage|{page}|script {window}
    size 640 480|{background}|{page}|script send newPage|{page}|script send previous
page
    {object}|{object}|{object}|{group}|{object}|{object}
    {object}|{object}|{object}|{object}
object
    script {drawing}; name of selection = "{name}"
    script {drawing}; name of selection = "{name}"; {change}
    script draw {textClass} from {box}; name of selection = "{name}"; text of selection = {text}
    script draw {textClass} from {box}; name of selection = "{name}"; text of selection = {text}
    script draw button from {box}; name of selection = "{name}"; caption of selection = {text}
    script draw recordField from {box}; name of last item of objects of this background = "{name}"
drawing
    draw {class} from {box}
    draw {class} from {box}
    draw {class} from {box}
    draw {class} from {box} to {place}
    draw {class} from {box} to {place} to {place}
group
    script selection = items 1 to {digit} of objects of this page; send group; name of selection = "{name}"
background
    script send background|{object}|{object}|{object}|{group}|script send foreground
window
    new viewer; name of it = "v"; defaultPage of it = page {pageNumber}; open it; show it
step
    {click}
    {keys}
    {writing}
    {menu}
    {question}|{dialog}|{dialog}|{dialog}|{dialog}|key Escape|key Escape
    {question}|script {statement}|{dialog}
    key Alt+{popup}|script {statement}|key {arrow}|key {arrow}|key Enter
    {printing}
    {editing}
    {editing}
    {script}
    {script}
printing
    script send {paper}|{printed}|{printed}|{printed}|key Escape|key Escape|key Escape|key Escape
    script send printReport|key Alt+A|key Alt+A|{printed}|{printed}|{printed}|key Escape|key Escape|key Escape
    script printerStyle = {paperStyle}; start spooler; print {digit}; {statement}; print {digit}; end spooler|{dialog}|key Escape
paper
    printPages
    printPages
    printReport
    printSetup
paperStyle
    pages
    columns
    groups
printed
    {dialog}
    {dialog}
    {click}
    key Alt+{letter}|{click}|{dialog}
    key Alt+{letter}|key Alt+{letter}|{click}|{dialog}
    key Enter|key Enter|type "{name}.pdf"|key Enter|key Enter
    script {statement}
editing
    {choosing}|{command}|key Ctrl+Z|key Ctrl+Z
    {choosing}|{command}|key Ctrl+Z
    {choosing}|{command}|{command}|key Ctrl+Z
    {choosing}|{command}
    {choosing}|{taking}|{turning}|key Ctrl+V|key Ctrl+Z|key Ctrl+Z
    {choosing}|{taking}|{turning}|script send paste|{menu}
    script send {level}|{choosing}|{command}|key Ctrl+Z|{menu}|script send {level}
command
    {menu}
    {menu}
    {question}|{dialog}|key Escape
    script send {message}|key Escape
    script send {message}|{dialog}|key Escape
    script send {edit}
    script send {edit}
    key Delete
    key Ctrl+X
    key Ctrl+C|key Ctrl+V
    script clear selection
taking
    key Ctrl+C
    key Ctrl+X
    script send copy
turning
    key Alt+RightArrow
    key Alt+LeftArrow
    script go to page {pageNumber}
    script send newPage
    script send {level}
    click {spot}
    script focus = {textClass} "{name}"
    wait 0
edit
    cut
    clear
    copy
    paste
    duplicate
    group
    ungroup
    bold
    italic
    transparent
    selectAll
choosing
    script selection = {thing}
    script selection = {thing}
    script select {thing}
    script selection = items 1 to {digit} of objects of this page
    script selection = items 1 to {digit} of objects of this background
    {group}
    script send selectAll
    script send selectPage
    script select {textPart} of text of {textClass} "{name}"
    script focus = {textClass} "{name}"|key Ctrl+A
    click {spot}
level
    background
    foreground
click
    click {spot}
    click {spot}
    click {spot}
    dblclick {spot}
    rclick {spot}
    press {spot}|move {spot}|release {spot}
    move {spot}
writing
    click {spot}|type "{letters}"
    script focus = {textClass} "{name}"|type "{letters}"
    script focus = {textClass} "{name}"|key Ctrl+A|{menu}
    script select {textPart} of text of {textClass} "{name}"|{menu}
    script select {textPart} of text of {textClass} "{name}"|type "{letters}"|key Ctrl+Z
dialog
    key Enter
    key Enter
    key Escape
    key Alt+{letter}|key Enter
    key Alt+{letter}|type "{letters}"|key Enter
    key Alt+{letter}|key Alt+{letter}|key DownArrow|key Enter
    key Alt+{letter}|key Space|key Tab|key Enter|key Escape
    key Alt+{letter}|key Alt+{letter}|key Enter|key Enter
    key Tab|key Space|key Enter
    key Tab|key Tab|key DownArrow|key Enter
    key Tab|key DownArrow|key Escape
    type "{letters}"|key Enter
    type "{letters}"
    click {spot}|click {spot}|key Enter
arrow
    LeftArrow
    RightArrow
    UpArrow
    DownArrow
popup
    F
    E
    V
    P
    T
    H
keys
    type "{letters}"
    key {key}
    key {key}
    key Shift+{key}
    key Ctrl+{key}
    key Ctrl+Z
    key Ctrl+Z
    key Escape
    key Enter
letter
    A
    B
    C
    D
    E
    F
    G
    H
    I
    L
    M
    N
    O
    P
    R
    S
    T
    U
    V
    W
key
    Tab
    Enter
    Escape
    Space
    Delete
    Back
    Home
    End
    {arrow}
    {arrow}
    A
    C
    V
    X
script
    script {statement}
    script {statement}
    script {statement}
    script {statement}; {statement}
    script send {message}|{dialog}|key Escape
    {object}
    wait 100
    script sysSuspend = {logical}
handler
    script script of {thing} = "to handle {event}" & CRLF & "{"statement}" & CRLF & "end"
    script script of {thing} = "to handle {event}" & CRLF & "{"statement}" & CRLF & "forward" & CRLF & "end"
    script script of this book = "to handle {event}" & CRLF & "{"statement}" & CRLF & "forward" & CRLF & "end"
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
    enterMenu
    enterWindow
    leaveWindow
    {message}
    {news}
    {news}
statement
    {change}
    {trial}
    send {message}
    {onObjects}
    {onObjects}
    {onTexts}
    {onWindows}
    {onViewers}
    {onViewers}
    {onBooks}
    {asking}
onObjects
    select {thing}
    selection = {thing}
    selection = null
    clear {named}
    select {thing}; send clear
    send {message} to {thing}
    focus = {thing}
    focus = null
    {verb} {thing}
    move {thing} to {place}
    group {thing}
    copyObject {thing} to page {pageNumber}
    {drawing}
    step i from 1 to 3; draw {class} from i * 400,{digit}00 to i * 400 + 300,900; end
onTexts
    text of {thing} = {text}
    select {textPart} of text of {thing}
    {textPart} of text of {thing} = {text}
    put {text} after text of {thing}
    clear {textPart} of text of {thing}
    fontStyle of {textPart} of text of {thing} = {style}
    fontSize of {textPart} of text of {thing} = {size}
    search by case for {text}
onWindows
    {verb} {shown}
    {verb} {shown}
    state of mainWindow = {state}
    caption of mainWindow = {text}
    magnify {size}
    sysLockScreen = {logical}
onViewers
    {window}
    {window}
    {verb} viewer "v"
    open viewer "v"
    close viewer "v"
    clear viewer "v"
    show viewer "v" as modal
    currentPage of viewer "v" = page {pageNumber}
    in viewer "v"; {plain}; end in
    state of viewer "v" = {state}
    focusWindow = viewer "v"
    focusWindow = mainWindow
    focusWindow = mainWindow
asking
    ask {text}
    request {text} with "One" or "Two"
onBooks
    go to page {pageNumber}
    go to page {pageNumber}
    fxWipe left to page {pageNumber}
    fxDissolve fast to page {pageNumber}
    size of this page = {place}
    save as "{name}.qvn", true
    save changes to this book
    start spooler; print {digit}; end spooler
    break to system
    restore system
plain
    {change}
    send {message}
    {onObjects}
    {onTexts}
    go to page {pageNumber}
state
    normal
    maximized
    minimized
shown
    menuBar
    menuBar
    statusBar
    scrollBar
verb
    hide
    show
thing
    selection
    selection
    item {digit} of objects of this page
    item {digit} of objects of this page
    item {digit} of objects of this page
    item {digit} of objects of this page
    item {digit} of objects of this page
    item {digit} of objects of this background
    item {digit} of objects of item {digit} of objects of this page
    item {digit} of objects of page {pageNumber}
    {named}
    this page
    page {pageNumber}
    this background
    this book
named
    {class} "{name}"
    button "{name}"
    {textClass} "{name}"
    {textClass} "{name}" of page {pageNumber}
    group "{name}"
    viewer "v"
textClass
    field
    field
    recordField
    comboBox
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
    2
    3
    4
    5
    9
pageNumber
    1
    1
    2
    2
    3
    9
box
    {corner} to {far}
    {corner} to {far}
    300,300 to 2700,500
    900,2200 to 4500,2400
corner
    150,150
    300,300
    300,1900
    1500,300
    2400,1200
far
    2700,1300
    3300,2300
    4500,2700
    6000,4200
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
    30
    50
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

void addMenuCommands(std::vector<std::string> &commands, std::vector<std::string> &questions) {
    constexpr uint16_t barOfNewBooks = 803;
    std::map<std::string_view, std::string> ways; // to each menu
    for (const data::MenuRow &row : data::menus) {
        if (row.bar != barOfNewBooks || row.text.find('&') == row.text.npos) continue;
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
            choices.resize(std::min(choices.size(), 1 + random_() % most));
        }
    }

    std::string choice(std::string_view rule) {
        const auto found = rules_.find(rule);
        if (found == rules_.end()) throw std::logic_error("There is no {" + std::string(rule) + "}.");
        std::string text = found->second[random_() % found->second.size()];
        for (size_t at = 0; (at = text.find('{', at)) != text.npos;) {
            const size_t end = text.find('}', at);
            const bool isQuoted = text[at + 1] == '"';
            std::string chosen = choice(text.substr(at + 1 + isQuoted, end - at - 1 - isQuoted));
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

} // namespace

Steps sessionFor(uint32_t seed) {
    constexpr int steps = 40;
    Session session(seed);
    session.add("book");
    for (int i = 0; i < steps; ++i) {
        // Only where no handler interferes it is known what undo must bring back.
        if (seed % 2 && i % 5 == 0) session.add("handler");
        session.add("step");
    }
    return session.steps();
}

} // namespace tireless
