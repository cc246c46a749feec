#include "engine/objects/sheet_texts.h"

#include "engine/books/book_file.h"
#include "engine/books/navigation.h"
#include "engine/classes/id_table.h"
#include "engine/display/record_styles.h"
#include "engine/objects/new_objects.h"
#include "engine/objects/object_changes.h"
#include "engine/objects/page_object.h"
#include "engine/text/font_lists.h"
#include "engine/text/text.h"
#include "platform/text.h"

#include <vector>

namespace engine {
namespace {

constexpr std::string_view codeLetters = "DTP"; // of the placeholders 1, 2 and 3

LayerPointer scratchPage(BookRequest book) {
    BookFile *const file = bookOfObject(book.record);
    return file ? FindPageLayer(book.call, *file, pageKind::scratch, {}) : LayerPointer();
}

data::Field *fieldOn(const Layer &page, uint32_t which) {
    CallRecord own;
    const Near<void> place = findById(own, page.record, page.page()->ids, which);
    data::PageObject *const object =
        place ? nearRecord(page.record, Near<data::PageObject>(place.offset)) : nullptr;
    return object && classOf(object) == objectClass::Field ? static_cast<data::Field *>(object) : nullptr;
}

// Both at once, so that they have their ids. Their size matters only to whoever edits them.
bool makeFields(CallRecord &call, Layer &page) {
    const PageRect corners{0, 0, 6660, 1860};
    DrawingStyle style;
    style.text.font.face = "Arial";
    style.text.font.height = FontHeightFromPoints(10);
    for (const uint32_t which : {sheetText::header, sheetText::footer}) {
        if (fieldOn(page, which)) continue;
        data::PageObject *const object = NewPageObjectRecord(call, page.record, objectClass::Field);
        if (!object) return false;
        placeObject(*object, corners);
        if (!PutInFront(call, page.record, *object)) {
            DiscardNewObject(*object, page.record, false);
            return false;
        }
        DispatchSend(call, object, objectMessage::initialise, &style, &corners);
        auto &field = static_cast<data::Field &>(*object);
        field.borderStyle = fieldBorder::none;
        field.fillColor = storedColor(0xFFFFFF);
    }
    return !call.status;
}

struct CodedText {
    std::string characters;
    std::vector<data::StyleRun> runs;
};

// Each code becomes one character with a run of its own. Other tildes are characters like all.
CodedText coded(std::string_view text) {
    CodedText result;
    const auto begin = [&](uint8_t kind) {
        const auto start = static_cast<uint16_t>(result.characters.size());
        if (!result.runs.empty() && result.runs.back().start == start) result.runs.pop_back();
        result.runs.push_back({start, plainFormat, {}, kind, 0});
    };
    begin(0);
    for (size_t i = 0; i < text.size(); ++i) {
        const size_t kind = text[i] == '~' && i + 1 < text.size()
                                ? codeLetters.find(static_cast<char>(
                                      platform::AnsiUpper(static_cast<unsigned char>(text[i + 1]))))
                                : codeLetters.npos;
        if (kind == codeLetters.npos) {
            result.characters += text[i];
            continue;
        }
        begin(static_cast<uint8_t>(kind + 1));
        result.characters += static_cast<char>(kind + 1);
        begin(0);
        ++i;
    }
    if (result.runs.size() > 1 && result.runs.back().start == result.characters.size())
        result.runs.pop_back();
    return result;
}

} // namespace

std::string sheetTextOf(BookRequest book, uint32_t which) {
    if (!book->scratchPage) return {};
    const LayerPointer page = scratchPage(book);
    data::Field *const field = page ? fieldOn(*page, which) : nullptr;
    if (!field) return {};
    const KeepInMemory atWork(page->record);
    const Text text(book.call, *field);
    const std::string_view characters = text.characters();
    const auto isCode = [&](size_t at) {
        return text.runs()[text.runAt(static_cast<int>(at))].flags & runFlag::placeholder;
    };
    bool hasCodes = false;
    for (size_t i = 0; i < characters.size(); ++i)
        hasCodes |= characters[i] >= 1 && characters[i] <= 3 && isCode(i);
    if (!hasCodes) return std::string(characters);

    std::string script;
    for (size_t i = 0; i < characters.size(); ++i) {
        const char character = characters[i];
        if (character >= 1 && character <= 3 && isCode(i))
            script += {'~', codeLetters[static_cast<size_t>(character - 1)]};
        else if (character == '\r' && characters.substr(i, 2) == "\r\n")
            script += "\"&CRLF&\"", ++i;
        else if (character == '\n')
            script += "\"&LF&\"";
        else
            script += character == '"' ? "\"\"" : std::string(1, character);
    }
    return script;
}

bool setSheetText(BookRequest book, uint32_t which, std::string_view text) {
    const LayerPointer page = scratchPage(book);
    if (!page) return false;
    const KeepInMemory atWork(page->record);
    if (!makeFields(book.call, *page)) return false;
    data::Field *const field = fieldOn(*page, which);
    if (!field) return book.fail(status::objectNotFound);
    CodedText fresh = coded(text);
    Text words(book.call, *field);
    return words.replaceAll(fresh.characters, std::move(fresh.runs));
}

} // namespace engine
