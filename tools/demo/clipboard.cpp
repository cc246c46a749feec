// What lies on the clipboard, for other programs of the desktop as well: a picture and rich text. A click
// copies one of each.
#include "platform/clipboard.h"

#include "platform/bitmaps.h"
#include "platform/images.h"
#include "platform/memory.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "tools/demo/demo.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace demo {
namespace {

constexpr const char *className = "DemoClipboard";
constexpr int pictureWidth = 80, pictureHeight = 60;

// Registering the same name again gives the same number, so copying and painting can both ask for
// it here without sharing a variable.
unsigned richText() {
    return RegisterClipboardFormat("Rich Text Format");
}

// The clipboard owns the block once it has been set, so it is not freed here. The clipboard must
// be open and emptied by then.
void put(unsigned format, std::span<const std::byte> bytes) {
    const Block block = GlobalAlloc(GMEM_MOVEABLE, bytes.size());
    std::ranges::copy(bytes, blockBytes(block).begin());
    SetClipboardData(format, block.number());
}

void copyBoth(Window window) {
    // A row has 80 * 3 = 240 bytes, a multiple of 4 as bitmaps require, so no padding is needed.
    // Another width may need some.
    std::vector<std::byte> picture(sizeof(BITMAPINFOHEADER) + pictureWidth * pictureHeight * 3);
    BITMAPINFOHEADER header;
    header.biWidth = pictureWidth;
    header.biHeight = pictureHeight;
    header.biBitCount = 24;
    std::memcpy(picture.data(), &header, sizeof header);
    // Pixels are stored as blue, green, red. Starting 2 bytes after the header and going on by 3
    // sets just the red bytes; the others stay zero, which makes the picture pure red.
    for (size_t red = sizeof header + 2; red < picture.size(); red += 3) picture[red] = std::byte{0xFF};
    constexpr char words[] = "{\\rtf1 \\b bold words}";
    // Both contents are prepared before this, except for their blocks. If another program holds
    // the clipboard, nothing has changed yet.
    if (!OpenClipboard(window)) return;
    EmptyClipboard();
    put(CF_DIB, picture);
    // The array includes its terminating zero, which goes along: paint reads the block as a C
    // string.
    put(richText(), std::as_bytes(std::span(words)));
    CloseClipboard();
    InvalidateRect(window);
}

void paint(Window window) {
    PaintData data;
    const DeviceContext context = BeginPaint(window, data);
    if (OpenClipboard(window)) {
        // The blocks still belong to the clipboard: they are only read, and only until it is
        // closed.
        const std::span<const std::byte> picture = blockBytes(Block(GetClipboardData(CF_DIB)));
        // Without a picture that can be understood there are no facts, and nothing is drawn.
        // Source and target have the same size, so the picture is not stretched.
        if (const std::optional<DibFacts> facts = dibFacts(picture))
            StretchDIBits(context, 10, 10, facts->size.width, facts->size.height, 0, 0, facts->size.width,
                          facts->size.height, picture.subspan(facts->bitsOffset()), picture, DIB_RGB_COLORS,
                          SRCCOPY);
        const std::span<const std::byte> words = blockBytes(Block(GetClipboardData(richText())));
        // The rich text is not laid out: its source, with the control words, becomes the title of
        // the owner.
        if (!words.empty())
            SetWindowText(GetWindow(window, GW_OWNER), reinterpret_cast<const char *>(words.data()));
        CloseClipboard();
    }
    EndPaint(window, data);
}

LResult procedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_PAINT: paint(window); return 0;
    case WM_LBUTTONDOWN: copyBoth(window); return 0;
    case WM_ACTIVATE: InvalidateRect(window); break; // the user may bring something along
    default: break;
    }
    return DefWindowProc(window, message, wParam, lParam);
}

} // namespace

void openClipboard(Module instance, Window owner) {
    // A system colour serves as a background brush when 1 is added to its number, which keeps
    // colour 0 apart from no brush.
    RegisterClass({.name = className,
                   .procedure = procedure,
                   .module = instance,
                   .cursor = LoadCursor({}, IDC_ARROW),
                   .background = Brush(COLOR_WINDOW + 1)});
    CreateWindow(className, "Clipboard", WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_VISIBLE, 300, 200, 400, 300,
                 owner, 0, instance);
}

} // namespace demo
