// The focus of a viewer: who gets the keys, and the messages by which objects learn that they are entered and
// left. The engine knows which object it is (engine/core/focus.h).
#pragma once

#include "app/shell/program.h"
#include "engine/core/focus.h"

namespace app {

// By the kinds of CDBSETFOCUS; the old object is told first. False: a handler has ended everything that runs,
// or nothing takes the focus; the old one has it still.
bool moveFocus(Program &program, Viewer &viewer, uint16_t kind, uint32_t id = 0);
// The same for an object that has been clicked.
bool giveFocus(Program &program, Viewer &viewer, const engine::Reference &object);

// What a key does that no script has taken: Tab moves the focus, a blank presses a button, everything else
// goes to the text. False: nothing.
bool typeIntoFocus(Program &program, Viewer &viewer, const KeyPress &key);

// Alt and a character: presses the button whose caption underlines it. False: there is none.
bool pressMnemonic(Program &program, Viewer &viewer, char key);

TextSelection selectedText(const Viewer &viewer);
// False, with the script error recorded: that object holds no text that could be selected now.
bool selectText(Program &program, Viewer &viewer, const TextSelection &selection);

inline bool isTextClass(uint16_t classId) {
    return classId == engine::objectClass::Field || classId == engine::objectClass::RecordField ||
           classId == engine::objectClass::ComboBox;
}

} // namespace app
