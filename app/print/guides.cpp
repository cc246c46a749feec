/*
 * Works out which lines of a sheet can be dragged, where each one stands and how far it may go,
 * and gives each a function that stores the new length in the print settings. guidesOn() turns the
 * pixels of the printer into page units and counts them from the corner of the paper. It begins
 * with the four margins and then adds gutters, columns or the sizes of a group, as the print style
 * asks. The functions run later, when a line has been dragged, so they read the settings anew and
 * keep what they don't change.
 */
#include "app/print/guides.h"

#include "app/print/report.h"

namespace app {

using platform::Point, platform::Rect;

namespace {

constexpr uint16_t topMargin = 5506, bottomMargin = 5507, leftMargin = 5508, rightMargin = 5509,
                   columnGutter = 5510, rowGutter = 5511, labelWidth = 5512, groupHeight = 5513,
                   fieldWidth = 5514;
constexpr int pixel = 15; // of the page: what always remains between two lines

// The others stay as they are in force, also when they have been those of the printer.
template<int PrintMargins::*side>
void setMargin(Program &program, int length) {
    const OpenPrinter printer(OpenPrinter::information);
    if (!printer) return;
    const data::PrintSettings &values = printSettings(program).values;
    PrintMargins margins = marginsOf(values);
    // Unless the scaling is that of custom margins, the stored lengths are not the ones in force.
    // With 1440 stored on the left and 360 from the printer, dragging the top to 720 must give 720
    // and 360, not 720 and 1440.
    if (values.scaling != printScaling::customMargins) margins = printer.margins();
    margins.*side = length;
    // The scaling changes only when the margins have been accepted; otherwise everything stays as
    // it was.
    if (setPrintMargins(program, margins)) setPrintScaling(program, printScaling::customMargins);
}
void setGutterWidth(Program &program, int length) {
    setPrintGutters(program, length, printSettings(program).values.gutterHeight);
}
void setGutterHeight(Program &program, int length) {
    setPrintGutters(program, printSettings(program).values.gutterWidth, length);
}

std::vector<Guide> marginGuides(const OpenPrinter &printer, const Rect &room) {
    const int width = printer.unitsAcross(printer.paper.width),
              height = printer.unitsDown(printer.paper.height);
    // A margin reaches from the edge of the paper to one pixel before the opposite line. The right
    // and bottom ones count backwards: on a paper 12240 wide, a line at 11880 is a margin of 360.
    return {{topMargin, true, true, room.top, 0, 0, room.bottom - pixel, setMargin<&PrintMargins::top>},
            {bottomMargin, true, true, room.bottom, height, room.top + pixel, height,
             setMargin<&PrintMargins::bottom>},
            {leftMargin, false, true, room.left, 0, 0, room.right - pixel, setMargin<&PrintMargins::left>},
            {rightMargin, false, true, room.right, width, room.left + pixel, width,
             setMargin<&PrintMargins::right>}};
}

// Each gutter can become as large as a page beside it.
void addForPages(std::vector<Guide> &guides, const data::PrintSettings &values, const Rect &place) {
    // The line stands at the far side of the gutter. With a page from 1000 to 5000 and a gutter of
    // 200 it is at 5200, and may go from 5000, which is no gutter, to 9200.
    const int right = place.right + values.gutterWidth, bottom = place.bottom + values.gutterHeight;
    if (values.across > 1)
        guides.push_back({columnGutter, false, false, right, place.right, place.right, right + place.width(),
                          setGutterWidth});
    if (values.down > 1)
        guides.push_back({rowGutter, true, false, bottom, place.bottom, place.bottom, bottom + place.height(),
                          setGutterHeight});
}

// What one column gains the next one loses, so that the others stay where they are.
void addForColumns(std::vector<Guide> &guides, const ReportLayout &layout, Point corner) {
    // The last column gets no line, since it has no neighbour to trade width with.
    for (size_t i = 0; i + 1 < layout.columns.size(); ++i) {
        const auto [left, width] = layout.columns[i];
        const int from = corner.x + left, both = width + layout.columns[i + 1].width;
        // Takes a copy of the columns, because the layout is gone by the time the user drags. With
        // widths of 2000 and 3000, a new length of 2500 leaves 2500 for the next column.
        const auto set = [columns = layout.columns, i, both](Program &program, int length) {
            std::vector<data::PrintField> fields = printSettings(program).fields;
            // Fields and columns belong together by their index. The smaller count is the limit,
            // as the settings are read only now and may hold another number of fields.
            for (size_t k = 0; k < std::min(fields.size(), columns.size()); ++k) {
                const int newWidth = k == i ? length : k == i + 1 ? both - length : columns[k].width;
                data::StoredRectangle &bounds = fields[k].reportBounds;
                // Only the width counts here, so the left side becomes 0 and the right side the
                // width itself.
                bounds = {0, bounds.top, static_cast<int16_t>(newWidth), bounds.bottom};
            }
            setPrintFields(program, std::move(fields));
        };
        guides.push_back(
            {fieldWidth, false, false, from + width, from, from + pixel, from + both - pixel, set});
    }
}

void addForGroups(std::vector<Guide> &guides, const PrintSettings &settings, const ReportLayout &layout,
                  const Rect &room, const Rect &place) {
    // The caller has made sure that there is at least one column.
    const ReportLayout::Column &first = layout.columns.front();
    // Moves the layout from its own origin to where the room begins on the sheet.
    const int corner = room.left - layout.room.left, right = corner + first.left + first.width;
    if (layout.labelWidth)
        guides.push_back({labelWidth, false, false, room.left + layout.labelWidth, room.left,
                          room.left + pixel, right - pixel, setPrintLabelWidth});
    if (layout.columns.size() > 1)
        guides.push_back({columnGutter, false, false, right + layout.gutterWidth, right, right,
                          right + layout.gutterWidth + first.width, setGutterWidth});
    // setPrintSize() takes both sizes, so the width goes along unchanged while the height is
    // dragged.
    const int width = settings.values.sizeX;
    if (!IsRectEmpty(place))
        guides.push_back({groupHeight, true, false, place.bottom, place.top, place.top + pixel, room.bottom,
                          [width](Program &program, int length) { setPrintSize(program, width, length); }});
}

} // namespace

std::vector<Guide> guidesOn(const OpenPrinter &printer, const PrintSettings &settings, Rect place) {
    const data::PrintSettings &values = settings.values;
    if (values.scaling == printScaling::actualSize) return {};
    const Point corner{printer.unitsAcross(printer.offset.x), printer.unitsDown(printer.offset.y)};
    const Rect pixels = printer.room(values);
    Rect room{printer.unitsAcross(pixels.left), printer.unitsDown(pixels.top),
              printer.unitsAcross(pixels.right), printer.unitsDown(pixels.bottom)};
    OffsetRect(room, corner.x, corner.y);
    OffsetRect(place, corner.x, corner.y);
    std::vector<Guide> guides = marginGuides(printer, room);
    if (values.style == printStyle::pages) {
        // Without a page on the sheet only the margins can be dragged.
        if (!IsRectEmpty(place)) addForPages(guides, values, place);
    } else if (const ReportLayout layout = layOutReport(printer, settings); !layout.columns.empty()) {
        values.style == printStyle::groups ? addForGroups(guides, settings, layout, room, place)
                                           : addForColumns(guides, layout, corner);
    }
    return guides;
}

} // namespace app
