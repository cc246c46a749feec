#include "app/shell/input/focus.h"
#include "app/runtime/error_numbers.h"

#include "app/runtime/engine_calls.h"
#include "app/shell/menus/menu_commands.h"
#include "app/shell/messages.h"
#include "data/default-handlers.h"
#include "engine/text/caret.h"
#include "engine/values/conversion.h"
#include "engine/values/objects.h"
#include "platform/input.h"
#include "platform/windows.h"

namespace app {

using engine::Reference;
using engine::Value;
namespace focusKind = engine::focusKind;
namespace objectClass = engine::objectClass;
namespace property = engine::property;

namespace {

struct FocusMessages {
    uint16_t classId, enter, leave;
};
constexpr FocusMessages messages[] = {
    {objectClass::Button, message::EnterButton, message::LeaveButton},
    {objectClass::Field, message::EnterField, message::LeaveField},
    {objectClass::RecordField, message::EnterRecordField, message::LeaveRecordField},
    {objectClass::ComboBox, message::EnterCombobox, message::LeaveCombobox},
};

bool isList(Value field) {
    constexpr int singleSelect = 1905;
    engine::CallRecord own;
    return CDBGETVALUE(own, field, property::fieldtype) >= singleSelect;
}

// Readers type into it, or choose in it. Objects of extensions that take the focus want the keys, too.
bool takesKeys(Value object) {
    if (!isTextClass(object.referenceClass())) return engine::isFromLibrary(object.referenceClass());
    engine::CallRecord own;
    return !CDBGETVALUE(own, object, property::activated) || isList(object);
}

// A text in which nobody can type is not entered, though it may have the focus.
bool tellOf(Program &program, Viewer &viewer, const Reference &object, uint16_t FocusMessages::*which) {
    if (!object || (isTextClass(Value(object).referenceClass()) && !takesKeys(object))) return true;
    const auto *const row =
        std::ranges::find(messages, Value(object).referenceClass(), &FocusMessages::classId);
    if (row == std::end(messages)) return true;
    const uint16_t message = row->*which;
    return message == row->leave ? tellLeft(program, viewer, message, object)
                                 : tell(program, viewer, message, object);
}

// A text in a window that has the keyboard is edited; in one of ours that waits, its selection shows.
constexpr uint16_t focusIsShown = 1, focusIsEdited = 2;
uint16_t modeFor(const Viewer &viewer) {
    return platform::GetFocus() == viewer.client ? focusIsEdited : focusIsShown;
}

bool moveFocus(Program &program, Viewer &viewer, uint16_t kind, uint32_t id, TellEntering entering) {
    const Reference before = viewer.focus, page = viewer.page;
    engine::CallRecord own;
    if (kind != focusKind::same && before) {
        if (!tellOf(program, viewer, before, &FocusMessages::leave)) return false;
        // A handler may have moved it, or turned the page. It may also have removed the object.
        const bool hasMoved = viewer.focus && !isSame(viewer.focus, before);
        if (!viewer.isOpen() || hasMoved || !isSame(viewer.page, page)) return true;
    }
    const bool isStep = kind == focusKind::next || kind == focusKind::previous;
    const bool isMoved = callWithRetry(program.runtime, own, CallKind::sendMessage, [&] {
        if (CDBSETFOCUS(own, viewer.instance, kind, id, modeFor(viewer))) return true;
        if (!before || !isStep) return false;
        // Nothing follows: the order begins anew, perhaps with the same object.
        CDBSETFOCUS(own, viewer.instance, focusKind::none);
        return CDBSETFOCUS(own, viewer.instance, kind, id, modeFor(viewer));
    });
    // No caret where nobody can type.
    if (isMoved && viewer.focus && isTextClass(Value(viewer.focus).referenceClass()) &&
        !takesKeys(viewer.focus))
        CDBSETFOCUS(own, viewer.instance, focusKind::same, 0, focusIsShown);
    if (!isMoved || entering == TellEntering::later || kind == focusKind::same) return isMoved;
    return tellEntered(program, viewer);
}

// The engine finds by its id what gets the focus: that of an object elsewhere would lead to another one here.
bool isOnShownPage(const Viewer &viewer, const Reference &object) {
    const auto isOn = [&](const Reference &layer) {
        return CDBSAMEVALUEP(object, layer, engine::Sameness::layer);
    };
    return isOn(viewer.background) || (!viewer.showsBackground && isOn(viewer.page));
}

} // namespace

bool moveFocus(Program &program, Viewer &viewer, uint16_t kind, uint32_t id) {
    return moveFocus(program, viewer, kind, id, TellEntering::now);
}

bool giveFocus(Program &program, Viewer &viewer, const Reference &object, TellEntering entering) {
    if (isSame(viewer.focus, object)) return true;
    if (!isOnShownPage(viewer, object)) return false;
    engine::CallRecord own;
    const engine::ReferenceDetails details = CDBQUERYVALUE(own, object);
    return moveFocus(program, viewer, engine::focusKindFor(details), details.id, entering);
}

bool tellEntered(Program &program, Viewer &viewer) {
    return tellOf(program, viewer, viewer.focus, &FocusMessages::enter);
}

// ---- Keys ----

namespace {

bool pressButton(Program &program, Viewer &viewer) {
    const Reference button = viewer.focus;
    const platform::Point mouse = mouseOnPage(viewer);
    {
        const PressedLook look(viewer, button);
        if (!sendMouseMessage(program, viewer, message::ButtonDown, button, mouse)) return true;
    }
    engine::CallRecord own;
    if (!CDBGETVALUE(own, button, property::enabled)) return true; // its script has disabled it
    callWithRetry(program.runtime, CallKind::setProperty, [&](engine::CallRecord &call) {
        return CDBSETVALUEEX(call, viewer.instance, button, property::toggleChecked);
    });
    if (sendMouseMessage(program, viewer, message::ButtonUp, button, mouse))
        sendMouseMessage(program, viewer, message::ButtonClick, button, mouse);
    return true;
}

// Keys that do something in a text, besides typing.
bool isEditingKey(int key) {
    return key == platform::VK_BACK || key == platform::VK_DELETE ||
           (key >= platform::VK_PRIOR && key <= platform::VK_DOWN);
}

} // namespace

void pressMnemonic(Program &program, Viewer &viewer, char key) {
    namespace objectMessage = engine::objectMessage;
    engine::CallRecord own;
    // Those in its window, and those whose windows belong to it, come after the viewer itself.
    const auto belongsToIt = [&](const Viewer &other) {
        return &other != &viewer && IsWindowVisible(other.client) && IsWindowEnabled(other.frame) &&
               !IsIconic(other.frame) &&
               (IsChild(viewer.frame, other.frame) ||
                GetWindow(other.frame, platform::GW_OWNER) == viewer.frame);
    };
    std::vector<Viewer *> viewers{&viewer};
    for (Viewer *const other : program.viewers.open())
        if (belongsToIt(*other)) viewers.push_back(other);
    for (Viewer *const owner : viewers) {
        const Reference button = objectWithMnemonic(own, owner->instance, key);
        if (!button) continue;
        if (owner != &viewer) platform::SetFocus(owner->client);
        if (!owner->isOpen() || !giveFocus(program, *owner, button)) return;
        CDBSENDVALUEEX(own, owner->instance, button, objectMessage::mnemonic, key); // it has the click sent
        // The letter of a label means the text that follows it, unless the label's script has led elsewhere.
        // A button there would be pressed by the first blank.
        constexpr bool andTakesPart = true;
        if (!owner->isOpen() || !isSame(owner->focus, button) ||
            CDBGETVALUE(own, button, property::enabled, andTakesPart))
            return;
        const Reference next = behindFocus(own, owner->instance);
        if (next && Value(next).referenceClass() != objectClass::Button) giveFocus(program, *owner, next);
        return;
    }
    CDBSENDVALUEEX(own, viewer.instance, viewer.page, objectMessage::pageMnemonic, key);
}

bool typeIntoFocus(Program &program, Viewer &viewer, const KeyPress &key) {
    namespace focusCommand = engine::focusCommand;
    constexpr int shift = 4, control = 8; // key flags of messages
    const uint16_t classId = viewer.focus ? Value(viewer.focus).referenceClass() : 0;
    if (!key.isCharacter && key.code == platform::VK_TAB && !key.control) {
        engine::CallRecord own; // a combo box closes its list, even if the focus comes back to it
        if (classId == objectClass::ComboBox)
            CDBSENDFOCUS(own, viewer.instance, focusCommand::keyDown, platform::VK_TAB);
        return moveFocus(program, viewer, key.shift ? focusKind::previous : focusKind::next);
    }
    if (key.isCharacter && key.code == ' ' && classId == objectClass::Button)
        return pressButton(program, viewer);
    if (!key.isCharacter && key.code == platform::VK_F1 && !key.shift && !key.control) {
        sendCommand(program, viewer, message::DoHelp);
        return true;
    }
    // With Ctrl these put a tab and a blank that doesn't break into the text.
    const bool isBlank =
        key.control && (key.code == platform::VK_TAB || (key.code == platform::VK_SPACE && key.shift));
    const bool isWanted =
        key.isCharacter ? key.code != '\t' && key.code != '\b' : isBlank || isEditingKey(key.code);
    if (!isWanted || !viewer.focus || !takesKeys(viewer.focus)) return false;
    const uint16_t command = key.isCharacter || isBlank ? focusCommand::character : focusCommand::keyDown;
    const int keys = (key.shift ? shift : 0) | (key.control ? control : 0);
    engine::CallRecord own;
    callWithRetry(program.runtime, own, CallKind::toFocus,
                  [&] { return CDBSENDFOCUS(own, viewer.instance, command, key.code, keys); });
    return !own.status;
}

// A text in which nobody types leaves the keys to the page.
Value keyReceiver(const Viewer &viewer) {
    if (!viewer.focus) return viewer.page;
    engine::CallRecord own;
    const bool leavesThem = isTextClass(Value(viewer.focus).referenceClass()) &&
                            CDBGETVALUE(own, viewer.focus, property::activated);
    return leavesThem ? viewer.page : viewer.focus;
}

bool mayType(Value text) {
    engine::CallRecord own;
    return !CDBGETVALUE(own, text, property::activated) && !isList(text);
}

TextSelection selectedText(const Viewer &viewer) {
    if (!viewer.focus || !isTextClass(Value(viewer.focus).referenceClass())) return {};
    engine::CallRecord own;
    engine::SelectionInfo selected;
    CDBGETFOCUSPROP(own, viewer.instance, engine::property::selectionInfo, &selected);
    return {viewer.focus, selected.from, static_cast<uint16_t>(selected.to - selected.from)};
}

bool selectText(Program &program, Viewer &viewer, const TextSelection &selection) {
    constexpr uint16_t notSelectable = 8164;
    const Reference object(engine::CDBREFVALUE(selection.object));
    if (!isOnShownPage(viewer, object))
        return refuse(program, errorNumber::notShown, VALUEFROMCDBVALUE(program.runtime.call, object));
    engine::CallRecord own;
    if (isTextClass(Value(object).referenceClass()) && giveFocus(program, viewer, object)) {
        const int end = selection.start + selection.length;
        CDBSETFOCUSPROP(own, viewer.instance, engine::property::caretRange,
                        platform::pack(selection.start, end));
        if (!own.status) return true;
    }
    return refuse(program, notSelectable, VALUEFROMCDBVALUE(program.runtime.call, object));
}

// ---- What a key does that no script has taken ----

namespace {

bool isTrue(Runtime &runtime, std::span<const Value> arguments, size_t index) {
    return index < arguments.size() &&
           VALUEAS(runtime.call, engine::keywordType::bool_, arguments[index]) == Value::boolean(true);
}

Value handleKey(Runtime &runtime, const DefaultCall &call) {
    constexpr size_t mostArguments = 3;
    const std::span<const Value> arguments = call.arguments;
    const auto code =
        arguments.empty() || arguments.size() > mostArguments
            ? std::nullopt
            : engine::VALUEASC<int16_t>(runtime.call, engine::constraintType::int_, arguments[0]);
    if (!code) return engine::nullValue;
    Program &program = programOf(runtime);
    return Value::boolean(typeIntoFocus(program, program.viewers.current(),
                                        {.code = *code,
                                         .isCharacter = call.handler.code == message::KeyChar,
                                         .shift = isTrue(runtime, arguments, 1),
                                         .control = isTrue(runtime, arguments, 2)}));
}

constexpr Command commands[] = {{data::DefaultRoutine::HandleKey, handleKey}};

} // namespace

extern constinit const Feature keyFeature{{}, commands};

} // namespace app
