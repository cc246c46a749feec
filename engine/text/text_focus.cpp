/*
 * Creates, updates and drops the instance's `textEdit`, which says which field is being edited and
 * in what mode. On gaining the focus it is filled in before the Text is opened, because placing
 * the caret or the list's focus line works on it. A change of mode redraws only what looks
 * different, and losing the focus is first handled as a change to `unseen`.
 */
#include "engine/text/text_focus.h"

#include "engine/clients/clients.h"
#include "engine/text/damage.h"
#include "engine/text/lists.h"
#include "engine/text/scrolling.h"

namespace engine {
namespace {

// Keys start at the line of a list that is selected.
void enterList(Text &text) {
    // With multiple selection no single line stands out, so -1 leads to the first visible line.
    const int selected = text.is(textFlag::multipleSelect) ? -1 : FirstSelectedLine(text);
    ListFocusLine(text, selected >= 0 ? selected : FirstVisibleLine(text));
    TextDamageLines(text, text.edit()->line, text.edit()->line); // has a frame now
}

} // namespace

void TextFocusGained(CallRecord &call, data::Field &field, uint16_t mode) {
    Instance *const instance = context().instance;
    // A disabled field takes the focus only while the instance is in author mode.
    if (!instance || ((field.textFlags & textFlag::disabled) && !instance->isAuthor)) return;
    instance->textEdit = std::make_shared<TextEdit>();
    instance->textEdit->field = nameOf(field);
    instance->textEdit->mode = mode;
    Text text(call, field);
    if (text.selectsLines())
        enterList(text);
    else
        CaretPlace(text, LineAt(text, FirstVisibleLine(text)).start);
}

void TextFocusChanged(CallRecord &call, data::Field &field, uint16_t mode) {
    Text text(call, field);
    TextEdit *const edit = text.edit();
    if (!edit) return;
    TextShowTyped(text);
    // The old mode is needed below: ordinary text is redrawn only when the change crosses
    // `unseen`, a list's line on each call.
    const uint16_t before = std::exchange(edit->mode, mode);
    if (text.selectsLines())
        TextDamageLines(text, edit->line, edit->line);
    else if ((before == TextEdit::unseen) != (mode == TextEdit::unseen))
        TextDamageChars(text, edit->selection());
}

void TextFocusLost(CallRecord &call, data::Field &field) {
    Instance *const instance = context().instance;
    if (!instance || !editOf(*instance, field)) return;
    // This needs `textEdit`, which therefore goes last.
    TextFocusChanged(call, field, TextEdit::unseen);
    if (Text text(call, field); text.scrollsSideways()) ScrollToShow(text, {0, 0});
    instance->textEdit = nullptr;
}

void FieldPrepareText(CallRecord &call, data::Field &field) {
    Text text(call, field);
    if (!text.is(textFlag::list)) return;
    if (text.edit() && text.selectsLines()) enterList(text);
    TextDamageAll(text);
}

} // namespace engine
