// The text of a field beside Pango: a text of 30,000 characters in 1,000 paragraphs, laid out as a whole, and
// typed into at its start.
#include "benchmarks/measure.h"

#include "engine/core/book_file.h"
#include "engine/core/books.h"
#include "engine/core/clients.h"
#include "engine/core/engine_start.h"
#include "engine/core/navigation.h"
#include "engine/text/keys.h"
#include "engine/text/walk.h"
#include "engine/values/script_heap.h"
#include "platform/drawing.h"
#include "platform/fonts.h"
#include "platform/machine.h"

#include <pango/pangoft2.h>

#include <cstring>
#include <iostream>

namespace {

constexpr int keys = 1000, width = 400, height = 300; // pixels
constexpr int pixel = 15;                             // page units

std::string thousandParagraphs(std::string_view lineBreak) {
    std::string text;
    for (int i = 0; i < 1000; ++i) (text += "Thirty characters in a row. ") += lineBreak;
    return text;
}

// Paints what a change has damaged, as a field does.
void paint(platform::DeviceContext context, const engine::Text &text) {
    const platform::Rect area = engine::TakeDamage(text).area;
    const int left = area.left / pixel, top = area.top / pixel;
    platform::SaveDC(context);
    platform::IntersectClipRect(context, left, top, area.right / pixel, area.bottom / pixel);
    platform::PatBlt(context, left, top, area.width() / pixel, area.height() / pixel, platform::WHITENESS);
    const int last = engine::LineAtHeight(text, area.bottom - 1);
    for (int line = engine::LineAtHeight(text, area.top); line <= last; ++line) {
        const int baseline = engine::LineTop(text, line) + engine::LineAt(text, line).ascent;
        for (const engine::TextPiece &piece : engine::TextPieces(text, line)) {
            platform::SelectObject(context, piece.font->font);
            platform::TextOut(context, piece.x / pixel,
                              (baseline - piece.font->ascent + piece.font->shift) / pixel,
                              text.characters().substr(static_cast<size_t>(piece.from),
                                                       static_cast<size_t>(piece.to - piece.from)));
        }
    }
    platform::RestoreDC(context, -1);
}

struct Pango {
    Pango() : map(pango_ft2_font_map_new()), context(pango_font_map_create_context(map)) {
        pango_ft2_font_map_set_resolution(PANGO_FT2_FONT_MAP(map), 96, 96);
        layout = pango_layout_new(context);
        PangoFontDescription *const font = pango_font_description_from_string("Liberation Sans 10");
        pango_layout_set_font_description(layout, font);
        pango_font_description_free(font);
        pango_layout_set_width(layout, width * PANGO_SCALE);
    }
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
    CdbEnterClient(call, client, ClientKind::any);
    const BookFile &book = *threadOf(client)->book;
    void *const page = threadOf(client)->page->record;
    const Near<data::Field> made(OBJNEWNEAR(call, page, sizeof(data::Field), data::Field::classId).offset);
    data::Field &field = *nearRecord(page, made);
    field.bounds = {0, 0, width * pixel, height * pixel};
    FontDescription font{};
    font.face = "Arial";
    font.height = -200;
    field.defaultFormat = FormatFindOrAdd(call, *book.record, font);
    TextFocusGained(call, field);

    size_t lines = 0;
    const std::string text = thousandParagraphs("\r\n"), pangoText = thousandParagraphs("\n");
    {
        Text open(call, field);
        open.insert(0, text, {0, plainFormat, {}, 0, 0});
    }
    const double ours = benchmarks::timeOf(10, [&] {
        Text open(call, field);
        open.layOutAgain();
        lines = open.lines().all.size();
    });
    Pango pango;
    int theirLines = 0;
    benchmarks::report("layout of 30,000 characters", ours, "Pango",
                       benchmarks::timeOf(1, [&] { theirLines = pango.layOut(pangoText); }));

    const platform::DeviceContext screen = platform::CreateDC("DISPLAY");
    double typing = 1e9;
    for (int round = 0; round < 7; ++round) {
        {
            Text open(call, field);
            open.erase({0, open.length() - static_cast<int>(text.size())});
            TextSetSelection(open, 0, 0);
        }
        const benchmarks::StopWatch watch;
        for (int key = 0; key < keys; ++key) {
            Text open(call, field);
            TextTypeKey(open, key % 6 == 5 ? ' ' : 'a', 0);
            paint(screen, open);
        }
        typing = std::min(typing, watch.milliseconds());
    }
    std::printf("%-50s %10.3f ms   for all, painted one by one\n", "1,000 keys at its start", typing);
    std::printf("%zu and %d lines\n", lines, theirLines);
}
