// Writing a whole book into another file: everything stands there one behind the other, without holes.
//
// The new file grows beside the target and takes its place when it is complete and on the disk, so the target
// is the old file or the new one, whatever happens.
#include "engine/status.h"
#include "engine/store/compaction.h"
#include "engine/store/store_data.h"

#include <cstring>
#include <optional>

namespace engine {
namespace {

class BookWriter {
public:
    BookWriter(CallRecord &call, OpenBook &source, Packing &packing, ServedFile &target, uint32_t base)
        : call_(call), source_(source), packing_(packing), target_(target), position_(base) {}

    bool write(uint32_t type) {
        data::BookHeader header = headerOf(source_);
        const uint64_t base = position_;
        position_ += sizeof header;
        header.fileType = type;
        header.area.formatFlags = 0; // every segment that gets there is sound
        header.area.client5 = 0;
        header.rootPosition = 0;
        if (source_.directory.segments() && !writeNode(0, 0, header.rootPosition)) return false;
        const auto firstPage = source_.largeBlocks.copyTo(call_, target_, position_);
        if (!firstPage) return false;
        header.hugePosition = firstPage->position;
        header.hugeLength = firstPage->length;

        const uint32_t listSize = FreeSpace::storedSize(FreeSpace::freshSlots);
        uint32_t listPosition;
        if (!reserve(listSize, listPosition)) return false;
        const auto list = FreeSpace(position_).stored(FreeSpace::freshSlots);
        header.freeListPosition = listPosition;
        header.freeListLength = static_cast<uint16_t>(listSize);
        return target_.write(call_, listPosition, list.data(), list.size()) &&
               target_.write(call_, base, &header, sizeof header) && target_.flush(call_);
    }

    bool packed() const { return packed_; }

private:
    bool reserve(uint32_t size, uint32_t &position) {
        if (position_ + size >= FreeSpace::top) return fail(call_, status::noNumberLeft);
        position = static_cast<uint32_t>(position_);
        position_ += size;
        return true;
    }

    // A node stands in front of what it leads to.
    bool writeNode(int level, uint16_t number, data::Stored<uint32_t> &position) {
        uint32_t home;
        if (!source_.directory.load(call_, level, number) || !reserve(Directory::nodeSize(level), home))
            return false;
        data::DirectoryNode upper = {};
        data::DirectoryLeaf leaf = {};
        for (int slot = 15; slot >= 0; --slot) {
            const auto child = static_cast<uint16_t>(slot << 4 * level | number);
            if (level == 3) {
                if (!writeSegment(child, leaf.entries[slot])) return false;
            } else if (const uint16_t segments = source_.directory.segmentsBelow(level + 1, child)) {
                upper.entries[slot] = Directory::nodeEntry(level + 1, child, 0, segments);
                if (!writeNode(level + 1, child, upper.entries[slot].position)) return false;
            }
        }
        position = home;
        const void *bytes = level < 3 ? static_cast<const void *>(&upper) : &leaf;
        return target_.write(call_, home, bytes, Directory::nodeSize(level));
    }

    bool writeSegment(uint16_t number, data::DirectoryLeafEntry &entry) {
        if (!source_.directory.has(number)) return true;
        Directory::Segment *const segment = source_.directory.find(call_, number);
        Segments::Loaded *const loaded =
            segment ? storeData().segments.load(call_, source_, number, *segment) : nullptr;
        if (!loaded) return false;
        Segments::Loaded *const packed = packing_.active() ? packing_.pack(*loaded) : nullptr;
        const Segments::Loaded &written = packed ? *packed : *loaded;
        const uint32_t length = written.segment->length;
        uint32_t home = 0;
        const bool done = reserve(length, home) &&
                          target_.write(call_, home, Segments::bytes(written) + Segments::imageStart, length);
        entry = Directory::segmentEntry(number, *written.segment, home);
        if (packed) packing_.forget(*packed);
        packed_ |= packed != nullptr;
        return done;
    }

