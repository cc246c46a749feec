/*
 * Shows the sheets of a print run on the screen: the run goes through a printer object that draws
 * into a memory picture, and the sheet asked for is kept. A message loop of its own lasts until
 * isOver_ is set. A new size, another printer or a changed setting goes through layOut, which
 * measures the paper and calls show; show repeats the run and replaces picture, guides and sheet
 * number together. Painting copies the picture and lays the guides over it. Scrolling and dragging
 * only move things, until the end of a drag lays everything out again.
 */
#include "app/print/preview.h"

#include "app/print/dialogs.h"
#include "app/print/guides.h"
#include "app/print/run.h"
#include "app/runtime/messages/messages.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/dialogs/measures.h"
#include "app/shell/menus/menu_bar.h"
#include "app/shell/menus/menu_commands.h"
#include "app/shell/messages.h"
#include "data/default-handlers.h"
#include "data/menu_blocks.h"
#include "platform/drawing.h"
#include "platform/input.h"
#include "platform/menus.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/printing.h"
#include "platform/system.h"
#include "platform/windows.h"
#include "support/effects/memory_image.h"
#include "utilities/help_context.h"

#include <algorithm>
#include <memory>

namespace app {
namespace {

using platform::Point, platform::Rect, platform::Size, platform::Window;

constexpr int border = 16; // around the sheet, in pixels; and a line of scrolling

// Draws one sheet of a run into a picture of the paper. The others are passed over.
class SheetPicture : public OpenPrinter {
public:
    SheetPicture(platform::DeviceContext picture, Size size, int sheet)
        : OpenPrinter(information), picture_(picture), size_(size), left_(sheet) {
        target = picture;
    }

    int startSheet() const override {
        // Goes back to the clip region and mapping that show() saved. Otherwise the empty clip
        // region of a sheet passed over would stay in force for the wanted one, as intersecting
        // can only shrink it.
        RestoreDC(picture_, -1);
        SaveDC(picture_);
        PatBlt(picture_, 0, 0, size_.width, size_.height, platform::WHITENESS);
        if (left_) IntersectClipRect(picture_, 0, 0, 0, 0); // not the wanted one
        SetMapMode(picture_, platform::MM_ANISOTROPIC);
        // Scales printer pixels to picture pixels: with paper 2400 wide and a picture of 600, a
        // length of 1200 takes 300. The run draws from the first printable pixel on, and the
        // negative origin moves that point in by the offset.
        SetWindowExt(picture_, paper.width, paper.height);
        SetViewportExt(picture_, size_.width, size_.height);
        SetWindowOrg(picture_, -offset.x, -offset.y);
        return 1;
    }
    // For sheet 2, left_ goes to 1 and then to 0 with the answer to go on. At 0 the wanted sheet
    // is complete: the answer is to abort the run, and left_ becomes -1.
    int endSheet() const override { return left_-- > 0 ? 1 : int{platform::SP_APPABORT}; }
    // The wanted one is there; otherwise the run has fewer, and it would have been so many behind the last.
    bool isDrawn() const { return left_ < 0; }
    // If sheet 5 is wanted and the run has 3, left_ stops at 2 and this gives 3: sheet 5 - 3 = 2,
    // counted from 0, is the last.
    int missing() const { return left_ + 1; }
    void hearPlace(const Rect &place) const override { place_ = place; }
    const Rect &place() const { return place_; }

private:
    platform::DeviceContext picture_;
    Size size_;
    mutable int left_; // sheets before the wanted one
    mutable Rect place_;
};

// The windows beside the main one, which lies below the preview.
class HiddenViewers {
public:
    // Notes only windows that are visible now, so that the destructor brings up none that was
    // hidden before. Hiding sends messages, so it waits until the list of viewers has been walked.
    explicit HiddenViewers(Program &program) {
        for (const Viewer *const viewer : program.viewers.open())
            if (viewer != &program.viewers.main() && !viewer->isChild() && IsWindowVisible(viewer->frame))
                frames_.push_back(viewer->frame);
        for (const Window frame : frames_) ShowWindow(frame, platform::SW_HIDE);
    }
    // When run() has closed the preview, the keyboard is already given back; SW_SHOWNA activates
    // no window and so leaves the focus there.
    ~HiddenViewers() {
        platform::untilTaskEnds([this] {
            for (const Window frame : frames_) ShowWindow(frame, platform::SW_SHOWNA);
        });
    }
    HiddenViewers(const HiddenViewers &) = delete;
    HiddenViewers &operator=(const HiddenViewers &) = delete;

private:
    std::vector<Window> frames_;
};

// The window keeps a bare pointer to this object, which therefore has to outlive it; run()
// destroys the window before it returns.
class Preview {
public:
    Preview(Program &program, const PageRange &range)
        : program_(program), viewer_(program.viewers.current()), range_(range) {}

