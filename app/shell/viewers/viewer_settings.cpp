/*
 * Carries what the book says about a viewer over to its window and its Viewer record. describe
 * asks the object for a fresh description, frameStyle translates the frame part of it into Windows
 * styles, and the take functions bring over one part at a time. readSettings runs through them for
 * a whole window, takeSetting picks those that one change concerns. While the screen is locked,
 * takeFrame only notes that the frame is due.
 */
#include "app/shell/viewers/viewer_settings.h"

#include "app/shell/books/books.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/viewers/auto_close.h"
#include "app/shell/viewers/layout.h"
#include "app/shell/viewers/placement.h"
#include "app/shell/viewers/tiling.h"
#include "engine/books/books.h"
#include "engine/display/display_state.h"
#include "engine/resources/resource_values.h"
#include "engine/resources/resources.h"
#include "platform/images.h"
#include "platform/menus.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"

namespace app {

using platform::Size;

// The caption comes last, because the system menu and the boxes exist only on a caption. With
// borderStyle 21, captionBar 2 and style 10 (2 + 8) the window gets WS_BORDER, WS_CAPTION,
// WS_SYSMENU and WS_MINIMIZEBOX, but no maximise box. Opening a viewer also reads WS_CHILD from
// here to choose the parent.
FrameStyle frameStyle(const engine::WindowDescription &description) {
    using namespace platform;
    constexpr int child = 1;                                        // type
    constexpr int shadowed = 3, thick = 20, thin = 21, dialog = 22; // border
    constexpr int normalCaption = 2, smallCaption = 3;              // caption
    constexpr int minimises = 2, maximises = 4, hasSystemMenu = 8;  // style
    FrameStyle style{WS_CLIPSIBLINGS | WS_CLIPCHILDREN, 0};
    style.style |= description.defaultType == child ? WS_CHILD : WS_POPUP;
    if (description.alwaysOnTop) style.extended |= WS_EX_TOPMOST;
    // A shadowed window gets neither border nor caption, whatever captionBar says, but keeps
    // WS_EX_TOPMOST from above.
    if (description.borderStyle == shadowed) return style;
    if (description.borderStyle == thick) style.style |= WS_BORDER | WS_THICKFRAME;
    if (description.borderStyle == thin) style.style |= WS_BORDER;
    if (description.borderStyle == dialog) style.extended |= WS_EX_DLGMODALFRAME;
    if (description.captionBar == normalCaption || description.captionBar == smallCaption) {
        style.style |= WS_CAPTION;
        if (description.style & hasSystemMenu) style.style |= WS_SYSMENU;
        const bool hasBoxes = description.borderStyle != dialog;
        if (hasBoxes && description.style & minimises) style.style |= WS_MINIMIZEBOX;
        if (hasBoxes && description.style & maximises) style.style |= WS_MAXIMIZEBOX;
    }
    return style;
}

// A status other than 0 turns the answer into nothing. The local call record takes the failure, so
// program.runtime.call stays as it was.
std::optional<engine::WindowDescription> describe(engine::Value object) {
    engine::WindowDescription description;
    engine::CallRecord own;
    CDBSENDVALUE(own, object, engine::objectMessage::describe, &description);
    return own.status ? std::nullopt : std::optional(std::move(description));
}

namespace {

void takeMat(Viewer &viewer, const engine::WindowDescription &description) {
    viewer.layout.matColor = description.useWindowsColors
                                 ? platform::GetSysColor(platform::COLOR_APPWORKSPACE)
                                 : description.matColor;
    InvalidateRect(viewer.frame, std::nullopt, false);
}

void takeLayout(Viewer &viewer, const engine::WindowDescription &description) {
    constexpr int withBars = 0x10;
    engine::CallRecord own;
    viewer.layout.fitsPage = description.autoSize;
    // Not part of the description, so the object is asked for it separately.
    viewer.layout.centersPage = CDBGETVALUE(own, viewer.object, engine::property::centerClient) != 0;
    viewer.layout.hasBars = description.style & withBars;
}

void takeImageBuffers(const Viewer &viewer, int buffers) {
    constexpr uint8_t drawsDirectly = 3;
    // A count of 0 becomes 3, the model for drawing directly; 1 stays 1.
    CDBSETIMAGEMEMORYMODEL(viewer.instance, buffers ? static_cast<uint8_t>(buffers) : drawsDirectly);
}

void takeOrder(const Viewer &viewer, bool isAlwaysOnTop) {
    using namespace platform;
    // The window itself is asked, so that repeating the same wish doesn't restack it among the
    // other topmost windows.
    const bool isOnTop = static_cast<uint32_t>(GetWindowLong(viewer.frame, GWL_EXSTYLE)) & WS_EX_TOPMOST;
    if (isOnTop == isAlwaysOnTop || viewer.isChild()) return;
    // Windows changes WS_EX_TOPMOST through SetWindowPos and not through SetWindowLong, which is
    // why takeFrame leaves that bit alone.
    SetWindowPos(viewer.frame, isAlwaysOnTop ? HWND_TOPMOST : HWND_NOTOPMOST, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

} // namespace

void trimSystemMenu(const Viewer &viewer) {
    using namespace platform;
    // Reverting first brings back the commands that an earlier call deleted, so a window that is
    // no longer a dialog or a locked icon has its whole menu again.
    GetSystemMenu(viewer.frame, true);
    const auto style = static_cast<uint32_t>(GetWindowLong(viewer.frame, GWL_STYLE)),
               extended = static_cast<uint32_t>(GetWindowLong(viewer.frame, GWL_EXSTYLE));
    // WS_CAPTION is made of two bits, one of them WS_BORDER, so it is compared as a whole; a mere
    // border would otherwise count as a caption.
    const bool isDialog = extended & WS_EX_DLGMODALFRAME && (style & WS_CAPTION) == WS_CAPTION &&
                          viewer.placement.state == WindowState::normal;
    if (!(style & WS_SYSMENU) || !(isDialog || viewer.placement.state == WindowState::lockMinimized)) return;
    const Menu menu = GetSystemMenu(viewer.frame, false);
    // Backwards, because a deletion moves the items behind it up by one. Separators have the id 0
    // and go too.
    for (int item = GetMenuItemCount(menu) - 1; item >= 0; --item)
        if (const int id = GetMenuItemID(menu, item); id != SC_MOVE && id != SC_CLOSE)
            DeleteMenu(menu, item, MF_BYPOSITION);
}

void takeFrame(Viewer &viewer) {
    using namespace platform;
    // Set while the screen is locked and cleared by the next call without a lock, so that a change
    // made in between isn't lost.
    viewer.placement.postponed.frame = viewer.screen.isLocked;
    const auto description = describe(viewer.object);
    if (viewer.screen.isLocked || !description) return;
    // The kind of the window stays as it was when it was opened.
    constexpr uint32_t frameBits = WS_CAPTION | WS_THICKFRAME | WS_SYSMENU | WS_MINIMIZEBOX | WS_MAXIMIZEBOX;
    const FrameStyle wanted = frameStyle(*description);
    const auto style = static_cast<uint32_t>(GetWindowLong(viewer.frame, GWL_STYLE)),
               extended = static_cast<uint32_t>(GetWindowLong(viewer.frame, GWL_EXSTYLE));
    // WS_CAPTION contains WS_BORDER, so a plain border is exchanged as well. The bits outside the
    // masks, such as visibility and WS_EX_TOPMOST, keep what the window has now.
    const uint32_t newStyle = (style & ~frameBits) | (wanted.style & frameBits),
                   newExtended = (extended & ~WS_EX_DLGMODALFRAME) | (wanted.extended & WS_EX_DLGMODALFRAME);
    const bool isDrawnAlike = std::exchange(viewer.frameKind, frameKind(*description)) == viewer.frameKind;
    if (newStyle == style && newExtended == extended && isDrawnAlike) return trimSystemMenu(viewer);
    // A copy from before the new frame changes the client area; the calls at the end restore this
    // room within the new frame.
    const Size room = viewer.layout.room;
    SetWindowLong(viewer.frame, GWL_STYLE, newStyle);
    SetWindowLong(viewer.frame, GWL_EXSTYLE, newExtended);
    // Windows goes on with the old frame measurements until SWP_FRAMECHANGED makes it calculate
    // them anew.
    SetWindowPos(viewer.frame, {}, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
    // Who draws the frame from now on hasn't heard of that.
    if (!isDrawnAlike) SendMessage(viewer.frame, WM_NCACTIVATE, GetActiveWindow() == viewer.frame);
    trimSystemMenu(viewer);
    updateMenuBar(viewer);
    // Also before it is shown for the first time, when it has its size already.
    if (room.width && !viewer.told.hasBeenShown) return fitClient(viewer, room);
    keepRoom(viewer, room);
}

// Which stands for the window while it is minimised, and for the program on the desktop.
void takeIcon(Program &program, Viewer &viewer) {
    engine::CallRecord &call = program.runtime.call;
    const engine::TemporaryValues values(call);
    const engine::Value named(static_cast<uint32_t>(CDBGETVALUE(call, viewer.object, data::property::icon)));
    const engine::ResourceReference resource =
        call.status ? engine::ResourceReference() : resourceBehind(call, named);
    // A failed question or a missing resource gives 0, and the window then gets that in place of
    // the icon it had.
    const auto made = static_cast<uint16_t>(resource ? RESMGREXTRACTGDI(call, resource) : 0);
    const platform::Icon before = std::exchange(viewer.icon, platform::Icon(made));
    setIcon(viewer.frame, viewer.icon);
    // Only after setIcon, since the window uses the old icon until then.
    destroyImage(before);
}

void readSettings(Program &program, Viewer &viewer) {
    const auto description = describe(viewer.object);
    if (!description) return;
    takeMat(viewer, *description);
    takeLayout(viewer, *description);
    takeImageBuffers(viewer, description->imageBuffers);
    takeOrder(viewer, description->alwaysOnTop);
    viewer.givesFocusBack = description->revertFocus;
    viewer.closesByClick = description->autoClose;
    takeIcon(program, viewer);
    takeFrame(viewer);
    updateCaption(program, viewer);
}

// The description is read anew, so change only says which part to take; value matters for the two
// size limits and the status text. A number without a case does nothing.
void takeSetting(Program &program, Viewer &viewer, int change, engine::MessageValue value) {
    enum Change {
        frame = 1,
        caption = 2,
        onTop = 4,
        edge = 5,
        mat = 6,
        focus = 7,
        layout = 8,
        statusBar = 10,
        imageBuffers = 11,
        windowsColors = 12,
        closesByClick = 13,
        smallest = 14,
        largest = 15,
        statusText = 16
    };
    const auto description = describe(viewer.object);
    if (!description) return;
    const platform::Point limit = value.point();
    const Size size = placeOf(viewer).size();
    switch (change) {
    case caption: return updateCaption(program, viewer);
    case statusBar: return showStatusBar(viewer, description->readerStatusBar);
    case statusText: return showStatusText(viewer, *value.to<const std::string_view>());
    case onTop: return takeOrder(viewer, description->alwaysOnTop);
    case edge: return tile(program, viewer, static_cast<Edge>(description->tile));
    case windowsColors: takeFrame(viewer); [[fallthrough]];
    case mat: return takeMat(viewer, *description);
    case focus: viewer.givesFocusBack = description->revertFocus; return;
    case imageBuffers:
        takeImageBuffers(viewer, description->imageBuffers);
        InvalidateRect(viewer.client, std::nullopt, false);
        return;
    case closesByClick: viewer.closesByClick = description->autoClose; return catchNextClick(program);
    // The window is resized only as far as the limit demands. At 200 by 100, a smallest size of
    // 250,80 gives 250 by 100, and the same point as largest size gives 200 by 80.
    case smallest: return resize(viewer, {std::max(size.width, limit.x), std::max(size.height, limit.y)});
    case largest: return resize(viewer, {std::min(size.width, limit.x), std::min(size.height, limit.y)});
    case frame:
        takeFrame(viewer);
        takeIcon(program, viewer);
        [[fallthrough]];
    case layout: takeLayout(viewer, *description); return layOut(viewer);
    }
}

void updateCaption(Program &program, Viewer &viewer) {
    constexpr uint16_t prefix = 5085, programPrefix = 5029;
    constexpr size_t longest = 78;
    engine::CallRecord own;
    std::string caption;
    CDBGETVALUE(own, viewer.object, engine::property::caption, &caption);
    // Only the main viewer has something to fall back on: the caption of its book, then a title
    // made from the file path.
    if (&viewer == &program.viewers.main()) {
        if (caption.empty()) CDBGETVALUE(own, viewer.book, engine::property::caption, &caption);
        if (caption.empty())
            caption = textOrNumber(programPrefix) + titleOf(CDBFILEPATH(own, viewer.instance));
    }
    const std::string start = textOrNumber(prefix);
    // The limit counts both parts together. A start of 10 leaves room for a caption of 68; one of
    // 69 is dropped as a whole, not cut.
    SetWindowText(viewer.frame, start.size() + caption.size() <= longest ? start + caption : start);
}

} // namespace app
