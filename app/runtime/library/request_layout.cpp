/*
 * Sizes a dialog to its words and centres it in the room around it. The font of the text control
 * measures both the captions and the text. The row of buttons is settled first, because its width
 * is the starting point for the shape of the text block. That block is then widened, given rows
 * for line breaks and cut to the screen before any window moves. Heights are estimated from
 * widths, as no text is wrapped here.
 */
#include "app/runtime/library/request_layout.h"

#include "platform/dialogs.h"
#include "platform/drawing_objects.h"
#include "platform/fonts.h"
#include "platform/monitors.h"
#include "platform/painting.h"
#include "platform/windows.h"

#include <algorithm>
#include <string>

namespace app {
namespace {

using platform::Window;
using std::string_view;

// Measures in the font of a control.
class Ruler {
public:
    explicit Ruler(Window control) : control_(control), context_(GetDC(control)) {
        // A fresh device context holds the system font; without the control's own, the widths
        // would not match what it draws.
        SelectObject(context_,
                     platform::Font(platform::MessageValue(SendMessage(control, platform::WM_GETFONT))));
    }
    ~Ruler() { ReleaseDC(control_, context_); }
    Ruler(const Ruler &) = delete;
    Ruler &operator=(const Ruler &) = delete;

    int width(string_view text) const { return GetTextExtent(context_, text).width; }

private:
    Window control_;
    platform::DeviceContext context_;
};

// Longest by count of characters, not by measured width. Of equally long words the first one wins,
// and doubled spaces yield empty words that never do.
string_view longestWord(string_view text) {
    string_view longest;
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find(' ', at), text.size());
        if (end - at > longest.size()) longest = text.substr(at, end - at);
        at = end + 1;
    }
    return longest;
}

struct Block {
    int width, rows;
};
// `total` is the width of everything when it stands in one line.
Block blockFor(int total, int rowWidth, int lineHeight) {
    // With a total of 1000, a row of 300 and lines of 15 this starts at 5 rows of 200. As 4 * 15 *
    // 4 = 240 >= 200, it goes to 4 rows of 250, where 180 < 250 ends the loop. The width returned
    // lies halfway between 250 and 1000 / 3 = 333: 291.
    int rows = total / rowWidth + 2, width = total / rows;
    for (; rows > 1 && 4 * lineHeight * (rows - 1) >= width; width = total / rows) --rows;
    rows = std::max(rows, 2);
    const int wider = total / (rows - 1);
    return {(wider - width) / 2 + width, rows};
}

} // namespace

void layOutRequest(Window dialog, int textControl, int firstButton, int buttons) {
    const std::string text = platform::GetDlgItemText(dialog, textControl);
    const Ruler ruler(GetDlgItem(dialog, textControl));
    const platform::MessageValue systemFont = platform::GetDialogBaseUnits();
    const int unit = systemFont.lo(), line = systemFont.hi() - 1, gap = 2 * unit;
    const platform::Rect room = platform::roomAround(dialog);
    const platform::Size screen = room.size();

    int button = 42 * unit / 4;
    for (int i = 0; i < buttons; ++i)
        button = std::max(button, ruler.width(platform::GetDlgItemText(dialog, firstButton + i)) + gap);
    const auto rowOf = [&] { return (buttons - 1) * gap + buttons * button; };
    // For 3 buttons, a unit of 8 and a screen of 640 a button gets 213 - 24 = 189. The row is then
    // 599, and with the 5 units added below the dialog still fits.
    if (rowOf() + 5 > screen.width) button = screen.width / buttons - 3 * unit;
    const int row = rowOf();

    const int least = 35 * unit, breaks = static_cast<int>(std::ranges::count(text, '\n'));
    // A line break may waste the rest of its line, so each counts as a full row of buttons.
    Block block = blockFor(breaks * row + ruler.width(text) + least, row, line);
    block.width = std::max({block.width, least, ruler.width(longestWord(text))});
    // The breaks were counted with the narrower row. For a row of 200, a block of 300 and 3
    // breaks, 100 * 3 / 300 + 1 = 2 rows are added.
    if (row < block.width) block.rows += breaks ? (block.width - row) * breaks / block.width + 1 : 0;
    int height = block.rows * line;
    if (screen.width < 4 * unit + block.width) {
        block.width = screen.width - 4 * unit;
        height += line;
    }
    // Five lines stay reserved for the buttons, the gaps and the frame of the dialog.
    height = std::min(height, screen.height - 5 * line);

    const int width = std::min(std::max(block.width, row) + 5 * unit, screen.width);
    const int all = std::min(height + 5 * line, screen.height);
    MoveWindow(dialog, room.left + (screen.width - width) / 2, room.top + (screen.height - all) / 2, width,
               all, false);
    MoveWindow(GetDlgItem(dialog, textControl), gap, 6 * line / 8, block.width, height, false);
    for (int i = 0; i < buttons; ++i)
        MoveWindow(GetDlgItem(dialog, firstButton + i), (width - row) / 2 + (gap + button) * i - 1,
                   height + line, button, 3 * line / 2, false);
}

} // namespace app
