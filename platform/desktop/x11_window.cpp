#include "platform/desktop/x11_window.h"

#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/extensions/Xrandr.h>
#include <X11/extensions/shape.h>

namespace platform {
namespace {

class ShapedWindow : public X11Window {
public:
    ShapedWindow(Display *display, ::Window window)
        : display_(display), window_(window), root_(DefaultRootWindow(display)),
          workArea_(XInternAtom(display, "_NET_WORKAREA", False)) {
        // SDL listens there, too.
        XWindowAttributes now;
        XGetWindowAttributes(display_, root_, &now);
        XSelectInput(display_, root_, now.your_event_mask | PropertyChangeMask | StructureNotifyMask);
        SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
    }

    void setShape(const std::vector<SDL_Rect> &shape) override {
        std::vector<XRectangle> boxes;
        for (const SDL_Rect &box : shape)
            boxes.push_back({static_cast<short>(box.x), static_cast<short>(box.y),
                             static_cast<unsigned short>(box.w), static_cast<unsigned short>(box.h)});
        XShapeCombineRectangles(display_, window_, ShapeBounding, 0, 0, boxes.data(),
                                static_cast<int>(boxes.size()), ShapeSet, YXBanded);
    }

    Rect room() const override {
        Rect room = monitor();
        Atom type;
        int format;
        unsigned long count, left;
        unsigned char *data = nullptr;
        if (XGetWindowProperty(display_, root_, workArea_, 0, 4, False, XA_CARDINAL, &type, &format, &count,
                               &left, &data) == Success &&
            data && format == 32 && count == 4) {
            const long *area = reinterpret_cast<const long *>(data);
            const Rect free{static_cast<int>(area[0]), static_cast<int>(area[1]),
                            static_cast<int>(area[0] + area[2]), static_cast<int>(area[1] + area[3])};
            if (Rect common; IntersectRect(common, room, free)) room = common;
        }
        if (data) XFree(data);
        return room;
    }

    bool isNewRoom(const SDL_Event &event) const override {
        if (event.type != SDL_SYSWMEVENT) return false;
        const XEvent &told = event.syswm.msg->msg.x11.event;
        return (told.type == ConfigureNotify && told.xconfigure.window == root_) ||
               (told.type == PropertyNotify && told.xproperty.atom == workArea_);
    }

private:
    Rect monitor() const {
        int count = 0;
        XRRMonitorInfo *const all = XRRGetMonitors(display_, root_, True, &count);
        Rect main;
        for (int i = 0; i < count; ++i)
            if (i == 0 || all[i].primary)
                main = {all[i].x, all[i].y, all[i].x + all[i].width, all[i].y + all[i].height};
        if (all) XRRFreeMonitors(all);
        if (!IsRectEmpty(main)) return main;
        XWindowAttributes now;
        XGetWindowAttributes(display_, root_, &now);
        return {0, 0, now.width, now.height};
    }

    Display *const display_;
    const ::Window window_, root_;
    const Atom workArea_;
};

} // namespace

std::unique_ptr<X11Window> findX11Window(SDL_Window *window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    int event, error;
    if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11 ||
        !XShapeQueryExtension(info.info.x11.display, &event, &error))
        return nullptr;
    return std::make_unique<ShapedWindow>(info.info.x11.display, info.info.x11.window);
}

std::optional<Point> buttonPlace(const SDL_Event &event) {
    if (event.type != SDL_SYSWMEVENT || event.syswm.msg->subsystem != SDL_SYSWM_X11) return std::nullopt;
    const XEvent &told = event.syswm.msg->msg.x11.event;
    if (told.type != ButtonPress && told.type != ButtonRelease) return std::nullopt;
    return Point{told.xbutton.x, told.xbutton.y};
}

} // namespace platform
