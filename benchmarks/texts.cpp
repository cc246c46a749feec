// The text of a field beside Pango: a text of 30,000 characters in 1,000 paragraphs, laid out as a whole.
#include "benchmarks/measure.h"

#include "engine/books/book_file.h"
#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/clients/clients.h"
#include "engine/engine_start.h"
#include "engine/text/walk.h"
#include "engine/values/script_heap.h"
#include "platform/fonts.h"
#include "platform/machine.h"

#include <pango/pangoft2.h>

#include <iostream>

namespace {

constexpr int width = 400, height = 300; // pixels
// The page is thus 6,000 by 4,500 units large, and the field covers it all.
constexpr int pixel = 15;                // page units

std::string thousandParagraphs(std::string_view lineBreak) {
    std::string text;
    // The sentence has 28 characters with its last blank. With "\r\n" a paragraph has 30, which
    // makes 30,000 in all; with "\n" it has 29.
    for (int i = 0; i < 1000; ++i) (text += "Thirty characters in a row. ") += lineBreak;
    return text;
}

struct Pango {
    // The context is made from the map, so map must stay declared before context.
    Pango() : map(pango_ft2_font_map_new()), context(pango_font_map_create_context(map)) {
        pango_ft2_font_map_set_resolution(PANGO_FT2_FONT_MAP(map), 96, 96);
        layout = pango_layout_new(context);
        PangoFontDescription *const font = pango_font_description_from_string("Liberation Sans 10");
        pango_layout_set_font_description(layout, font);
        // The layout keeps a copy of the description, so this one can go.
        pango_font_description_free(font);
        // Pango counts in fractions of a pixel, hence the factor.
        pango_layout_set_width(layout, width * PANGO_SCALE);
    }
    // Setting the text only drops the old layout. Asking for the number of lines makes Pango lay
    // it out.
    int layOut(const std::string &text) {
        pango_layout_set_text(layout, text.data(), static_cast<int>(text.size()));
        return pango_layout_get_line_count(layout);
    }

    PangoFontMap *map;
    PangoContext *context;
    PangoLayout *layout;
};

} // namespace

int main() {
    using namespace engine;
    platform::Machine machine;
    const platform::TaskHere here(machine);
    CallRecord call;
    CDBINIT(call);
    const Client client = CDBCREATEINSTANCE(call, {}, true, 0);
    if (!CDBFILENEW(call, client, {width * pixel, height * pixel}) ||
        !CDBVIEWPAGE(call, client, pageKind::first)) {
        std::cerr << "No book can be made: status " << int{call.status} << ".\n";
        return 1;
    }
    // The record functions below are called directly, so the client is entered first.
    CdbEnterClient(call, client, ClientKind::any);
    const BookFile &book = *threadOf(client)->book;
    void *const page = threadOf(client)->page->record;
    // Holds an offset within the page's record, which nearRecord turns into an address.
    const Near<data::Field> made(OBJNEWNEAR(call, page, sizeof(data::Field), data::Field::classId).offset);
    data::Field &field = *nearRecord(page, made);
    field.bounds = {0, 0, width * pixel, height * pixel};
    FontDescription font{};
    font.face = "Arial";
    // 200 units at 15 to the pixel are 13.3 pixels, the same as Pango's 10 points at 96 pixels to
    // the inch: 10 * 96 / 72.
    font.height = -200;
    field.defaultFormat = FormatFindOrAdd(call, *book.record, font);

    const std::string text = thousandParagraphs("\r\n"), pangoText = thousandParagraphs("\n");
    {
        // Filled once, outside the timing. The block closes this Text before the timed ones open
        // the field.
        Text open(call, field);
        open.insert(0, text, {0, plainFormat, {}, 0, 0});
    }
    const double ours = benchmarks::timeOf(10, [&] {
        Text open(call, field);
        // Without this, later rounds could find the layout of the round before.
        open.layOutAgain();
        open.lines(); // lays it out
    });
    Pango pango;
    benchmarks::report("layout of 30,000 characters", ours, "Pango",
                       benchmarks::timeOf(1, [&] { pango.layOut(pangoText); }));
}
