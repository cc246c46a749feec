// The printer that the user has chosen, and what its sheets have room for.
#pragma once

#include "app/print/settings.h"
#include "platform/geometry.h"
#include "platform/handles.h"

#include <string>

namespace app {

// A printer as WIN.INI names it.
struct PrinterName {
    std::string device, driver, port;

    static PrinterName chosen(); // empty: there is none
    static PrinterName from(const std::string &text);
};

// By its name, driver and port; empty: none. False, and nothing changed: there is no such printer.
bool choosePrinter(const std::string &text);

// Open for as long as it lives. All lengths are pixels of the printer, unless said otherwise.
class OpenPrinter {
public:
    enum Purpose { information, printing };
    // Tells the user when it can't be had.
    explicit OpenPrinter(Purpose purpose);
    virtual ~OpenPrinter();
    OpenPrinter(const OpenPrinter &) = delete;
    OpenPrinter &operator=(const OpenPrinter &) = delete;

    explicit operator bool() const { return static_cast<bool>(context); }

    platform::DeviceContext context;
    platform::DeviceContext target; // what is drawn on: the same, or a picture of the sheet

    // As the calls of platform/printing.h.
    virtual int startSheet() const;
    virtual int endSheet() const;
    // Where the first page, or group of a report, lies on the sheet that has begun: page units, from the
    // first printable pixel on. For whoever wants to show it.
    virtual void hearPlace(const platform::Rect &) const {}

    platform::Size paper, printable, pixelsPerInch;
    platform::Point offset; // of the printable area on the paper
    bool inColor = true;
    bool outlinesOnly = false; // of pages, for whoever only wants to see where they stand

    bool isPortrait() const {
        return paper.width / pixelsPerInch.width < paper.height / pixelsPerInch.height;
    }

    // From page units and back.
    int across(int length) const { return static_cast<int>(int64_t{length} * pixelsPerInch.width / 1440); }
    int down(int length) const { return static_cast<int>(int64_t{length} * pixelsPerInch.height / 1440); }
    int unitsAcross(int pixels) const {
        return static_cast<int>(int64_t{pixels} * 1440 / pixelsPerInch.width);
    }
    int unitsDown(int pixels) const {
        return static_cast<int>(int64_t{pixels} * 1440 / pixelsPerInch.height);
    }

    PrintMargins margins() const; // that the printer can't reach, in page units

    // What the margins in force leave of the sheet, from the first printable pixel on.
    platform::Rect room(const data::PrintSettings &settings) const;
};

} // namespace app
