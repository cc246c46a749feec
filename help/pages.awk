# The pages of the handbook, from topics/ and words/, as files in the folder `out`:
#   page1.rtf ...  the text of a page          keys1.txt ...  what it is found by, each with its line
#   list.txt       kind, title of each page    topics.txt     the pages that dialogs lead to
#   examples.txt   a script of all examples    examples.scenario  those that can be played
#
# In topics, what is indented is script, or something else that begins with "~ ", since it can't be played.
# A page of words is "= Title", sentences for the whole page behind "> ", and lines "word: What it does. | example"; "; " parts its statements. "= " in front of
# an example stands for its value, "~ " for what can't be played.

# ---- What other languages call it: "entry: word, word" ----
FILENAME ~ /\/synonyms\.txt$/ {
    if (/^#/) next
    at = index($0, ": "); synonyms[tolower(substr($0, 1, at - 1))] = substr($0, at + 2); next
}

# ---- Topics: title, keys, text. Those for readers begin with an r. ----
FILENAME ~ /\/topics\/[^\/]*$/ {
    if (FNR == 1) { endPage(); kind = FILENAME ~ /\/r[0-9][^\/]*$/ ? "reading" : "topics"; title = $0; beginPage(); addKey(title); next }
    if (sub(/^keys: /, "")) { count = split($0, all, /, /); for (i = 1; i <= count; ++i) addKey(all[i]); next }
    if (/^#/) { endParagraph(); addLine("{\\b " plainText(substr($0, 3)) "}"); next }
    if (/^    /) {
        endParagraph(); lineOfScript = substr($0, 5); block = block (block ? "; " : "") lineOfScript
        sub(/^~ /, "", lineOfScript); addLine(asScript("    " lineOfScript)); next
    }
    endBlock()
    if (/^$/) { endParagraph(); if (lines > 0) addLine(""); next }
    paragraph = paragraph (paragraph ? " " : "") $0; next
}

# ---- Words ----
/^$/ { next }
/^> / { addLine("\\tab " plainText(substr($0, 3))); next }
/^= / { endPage(); kind = table; sub(/\.txt/, "", kind); title = titleFor(kind, substr($0, 3)); beginPage(); next }
{
    example = ""; if (at = index($0, " | ")) { example = substr($0, at + 3); $0 = substr($0, 1, at - 1) }
    at = index($0 " ", ": "); meaning = substr($0, at + 2); head = substr($0, 1, at - 1)
    check(kind, head)
    addEntry(kind, head, meaning)
    if (example) addExample(example)
}

END {
    endPage()
    printf "%s", blocks > (out "/examples.scenario")
    rest("statements", "More words"); rest("functions", "All others"); rest("messages", "All others")
    rest("properties", "All others"); rest("system", "All others"); rest("objects", "All others")
    printf "%s", examples > (out "/examples.txt")
    for (i = 1; i <= topics; ++i) {
        if (!(topicTitle[i] in hasPage)) { print "help/topics has no page " topicTitle[i] > "/dev/stderr"; failed = 1 }
        printf "%s\r\n", topicTitle[i] > (out "/topics.txt")
    }
    for (i in synonyms)
        if (synonyms[i] && !isUsed[i]) { print "help/synonyms.txt: there is no entry " i > "/dev/stderr"; failed = 1 }
    exit failed
}

function check(kind, head,   count, parts, i) {
    said[kind, tolower(head)] = 1
    if (head ~ /[a-z][A-Z]/) written[tolower(head)] = head
    count = split(tolower(head), parts, /[\/ ]/)
    for (i = 1; i <= count; ++i) {
        said[kind, parts[i]] = 1
        if ((kind, tolower(head)) in isWord || (kind, parts[i]) in isWord) continue
        print "help/words: no table knows " parts[i] > "/dev/stderr"; failed = 1
    }
}
function titleFor(kind, title,   names) {
    names["functions"] = "Functions"; names["messages"] = "Messages"; names["properties"] = "Properties"
    names["system"] = "Settings"; names["objects"] = "Kinds of objects"
    if (!(kind in names)) return title
    if (title !~ /^[A-Z][A-Z]/) title = tolower(substr(title, 1, 1)) substr(title, 2)
    return names[kind] ": " title
}

function addEntry(kind, head, meaning,   key, count, parts, i, all, info, shown) {
    key = tolower(head)
    addKey(kind == "objects" ? head : nice(head))
    count = split(head, parts, /[\/ ]/)
    if (count > 1) for (i = 1; i <= count; ++i) if (length(parts[i]) > 2) addKey(parts[i])
    count = split(synonyms[key], all, /, /); isUsed[key] = 1
    for (i = 1; i <= count; ++i) addKey(all[i] " (" nice(parts[1]) ")")
    info = kind == "statements" || meaning ~ /^Not available/ ? "" : (kind == "properties" ? typeOf(key) : "") known[kind, key]
    if (kind == "functions") sub(/^[^(]+/, nice(head), info) # as it is written here
    if (length(head) > 20) { addLine("{\\b " nice(head) "}"); shown = "" } # too long to have something beside it
    else shown = "{\\b " plainText(kind == "objects" ? head : nice(head)) "}"
    addLine(shown "\\tab " plainText(meaning) \
            (info && kind != "functions" ? (meaning ? " " : "") "{\\i " plainText(info) "}" : ""))
    if (kind == "functions" && info) addLine("\\tab{\\i " plainText(info) "}")
    if (kind == "objects") {
        count = split(propertiesOf[head], all, ",")
        for (i = 1; i <= count; ++i) info = info (info ? ", " : "") nice(all[i])
        addLine("\\tab{\\i " info "}")
    }
    if (kind != "statements" || head ~ /\//) return
    if (!hasForms++) findForms()
    count = split(forms[tolower(parts[1])], all, "\n")
    for (i = 2; i < count; ++i)
        if (index(tolower(all[i]) " ", key " ") == 1) addLine("\\tab{\\i " plainText(all[i]) "}")
}
function addExample(example,   count, all, i, depth, isPlayed, name) {
    if (sub(/^= /, "", example)) {
        addLine("\\tab{\\f1\\fs18 " plainText(example) "}   is {\\b ~[" example "]~}")
        example = "get " example
    } else {
        isPlayed = !sub(/^~ /, "", example)
        count = split(example, all, "; ")
        for (i = 1; i <= count; ++i) {
            if (all[i] ~ /^(end|else|until|when)/) --depth
            addLine("\\tab " asScript(substr("            ", 1, 2 * (depth < 0 ? 0 : depth)) all[i]))
            if (all[i] ~ /^(if|else|while|do$|step|conditions|when|in |to |notify|linkDll|linkDLL|translateWindowMessage|start )/) ++depth
        }
        if (isPlayed) printf "%s", steps(example) > (out "/examples.scenario")
    }
    ++exampleCount
    if (match(example, /^(to [a-z]+|notify[a-z]*) [A-Za-z]+/)) { # several may be about the same message
        name = substr(example, 1, RLENGTH); sub(/.* /, "", name); gsub(name, name exampleCount, example)
    } else example = "to handle example" exampleCount "; " example "; end"
    gsub(/; /, "\n", example); examples = examples example "\n"
}

function endBlock() {
    gsub(/\\; /, "", block) # a line that goes on in the next one
    if (kind == "topics" && block !~ /^(~ |to |$)/) blocks = blocks steps(block)
    block = ""
}
function steps(example) { return "script go to page 1; show field \"answer\"\nscript " example "\n" }

# ---- Pages ----
function beginPage() {
    ++pages; lines = 0; hasPage[title] = 1
    if (length(title) > 32) { print "help: the title of a page has at most 32 letters: " title > "/dev/stderr"; failed = 1 }
    text = "{\\rtf1\\ansi{\\fonttbl{\\f0 Times New Roman;}{\\f1 Courier New;}}\\f0\\fs" (kind ~ /^(topics|reading)$/ ? 22 : 20) " "
}
function endPage() {
    endParagraph(); endBlock()
    if (!text) return
    printf "%s}", text > (out "/page" pages ".rtf"); close(out "/page" pages ".rtf")
    printf "\r\n%s", keys > (out "/keys" pages ".txt"); close(out "/keys" pages ".txt")
    printf "%s\t%s\r\n", kind, title > (out "/list.txt")
    text = keys = ""
}
function endParagraph() { if (paragraph) addLine(plainText(paragraph)); paragraph = "" }
function addLine(line) { text = text (lines++ ? "\\par " : "") line }
function addKey(key) { keys = keys key "," lines + 1 "," wordsIn(key) "\r\n" }
# Each word has a blank in front: " record field" for recordField.
function wordsIn(key,   at) {
    while (at = match(key, /[a-z][A-Z]/)) key = substr(key, 1, at) " " substr(key, at + 1)
    gsub(/[^A-Za-z0-9]+/, " ", key)
    return " " key
}
function plainText(line) { gsub(/[\\{}]/, "\\\\&", line); return line }
function asScript(line) { return "{\\f1\\fs18 " plainText(line) "}" }
# What has no sentence yet.
function rest(of, called,   count, i, all, isBegun) {
    count = split(names[of], all, "\n")
    for (i = 1; i < count; ++i) {
        if ((of, tolower(all[i])) in said) continue
        if (!isBegun++) { kind = of; title = titleFor(of, called); beginPage() }
        addEntry(of, all[i], of == "statements" ? known[of, tolower(all[i])] : "")
    }
    endPage()
}
