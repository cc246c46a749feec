# The forms of statements, from the productions of the language: "ask value [with value]".
BEGIN {
    split("expr=value|rexpr=kind|expr.list=values|container.only=variable|point=place|ref.graphic=object|" \
          "message.statement=message values|decl.items=names|typedecl.items=names|menu.refs=menu name|" \
          "fill.coords=[item]|sort.keys=[ascending~descending] text~name~number~date value|where=from place to place|what=kind|put.prep=into|app=application name|" \
          "tpc=topic name|identifier=name|variable.or.variables=|keys=|in.clause=|menu.level=", pairs, "|")
    for (i in pairs) { split(pairs[i], pair, "="); gsub(/~/, "|", pair[2]); formOfSymbol[pair[1]] = pair[2] }
    split("COMMA=,|IDENTIFIER=name|VARTYPE=type|RESCLASS=kind|TOOLNAME=kind", pairs, "|")
    for (i in pairs) { split(pairs[i], pair, "="); formOfSymbol["TOK_" pair[1]] = pair[2] }
}
table == "grammar.tsv" { productions[$2] = productions[$2] $3 "\n"; next }

function formOf(symbol,   count, all, i, form, joined, mayBeNothing) {
    if (symbol ~ /^\$\$/ || symbol == "LINE_END") return ""
    if (symbol in formOfSymbol) return formOfSymbol[symbol]
    if (symbol in wordOfToken) return nice(wordOfToken[symbol])
    count = split(productions[symbol], all, "\n") - 1
    for (i = 1; i <= count; ++i) {
        form = formOfAll(all[i])
        if (form == "") mayBeNothing = 1
        else joined = joined (joined ? "|" : "") form
    }
    return joined != "" && mayBeNothing ? "[" joined "]" : joined
}
function formOfAll(right,   count, symbols, i, form, joined) {
    count = split(right, symbols, " ")
    for (i = 1; i <= count; ++i) if ((form = formOf(symbols[i])) != "") joined = joined (joined ? " " : "") form
    gsub(/ ,/, ",", joined)
    return joined
}

# Puts them into `forms`, by their first word, a line each.
function findForms(   count, all, i, right, first, starts, each, j, word) {
    count = split(productions["command.statement"], all, "\n") - 1
    for (i = 1; i <= count; ++i) {
        first = right = all[i]
        sub(/ .*/, "", first); sub(/^[^ ]* ?/, "", right); right = formOfAll(right)
        each = first ~ /^TOK_/ ? 1 : split(productions[first], starts, "\n") - 1
        for (j = 1; j <= each; ++j) {
            word = formOf(first ~ /^TOK_/ ? first : starts[j])
            if (word ~ /^[a-z]/) addForm(tolower(word), word (right ? " " right : ""))
        }
    }
}
# What only adds to the form before it is put into brackets there.
function addForm(word, form,   closed) {
    if (form == lastForm[word] || index(forms[word], "\n" form "\n")) return
    if (lastForm[word] != "" && index(form, lastForm[word] " ") == 1) {
        closed = nested[word]++
        forms[word] = substr(forms[word], 1, length(forms[word]) - 1 - closed) " [" \
            substr(form, length(lastForm[word]) + 2) substr("]]]]]]]]", 1, closed + 1) "\n"
    } else { forms[word] = (forms[word] ? forms[word] : "\n") form "\n"; nested[word] = 0 }
    lastForm[word] = form
}
