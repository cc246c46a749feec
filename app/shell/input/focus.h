// The focus of a viewer: who gets the keys, and the messages by which objects learn that they are entered and
// left. The engine knows which object it is (engine/editing/focus.h).
#pragma once

#include "app/shell/program.h"
#include "engine/editing/focus.h"

namespace app {

// A key as the messages KeyDown and KeyChar tell it.
struct KeyPress {
    int code = 0; // a VK_ number, or the character
    bool isCharacter = false, shift = false, control = false;
};

// By the kinds of CDBSETFOCUS; the old object is told first. False: a handler has ended everything that runs,
// or nothing takes the focus; the old one has it still.
bool moveFocus(Program &program, Viewer &viewer, uint16_t kind, uint32_t id = 0);
// The same for an object that has been clicked. A text wants to have its caret in place before it learns that
// it is entered: whoever sees to that tells it later.
enum class TellEntering : bool { later, now };
bool giveFocus(Program &program, Viewer &viewer, const engine::Reference &object,
               TellEntering entering = TellEntering::now);
bool tellEntered(Program &program, Viewer &viewer);

// What a key does that no script has taken: Tab moves the focus, a blank presses a button, everything else
// goes to the text. False: nothing.
bool typeIntoFocus(Program &program, Viewer &viewer, const KeyPress &key);

// Alt and a character: presses the button whose caption underlines it. When there is none, the page learns of
// the key.
void pressMnemonic(Program &program, Viewer &viewer, char key);

// Who gets the messages of keys: the object with the focus, or the page.
engine::Value keyReceiver(const Viewer &viewer);

// Whether readers can change that text: it is not a list, and no script has it to itself.
bool mayType(engine::Value text);

TextSelection selectedText(const Viewer &viewer);
// False, with the script error recorded: that object holds no text that could be selected now.
bool selectText(Program &program, Viewer &viewer, const TextSelection &selection);

// Whether two references mean the same object, or both none.
inline bool isSame(engine::Value a, engine::Value b) {
    const bool isObject = a.isEngineReference();
    return isObject == b.isEngineReference() && (!isObject || CDBSAMEVALUEP(a, b, engine::Sameness::object));
}

using engine::isTextClass;

} // namespace app
