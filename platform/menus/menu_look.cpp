/*
 * Measures the items of bars and popups, places them in rows or columns of boxes and paints them
 * there. Layout and painting meet by index: box i belongs to item i, counted from the menu's
 * corner, and painting shifts it by the corner in the context. An item drawn by its owner is
 * measured with WM_MEASUREITEM and painted with WM_DRAWITEM. Both messages run the owner's code,
 * so the loops go over a copy of the items.
 */
#include "platform/menus/menu_look.h"

#include "platform/bitmaps.h"
#include "platform/frames/look.h"
#include "platform/monitors.h"

#include <algorithm>

namespace platform {

namespace {

constexpr int side = 8;        // left and right of a text in a bar
constexpr int checkWidth = 18; // left of the texts of a popup
constexpr int arrowWidth = 18; // right of them
constexpr int keyGap = 16;

struct Label {
    std::string_view name, key; // "&Open" and "Ctrl+O"
    // Both parts are views into the item's text, so the item must outlive the label. Only the
    // first tab divides; without one the whole text is the name and the key stays empty.
    explicit Label(const MenuItem &item) {
        const std::string_view text = item.content.text();
        const size_t tab = text.find('\t');
        name = text.substr(0, tab);
        if (tab != text.npos) key = text.substr(tab + 1);
    }
};

// Without the margins.
Size contentSize(DeviceContext context, Window owner, const MenuItem &item) {
    if (item.is(MF_OWNERDRAW)) {
        // Width and height start at 0 and stay so unless the message's handler fills them in.
        MeasureItem measure{ODT_MENU, 0, item.id, 0, 0, item.content.value()};
        SendMessage(owner, WM_MEASUREITEM, 0, &measure);
        return {measure.width, measure.height};
    }
    if (item.is(MF_BITMAP)) return bitmapSize(item.content.bitmap());
    // Only the name counts here; layOutPopup measures the key texts, since they share a place in
    // each column.
    return {labelSize(context, Label(item).name).width, GetSystemMetrics(SM_CYMENU)};
}

void drawByOwner(const MenuPainting &painting, const MenuItem &item, const Rect &box, bool selected) {
    unsigned state = selected ? ODS_SELECTED : 0;
    if (item.is(MF_GRAYED)) state |= ODS_GRAYED;
    if (item.is(MF_DISABLED)) state |= ODS_DISABLED;
    if (item.is(MF_CHECKED)) state |= ODS_CHECKED;
    DrawItem draw{ODT_MENU,         0,     item.id,
                  ODA_DRAWENTIRE,   state, Window(painting.menu.number()),
                  painting.context, box,   item.content.value()};
    SendMessage(painting.owner, WM_DRAWITEM, 0, &draw);
}

void paintItem(const MenuPainting &painting, const MenuItem &item, size_t index, bool selected) {
    const DeviceContext context = painting.context;
    // The index must lie within the layout; paintMenu sees to that.
    Rect box = painting.layout.items[index];
    OffsetRect(box, painting.corner.x, painting.corner.y);
    if (item.is(MF_OWNERDRAW)) {
        drawByOwner(painting, item, box, selected);
        return;
    }
    if (item.is(MF_SEPARATOR)) {
        const int middle = (box.top + box.bottom) / 2;
        FillRect(context, {box.left, middle, box.right, middle + 1}, systemBrush(COLOR_MENUTEXT));
        return;
    }
    const int ink = selected ? COLOR_HIGHLIGHTTEXT : COLOR_MENUTEXT;
    const int paper = selected ? COLOR_HIGHLIGHT : COLOR_MENU;
    SetTextColor(context, GetSysColor(ink));
    SetBkColor(context, GetSysColor(paper));
    // Other items need no fill, as paintMenu has already laid the menu color under all of them.
    if (selected) FillRect(context, box, systemBrush(paper));

    Rect text = box;
    if (painting.isBar) {
        text.left += side;
    } else {
        text.left += checkWidth;
        if (item.is(MF_CHECKED))
            drawSystemBitmap(context, OBM_CHECK, {box.left, box.top, box.left + checkWidth, box.bottom});
        if (item.is(MF_POPUP))
            drawArrow(context, {box.right - arrowWidth, box.top, box.right, box.bottom}, Direction::right,
                      ink);
    }
    if (item.is(MF_BITMAP)) {
        drawBitmap(context, item.content.bitmap(), text.topLeft());
        return;
    }
    const Label label(item);
    // A selected gray item is drawn as if enabled, and its gray comes from the text color instead.
    // Where that gray is 0, the highlight text color set above stays.
    const bool enabled = !item.is(MF_GRAYED) || selected;
    const ColorRef gray = GetSysColor(COLOR_GRAYTEXT); // black on a monochrome display
    if (item.is(MF_GRAYED) && selected && gray) SetTextColor(context, gray);
    drawLabel(context, label.name, text, DT_SINGLELINE | DT_VCENTER, enabled);
    if (!label.key.empty() && !painting.isBar) { // a bar has no room for it
        // Key texts are stored from the menu's corner, not from the item's box, so the corner is
        // added here. DT_NOPREFIX lets an & in them show as it is.
        text.left = painting.corner.x + painting.layout.keyTexts[index];
        drawLabel(context, label.key, text, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX, enabled);
    }
}

} // namespace

int MenuLayout::itemAt(Point point) const {
    // PtInRect leaves out the right and bottom edges, so a point on the border of two neighbors
    // belongs to the later one: with boxes 0 to 40 and 40 to 90, x = 40 hits the second.
    const auto found = std::ranges::find_if(items, [&](const Rect &box) { return PtInRect(box, point); });
    return found == items.end() ? -1 : static_cast<int>(found - items.begin());
}

MenuLayout layOutBar(Menu menu, Window owner, int width) {
    MenuLayout layout;
    const MenuRecord *record = findMenu(menu);
    if (!record) return layout;
    const std::vector<MenuItem> items = record->items; // the owner may change the menu when it is asked
    const Measuring context;
    const int row = GetSystemMetrics(SM_CYMENU);
    Point corner;
    for (const MenuItem &item : items) {
        // Items go from left to right until the next would pass the width. With width 200 and
        // items of 90, 80 and 60, the first two end at 170 and the third starts a new row, since
        // 230 is too far. The first item of a row never wraps, so one wider than the bar still
        // gets a row.
        const int itemWidth = contentSize(context, owner, item).width + 2 * side;
        const bool wraps =
            corner.x && (corner.x + itemWidth > width || item.is(MF_MENUBREAK | MF_MENUBARBREAK));
        if (wraps) corner = {0, corner.y + row};
        layout.items.push_back({corner.x, corner.y, corner.x + itemWidth, corner.y + row});
        corner.x += itemWidth;
    }
    // From the first help item on, the last row stands at the right.
    const auto help = std::ranges::find_if(items, [](const MenuItem &item) { return item.is(MF_HELP); });
    // Here corner.x is the used width of the last row: with 220 of 300 used, the boxes move right
    // by 80. An overfull row stays where it is.
    for (auto item = help; item != items.end(); ++item) {
        Rect &box = layout.items[static_cast<size_t>(item - items.begin())];
        if (box.top == corner.y) OffsetRect(box, std::max(width - corner.x, 0), 0);
    }
    // A live menu without items still takes one row and its line.
    layout.size = {width, corner.y + row + GetSystemMetrics(SM_CYBORDER)};
    return layout;
}

MenuLayout layOutPopup(Menu menu, Window owner) {
    MenuLayout layout;
    const MenuRecord *record = findMenu(menu);
    if (!record) return layout;
    const std::vector<MenuItem> items = record->items;
    const Measuring context;
    const int border = GetSystemMetrics(SM_CXBORDER);
    layout.keyTexts.resize(items.size());

    const int room = roomAround(owner).height() - border;
    int left = border, bottom = border;
    for (size_t first = 0; first < items.size();) {
        // A column ends before the next break, or at the end of the screen.
        int names = 0, keys = 0, end = border;
        std::vector<int> heights;
        size_t last = first;
        // The test `last > first` gives each column at least one item, so the outer loop moves on
        // even when an item is taller than the screen. With border 1, rows of 20 and room for 100,
        // four items end at 81 and the fifth, ending at 101, begins the next column. It is
        // measured again there, so an owner may be asked twice for it.
        for (; last < items.size(); ++last) {
            const MenuItem &item = items[last];
            const Size size = item.is(MF_SEPARATOR) ? Size{0, GetSystemMetrics(SM_CYMENU) / 2}
                                                    : contentSize(context, owner, item);
            end += size.height;
            if (last > first && (item.is(MF_MENUBREAK | MF_MENUBARBREAK) || end > room)) break;
            heights.push_back(size.height);
            names = std::max(names, size.width);
            if (item.is(MF_SEPARATOR)) continue;
            if (const Label label(item); !label.key.empty())
                keys = std::max(keys, labelSize(context, label.key, DT_SINGLELINE | DT_NOPREFIX).width);
        }
        // Key texts of a column begin at one place, behind its widest name. With left 1, names 60
        // and keys 40 they begin at 95 and the column ends at 153; without keys it ends at 97.
        const int keyText = left + checkWidth + names + keyGap;
        const int right = (keys ? keyText + keys : left + checkWidth + names) + arrowWidth;
        int top = border;
        // Boxes can be made only now, because each spans the full column, whose width depends on
        // all its items.
        for (size_t i = first; i < last; ++i) {
            layout.items.push_back({left, top, right, top + heights[i - first]});
            layout.keyTexts[i] = keyText;
            top += heights[i - first];
        }
        left = right;
        bottom = std::max(bottom, top);
        first = last;
    }
    layout.size = {left + border, bottom + border};
    return layout;
}

void paintMenu(const MenuPainting &painting) {
    const MenuRecord *record = findMenu(painting.menu);
    if (!record) return;
    const std::vector<MenuItem> items = record->items; // drawing by the owner may change the menu
    const DeviceContext context = painting.context;
    const Size size = painting.layout.size;
    Rect box{painting.corner.x, painting.corner.y, painting.corner.x + size.width,
             painting.corner.y + size.height};
    // The line takes the lowest pixel row and `--box.bottom` cuts it off the box: a bar from 0 to
    // 21 gets its line at 20, and the menu color below fills 0 to 20.
    if (painting.isBar)
        FillRect(context, {box.left, --box.bottom, box.right, box.bottom + 1},
                 systemBrush(COLOR_WINDOWFRAME));
    else
        drawOutline(context, box);
    FillRect(context, box, systemBrush(COLOR_MENU));

    const Selected font(context, GetStockObject(SYSTEM_FONT));
    const int oldMode = SetBkMode(context, TRANSPARENT);
    // The menu may have changed since it was laid out, so both lengths bound the loop.
    for (size_t i = 0; i < items.size() && i < painting.layout.items.size(); ++i) {
        paintItem(painting, items[i], i, static_cast<int>(i) == painting.selected);
        // The line runs the full height at the left edge of the item's box. Item 0 has no column
        // before it and gets none.
        if (!painting.isBar && i && items[i].is(MF_MENUBARBREAK)) {
            const int x = painting.corner.x + painting.layout.items[i].left;
            FillRect(context, {x, box.top, x + 1, box.bottom}, systemBrush(COLOR_MENUTEXT));
        }
    }
    SetBkMode(context, oldMode);
}

} // namespace platform
