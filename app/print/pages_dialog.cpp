// Print Pages: which pages, and how many on a sheet.
#include "app/print/dialogs.h"

#include "app/print/printer.h"
#include "app/runtime/script_errors.h"
#include "app/shell/dialogs/dialogs.h"
#include "engine/books/navigation.h"
#include "platform/bitmaps.h"
#include "platform/controls.h"
#include "platform/drawing.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/surface.h"
#include "platform/windows.h"

#include <algorithm>

namespace app {
namespace {

using platform::Rect, platform::Window;

constexpr int arrangementList = 2721, fromEdit = 2705, toEdit = 2706, whereEdit = 2613, printerLabel = 2720,
              previewButton = 2611, optionsButton = 2620, headerButton = 2621, footerButton = 2622,
              setupButton = 2718;

// On upright paper; on its side the other way round.
struct Arrangement {
    int across, down;
};
// The index of an entry is also its list item and is added to the number of its picture, so a new
// entry needs a picture for both ways of the paper. On its side, {1, 2} becomes 2 across and 1
// down.
constexpr Arrangement arrangements[] = {{1, 1}, {1, 2}, {2, 2}, {2, 4}, {2, 8}, {4, 8}};

// Lives in runPrintPages while the dialog runs; the window holds only a pointer to it. The order
// of the members matters: from and to start from current, and before and book are made from
// program.
struct PagesDialog {
    Program &program;
    bool comesBack;
    int current, last; // positions of pages
    bool isPortrait = true;
    int range = printRange::background;
    int from = current, to = current;
    const PrintSettings before = printSettings(program);
    const PrintedBook book{program};
};

Arrangement arrangementOf(const PagesDialog &dialog, size_t item) {
    const Arrangement upright = arrangements[item];
    return dialog.isPortrait ? upright : Arrangement{upright.down, upright.across};
}

// Without a printer the paper counts as upright. The list is drawn again only if the paper has
// turned; the selected item stays, and its arrangement turns with the paper.
void showPrinter(Window window, PagesDialog &dialog) {
    const OpenPrinter printer(OpenPrinter::information);
    const bool isPortrait = !printer || printer.isPortrait();
    if (std::exchange(dialog.isPortrait, isPortrait) != isPortrait)
        InvalidateRect(GetDlgItem(window, arrangementList), std::nullopt, true);
    SetDlgItemText(window, printerLabel, printerLine());
}

void enableArrangements(Window window, const PagesDialog &dialog) {
    EnableWindow(GetDlgItem(window, arrangementList),
                 printSettings(dialog.program).values.scaling != printScaling::actualSize);
}

// Positions count from 0, the numbers that the user sees from 1.
void showNumbers(Window window, const PagesDialog &dialog) {
    SetDlgItemInt(window, fromEdit, dialog.from + 1);
    SetDlgItemInt(window, toEdit, dialog.to + 1);
}

// The buttons and what they mean; `toEdit`: the user goes on there.
void chooseRange(Window window, PagesDialog &dialog, int range, bool toTheEdit) {
    dialog.range = range;
    CheckRadioButton(window, printRange::thisPage, printRange::all, range);
    // From and To keep their numbers only for their own button. With current 4 and last 9, "this
    // page" shows 5 and 5, and the other buttons show 1 and 10.
    if (range != printRange::fromTo) {
        dialog.from = range == printRange::thisPage ? dialog.current : 0;
        dialog.to = range == printRange::thisPage ? dialog.current : dialog.last;
        showNumbers(window, dialog);
    }
    const int edit = range == printRange::where ? whereEdit : fromEdit;
    if (!toTheEdit || (range != printRange::where && range != printRange::fromTo)) return;
    platform::SetFocus(GetDlgItem(window, edit));
    // Selects the whole text, so that typing replaces it.
    SendDlgItemMessage(window, edit, platform::EM_SETSEL, 0, platform::pack(0, -1));
}

void open(Window window, PagesDialog &dialog) {
    using namespace platform;
    const PrintSettings &settings = printSettings(dialog.program);
    // Comes before the loop, because arrangementOf() needs to know which way the paper lies.
    showPrinter(window, dialog);
    // Stays at one page per sheet if no arrangement matches the settings.
    size_t chosen = 0;
    for (size_t i = 0; i < std::size(arrangements); ++i) {
        SendDlgItemMessage(window, arrangementList, LB_ADDSTRING, 0, static_cast<int64_t>(i));
        const Arrangement one = arrangementOf(dialog, i);
        if (one.across == settings.values.across && one.down == settings.values.down) chosen = i;
    }
    Rect item;
    SendDlgItemMessage(window, arrangementList, LB_GETITEMRECT, 0, &item);
    // Columns as wide as an item is high make the cells square.
    SendDlgItemMessage(window, arrangementList, LB_SETCOLUMNWIDTH, item.height(), 0);
    SendDlgItemMessage(window, arrangementList, LB_SETCURSEL, static_cast<int64_t>(chosen), 0);
    enableArrangements(window, dialog);

    // One more: whoever writes too much is told, and nothing is cut.
    SendDlgItemMessage(window, whereEdit, EM_LIMITTEXT, longestCondition + 1, 0);
    SetDlgItemText(window, whereEdit, settings.conditions);
    // The stored range may come from a longer book. With last 9, a stored 20 to 30 becomes 9 to 9;
    // taking from as the lower limit keeps to from falling below it.
    dialog.from = std::min<int>(settings.values.firstIndex, dialog.last);
    dialog.to = std::clamp<int>(settings.values.lastIndex, dialog.from, dialog.last);
    showNumbers(window, dialog);
    const int stored = settings.values.pageRange;
    const bool isButton = stored >= printRange::thisPage && stored <= printRange::all;
    // Conditions that are still stored win over the stored button, unless the dialog comes back.
    // The numbers have to be set before this, since chooseRange() leaves them alone for From and
    // To.
    chooseRange(window, dialog,
                !settings.conditions.empty() && !dialog.comesBack ? printRange::where
                : isButton                                        ? stored
                                                                  : printRange::background,
                false);
}

// A small sheet with its pages, as the picture of the resources has it.
void drawArrangement(const PagesDialog &dialog, const platform::DrawItem &item) {
    using namespace platform;
    const bool isSelected = item.state & ODS_SELECTED;
    const Brush ground = CreateSolidBrush(GetSysColor(isSelected ? COLOR_HIGHLIGHT : COLOR_WINDOW));
    FillRect(item.context, item.rect, ground);
    DeleteObject(ground);

    constexpr int upright = 680, onItsSide = 690;
    const Bitmap bitmap = LoadBitmap(dialog.program.start.instance,
                                     (dialog.isPortrait ? upright : onItsSide) + static_cast<int>(item.data));
    if (!bitmap) return;
    Rect place = item.rect;
    // Taken from the full height, before the margins go. A cell of 36 by 36 gives 4: the picture
    // shrinks to 32 by 32, then to 24 by 32 for upright paper or 32 by 24 for paper on its side.
    const int narrower = place.height() / 8;
    InflateRect(place, -2, -2);
    InflateRect(place, dialog.isPortrait ? -narrower : 0, dialog.isPortrait ? 0 : -narrower);
    const DeviceContext memory = CreateCompatibleDC(item.context);
    SelectObject(memory, bitmap);
    const Size size = surfaceOf(bitmap)->size();
    SetStretchBltMode(item.context, STRETCH_DELETESCANS);
    StretchBlt(item.context, place.left, place.top, place.width(), place.height(), memory, 0, 0, size.width,
               size.height, SRCCOPY);
    // The context goes first, as a bitmap can't be deleted while it is selected into one.
    DeleteDC(memory);
    DeleteObject(bitmap);
}

// The numbers of From and To. False: they are none; the user has been told.
bool readNumbers(Window window, PagesDialog &dialog) {
    constexpr uint16_t notANumber = 4010, notARange = 1250;
    // An empty box stands for its end of the book: From for page 1, To for the last page.
    const auto number = [&](int edit, int whenEmpty) {
        return GetDlgItemText(window, edit).empty() ? std::optional(whenEmpty) : GetDlgItemInt(window, edit);
    };
    const auto from = number(fromEdit, 1), to = number(toEdit, dialog.last + 1);
    if (!from || !to) return refuseControl(window, fromEdit, notANumber), false;
    // Only From must lie within the book; To is cut to its end. With ten pages, 3 to 50 gives the
    // positions 2 to 9, while 11 to 12 is refused.
    if (*from < 1 || *to < *from || *from > dialog.last + 1)
        return refuseControl(window, fromEdit, notARange), false;
    dialog.from = *from - 1;
    dialog.to = std::min(*to - 1, dialog.last);
    return true;
}

// False: something is wrong, and the dialog stays.
bool take(Window window, PagesDialog &dialog) {
    // Comes before anything is stored, so wrong numbers leave the settings as they were.
    if (dialog.range == printRange::fromTo && !readNumbers(window, dialog)) return false;
    // For other pages the conditions wait until they are wanted again.
    if (dialog.range == printRange::where &&
        !takeConditions(dialog.program, GetDlgItemText(window, whereEdit))) {
        chooseRange(window, dialog, printRange::where, true);
        return false;
    }
    const auto item =
        static_cast<size_t>(SendDlgItemMessage(window, arrangementList, platform::LB_GETCURSEL, 0, 0));
    // With nothing selected the list answers -1, which is huge as a size_t, and the arrangement
    // stays as it was.
    if (item < std::size(arrangements)) {
        const Arrangement chosen = arrangementOf(dialog, item);
        setPrintArrangement(dialog.program, chosen.across, chosen.down);
    }
    setPrintStyle(dialog.program, printStyle::pages);
    // The comparison with the settings from before the dialog runs after the conditions,
    // arrangement and style are stored, so that it sees them too.
    setPrintRange(dialog.program, dialog.range, dialog.from, dialog.to,
                  hasChangedSince(dialog.program, dialog.before));
    return true;
}

platform::LResult PRINTPAGEDIALOGPROC(Window window, unsigned message, platform::WParam wParam,
                                      platform::LParam lParam) {
    using namespace platform;
    if (message == WM_INITDIALOG) {
        // Kept before open() fills the controls, because the messages this causes look for the
        // record.
        SetWindowLong(window, DWL_USER, lParam);
        open(window, *lParam.to<PagesDialog>());
        return 1;
    }
    if (message == WM_MEASUREITEM) { // comes before the dialog is open
        constexpr int side = 36;     // a picture with its margins
        auto &item = *lParam.to<MeasureItem>();
        item.width = item.height = side;
        return 1;
    }
    auto *const opened = dialogRecord<PagesDialog>(window);
    if ((message != WM_COMMAND && message != WM_DRAWITEM) || !opened) return 0;
    PagesDialog &dialog = *opened;
    if (message == WM_DRAWITEM) return drawArrangement(dialog, *lParam.to<const DrawItem>()), 1;

    const int id = wParam.lo(), news = lParam.hi();
    switch (id) {
    case IDOK:
    case previewButton:
        if (!endWithoutBook(window, dialog.book) && take(window, dialog)) EndDialog(window, id);
        return 1;
    case IDCANCEL: EndDialog(window, 0); return 1;
    case fromEdit:
    case toEdit:
    case whereEdit: // typing there chooses its button
        // The boxes also report a change when the dialog itself fills them. Without the test of
        // the focus, choosing all pages would write the numbers and so switch to From and To. The
        // last argument is false because selecting the text again would let the next letter
        // overwrite it.
        if (news == EN_CHANGE && GetFocus() == GetDlgItem(window, id))
            chooseRange(window, dialog, id == whereEdit ? printRange::where : printRange::fromTo, false);
        return 1;
    case optionsButton:
        runPrintOptions(dialog.program, PrintOptions::pages);
        // The options may have changed the scaling, on which the list depends.
        enableArrangements(window, dialog);
        return 1;
    case headerButton:
    case footerButton: runSheetTextDialog(dialog.program, id == footerButton); return 1;
    case setupButton:
        runPrinterSetup(dialog.program);
        showPrinter(window, dialog);
        return 1;
    default:
        // The values of printRange are the ids of the radio buttons as well.
        if (id < printRange::thisPage || id > printRange::all) return 0;
        // Other notices from the button that is already chosen are ignored, so they don't move the
        // focus to an edit box.
        if (id != dialog.range || news == BN_CLICKED) chooseRange(window, dialog, id, true);
        return 1;
    }
}

} // namespace

bool takeConditions(Program &program, const std::string &text) {
    if (setPrintConditions(program, text)) return true;
    ReportPendingScriptError(program.runtime);
    return false;
}

PagesAnswer runPrintPages(Program &program, bool comesBack) {
    const Viewer &shown = program.viewers.current();
    engine::CallRecord own;
    PagesDialog dialog{program, comesBack, CDBQUERYVALUE(own, shown.page).position,
                       static_cast<int>(CDBGETVALUE(own, shown.book, engine::property::pageCount)) - 1};
    const int64_t button = runDialog(program, platform::systemDialog(725), PRINTPAGEDIALOGPROC, &dialog);
    // Cancel ends the dialog with 0 and so gets the empty answer, too.
    if (button != platform::IDOK && button != previewButton) return {};
    PagesAnswer answer{button == platform::IDOK ? PrintAnswer::print : PrintAnswer::preview,
                       {dialog.from, dialog.to}};
    // The window is gone by now; take() has stored its text in the settings. For conditions, as
    // for the background, the range spans the whole book, and these fields narrow it.
    if (dialog.range == printRange::where) answer.range.conditions = printSettings(program).conditions;
    if (dialog.range == printRange::background) answer.range.withBackgroundOf = shown.page;
    return answer;
}

} // namespace app
