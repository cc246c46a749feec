// From the rows of a dialog to places. The rows are read in their order, and a few habits of such dialogs
// decide:
//
// - The push buttons from OK or the default one on stand in a column at the right, or in a row below a
// message.
// - A label stands before a field of one line and above a list; lists that follow each other stand side by
// side.
// - A group box holds what follows it, up to the next one, a push button or a list.
// - A field that follows a radio button or check box without a label belongs on its line.
#include "platform/controls.h"
#include "platform/dialogs/dialog_items.h"
#include "platform/dialogs/dialog_rows.h"
#include "platform/dialogs/layout_part.h"
#include "platform/fonts.h"
#include "platform/frames/look.h"

#include <algorithm>

namespace platform {

namespace {

// In dialog units, like all the sizes below; toPixels converts them when the window is created.
constexpr int margin = 7;
constexpr int textLine = 8, fieldLine = 12, checkLine = 10, buttonLine = 14;
constexpr int leastButton = 50, fieldWidth = 70, listWidth = 90, wideList = 190, listHeight = 70,
              openList = 48;
// A longer line is wrapped at this width. A paragraph without text keeps room for this many lines.
constexpr int paragraphWidth = 180, paragraphLines = 3;

using Kind = ControlKind;

// Whose place a control shares: a button that says the opposite of the one before it ("Details >>" and
// "Details
// <<"), or a hidden mark, which keeps the place of Cancel for another button.
const LayoutRow *hostOf(const LayoutRow &row, const std::vector<LayoutRow> &rows) {
    const auto find = [&](auto fits) {
        const auto found = std::ranges::find_if(rows, fits);
        return found == rows.end() ? nullptr : &*found;
    };
    if (row.kind == Kind::push && row.text.ends_with("<<"))
        return find([&](const LayoutRow &other) {
            // "Details <<" is cut to "Details ", and the first push button that starts like this
            // and ends with ">>" is the host.
            const std::string_view start = row.text.substr(0, row.text.size() - 2);
            return other.kind == Kind::push && other.text.ends_with(">>") && other.text.starts_with(start);
        });
    if (row.kind == Kind::value && row.is(dialogStyle::hidden))
        return find([](const LayoutRow &other) { return other.id == IDCANCEL; });
    return nullptr;
}

// Takes no room of its own. A hidden text does: it marks a place to draw in.
bool isApart(const LayoutRow &row, const std::vector<LayoutRow> &rows) {
    // The Arranger leaves such rows out, and placeApart gives them a place afterwards.
    return hostOf(row, rows) || (row.is(dialogStyle::hidden) && row.kind != Kind::text);
}

// Reads the rows once from front to back. Each take function starts at next_, moves it behind what
// it has used and returns a LayoutPart; these parts nest until arrange has one for the whole
// dialog. end_ is where reading stops, and arrange lowers it for a while to keep the buttons out
// of the content.
class Arranger {
public:
    Arranger(const std::vector<LayoutRow> &rows, Font font, int listWidth);
    Size arrange(std::vector<Rect> &places);

private:
    // False from end_ on, so callers may ask about rows ahead without checking the bound
    // themselves.
    bool is(size_t row, Kind kind) const { return row < end_ && rows_[row].kind == kind; }
    bool isFieldAt(size_t row) const {
        return is(row, Kind::field) || is(row, Kind::comboBox) || is(row, Kind::value);
    }
    bool isListAt(size_t row) const { return is(row, Kind::list) || is(row, Kind::openCombo); }
    int textWidth(std::string_view text, int format = 0) const;
    int wrappedLines(std::string_view text, int format) const;
    Size textBlock(std::string_view text, Kind kind) const;

    size_t firstCommand() const;
    LayoutPart take(); // the next control as it is
    LayoutPart takeCommands();
    LayoutPart takeContent();
    LayoutPart takeLine();
    LayoutPart takeGroup();
    std::optional<LayoutPart> takeColumn(); // a list with what stands above it
    void takePair(LayoutPart &line);        // a label and its field
    static void alignLabels(std::vector<LayoutPart> &lines);
    bool isMessage(size_t end) const;

