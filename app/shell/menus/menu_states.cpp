/*
 * Works out how menu items should look now, from the focus, the selection, the clipboard and what
 * can be undone, and sets that on the platform's menu. The rules yield an ItemState, or nothing if
 * an item is to be left alone, and apply() writes it. Opening a menu does this for each of its
 * items, and isCommandEnabled does it for a single one before reading its flags back. The menu
 * thus holds the result, and no copy of it is kept here.
 */
#include "app/shell/menus/menu_states.h"

#include "app/runtime/objects/chosen_texts.h"
#include "app/shell/books/extensions.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/exchange/ole.h"
#include "app/shell/input/focus.h"
#include "app/shell/messages.h"
#include "data/commands.h"
#include "data/default-handlers.h"
#include "data/lookup.h"
#include "engine/engine_start.h"
#include "engine/resources/resource_values.h"
#include "engine/text/caret.h"
#include "engine/text/fonts.h"
#include "engine/text/text_clipboard.h"
#include "engine/values/strings.h"
#include "platform/clipboard.h"
#include "platform/ini.h"
#include "platform/menus.h"

namespace app {

using engine::SelectionState;
using engine::Value;
namespace fontStyle = engine::fontStyle;
namespace property = engine::property;

namespace {

// The default is an item that can be chosen, has no check mark and keeps its text.
struct ItemState {
    bool isGrey = false, isChecked = false;
    std::string text; // empty: it keeps its own
};
using MaybeState = std::optional<ItemState>; // nothing: it is left alone

// ---- Rules ----

bool hasTextFocus(const Viewer &viewer) {
    return viewer.focus && isTextClass(Value(viewer.focus).referenceClass());
}

// Readers paste words and pictures into texts, and whole pages.
bool canPaste(const Viewer &viewer) {
    const engine::ClipboardFormats &own = engine::clipboardFormats();
    const auto isThere = platform::IsClipboardFormatAvailable;
    // With the focus in a text only text formats count: a page on the clipboard doesn't enable
    // Paste there.
    if (hasTextFocus(viewer))
        return mayType(viewer.focus) && std::ranges::any_of(engine::textFormats(), isThere);
    return isThere(own.pageAndBackground) || isThere(own.page);
}

// Cut, Copy and Clear.
bool canEditSelection(const Viewer &viewer) {
    // A text with the focus decides alone. If no letters are selected in it, the answer is false
    // even when objects of the page are selected.
    if (hasTextFocus(viewer)) return mayType(viewer.focus) && selectedText(viewer).length > 0;
    return viewer.selection.kind != 0;
}

// Serves Undo and Redo alike: there is one stored step, and undoIsRedo says which of the two words
// fits it.
ItemState undoState(const Viewer &viewer) {
    constexpr uint16_t undo = 5060, redo = 5061, cannotUndo = 5062;
    if (!viewer.selection.undoKind) return {.isGrey = true, .text = textOrNumber(cannotUndo)};
    return {.text = textOrNumber(viewer.selection.undoIsRedo ? redo : undo)};
}

// Checked when all letters that would change have that look.
ItemState styleState(Program &program, const Viewer &viewer, uint16_t command) {
    const engine::CommonFont common = ChosenTexts(program.runtime).font();
    // The position is one value within several bits, so it is compared as a whole, while the looks
    // are tested bit by bit.
    const uint8_t style = common.font.style, position = style & fontStyle::position;
    // Plain needs the bits clear in the common style and also in the mixed ones. If some letters
    // are bold and others not, the mixed bit keeps the plain look unchecked.
    const auto isPlain = [&](uint8_t bits) { return !((style | common.mixedStyles) & bits); };
    const auto isChecked = [&] {
        switch (command) {
        case message::Bold: return (style & fontStyle::bold) != 0;
        case message::Italic: return (style & fontStyle::italic) != 0;
        case message::StrikeOut: return (style & fontStyle::strikeout) != 0;
        case message::Underline: return (style & fontStyle::underline) != 0;
        case message::SubScript: return position == fontStyle::subscript;
        case message::SuperScript: return position == fontStyle::superscript;
        case message::NormalScript: return isPlain(fontStyle::position);
        // Of the commands that stateFor passes here, only `regular` is left for this case.
        default: return isPlain(fontStyle::look);
        }
    };
    // Without a text in focus the style commands stay enabled; only a text that may not be typed
    // in greys them.
    return {.isGrey = hasTextFocus(viewer) && !mayType(viewer.focus), .isChecked = isChecked()};
}

bool isComboBox(const Viewer &viewer) {
    return viewer.focus && Value(viewer.focus).referenceClass() == engine::objectClass::ComboBox;
}

// A picture between words.
bool isGraphicSelected(const Viewer &viewer) {
    const TextSelection selection = selectedText(viewer);
    // A picture takes the place of a single letter, so a longer selection isn't one even if it
    // contains a picture.
    if (selection.length != 1) return false;
    engine::CallRecord &call = program().runtime.call;
    const engine::TemporaryValues values(call);
    const Value graphic(static_cast<uint32_t>(CDBGETVALUE(
        call, selection.object, property::graphic, platform::pack(selection.start, selection.length))));
    return !call.status && resourceBehind(call, graphic);
}

ItemState graphicState(const Viewer &viewer, uint16_t command) {
    constexpr uint16_t insert = 5048, change = 5049;
    const bool isSelected = isGraphicSelected(viewer);
    const bool hasRoom = hasTextFocus(viewer) && mayType(viewer.focus) && !isComboBox(viewer);
    // Graphic needs a picture that is already selected, whereas InsertGraphic only needs room for
    // one.
    if (!hasRoom || (command == message::Graphic && !isSelected)) return {.isGrey = true};
    return {.text = textOrNumber(isSelected ? change : insert)};
}

MaybeState stateFor(Program &program, const Viewer &viewer, uint16_t command) {
    const auto enabled = [](bool isEnabled) { return ItemState{.isGrey = !isEnabled}; };
    // False also when no text has the focus. That is why SelectAll asks for the focus separately,
    // while Character stays enabled.
    const bool isLocked = hasTextFocus(viewer) && !mayType(viewer.focus);
    switch (command) {
    case message::Cut:
    case message::Copy:
    case message::Clear: return enabled(canEditSelection(viewer));
    case message::Paste:
    case message::PasteSpecial: return enabled(canPaste(viewer));
    case message::Undo:
    case message::Redo: return undoState(viewer);
    case message::SelectAll: return enabled(hasTextFocus(viewer) && !isLocked);
    case message::ShowHotWords: return ItemState{.isChecked = program.runtime.switches.showsHotwords};
    case message::Bold:
    case message::Italic:
    case message::StrikeOut:
    case message::Underline:
    case message::regular:
    case message::NormalScript:
    case message::SubScript:
    case message::SuperScript: return styleState(program, viewer, command);
    case message::Character: return enabled(!isLocked);
    case message::Paragraph: return enabled(!isLocked && !isComboBox(viewer));
    case message::InsertGraphic:
    case message::Graphic: return graphicState(viewer, command);
    // Reads the entry MAPI in the section MAIL of win.ini; if it is missing or 0, the item is
    // grey.
    case message::SendMail: return enabled(platform::GetProfileInt("MAIL", "MAPI", 0));
    case message::PrintPages:
    case message::PrintReport:
    // Not the same as nothing: apply() will enable these items and remove a check mark, whatever
    // they had before.
    case message::SelectPage: return ItemState();
    case message::OleLinks: return enabled(hasOleLinks(viewer));
    case message::RemoveExtension: return enabled(!extensionsOf(viewer.book).empty());
    case message::Duplicate: return enabled(false); // not for readers
    default: return std::nullopt;
    }
}

bool touchesHotword(const Viewer &viewer) {
    if (!hasTextFocus(viewer)) return false;
    // With a record of its own, this question doesn't touch the status of the statement that is
    // running.
    engine::CallRecord own;
    engine::SelectionInfo selected;
    CDBGETFOCUSPROP(own, viewer.instance, property::selectionInfo, &selected);
    return selected.touchesHotword;
}

void apply(const MenuPlace &place, const ItemState &state) {
    using namespace platform;
    const auto &[menu, position] = place;
    // The text goes first, because ModifyMenu also replaces the flags: a check mark or grey look
    // set before it would be lost. An unchanged text is skipped.
    if (!state.text.empty() && state.text != place.text())
        ModifyMenu(menu, position, MF_BYPOSITION, static_cast<unsigned>(place.id()), state.text);
    CheckMenuItem(menu, position, MF_BYPOSITION | (state.isChecked ? MF_CHECKED : 0));
    EnableMenuItem(menu, position, MF_BYPOSITION | (state.isGrey ? MF_GRAYED : 0));
}

// Each command listed here must have a state in stateFor, since isCommandEnabled uses its answer
// without asking whether there is one.
constexpr uint16_t editingCommands[] = {message::Cut,   message::Copy, message::Clear,
                                        message::Paste, message::Undo, message::Redo};

// Two popups are known by their texts.
void updatePopup(const MenuPlace &place) {
    using namespace platform;
    constexpr uint16_t align = 1, palette = 2;
    const std::string text = place.text();
    // A text missing from the block is an empty optional, which equals no string, so such a popup
    // is left alone.
    if (text == data::findText(data::TextBlock::run, align))
        EnableMenuItem(place.menu, place.position, MF_BYPOSITION | MF_GRAYED);
    else if (text == data::findText(data::TextBlock::run, palette))
        EnableMenuItem(place.menu, place.position, MF_BYPOSITION);
}

// It can be a popup with all that can be done.
bool isOleItem(const MenuEntry *entry) {
    return entry && entry->message == nameOfMessage(message::OleAction);
}

} // namespace

// One item can stand for two opposite commands, and this picks the one that fits now. Undo becomes
// Redo when the stored step is a redo, and Group becomes Ungroup when exactly one object is
// selected.
uint16_t commandForState(const Viewer &viewer, uint16_t command) {
    constexpr int systemCommands = 0xF400;
    switch (command) {
    case message::Undo: return viewer.selection.undoIsRedo ? message::Redo : command;
    case message::Background: return viewer.showsBackground ? message::Foreground : command;
    case message::Group: return viewer.selection.count == 1 ? message::Ungroup : command;
    case message::InsertGraphic: return isGraphicSelected(viewer) ? message::Graphic : command;
    case message::CreateHotword: return touchesHotword(viewer) ? message::RemoveHotword : command;
    // A whole range of system numbers shares one: 0xF412 masked with 0xFF00 is 0xF400, and that is
    // the answer.
    default: return (command & 0xFF00) == systemCommands ? systemCommands : command;
    }
}

void updateMenuItem(Program &program, Viewer &viewer, MenuBar &bar, const MenuPlace &place) {
    const MenuEntry *const entry = bar.item(place.id());
    // Lines and popups have no item entry, and a script's own items have number 0; their marks
    // stay as they were set. OleAction is handled by updateOleItem when its menu opens.
    if (!entry || !entry->number || entry->number == message::OleAction) return;
    if (const MaybeState state = stateFor(program, viewer, entry->number)) apply(place, *state);
}

bool isCommandEnabled(Program &program, Viewer &viewer, MenuBar &bar, int command) {
    if (command == message::Exit) return true;
    MenuPlace place;
    // Numbers from 513 on are looked up directly and smaller ones by the name of their message. A
    // number that the bar doesn't have ends as false.
    if (command >= MenuBar::firstId) {
        place = bar.withId(command);
    } else {
        // The clipboard and undoing work also where the bar doesn't name them.
        const auto number = static_cast<uint16_t>(command);
        const bool isEditing = std::ranges::find(editingCommands, number) != std::end(editingCommands);
        if (isEditing && !stateFor(program, viewer, number)->isGrey) return true;
        // The name of the command in force is sought, so Undo is looked for as Redo while the item
        // stands for that.
        place = bar.below(bar.menu, nameOfMessage(commandForState(viewer, number)));
    }
    if (!place) return false;
    // Must come before the flags are read, or they would be those of the last update.
    updateMenuItem(program, viewer, bar, place);
    return !(GetMenuState(place.menu, place.position, platform::MF_BYPOSITION) &
             (platform::MF_GRAYED | platform::MF_DISABLED));
}

void openMenu(Program &program, Viewer &viewer, platform::Menu popup) {
    MenuBar *const bar = viewer.menu.bar.get();
    const MenuPlace opened = bar ? bar->ofPopup(popup) : MenuPlace();
    if (!opened) return; // the system menu
    const int count = GetMenuItemCount(popup);
    for (int i = 0; i < count; ++i) {
        const MenuPlace place{popup, i};
        // Tested before popup(), because the item for OLE may itself be a popup. Inside that popup
        // the second test is false, and its entries are treated like those of other menus.
        if (isOleItem(bar->entry(place)) && !isOleItem(bar->popup(popup)))
            updateOleItem(viewer, *bar, place);
        else if (place.popup())
            updatePopup(place);
        else
            updateMenuItem(program, viewer, *bar, place);
    }
    engine::CallRecord &call = program.runtime.call;
    const MenuEntry *const entry = bar->popup(popup);
    const Value arguments[] = {VALUENEWSTRING(call, opened.cleanText()),
                               TextToValue(call, entry ? entry->message : "")};
    // Told last, after the items are up to date, so that changes made by a script's handler aren't
    // overwritten by the loop above.
    tell(program, viewer, message::EnterMenu, viewer.object, arguments);
}

} // namespace app
