/*
 * Opens a book through an engine client of its own, prints the text that bookTree makes of it and
 * closes it again.
 */
#include "tools/bookfile/command.h"

#include "engine/books/books.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"
#include "engine/engine_start.h"
#include "engine/values/script_heap.h"
#include "platform/files.h"
#include "tools/book_tree.h"

#include <iostream>

namespace bookfile {

using namespace engine;

// What a book holds.
void tree(const Arguments &arguments) {
    CallRecord call;
    call.heap = HEAPREGISTER(); // values of properties live as long as the command
    CDBINIT(call);
    const Client client = CDBCREATEINSTANCE(call, {}, true, 0);
    if (!client || !CDBFILEOPEN(call, client, platform::fromHostPath(arguments[0])))
        throw console::statusFailure(call.status);
    BookTree tree;
    {
        // The block ends the reference while its client still has the file open and the heap is
        // still registered.
        const Reference book(CDBCREATEBOOKREF(call, {}, client));
        tree = bookTree(call, book);
    }
    std::cout << tree.text;
    CDBFILECLOSE(call, client, true);
    HEAPDEREGISTER(call.heap);
    // The text is already out by now, so a tree with something missing is still shown, but the
    // command ends with exit code 1.
    if (tree.missing) throw console::statusFailure(tree.missing);
}

} // namespace bookfile
