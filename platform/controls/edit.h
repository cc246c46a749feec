// The EDIT control: one line or several, with a selection between the anchor and the caret.
#pragma once

#include "platform/controls.h"
#include "platform/controls/control.h"
#include "platform/controls/edit_text.h"

#include <optional>
#include <string>
#include <string_view>

namespace platform {

class Edit : public Control {
public:
    using Control::Control;
    LResult handle(unsigned message, WParam wParam, LParam lParam) override;

private:
    static constexpr int usualLimit = 32000;
    struct Range {
        int start, end;
        bool empty() const { return start == end; }
    };
    // One step back: what stood in the place of `inserted` characters.
    struct Undo {
        int start = 0, inserted = 0;
        std::string removed;
        bool known = false;
    };

    bool isMultiline() const { return style() & ES_MULTILINE; }
    bool wraps() const { return isMultiline() && !(style() & (ES_AUTOHSCROLL | WS_HSCROLL)); }
    Range selection() const { return {std::min(anchor_, caret_), std::max(anchor_, caret_)}; }

    void create();
    void setText(const char *text);
    void layOut();
    void setRect(const Rect *rect);

    // Changes by the user; refused changes make a sound.
    void insert(std::string_view text);
    void erase(int start, int end);
    void change(Range range, std::string_view text);
    bool hasRoom(Range range, std::string_view text);
    bool fits() const;
    void remember(Range range, std::string_view text);
    void undo();
    bool copy() const;
    void paste();

    void select(int anchor, int caret, bool scroll = true);
    void moveCaret(int position); // with Shift the selection grows
    void moveLines(int lines);
    void scrollTo(int line, int x);
    void scrollToCaret();
    void placeCaret();
    void showBars();
    void scrolled(int bar, int code, int position);

    int rowHeight() const { return metrics_.tmHeight; }
    int rows() const { return std::max(rect_.height() / std::max(rowHeight(), 1), 1); }
    int lineCount() const { return static_cast<int>(text_.lines().size()); }
    int leftOf(int line) const; // where the line begins in the client area
    int positionAt(Point client) const;
    void redrawLines(int first, int last) const;

    bool key(int code);
    void character(unsigned char code);
    bool isTracking() const { return GetCapture() == window(); } // somebody may have taken the mouse away
    void track(Point point);
    LResult dialogCode(WParam key) const;
    LResult getLine(int line, char *buffer) const;
    void paint(DeviceContext context, const Rect &damaged) override;
    void paintLine(DeviceContext context, int line, Point corner) const;
    void drawText(DeviceContext context, int x, int y, int start, int end, int lineStart) const;
    void fontChanged() override { layOut(); }

    EditText text_;
    TEXTMETRIC metrics_;
    Rect rect_; // where the text shows, in the client area
    bool ownRect_ = false;
    int anchor_ = 0, caret_ = 0;
    int top_ = 0, left_ = 0;  // first line and pixels that are scrolled away
    std::optional<int> goal_; // the distance from the left that moving up and down keeps
    int limit_ = usualLimit;
    bool modified_ = false;
    Undo undo_;
};

} // namespace platform
