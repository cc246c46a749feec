// A title is a small window of its own beside the icon, and stands for it when it is clicked.

#include "platform/windows/icon_title.h"

#include "platform/frames/look.h"
#include "platform/painting.h"
#include "platform/windows/classes.h"

#include <algorithm>

namespace platform {
namespace {

constexpr const char *titleClass = "#32772";

// Look and text are read from the record before BeginPaint, and nothing after it touches the
// record.
void paintTitle(Window title, const WindowRecord &icon) {
    const bool active = icon.activeLook;
    const std::string text = icon.text;
    PaintData paint;
    const DeviceContext context = BeginPaint(title, paint);
    Rect box = GetClientRect(title);
    FillRect(context, box, systemBrush(active ? COLOR_ACTIVECAPTION : COLOR_BACKGROUND));
    const Selected font(context, GetStockObject(ANSI_VAR_FONT));
    SetBkMode(context, TRANSPARENT);
    SetTextColor(context, GetSysColor(active ? COLOR_CAPTIONTEXT : COLOR_WINDOWTEXT));
    DrawText(context, text, box, DT_CENTER | DT_WORDBREAK | DT_NOPREFIX);
    EndPaint(title, paint);
}

LResult titleProcedure(Window title, unsigned message, WParam wParam, LParam lParam) {
    // Window word 0 holds the handle of the icon. It is set only after CreateWindowEx has
    // returned, so messages sent during creation arrive before it.
    const Window icon(GetWindowWord(title, 0));
    const WindowRecord *record = findWindow(icon);
    if (!record) return DefWindowProc(title, message, wParam, lParam);
    switch (message) {
    case WM_PAINT: paintTitle(title, *record); return 0;
    // As a caption, the title gets its clicks as non-client messages. For these mouseNumber
    // reports double clicks even though the class lacks CS_DBLCLKS.
    case WM_NCHITTEST: return HTCAPTION;
    case WM_NCLBUTTONDOWN: SetActiveWindow(icon); [[fallthrough]];
    case WM_NCLBUTTONDBLCLK: return SendMessage(icon, message, wParam, lParam);
    default: return DefWindowProc(title, message, wParam, lParam);
    }
}

// Wraps at the icon spacing less 2 and adds 4 to the measured width: with a spacing of 75, lines
// break at 73, and a text 40 wide gives a title of 44.
Size sizeOf(const std::string &text) {
    const Measuring context(Font(GetStockObject(ANSI_VAR_FONT).number()));
    Rect box{0, 0, GetSystemMetrics(SM_CXICONSPACING) - 2, 0};
    DrawText(context, text, box, DT_CALCRECT | DT_CENTER | DT_WORDBREAK | DT_NOPREFIX);
    return {box.width() + 4, box.height()};
}

} // namespace

void arrangeIconTitle(Window icon) {
    WindowRecord *record = findWindow(icon);
    if (!record) return;
    // A window belongs to the task that creates it, so the work moves to the icon's own task,
    // where the record is looked up afresh.
    if (record->task != GetCurrentTask()) {
        runInTask(record->task, [&] { arrangeIconTitle(icon); });
        return;
    }
    if (!record->isIconic() || !record->isVisible() || record->text.empty() || record->destroying) {
        // The field is cleared first, so a nested call during DestroyWindow finds no title to
        // destroy again.
        if (const Window title = std::exchange(record->iconTitle, {})) DestroyWindow(title);
        return;
    }
    if (!record->iconTitle) {
        if (!findClass(titleClass))
            RegisterClass({.name = titleClass, .procedure = titleProcedure, .windowExtra = 2});
        const Window title = CreateWindowEx(WS_EX_NOPARENTNOTIFY, titleClass, "", WS_CHILD | WS_CLIPSIBLINGS,
                                            0, 0, 0, 0, record->parent->window, 0, {});
        // Creating a window sends messages, and the icon may be gone afterwards; the old pointer
        // must not be used.
        if (!(record = findWindow(icon))) return;
        SetWindowWord(title, 0, icon.number());
        record->iconTitle = title;
    }
    const Window title = record->iconTitle;
    const Size size = sizeOf(record->text);
    const Rect place = record->place();
    // Centred below the icon and placed just behind it: for an icon from 100 to 132 and a width of
    // 60, left is (232 - 60) / 2 = 86.
    SetWindowPos(title, icon, (place.left + place.right - size.width) / 2, place.bottom, size.width,
                 size.height, SWP_NOACTIVATE | SWP_SHOWWINDOW);
    // New colours or a new text of equal size move nothing, so repainting has to be asked for.
    InvalidateRect(title);
}

} // namespace platform
