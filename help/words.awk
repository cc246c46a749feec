# Writes the pages of words of the handbook into the folder `out`, from words.txt and tables of data/.
#   awk -v out=FOLDER -f words.awk data/*.tsv words.txt
# A page is a file of lines "word<TAB>what it means". topics.txt lists the pages, examples.txt is a script of all examples.
BEGIN {
    FS = "\t"
    split("String=text|Number=number|Int=whole number|Word=whole number|PlusInt=whole number|Long=whole number|" \
          "Dword=whole number|Double=number|Bool=true or false|Point=place|Rect=rectangle|Stack=list|Value=value|" \
          "PropObject=object|Graphic=object|Window=viewer|Resource Ref=resource|BookOrBkgnd=book|" \
          "PageOrGraphic=object|BookOrLayer=page|Objects=list|" \
          "logical=true or false|string=text|integer=whole number|number=number|list=list|rectangle=rectangle|" \
          "point=place|value=value|rgbColor=color: red, green, blue|color=color: hue, lightness, saturation|" \
          "resource=resource|keyword=word", pairs, "|")
    for (i in pairs) { split(pairs[i], pair, "="); plain[pair[1]] = pair[2] }
    order = split("Button Field RecordField ComboBox Hotword Page Background Book Viewer Picture Group Line Rectangle", classes, " ")
}
FNR == 1 { table = FILENAME; sub(/.*\//, "", table) }
/^#/ || (FNR == 2 && table != "words.txt") { next }

# ---- What the tables know ----
table == "packer-words.tsv" { if ($2 ~ /[A-Z]/ || !(tolower($2) in written)) written[tolower($2)] = $2; next }
table == "symbols.tsv" { if ($1 == "messages") { written[tolower($2)] = $2; isMessage[tolower($2)] = 1 }; next }
table == "keyword-types.tsv" {
    if ($3 && $6 && length($6) < 200 && !($3 in plain)) plain[$3] = choicesOf($6)
    next
}
table == "tokens.tsv" {
    if ($3 ~ /^(operator|node)$/ && $4) { word = $4; sub(/, .*/, "", word); means["statements", word] = $5 }
    if ($3 !~ /^(keyword|contextual)$/ || $5 ~ /^function|in no production/) next
    word = $4; sub(/,.*/, "", word); learn("statements", word, $5); next
}
table == "catalogue.tsv" {
    if ($1 == "function" && $4 && $4 !~ /^(vbx|anx|zorv)/) functionAt[$6] = $4
    if ($1 == "system property" && $4) learn("system properties", $4, inWords($9) ($13 == "read-only" ? " (can't be set)" : ""))
    next
}
table == "builtins.tsv" {
    if (!($1 in functionAt)) next
    count = split($5, types, ","); takes = ""
    for (i = 1; i <= count; ++i) if (types[i] !~ /^[0-9]+$/) takes = takes (takes ? ", " : "") inWords(types[i])
    learn("functions", functionAt[$1], (takes ? "takes " takes "; " : "") "gives " inWords($6)); next
}
table == "properties.tsv" {
    propertyName[$1] = $2; propertyType[$1] = $4; choices[$1] = $10; settable[$1] = $7; next
}
table == "class-properties.tsv" {
    if (!($3 in propertyName)) next
    property = tolower(propertyName[$3]); words = choicesOf($5 ? $5 : choices[$3])
    means["properties", property] = inWords(propertyType[$3])
    ofClass[$1] = ofClass[$1] property "\n"
    form[$1, property] = (words == "false, true" ? "true or false" : words ? words : inWords(propertyType[$3])) \
        (settable[$3] == "no" ? " (can't be set)" : "")
    next
}
table == "menus.tsv" {
    if ($3 == "popup") { menu = $4; gsub(/&/, "", menu) }
    if ($1 != 800 || $3 != "item" || !$5) next
    label = $4; gsub(/&/, "", label); sub(/\\t/, " (", label); if (label ~ / \(/) label = label ")"
    learn("messages", $5, "menu " menu ", " label); next
}

# ---- The pages ----
/^$/ { next }
/^= / { finish(); split(substr($0, 3), parts, / \| /); kind = parts[1]; title = parts[2]; next }
{
    example = ""; if (at = index($0, " | ")) { example = substr($0, at + 3); $0 = substr($0, 1, at - 1) }
    meaning = ""; if (at = index($0, ": ")) { meaning = substr($0, at + 2); $0 = substr($0, 1, at - 1) }
    key = kind SUBSEP tolower($0)
    if (!(kind == "messages" ? tolower($0) in isMessage : key in means)) { print "words.txt: no table knows " $0 > "/dev/stderr"; failed = 1 }
    said[key] = meaning
    if ($0 ~ /[A-Z]/) written[tolower($0)] = $0
    if (kind == "properties") next
    lines = lines nice($0) "\t" (meaning ? meaning : means[key]) (example ? ":  " example : "") "\n"
    if (example) examples = examples "to handle example" ++exampleCount "\n" whole(example) "\nend\n"
}
END {
    finish()
    rest("statements", "Words within statements"); rest("functions", "Functions: all others")
    rest("messages", "Messages: menus"); rest("system properties", "Properties: the system")
    for (i = 1; i <= order; ++i) {
        kind = "properties"; title = "Properties: " classes[i]
        count = split(ofClass[classes[i]], all, "\n")
        # First those that somebody has said something about.
        for (round = 1; round <= 2; ++round) for (j = 1; j < count; ++j) {
            meaning = said["properties", all[j]]
            if ((meaning != "") == (round == 1))
                lines = lines nice(all[j]) "\t" (meaning ? meaning ":  " : "") form[classes[i], all[j]] "\n"
        }
        finish()
    }
    printf "%s", examples > (out "/examples.txt")
    exit failed
}

function choicesOf(words) { gsub(/[0-9]+=/, "", words); gsub(/ /, ", ", words); return words }
function inWords(type) { sub(/^raw /, "", type); return type in plain ? plain[type] : tolower(type) }
function nice(word,   found) {
    found = tolower(word) in written ? written[tolower(word)] : word
    return tolower(substr(found, 1, 1)) substr(found, 2)
}
function learn(kind, word, meaning) {
    if ((kind, tolower(word)) in means) return
    means[kind, tolower(word)] = meaning; names[kind] = names[kind] word "\n"
}
# What leaves a loop needs one around it.
function whole(text) { return text ~ /^(break|continue) step$/ ? "step i from 1 to 5; " text "; end step" : text }
function finish() {
    if (!lines) return
    ++pages
    gsub(/\n/, "\r\n", lines) # as fields and scripts count lines
    printf "%s", lines > (out "/words" pages ".txt"); close(out "/words" pages ".txt")
    printf "%s\t%s\r\n", (kind == "system properties" ? "properties" : kind), title > (out "/topics.txt")
    lines = ""
}
function rest(of, called,   count, i, all) {
    kind = of; title = called
    count = split(names[of], all, "\n")
    for (i = 1; i < count; ++i) if (!((of, tolower(all[i])) in said)) lines = lines nice(all[i]) "\t" means[of, tolower(all[i])] "\n"
    finish()
}
