/*
 * Packs numbers, texts and blocks into one run of bytes and takes them out again in the same
 * order. A stream starts with its length and a table of the classes in the writing book, from
 * which the reader learns which class here answers to which id there. On the reading side rest_
 * shrinks from the front, and the position is the size of stream_ less that of rest_. The first
 * failure empties rest_, so later reads give 0 or nothing.
 */
#include "engine/copying/stream_buffers.h"

#include "engine/books/book_file.h"
#include "engine/clients/object_texts.h"
#include "engine/copying/clipboard.h"
#include "engine/extensions/libraries.h"
#include "engine/resources/resources.h"

#include <algorithm>
#include <cstring>
#include <limits>

namespace engine {

// ---- Writing ----

WriteBuffer::WriteBuffer(const ClassTable &classes) {
    // Holds the first four bytes free; finish writes the whole length there, these four included.
    putLong(0); // the length, when it is known
    const auto all = classes.all();
    putWord(static_cast<uint16_t>(all.size()));
    for (const ClassRow *const row : all) {
        putWord(row->id);
        putText(row->extension ? row->extension->description.name : row->name);
        putText(row->extension ? std::string_view(row->extension->library) : std::string_view());
        putText(row->name); // in that book
    }
}

void WriteBuffer::putText(std::string_view text) {
    // The length goes as a word, so a text of 70000 characters is cut to 65535.
    text = text.substr(0, std::numeric_limits<uint16_t>::max());
    putWord(static_cast<uint16_t>(text.size()));
    putBytes(std::as_bytes(std::span(text)));
}

void WriteBuffer::setLong(size_t at, uint32_t value) {
    const data::Stored<uint32_t> stored(value);
    std::memcpy(&stream_[at], &stored, sizeof stored);
}

// Gives the place of the number that endPart fills in. A part begun at 100 with 20 bytes of
// content gets 124 there: ends count from the start of the stream.
size_t WriteBuffer::beginPart() {
    putLong(0);
    return stream_.size() - sizeof(uint32_t);
}
void WriteBuffer::endPart(size_t begin) {
    setLong(begin, static_cast<uint32_t>(stream_.size()));
}

ObjectStream WriteBuffer::finish() {
    setLong(0, static_cast<uint32_t>(stream_.size()));
    stream_.shrink_to_fit();
    return std::move(stream_);
}

// ---- Reading ----

namespace {

uint16_t idHere(const BookFile &book, std::string_view name, std::string_view library) {
    const ClassRow *const row = book.classes->find(name, library);
    return row ? row->id : uint16_t{0};
}

} // namespace

ReadBuffer::ReadBuffer(std::span<const std::byte> stream, BookFile &book) : rest_(stream), book_(book) {
    const uint32_t length = longWord();
    // The length counts its own four bytes, so less than 4 can't be right.
    if (length < sizeof length || length > stream.size()) {
        fail();
        return;
    }
    stream_ = stream.first(length); // the memory that holds it may be larger
    pathOfBook_ = pathInStream(book, stream_);
    isFromOutside_ = engine::isFromOutside(stream_);
    rest_ = stream_.subspan(sizeof length);
    // An id and the lengths of three texts, two bytes each: the least that a class takes up.
    constexpr size_t leastSize = 8;
    for (size_t left = count(leastSize); left > 0 && isGood(); --left) {
        const uint16_t id = word();
        const std::string_view name = text(), library = text();
        // The name in the writing book has no use here but must be passed over.
        text();
        classes_.push_back({id, idHere(book, name, library), name, library});
    }
}

std::string ReadBuffer::keptReferences(std::string_view text) const {
    return withoutOwnPath(withoutOwnPath(text, book_.path), pathOfBook_);
}

std::span<const std::byte> ReadBuffer::bytes(size_t count) {
    // All or nothing: fail has emptied rest_ by the time it is returned, so the result is empty.
    if (count > rest_.size()) return fail(), rest_;
    const auto taken = rest_.first(count);
    rest_ = rest_.subspan(count);
    return taken;
}

size_t ReadBuffer::count(size_t leastSize) {
    const size_t count = word();
    return count * leastSize <= rest_.size() ? count : (fail(), size_t{0});
}

std::string_view ReadBuffer::text() {
    const auto characters = bytes(word());
    return {reinterpret_cast<const char *>(characters.data()), characters.size()};
}

void ReadBuffer::readInto(std::span<std::byte> record) {
    const auto bytes = block();
    if (bytes.size() == record.size())
        std::ranges::copy(bytes, record.begin());
    else
        fail();
}

// Translates an id of the stream. A class unknown here may come with its library; the id found is
// then kept in the table, so the next object of that class needs no library call.
uint16_t ReadBuffer::classId() {
    const uint16_t id = word();
    const auto found = std::ranges::find(classes_, id, &Class::there);
    if (found == classes_.end()) return fail(status::noClass), uint16_t{0};
    CallRecord call;
    if (!found->here && !found->library.empty() && bringLibrary(call, book_, found->library))
        found->here = idHere(book_, found->name, found->library);
    if (!found->here) fail(call.status ? call.status : status::noClass);
    return found->here;
}

size_t ReadBuffer::partEnd() {
    const size_t end = longWord();
    // It only leads forward.
    if (end < stream_.size() - rest_.size() || end > stream_.size()) fail();
    return end;
}

void ReadBuffer::skipTo(size_t end) {
    const size_t at = stream_.size() - rest_.size();
    if (end < at) fail();
    // After a failure nothing is skipped, as end - at could fall below 0 and wrap around.
    bytes(isGood() ? end - at : 0);
}

} // namespace engine