    // Without the rows that are apart, so a position in here is not the index of the control.
    // LayoutRow::index still is.
    std::vector<LayoutRow> rows_;
    size_t next_ = 0, end_ = 0;
    Measuring context_;
    int unit_; // pixels in four units
    const int listWidth_;
};

// The parameter listWidth hides the constant of that name, since dialogs that list files have
// wider lists.
Arranger::Arranger(const std::vector<LayoutRow> &rows, Font font, int listWidth)
    : context_(font), unit_(dialogUnits(font).width), listWidth_(listWidth) {
    for (const LayoutRow &row : rows)
        if (!isApart(row, rows)) rows_.push_back(row);
    end_ = rows_.size();
}

int Arranger::textWidth(std::string_view text, int format) const {
    // Pixels to units, rounded up so that the text still fits: 50 pixels at an average width of 7
    // are (200 + 6) / 7 = 29 units, and these give 50 pixels again.
    return (labelSize(context_, text, DT_SINGLELINE | format).width * 4 + unit_ - 1) / unit_;
}

int Arranger::wrappedLines(std::string_view text, int format) const {
    Rect box{0, 0, paragraphWidth * unit_ / 4, 0};
    // DT_WORDBREAK does not break a word that is wider than the box, so long words are cut
    // beforehand.
    const std::string cut = withLongWordsCut(context_, text, box.width());
    // DT_CALCRECT draws nothing. DrawText returns the height of the text, which divided by the
    // height of a line is the number of lines.
    return DrawText(context_, cut, box, DT_CALCRECT | DT_WORDBREAK | format) / context_.metrics().tmHeight;
}

// Of a text that has several lines, or is too long for one.
Size Arranger::textBlock(std::string_view text, Kind kind) const {
    // In a paragraph an "&" is an ordinary character; elsewhere it marks the access key and takes
    // no room.
    const int format = kind == Kind::paragraph ? DT_NOPREFIX : 0;
    Size block;
    while (true) {
        // One round for each piece between line breaks. An empty piece counts as a line too.
        const size_t end = std::min(text.find('\n'), text.size());
        const int width = textWidth(text.substr(0, end), format);
        // The larger of an estimate and a measurement. The estimate adds a ninth for the room lost
        // where lines wrap: a width of 170 becomes 188, and 188 / 180 + 1 makes two lines though
        // it might just fit on one.
        const int lines =
            std::max(width * 10 / 9 / paragraphWidth + 1, wrappedLines(text.substr(0, end), format));
        block.width = std::max(block.width, lines > 1 ? paragraphWidth : width);
        block.height += lines * textLine;
        if (end == text.size()) return block;
        text.remove_prefix(end + 1);
    }
}

// ---- Single controls ----

LayoutPart Arranger::take() {
    // Needs next_ < end_, which the callers have checked.
    const LayoutRow &row = rows_[next_];
    // The index ties the part to its entry in places, whatever part it ends up in.
    LayoutPart part{.index = row.index};
    ++next_;
    const int width = textWidth(row.text);
    switch (row.kind) {
    case Kind::label:
    case Kind::text:
        part.least =
            row.is(dialogStyle::hidden) ? Size{fieldWidth, 3 * textLine} : textBlock(row.text, row.kind);
        part.wide = row.is(dialogStyle::hidden);
        break;
    case Kind::value:
        part.least = {fieldWidth, textLine};
        part.wide = true;
        break;
    case Kind::paragraph:
        part.least = row.text.empty() ? Size{paragraphWidth, paragraphLines * textLine}
                                      : textBlock(row.text, row.kind);
        part.wide = true;
        break;
    case Kind::icon: part.least = {21, 20}; break;
    case Kind::line:
        part.least = {fieldWidth, 1};
        part.wide = true;
        break;
    case Kind::field:
        // An average character is 4 units wide, so a limit of 5 characters gives 5 * 4 + 8 = 28
        // units.
        if (row.isShort()) {
            part.least = {row.limit * 4 + 8, fieldLine};
            break;
        }
        [[fallthrough]];
    case Kind::comboBox:
        // For a combo box this is the closed height; layOutDialog adds the open list at the very
        // end.
        part.least = {fieldWidth, fieldLine};
        part.wide = true;
        break;
    case Kind::list:
    case Kind::openCombo:
        part.least = {listWidth_, row.kind == Kind::list ? listHeight : openList};
        // A list with several columns is wide and low, and does not grow in height as the others
        // may.
        if (row.is(dialogStyle::severalColumns)) part.least = {wideList, 2 * fieldLine};
        part.wide = true;
        part.high = !row.is(dialogStyle::severalColumns);
        break;
    case Kind::check:
    case Kind::radio: part.least = {width + 14, checkLine}; break;
    case Kind::push:
        // A short text such as "OK" still gets 50 units, while one of 60 units makes a button of
        // 70.
        part.least = {std::max(width + 10, leastButton), buttonLine};
        part.wide = true;
        break;
    case Kind::picture: part.least = {20, 18}; break;
    case Kind::editor:
        part.least = {wideList, 3 * fieldLine};
        part.wide = part.high = true;
        break;
    case Kind::group:
        // The box starts with its title only; takeGroup adds the lines within it.
        part.kind = LayoutPart::frame;
        part.least = {width, 0};
        part.gap = 3;
        break;
    }
    return part;
}

// ---- Lines ----

void Arranger::takePair(LayoutPart &line) {
    // Read before the first take() moves next_ on. The callers have made sure that a label and a
    // field come next.
    const bool isShort = rows_[next_ + 1].isShort();
    line.parts.push_back(take());
    line.parts.push_back(take());
    if (isShort && is(next_, Kind::value)) { // its unit
        line.parts.push_back(take());
        // Otherwise the value would keep the 70 units that take() gives it.
        line.parts.back().least.width = textWidth("cm.");
    }
}

// Needs next_ < end_ and uses up at least one row in every branch, which is what lets the loops of
// takeGroup and takeContent come to an end.
LayoutPart Arranger::takeLine() {
    LayoutPart line{.kind = LayoutPart::across};
    const auto isPair = [&] { return is(next_, Kind::label) && isFieldAt(next_ + 1); };
    if (isPair()) {
        // A colon gives the label a line for its own field. Two labels without one share a line,
        // as in "From", field, "to", field. The text is read before takePair moves on.
        const bool named = rows_[next_].text.ends_with(':');
        takePair(line);
        if (!named && isPair() && !rows_[next_].text.ends_with(':') && is(next_ + 1, Kind::field))
            takePair(line);
    } else if (is(next_, Kind::radio) || is(next_, Kind::check)) {
        line.parts.push_back(take());
        if (is(next_, Kind::field)) {
            line.parts.push_back(take());
            // This makes button, field, label, field on one line.
            if (isPair() && is(next_ + 1, Kind::field)) takePair(line);
        }
    } else if (is(next_, Kind::icon)) {
        line.gap = 10;
        line.parts.push_back(take());
        LayoutPart texts{.kind = LayoutPart::down};
        while (is(next_, Kind::text) || is(next_, Kind::paragraph)) texts.parts.push_back(take());
        line.parts.push_back(std::move(texts));
    } else {
        const Kind kind = rows_[next_].kind;
        // Only neighbouring pictures or push buttons share a line; any other control gets its own.
        const bool runs = kind == Kind::picture || kind == Kind::push;
        do line.parts.push_back(take());
        while (runs && is(next_, kind));
        // Side by side, buttons keep their own width.
        for (LayoutPart &part : line.parts) part.wide = part.wide && kind != Kind::push;
    }
    return line;
}

// Fields that stand below each other begin at the same place.
void Arranger::alignLabels(std::vector<LayoutPart> &lines) {
    // A label is known by its measures: not wide, exactly one text line high, and with something
    // after it on the line. Labels of several lines are left alone.
    const auto labelAt = [](LayoutPart &line, size_t place) -> LayoutPart * {
        if (line.kind != LayoutPart::across || place + 1 >= line.parts.size()) return nullptr;
        LayoutPart &part = line.parts[place];
        const bool isLabel = part.kind == LayoutPart::control && !part.wide && part.least.height == textLine;
        return isLabel ? &part : nullptr;
    };
    // 0 is the label that begins a line, 2 the one behind the first field.
    for (const size_t place : {0, 2}) {
        for (size_t first = 0; first < lines.size(); ++first) {
            size_t last = first;
            int width = 0;
            // Takes in the lines that follow each other with a label at this place. Widths of 20,
            // 35 and 28 all become 35.
            for (; last < lines.size() && labelAt(lines[last], place); ++last)
                width = std::max(width, labelAt(lines[last], place)->least.width);
            for (size_t i = first; i < last; ++i) labelAt(lines[i], place)->least.width = width;
            // The line at last has no label there, so the loop may step over it.
            first = last;
        }
    }
}

// ---- Larger parts ----

LayoutPart Arranger::takeGroup() {
    LayoutPart group = take();
    int lastRadio = 0;
    while (next_ < end_) {
        const LayoutRow &row = rows_[next_];
        if (row.kind == Kind::group || row.kind == Kind::push || isListAt(next_)) break;
        // This label belongs to the list, and takeColumn needs to find both together.
        if (row.kind == Kind::label && isListAt(next_ + 1)) break;
        if (row.kind == Kind::radio) {
            // Radio buttons of another set end the box; 0 means that none has been seen in it yet.
            if (lastRadio && !sameSet(row.id, lastRadio)) break;
            lastRadio = row.id;
        }
        group.parts.push_back(takeLine());
    }
    alignLabels(group.parts);
    return group;
}

// Takes a list alone, a label and a list, or a label, a field and a list. It only looks ahead
// until the list is certain, so an empty result leaves next_ where it was.
std::optional<LayoutPart> Arranger::takeColumn() {
    size_t list = next_;
    if (is(list, Kind::label)) ++list;
    if (list > next_ && isFieldAt(list) && isListAt(list + 1)) ++list;
    if (!isListAt(list)) return std::nullopt;
    LayoutPart column{.kind = LayoutPart::down, .gap = 2};
    // Has to be decided before the loop below moves next_.
    const bool alone = next_ == list && is(list, Kind::list);
    while (next_ <= list) column.parts.push_back(take());
    if (alone) column.parts[0].least.width = wideList; // it holds whole lines of facts
    // Lists that stand side by side begin at the same height, whatever is above them.
    if (column.parts.size() == 3) column.parts[1].least.height = fieldLine;
    return column;
}

LayoutPart Arranger::takeContent() {
    LayoutPart content{.kind = LayoutPart::down, .gap = 5};
    LayoutPart row{.kind = LayoutPart::across, .gap = 8}; // of columns, or of group boxes
    size_t columns = 0;
    // Ends the row of columns and begins an empty one. columns keeps how many it had, 0 if there
    // was nothing to end.
    const auto flush = [&] {
        columns = row.parts.size();
        if (columns) content.parts.push_back(std::exchange(row, {.kind = LayoutPart::across, .gap = 8}));
    };
    while (next_ < end_) {
        if (is(next_, Kind::group)) {
            // At most two group boxes stand side by side, and lists do not mix with them.
            if (!row.parts.empty() && (row.parts.back().kind != LayoutPart::frame || row.parts.size() == 2))
                flush();
            row.parts.push_back(takeGroup());
            row.even = true;
        } else if (std::optional<LayoutPart> column = takeColumn()) {
            if (!row.parts.empty() && row.parts.back().kind == LayoutPart::frame) flush();
            row.parts.push_back(std::move(*column));
        } else if (!row.parts.empty() && row.parts.back().kind != LayoutPart::frame &&
                   is(next_, Kind::push)) {
            // Buttons between two lists move things from one to the other.
            LayoutPart buttons{.kind = LayoutPart::down};
            while (is(next_, Kind::push)) buttons.parts.push_back(take());
            row.parts.push_back(std::move(buttons));
        } else {
            flush();
            // Below several lists, their fields go on in the same columns.
            if (columns > 1 && is(next_, Kind::label) && is(next_ + 1, Kind::comboBox) &&
                is(next_ + 3, Kind::comboBox)) {
                // The condition above has seen combo boxes at next_ + 1 and next_ + 3, so at least
                // one pair is taken here, and no more than there were columns above.
                while (row.parts.size() < columns && is(next_, Kind::label) &&
                       is(next_ + 1, Kind::comboBox)) {
                    LayoutPart pair{.kind = LayoutPart::down, .gap = 2};
                    pair.parts.push_back(take());
                    pair.parts.push_back(take());
                    // As wide as a list, so that it lines up with the column above.
                    pair.parts.back().least.width = listWidth_;
                    row.parts.push_back(std::move(pair));
                }
                flush();
                columns = 0;
                continue;
            }
            columns = 0;
            content.parts.push_back(takeLine());
        }
    }
    flush();
    // Only lines directly below each other are aligned; a row of columns in between starts a new
    // run.
    alignLabels(content.parts);
    return content;
}

// ---- The whole dialog ----

// The row where the buttons begin that end the dialog.
size_t Arranger::firstCommand() const {
    const auto endsDialog = [](const LayoutRow &row) {
        return row.kind == Kind::push &&
               (row.id == IDOK || row.id == IDCANCEL || row.is(dialogStyle::defaultPushButton));
    };
    size_t first = static_cast<size_t>(std::ranges::find_if(rows_, endsDialog) - rows_.begin());
    while (first > 0 && rows_[first - 1].kind == Kind::push) --first;
    // Push buttons right before the found one belong to the same column. When none ends the
    // dialog, the search gives the end of the rows, and the push buttons standing there are taken
    // instead.
    return first;
}

LayoutPart Arranger::takeCommands() {
    LayoutPart commands{.kind = LayoutPart::down};
    while (is(next_, Kind::push) || is(next_, Kind::check)) commands.parts.push_back(take());
    return commands;
}

bool Arranger::isMessage(size_t end) const {
    // Depends on the order of ControlKind: whatever comes up to Kind::line counts as mere message.
    // With no rows before the buttons this is true as well.
    return std::all_of(rows_.begin(), rows_.begin() + static_cast<std::ptrdiff_t>(end),
                       [](const LayoutRow &row) { return row.kind <= Kind::line; });
}

Size Arranger::arrange(std::vector<Rect> &places) {
    const size_t all = end_, command = firstCommand();
    // Stops takeContent before the buttons, which it would otherwise put into lines of its own.
    // What follows them is read after end_ is restored.
    end_ = command;
    LayoutPart content = takeContent();
    end_ = all;
    LayoutPart commands = takeCommands();
    LayoutPart rest = takeContent();

    LayoutPart whole{.kind = LayoutPart::down, .gap = margin};
    if (isMessage(command) && rest.parts.empty()) {
        commands.kind = LayoutPart::across;
        // An empty part goes before and after the buttons, so that the row has the same room on
        // both sides.
        const LayoutPart room{.wide = true};
        for (LayoutPart &button : commands.parts) button.wide = false;
        commands.parts.insert(commands.parts.begin(), room);
        commands.parts.push_back(room);
        whole.parts = {std::move(content), std::move(commands)};
    } else {
        LayoutPart upper{.kind = LayoutPart::across, .gap = margin};
        for (LayoutPart &button : commands.parts) button.wide = true;
        if (!content.parts.empty()) upper.parts.push_back(std::move(content));
        // The column of buttons is as wide as the widest of them.
        const int width = commands.size().width;
        for (LayoutPart &button : commands.parts) button.least.width = width, button.wide = false;
        if (!commands.parts.empty()) upper.parts.push_back(std::move(commands));
        whole.parts = {std::move(upper)};
        if (!rest.parts.empty()) whole.parts.push_back(std::move(rest));
    }
    const Size size = whole.size();
    // Fills the entries of the arranged rows only; those of the rows apart are left for
    // placeApart.
    whole.place({margin, margin, margin + size.width, margin + size.height}, places);
    // The margin counts on both sides: 200 by 80 units of controls make a client area of 214 by
    // 94.
    return {size.width + 2 * margin, size.height + 2 * margin};
}

// Has to run after arrange, because it copies the finished place of the host. Without a host the
// control goes beyond the lower right corner of the client area, where it is not seen.
void placeApart(const std::vector<LayoutRow> &rows, Size client, std::vector<Rect> &places) {
    for (const LayoutRow &row : rows) {
        if (!isApart(row, rows)) continue;
        const LayoutRow *const host = hostOf(row, rows);
        places[static_cast<size_t>(row.index)] =
            host ? places[static_cast<size_t>(host->index)]
                 : Rect{client.width, client.height, client.width + listWidth, client.height + listHeight};
    }
}

} // namespace

DialogTemplate systemDialog(int number) {
    // equal_range needs the table sorted by dialog number. An unknown number gives no rows, and so
    // an empty template.
    const auto rows = std::ranges::equal_range(data::dialogs, number, {}, &DialogRow::dialog);
    return layOutDialog({rows.begin(), rows.end()});
}

DialogTemplate layOutDialog(std::span<const DialogRow> rows) {
    DialogTemplate dialog;
    if (rows.empty()) return dialog;
    // The first row describes the dialog itself, the others its controls.
    const DialogRow &head = rows.front();
    dialog.number = head.dialog;
    dialog.text = head.text;
    // WS_VISIBLE makes CreateDialogParam show the window; a modal dialog does without it.
    if (head.style & dialogStyle::modeless) dialog.style |= WS_VISIBLE;
    if (head.style & dialogStyle::noSystemMenu) dialog.style &= ~WS_SYSMENU;

    std::vector<LayoutRow> controls;
    for (const DialogRow &row : rows.subspan(1)) {
        // The index is the position among the controls, so controls, dialog.controls and places
        // all run in parallel.
        const LayoutRow read = readRow(row, static_cast<int>(controls.size()));
        controls.push_back(read);
        dialog.controls.push_back({.windowClass = std::string(row.windowClass),
                                   .text = (read.kind == Kind::icon ? "#" : "") + std::string(row.text),
                                   .id = row.control,
                                   .style = styleOf(read)});
    }
    markGroups(controls, dialog.controls);

    // Only for measuring, and deleted below; makeWindow makes the one that the dialog uses.
    const Font font = makeDialogFont(dialog);
    std::vector<Rect> places(controls.size());
    constexpr int fileListWidth = 130; // files have long names
    const bool listsFiles = head.style & dialogStyle::fileDialogTemplate;
    Size client = Arranger(controls, font, listsFiles ? fileListWidth : listWidth).arrange(places);
    // The title must fit too. 210 pixels at an average width of 7 are 120 units.
    client.width = std::max(client.width, captionWidth(dialog.text) * 4 / dialogUnits(font).width);
    DeleteObject(font);
    // Only now, because controls without a host are put beyond the final width.
    placeApart(controls, client, places);
    for (size_t i = 0; i < places.size(); ++i) {
        // The height of a combo box includes its list.
        if (controls[i].kind == ControlKind::comboBox) places[i].bottom += openList;
        dialog.controls[i].place = places[i];
    }
    // Left and top of 0 make placeOf put the dialog in the middle of its owner.
    dialog.place = {0, 0, client.width, client.height};
    return dialog;
}

} // namespace platform
