// What callers ask and set of a window: state bits, numbered values, text, properties.

#include "platform/atoms.h"
#include "platform/callback.h"
#include "platform/monitors.h"
#include "platform/windows/activation.h"
#include "platform/windows/painter.h"
#include "platform/windows/positions.h"
#include "platform/windows/tree.h"

#include <algorithm>

namespace platform {

bool IsWindow(Window window) {
    return findWindow(window);
}

bool IsChild(Window parent, Window window) {
    const WindowRecord *outer = findWindow(parent), *inner = findWindow(window);
    // The records are compared first, so a window does not count as its own child.
    return outer && inner && outer != inner && isInside(*inner, *outer);
}

bool IsWindowVisible(Window window) {
    const WindowRecord *record = findWindow(window);
    return record && isShown(*record);
}

bool IsWindowEnabled(Window window) {
    const WindowRecord *record = findWindow(window);
    return record && !(record->style & WS_DISABLED);
}

bool IsIconic(Window window) {
    const WindowRecord *record = findWindow(window);
    return record && record->isIconic();
}

bool IsZoomed(Window window) {
    const WindowRecord *record = findWindow(window);
    return record && record->style & WS_MAXIMIZE;
}

// Answers whether the window was disabled before, not whether the call had an effect.
bool EnableWindow(Window window, bool enable) {
    WindowRecord *record = findWindow(window);
    if (!record) return false;
    const bool wasDisabled = record->style & WS_DISABLED;
    // Unequal means that nothing changes: an enabled window has false here and is asked for true.
    // It then gets no WM_ENABLE either.
    if (wasDisabled != enable) return wasDisabled;
    // The state is known to differ from the wanted one, so flipping the bit sets it right.
    record->style ^= WS_DISABLED;
    if (!enable) {
        cancelCapture(window);
        // Focus on a child counts too, as a disabled window takes its children out of use with it.
        if (GetFocus() == window || IsChild(window, GetFocus())) SetFocus({});
    } else {
        backToTop(*record);
    }
    // Sent by handle after the last use of the record, since the focus changes may have run code
    // that ended the window.
    SendMessage(window, WM_ENABLE, enable);
    return wasDisabled;
}

// ---- Numbered values ----

namespace {

// `style` refers to the plain or the extended style within the same record. An equal value returns
// early, which spares working out areas and contexts again.
void setStyle(WindowRecord &window, uint32_t &style, uint32_t value) {
    if (style == value) return;
    style = value;
    // What hides or cuts out others may have changed.
    forgetAreas(window, window.rect);
    refreshContexts();
}

// Reads and writes with one switch: a null `value` just reads. Either way the answer is the value
// from before, apart from what SetParent and the extra bytes answer for themselves.
MessageValue ownValue(WindowRecord &window, int offset, const MessageValue *value) {
    switch (offset) {
    case GWL_WNDPROC: {
        const MessageValue old(window.procedure);
        // A zero procedure is ignored, so the window keeps one that can be called.
        if (value && *value) window.procedure = value->procedure();
        return old;
    }
    case GWW_HINSTANCE: {
        const Module old = window.module;
        if (value) window.module = Module(value->lo());
        return old;
    }
    case GWW_HWNDPARENT: {
        // For a child this value is its parent, and SetParent does all that a move in the tree
        // needs. For other windows it is the owner, which has no part in the tree's order.
        if (window.isChild())
            return value ? SetParent(window.window, Window(value->lo())) : GetParent(window.window);
        const Window old = window.owner;
        if (value) {
            WindowRecord *given = findWindow(Window(value->lo()));
            // Owners are top windows, so a child that is given stands for the top window it lies
            // in. A null or stale handle takes the owner away.
            const WindowRecord *owner = given ? &topLevelOf(*given) : nullptr;
            // Refuses circles, which would send walks along the owners round for ever. If A owns
            // B, making B the owner of A changes nothing, and the old owner is answered as usual.
            if (owner != &window && !(owner && isOwnedBy(*owner, window)))
                window.owner = owner ? owner->window : Window();
        }
        return old;
    }
    case GWW_ID: {
        const MessageValue old = window.menuOrId;
        if (value) window.menuOrId = *value;
        return old;
    }
    case GWL_STYLE: {
        const uint32_t old = window.style;
        if (value) setStyle(window, window.style, static_cast<uint32_t>(*value));
        return old;
    }
    case GWL_EXSTYLE: {
        const uint32_t old = window.extendedStyle;
        if (value) setStyle(window, window.extendedStyle, static_cast<uint32_t>(*value));
        return old;
    }
    // Any other offset goes to the window's extra bytes, negative ones without a case above
    // included.
    default: return value ? window.extra.setLong(offset, *value) : window.extra.getLong(offset);
    }
}

} // namespace

MessageValue GetWindowLong(Window window, int offset) {
    WindowRecord *record = findWindow(window);
    return record ? ownValue(*record, offset, nullptr) : MessageValue();
}

MessageValue SetWindowLong(Window window, int offset, MessageValue value) {
    WindowRecord *record = findWindow(window);
    return record ? ownValue(*record, offset, &value) : MessageValue();
}

uint16_t GetWindowWord(Window window, int offset) {
    // Offsets from 0 on are words in the extra bytes. Negative ones take the low half of the
    // numbered value. An unknown window also goes that way and ends as 0.
    const WindowRecord *record = offset >= 0 ? findWindow(window) : nullptr;
    return record ? record->extra.getWord(offset) : GetWindowLong(window, offset).lo();
}

uint16_t SetWindowWord(Window window, int offset, uint16_t value) {
    // For a negative offset the word is widened and passed on as a full value, so the rules of
    // ownValue hold here too.
    WindowRecord *record = offset >= 0 ? findWindow(window) : nullptr;
    return record ? record->extra.setWord(offset, value) : SetWindowLong(window, offset, value).lo();
}

// ---- Icon and text ----

void setIcon(Window window, Icon icon) {
    WindowRecord *const record = findWindow(window);
    if (!record) return;
    record->ownIcon = icon;
    // The icon shows just while the window is minimised; otherwise there is nothing to draw again.
    if (record->isIconic()) InvalidateRect(window, std::nullopt, true);
}

bool SetWindowText(Window window, std::string_view text) {
    // The copy gives the text the closing zero that a string_view need not have. Any existing
    // window makes this true, whatever its procedure answers.
    return IsWindow(window) && (SendMessage(window, WM_SETTEXT, 0, std::string(text).c_str()), true);
}

std::string GetWindowText(Window window) {
    // One more than the length, for the closing zero that WM_GETTEXT writes. A negative length
    // counts as 0, so the buffer has at least one character.
    std::string text(static_cast<size_t>(std::max(GetWindowTextLength(window), 0)) + 1, '\0');
    const LResult length = SendMessage(window, WM_GETTEXT, text.size(), text.data());
    // The procedure's answer is not taken on trust. With a length of 5 the buffer holds 6; an
    // answer of 9 is cut to 5, and a negative one gives an empty text.
    text.resize(std::clamp<size_t>(static_cast<size_t>(std::max<LResult>(length, 0)), 0, text.size() - 1));
    return text;
}

int GetWindowTextLength(Window window) {
    return static_cast<int>(SendMessage(window, WM_GETTEXTLENGTH));
}

// ---- Properties ----

namespace {

uint16_t atomOf(const NameOrAtom &name) {
    // Looks names up without adding them, so asking for an unknown property leaves no atom behind.
    // Such a name gives 0.
    return name.name().empty() ? name.atom() : GlobalFindAtom(name.name());
}

auto findProperty(WindowRecord &window, uint16_t atom) {
    return std::find_if(window.properties.begin(), window.properties.end(),
                        [&](const auto &property) { return property.first == atom; });
}

} // namespace

bool SetProp(Window window, const NameOrAtom &name, MessageValue value) {
    WindowRecord *record = findWindow(window);
    if (!record) return false;
    uint16_t atom = atomOf(name);
    // An atom of 0 is no match. A known property just gets its new value and no second hold on the
    // atom, because RemoveProp gives back one.
    if (const auto known = findProperty(*record, atom); atom && known != record->properties.end()) {
        known->second = value;
        return true;
    }
    // The property holds the name's atom for as long as it lives. Small numbers are names by themselves.
    if (!name.name().empty())
        atom = GlobalAddAtom(name.name());
    else if (atom >= 0xC000)
        atom = GlobalAddAtom(GlobalGetAtomName(atom));
    // Without an atom there is nothing to find the property by, so none is stored.
    if (!atom) return false;
    record->properties.emplace_back(atom, value);
    return true;
}

MessageValue GetProp(Window window, const NameOrAtom &name) {
    WindowRecord *record = findWindow(window);
    // Without properties the atom need not be looked up.
    if (!record || record->properties.empty()) return 0;
    const auto property = findProperty(*record, atomOf(name));
    return property == record->properties.end() ? MessageValue() : property->second;
}

MessageValue RemoveProp(Window window, const NameOrAtom &name) {
    WindowRecord *record = findWindow(window);
    if (!record) return 0;
    const auto property = findProperty(*record, atomOf(name));
    if (property == record->properties.end()) return 0;
    const MessageValue value = property->second;
    // Gives back the hold that SetProp took. It comes before the erase, after which the iterator
    // is no longer valid.
    GlobalDeleteAtom(property->first);
    record->properties.erase(property);
    return value;
}

// ---- Relations ----

Window GetParent(Window window) {
    const WindowRecord *record = findWindow(window);
    if (!record) return {};
    // For a top window the answer is its owner, which may be null.
    return isTopLevel(*record) ? record->owner : record->parent->window;
}

Window GetWindow(Window window, unsigned relation) {
    // The null handle stands for the screen, so GW_CHILD then gives the frontmost top window.
    const WindowRecord *record = window ? findWindow(window) : &tree().screen;
    if (!record) return {};
    const auto handle = [](const std::vector<WindowRecord *> &list, size_t position) {
        return position < list.size() ? list[position]->window : Window();
    };
    if (relation == GW_CHILD) return handle(record->children, 0);
    if (relation == GW_OWNER) return record->owner;
    // The screen has no parent and therefore no siblings.
    if (!record->parent) return {};
    const auto &siblings = record->parent->children;
    switch (relation) {
    case GW_HWNDFIRST: return handle(siblings, 0);
    // The window is in this list itself, so the size is at least 1.
    case GW_HWNDLAST: return handle(siblings, siblings.size() - 1);
    case GW_HWNDNEXT: return handle(siblings, orderOf(*record) + 1);
    case GW_HWNDPREV: return handle(siblings, orderOf(*record) - 1); // before the front: beyond the end
    default: return {};
    }
}

Window GetLastActivePopup(Window window) {
    const WindowRecord *record = findWindow(window);
    if (!record) return {};
    const WindowRecord *popup = findWindow(record->lastActivePopup);
    // The remembered popup may be gone, may have another owner by now or may be hidden. The window
    // itself is the answer then.
    return popup && isOwnedBy(*popup, *record) && isShown(*popup) ? popup->window : window;
}

Task GetWindowTask(Window window) {
    const WindowRecord *record = findWindow(window);
    return record ? record->task : Task();
}

bool EnumTaskWindows(Task task, const Callback<bool(Window, MessageValue)> &visit, MessageValue value) {
    bool more = true;
    for (const Window top : childrenOf(tree().screen)) {
        // The visitor may end windows that are still to come, so each handle is looked up when its
        // turn comes.
        const WindowRecord *record = findWindow(top);
        if (!record || record->task != task || record->isChild())
            continue; // lists and titles of icons lie there, too
        // The visitor's false stops the walk and is passed on. With no window to visit the answer
        // is true.
        if (!(more = visit(top, value))) break;
    }
    return more;
}

// ---- Coordinates ----

Rect GetWindowRect(Window window) {
    if (!window) return roomAround(window);
    const WindowRecord *record = findWindow(window);
    return record ? record->rect : Rect();
}

Rect GetClientRect(Window window) {
    if (!window) return roomAround(window);
    const WindowRecord *record = findWindow(window);
    // An icon has no client area to speak of, whatever its record holds.
    if (!record || record->isIconic()) return {};
    return {0, 0, record->client.width(), record->client.height()};
}

Point ClientToScreen(Window window, Point point) {
    return MapWindowPoints(window, {}, point);
}

Point ScreenToClient(Window window, Point point) {
    return MapWindowPoints({}, window, point);
}

// Goes by way of screen coordinates, and a null or unknown handle counts as the screen. With
// client corners at 100,80 and 40,30, point 5,5 becomes 105,85 and then 65,55.
Point MapWindowPoints(Window from, Window to, Point point) {
    const WindowRecord *source = findWindow(from), *target = findWindow(to);
    if (source) point = point + source->client.topLeft();
    if (target) point = point - target->client.topLeft();
    return point;
}

Rect MapWindowPoints(Window from, Window to, const Rect &rect) {
    // Moving the corner is enough, since windows differ in place but not in scale. Width and
    // height are carried over.
    const Point corner = MapWindowPoints(from, to, rect.topLeft());
    return {corner.x, corner.y, corner.x + rect.width(), corner.y + rect.height()};
}

} // namespace platform
