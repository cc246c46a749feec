/*
 * Turns script text into its packed form and back, each from a file to standard output.
 */
#include "tools/velaxis/command.h"

#include "platform/text.h"

#include <iostream>

namespace velaxis {

// Script text to the form in which books store it.
void pack(const Arguments &arguments) {
    compiler::CompileRequest request;
    if (!COMPILERJUSTSETTEXT(request, readScript(arguments[0]), 0))
        throw CommandFailure{request.error, request.message};
    // Written by its length and without a line break, so that the output is exactly the packed
    // bytes, even if there are zeros among them.
    std::cout.write(request.packedText.data(), std::streamsize(request.packedText.size()));
}

void unpack(const Arguments &arguments) {
    std::string text;
    if (!COMPILEREXPANDTEXT(text, readFile(arguments[0]))) throw console::statusFailure(116);
    std::cout << platform::toUtf8(text);
}

} // namespace velaxis
