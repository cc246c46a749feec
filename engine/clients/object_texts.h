// References as scripts write and see them: `page id 3 of book "C:\TOUR.QVN"`, `button "OK"`, `this page`.
//
// Everything here serves a script's call: a failure leaves a script error, not a status. What is missing in a
// text (the book, the page) is that of the call record. References come counted, like all others; the forms
// that begin with VALUE answer a value of the script heap instead.
#pragma once

#include "engine/call_record.h"
#include "platform/messages.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace engine {

struct BookFile;

// An empty path means the client's own book.
Value CDBVALUENEWBOOKREF(CallRecord &call, std::string_view path);
// A page or background of a book; kinds and keys are those of navigation.h. A name that is a number is one.
Value CDBVALUENEWLAYERREF(CallRecord &call, Value book, uint16_t classId, uint16_t kind,
                          platform::MessageValue key);
Value CDBVALUENEWGRAPHICREF(CallRecord &call, Value parent, uint16_t classId, uint32_t id);
Value CDBVALUENEWGRAPHICREF(CallRecord &call, Value parent, uint16_t classId, std::string_view name);
Value VALUENEWBOOK(CallRecord &call, std::string_view path);
Value VALUENEWLAYER(CallRecord &call, Value book, uint16_t classId, uint16_t kind,
                    platform::MessageValue key);
Value VALUENEWGRAPHIC(CallRecord &call, Value parent, uint16_t classId, uint32_t id);
Value VALUENEWGRAPHIC(CallRecord &call, Value parent, uint16_t classId, std::string_view name);

// Whether a script error is one that these leave when there is no such page, background or object.
bool saysThatObjectIsMissing(uint16_t scriptError);

// ---- From texts ----

Value CDBVALUEBOOKFROMSTRING(CallRecord &call, std::string_view text);
Value CDBVALUELAYERFROMSTRING(CallRecord &call, std::string_view text);
// The same with another book for texts that name none.
Value CDBVALUELAYERFROMSTRBOOK(CallRecord &call, std::string_view text, Value book);
Value CDBVALUEGRAPHICFROMSTRING(CallRecord &call, std::string_view text);

// ---- To texts ----

// What the text of an object may say besides its class and id. Sets are passed by number.
namespace textOption {
inline constexpr uint16_t name = 1, // its name in place of the id, and that of its page
    layer = 2,                      // the page or background of an object
    pageNumber = 4,                 // of a page without a name, in place of the id
    book = 8;                       // even when it is the client's own
}
Value OBJECTNAME(CallRecord &call, Value object, uint16_t options);
// The name or number of a page; its book only when that is another one.
Value LAYERNAMEID(CallRecord &call, Value layer, Value book);

// ---- In the book that keeps them ----

// A kept reference names the book that keeps it by an empty path, so that it holds in each copy of that book.
// Everywhere else its path stands there. Texts may hold several references, as lists do.
std::string withoutOwnPath(std::string_view text, std::string_view ownPath);
std::string withOwnPath(std::string_view kept, std::string_view ownPath);
// As a call sees them: objects of its own book need no path.
std::string withOwnPath(const CallRecord &call, std::string_view kept, const BookFile &keeper);

// Lets script values know books, pages and objects from now on.
void supplyReferences();

} // namespace engine
