// Palettes. A resource holds the colours as the system takes them, a file has them in a RIFF envelope.
#include "data/stored.h"
#include "filters/filters.h"
#include "platform/colours.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace filters {
namespace {

struct Head { // of the content; the colours follow
    data::Stored<uint16_t> version, count;
};
struct Envelope {
    std::array<char, 4> riff;
    data::Stored<uint32_t> length; // of what follows
    std::array<char, 8> kind;
    data::Stored<uint32_t> contentLength;
};
// toFile copies this struct byte for byte to the front of the file, so padding between its members
// would spoil the layout.
static_assert(sizeof(Envelope) == 20);
constexpr uint16_t presentVersion = 0x300;
constexpr size_t mostColours = 256;

// Nothing when it is not sound.
std::span<const platform::PALETTEENTRY> coloursOf(View content) {
    // The head is tested first, as the subtraction below would wrap for content shorter than it.
    // Dividing the bytes that are left shows whether as many colours are there as the head counts;
    // more bytes behind them do no harm.
    const auto *const head = recordAt<Head>(content, 0);
    if (!head || head->version != presentVersion || head->count > mostColours ||
        (content.size() - sizeof *head) / sizeof(platform::PALETTEENTRY) < head->count)
        return {};
    return {reinterpret_cast<const platform::PALETTEENTRY *>(content.data() + sizeof *head), head->count};
}

// Drops the envelope and keeps the head with its colours; whatever follows the last colour is cut
// off. A palette without colours is refused like an unsound one, as coloursOf gives an empty span
// for both.
std::optional<Bytes> fromFile(Bytes file) {
    if (file.size() < sizeof(Envelope)) return std::nullopt;
    const View content = View(file).subspan(sizeof(Envelope));
    const auto colours = coloursOf(content);
    if (colours.empty()) return std::nullopt;
    const View used = content.first(sizeof(Head) + colours.size_bytes());
    return Bytes(used.begin(), used.end());
}

std::optional<Bytes> toFile(View content) {
    const auto length = static_cast<uint32_t>(content.size());
    // The outer length counts the 8 bytes of kind, the 4 of contentLength and the content: 12
    // bytes of content give 24, in a file of 32.
    const Envelope envelope{
        {'R', 'I', 'F', 'F'}, length + 12, {'P', 'A', 'L', ' ', 'd', 'a', 't', 'a'}, length};
    Bytes file(sizeof envelope + content.size());
    std::memcpy(file.data(), &envelope, sizeof envelope);
    std::ranges::copy(content, file.begin() + sizeof envelope);
    return file;
}

int64_t makeObject(View content) {
    const auto colours = coloursOf(content);
    return colours.empty() ? 0 : platform::CreatePalette(colours).number();
}

int64_t query(View content, uint16_t code) {
    return code == engine::filterQuery::paletteSize ? static_cast<int64_t>(coloursOf(content).size()) : 0;
}

} // namespace

constinit const TypeFilter paletteFilter{
    .fromFile = fromFile, .toFile = toFile, .makeObject = makeObject, .query = query, .extension = ".PAL"};

} // namespace filters
