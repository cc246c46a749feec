/*
 * Lays out the records of a report and prints them sheet by sheet, either as rows under column
 * heads or as groups with the fields one below the other. layOutReport turns the settings and the
 * room on the sheet into columns, and a Report then fills these with the records that its caller's
 * function hands out. Between sheets and columns the state lies in the current record and in how
 * far each of its fields has been written. A record that doesn't fit therefore goes on where it
 * stopped, and the next one is fetched only after it has been let go.
 */
#include "app/print/report.h"

#include "app/print/report_fields.h"
#include "app/shell/program.h"
#include "engine/display/print_mode.h"
#include "engine/text/drawing.h"
#include "engine/text/fonts.h"
#include "platform/drawing.h"
#include "platform/fonts.h"
#include "utilities/units.h"

#include <algorithm>

namespace app {

using engine::Reference;
using engine::TextOutput;
using platform::Point, platform::Rect;

namespace {

int widthOf(const data::PrintField &field) {
    return field.reportBounds.right - field.reportBounds.left;
}

// Of widths that are to fill some room. One that would leave nothing to be seen changes nothing.
float factorFor(int room, int total) {
    // The factor enlarges as well as shrinks: room 600 for a total of 400 gives 1.5. Room 3 for
    // 400 would give 0.0075, so the widths stay as they are; the same goes for a total of 0 and
    // for room below 0.
    constexpr float least = 0.01F;
    const float factor = total > 0 ? static_cast<float>(room) / static_cast<float>(total) : 1;
    return factor < least ? 1 : factor;
}
int scaled(int width, float factor) {
    // The fraction is dropped and the result is at least 1. A width of 1 counts as a column that
    // can't be seen: it gets no gutter, and print refuses a layout that has no wider one.
    return std::max(1, static_cast<int>(static_cast<float>(width) * factor));
}

void layOutColumns(ReportLayout &layout, const std::vector<data::PrintField> &fields) {
    // There must be at least one field, or gaps would be -1; layOutReport returns early without
    // any.
    const int gaps = static_cast<int>(fields.size()) - 1, room = layout.room.width();
    int total = 0;
    for (const data::PrintField &field : fields) total += widthOf(field);
    // Columns with hardly any width need no gutters. Otherwise these are halved until they leave
    // some room: four gaps of 80 in a room of 300 take 320, so the gutter becomes 40 and they take
    // 160.
    if (total <= static_cast<int>(fields.size())) layout.gutterWidth = 0;
    while (gaps * layout.gutterWidth >= room && layout.gutterWidth > 0) layout.gutterWidth /= 2;
    // In that example 140 remain for the columns. If their widths add up to 280 the factor is 0.5,
    // and a width of 80 becomes 40.
    const float factor = factorFor(room - gaps * layout.gutterWidth, total);
    int left = layout.room.left;
    for (const data::PrintField &field : fields) {
        const int width = scaled(widthOf(field), factor);
        layout.columns.push_back({left, width});
        left += width + (width > 1 ? layout.gutterWidth : 0);
    }
}

void layOutGroups(ReportLayout &layout, const PrintSettings &settings) {
    const int count = settings.values.groupsAcross, room = layout.room.width();
    layout.labelWidth = settings.values.fieldNames ? int{settings.values.labelWidth} : 0;
    // One gap between neighbouring groups and, with names, one more in each group between name and
    // field: two groups with names have three.
    const int gaps = count - 1 + (layout.labelWidth ? count : 0);
    // Names and gaps may take three fifths of the room. With room 500, two groups, names of 150
    // and gutters of 40, they would take 420 and 300 are allowed, so the names shrink to 107 and
    // the gutters to 28.
    const int besides = gaps * layout.gutterWidth + count * layout.labelWidth, most = room * 3 / 5;
    if (besides > most) { // names and gaps give way together
        layout.labelWidth = layout.labelWidth * most / besides;
        layout.gutterWidth = layout.gutterWidth * most / besides;
    }
    const int wanted =
        settings.values.sizeX > 0 ? int{settings.values.sizeX} : widthOf(settings.fields.front());
    // The example leaves 500 - 84 - 214 = 202. If 404 is wanted for each of the two groups, the
    // factor is 0.25 and the width 101.
    const int free = room - gaps * layout.gutterWidth - count * layout.labelWidth;
    const int width = scaled(wanted, factorFor(free, count * wanted));
    // A column starts where its fields do, with the name to the left of it. In the example the
    // columns start 135 and 399 from the left edge, and the second ends exactly at 500.
    const int beside = layout.labelWidth ? layout.labelWidth + layout.gutterWidth : 0;
    for (int i = 0; i < count; ++i)
        layout.columns.push_back(
            {layout.room.left + i * (beside + width + layout.gutterWidth) + beside, width});
}

} // namespace

ReportLayout layOutReport(const OpenPrinter &printer, const PrintSettings &settings) {
    data::PrintSettings values = settings.values;
    // Changed in the copy only, to get the room; the settings of the caller keep their scaling.
    if (values.scaling == printScaling::actualSize) values.scaling = printScaling::printerMargins;
    const Rect room = printer.room(values);
    // Sizes here are in the units of the field widths and gutters. They are converted with
    // PXTTOCXT and PYTTOCYT only when something is drawn.
    ReportLayout layout{{printer.unitsAcross(room.left), printer.unitsDown(room.top),
                         printer.unitsAcross(room.right), printer.unitsDown(room.bottom)},
                        values.gutterWidth,
                        values.gutterHeight};
    // Without fields the layout has no columns. Both ways of laying out rely on there being a
    // first field.
    if (settings.fields.empty()) return layout;
    if (values.style == printStyle::groups)
        layOutGroups(layout, settings);
    else
        layOutColumns(layout, settings.fields);
    return layout;
}

namespace {

// The font of field names: that of new fields.
class LabelFont {
public:
    explicit LabelFont(Program &program) {
        engine::CallRecord own;
        // The font stays locked as long as this object lives, and the destructor gives back that
        // one lock. A copy would give it back twice, so copying is forbidden.
        number_ = CDBLOCKFONT(own, program.viewers.main().instance, program.runtime.drawing.text.font);
    }
    ~LabelFont() { engine::UNLOCKFONT(number_); }
    LabelFont(const LabelFont &) = delete;
    LabelFont &operator=(const LabelFont &) = delete;