    void run() {
        const Window main = program_.viewers.main().frame;
        const Rect place = GetWindowRect(main);
        constexpr std::string_view className = "QVNPreview";
        platform::RegisterClass({.name = std::string(className),
                                 .procedure = procedure,
                                 .style = platform::CS_HREDRAW | platform::CS_VREDRAW | platform::CS_DBLCLKS,
                                 .windowExtra = 8,
                                 .module = program_.start.instance});
        const Window focus = platform::GetFocus();
        const ScriptPause pause(program_);
        constexpr uint16_t printPages = 725; // help is the same as in that dialog
        const utilities::HelpPlace help(utilities::dialogContext, printPages);
        const HiddenViewers hidden(program_);
        // Taken while the preview has no window yet, so that it is not disabled with the others.
        DisabledWindows others(usableWindows({}));
        window_ = CreateWindow(className, {},
                               platform::WS_OVERLAPPEDWINDOW | platform::WS_HSCROLL | platform::WS_VSCROLL,
                               place.left, place.top, place.width(), place.height(), main,
                               menu_.menu.number(), program_.start.instance);
        if (!window_) return;
        SetWindowLong(window_, 0, platform::MessageValue(this));
        // Before the window is shown, so that the first painting has a picture. Without a printer
        // it sets isOver_, and the loop is not entered.
        layOut();
        ShowWindow(window_, platform::SW_SHOW);
        platform::SetFocus(window_);
        while (!isOver_) {
            platform::Message message;
            if (!platform::GetMessage(message)) { // the program is to end
                // GetMessage has taken the quit message out of the queue; it goes back in, with
                // its exit code, for the loop further out.
                platform::PostQuitMessage(static_cast<int>(message.wParam));
                break;
            }
            TranslateMessage(message);
            DispatchMessage(message);
        }
        // DestroyWindow destroys the menu of a window too, and this one still belongs to menu_.
        SetMenu(window_, {});
        others.enable(); // first, so that one of them becomes active again
        DestroyWindow(std::exchange(window_, {}));
        returnKeyboard(focus);
    }

private:
    static platform::LResult procedure(Window window, unsigned message, platform::WParam wParam,
                                       platform::LParam lParam) {
        // Messages that arrive during CreateWindow find 0 here, as run() stores the pointer
        // afterwards, and get the default treatment.
        const platform::MessageValue owner = GetWindowLong(window, 0);
        const auto answer =
            owner ? owner.to<Preview>()->handle(message, wParam, lParam) : std::optional<platform::LResult>();
        return answer ? *answer : DefWindowProc(window, message, wParam, lParam);
    }

    std::optional<platform::LResult> handle(unsigned message, platform::WParam wParam,
                                            platform::LParam lParam) {
        using namespace platform;
        switch (message) {
        case WM_PAINT: paint(); return 0;
        // paint() covers the whole client area, so erasing it first would only make it flicker.
        case WM_ERASEBKGND: return 1;
        case WM_SIZE:
        case WM_WININICHANGE: layOut(); return 0; // there may be another printer, or none
        // A WM_CLOSE that is sent, not posted, is handled inside GetMessage, which then goes on
        // waiting. The empty message makes it return, and the loop looks at isOver_.
        case WM_CLOSE:
            isOver_ = true;
            PostMessage(window_, WM_NULL); // the loop may wait for a message
            return 0;
        case WM_HSCROLL: scroll(SB_HORZ, wParam.lo(), lParam.lo()); return 0;
        case WM_VSCROLL: scroll(SB_VERT, wParam.lo(), lParam.lo()); return 0;
        case WM_INITMENU: showStates(); return 0;
        case WM_LBUTTONDOWN: startDrag(lParam.point()); return 0;
        case WM_MOUSEMOVE:
            if (dragged_) drag(lParam.point());
            return 0;
        case WM_LBUTTONUP:
            if (dragged_) endDrag();
            return 0;
        case WM_LBUTTONDBLCLK: command(data::message::Zoom); return 0;
        case WM_KEYDOWN: key(wParam.lo()); return 0;
        case WM_COMMAND:
            if (const MenuEntry *const item = menu_.item(wParam.lo())) command(item->number);
            return 0;
        default: return std::nullopt;
        }
    }

