/*
 * Prints the header and footer fields of the book's scratch page above and below the room for
 * pages on a sheet. For each field that has text, print first has sayCodes hand over the date, the
 * time and the sheet number, then sends printLines twice: once to learn how far down the text
 * reaches, and once to the printer. Date and time are worked out once and kept, while the sheet
 * counter rises at the end of print, so sayCodes speaks of the sheet at hand as sheets_ + 1.
 */
#include "app/print/sheet_texts.h"

#include "app/runtime/run_text.h"
#include "app/shell/program.h"
#include "engine/books/navigation.h"
#include "engine/display/print_mode.h"
#include "engine/objects/sheet_texts.h"
#include "engine/text/drawing.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"

namespace app {

using engine::Reference;
using platform::Rect;

namespace {

std::string textOfExpression(Runtime &runtime, std::string_view expression) {
    // An expression that doesn't compile gives an empty text.
    const engine::CodePointer code = CompileExpressionText(runtime, expression);
    if (!code) return {};
    return std::string(
        textOf(runtime.call, VALUETOSTRING(runtime.call, EvaluateCompiledExpression(runtime, code))));
}

} // namespace

void SheetTexts::sayCodes(engine::Value field) {
    if (date_.empty()) {
        date_ = textOfExpression(program_.runtime, "sysDate");
        time_ = textOfExpression(program_.runtime, "sysTime");
    }
    // The order is that of the messages, which are counted up from setPlaceholder1: date, time,
    // sheet number. On the first sheet sheets_ is 0, so the number is 1.
    const std::string codes[] = {date_, time_, std::to_string(sheets_ + 1)};
    engine::CallRecord own;
    for (size_t i = 0; i < std::size(codes); ++i) {
        const std::string_view text = codes[i];
        CDBSENDVALUE(own, field, static_cast<uint16_t>(engine::objectMessage::setPlaceholder1 + i), &text);
    }
}

void SheetTexts::print(const OpenPrinter &printer, const Rect &room) {
    engine::CallRecord own;
    const engine::Value book = program_.viewers.main().book;
    if (!CDBGETVALUE(own, book, engine::property::hasScratchPage)) return;
    const Reference page(CDBCREATEPAGEREF(own, book, engine::pageKind::scratch));
    // room is in pixels of the printer, while the fields are laid out in page units, so each edge
    // is converted.
    const int left = printer.unitsAcross(room.left), right = printer.unitsAcross(room.right);
    const Rect above{left, 0, right, printer.unitsDown(room.top)},
        below{left, printer.unitsDown(room.bottom), right, printer.unitsDown(printer.printable.height)};
    const engine::PrintPass pass(printer.context, 100, printer.inColor);
    for (const auto &[which, place] :
         {std::pair{engine::sheetText::header, above}, {engine::sheetText::footer, below}}) {
        const Reference field(CDBCREATEGRAPHICREF(own, page, engine::objectClass::Field, which));
        if (!field || place.height() <= 0 || !CDBGETVALUE(own, field, engine::property::textLength)) continue;
        sayCodes(field);
        // This round has no context, and a bottom far below any sheet, so that output.bottom tells
        // where the whole text would end.
        engine::TextOutput output{.box = {place.left, place.top, place.right, INT16_MAX}};
        CDBSENDVALUE(own, field, engine::objectMessage::printLines, &output);
        // A footer that is too long begins higher, so that all of it stays on the paper.
        const int missing =
            which == engine::sheetText::footer ? std::max(output.bottom - place.bottom, 0) : 0;
        // If the strip reaches from 900 to 1000 and the text would end at 1040, 40 are missing and
        // the footer begins at 860. It never begins above 0. For a header nothing is missing, so
        // it keeps its place.
        output = {.context = printer.target,
                  .box = {place.left, std::max(place.top - missing, 0), place.right, place.bottom}};
        CDBSENDVALUE(own, field, engine::objectMessage::printLines, &output);
    }
    ++sheets_;
}

} // namespace app
