// The LISTBOX control, which is also the list of a combo box.
//
// Where the two differ, `combo_` names the combo box: its notifications go there, and questions about
// owner-drawn items are asked of its parent in its name.
#pragma once

#include "platform/controls.h"
#include "platform/controls/control.h"

#include <string>
#include <vector>

namespace platform {

class ListBox : public Control {
public:
    using Control::Control;
    LResult handle(unsigned message, WParam wParam, LParam lParam) override;

private:
    static constexpr unsigned scrollTimer = 1;
    struct Item {
        std::string text;
        MessageValue data;
        bool selected = false;
        int height = 0; // LBS_OWNERDRAWVARIABLE
    };

    bool has(uint32_t bit) const { return style() & bit; }
    bool isOwnerDrawn() const { return has(LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE); }
    bool hasTexts() const { return !isOwnerDrawn() || has(LBS_HASSTRINGS); }
    bool isMultiple() const { return has(LBS_MULTIPLESEL | LBS_EXTENDEDSEL); }
    int count() const { return static_cast<int>(items_.size()); }
    bool holds(int64_t index) const { return index >= 0 && index < count(); }
    Item &at(int index) { return items_[static_cast<size_t>(index)]; }
    const Item &at(int index) const { return items_[static_cast<size_t>(index)]; }

    // list_box.cpp: the items
    void create(const CreateData &data);
    LResult add(LParam text);
    LResult insert(int index, LParam text);
    LResult remove(int index);
    void clear();
    Item itemFor(LParam text) const;                 // what a message brings: a text, or data of the owner's
    int compare(const Item &a, const Item &b) const; // below 0, 0, above 0; may ask the owner
    int find(int after, LParam text, bool whole) const;
    LResult getText(int index, char *buffer) const;

    // Questions to the owner.
    Window owner() const override { return combo_ ? GetParent(combo_) : parent(); }
    Window self() const { return combo_ ? combo_ : window(); }
    // The list of a combo box that opens: it holds the mouse until it closes. Others always show.
    bool isDropDown() const { return combo_ && parent() != combo_; }
    unsigned ownerType() const { return combo_ ? ODT_COMBOBOX : ODT_LISTBOX; }
    int ownerId() const { return static_cast<int>(GetWindowLong(self(), GWW_ID)); }
    int askHeight(int index, MessageValue data);
    void tell(int notification) const;

    // list_box_input.cpp: selection by the user
    int current() const; // of a single selection
    void setCaret(int index);
    void select(int index);
    void setSelected(int index, bool selected);
    void selectRange(int first, int last, bool selected);
    void moveTo(int index, bool extend);
    bool key(int code);
    bool letter(unsigned char code);
    // What a combo box hands on counts wherever the mouse is held.
    bool isTracking() const { return tracking_ && (combo_ || GetCapture() == window()); }
    void press(Point point, bool doubled);
    void drag(Point point);
    void release(Point point);
    int step(int code) const; // how far a key moves

    // list_box_view.cpp: place and look
    void layOut();
    bool showWholeLines(); // true: the window got another height
    int itemHeight(int index) const;
    Rect itemRect(int index) const;
    int itemAt(Point point) const;  // the nearest one; -1 for an empty list
    int visibleFrom(int top) const; // how many items show from there on
    int lastTop() const;
    int rows() const;
    void setTop(int top);
    void show(int index);
    void showBars();
    void scrolled(int code, int position);
    void redrawItem(int index) const;
    void changed();
    void paint(DeviceContext context, const Rect &damaged) override;
    void paintItem(DeviceContext context, int index, const Rect &box);
    void drawTabbed(DeviceContext context, std::string_view text, const Rect &box) const;
    void fontChanged() override { layOut(); }

    std::vector<Item> items_;
    Window combo_;
    int caret_ = 0, anchor_ = 0, top_ = 0;
    int height_ = 0, columnWidth_ = 0;    // of an item
    int givenHeight_ = 0, cutHeight_ = 0; // of the window: as somebody wanted it, and with whole lines only
    std::vector<int> tabStops_;           // pixels
    bool tracking_ = false, changed_ = false, dragSelects_ = true;
    bool redraws_ = true;   // changes show at once
    bool heldBack_ = false; // by WM_SETREDRAW
    bool wantsBar_ = false;
};

} // namespace platform
