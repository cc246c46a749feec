/*
 * Shows the resources of a book, one type at a time, in a list that it draws itself, and writes
 * the user's choice into the caller's ResourceChoice. Both forms of chooseResource go through run,
 * which keeps a Chooser on its stack while the window procedure passes commands and drawing on to
 * it. fill rebuilds the list from the book, and update then brings the fields and buttons in line
 * with the selection. The manager dialog can also change the book, and taking a resource from
 * another book opens the plain dialog on top. The end of the code offers the choice to scripts and
 * to the command for pictures in a text.
 */
#include "app/shell/dialogs/resource_chooser.h"
#include "app/runtime/error_numbers.h"

#include "app/runtime/builtin.h"
#include "app/runtime/objects/editing_commands.h"
#include "app/runtime/objects/object_calls.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "data/default-handlers.h"
#include "data/properties.h"
#include "engine/books/books.h"
#include "engine/editing/undo.h"
#include "engine/resources/filters.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "engine/status.h"
#include "engine/values/conversion.h"
#include "platform/common_dialogs.h"
#include "platform/contexts.h"
#include "platform/controls.h"
#include "platform/drawing.h"
#include "platform/drawing_objects.h"
#include "platform/fonts.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "utilities/help_context.h"

#include <algorithm>

namespace app {
namespace {

using namespace platform;
using engine::ResourceReference;
namespace resourceType = engine::resourceType;

constexpr int plainDialog = 747, manager = 756;
namespace control {
constexpr int list = 101, type = 103, import = 104, edit = 105, remove = 106, name = 107, id = 108, add = 109,
              export_ = 110, replace = 111, apply = 112, uses = 113;
}
constexpr size_t longestName = 32;

// 0: it has no name, and is not offered.
uint16_t nameOf(uint16_t type) {
    switch (type) {
    case resourceType::cursor: return 1302;
    case resourceType::bitmap: return 1303;
    case resourceType::icon: return 1304;
    case resourceType::menuBar: return 1305;
    case resourceType::palette: return 1306;
    case resourceType::sharedScript: return 1324;
    }
    return 0;
}

// Where the next choice begins.
struct LastChoice {
    // Read when the manager opens with nothing chosen, and set by OK or a double click; Cancel
    // leaves it alone.
    uint16_t type = resourceType::bitmap;
};

class Chooser {
public:
    // choice.types must not be empty, since its first element is taken here; run sees to that.
    // Both references have to outlive the dialog.
    Chooser(Program &program, ResourceChoice &choice, bool mayBeNone)
        : program_(program), choice_(choice), mayBeNone_(mayBeNone), type_(choice.types.front()) {}

    void begin(Window window, uint16_t title);
    LResult command(int id, int notification);
    void draw(const DrawItem &item) const;
    // Static, because Windows asks for the height before the window knows its Chooser.
    static int itemHeight() { return GetSystemMetrics(SM_CYICON) + 4; }

private:
    LResult send(int id, unsigned message, WParam wParam = 0, LParam lParam = 0) const {
        return SendDlgItemMessage(window_, id, message, wParam, lParam);
    }
    ResourceReference selected() const;
    void fill(ResourceReference select);
    void update(); // what depends on the selection
    // False: the user has been told.
    static bool succeeded(const engine::CallRecord &call);

    std::string chooseFile(uint16_t title, bool saves) const;
    // The chosen file may be a book: then one of its resources is meant.
    template<class FromFile, class FromBook>
    void takeFrom(uint16_t title, FromFile fromFile, FromBook fromBook);
    void import();
    void replace();
    void exportSelected();
    void remove();
    void rename();