    void key(int key) {
        using namespace platform;
        if (key == VK_ESCAPE) isOver_ = true;
        if (key == 'P' && GetKeyState(VK_CONTROL) < 0) command(data::message::PrintPages);
        // Neither end is checked here: show() ignores -1 and turns a sheet behind the last into
        // the last.
        if (key == VK_PRIOR || key == VK_NEXT) show(sheet_ + (key == VK_NEXT ? 1 : -1));
        if (key == VK_UP || key == VK_DOWN) scroll(SB_VERT, key == VK_UP ? SB_LINEUP : SB_LINEDOWN, 0);
        if (key == VK_LEFT || key == VK_RIGHT) scroll(SB_HORZ, key == VK_LEFT ? SB_LINEUP : SB_LINEDOWN, 0);
    }

    // The window that shows the pages is hidden meanwhile, so another one may have become the current one.
    Viewer &printed() { return viewer_.isOpen() ? viewer_ : program_.viewers.main(); }

    void command(int number) {
        if (!book_.isThere()) {
            isOver_ = true;
            return;
        }
        const CurrentViewer current(program_.viewers, printed());
        const PrintSettings &settings = printSettings(program_);
        // Cases that break may change how the sheet looks or lies, and go on to layOut. Those that
        // return leave the picture as it is.
        switch (number) {
        case data::message::Exit: isOver_ = true; return;
        case data::message::PrintPages: printNow(program_, range_); return;
        case data::message::PrintSetup: runPrinterSetup(program_); break;
        case data::message::Options:
            runPrintOptions(program_, settings.values.style == printStyle::pages ? PrintOptions::pages
                                                                                 : PrintOptions::report);
            break;
        case data::message::Zoom: isActualSize_ = !isActualSize_; break;
        case data::message::Border:
            setPrintSwitch(program_, PrintSwitch::borders, !settings.values.borders);
            break;
        case data::message::Cliptext:
            setPrintSwitch(program_, PrintSwitch::clipText, !settings.values.clipText);
            break;
        case data::message::Header: runSheetTextDialog(program_, false); break;
        case data::message::Footer: runSheetTextDialog(program_, true); break;
        case data::message::Draft: isDraft_ = !isDraft_; break;
        case data::message::Margins: showsMargins_ = !showsMargins_; break;
        case data::message::PreviewHelp:
        case data::message::AboutQuorvane: sendCommand(program_, program_.viewers.main(), number); return;
        default: return;
        }
        layOut();
    }

    // What is on has a mark, and what means nothing for pages, or for a report, is gray.
    void showStates() {
        const data::PrintSettings &values = printSettings(program_).values;
        const bool hasPages = values.style == printStyle::pages;
        // Without guides the item is gray and has no mark, but showsMargins_ keeps its value, so
        // the mark comes back with another scaling.
        const bool hasGuides = values.scaling != printScaling::actualSize;
        const struct {
            const char *name;
            bool isOn, isPossible;
        } items[] = {{"Draft", isDraft_, hasPages},
                     {"Margins", showsMargins_ && hasGuides, hasGuides},
                     {"Zoom", isActualSize_, true},
                     {"Border", values.borders != 0, hasPages},
                     {"Cliptext", values.clipText != 0, !hasPages}};
        for (const auto &[name, isOn, isPossible] : items) {
            const auto item = menu_.below(menu_.menu, name).id();
            CheckMenuItem(menu_.menu, item, platform::MF_BYCOMMAND | (isOn ? platform::MF_CHECKED : 0));
            EnableMenuItem(menu_.menu, item, platform::MF_BYCOMMAND | (isPossible ? 0 : platform::MF_GRAYED));
        }
    }

    // ---- The paper in the window ----

