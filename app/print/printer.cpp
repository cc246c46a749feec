/*
 * Turns the device entry of WIN.INI into an open printer with its measures, and works out from
 * them what room a sheet has. The entry is read anew for each OpenPrinter, so a choice made by
 * choosePrinter counts from the next one on.
 */
#include "app/print/printer.h"

#include "app/shell/dialogs/boxes.h"
#include "platform/contexts.h"
#include "platform/ini.h"
#include "platform/printing.h"

#include <algorithm>
#include <array>
#include <optional>

namespace app {

using platform::Rect;

PrinterName PrinterName::from(const std::string &text) {
    std::array<std::string, 3> parts;
    size_t from = 0;
    for (std::string &part : parts) {
        // The last part takes all that is left, commas too: "PDF,QVPDF,C:\a.pdf" gives device PDF,
        // driver QVPDF and port C:\a.pdf. Missing parts stay empty, and from never passes the end
        // of the text, where substr would throw.
        const size_t comma = &part == &parts.back() ? text.npos : text.find(',', from);
        part = text.substr(from, comma == text.npos ? comma : comma - from);
        if (comma == text.npos) break;
        from = std::min(text.find_first_not_of(' ', comma + 1), text.size());
    }
    return {parts[0], parts[1], parts[2]};
}

PrinterName PrinterName::chosen() {
    return from(platform::GetProfileString("windows", "device", ""));
}

OpenPrinter::OpenPrinter(Purpose purpose) {
    const PrinterName name = PrinterName::chosen();
    context =
        (purpose == printing ? platform::CreateDC : platform::CreateIC)(name.driver, name.device, name.port);
    const auto facts = platform::printerFacts(context);
    if (!facts) {
        constexpr uint16_t noPrinter = 4030;
        // An empty context is how callers learn of the failure, and it keeps the destructor from
        // deleting it twice.
        DeleteDC(std::exchange(context, {}));
        showError(noPrinter, platform::MB_OK | platform::MB_ICONEXCLAMATION);
        return;
    }
    const auto figure = [&](int index) { return platform::GetDeviceCaps(context, index); };
    paper = facts->paper;
    offset = facts->offset;
    printable = {figure(platform::HORZRES), figure(platform::VERTRES)};
    pixelsPerInch = {figure(platform::LOGPIXELSX), figure(platform::LOGPIXELSY)};
    inColor = figure(platform::NUMCOLORS) > 2;
    target = context;
}
OpenPrinter::~OpenPrinter() {
    if (context) DeleteDC(context);
}

int OpenPrinter::startSheet() const {
    return StartPage(context);
}
int OpenPrinter::endSheet() const {
    return EndPage(context);
}

bool choosePrinter(const std::string &text) {
    constexpr size_t longest = 126;
    // A line break would begin a new line in WIN.INI. The cast keeps letters above 127, which can
    // be negative as char, from counting as control characters.
    const auto isControl = [](char character) { return static_cast<unsigned char>(character) < ' '; };
    if (text.size() > longest || std::ranges::any_of(text, isControl)) return false;
    if (!text.empty()) {
        const PrinterName name = PrinterName::from(text);
        const platform::DeviceContext context = platform::CreateDC(name.driver, name.device, name.port);
        if (!platform::printerFacts(context)) return DeleteDC(context), false;
        DeleteDC(context);
    }
    return platform::WriteProfileString("windows", "device",
                                        text.empty() ? std::nullopt : std::optional<std::string_view>(text));
}

PrintMargins OpenPrinter::margins() const {
    return {unitsAcross(offset.x), unitsAcross(paper.width - offset.x - printable.width), unitsDown(offset.y),
            unitsDown(paper.height - offset.y - printable.height)};
}

Rect OpenPrinter::room(const data::PrintSettings &settings) const {
    const Rect all{0, 0, printable.width, printable.height};
    if (settings.scaling != printScaling::customMargins) return all;
    // Margins count from the edge of the paper, the room from the first printable pixel: at 300
    // pixels per inch, a margin of 1440 units and an offset of 50 give 300 - 50 = 250.
    const Rect room{across(settings.leftMargin) - offset.x, down(settings.topMargin) - offset.y,
                    paper.width - across(settings.rightMargin) - offset.x,
                    paper.height - down(settings.bottomMargin) - offset.y};
    // The margins may be those of larger paper.
    return IsRectEmpty(room) ? all : room;
}

} // namespace app
