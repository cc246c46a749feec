# Reads data/menus.tsv, data/default-handlers.tsv and data/classes.tsv, and writes a scenario for each class of objects:
# all commands and statements that do something to one, wherever it lies, each followed by undo.
BEGIN {
    FS = "\t"
    statementCount = split("move X by 150,150;move X to 900,900;unselect X;get copyObject(X, this page);remove script of X;" \
        "bounds of X = 450,450,1800,1350;vertices of X = 450,450,1800,1350;fillColor of X = 120,50,100;lineStyle of X = 3;" \
        "transparent of X = true;fontStyle of X = bold;text of X = \"Twice\";hide X;show X;clear X", statements, ";")
    removes["Cut"] = removes["Clear"] = removes["Ungroup"] = removes["clear X"] = 1
    points["Arc"] = points["Pie"] = " to 900,1200"
    draw["Picture"] = "importGraphic \"house.wmf\""
    draw["PaintObject"] = draw["Picture"] "; send convertPicture"
    draw["Group"] = "draw FIELD from 300,300 to 900,900; draw rectangle from 1200,300 to 1500,900; " \
        "select items itemCount(objects of LAYER) - 1 to itemCount(objects of LAYER) of objects of LAYER; send group"
    # How an object, x, comes to its place.
    places["page"] = "DRAW; NAME"
    places["group"] = "draw ellipse from 2100,300 to 2700,900; draw line from 2100,1200 to 2700,1800; DRAW; NAME; " \
        "select objects of LAYER; send group; name of selection = \"all\"; select X"
    places["background"] = "send background; DRAW; NAME"
    places["destroy"] = "draw ellipse from 2100,300 to 2700,900; DRAW; NAME; script of X = " \
        "\"to handle destroy\" & CRLF & \"clear ellipse 1; draw line from 300,300 to 900,900\" & CRLF & \"end\"; select X"
}

function add(command) {
    if (!known[command]++) commands[++commandCount] = command
}
function step(text) {
    gsub("X", object, text)
    print "script " text > file
}
function play(place, class,    begin, isBelow, again, i) {
    isBelow = place == "background" || class == "RecordField"
    object = class " \"x\"" (place == "group" ? " of group \"all\"" : "") (isBelow ? " of this background" : "")
    begin = places[place]
    if (class == "RecordField" && place != "page") sub("^(send background; )?", "send background; ", begin)
    gsub("DRAW", class in draw ? draw[class] : "draw " class " from 300,300 to 1500,900" points[class], begin)
    gsub("FIELD", isBelow ? "recordField" : "field", begin)
    gsub("NAME", "name of last item of objects of LAYER = \"x\"", begin)
    gsub("LAYER", isBelow ? "this background" : "this page", begin)
    begin = "sysChangesDB = false; send new; " begin
    again = isBelow ? "send background; select X" : "go to page 1; select X"
    if (place == "destroy") again = begin
    step(begin)
    for (i = 1; i <= commandCount + statementCount; ++i) {
        command = i <= commandCount ? commands[i] : statements[i - commandCount]
        if (place == "destroy" && !removes[command]) continue
        step(again)
        step(i <= commandCount ? "send " command : command)
        print "key Ctrl+Z" > file
    }
}
function playEverywhere(class,    place) {
    file = class ".scenario"
    print "size 400 300" > file
    for (place in places) play(place, class)
}

FILENAME ~ /menus/ && ($2 == "edit" || $2 == "text" || $2 == "page" || $2 == "superscriptsubscript") && $3 == "item" &&
    $4 !~ /\.\.\./ && $5 != "Undo" { add($5) }
FILENAME ~ /handlers/ && $4 ~ /Selection|Objects$/ { add($2) }
FILENAME ~ /classes/ && $9 ~ /creatable/ && $2 != "Stage" { playEverywhere($2) }
END { playEverywhere("Group") }