    void layOut() {
        // A box about a missing printer, or scroll bars that come and go and so send WM_SIZE,
        // could call this again from within. The flag turns such calls away; it is down again
        // before the early return and before show().
        if (std::exchange(isLayingOut_, true)) return;
        const OpenPrinter printer(OpenPrinter::information);
        isLayingOut_ = false;
        if (!printer) {
            isOver_ = true;
            return;
        }
        paper_ = {printer.unitsAcross(printer.paper.width), printer.unitsDown(printer.paper.height)};
        const platform::DeviceContext window = platform::GetDC(window_);
        const int screen = platform::GetDeviceCaps(window, platform::LOGPIXELSX);
        halfInch_ = screen / 2;
        ReleaseDC(window_, window);
        const auto pixels = [&](int length, int resolution) {
            // From printer pixels to the same length on the screen: 2550 at 300 per inch are 816
            // at 96. The result is at least 1, because sizes are divided by later.
            return std::max(1, static_cast<int>(int64_t{length} * screen / resolution));
        };
        size_ = {pixels(printer.paper.width, printer.pixelsPerInch.width),
                 pixels(printer.paper.height, printer.pixelsPerInch.height)};
        isLayingOut_ = true;
        // An empty range takes the scroll bars away, so that the client area is measured without
        // them.
        setRanges({});
        if (isActualSize_) {
            // One bar can make the other necessary. Paper 780 wide plus 48 for the half inch fits
            // into 830; if a vertical bar takes 16 of these, 828 - 814 = 14 are hidden, which the
            // second measuring finds.
            setRanges(hidden()); // now there are scroll bars, which take some room themselves
            const Size most = hidden();
            setRanges(most);
            keepPlace(platform::SB_HORZ, &Point::x, most.width);
            keepPlace(platform::SB_VERT, &Point::y, most.height);
        } else {
            const Size client = GetClientRect(window_).size();
            const int width = std::max(client.width - 2 * border, 1),
                      height = std::max(client.height - 2 * border, 1);
            // Compares the proportions without dividing. Paper of 816 by 1056 in a room of 1000 by
            // 528 is limited by the height, and gets 816 * 528 / 1056 = 408 as its width.
            const bool fitsHeight = int64_t{size_.width} * height <= int64_t{size_.height} * width;
            size_ = fitsHeight ? Size{std::max(1, size_.width * height / size_.height), height}
                               : Size{width, std::max(1, size_.height * width / size_.width)};
        }
        isLayingOut_ = false;
        show(sheet_);
    }

    // In actual size the paper begins half an inch from the edges of the window, and ends at the others.
    Size hidden() const {
        const Size client = GetClientRect(window_).size();
        return {std::max(size_.width + halfInch_ - client.width, 0),
                std::max(size_.height + halfInch_ - client.height, 0)};
    }
    void setRanges(Size most) {
        SetScrollRange(window_, platform::SB_HORZ, 0, most.width, false);
        SetScrollRange(window_, platform::SB_VERT, 0, most.height, false);
    }
    // What is seen stays, also while the whole sheet is shown for a time.
    void keepPlace(int bar, int Point::*axis, int most) {
        // Scales the position with the range: 100 of 400 becomes 50 of 200, so it stays between 0
        // and hidden_, as scroll() also sees to. This is not called while the whole sheet is
        // shown, so both values wait for the return to actual size.
        const int before = std::exchange(hidden_.*axis, most);
        if (before > 0) scrolled_.*axis = static_cast<int>(int64_t{scrolled_.*axis} * most / before);
        SetScrollPos(window_, bar, scrolled_.*axis, true);
    }
    void scroll(int bar, int how, int place) {
        using namespace platform;
        if (!isActualSize_) return;
        int &now = bar == SB_HORZ ? scrolled_.x : scrolled_.y;
        const int most = bar == SB_HORZ ? hidden_.x : hidden_.y;
        const Size client = GetClientRect(window_).size();
        // A page of scrolling leaves a strip of the old view in sight, to read on from.
        const int page = (bar == SB_HORZ ? client.width : client.height) - border;
        switch (how) {
        case SB_LINEUP: now -= border; break;
        case SB_LINEDOWN: now += border; break;
        case SB_PAGEUP: now -= page; break;
        case SB_PAGEDOWN: now += page; break;
        case SB_THUMBPOSITION:
        case SB_THUMBTRACK: now = place; break;
        case SB_TOP: now = 0; break;
        case SB_BOTTOM: now = most; break;
        default: return;
        }
        now = std::clamp(now, 0, most);
        SetScrollPos(window_, bar, now, true);
        InvalidateRect(window_, std::nullopt, false);
    }

