// Pages as a PDF file. This is a module of its own, the only one that uses cairo: the driver of the printer
// (platform/printing), which is loaded when a job begins.
#pragma once

#include "platform/boxes.h"
#include "platform/colours.h"
#include "platform/surface.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Words in one font and colour. Places are pixels of the page.
struct PdfText {
    struct Letter {
        unsigned glyph; // its number in the font
        char character; // for whoever searches the file
        Point place;    // on the baseline
    };
    std::string fontFile;
    int size = 0; // pixels of the em square
    ColorRef colour = 0;
    std::vector<Letter> letters;
    std::span<const Rect> clip; // empty: all of it shows
};

class PdfFile {
public:
    virtual ~PdfFile() = default;

    // `offset`: where the pixel (0, 0) of all that follows lies on the paper.
    virtual void beginPage(Size paper, int pixelsPerInch, Point offset) = 0;
    virtual void box(const Rect &box, ColorRef colour) = 0;
    virtual void picture(const Surface &page, const Rect &part) = 0;
    virtual void text(const PdfText &text) = 0;
    virtual void endPage() = 0;
    virtual bool finish() = 0; // false: not all of it could be made
};

// The entry OPENPDF of the module. `write` takes the file piece by piece, and answers false when it can't.
using OpenPdf = std::unique_ptr<PdfFile>(const std::string &title,
                                         const std::function<bool(std::span<const std::byte>)> &write);

// The entry DEVICEMODE (DeviceMode in platform/printing.h).
bool askForSetup(Window owner, Module driver, const std::string &device, const std::string &port);

} // namespace platform
