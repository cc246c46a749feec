// What scripts do with menus and ask of them.
//
// Menus and items are named by the message that they stand for, or by their text. A list of names leads from
// the bar to a menu; it begins with the innermost one. The level is that of the statement: authors have menus
// of their own, which nobody sees here.
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/menus/menu_states.h"
#include "app/shell/messages.h"
#include "app/shell/program.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "engine/status.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/points.h"
#include "engine/values/strings.h"
#include "platform/menus.h"
#include "platform/painting.h"
#include "platform/windows.h"

namespace app {

using engine::Value;
using platform::Menu;

namespace {

constexpr uint16_t noMenuItem = 8099, noMemory = 8100, tooManyMenus = 8103, noMenu = 8106,
                   notAMenuName = 8194, notAMenuLevel = 8239, notFound = 8328;
constexpr size_t longestText = 60;

// The viewer whose menus a statement means. Null, perhaps with the error recorded: there is nothing to do.
Viewer *viewerFor(Runtime &runtime, uint16_t level, Value named) {
    // Level 1 ends silently with null, and a level of 4 or more records an error. Levels 0, 2 and
    // 3 go on to look for the viewer.
    constexpr uint16_t author = 1, both = 3;
    Program &program = programOf(runtime);
    if (level > both) refuse(program, notAMenuLevel);
    if (level == author || level > both) return nullptr;
    // Without a name the current viewer is meant.
    Viewer *const viewer =
        named.isNull() ? &program.viewers.current() : program.viewers.of(program.viewerObject(named));
    if (!viewer) refuse(program, errorNumber::notOpen, named);
    return viewer;
}

// The menu bar that a statement is about.
struct Target {
    Runtime &runtime;
    Viewer *const viewer;

    // A viewer without a bar gets an empty one here, even for a mere question. That keeps bar()
    // valid whenever the target converts to true; without a viewer, bar() must not be called.
    Target(Runtime &runtime, uint16_t level, Value named = engine::nullValue)
        : runtime(runtime), viewer(viewerFor(runtime, level, named)) {
        if (viewer && !viewer->menu.bar) viewer->menu.bar = std::make_unique<MenuBar>();
    }
    explicit operator bool() const { return viewer; }
    MenuBar &bar() const { return *viewer->menu.bar; }

    // The menu to which a list of names leads. Null, with the error recorded: there is none.
    Menu menu(Value names) const {
        if (!viewer) return {};
        engine::CallRecord &call = runtime.call;
        Menu menu = bar().menu;
        // The list is walked from its end, since the outermost menu stands last. For the names
        // (Inner, Outer), Outer is looked up in the bar and then Inner in the popup of Outer. An
        // empty list gives the menu of the bar itself.
        for (uint32_t left = STACKGETSIZE(call, names); left > 0; --left) {
            const Value name = STACKELEMENT(call, names, left - 1);
            // A null name ends the walk early, and the menu reached so far is the answer.
            if (name.isNull()) break;
            const Value text = VALUEAS(call, engine::valueType::string, name);
            if (!text) return {};
            const MenuPlace place = popup(menu, textOf(call, text));
            // The error has been recorded by popup() already.
            if (!place) return {};
            menu = place.popup();
        }
        return menu;
    }
    // A name that leads to an item and not to a popup fails as well. The error tells apart a name
    // of which nothing is left after cleaning from one that just isn't there.
    MenuPlace popup(Menu in, std::string_view name) const {
        const MenuPlace place = bar().in(in, name);
        if (place.popup()) return place;
        CDBSETPLERR(runtime.call, cleanMenuName(name).empty() ? notAMenuName : noMenu, name);
        return {};
    }
    MenuPlace popup(Value menus, std::string_view name) const {
        const Menu in = menu(menus);
        return in ? popup(in, name) : MenuPlace();
    }
    // Unlike popup(), this also searches the popups below the menu, so the place found may be in a
    // deeper menu than the one named.
    MenuPlace item(Value menus, std::string_view name) const {
        const Menu in = menu(menus);
        const MenuPlace place = in ? bar().below(in, name) : MenuPlace();
        // An error is added only if the menu itself was found. Otherwise menu() has recorded its
        // own, or the level asked for nothing to be done.
        if (in && !place) CDBSETPLERR(runtime.call, noMenuItem, name);
        return place;
    }