    // ---- The sheet ----

    // Draws it once; afterwards it is only copied. Behind the last one stays what was shown, or comes the
    // last.
    void show(int sheet) {
        if (sheet < 0) return;
        const CurrentViewer current(program_.viewers, printed());
        const platform::DeviceContext context = platform::GetDC(window_);
        auto image = std::make_unique<support::MemoryImage>(context, size_);
        ReleaseDC(window_, context);
        if (!*image) return;
        // The first startSheet() restores a state before it saves one, and this is the one it
        // finds.
        SaveDC(image->context());
        SheetPicture picture(image->context(), size_, sheet);
        picture.outlinesOnly = isDraft_;
        if (!picture) return;
        SheetTexts texts(program_);
        const int result = printPages(program_, picture, texts, range_);
        // Takes off the scaling and clipping of the last sheet, so that the picture is used in its
        // own pixels again.
        RestoreDC(image->context(), -1);
        // With 3 sheets in the run, asking for sheet 5 goes on with sheet 2, the last. missing()
        // is at least 1 here, so the number falls with each call and ends at 0 at the latest.
        if (!picture.isDrawn() && sheet > 0) return show(std::max(sheet - picture.missing(), 0));
        if (!picture.isDrawn()) {
            PatBlt(image->context(), 0, 0, size_.width, size_.height, platform::WHITENESS);
            // Set before the box opens, since messages handled meanwhile can lead here again. The
            // user is told once in a preview; after that the white sheet has to do.
            if (!std::exchange(hasToldNoMatch_, true))
                showMessage(textFor(result), platform::MB_OK | platform::MB_ICONINFORMATION);
        }
        image_ = std::move(image);
        sheet_ = sheet;
        // dragged_ points into guides_, which is replaced next, so a drag that is under way has to
        // end first.
        if (std::exchange(dragged_, nullptr)) platform::ReleaseCapture();
        guides_ = guidesOn(picture, printSettings(program_), picture.place());
        constexpr uint16_t title = 5065, printedPage = 5522;
        SetWindowText(window_,
                      textOrNumber(title) + " - " + platform::wsprintf(textOrNumber(printedPage), sheet + 1));
        InvalidateRect(window_, std::nullopt, false);
    }

    // ---- Margins ----

    Rect paperInWindow() const {
        const Rect client = GetClientRect(window_);
        const auto place = [this](int room, int length, int scrolled) {
            // Paper that fits is centred: 600 in a room of 800 begins at 100. Larger paper, with a
            // half inch of 48 and scrolled by 30, begins at 18.
            return length <= room ? (room - length) / 2 : halfInch_ - scrolled;
        };
        const int left = place(client.width(), size_.width, scrolled_.x),
                  top = place(client.height(), size_.height, scrolled_.y);
        return {left, top, left + size_.width, top + size_.height};
    }
    Rect lineOf(const Guide &guide) const { // of one pixel
        const Rect paper = paperInWindow();
        // at counts from the edge of the paper in page units: 1440 on paper 12240 wide, shown with
        // 408 pixels, lies at pixel 48.
        const int pixels = static_cast<int>(int64_t{guide.at} * pixelsAlong(guide) / unitsAlong(guide));
        return guide.isAcross ? Rect{paper.left, paper.top + pixels, paper.right, paper.top + pixels + 1}
                              : Rect{paper.left + pixels, paper.top, paper.left + pixels + 1, paper.bottom};
    }
    // How long the paper is in the direction in which a guide is dragged.
    int unitsAlong(const Guide &guide) const {
        return std::max(guide.isAcross ? paper_.height : paper_.width, 1);
    }
    int pixelsAlong(const Guide &guide) const {
        return std::max(guide.isAcross ? size_.height : size_.width, 1);
    }
    void paintGuides(platform::DeviceContext context) const {
        for (const Guide &guide : guides_) {
            const Rect line = lineOf(guide);
            // Inverting shows on dark and light alike, but a second time would wipe the line out;
            // paint() lays down the picture first.
            InvertRect(context, line);
            if (!guide.isMargin) continue;
            for (const Point end : {line.topLeft(), Point{line.right, line.bottom}})
                PatBlt(context, end.x - 3, end.y - 4, 6, 8, platform::BLACKNESS);
        }
    }