    int height() const { return engine::FONTASCENT(number_) + engine::FONTDESCENT(number_); }
    void write(platform::DeviceContext context, const Rect &box, std::string_view text) const {
        const Rect place{utilities::PXTTOCXT(box.left), utilities::PYTTOCYT(box.top),
                         utilities::PXTTOCXT(box.right), utilities::PYTTOCYT(box.bottom)};
        const auto before = SelectObject(context, engine::GETFONTHANDLE(number_));
        SetBkMode(context, platform::TRANSPARENT);
        // Clipped to its box, so a long name is cut off instead of running into the next column.
        ExtTextOut(context, place.left, place.top, platform::ETO_CLIPPED, &place, text);
        SelectObject(context, before); // the font goes with the sheet
    }

private:
    uint16_t number_;
};

PrintSettings settingsOf(Program &program) {
    PrintSettings settings = printSettings(program);
    // The fields are matched anew with those of the current background. The copy then stays fixed
    // for the whole report, so one index means the same field in settings_.fields and lines_, and
    // in the column style also in layout_.columns.
    settings.fields = fieldsOfReport(recordFieldsOf(program.viewers.current().background), settings.fields);
    return settings;
}

class Report {
public:
    Report(Program &program, const OpenPrinter &printer, SheetTexts &texts, const NextPage &nextRecord)
        : settings_(settingsOf(program)), printer_(printer), texts_(texts), nextRecord_(nextRecord),
          font_(program), layout_(layOutReport(printer, settings_)) {}

