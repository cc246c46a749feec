/*
 * Answers the OLE calls of scripts with fixed results: starting up succeeds, and each dialog or
 * list reports false. The arguments are ignored, but their types still describe each call, so they
 * must match what callers pass.
 */
#include "support/ole_entries.h"

namespace support {
namespace {

using platform::FarAddress;
using platform::Window;

// The same for all of them: nobody could choose anything.
bool insert(Window, FarAddress) {
    return false;
}
bool insertWithHelp(Window, FarAddress, uint32_t) {
    return false;
}
bool showLinks(Window, FarAddress, uint32_t, uint32_t) {
    return false;
}

} // namespace

std::vector<platform::Entry> oleEntries() {
    // The search for a verb fails with -1, because 0 is a valid verb number in OLE. The plus sign
    // turns a lambda into a plain function pointer.
    return {
        {"OLEMINIT", +[](uint16_t, uint16_t, uint16_t) { return true; }},
        {"OLEMINSERTOBJECT", insert},
        {"OLEMINSERTOBJECTEX", insertWithHelp},
        {"OLEMPASTESPECIAL", insert},
        {"OLEMPASTESPECIALEX", insertWithHelp},
        {"OLEMLINKS", insert},
        {"OLEMLINKSEX", showLinks},
        {"OLEMGETCLASSLIST", +[](FarAddress, FarAddress, uint16_t) { return false; }},
        {"OLEMGETVERBLIST", +[](FarAddress, FarAddress, FarAddress, uint16_t, uint16_t) { return false; }},
        {"OLEMFINDVERBNUMBER", +[](FarAddress, FarAddress, uint16_t, uint16_t) { return -1; }}};
}

} // namespace support