    void startDrag(Point at) {
        constexpr int near = 5;
        if (!showsMargins_) return;
        // Those between pages first: a margin can be taken anywhere else, too.
        for (size_t i = guides_.size(); i-- > 0;) {
            Rect reach = lineOf(guides_[i]);
            InflateRect(reach, near, near);
            if (!PtInRect(reach, at)) continue;
            dragged_ = &guides_[i];
            before_ = dragged_->at;
            platform::SetCapture(window_);
            return;
        }
    }
    void drag(Point at) {
        const Rect paper = paperInWindow();
        Guide &guide = *dragged_;
        const int pixels = guide.isAcross ? at.y - paper.top : at.x - paper.left;
        const int wanted = static_cast<int>(int64_t{pixels} * unitsAlong(guide) / pixelsAlong(guide));
        // The least wins when the two contradict each other, a case that std::clamp does not
        // allow.
        guide.at = std::max(std::min(wanted, guide.most), guide.least); // the most may be less than the least
        SetWindowText(window_, textOrNumber(guide.name) +
                                   UnitsToMeasureText(guide.length(), program_.runtime.switches.isMetric));
        InvalidateRect(window_, std::nullopt, false);
    }
    void endDrag() {
        constexpr uint16_t changeToCustom = 7048;
        // A copy, and dragged_ emptied, before the box can open: messages handled there may
        // replace guides_ and would leave the pointer dangling.
        const Guide guide = *std::exchange(dragged_, nullptr);
        platform::ReleaseCapture();
        const bool hasMoved = guide.at != before_ && book_.isThere();
        const bool isCustom = printSettings(program_).values.scaling == printScaling::customMargins;
        // A margin counts only with custom margins, so the user must agree to that change first. A
        // guide between pages is stored without asking.
        if (hasMoved && (!guide.isMargin || isCustom ||
                         showMessage(changeToCustom, platform::MB_OKCANCEL | platform::MB_ICONQUESTION) ==
                             platform::IDOK))
            guide.set(program_, guide.length());
        // Also when nothing was stored: it puts the guide back and the sheet number into the title
        // again.
        layOut();
    }

    void paint() {
        platform::PaintData damage;
        const platform::DeviceContext context = BeginPaint(window_, damage);
        const Rect paper = paperInWindow();
        if (image_)
            BitBlt(context, paper.left, paper.top, size_.width, size_.height, image_->context(), 0, 0,
                   platform::SRCCOPY);
        // With the sheet cut out, the gray is filled in around it and never flashes over it. The
        // guides need the old clip region back.
        const int state = SaveDC(context);
        ExcludeClipRect(context, paper.left, paper.top, paper.right, paper.bottom);
        FillRect(context, GetClientRect(window_),
                 platform::Brush(platform::GetStockObject(platform::GRAY_BRUSH)));
        RestoreDC(context, state);
        if (showsMargins_) paintGuides(context);
        EndPaint(window_, damage);
    }

    Program &program_;
    Viewer &viewer_;
    const PrintedBook book_{program_};
    const PageRange range_;
    MenuBar menu_{readMenuBar(data::menuBarBlock(802)).value_or(std::vector<StoredMenuItem>())};
    Window window_;
    bool isOver_ = false, isActualSize_ = false, isDraft_ = false;
    bool showsMargins_ = false;
    bool isLayingOut_ = false, hasToldNoMatch_ = false;
    Size size_;                 // of the paper on the screen
    Size paper_;                // in page units
    int halfInch_ = 0;          // in pixels
    std::vector<Guide> guides_; // on the sheet
    Guide *dragged_ = nullptr;  // one of them
    int before_ = 0;            // where it was
    Point scrolled_, hidden_;   // hidden_: how far it can be scrolled
    int sheet_ = 0;
    std::unique_ptr<support::MemoryImage> image_;
};

} // namespace

void runPreview(Program &program, const PageRange &range) {
    Preview(program, range).run();
}

} // namespace app
