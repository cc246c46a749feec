/*
 * Works out which texts a command for looks means and reads or changes their fonts and paragraphs.
 * The text being edited comes first, then the selected objects with groups resolved into their
 * members, and with neither of them the defaults for drawing. Changes to objects are read,
 * compared and written in one pass under a common undo group, so objects that already look as
 * wanted are left alone.
 */
#include "app/runtime/objects/chosen_texts.h"

#include "app/runtime/objects/editing_commands.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/objects/selecting.h"
#include "data/classes.h"
#include "engine/editing/selection.h"
#include "engine/editing/undo.h"
#include "engine/status.h"
#include "engine/text/look_calls.h"

namespace app {

using engine::CallRecord, engine::CommonFont, engine::FontChange, engine::FontDescription,
    engine::ParagraphLook, engine::Reference;
namespace objectClass = data::objectClass;

ChosenTexts::ChosenTexts(Runtime &runtime) : runtime_(runtime) {
    const TextSelection text = editedText(runtime);
    const Reference edited(CDBREFVALUE(text.object));
    // `setFont` compares these later to see whether the same letters are still selected.
    start_ = text.start, length_ = text.length;
    // All letters of a combo box look the same.
    const bool hasOneLook = edited && engine::Value(edited).referenceClass() == objectClass::ComboBox;
    // An edited combo box is treated as a whole object, so `edited_` stays empty for it.
    if (edited && !hasOneLook) edited_ = edited;
    if (hasOneLook) objects_.push_back(edited);
    // While a text is edited, the selection of objects doesn't count.
    if (edited) return;
    const engine::TemporaryValues values(runtime.call);
    const engine::Value selected = getSelection(runtime);
    if (selected.isNull()) return;
    forEachObject(runtime, selected,
                  [&](engine::Value object) { add(Reference(CDBREFVALUE(objectBehind(runtime, object)))); });
}

ChosenTexts::ChosenTexts(Runtime &runtime, const Reference &object) : runtime_(runtime) {
    add(object);
}

// Groups are resolved at any depth, so `objects_` holds no group and no page. A record of its own
// keeps errors out of the runtime's call.
void ChosenTexts::add(const Reference &object) {
    const uint16_t classId = engine::Value(object).referenceClass();
    if (classId == objectClass::Page) return; // commands for looks don't mean the page
    if (classId != objectClass::Group) return objects_.push_back(object);
    CallRecord own;
    std::vector<engine::ObjectId> members;
    CDBGETVALUE(own, object, data::property::objects, &members);
    for (const engine::ObjectId &member : members)
        add(Reference(CDBCREATEGRAPHICREF(own, object, member.classId, member.id)));
}

Reference ChosenTexts::paragraphHolder() const {
    if (edited_) return edited_;
    // Several objects have no single holder, and neither has an empty choice: both give an empty
    // reference.
    return objects_.size() == 1 ? objects_.front() : Reference();
}

CommonFont ChosenTexts::font() const {
    CallRecord own;
    if (edited_) return engine::focusFont(own, runtime_.call.client);
    std::optional<CommonFont> common;
    for (const Reference &object : objects_) {
        const FontDescription font = engine::objectFont(own, object);
        if (own.status) continue;
        if (common)
            common->add(font);
        else
            common = CommonFont{font};
    }
    // With no object, or none whose font could be read, the drawing default answers.
    return common.value_or(CommonFont{runtime_.drawing.text.font});
}

std::vector<ParagraphLook> ChosenTexts::paragraphs() const {
    std::vector<ParagraphLook> looks;
    for (const Reference &object : edited_ ? std::vector{edited_} : objects_) {
        // A fresh record for each object: one that fails is left out without affecting those after
        // it.
        CallRecord own;
        const ParagraphLook look = engine::objectParagraphs(own, object);
        if (!own.status) looks.push_back(look);
    }
    // Callers can count on at least one look.
    if (looks.empty()) looks.push_back(runtime_.drawing.text.paragraph);
    return looks;
}

// `change` answers whether it has changed the look. All are undone at once.
template<class Look, class Change>
uint8_t ChosenTexts::changeEach(const std::vector<Reference> &objects, Read<Look> read, Write<Look> write,
                                Change change) {
    struct Changed {
        Reference object;
        Look look;
    };
    // Everything is read before anything is written, and only changed looks are kept. If none
    // changed, the function ends before an undo group is opened.
    std::vector<Changed> changed;
    CallRecord own;
    for (const Reference &object : objects) {
        Look look = read(own, object);
        if (!own.status && change(object, look)) changed.push_back({object, look});
    }
    if (changed.empty()) return 0;
    const engine::Client client = runtime_.call.client;
    // Lives until the function returns, so all the writes below fall into it.
    const engine::UndoGroup together(client);
    // An error from reading must neither stop the writes nor be answered as theirs.
    own.status = 0;
    for (const Changed &each : changed)
        if (!own.status) write(own, client, each.object, each.look);
    engine::reportSelection(client);
    return own.status;
}

uint8_t ChosenTexts::setFont(const FontChange &change) {
    constexpr uint16_t normalPosition = 9;
    if (edited_) {
        // Scripts may have selected other words while the user chose a look.
        if (!isSame(editedText(runtime_), {edited_, start_, length_})) return engine::status::objectNotFound;
        CallRecord own;
        if (font().changesWith(change)) engine::setFocusFont(own, runtime_.call.client, change);
        return own.status;
    }
    // Nothing is chosen, so the change goes to the default font for drawing.
    if (objects_.empty()) return engine::changeFont(runtime_.drawing.text.font, change), uint8_t{0};
    const auto changes = [&](engine::Value object, FontDescription &font) {
        const FontDescription before = font;
        engine::changeFont(font, change);
        // A combo box has no room for raised or lowered letters.
        if (object.referenceClass() == objectClass::ComboBox) engine::StyleApply(font, normalPosition, 0);
        // Compared after the correction above: a change that only raises letters leaves a combo
        // box at normal position as it was, and it is not written.
        return !engine::sameFont(font, before);
    };
    return changeEach(objects_, engine::objectFont, engine::setObjectFont, changes);
}

// `change` runs once for each object, so it must give the right result when called repeatedly. Of
// two objects, one of which already has the wanted look, only the other is written.
uint8_t ChosenTexts::changeParagraphs(const std::function<void(ParagraphLook &)> &change) {
    if (!edited_ && objects_.empty()) return change(runtime_.drawing.text.paragraph), uint8_t{0};
    return changeEach(edited_ ? std::vector{edited_} : objects_, engine::objectParagraphs,
                      engine::setObjectParagraphs, [&](engine::Value, ParagraphLook &look) {
                          const ParagraphLook before = look;
                          change(look);
                          return look != before;
                      });
}

} // namespace app
