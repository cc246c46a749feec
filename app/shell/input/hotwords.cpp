/*
 * Creates, removes and shows the hotwords in texts, offered to the rest of the program as three
 * commands and one system property. Creating and removing both write the engine's currentHotword
 * property of the text with the focus, after checking that the selection or the caret allows it,
 * and tell the hotword Make or Destroy. Whether hotwords are shown is one switch of the runtime;
 * the command and the property both change it by way of show(), which passes it on to the open
 * viewers.
 */
#include "app/shell/input/hotwords.h"

#include "app/runtime/library/system_property_names.h"
#include "app/runtime/objects/object_calls.h"
#include "app/shell/input/focus.h"
#include "data/default-handlers.h"
#include "engine/display/display_state.h"
#include "engine/text/caret.h"

namespace app {
namespace {

using engine::Reference;
using engine::Value;
namespace property = data::property;

constexpr uint16_t cannotCreate = 8183, cannotRemove = 8340;

// The new hotword, or the one in which the caret stands.
Reference currentHotword(const Viewer &viewer) {
    engine::CallRecord own;
    const auto id =
        static_cast<uint32_t>(CDBGETFOCUSPROP(own, viewer.instance, property::currentHotword, nullptr));
    // The id means something only when the call succeeded, so the status is looked at before a
    // reference is built from it.
    if (own.status) return {};
    return Reference(CDBCREATEGRAPHICREF(own, viewer.focus, engine::objectClass::Hotword, id));
}

bool createHotword(Program &program) {
    Viewer &viewer = program.viewers.current();
    engine::CallRecord own;
    engine::SelectionInfo selected;
    CDBGETFOCUSPROP(own, viewer.instance, property::selectionInfo, &selected);
    // A bare caret, such as from 5 to 5, has no words to make a hotword of.
    if (own.status || selected.from == selected.to || selected.touchesHotword)
        return refuse(program, cannotCreate);
    CDBSETFOCUSPROP(own, viewer.instance, property::currentHotword);
    if (own.status) return refuse(program, cannotCreate);
    // The setter hands back no object, so the new hotword is read from the same property.
    tellObject(program.runtime, currentHotword(viewer), message::Make);
    return true;
}

bool removeHotword(Program &program) {
    Viewer &viewer = program.viewers.current();
    const Reference hotword = currentHotword(viewer);
    if (!hotword) return refuse(program, cannotRemove);
    // Destroy is told while the hotword still exists. Its handler can move the caret or the focus,
    // so the property is written only if the same hotword is still the current one.
    tellObject(program.runtime, hotword, message::Destroy);
    engine::CallRecord own;
    if (isSame(currentHotword(viewer), hotword))
        CDBSETFOCUSPROP(own, viewer.instance, property::currentHotword);
    return own.status ? refuse(program, cannotRemove) : true;
}

void show(Program &program, bool shown) {
    // Setting the value that already holds costs no redrawing.
    if (std::exchange(program.runtime.switches.showsHotwords, shown) == shown) return;
    for (Viewer *const viewer : program.viewers.open()) showHotwords(program, *viewer);
    program.showChanges();
}

bool toggleHotwords(Program &program) {
    show(program, !program.runtime.switches.showsHotwords);
    return true;
}

Value getShown(Runtime &runtime) {
    return Value::boolean(runtime.switches.showsHotwords);
}
void setShown(Runtime &runtime, Value value) {
    // Whatever does not equal true hides the hotwords.
    show(programOf(runtime), value == Value::boolean(true));
}

constexpr Command commands[] = {
    {data::DefaultRoutine::CreateHotword, doing<createHotword>},
    {data::DefaultRoutine::RemoveHotword, doing<removeHotword>},
    {data::DefaultRoutine::ToggleHotwords, doing<toggleHotwords>},
};
constexpr SystemProperty properties[] = {
    {systemProperties::property("syshotwordsshown"), getShown, setShown}};

} // namespace

extern constinit const Feature hotwordFeature{{}, commands, properties};

void showHotwords(const Program &program, const Viewer &viewer) {
    using namespace engine::displayState;
    engine::CallRecord own;
    CDBDISPLAYSTATE(own, viewer.instance,
                    (program.runtime.switches.showsHotwords ? set : clear) |
                        engine::displayState::showsHotwords);
}

} // namespace app
