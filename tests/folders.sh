#!/bin/sh
# folders.sh SOURCES: whether the headers below that folder keep the order of folders in docs/architecture.md. A header
# uses only headers of its own folder, or of one that stands further up here. Folders that are not listed belong to the
# one around them.
cd "$1" || exit 1
order='data platform utilities support graphics engine engine/values engine/store engine/classes engine/books
engine/clients engine/scripts engine/images engine/resources engine/copying engine/editing engine/display engine/text
engine/objects engine/ole engine/extensions compiler netserver filters app/runtime app/shell app/print help'

grep -rn --include='*.h' '^#include "' $(for folder in $order; do [ -d "$folder" ] && echo "$folder"; done) | sort -u |
awk -v order="$order" '
function placeOf(path) {
    while (sub("/[^/]*$", "", path)) if (path in place) return place[path]
    return 0
}
BEGIN { count = split(order, folders); for (i = 1; i <= count; ++i) place[folders[i]] = i }
{
    split($0, parts, "\""); file = $0; sub(":.*", "", file)
    if (file ~ /_test_fixture\.h$/) next            # tests are free
    if (file == "engine/call_record.h") next        # holds what values make of errors
    if (placeOf(parts[2]) > placeOf(file)) { print file " uses " parts[2] ", which stands further down."; wrong = 1 }
}
END { if (!NR) print "No headers were found."; exit wrong || !NR }'
