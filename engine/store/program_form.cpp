#include "engine/store/program_form.h"

#include "data/records.h"
#include "engine/call_record.h"
#include "platform/modules.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

namespace engine {
namespace {

using data::Stored;

// ---- The parts of a program file that matter here ----

constexpr uint32_t newHeaderField = 60, relocationField = 24; // words in the first header
constexpr uint32_t flagsField = 12, resourceTableField = 36;  // in the second one
constexpr uint16_t isLibrary = 0x8000, isNumber = 0x8000;
constexpr uint16_t iconType = 3, textType = 6, dataType = 10, iconGroupType = 14;
constexpr std::string_view locator = "ZZZQVNBOOKLOC";

struct ResourceType {
    Stored<uint16_t> type, count;
    uint8_t reserved[4];
};
struct ResourceName {
    Stored<uint16_t> offset, length; // in alignment units
    Stored<uint16_t> flags, id;      // a number, or the offset of a name in the table
    uint8_t reserved[4];
};

struct IconFileEntry {
    uint8_t width, height, colors, reserved;
    Stored<uint16_t> planes, bits;
    Stored<uint32_t> size, offset;
};
struct IconGroupEntry {
    uint8_t width, height, colors, reserved;
    Stored<uint16_t> planes, bits;
    Stored<uint32_t> size;
    Stored<uint16_t> id, zero;
};
struct IconHeader {
    Stored<uint16_t> reserved, type, count;
};
static_assert(sizeof(ResourceName) == 12 && sizeof(IconFileEntry) == 16 && sizeof(IconGroupEntry) == 16);

// Calls visit(type, name or number, entry) for the resources of a table, until it answers true.
template<class Visit>
bool findResource(std::span<std::byte> table, Visit visit) {
    const auto at = [&]<class T>(size_t position, T *&found) {
        found = reinterpret_cast<T *>(table.data() + position);
        return position + sizeof(T) <= table.size();
    };
    ResourceType *type;
    for (size_t position = 2; at(position, type) && type->type != 0;) {
        position += sizeof *type;
        for (unsigned i = 0; i < type->count; ++i, position += sizeof(ResourceName)) {
            ResourceName *entry;
            if (!at(position, entry)) return false;
            std::string_view name;
            if (!(entry->id & isNumber) && entry->id < table.size()) {
                const auto *text = reinterpret_cast<const char *>(table.data() + entry->id);
                const auto length = static_cast<unsigned char>(text[0]);
                if (entry->id + 1u + length <= table.size()) name = {text + 1, length};
            }
            if (visit(type->type & ~isNumber, name, *entry)) return true;
        }
    }
    return false;
}

// ---- The program that we put in front of books ----

constexpr size_t programSize = 9888;
constexpr uint32_t newHeader = 0x2020; // its place is two blanks in the first line
constexpr uint32_t resourceTable = newHeader + 64;
constexpr uint16_t alignmentShift = 4;
constexpr size_t alignment = 1 << alignmentShift;
constexpr unsigned mostIcons = 4;

// The host's shell runs it: the book is opened by the program that has saved it, by one that lies beside the
// book, or by one that the host knows.
std::string hostScript() {
    std::string program;
    for (const char c : platform::programFolder() + "/QV40RUN")
        program += c == '\'' ? "'\\''" : std::string(1, c);
    return "for run in '" + program +
           "' \"$(dirname \"$0\")/QV40RUN\" QV40RUN; do\n"
           "    command -v \"$run\" > /dev/null && exec \"$run\" \"$@\" \"$0\"\n"
           "done\n"
           "echo \"$0: The program QV40RUN is needed to open this book.\" >&2\n"
           "exit 1\n";
}

size_t aligned(size_t position) {
    return (position + alignment - 1) / alignment * alignment;
}

template<class T>
void append(std::vector<std::byte> &bytes, const T &item) {
    const auto *from = reinterpret_cast<const std::byte *>(&item);
    bytes.insert(bytes.end(), from, from + sizeof item);
}

std::vector<std::byte> plainProgram() {
    std::vector<std::byte> program(programSize);
    const auto put = [&](size_t position, std::string_view text) {
        std::memcpy(&program[position], text.data(), text.size());
    };
    constexpr size_t firstLine = 80;
    std::fill_n(program.begin(), firstLine, std::byte(' '));
    put(0, "MZ=");
    put(firstLine - 1, "\n");
    if (const std::string script = hostScript(); firstLine + script.size() < newHeader)
        put(firstLine, script);
    put(newHeader, "NE");
    program[newHeader + resourceTableField] = std::byte(resourceTable - newHeader);

    struct Resource {
        uint16_t type;
        std::string_view name; // or, without one, a number
        uint16_t id;
    };
    constexpr Resource resources[] = {{iconType, "", 1},
                                      {iconType, "", 2},
                                      {iconType, "", 3},
                                      {iconType, "", 4},
                                      {iconGroupType, "MYICON", 0},
                                      {dataType, locator, 0},
                                      {textType, "ZZZQVNSPAWNPATH", 0},
                                      {textType, "ZZZQVNALTPATH", 0}};
    std::vector<std::byte> table, names;
    append(table, Stored<uint16_t>(alignmentShift));
    // Each type takes 8 bytes and each resource 12; a word of 0 ends the table, and the names follow.
    constexpr size_t namesStart =
        2 + 4 * sizeof(ResourceType) + std::size(resources) * sizeof(ResourceName) + 2;
    size_t data = aligned(resourceTable + 512);
    for (size_t i = 0; i < std::size(resources); ++i) {
        const Resource &resource = resources[i];
        if (i == 0 || resources[i - 1].type != resource.type) {
            const auto count =
                std::count_if(std::begin(resources), std::end(resources),
                              [&](const Resource &other) { return other.type == resource.type; });
            append(table, ResourceType{uint16_t(resource.type | isNumber), uint16_t(count), {}});
        }
        ResourceName entry = {};
        entry.offset = static_cast<uint16_t>(data >> alignmentShift);
        entry.length = 1;
        entry.id = resource.name.empty() ? resource.id | isNumber : namesStart + names.size();
        append(table, entry);
        data += alignment;
        if (resource.name.empty()) continue;
        names.push_back(std::byte(resource.name.size()));
        for (const char c : resource.name) names.push_back(std::byte(c));
    }
    append(table, Stored<uint16_t>(0));
    table.insert(table.end(), names.begin(), names.end());
    std::copy(table.begin(), table.end(), program.begin() + resourceTable);
    return program;
}

// Appends the icons and points the program's own resources to them.
bool addIcons(std::vector<std::byte> &program, std::span<const std::byte> file) {
    const auto *header = reinterpret_cast<const IconHeader *>(file.data());
    if (file.size() < sizeof *header || header->type != 1) return false;
    const unsigned count = std::min<unsigned>(header->count, mostIcons);
    if (count == 0 || file.size() < sizeof *header + count * sizeof(IconFileEntry)) return false;
    const auto *icons = reinterpret_cast<const IconFileEntry *>(header + 1);

    struct Part {
        size_t position, size;
    };
    Part parts[1 + mostIcons] = {};
    program.resize(aligned(program.size()));
    parts[0] = {program.size(), sizeof(IconHeader) + count * sizeof(IconGroupEntry)};
    append(program, IconHeader{0, 1, uint16_t(count)});
    for (unsigned i = 0; i < count; ++i) {
        const IconFileEntry &icon = icons[i];
        append(program, IconGroupEntry{icon.width, icon.height, icon.colors, icon.reserved, icon.planes,
                                       icon.bits, icon.size, uint16_t(i + 1), 0});
    }
    for (unsigned i = 0; i < count; ++i) {
        const uint32_t size = icons[i].size, offset = icons[i].offset;
        if (uint64_t{offset} + size > file.size()) return false;
        program.resize(aligned(program.size()));
        parts[1 + i] = {program.size(), size};
        program.insert(program.end(), file.begin() + offset, file.begin() + offset + size);
    }
    // Places are 16-bit numbers of units: icons of a megabyte and more have none.
    program.resize(aligned(program.size()));
    if (program.size() >> alignmentShift > UINT16_MAX) return false;
    findResource(std::span(program).subspan(resourceTable),
                 [&](uint16_t type, std::string_view, ResourceName &entry) {
                     const unsigned index = type == iconGroupType ? 0
                                            : type == iconType    ? entry.id & ~isNumber
                                                                  : mostIcons + 1;
                     if (index <= mostIcons) {
                         entry.offset = static_cast<uint16_t>(parts[index].position >> alignmentShift);
                         entry.length = static_cast<uint16_t>(aligned(parts[index].size) >> alignmentShift);
                     }
                     return false;
                 });
    return true;
}

} // namespace

std::optional<std::vector<std::byte>> makeProgram(std::span<const std::byte> icon) {
    constexpr size_t iconPrefix = 8;
    std::vector<std::byte> program = plainProgram();
    if (!icon.empty() && (icon.size() < iconPrefix || !addIcons(program, icon.subspan(iconPrefix))))
        return std::nullopt;
    // A save depends on writing the header of the book at once, so it keeps within one sector of the disk.
    constexpr size_t sector = 512;
    if (program.size() % sector + sizeof(data::BookHeader) > sector)
        program.resize((program.size() / sector + 1) * sector);
    const auto book = static_cast<uint32_t>(program.size());
    findResource(std::span(program).subspan(resourceTable),
                 [&](uint16_t, std::string_view name, ResourceName &entry) {
                     if (name != locator) return false;
                     std::memcpy(&program[size_t{entry.offset} << alignmentShift], &book, sizeof book);
                     return true;
                 });
    return program;
}

bool findBookInProgram(ServedFile &file, uint32_t &base) {
    CallRecord ignored;
    const auto word = [&](uint64_t position) {
        Stored<uint16_t> value;
        return file.read(ignored, position, &value, sizeof value) ? uint16_t{value} : uint16_t{0};
    };
    const uint64_t header = word(newHeaderField), length = file.length();
    if (word(relocationField) < 64 || word(header) != ('N' | 'E' << 8) ||
        word(header + flagsField) & isLibrary)
        return false;
    const uint64_t offset = word(header + resourceTableField), start = header + offset;
    if (offset == 0 || start >= length) return false;
    std::vector<std::byte> table(std::min<uint64_t>(length - start, 0x10000));
    if (table.size() < 2 || !file.read(ignored, start, table.data(), table.size())) return false;
    const unsigned shift = std::to_integer<unsigned>(table[0]) | std::to_integer<unsigned>(table[1]) << 8;
    return shift < 32 && findResource(table, [&](uint16_t type, std::string_view name, ResourceName &entry) {
               return type == dataType && name == locator &&
                      file.read(ignored, uint64_t{entry.offset} << shift, &base, sizeof base);
           });
}

} // namespace engine