    // Something in this menu is another than before.
    void changed(Menu menu) const {
        // restore() goes by this flag, so a change that doesn't set it couldn't be undone by a
        // script.
        bar().isChanged = true;
        // Only the top row stands on the screen all the time; the items of a popup are painted
        // when it opens.
        if (menu == bar().menu) updateMenuBar(*viewer);
    }
};

// Exactly 60 characters still pass, and 61 are refused with a message that names the limit and the
// text.
bool requireShort(Runtime &runtime, std::string_view text) {
    constexpr uint16_t tooLong = 8020;
    if (text.size() <= longestText) return true;
    const std::string message = platform::wsprintf(textOrNumber(tooLong), int{longestText}, text);
    CDBSETPLERR(runtime.call, errorNumber::inOtherWords, std::string_view(message));
    return false;
}

// The alias, if there is one, becomes the message name, or else the text does. The number stays 0
// here: the callers fill it in, as menus and messages are numbered by different tables.
MenuEntry entryFor(std::string_view text, std::string_view alias, std::string_view help) {
    return {cleanMenuName(alias.empty() ? text : alias), std::string(help)};
}

// ---- Menus and items ----

// `find` is Target::popup or Target::item.
using Find = MenuPlace (Target::*)(Value menus, std::string_view name) const;

// One body serves menus and items. If nothing is found, `find` has dealt with the error, so the
// routine just returns.
template<Find find>
void removeFrom(Runtime &runtime, std::string_view name, Value menus, uint16_t level) {
    const Target target(runtime, level);
    const MenuPlace place = (target.*find)(menus, name);
    if (!place) return;
    target.bar().remove(place);
    // place.menu is the menu that held the removed thing, not the removed popup, so its handle
    // still holds after the removal.
    target.changed(place.menu);
}

// Works by position, because a popup has no item number by which it could be addressed. `state`
// holds only the new flags; enabling and unchecking are both the value 0 on this platform.
template<Find find, auto change, unsigned state>
void setState(Runtime &runtime, std::string_view name, Value menus, uint16_t level) {
    const Target target(runtime, level);
    const MenuPlace place = (target.*find)(menus, name);
    if (!place) return;
    change(place.menu, place.position, platform::MF_BYPOSITION | state);
    target.changed(place.menu);
}

void addMenu(Runtime &runtime, std::string_view name, std::string_view alias, Value menus, uint16_t position,
             uint16_t level, std::string_view help) {
    constexpr uint16_t mostMenus = 60;
    const Target target(runtime, level);
    const Menu menu = target.menu(menus);
    // The menu is looked up first, so an error in the path comes before one about the length of
    // the name.
    if (!menu || !requireShort(runtime, name)) return;
    if (position > mostMenus) return CDBSETPLERR(runtime.call, tooManyMenus);
    MenuBar &bar = target.bar();
    const int count = GetMenuItemCount(menu);
    // The help menu stays the last one.
    const int usual = menu == bar.menu && bar.hasHelpMenu() ? count - 1 : count;
    // Scripts count from 1. In a bar of four menus with Help as the last, position 2 gives index
    // 1, while 0 or 7 gives index 3, just before Help. Without a help menu, 0 or 7 would give 4,
    // the end.
    const int place = position && position <= count ? position - 1 : usual;
    MenuEntry entry = entryFor(name, alias, help);
    // Stays 0 for a name that isn't among the known menus, which marks the menu as a script's own.
    entry.number = numberOfMenu(entry.message);
    if (!bar.insertPopup({menu, place}, std::string(name), std::move(entry)))
        return CDBSETPLERR(runtime.call, noMemory);
    target.changed(menu);
}

void restore(Runtime &runtime, uint16_t level) {
    const Target target(runtime, level);
    // An unchanged bar is left as it is, and so is everything when the level is the author's.
    if (target && target.bar().isChanged) restoreMenuBar(*target.viewer);
}

void addMenuItem(Runtime &runtime, std::string_view text, std::string_view alias, Value menus,
                 uint16_t position, uint16_t level, std::string_view help) {
    constexpr int mostItems = 255, rowsOfColumn = 20;
    const Target target(runtime, level);
    const Menu menu = target.menu(menus);
    if (!menu) return;
    const int count = GetMenuItemCount(menu);
    // Checked before inserting: a menu with 254 items takes one more, and one with 255 refuses.
    if (count >= mostItems) return CDBSETPLERR(runtime.call, tooManyMenus);
    if (!requireShort(runtime, text) || !requireShort(runtime, alias)) return;
    // Position 0, or one beyond the last item, means the end, which insertItem knows as -1.
    const bool isAppended = !position || position > count;
    // Long menus are broken into columns of 20. With 20 or 40 items present, the appended one
    // starts a new column; an item inserted before another one doesn't.
    const bool beginsColumn = isAppended && count && count % rowsOfColumn == 0;
    MenuEntry entry = entryFor(text, alias, help);
    // A known message gets its number, by which updateMenuItem later sets marks and texts. With 0
    // the item keeps what scripts gave it.
    entry.number = numberOfMessage(entry.message);
    if (!target.bar().insertItem({menu, isAppended ? -1 : position - 1}, std::string(text), std::move(entry),
                                 beginsColumn ? platform::MF_MENUBARBREAK : 0))
        return CDBSETPLERR(runtime.call, noMemory);
    target.changed(menu);
}

void removeMenuSeparator(Runtime &runtime, uint16_t which, Value menus, uint16_t level) {
    const Target target(runtime, level);
    const Menu menu = target.menu(menus);
    if (!menu) return;
    for (int i = 0; i < GetMenuItemCount(menu); ++i)
        if (const MenuPlace place{menu, i}; place.isSeparator() && --which == 0) {
            target.bar().remove(place);
            // Leaving at once matters, as the removal has moved all later items up by one.
            return target.changed(menu);
        }
    CDBSETPLERR(runtime.call, notFound);
}

// ---- Questions ----

// The flags of an item as it would be seen now. Nothing: there is none.
std::optional<unsigned> itemFlags(const Target &target, Value menus, std::string_view name) {
    const MenuPlace place = target.item(menus, name);
    if (!place) return std::nullopt;
    // Marks are otherwise set when a menu opens, so without this step the answer could be as old
    // as the last opening.
    updateMenuItem(programOf(target.runtime), *target.viewer, target.bar(), place);
    return GetMenuState(place.menu, place.position, platform::MF_BYPOSITION);
}
// Either flag is enough: disableMenu sets both, but deactivateMenuItem only MF_GRAYED.
bool isGrey(unsigned flags) {
    return flags & (platform::MF_GRAYED | platform::MF_DISABLED);
}

Value menuState(Runtime &runtime, uint16_t level, std::string_view name, Value menus, Value viewer) {
    constexpr uint32_t active = 43, inactive = 44, checked = 45, unchecked = 46; // words of the system
    const auto flags = itemFlags(Target(runtime, level, viewer), menus, name);
    if (!flags) return engine::nullValue;
    // The order is part of the answer: first whether the item can be chosen, then whether it is
    // checked.
    const Value words[] = {{engine::valueType::name, isGrey(*flags) ? inactive : active},
                           {engine::valueType::name, *flags & platform::MF_CHECKED ? checked : unchecked}};
    return ValuesToList(runtime.call, words);
}
Value menuItemEnabled(Runtime &runtime, uint16_t level, std::string_view name, Value menus, Value viewer) {
    const auto flags = itemFlags(Target(runtime, level, viewer), menus, name);
    return flags ? Value::boolean(!isGrey(*flags)) : engine::nullValue;
}
Value menuItemChecked(Runtime &runtime, uint16_t level, std::string_view name, Value menus, Value viewer) {
    const auto flags = itemFlags(Target(runtime, level, viewer), menus, name);
    return flags ? Value::boolean(*flags & platform::MF_CHECKED) : engine::nullValue;
}
Value menuEnabled(Runtime &runtime, uint16_t level, std::string_view name, Value menus, Value viewer) {
    const Target target(runtime, level, viewer);
    const MenuPlace place = target.popup(menus, name);
    if (!place) return engine::nullValue;
    // For a popup the platform puts the number of its items into the high byte. The two flags
    // tested by isGrey are in the low byte, so that number doesn't disturb them.
    const int flags = GetMenuState(place.menu, place.position, platform::MF_BYPOSITION);
    return Value::boolean(!isGrey(static_cast<unsigned>(flags)));
}
// Answers count from 1, as positions do in addMenu. For an item the position is that in the menu
// where it was found, which can be one below the menu named.
template<Find find>
Value positionOf(Runtime &runtime, uint16_t level, std::string_view name, Value menus, Value viewer) {
    const Target target(runtime, level, viewer);
    const MenuPlace place = (target.*find)(menus, name);
    return place ? Value::integer(place.position + 1) : engine::nullValue;
}

// ---- Texts: each setter answers the old one ----

Value setText(const Target &target, const MenuPlace &place, std::string_view text) {
    if (!place) return engine::nullValue;
    using namespace platform;
    // Read before ModifyMenu replaces it, as this is the answer.
    const std::string old = place.text();
    const Menu popup = place.popup();
    // The flags of a popup can't be taken from GetMenuState, whose high byte would hold the count
    // of its items: 8 items would read as 0x0800, which is MF_SEPARATOR.
    const unsigned flags =
        popup ? MF_POPUP : static_cast<unsigned>(GetMenuState(place.menu, place.position, MF_BYPOSITION));
    // ModifyMenu replaces the handle or number along with the text, so the old one is passed
    // again. With another number the bar would no longer find the entry of this item.
    ModifyMenu(place.menu, place.position, flags | MF_BYPOSITION,
               popup ? popup.number() : static_cast<unsigned>(place.id()), text);
    target.changed(place.menu);
    return VALUENEWSTRING(target.runtime.call, old);
}
Value setHelp(const Target &target, const MenuPlace &place, std::string_view text) {
    // There is no entry for a line between items, and the answer is then null.
    MenuEntry *const entry = place ? target.bar().entry(place) : nullptr;
    if (!entry) return engine::nullValue;
    // Set directly and not by changed(), since a help text alters nothing in the visible row.
    target.bar().isChanged = true;
    return TextToValue(target.runtime.call, std::exchange(entry->help, std::string(text)));
}

// Takes the finder and the setter as template arguments, so that four routines share it. A place
// that wasn't found is passed on, and both setters answer null for it.
template<Find find, auto set>
Value setWords(Runtime &runtime, std::string_view name, Value menus, uint16_t level, std::string_view text,
               Value viewer) {
    const Target target(runtime, level, viewer);
    return set(target, (target.*find)(menus, name), text);
}

// ---- Menus anywhere ----

// The stored bar lives as long as the menu is open. Without a name its first menu is shown.
Menu menuToShow(Runtime &runtime, MenuBar &bar, std::string_view name) {
    if (name.empty()) {
        // Null also when the first thing in the bar is a plain item or the bar is empty.
        const Menu first = MenuPlace{bar.menu, 0}.popup();
        if (!first) CDBSETPLERR(runtime.call, notFound);
        return first;
    }
    const MenuPlace place = bar.in(bar.menu, name);
    if (!place.popup()) CDBSETPLERR(runtime.call, noMenu, name);
    return place.popup();
}

// Answers the text and the message of the chosen item, which nobody else is told; null: none.
Value popupMenu(Runtime &runtime, engine::Point point, Value resource, std::string_view name) {
    engine::CallRecord &call = runtime.call;
    const engine::ResourceReference source = resourceBehind(call, resource);
    if (source.type != engine::resourceType::menuBar || !source)
        return CDBSETPLERR(call, engine::errorNumber::notAResource, resource), engine::nullValue;
    const auto stored = readMenuBar(RESMGREXTRACT(call, source));
    if (!stored) return CDBSETPLERR(call, engine::status::damaged), engine::nullValue;
    // Lives only in this call. The item's text and message must therefore be made into values
    // before returning.
    MenuBar bar(*stored);
    const Menu menu = menuToShow(runtime, bar, name);
    if (!menu) return engine::nullValue;

    Program &program = programOf(runtime);
    const Viewer &viewer = program.viewers.current();
    const platform::Point place = viewer.toClient({point.x, point.y});
    // The point must lie within the client area of the current viewer; otherwise nothing is shown.
    if (!PtInRect(GetClientRect(viewer.client), place))
        return CDBSETPLERR(call, engine::errorNumber::outOfRange, VALUENEWPOINT(call, point)),
               engine::nullValue;
    const platform::Point corner = ClientToScreen(viewer.client, place);
    // A window of its own takes the command, so that no viewer does.
    const platform::Window owner = platform::CreateWindow("STATIC", "", platform::WS_CHILD, 0, 0, 0, 0,
                                                          viewer.client, 0, program.start.instance);
    const ScriptPause pause(program);
    TrackPopupMenu(menu, platform::TPM_LEFTBUTTON, corner.x, corner.y, owner);
    platform::Message chosen;
    // TrackPopupMenu posts the choice to its owner, so it is waiting in the queue by now. It has
    // to be fetched before the owner is destroyed, and an empty queue means that nothing was
    // chosen.
    const bool isChosen =
        PeekMessage(chosen, owner, platform::WM_COMMAND, platform::WM_COMMAND, platform::PM_REMOVE);
    DestroyWindow(owner);
    // The low word of wParam holds the number of the item.
    const MenuPlace item = isChosen ? bar.withId(chosen.wParam.lo()) : MenuPlace();
    if (!item) return engine::nullValue;
    const Value words[] = {VALUENEWSTRING(call, item.cleanText()),
                           TextToValue(call, bar.entry(item)->message)};
    return ValuesToList(call, words);
}

constexpr Binding routines[] = {
    {"addMenu", bind<addMenu>},
    {"removeMenu", bind<removeFrom<&Target::popup>>},
    {"enableMenu", bind<setState<&Target::popup, platform::EnableMenuItem, platform::MF_ENABLED>>},
    {"disableMenu",
     bind<setState<&Target::popup, platform::EnableMenuItem, platform::MF_GRAYED | platform::MF_DISABLED>>},
    {"restoreMenuBar", bind<restore>},
    {"addMenuItem", bind<addMenuItem>},
    {"removeMenuItem", bind<removeFrom<&Target::item>>},
    {"removeMenuSeparator", bind<removeMenuSeparator>},
    {"activateMenuItem", bind<setState<&Target::item, platform::EnableMenuItem, platform::MF_ENABLED>>},
    {"deactivateMenuItem", bind<setState<&Target::item, platform::EnableMenuItem, platform::MF_GRAYED>>},
    {"checkMenuItem", bind<setState<&Target::item, platform::CheckMenuItem, platform::MF_CHECKED>>},
    {"uncheckMenuItem", bind<setState<&Target::item, platform::CheckMenuItem, 0u>>},
    {"menuState", bind<menuState>},
    {"menuItemEnabled", bind<menuItemEnabled>},
    {"menuItemChecked", bind<menuItemChecked>},
    {"menuItemPosition", bind<positionOf<&Target::item>>},
    {"menuEnabled", bind<menuEnabled>},
    {"menuPosition", bind<positionOf<&Target::popup>>},
    {"popupmenu", bind<popupMenu>},
    {"setMenuName", bind<setWords<&Target::popup, setText>>},
    {"setMenuHelpText", bind<setWords<&Target::popup, setHelp>>},
    {"setMenuItemName", bind<setWords<&Target::item, setText>>},
    {"setMenuItemHelpText", bind<setWords<&Target::item, setHelp>>},
};

} // namespace

// `extern` gives this constant a name that other files can link to; a const object in a namespace
// would otherwise be private to its file.
extern constinit const Feature menuFeature{routines};

} // namespace app
