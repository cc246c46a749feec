#include "tools/tireless/grammar.h"

namespace tireless {

// A name, and below it what may take its place: one choice a line, each as likely as the others. Names in
// braces stand for a choice of their own, with quotes doubled in {"name}. `|` begins a new step; a text below
// a step belongs to it. No choice leads back to its own name: each session has only a few of them, and that
// one could be the last.
//
// Besides these there are some from the tables in data/: {class}; {message}, a command, and {news}, what else
// scripts are told; {change}, which sets a property; {menu}, which chooses a command from the menu bar, and
// {question}, one that opens a dialog; {trial}, all kinds of statements.
const std::string_view grammar = R"(
book
    size 640 480|{picture}|{page}|script send newPage|{background}|{page}
    size 640 480|{page}|{background}|script send newPage|{page}|{picture}|script {window}
    size 640 480|{page}|script save as "b.qvn", true|script send new|{picture}|{page}|script {window}; currentPage of it = page 1 of book "b.qvn"
    size 640 480|{background}|{picture}|{page}|script send newPage|{page}|script send previous
picture
    script import bitmap resource "sun.bmp" as "sun"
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
    script importGraphic "sun.bmp"; name of selection = "{name}"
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
    key Enter|type "{name}.pdf"|key Enter|key Enter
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
    script draw button from 300,300 to 2700,1300; borderStyle of selection = checkBox; name of selection = "box"|press 60 70|script enabled of button "box" = {logical}|release 60 70
    move {spot}
writing
    click {spot}|type "{letters}"
    script focus = {textClass} "{name}"|type "{letters}"
    script focus = {textClass} "{name}"|key Ctrl+A|{menu}
    script select {textPart} of text of {textClass} "{name}"|{menu}
    script select {textPart} of text of {textClass} "{name}"|type "{letters}"|key Ctrl+Z
    {entering}|{correcting}
    {entering}|{correcting}
    {entering}|{correcting}|{correcting}
entering
    click {spot}
    key Tab
    script focus = {textClass} "{name}"
correcting
    key Ctrl+A|key Delete|type "{letters}"|key Ctrl+Z
    key Ctrl+A|key Delete|click {spot}|key Ctrl+Z
    key Ctrl+A|key Ctrl+C|key {arrow}|type "{letters}"
    dblclick {spot}|key Delete|type "{letters}"|key Ctrl+Z
    dblclick {spot}|type "{letters}"
    type "{letters}"|type "{letters}"|key Back|key Back|key Back
    key Ctrl+End|type "{letters}"|key Home|key End
    key Next|key Next|key {arrow}|type "{letters}"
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
    {turningList}
    script script of {thing} = "to handle {event}" & CRLF & "{"statement}" & CRLF & "end"
    script script of {thing} = "to handle {event}" & CRLF & "{"statement}" & CRLF & "forward" & CRLF & "end"
    script script of this book = "to handle {event}" & CRLF & "{"statement}" & CRLF & "forward" & CRLF & "end"
turningList
    script draw field from 300,300 to 2700,1300; fieldType of selection = singleSelect; text of selection = {text}; script of selection = "to handle buttonUp" & CRLF & "{"statement}" & CRLF & "end"|click 60 70
    script draw field from 300,300 to 2700,1300; fieldType of selection = singleSelect; text of selection = {text}; script of selection = "to handle buttonUp" & CRLF & "go to page {pageNumber}" & CRLF & "end"|click 60 70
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
    insert graphic bitmap "sun" after {textPart} of text of {thing}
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
full
    size 640 480|{picture}|{crowd}|{object}|{crowd}|{object}|{crowd}
crowd
    script {longText}; step i from 1 to 70; draw field from {corner} to {far}; text of selection = t; end
    script {longText}; draw field from {corner} to {far}; name of selection = "{name}"; text of selection = t
    script {longText}; draw comboBox from {box}; name of selection = "{name}"; text of selection = t
longText
    t = "{letters} "; while charCount(t) < {digit}000; put t after t; end
manyLooks
    step i from 0 to {digit}0; fontStyle of word (i * {digit} + {digit}) of text of item {digit} of objects of this page = {style}; end
    step i from 0 to {digit}0; fontStyle of word (i * {digit} + {digit}{digit}) of text of item {digit} of objects of this page = {style}; end
    step i from 0 to {digit}0; fontSize of word (i * {digit} + {digit}{digit}0) of text of item {digit} of objects of this page = {size}; end
crowding
    {step}
    {step}
    {step}
    {longer}
    {longer}
    script clear {textPart} of text of {thing}
    script text of {textClass} "{name}" = {text}
longer
    script step i from 1 to 300; put "{letters}" after text of {textClass} "{name}"; end
    script step i from 1 to 300; draw {class} from {corner} to {far}; end
    script {manyLooks}
    script {manyLooks}
    script {manyLooks}
    click {spot}|key Ctrl+Shift+RightArrow|key Ctrl+B|key RightArrow|key Ctrl+Shift+RightArrow|key Ctrl+I
texts
    size 640 480|{picture}|script draw field from 300,300 to 3700,2900; name of selection = "f"; text of selection = {text}|{comparing}