    Program &program_;
    ResourceChoice &choice_;
    const bool mayBeNone_;
    // The list holds only ids, so this type is needed to make resources of them. Whoever changes
    // it has to call fill.
    uint16_t type_;
    Window window_;
};

void Chooser::begin(Window window, uint16_t title) {
    window_ = window;
    if (title) SetWindowText(window, textOrNumber(title));
    // The entries stand in the order of choice_.types, and command turns the index of an entry
    // straight back into a type. Neither list may be sorted by itself.
    for (const uint16_t type : choice_.types)
        send(control::type, CB_ADDSTRING, 0, textOrNumber(nameOf(type)).c_str());
    // A resource that is already chosen decides on the type; after it comes the last type used, in
    // the manager, and then the first one offered.
    const uint16_t wanted = choice_.chosen ? choice_.chosen.type
                            : mayBeNone_   ? own<LastChoice>().type
                                           : type_;
    // A type that isn't on offer is passed over. If the last choice was a bitmap and only icons
    // are offered, type_ stays at icon.
    if (std::ranges::find(choice_.types, wanted) != choice_.types.end()) type_ = wanted;
    send(control::type, CB_SETCURSEL, std::ranges::find(choice_.types, type_) - choice_.types.begin());
    send(control::name, EM_LIMITTEXT, longestName);
    fill(choice_.chosen);
}

ResourceReference Chooser::selected() const {
    const int64_t index = send(control::list, LB_GETCURSEL);
    if (index < 0) return {};
    const auto id = static_cast<uint16_t>(send(control::list, LB_GETITEMDATA, index));
    // The list box keeps just the id, so the full reference is looked up again in the book. It
    // comes out empty when nothing is selected, for the row that means none, and for a resource
    // that has gone since the list was filled.
    const auto all = RESMGRENUM(program_.runtime.call, choice_.book, type_);
    const auto found = std::ranges::find(all, id, &ResourceReference::id);
    return found == all.end() ? ResourceReference() : *found;
}

void Chooser::fill(ResourceReference select) {
    engine::CallRecord own;
    // Drawing is held back while the rows change. Switching it on again doesn't repaint what was
    // missed, hence the InvalidateRect below.
    send(control::list, WM_SETREDRAW, 0);
    send(control::list, LB_RESETCONTENT);
    const auto add = [&](uint16_t id) {
        // The id is passed in place of a string and comes back as the item data in selected and
        // draw. The index returned is where the row really went, so the selection is right even if
        // the list box sorts.
        const int64_t index = send(control::list, LB_ADDSTRING, 0, id);
        if (id == select.id) send(control::list, LB_SETCURSEL, index);
    };
    // Id 0 stands for the row that means none; draw gives it a text and no picture.
    if (mayBeNone_) add(0);
    for (const ResourceReference resource : RESMGRENUM(own, choice_.book, type_)) add(resource.id);
    send(control::list, WM_SETREDRAW, 1);
    InvalidateRect(GetDlgItem(window_, control::list), std::nullopt, true);
    // LB_SETCURSEL sends no LBN_SELCHANGE, so the fields and buttons would still show the former
    // selection without this call.
    update();
}

void Chooser::update() {
    engine::CallRecord own;
    const ResourceReference resource = selected();
    // Not the same as having a resource: the row for none can be selected too, and OK accepts it.
    const bool isSelected = send(control::list, LB_GETCURSEL) >= 0;
    const uint16_t uses = resource ? RESMGRGETREFCNT(own, resource) : uint16_t{0};
    SetDlgItemText(window_, control::name, resource ? RESMGRGETNAME(own, resource) : "");
    SetDlgItemText(window_, control::id, resource ? std::to_string(resource.id) : "");
    SetDlgItemText(window_, control::uses, resource ? std::to_string(uses) : "");
    const engine::FilterDescriptor *const filter = engine::filterFor(own, type_);
    const bool isManaged = filter && filter->isManaged;
    const auto enable = [&](int id, bool on) {
        // The two dialogs share this code, and a button that one of them lacks is passed over.
        if (const Window button = GetDlgItem(window_, id)) EnableWindow(button, on);
    };
    // A resource that is still in use can't be deleted.
    enable(control::remove, isManaged && resource && uses == 0);
    for (const int id : {control::replace, control::export_, control::apply})
        enable(id, isManaged && resource);
    enable(control::id, false);                                           // it belongs to the book
    for (const int id : {control::edit, control::add}) enable(id, false); // is the author's
    // For a type without a filter, or with one that isn't managed, OK stays off along with the
    // others.
    enable(IDOK, isManaged && isSelected);
}

bool Chooser::succeeded(const engine::CallRecord &call) {
    // A status of 0 means success; another one is itself the number of the message to show.
    if (call.status) showMessage(call.status, MB_OK | MB_ICONEXCLAMATION);
    return !call.status;
}

void Chooser::draw(const DrawItem &item) const {
    if (item.item == UINT32_MAX) return; // an empty list has the focus
    constexpr uint16_t none = 5650;
    engine::CallRecord own;
    const bool isSelected = item.state & ODS_SELECTED;
    // Restored at the end, so that the colours, the background mode and whatever the filter sets
    // don't carry over to the next row.
    const int before = SaveDC(item.context);
    const Brush ground = CreateSolidBrush(GetSysColor(isSelected ? COLOR_HIGHLIGHT : COLOR_WINDOW));
    FillRect(item.context, item.rect, ground);
    DeleteObject(ground);
    const auto id = static_cast<uint16_t>(item.data);
    // The picture gets a square at the left. In a row of 300 by 36 it is 36 wide, and with borders
    // of 1 the text begins at 40.
    const int side = std::min(item.rect.width(), item.rect.height());
    std::string text = textOrNumber(none);
    if (id) {
        const ResourceReference resource = findResource(own, choice_.book, type_, id);
        const std::string name = RESMGRGETNAME(own, resource);
        // The name of the type comes first, then "Logo" in quotation marks for a resource of that
        // name, or ID 12 for one without a name.
        text =
            textOrNumber(nameOf(type_)) + (name.empty() ? " ID " + std::to_string(id) : " \"" + name + '"');
        const engine::ResourceBytes data = RESMGREXTRACT(own, resource);
        engine::FilterRequest preview{
            .type = type_,
            .message = engine::filterRequest::drawPreviewInset,
            .data = data,
            .context = item.context,
            .rectangle = {item.rect.left, item.rect.top, item.rect.left + side, item.rect.top + side}};
        // The status is not looked at: a picture that can't be drawn leaves its square empty or
        // unfinished, and the text still follows.
        askFilter(own, preview);
    }
    SetTextColor(item.context, GetSysColor(isSelected ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
    SetBkMode(item.context, TRANSPARENT);
    const int gap = GetSystemMetrics(SM_CXBORDER) * 4, left = item.rect.left + side + gap;
    const auto width = [&](const std::string &shown) { return GetTextExtent(item.context, shown).width; };
    // A text that fits without dots stays whole. Otherwise characters go from its end until the
    // rest fits with the dots; in a very narrow row only the dots remain.
    if (width(text) > item.rect.right - left) {
        while (!text.empty() && width(text + "...") > item.rect.right - left) text.pop_back();
        text += "...";
    }
    const int height = GetTextExtent(item.context, text).height;
    ExtTextOut(item.context, left, item.rect.top + (item.rect.height() - height) / 2, 0, nullptr, text);
    RestoreDC(item.context, before);
    // Drawn after RestoreDC, with the colours that the context came with.
    if (item.state & ODS_FOCUS) DrawFocusRect(item.context, item.rect);
}

// ---- Files ----

std::string Chooser::chooseFile(uint16_t title, bool saves) const {
    engine::CallRecord own;
    const engine::FilterDescriptor *const filter = engine::filterFor(own, type_);
    // An empty path means that there is nothing to do. Without a filter the user hears the reason
    // here; after a cancelled file dialog nothing is said.
    if (!filter) return succeeded(own), "";
    OPENFILENAME dialog{.owner = window_,
                        .filter = filter->fileFilter,
                        .file = filter->pattern,
                        .title = textOrNumber(title),
                        .flags = OFN_HIDEREADONLY | OFN_PATHMUSTEXIST | OFN_SHOWHELP | OFN_ENABLEHOOK |
                                 (saves ? OFN_OVERWRITEPROMPT : OFN_FILEMUSTEXIST | OFN_SHAREAWARE),
                        .hook = utilities::DEFHELPHOOK};
    // The file dialog wants its filter as strings that end in nulls, so "Pictures|*.PIC|" becomes
    // two of them.
    std::ranges::replace(dialog.filter, '|', '\0');
    return (saves ? GetSaveFileName(dialog) : GetOpenFileName(dialog)) ? dialog.file : "";
}

template<class FromFile, class FromBook>
void Chooser::takeFrom(uint16_t title, FromFile fromFile, FromBook fromBook) {
    // The path is first tried as a book. If it is one, the plain dialog opens with the current
    // type alone and fromBook gets what was chosen there; if not, fromFile gets the path.
    const std::string path = chooseFile(title, false);
    if (path.empty()) return;
    engine::CallRecord own;
    const engine::Client client = program_.viewers.current().instance;
    ResourceChoice other{engine::Reference(CDBCREATEBOOKREF(own, path, client)), {type_}};
    if (!other.book) {
        // That the file is no book is no failure here. Without a fresh record, the failed attempt
        // would be reported even after a good import.
        own = {};
        fromFile(own, path);
    } else if (chooseResource(program_, other)) {
        fromBook(own, other.chosen);
    }
    // Called for its message; the callers find out by themselves whether something was made.
    succeeded(own);
}

void Chooser::import() {
    constexpr uint16_t title = 1194;
    // Begins as the present selection, so that a cancelled or failed import leaves the user on the
    // same row.
    ResourceReference made = selected();
    takeFrom(
        title,
        [&](engine::CallRecord &call, const std::string &path) {
            const ResourceReference imported = RESMGRIMPORT(call, choice_.book, type_, "", path);
            if (imported) made = imported;
        },
        [&](engine::CallRecord &call, ResourceReference other) {
            const ResourceReference copied = RESMGRCOPY(call, choice_.book, other);
            if (copied) made = copied;
        });
    fill(made);
}

void Chooser::replace() {
    constexpr uint16_t title = 1193;
    const ResourceReference old = selected();
    if (!old) return;
    // Takes a path as well as a reference, and so serves for both cases of takeFrom.
    const auto with = [old](engine::CallRecord &call, const auto &other) {
        replaceResource(call, old, other);
    };
    takeFrom(title, with, with);
    // The list is read anew, and the row with the old id is selected again.
    fill(old);
}

void Chooser::exportSelected() {
    constexpr uint16_t title = 1195;
    const ResourceReference resource = selected();
    const std::string path = resource ? chooseFile(title, true) : "";
    if (path.empty()) return;
    engine::CallRecord own;
    RESMGREXPORT(own, resource, path);
    succeeded(own);
}

// The one behind it, or else before it, is selected next.
void Chooser::remove() {
    engine::CallRecord own;
    const int64_t index = send(control::list, LB_GETCURSEL);
    RESMGRDELETE(own, selected());
    // The row goes only once the book has let go of the resource, so a refused deletion leaves the
    // list as it was.
    if (!succeeded(own)) return;
    const int64_t left = send(control::list, LB_DELETESTRING, index);
    // LB_DELETESTRING returns how many rows are left. Of three rows, deleting index 0 selects 0
    // again, and deleting index 2 selects 1. After the last row has gone, -1 clears the selection.
    send(control::list, LB_SETCURSEL, std::min(index, left - 1));
    update();
}

void Chooser::rename() {
    engine::CallRecord own;
    const ResourceReference resource = selected();
    if (!resource) return;
    RESMGRSETNAME(own, resource, GetDlgItemText(window_, control::name));
    // A full fill, since the name is also part of the row. After a failure the typed name stays in
    // its field to be corrected.
    if (succeeded(own)) fill(resource);
}

LResult Chooser::command(int id, int notification) {
    switch (id) {
    case control::type:
        if (notification != CBN_SELCHANGE) return 0;
        type_ = choice_.types.at(static_cast<size_t>(send(control::type, CB_GETCURSEL)));
        // The rows belong to the former type and have to be replaced before anything reads them
        // with the new type_.
        fill({});
        return 1;
    case control::list:
        if (notification == LBN_SELCHANGE) update();
        // A double click counts as OK; other notifications of the list end here.
        if (notification != LBN_DBLCLK) return 0;
        [[fallthrough]];
    case IDOK:
        // May be empty, for the row that means none. The dialog still ends with 1, so callers have
        // to look at chosen as well as at the result.
        choice_.chosen = selected();
        own<LastChoice>().type = type_;
        EndDialog(window_, 1);
        return 1;
    // choice_ keeps what it held before. Imports, deletions and new names are not taken back, for
    // they went to the book at once.
    case IDCANCEL: EndDialog(window_, 0); return 1;
    case control::import: import(); return 1;
    case control::replace: replace(); return 1;
    case control::export_: exportSelected(); return 1;
    case control::remove: remove(); return 1;
    case control::apply: rename(); return 1;
    }
    return 0;
}

// What WM_INITDIALOG gets through its lParam. It is read during that one message, while run still
// has it on the stack.
struct Start {
    Chooser &chooser;
    uint16_t title;
};

LResult RESOURCEDIALOGPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_MEASUREITEM) { // comes before the dialog is complete
        lParam.to<MeasureItem>()->height = Chooser::itemHeight();
        return 1;
    }
    if (message == WM_INITDIALOG) {
        const auto &start = *lParam.to<const Start>();
        // Stored before begin, because filling the controls already sends messages back to this
        // procedure.
        SetWindowLong(window, DWL_USER, &start.chooser);
        start.chooser.begin(window, start.title);
        return 1;
    }
    auto *const chooser = dialogRecord<Chooser>(window);
    if (!chooser) return 0;
    if (utilities::DEFHELPHOOK(window, message, wParam, lParam)) return 1;
    if (message == WM_COMMAND) return chooser->command(wParam.lo(), lParam.hi());
    if (message != WM_DRAWITEM) return 0;
    chooser->draw(*lParam.to<const DrawItem>());
    return 1;
}

bool run(Program &program, ResourceChoice &choice, int dialog, uint16_t title) {
    // This shortens the caller's own list. When nothing is left, no dialog opens and the answer is
    // the same as for Cancel.
    std::erase_if(choice.types, [](uint16_t type) { return !nameOf(type); });
    if (choice.types.empty()) return false;
    // The manager is the dialog that has a row for none and recalls the last type.
    Chooser chooser(program, choice, dialog == manager);
    const Start start{chooser, title};
    return runDialog(program, systemDialog(dialog), RESOURCEDIALOGPROC, &start) == 1;
}

} // namespace

bool chooseResource(Program &program, ResourceChoice &choice) {
    return run(program, choice, plainDialog, 0);
}

bool chooseResource(Program &program, ResourceChoice &choice, ChooserTitle title) {
    switch (title) {
    case ChooserTitle::icon: choice.types = {resourceType::icon}; break;
    case ChooserTitle::menuBar: choice.types = {resourceType::menuBar}; break;
    case ChooserTitle::palette: choice.types = {resourceType::palette}; break;
    case ChooserTitle::sharedScript: choice.types = {resourceType::sharedScript}; break;
    // The titles for pictures and pointers share these three types; the cases above leave a single
    // one.
    default: choice.types = {resourceType::cursor, resourceType::bitmap, resourceType::icon};
    }
    // The value of the title is at the same time the number of its text.
    return run(program, choice, manager, static_cast<uint16_t>(title));
}

// ---- For scripts ----

namespace {

engine::Value chooseByScript(Runtime &runtime, engine::Value types, engine::Value book) {
    engine::CallRecord &call = runtime.call;
    const uint32_t count = STACKGETSIZE(call, types);
    // An empty list of types is an error, whereas a cancelled dialog just gives the null value.
    if (count == 0) return CDBSETPLERR(call, errorNumber::notAResourceType, types), engine::nullValue;
    ResourceChoice choice;
    for (uint32_t i = 0; i < count; ++i) {
        const engine::Value type = VALUEAS(call, engine::keywordType::resType, STACKELEMENT(call, types, i));
        if (!type) return engine::nullValue;
        choice.types.push_back(type.keywordNumber());
    }
    const engine::Value reference = objectBehind(runtime, book);
    if (!reference) return engine::nullValue;
    choice.book = engine::Reference(engine::CDBREFVALUE(reference));
    // Both are needed: the first is false after Cancel, the second when OK was given without a
    // resource.
    const bool isChosen = chooseResource(programOf(runtime), choice) && choice.chosen;
    return isChosen ? resourceValue(call, choice.chosen) : engine::nullValue;
}

// The picture that is selected in a text gives its place to another one, or to none; else one comes to the
// caret.
bool chooseGraphic(Program &program) {
    Runtime &runtime = program.runtime;
    const TextSelection selected = program.selectedText();
    const engine::Reference text(CDBREFVALUE(selected.object));
    if (!text) return refuse(program, errorNumber::hasNoProperties);
    const engine::MessageValue range = pack(selected.start, selected.length);
    ResourceChoice choice{engine::Reference(CDBBOOKOFVALUE(runtime.call, text)), {}};
    // A picture takes up one character of the text, so a selection of another length has no
    // current picture.
    const auto current = selected.length == 1 ? GetObjectProp(runtime, text, data::property::graphic, range)
                                              : std::optional<int64_t>();
    if (current) choice.chosen = resourceBehind(runtime.call, engine::Value(static_cast<uint32_t>(*current)));
    const ResourceReference before = choice.chosen;
    // True means that the command has been dealt with, also when the user cancelled or kept the
    // same picture.
    if (!chooseResource(program, choice, ChooserTitle::graphic) || choice.chosen == before) return true;
    // Scripts may have changed the text while the user was choosing.
    if (!isSame(program.selectedText(), {text, selected.start, selected.length}))
        return showError(engine::status::objectNotFound, MB_OK | MB_ICONEXCLAMATION), true;
    constexpr std::string_view nothing;
    // Holds until the function returns, so the change below falls within it.
    const engine::UndoGroup together(program.viewers.current().instance); // the user wants to undo it
    // With a length of 0 the picture goes in at the caret, with 1 it takes the place of the old
    // one. None can get this far only if there was a picture before, and then its one character is
    // replaced by nothing.
    return choice.chosen ? SetObjectProp(runtime, text, data::property::graphic, range,
                                         resourceValue(runtime.call, choice.chosen).word)
                         : SetObjectProp(runtime, text, data::property::textRange, range, &nothing);
}

constexpr Binding routines[] = {{"chooseResource", bind<chooseByScript>}};
constexpr Command commands[] = {{data::DefaultRoutine::GraphicDialog, doing<chooseGraphic>}};

} // namespace

// A const at namespace scope is private to its file unless it is declared extern. constinit has it
// ready before any constructor runs.
extern constinit const Feature resourceFeature{routines, commands};

} // namespace app
