# What the tables in data/ know of the words of the language.
BEGIN {
    FS = "\t"
    split("String=text|Number=number|Int=whole number|Word=whole number|PlusInt=whole number|Long=whole number|" \
          "Dword=whole number|Double=number|Bool=true or false|Point=place|Rect=four places|Stack=list|Value=value|" \
          "PropObject=object|Graphic=object|Window=viewer|Resource Ref=resource|BookOrBkgnd=book|" \
          "PageOrGraphic=object|BookOrLayer=page|Objects=list|Value Type=type|restype=kind|" \
          "logical=true or false|string=text|integer=whole number|number=number|list=list|rectangle=four places|" \
          "point=place|value=value|rgbColor=red, green, blue|color=hue, lightness, saturation|resource=resource|" \
          "LineEndSizes=two numbers from 1 to 9|CaretLocation=place, home or end|ResType=kind|" \
          "SystemMetrics=name", pairs, "|")
    for (i in pairs) { split(pairs[i], pair, "="); plain[pair[1]] = pair[2] }
}
FNR == 1 { table = FILENAME; sub(/.*\//, "", table) }
table ~ /\.tsv$/ && (/^#/ || FNR == 2) { next }

table == "packer-words.tsv" { if ($2 ~ /[A-Z]/ || !(tolower($2) in written)) written[tolower($2)] = $2; next }
table == "symbols.tsv" {
    if ($1 == "messages") isMessage($2)
    if ($1 == "keys") known["messages", "keydown"] = known["messages", "keydown"] (keys++ ? ", " : "") $2
    next
}
table == "keyword-types.tsv" {
    if ($3 && $6 && length($6) < 200 && !($3 in plain)) plain[$3] = choicesOf($6)
    if ($2 == "lineEndStyle") plain["LineEndStyles"] = "two of " choicesOf($6)
    next
}
table == "tokens.tsv" {
    word = $4; sub(/,.*/, "", word); if (word) wordOfToken[$2] = word
    if ($3 == "constant") learn("statements", word, "")
    if ($3 ~ /^(operator|node)$/ && word) isWord["statements", word] = 1
    if ($3 !~ /^(keyword|contextual)$/ || $5 ~ /^function|in no production/) next
    learn("statements", word, $5); next
}
table == "catalogue.tsv" {
    if ($1 == "function" && $4 && $4 !~ /^(vbx|anx|zorv)/) functionAt[$6] = $4
    if ($1 == "object property") scriptType[$4] = $9
    if ($1 == "system property" && $4) learn("system", $4, inWords($9) ($13 == "read-only" ? ", can't be set" : ""))
    next
}
table == "builtins.tsv" {
    if (!($2 in functionAt)) next
    count = split($5, types, ","); takes = ""
    for (i = 1; i <= count; ++i) if (types[i] !~ /^[0-9]+$/) takes = takes (takes ? ", " : "") inWords(types[i])
    learn("functions", functionAt[$2], formOfFunction(functionAt[$2], takes)); next
}
table == "properties.tsv" {
    if ($2 in propertyType) next
    propertyType[$2] = $4 == "integer" && $2 in scriptType ? scriptType[$2] : $4; choices[$2] = $10; settable[$2] = $7; next
}
table == "class-properties.tsv" {
    if ($3 ~ /^0x/ || $1 ~ /\*/) next
    words = choicesOf($5 ? $5 : choices[$3])
    if (words == "false, true") words = "true or false"
    learn("objects", $1, "")
    learnOf($1, tolower($3), words ? words : inWords(propertyType[$3]))
    learn("properties", $3, settable[$3] == "no" ? ", can't be set" : "")
    if (!(($1, $3) in hasProperty)) propertiesOf[$1] = propertiesOf[$1] (propertiesOf[$1] ? "," : "") $3
    hasProperty[$1, $3] = 1
    next
}
table == "default-handlers.tsv" {
    if ($2) isMessage($2)
    if ($2 && $3 ~ /^(runs|none)$/) learn("messages", $2, "")
    next
}
table == "menus.tsv" {
    if ($3 == "popup") { menu = $4; gsub(/&/, "", menu) }
    if ($1 !~ /^80[03]$/ || $3 != "item" || !$5 || known["messages", tolower($5)] ~ /^menu/) next
    label = $4; gsub(/&/, "", label); sub(/\\t/, ", ", label)
    known["messages", tolower($5)] = "menu " menu ", " label; next
}
# The pages that dialogs lead to are numbered as they first appear.
table == "help-topics.tsv" { if (!($3 in topicNumber)) { topicNumber[$3] = ++topics; topicTitle[topics] = $3 }; next }

function isMessage(name) { written[tolower(name)] = name; isWord["messages", tolower(name)] = 1 }
function choicesOf(words) { gsub(/[0-9]+=/, "", words); gsub(/ /, ", ", words); return words }
function inWords(type) { sub(/^raw /, "", type); return type in plain ? plain[type] : tolower(type) }
function nice(word,   found) {
    found = tolower(word) in written ? written[tolower(word)] : word
    return tolower(substr(found, 1, 1)) substr(found, 2)
}
# Menus are named in words of their own, and some functions are written like properties.
function formOfFunction(name, takes,   menu) {
    menu = "[in menu name] [at reader|author|both]"
    if (name ~ /^setMenu/) return name "(text " menu ", text [, viewer])"
    if (name ~ /^menu/) return name "(text " menu " [, viewer])"
    if (name == "textFromPoint") return name "(place) of object"
    if (name == "expandstring") return "expandString(text, values)"
    return nice(name) "(" takes ")"
}
# What a property can be differs between the classes of objects.
function learnOf(class, property, words) {
    if (!classesWith[property, words]) wordsOf[property] = wordsOf[property] words "\n"
    classesWith[property, words] = classesWith[property, words] (classesWith[property, words] ? ", " : "") class
}
function typeOf(property,   count, all, i, joined) {
    count = split(wordsOf[property], all, "\n") - 1
    if (count == 1) return all[1]
    for (i = 1; i <= count; ++i) joined = joined (i > 1 ? "; " : "") classesWith[property, all[i]] ": " all[i]
    return joined
}
function learn(kind, word, what,   key) {
    key = tolower(word)
    if (!((kind, key) in isListed)) names[kind] = names[kind] word "\n"
    isListed[kind, key] = isWord[kind, key] = 1
    if (known[kind, key] == "") known[kind, key] = what
}