comparing
    script script of this book =
        to get changed how, piece
          if not isObject(field "f")
            return "the same" -- none is
          end
          system made
          made = text of field "f"
          sysSuspend = false
          execute how && "made"
          execute how && "text of field ""f"""
          sysSuspend = true
          if made <> text of field "f"
            return "different: " & made && "and" && text of field "f"
          end
          made = evaluate(piece && "made")
          if made <> evaluate(piece && "text of field ""f""")
            return "different: " & made
          end
          return "the same"
        end
changingText
    expect "the same" changed("{"pieceChange}", "{piece} of")
    expect "the same" changed("{"pieceChange}", "{piece} of")
    expect "the same" changed("{"pieceChange}", "{piece} of")
    script text of field "f" = {text}
    script {looksOrPicture}
    click 60 60|type "{letters}"|key Ctrl+Z
looksOrPicture
    fontStyle of {piece} of text of field "f" = {style}
    select {piece} of text of field "f"; send createHotword
    insert graphic bitmap "sun" after {piece} of text of field "f"
pieceChange
    put {text} after {piece} of
    put {text} before {piece} of
    put {text} into {piece} of
    put {text} after
    clear {piece} of
piece
    {onePiece}
    {onePiece}
    {onePiece} of {onePiece}
onePiece
    {order} {pieceKind}
    {pieceKind} {digit}
    {pieceKind}s {digit} to {digit}
order
    first
    last
pieceKind
    character
    word
    item
    textLine
samples
    # Book: {sample}|size 640 480
sample
    tour
    album
    quiz
    people
    sky
    homes
    shapes
    looks
books
    size 640 480|{twoPages}|{noting}|{library}
twoPages
    {furniture}|script send newPage|{furniture}|{spareWindow}; name of it = "v"|{spareWindow}; name of it = "w"
furniture
    script draw field from 300,300 to 2700,900; name of selection = "f"; draw button from 300,1200 to 1500,1600; name of selection = "b"
spareWindow
    script new viewer; defaultPage of it = page 1
    script new viewer; defaultPage of it = page 2; defaultPosition of it = 200,150
noting
    script noting of this book =
        to handle note
          system LONG n
          increment n
          if n > 200
            break to system
          end
          notes of target = notes of target & "#" & n & "#"
          local f
          f = "#" & n & "#.note"
          createFile f
          writeFile target to f
          closeFile f
        end
        to handle saveElsewhere
          system LONG n
          increment n
          save as "elsewhere\b" & n & ".qvn", true
        end
library
    {ways}|script save as "a.qvn", true|{ways}|script save as "b.qvn", true|{ways}|script save as "c.qvn", true
ways
    script script of this book = noting of this book|{way}|{way}|{way}|{buttonWay}
way
    script script of this book = script of this book & CRLF & "to handle {passage}; {"deeds}; end"
    script script of this book = script of this book & CRLF & "to handle {passage}; {"deeds}; forward; end"
buttonWay
    script script of button "b" of page 1 = "to handle buttonClick; {"deeds}; end"
    script script of button "b" of page 1 = "to handle buttonClick; {"deeds}; end"
    script script of button "b" of page 1 = "to handle buttonClick; {"deed}; send exit; send note; end"
passage
    enterBook
    leaveBook
    leaveBook
    enterPage
    leavePage
    leavePage
    enterWindow
    leaveWindow
    openWindow
    closeWindow
    closeWindow
    enterField
    leaveField
    leaveField
    leaveSystem
    leaveApplication
deeds
    send note; {deed}
    {deed}; send note
    {deed}; send note; {deed}
deed
    {deedAnywhere}
    {deedAnywhere}
    {deedAnywhere}
    {windowDeed}
    {windowDeed}
    close this window
    in viewer "{viewer}"; {deedAnywhere}; end in
    in mainWindow; {deedAnywhere}; end in
deedAnywhere
    send note
    send save
    send saveElsewhere
    start spooler; print 1; end spooler
    save changes to this book
    go to page {pageNumber}
    go to page 1 of book "{bookName}.qvn"
    go to page 1 of book "{bookName}.qvn"
    currentPage of viewer "{viewer}" = page 1 of book "{bookName}.qvn"
    send note to page 2 of book "{bookName}.qvn"
    focus = field "f"
    focus = null
    focusWindow = viewer "{viewer}"
    focusWindow = mainWindow
windowDeed
    {windowVerb} viewer "{viewer}"
    {windowVerb} viewer "{viewer}" of book "{bookName}.qvn"
windowVerb
    open
    show
    show
    hide
    close
viewer
    v
    w
bookName
    a
    b
    c
reading
    {readersClick}
    {readersClick}
    {readersClick}|key Ctrl+End|type "#{x}{y}#"
    {readersClick}|key Ctrl+End|type "#{x}{y}#"
    key Tab
    key Alt+F4
    key Ctrl+S
    script {deed}
    script {deed}
    script {windowDeed}
    script {windowDeed}
leaving
    script send exit|script send exit
    key Alt+F4|key Alt+F4|script send exit|script send exit
readersClick
    click 60 110
    click 60 60
    click {spot}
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

} // namespace tireless
