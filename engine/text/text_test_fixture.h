// A book with one field, for tests of texts. With the built-in font each character is 120 page units wide and
// each line 240 high.
#pragma once

#include "engine/books/books_test_fixture.h"
#include "engine/text/lines.h"

namespace engine {

class TextTest : public BookTest {
protected:
    static constexpr int character = 120, line = 240;

    TextTest() {
        CDBVIEWPAGE(call, client, pageKind::first);
        page_ = threadOf(client)->page.get();
        const auto made = OBJNEWNEAR(call, page_->record, sizeof(data::Field), data::Field::classId);
        field = nearRecord(page_->record, Near<data::Field>(made.offset));
        field->borderStyle = fieldBorder::none;
        FontDescription font{};
        font.face = "Arial";
        font.height = -200;
        field->defaultFormat = FormatFindOrAdd(call, *book().record, font);
        setSize(20, 10);
    }

    // In characters and lines. The field lies in the corner of the page.
    void setSize(int columns, int rows) {
        // Wrapping keeps a little free.
        field->bounds = {0, 0, static_cast<int16_t>(columns * character + 48),
                         static_cast<int16_t>(rows * line)};
        field->layoutFlags |= layoutFlag::layoutWanted;
    }

    static data::StyleRun plain() { return {0, plainFormat, {}, 0, 0}; }

    data::Field *field = nullptr;

private:
    Layer *page_ = nullptr;
};

} // namespace engine
