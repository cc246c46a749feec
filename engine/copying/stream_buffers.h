// What objects are written into when they go on a journey, and read from when they arrive: numbers, texts and
// blocks, one behind the other.
//
// A stream comes from anywhere. Whatever it lacks is read as 0 or as nothing, and remembered: a reader goes
// on without checking each item, and asks for the status in the end. No number of things is believed beyond
// what the rest of the stream has room for.
#pragma once

#include "engine/classes/class_table.h"
#include "engine/resources/resources.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

namespace engine {

struct BookFile;

// A finished one.
using ObjectStream = std::vector<std::byte>;

enum class ObjectIds {
    fresh, // the objects are new
    kept,  // they come back to the page that they have left, or come with all of it
};

class WriteBuffer {
public:
    // The stream begins with the classes of the book: others may know them by other ids.
    explicit WriteBuffer(const ClassTable &classes);

    void putWord(uint16_t value) { put(data::Stored<uint16_t>(value)); }
    void putLong(uint32_t value) { put(data::Stored<uint32_t>(value)); }
    void putBytes(std::span<const std::byte> bytes) {
        stream_.insert(stream_.end(), bytes.begin(), bytes.end());
    }
    void putBlock(std::span<const std::byte> bytes) { // with its length, as all that follow
        putLong(static_cast<uint32_t>(bytes.size()));
        putBytes(bytes);
    }
    void putText(std::string_view text);
    template<class Record>
    void putRecord(const Record &record) {
        putBlock(std::as_bytes(std::span(&record, 1)));
    }

    // Something that readers can pass over: it begins with the place of its end.
    size_t beginPart();
    void endPart(size_t begin);

    ObjectStream finish();

    // Kept: they come back to this book, whatever path it has by then.
    ObjectIds ids = ObjectIds::fresh;

private:
    template<class Number>
    void put(const Number &number) {
        putBytes(std::as_bytes(std::span(&number, 1)));
    }
    void setLong(size_t at, uint32_t value);

    ObjectStream stream_;
};

class ReadBuffer {
public:
    // For the book into which is read. The stream must stay where it is.
    ReadBuffer(std::span<const std::byte> stream, BookFile &book);
    ReadBuffer(const ReadBuffer &) = delete;
    ReadBuffer &operator=(const ReadBuffer &) = delete;

    // By which the stream names the book. Empty: by none.
    const std::string &pathOfBook() const { return pathOfBook_; }
    bool isFromOutside() const { return isFromOutside_; } // from another program
    // A text that names objects, as the book keeps it.
    std::string keptReferences(std::string_view text) const;

    // 0, or the first thing that was wrong: 60, the stream is damaged, or 1, there is no such class here.
    uint8_t status() const { return status_; }
    bool isGood() const { return status_ == 0; }
    void fail(uint8_t status = status::dataTooShort) {
        if (isGood()) status_ = status;
        rest_ = {};
    }

    uint16_t word() { return number<uint16_t>(); }
    uint32_t longWord() { return number<uint32_t>(); }
    // How many things follow that take up at least so many bytes each.
    size_t count(size_t leastSize);
    std::span<const std::byte> bytes(size_t count);
    std::span<const std::byte> block() { return bytes(longWord()); }
    std::string_view text();
    // A block of just this size.
    template<class Record>
    Record record() {
        Record record{};
        readInto(std::as_writable_bytes(std::span(&record, 1)));
        return record;
    }
    void readInto(std::span<std::byte> record);

    // The id that a class has here. The book takes its library when it must.
    uint16_t classId();
    // Where a part ends; and there.
    size_t partEnd();
    void skipTo(size_t end);

    ObjectIds ids = ObjectIds::fresh;
    // That have come into a book by this stream.
    NewResources resources;
    // Objects lie in others. Too deep in there, reading fails.
    class Inside {
    public:
        Inside(ReadBuffer &buffer, int most) : buffer_(buffer) {
            if (++buffer_.depth_ > most) buffer_.fail();
        }
        ~Inside() { --buffer_.depth_; }
        Inside(const Inside &) = delete;
        Inside &operator=(const Inside &) = delete;

    private:
        ReadBuffer &buffer_;
    };

private:
    template<class Number>
    Number number() {
        const auto bytes = this->bytes(sizeof(Number));
        return bytes.empty() ? Number{0}
                             : Number{*reinterpret_cast<const data::Stored<Number> *>(bytes.data())};
    }

    std::span<const std::byte> stream_, rest_;
    struct Class {
        uint16_t there, here; // ids; 0: not known here
        std::string_view name, library;
    };
    BookFile &book_;
    std::string pathOfBook_;
    bool isFromOutside_ = false;
    std::vector<Class> classes_;
    uint8_t status_ = 0;
    int depth_ = 0;
};

} // namespace engine
