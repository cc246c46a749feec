#include "engine/store/run_time_values.h"

#include "data/records.h"
#include "engine/store/arena.h"
#include "engine/store/store.h"

#include <algorithm>
#include <span>

namespace engine {
namespace {

// The items behind a table, as many as its record really has room for.
template<class Item, class Table>
std::span<Item> itemsOf(const std::byte *segment, Near<Table> place, size_t count) {
    Table *const table = nearRecord(segment, place);
    if (!table) return {};
    const size_t room = Arena(const_cast<std::byte *>(segment)).sizeOf(place.offset) - sizeof *table;
    return data::behind<Item>(table, std::min(count, room / sizeof(Item)));
}

void clearRuns(const std::byte *segment, Near<data::StyleRunTable> place) {
    constexpr uint8_t holdsObject = 8;
    const data::StyleRunTable *const table = nearRecord(segment, place);
    if (!table) return;
    for (const data::StyleRun &run : itemsOf<data::StyleRun>(segment, place, table->count)) {
        const Near<data::EmbeddedObject> object(static_cast<uint16_t>(run.value));
        if (!(run.flags & holdsObject)) continue;
        if (data::EmbeddedObject *embedded = nearRecord(segment, object)) data::clearRunTimeValues(*embedded);
    }
}

void clearText(const std::byte *segment, Near<data::TextHeader> place) {
    if (const data::TextHeader *text = nearRecord(segment, place)) clearRuns(segment, text->runs);
}

// Parts without a class of their own are found through the record that they belong to.
void clearParts(const std::byte *segment, const data::Button &button) {
    if (data::ButtonGraphics *graphics = nearRecord(segment, button.graphics))
        data::clearRunTimeValues(*graphics);
}
void clearParts(const std::byte *segment, const data::Field &field) {
    clearText(segment, field.text);
}
void clearParts(const std::byte *segment, const data::ComboBox &box) {
    clearText(segment, box.text);
    clearText(segment, box.items);
}
void clearParts(const std::byte *segment, const data::Page &page) {
    const data::RecordTextList *const list = nearRecord(segment, page.recordTexts);
    if (!list) return;
    for (const auto text :
         itemsOf<Near<data::RecordTextHeader>>(segment, page.recordTexts, list->count & 0x7FFF))
        if (const data::RecordTextHeader *header = nearRecord(segment, text))
            clearRuns(segment, header->runs);
}
void clearParts(const std::byte *segment, const data::Book &book) {
    const data::FormatTable *const table = nearRecord(segment, book.formats);
    if (!table) return;
    for (const auto place : itemsOf<Near<data::CharacterFormat>>(segment, book.formats, table->count))
        if (data::CharacterFormat *format = nearRecord(segment, place)) data::clearRunTimeValues(*format);
}

template<class Record>
void clearPartsOf(const std::byte *segment, uint32_t record) {
    if (const Record *found = nearRecord(segment, Near<Record>(static_cast<uint16_t>(record))))
        clearParts(segment, *found);
}

} // namespace

void clearRunTimeValues(std::byte *segment) {
    Arena(segment).forEach([&](uint32_t record, uint16_t classId, uint32_t size) {
        // Buttons and fields never begin a segment: there their numbers mean the two parts of a script.
        const bool isScript = classId == data::Button::classId || classId == data::Field::classId;
        if (record == Arena::principal && isScript) return;
        data::clearRunTimeValues(classId, {reinterpret_cast<uint8_t *>(segment + record), size});
        switch (classId) {
        case data::Button::classId: return clearPartsOf<data::Button>(segment, record);
        case data::Field::classId: return clearPartsOf<data::Field>(segment, record);
        case data::ComboBox::classId: return clearPartsOf<data::ComboBox>(segment, record);
        case data::Page::classId: return clearPartsOf<data::Page>(segment, record);
        case data::Book::classId: return clearPartsOf<data::Book>(segment, record);
        }
    });
}

} // namespace engine