    CallRecord &call_;
    OpenBook &source_;
    Packing &packing_;
    ServedFile &target_;
    uint64_t position_;
    bool packed_ = false;
};

std::string folderOf(const std::string &path) {
    return path.substr(0, path.rfind('\\') + 1);
}

constexpr const char *newFile = "QVNEW"; // how the names of files begin that are still being written

// A name for a file beside the target that no other program takes at the same time: none has a work file with
// the number of this one.
std::string ownNameBeside(const std::string &target, const std::string &workFile) {
    constexpr std::string_view beforeNumber = "~OBJ";
    return folderOf(target) + newFile + workFile.substr(folderOf(workFile).size() + beforeNumber.size());
}

// Of programs that were killed while they wrote a book. Files that somebody has open can't be deleted, and
// those without a number are the user's.
void removeLeftovers(const std::string &folder) {
    constexpr int64_t day = 24 * 60 * 60;
    const int64_t now = platform::toHostTime(platform::dateNow());
    for (const platform::FoundFile &file : platform::findFiles(folder + newFile + "????.TMP")) {
        const std::string number = file.name.substr(std::strlen(newFile), 4);
        const bool isOurs = number.find_first_not_of("0123456789ABCDEF") == std::string::npos;
        if (isOurs && now - platform::toHostTime(unpackDate(file.modified)) > day)
            platform::deleteFile(folder + file.name);
    }
}

bool writeNew(CallRecord &call, OpenBook &source, ServedFile &file, uint32_t type,
              std::span<const std::byte> program) {
    std::optional<Packing> packing(std::in_place, source, false);
    if (packing->refused()) return fail(call, status::noMemory);
    if (!file.write(call, 0, program.data(), program.size())) return false;
    BookWriter writer(call, source, *packing, file, static_cast<uint32_t>(program.size()));
    if (!writer.write(type)) return false;
    file.close();
    if (!writer.packed()) return true;

    // Records have got other places: what refers to them is mended in the new book.
    OpenBook *const written = openBook(call, type, file.path());
    if (!written) return false;
    const bool mended = packing->mendReferences(call, *written);
    packing.reset();
    if (mended && closeBook(call, *written, false)) return true;
    CallRecord ignored;
    closeBook(ignored, *written, true);
    return false;
}

} // namespace

bool copyBook(CallRecord &call, OpenBook &source, std::string_view path, bool overwrite, uint32_t type,
              std::span<const std::byte> program) {
    if (!source.unnamed && !source.files.book.hasCopy() && FileState(source) != source.lastState)
        return fail(call, status::damaged); // by others that have written into the file
    ServedFile target;
    if (!target.setPath(path)) return fail(call, status::notFound);
    if (findByWorkFile(target.path())) return fail(call, status::targetIsTemporary);
    if (const OpenBook *open = findByPath(target.path())) {
        if (open != &source) return fail(call, status::targetIsOpenBook);
        if (!overwrite) return fail(call, status::fileExists);
        const uint32_t before = source.type;
        if (!setBookType(call, source, type)) return false;
        if (saveBook(call, source)) return true;
        source.type = before;
        return false;
    }
    const bool exists = target.exists();
    if (exists) {
        if (!overwrite) return fail(call, status::fileExists);
        if (!target.open(call)) // another program has it open
            return fail(call, call.status == status::fileNotOpened ? status::targetIsOpenBook : call.status);
        target.close();
        if (target.readOnly()) return fail(call, status::readOnlyFile);
    }
    if (platform::isClosed(target.path())) return fail(call, status::placeClosed);
    removeLeftovers(folderOf(target.path()));

    ServedFile fresh;
    fresh.setPath(ownNameBeside(target.path(), source.files.work.path()));
    if (!fresh.create(call)) return fail(call, exists ? status::fileNotOpened : status::notFound);
    // Under another name it could stand in for one of the user's programs.
    const bool isProgram = !program.empty() && target.path().ends_with(".EXE");
    if (writeNew(call, source, fresh, type, program) && fresh.replace(call, target, isProgram, overwrite))
        return true;
    fresh.remove();
    return false;
}

} // namespace engine