    // Answers 1 when all records are printed, and otherwise the reason or the printer's result of
    // 0 or less. What can be refused is checked before the first sheet is started.
    int print() {
        if (settings_.fields.empty()) return noRecordFields;
        if (std::ranges::none_of(layout_.columns, [](const auto &one) { return one.width > 1; }))
            return noRoomOnSheet;
        // This fetches the first record already. The call in the loop finds it still held and
        // doesn't skip it.
        if (!findRecord()) return noPageMatches;
        while (findRecord()) {
            if (const int result = printer_.startSheet(); result <= 0) return result;
            texts_.print(printer_, printer_.room(settings_.values));
            {
                const engine::PrintPass pass(printer_.context, 100, printer_.inColor);
                // Each sheet measures its own first record again.
                rowHeight_ = 0;
                settings_.values.style == printStyle::groups ? fillWithGroups() : fillWithRows();
            }
            if (const int result = printer_.endSheet(); result <= 0) return result;
        }
        return 1;
    }

private:
    // The record that goes on, or else the next one. False: there are no more.
    bool findRecord() {
        // The fill methods let a record go by clearing record_. Until then the same one is
        // answered, with lines_ telling where it goes on.
        if (record_) return true;
        record_ = nextRecord_();
        lines_.assign(settings_.fields.size(), 0);
        return static_cast<bool>(record_);
    }
    bool isDone() const {
        return std::ranges::all_of(lines_, [](int line) { return line < 0; });
    }

    // Words of the record from where they have stopped. Answers where they end.
    int write(size_t field, const Rect &box, bool isAtTop, platform::DeviceContext context, int &line) const {
        if (line < 0) return box.top;
        engine::CallRecord own;
        const auto id = static_cast<uint32_t>(int32_t{settings_.fields[field].id});
        const Reference words(CDBCREATEGRAPHICREF(own, record_, engine::objectClass::RecordField, id));
        // The field writes its words itself and puts into output where it stopped. The bottom
        // starts at the top of the box, so a field that isn't there takes no height.
        TextOutput output{context, box, line, isAtTop, box.top};
        if (words) CDBSENDVALUE(own, words, engine::objectMessage::printLines, &output);
        // A failed call also counts as complete. Otherwise the record would never be done and
        // would ask for sheet after sheet.
        line = words && !own.status ? output.line : -1; // a field that is gone has no words
        return output.bottom;
    }

    // ---- Columns ----

    int writeLabels() const {
        // The names take two heights of the font, with a line at one and a half. At top 100 and
        // height 12 the line is at 118 and the records begin at 124.
        const int top = layout_.room.top, height = font_.height(), line = top + height * 3 / 2;
        // Where they leave no room for records there would be no end of sheets.
        if (!settings_.values.fieldNames || top + 2 * height >= layout_.room.bottom) return top;
        for (size_t i = 0; i < layout_.columns.size(); ++i) {
            const auto [left, width] = layout_.columns[i];
            font_.write(printer_.target, {left, top, left + width, top + height}, settings_.fields[i].name);
            MoveTo(printer_.target, utilities::PXTTOCXT(left), utilities::PYTTOCYT(line));
            LineTo(printer_.target, utilities::PXTTOCXT(left + width), utilities::PYTTOCYT(line));
        }
        return top + 2 * height;
    }

    void fillWithRows() {
        const int first = writeLabels();
        for (int top = first; top < layout_.room.bottom && findRecord();) {
            // Clipping needs a height to clip to, so the first record on the sheet is written in
            // full and sets it for those that follow.
            const bool isAtTop = top == first, clips = settings_.values.clipText && rowHeight_;
            const int room = clips ? std::min(top + rowHeight_, layout_.room.bottom) : layout_.room.bottom;
            const std::vector<int> before = lines_;
            int bottom = top;
            for (size_t i = 0; i < lines_.size(); ++i) {
                const auto [left, width] = layout_.columns[i];
                bottom = std::max(
                    bottom, write(i, {left, top, left + width, room}, isAtTop, printer_.target, lines_[i]));
            }
            if (!rowHeight_) rowHeight_ = std::max(bottom - top, 1);
            // A row that would pass the end of the sheet isn't cut to the row height. With rows of
            // 40 at 780 and the end at 800, the record uses the last 20 and the rest goes on the
            // next sheet.
            if (clips && top + rowHeight_ <= layout_.room.bottom) {
                bottom = top + rowHeight_; // what doesn't fit is left out
            } else if (!isDone()) {
                return; // goes on with the next sheet
            }
            record_ = {};
            // Moves on by at least 1, so that records without words can't hold the loop in one
            // place.
            top = std::max(bottom, top + 1) + layout_.gutterHeight;
        }
    }

