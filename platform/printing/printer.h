// The device behind the context of a printer: a surface as large as the printable area, on which everything
// draws as on the screen.
//
// Words with outlines are kept aside: on paper they are sharp at any size, and can be searched. The order of
// all that is drawn stays: before another call touches their place, they become pixels like the rest.
//
// Boxes and straight lines go into the file as shapes, below everything else. Pictures show the places where
// something else was drawn later, with all that lies there.
#pragma once

#include "platform/callback.h"
#include "platform/drawing/device.h"
#include "platform/drawing/real_font.h"
#include "platform/files.h"
#include "platform/pdf/pdf.h"
#include "platform/printing.h"
#include "platform/printing/setup.h"

#include <memory>
#include <string>
#include <vector>

namespace platform {

class Printer : public Device {
public:
    // Without its surface it only answers questions.
    Printer(const std::string &device, std::string port);
    ~Printer() override;

    int figure(int index) const override;
    bool takesLetters() const override { return isOnPage_; }
    void letters(Context &context, const PlacedLetters &letters) override;
    bool takesBoxes() const override { return isOnPage_; }
    void boxes(std::span<const PlainBox> boxes) override;

    Surface &page() { return page_; }
    PrinterFacts facts() const { return {paper_, offset_}; }

    int startDocument(std::string_view title);
    int startPage();
    int endPage();
    int endDocument();
    int abort(int reason = SP_APPABORT);

    Callback<bool()> mayGoOn;
    std::function<void()> whenPaperFails;

private:
    struct WaitingText {
        std::shared_ptr<RealFont> font;
        std::string text;
        std::vector<Point> places; // of the cells
        uint32_t pixel;            // of the page, as its colour is
        Rect cell;                 // of all of it
        Boxes clip;

        bool hasInk(const Rect &box) const;
    };

    void bringIn(const Rect &box);
    void draw(const WaitingText &text);
    std::vector<PlainBox> takeLinesOnTop();
    void putPictures();
    ColorRef colourOf(uint32_t pixel) const;
    void makeGray(const Rect &part);
    void markDrawn(const Rect &box);
    void clean();
    void forgetPage();
    void putText(const WaitingText &text);
    bool write(std::span<const std::byte> bytes);
    std::string nameOfFile() const;
    bool askForFile();
    bool deliver();
    bool giveTo(std::string_view program);

    const std::string port_;
    static constexpr int pixelsPerInch_ = 300;
    bool inColour_;
    Size paper_;
    Point offset_;
    Size printable_;

    Surface page_;
    struct Span {
        int from = 0, to = 0;
    };
    std::vector<Span> drawn_;          // of each row, what may not be white; empty before the first page
    std::vector<WaitingText> waiting_; // in their order
    std::vector<PlainBox> boxes_;      // likewise
    Boxes pictures_;                   // what these boxes don't show
    Rect touched_;                     // by the last call; it belongs to them unless it has drawn boxes
    bool isOnPage_ = false;

    std::unique_ptr<PdfFile> pdf_;
    bool hasPages_ = false;
    std::string title_, spoolFile_, file_; // where the pages are gathered, and where they are to go
    File spool_ = noFile;
    int failure_ = SP_ERROR; // why nothing more can be written
};

} // namespace platform
