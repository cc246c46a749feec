// Navigation: finding pages, and what a thread shows.
#pragma once

#include "engine/call_record.h"
#include "platform/messages.h"

#include <cstdint>

namespace engine {

struct BookFile;
class LayerPointer;

// How a page is looked for; the key stands behind. The numbers are part of calls by programs. Positions count
// from 0, "wrapping" goes on at the other end.
namespace pageKind {
inline constexpr uint16_t position = 0, id = 1,
                          name = 2,                   // const std::string_view *
    first = 3, next = 4, previous = 5, last = 6,      // after or before a page reference, wrapping
    ofBackground = 7,                                 // first page of a background id
    ofNamedBackground = 8,                            // const std::string_view *
    scratch = 11,                                     // the hidden page of the book
    nextOfBackground = 12, previousOfBackground = 13, // of that at a position
    nthOfBackground = 14,                             // const BackgroundPage *
    firstUnskipped = 15, lastUnskipped = 16, nextUnskipped = 17, previousUnskipped = 18, // as 3, 6, 4, 5
    namedOfBackground = 19; // const BackgroundPage *
}
struct BackgroundPage {
    uint32_t background = 0; // its id
    uint16_t count = 0;      // for kind 14, from 0
    std::string_view name;   // for kind 19
};

// The page, counted and loaded. Status 66: there is none.
LayerPointer FindPageLayer(CallRecord &call, BookFile &book, uint16_t kind, platform::MessageValue key);

// References to a page of a book, and to the background of a page.
Value CDBCREATEPAGEREF(CallRecord &call, Value book, uint16_t kind, platform::MessageValue key = {});
Value CDBCREATEBKGNDREF(CallRecord &call, Value page);

// What a client shows. Pages are told that they are left and entered, and the client that it has something
// new to show (event 46 when the size of the page changed, then event 40).
bool CDBVIEWPAGE(CallRecord &call, Client client, uint16_t kind, platform::MessageValue key = {});
enum class ViewPageMode : uint8_t { changeOnly, repaint, newColors };
bool CDBVIEWPAGEVALUE(CallRecord &call, Client client, Value page, ViewPageMode mode);
bool CDBVIEWBKGND(CallRecord &call, Client client); // the background of the page that is shown, alone
bool CDBVIEWNONE(CallRecord &call, Client client);

} // namespace engine
