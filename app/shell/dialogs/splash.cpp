/*
 * Puts up a small bordered window with the product name, centred on the screen, for as long as its
 * SplashWindow lives. show registers the class, creates the window and has it painted; the
 * destructor takes it down.
 */
#include "app/shell/dialogs/splash.h"

#include "platform/colours.h"
#include "platform/contexts.h"
#include "platform/drawing.h"
#include "platform/drawing_objects.h"
#include "platform/fonts.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"

namespace app {
namespace {

using namespace platform;

constexpr const char *className = "QVNCopyright", *productName = "Quorvane";
constexpr Size size{320, 160};

void paint(Window window) {
    PaintData damage;
    const DeviceContext context = BeginPaint(window, damage);
    Rect area = GetClientRect(window);
    const Brush blue = CreateSolidBrush(RGB(40, 90, 140));
    FillRect(context, area, blue);
    LOGFONT large{.lfHeight = -40, .lfWeight = FW_BOLD, .lfFaceName = "Times New Roman"};
    const Font font = CreateFontIndirect(large), before = SelectObject(context, font);
    SetBkMode(context, TRANSPARENT);
    SetTextColor(context, RGB(255, 255, 255));
    DrawText(context, productName, area, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    // A font must not be deleted while a context still holds it, so the former one goes back
    // first.
    SelectObject(context, before);
    DeleteObject(font);
    DeleteObject(blue);
    EndPaint(window, damage);
}

LResult procedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    if (message != WM_PAINT) return DefWindowProc(window, message, wParam, lParam);
    paint(window);
    return 0;
}

} // namespace

void SplashWindow::show(Module program) {
    RegisterClass({.name = className, .procedure = procedure, .module = program});
    const Size screen{GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    window_ = CreateWindow(className, "", WS_POPUP | WS_BORDER, (screen.width - size.width) / 2,
                           (screen.height - size.height) / 2, size.width, size.height, {}, 0, program);
    // Shown without becoming active, so the focus stays where it is.
    ShowWindow(window_, SW_SHOWNOACTIVATE);
    // Sends WM_PAINT right away. Otherwise the window would stay blank until the program next
    // fetches messages.
    UpdateWindow(window_);
}

SplashWindow::~SplashWindow() {
    // Empty when show was never called.
    if (window_) DestroyWindow(window_);
}

} // namespace app
