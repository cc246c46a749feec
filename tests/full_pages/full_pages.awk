# Writes a scenario that fills pages by chance until nothing has room any more: with long texts, and with many looks in
# them. Each page is saved as a book of its own, BOOK1.QVN and so on; of each two one is filled by keys.
function chance(from, to) { return from + int(rand() * (to - from + 1)) }
function item(number) { return "item " number " of objects of this page" }

function fillByScript(fields,    i, field) {
    for (i = 1; i <= 60; ++i) {
        field = chance(1, fields + 1)
        if (field == 1)
            print "script text of " item(1) " = \"" substr("abcdefghijklmnopqrstuvwxyz", 1, chance(1, 26)) "\""
        else
            print "script step i from 0 to " chance(1, 40) "; fontStyle of word (" chance(1, 2000) " + i * " chance(1, 4) \
                ") of text of " item(field) " = bold; end"
    }
}
function fillByKeys(fields,    i, words) {
    print "click 60 71\ntype \"" substr("abcdefghijklmnopqrstuvwxyz", 1, chance(1, 26)) "\""
    for (i = 1; i <= 30; ++i) {
        print "key Escape" # out of the box that says that there is no room
        print "click " chance(40, 300) " " (chance(2, fields + 1) * 60 + 6)
        for (words = chance(1, 12); words > 0; --words)
            print "key Ctrl+Shift+RightArrow\nkey Ctrl+" substr("BIU", chance(1, 3), 1) "\nkey RightArrow\nkey Ctrl+RightArrow"
    }
}

BEGIN {
    print "size 640 480"
    print "script sysChangesDB = false; sysSuspend = false"
    for (book = 1; book <= books; ++book) {
        srand(book)
        fields = chance(2, 5)
        room = chance(62000, 64000)
        print "script send new; draw comboBox from 300,300 to 2400,1200"
        for (field = 1; field <= fields; ++field) {
            letters = field == fields ? room : int(room * chance(20, 80) / 100)
            if (letters > 31000) letters = 31000
            room -= letters
            print "script draw field from 300," field * 900 " to 6000," field * 900 + 750
            print "script local t; step i from 1 to " int(letters / 10) "; put \"abcdefghi \" after t; end; text of " item(field + 1) " = t"
        }
        if (book % 2) fillByScript(fields); else fillByKeys(fields)
        print "script save as \"book" book ".qvn\", true"
    }
}
