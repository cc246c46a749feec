// The focus: the one object of each instance that the keyboard works on. Buttons, fields, record fields and
// combo boxes can have it, and objects of libraries that say so (classMark::focusable).
//
// The object is told by message `focus` that it gains or loses it, and what the keyboard does by the editing
// commands below. Afterwards the screen is up to date, and the client has been told of the caret (event 43)
// and of the focus (event 49). The focus goes when another page is shown.
#pragma once

#include "engine/books/page_geometry.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"

#include <cstdint>

namespace engine {

struct Focus {
    Reference object;
    uint16_t classId = 0;
    uint16_t mode = 0;    // as the client wants it: 2 means that the object is being edited
    platform::Rect caret; // as it was last reported
};

// What event `focus` brings; all 0 when nothing has it.
struct FocusState {
    uint16_t classId = 0, mode = 0;
    Value object = noValue;
};
// What event `caret` brings: its place on the page, empty when there is none.
struct CaretState {
    platform::Rect box;
    int selected = 0; // characters
};

// ---- Moving it ----

namespace focusKind {
inline constexpr uint16_t none = 0, first = 1, last = 2, next = 3, previous = 4, // in the order of Tab
    same = 5,                                                                    // only the mode changes
    onPage = 6, onBackground = 7,                                                // the id of an object there
    firstOfAll = 8,                                                              // also what Tab passes over
    findMnemonic = 9, // moves nothing: fills in the Mnemonic whose address is the key
    ofRecord = 10;    // the locked record of an object; without a client, for who shows it
}
bool takesFocus(void *object, bool isAuthor);
// Status 66: nothing there takes the focus, 201: that object doesn't. The old focus then stays.
bool CDBSETFOCUS(CallRecord &call, Client client, uint16_t kind, MessageValue key = {}, uint16_t mode = 0);

// The kind that moves the focus to an object by its id: onPage or onBackground.
uint16_t focusKindFor(const ReferenceDetails &object);

// Where Tab would lead. Empty: nowhere.
Reference behindFocus(CallRecord &call, Client client);
// Who gets the keys when a page has been turned. The first text of the page in which readers can type, else
// the first record field. Without both it is the button that had them, if it is still there, or what Tab
// finds first. Empty: nobody.
Reference focusOfNewPage(CallRecord &call, Client client, Value button);

struct Mnemonic {
    char key;
    bool staysOnPage = false; // a focus on the page leaves out the background
    // The answer; all 0 when there is no such button.
    uint32_t id = 0;
    uint16_t classId = 0, kind = 0; // the kind that moves the focus there
};
// The button that Alt and a key press: the letter behind the & of its caption. Empty: there is none.
Reference objectWithMnemonic(CallRecord &call, Client client, char key, bool staysOnPage = false);

// Before a paint: typed characters that have waited to be painted with the next ones don't wait any longer
// when none come.
void showTyped(Client client);

// For an object that shows by a dotted rectangle that it has the focus, on message `focus` with its
// arguments. The client draws it. Empty: there is none.
void showFocusFrame(const data::PageObject &object, MessageValue how, MessageValue mode, PageRect frame);

// Before another page is shown.
void dropFocus(Client client);
// The object has been hidden, disabled or changed: whoever has it as the focus gives it up or looks again.
void RefreshFocusOfObject(const void *object);
// Before the object goes.
void dropFocusOn(const void *object);
// The view of an instance has been painted: the object may be somewhere else, and its caret or frame with it.
void FocusDisplayUpdate(Client client);

// ---- Using it. Status 108: nothing has the focus. ----

namespace focusCommand {
inline constexpr uint16_t buttonDown = 0x1034, mouseMove = 0x1035, buttonUp = 0x1036, character = 0x1037,
                          keyDown = 0x1038, cut = 0x103A, copy = 0x103B, clear = 0x103C, paste = 0x103D,
                          autoScroll = 0x104A, doubleClick = 0x104B, replace = 0x1053;
}
// The command becomes the message that belongs to it, with these arguments.
int64_t CDBSENDFOCUS(CallRecord &call, Client client, uint16_t command, MessageValue a = {},
                     MessageValue b = {});
int64_t CDBGETFOCUSPROP(CallRecord &call, Client client, uint16_t property, MessageValue a = {},
                        MessageValue b = {});
int64_t CDBSETFOCUSPROP(CallRecord &call, Client client, uint16_t property, MessageValue a = {},
                        MessageValue b = {});

} // namespace engine