    // ---- Groups ----

    // Writes the fields of the record one below the other, or only measures them. Answers where they end.
    int writeGroup(const ReportLayout::Column &column, int top, int bottom, bool isAtTop,
                   platform::DeviceContext context, std::vector<int> &lines) const {
        // Each field takes at least the height of its name, so the names of short or empty fields
        // don't overlap.
        const int least = font_.height();
        for (size_t i = 0; i < lines.size(); ++i) {
            if (lines[i] < 0) continue;
            // Too low for even one line, so the rest waits. At the top of a column it is tried all
            // the same, since no other place would offer more.
            if (!isAtTop && top + least > bottom) return top;
            // Noted before write changes it: the name stands only beside the beginning of a field,
            // not where its words go on in another column.
            const bool begins = lines[i] == 0;
            const int end =
                write(i, {column.left, top, column.left + column.width, bottom}, isAtTop, context, lines[i]);
            if (context && layout_.labelWidth && begins) {
                const int right = column.left - layout_.gutterWidth;
                font_.write(context, {right - layout_.labelWidth, top, right, top + least},
                            settings_.fields[i].name);
            }
            top = std::max(end, top + least);
            isAtTop = false;
            // The words didn't fit, and the fields below must not come before the rest of them.
            if (lines[i] >= 0) return top;
        }
        return top;
    }

    void fillWithGroups() {
        const int bottom = layout_.room.bottom;
        for (const ReportLayout::Column &column : layout_.columns)
            for (int top = layout_.room.top; top < bottom && findRecord();) {
                const bool isAtTop = top == layout_.room.top;
                // Measuring advances a copy, without a context and with a bottom so low that
                // nothing is held back. The real writing then starts from the untouched lines_.
                std::vector<int> measured = lines_;
                const int needed = writeGroup(column, top, INT16_MAX, isAtTop, {}, measured) - top;
                // A set height comes first. Otherwise, with clipped text, the first record
                // decides: if it needs 90, each later group on the sheet gets 90. In all other
                // cases a group takes what it needs.
                const int ownHeight = settings_.values.sizeY, fixed = ownHeight ? ownHeight : rowHeight_;
                const bool clips = ownHeight || (settings_.values.clipText && rowHeight_);
                const int height = clips ? fixed : needed;
                // The record is still held, so the next column or sheet begins with it. At the top
                // it is written even if it is too tall, and is then divided.
                if (!isAtTop && top + height > bottom) break; // the next column has more room
                writeGroup(column, top, std::min(clips ? top + height : bottom, bottom), isAtTop,
                           printer_.target, lines_);
                // Happens once per sheet, as the height stored here is never 0.
                if (!rowHeight_) {
                    rowHeight_ = std::max(needed, 1);
                    printer_.hearPlace({layout_.room.left, top, column.left + column.width, top + height});
                }
                // Only unclipped records go on elsewhere; of a clipped one the rest is dropped.
                if (!clips && !isDone()) break;
                record_ = {};
                top += std::max(height, 1) + layout_.gutterHeight;
            }
    }

    // Members are built in the order of their declaration, so settings_ has to stand before
    // layout_, which is made from it.
    const PrintSettings settings_;
    const OpenPrinter &printer_;
    SheetTexts &texts_;
    const NextPage &nextRecord_;
    const LabelFont font_;
    const ReportLayout layout_;
    Reference record_;       // the page that is being printed
    std::vector<int> lines_; // of each field, where its words go on; -1: they are complete
    int rowHeight_ = 0;      // of the first record on the sheet
};

} // namespace

int printReport(Program &program, const OpenPrinter &printer, SheetTexts &texts, const NextPage &nextRecord) {
    // The Report lives only for this expression. The references it holds stay valid throughout,
    // and its font is unlocked whichever way print returns.
    return Report(program, printer, texts, nextRecord).print();
}

} // namespace app
