/*
 * Draws the small shapes and texts that frames and controls share, and measures text for their
 * layout. Brushes come from one shared cache, which systemBrush refreshes when a system colour has
 * changed; the bevels, outlines and arrows all fill through it. Functions that select an object
 * into a context put the old one back before they return, and Measuring does so for a borrowed
 * screen context when it goes out of scope.
 */
#include "platform/frames/look.h"

#include "platform/bitmaps.h"
#include "platform/machine.h"
#include "platform/painting.h"
#include "platform/text.h"

#include <array>

namespace platform {

namespace {

struct SystemBrushes {
    struct Entry {
        // No system colour has this value, so the first request for an entry creates its brush.
        ColorRef colour = CLR_INVALID;
        Brush brush;
    };
    std::array<Entry, COLOR_3DLIGHT + 1> entries;
    Brush everyOtherPixel;
};

// Where the display has no gray, every other pixel of a grayed text is left out.
Brush everyOtherPixel() {
    Brush &brush = shared<SystemBrushes>().everyOtherPixel;
    if (!brush) {
        std::array<std::byte, 16> rows{};
        // Rows of a monochrome bitmap are padded to 16 bits: the 8 pixels fill the first byte and
        // the second stays 0. Alternating 0x55 and 0xAA shifts each row by one pixel, which makes
        // a checkerboard.
        for (size_t y = 0; y < 8; ++y) rows[y * 2] = std::byte(y % 2 ? 0xAA : 0x55);
        const Bitmap bitmap = CreateBitmap(8, 8, 1, 1, rows);
        brush = CreatePatternBrush(bitmap);
        DeleteObject(bitmap);
    }
    return brush;
}

constexpr uint32_t patternOrDestination = 0x00FA0089;

} // namespace

// The cache keeps ownership, so callers must not delete the brush. Nor should they store it: after
// a colour change the next call for that colour deletes the old one. A number outside the table
// makes at() throw.
Brush systemBrush(int colour) {
    SystemBrushes::Entry &entry = shared<SystemBrushes>().entries.at(static_cast<size_t>(colour));
    if (const ColorRef now = GetSysColor(colour); now != entry.colour) {
        DeleteObject(entry.brush);
        entry = {now, CreateSolidBrush(now)};
    }
    return entry.brush;
}

void drawBevel(DeviceContext context, Rect &box, int width, bool sunken) {
    const Brush light = systemBrush(sunken ? COLOR_BTNSHADOW : COLOR_BTNHIGHLIGHT);
    const Brush shadow = systemBrush(sunken ? COLOR_BTNHIGHLIGHT : COLOR_BTNSHADOW);
    for (; width > 0 && !IsRectEmpty(box); --width, InflateRect(box, -1, -1)) {
        // Shadow takes the full bottom and right edges; the light lines stop one pixel short, so
        // the top right and bottom left corners are shadow. Each round then moves the box in by
        // one pixel.
        FillRect(context, {box.left, box.bottom - 1, box.right, box.bottom}, shadow);
        FillRect(context, {box.right - 1, box.top, box.right, box.bottom}, shadow);
        FillRect(context, {box.left, box.top, box.right - 1, box.top + 1}, light);
        FillRect(context, {box.left, box.top, box.left + 1, box.bottom - 1}, light);
    }
}

void drawOutline(DeviceContext context, Rect &box, int colour) {
    FrameRect(context, box, systemBrush(colour));
    InflateRect(box, -1, -1);
}

void drawArrow(DeviceContext context, const Rect &box, Direction direction, int colour) {
    const bool upright = direction == Direction::up || direction == Direction::down;
    // A quarter of the shorter side, from 2 to 4: a box of 14 by 14 gets 3 rows, which are 1, 3
    // and 5 pixels broad.
    const int size = std::clamp(std::min(box.width(), box.height()) / 4, 2, 4); // rows of the triangle
    const int depth = upright ? box.height() : box.width(), breadth = upright ? box.width() : box.height();
    const int first = (depth - size) / 2, middle = (breadth - 1) / 2;
    const Brush brush = systemBrush(colour);
    for (int row = 0; row < size; ++row) {
        const bool fromTip = direction == Direction::up || direction == Direction::left;
        // Rows are drawn from the top or left, so an arrow pointing down or right starts with its
        // broad end: half is 2, 1, 0 for 3 rows.
        const int half = fromTip ? row : size - 1 - row;
        const Rect line = upright ? Rect{middle - half, first + row, middle + half + 1, first + row + 1}
                                  : Rect{first + row, middle - half, first + row + 1, middle + half + 1};
        FillRect(context,
                 {box.left + line.left, box.top + line.top, box.left + line.right, box.top + line.bottom},
                 brush);
    }
}

// Gives 0 by 0 when the handle names no bitmap, so that drawBitmap copies nothing.
Size bitmapSize(Bitmap bitmap) {
    BITMAP facts;
    if (GetObject(bitmap, sizeof facts, &facts) != sizeof facts) return {}; // the number of something else
    return {facts.bmWidth, facts.bmHeight};
}

void drawBitmap(DeviceContext context, Bitmap bitmap, Point corner) {
    const DeviceContext memory = CreateCompatibleDC(context);
    const Bitmap old = SelectObject(memory, bitmap);
    const Size size = bitmapSize(bitmap);
    // A bitmap of two colours takes those of the context, but not where the display has no more itself.
    const bool onBlack =
        GetDeviceCaps(context, BITSPIXEL) == 1 && GetNearestColor(context, GetBkColor(context)) == 0;
    BitBlt(context, corner.x, corner.y, size.width, size.height, memory, 0, 0,
           onBlack ? NOTSRCCOPY : SRCCOPY);
    // The bitmap must be out of the context before drawSystemBitmap can delete it.
    SelectObject(memory, old);
    DeleteDC(memory);
}

void drawSystemBitmap(DeviceContext context, int id, const Rect &box) {
    const Bitmap bitmap = LoadBitmap({}, id);
    const Size size = bitmapSize(bitmap);
    // A bitmap larger than the box gets a negative offset and sticks out evenly on both sides.
    drawBitmap(context, bitmap,
               {box.left + (box.width() - size.width) / 2, box.top + (box.height() - size.height) / 2});
    DeleteObject(bitmap);
}

void drawLabel(DeviceContext context, std::string_view text, Rect box, int format, bool enabled) {
    if (enabled) {
        DrawText(context, text, box, format);
        return;
    }
    const ColorRef gray = GetSysColor(COLOR_GRAYTEXT);
    // A gray of 0 means the display has none. The text colour is then set to itself, so `old` is
    // valid for the restore at the end in both cases.
    const ColorRef old = SetTextColor(context, gray ? gray : GetTextColor(context));
    DrawText(context, text, box, format);
    if (!gray) {
        const Selected pattern(context, everyOtherPixel());
        // Combined by OR, the pattern turns its set pixels white and leaves the others. It covers
        // the whole box, not just the letters.
        PatBlt(context, box.left, box.top, box.width(), box.height(), patternOrDestination);
    }
    SetTextColor(context, old);
}

Size labelSize(DeviceContext context, std::string_view text, int format) {
    Rect box;
    DrawText(context, text, box, format | DT_CALCRECT);
    return box.size();
}

// Handles one word per round and measures it alone; breaking between words is left to DrawText. At
// least one character is consumed each time, so the loop ends even for a width of 0.
std::string withLongWordsCut(DeviceContext context, std::string_view text, int width) {
    std::string result;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of(" \t\r\n"), text.size());
        // No character is narrower than a pixel, and a line holds at least one.
        size_t fits = std::min(end, static_cast<size_t>(std::max(width, 1)));
        while (fits > 1 && GetTextExtent(context, text.substr(0, fits)).width > width) --fits;
        if (fits < end) {
            // If 12 characters of "C:\DOCS\LETTER.TXT" fit, the last backslash among them is at 7,
            // so "C:\DOCS\" stays and "LETTER.TXT" follows. A backslash at 0 is no place to cut,
            // as it would stand alone.
            const size_t name = text.substr(0, fits).rfind('\\');
            if (name != text.npos && name > 0) fits = name + 1;
            result.append(text.substr(0, fits)) += '\n';
        } else {
            // The blank or line break after the word is copied with it; at the end of the text
            // there is none.
            fits = std::min(end + 1, text.size());
            result += text.substr(0, fits);
        }
        text.remove_prefix(fits);
    }
    return result;
}

int captionWidth(std::string_view title) {
    return labelSize(Measuring(), title, DT_SINGLELINE | DT_NOPREFIX).width + 3 * GetSystemMetrics(SM_CXSIZE);
}

// Doubled ampersands are skipped as a pair: "Save && E&xit" gives 'x'. An "&" at the very end has
// no letter and gives 0.
unsigned char accessKey(std::string_view text) {
    for (size_t i = 0; i + 1 < text.size(); ++i) {
        if (text[i] != '&') continue;
        if (text[i + 1] != '&') return AnsiLower(static_cast<unsigned char>(text[i + 1]));
        ++i;
    }
    return 0;
}

// `context_` is declared before `old_` and so is initialised first, which the call of SelectObject
// relies on.
Measuring::Measuring(Font font)
    : context_(GetDC({})), old_(SelectObject(context_, font ? font : GetStockObject(SYSTEM_FONT))) {}

Measuring::~Measuring() {
    SelectObject(context_, old_);
    ReleaseDC({}, context_);
}

TEXTMETRIC Measuring::metrics() const {
    TEXTMETRIC metrics;
    GetTextMetrics(context_, metrics);
    return metrics;
}

} // namespace platform
