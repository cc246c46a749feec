// One use of a menu, from the first press or key until the user has chosen or given up. The levels are the
// bar, if there is one, and the popups that are open.
#pragma once

#include "platform/menus/menu_look.h"

#include <optional>
#include <vector>

namespace platform {

class MenuSession {
public:
    static constexpr int none = -1;
    static constexpr int systemBox = -2; // stands before the first item of a bar

    explicit MenuSession(Window owner);
    ~MenuSession();
    MenuSession(const MenuSession &) = delete;
    MenuSession &operator=(const MenuSession &) = delete;

    bool enterBar(); // false: the window has gone
    bool enterPopup(Menu menu, Point corner, unsigned alignment);
    bool enterByLetter(unsigned char letter);
    void press(Point point);
    void run(unsigned buttons, std::optional<Rect> keepOpen);

    void paint(Window window, DeviceContext context) const;
    void repaint() const; // all popups
    void closeIfOpen(const MenuRecord &menu);
    void closeMenuOf(Window owner);
    int selectedInBar(Window window) const {
        if (hasBar_ && owner_ == window && !levels_.empty()) return levels_.front().selected;
        return outer_ ? outer_->selectedInBar(window) : none;
    }

private:
    // An open popup, or the bar, which is always the first one and has no window.
    struct Level {
        Menu menu;
        Window window;
        MenuLayout layout;
        Point corner; // on the screen; of the bar: in its window
        int selected = none;
    };
    struct Spot {
        int level = none, item = none;
    };

    Level &last() { return levels_.back(); }
    bool isBar(const Level &level) const { return hasBar_ && &level == &levels_.front(); }
    Point cornerOf(const Level &level) const; // on the screen
    const MenuItem *itemOf(const Level &level, int index) const;
    Menu popupOf(const Level &level, int index) const;

    Spot at(Point screen) const;
    void select(size_t level, int item);
    void repaint(const Level &level, int item);
    bool open(size_t level, bool selectFirst);
    bool isStillThere(Menu popup);
    void closeFrom(size_t level);
    void showPopup(Level &level);
    void bringIntoView(Level &level, int item);
    void choose();
    void finish() { over_ = true; }
    void close(); // from outside
    void selectBox(bool fromMouse);

    void onMove(Point point);
    void onRelease(Point point);
    bool onKey(int key); // false: it may be a letter
    void onLetter(unsigned char letter);
    void step(int direction);
    void sideways(int direction);
    void announce(const Level &level, int item) const;

    Window owner_;
    bool hasBar_ = false;
    Rect box_; // of the system menu, in the window
    Rect keepOpen_;
    std::vector<Level> levels_;
    Point pointer_;
    bool moved_ = false, pressed_ = false; // since the menu was opened
    bool wasOpen_ = false, over_ = false, byMouse_ = false;
    uint32_t boxPressed_ = 0; // when, for the double click that closes the window
    struct Chosen {
        unsigned id;
        bool system;
    };
    std::optional<Chosen> chosen_;
    MenuSession *outer_;
};

} // namespace platform
