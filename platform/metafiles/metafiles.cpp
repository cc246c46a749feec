// Metafiles as things that callers hold, in memory and in files.
#include "platform/metafiles.h"

#include "platform/bitmaps.h"
#include "platform/drawing/context.h"
#include "platform/files.h"
#include "platform/memory.h"
#include "platform/metafiles/recorder.h"
#include "platform/metafiles/stored.h"

#include <cstring>

namespace platform {

namespace {

// Owns a share in the words of each metafile. Whoever got them from wordsOf holds another share,
// so removing an entry does not end a play that is under way.
struct Metafiles {
    HandleTable<MetafileWords> table;
};

Metafile add(Words words) {
    return Metafile(shared<Metafiles>().table.add(
        std::make_unique<MetafileWords>(std::make_shared<Words>(std::move(words)))));
}

// The length is tested first, so that the three header words can be read at all.
bool isSound(const Words &words) {
    return words.size() >= Recorder::headerWords && (words[0] == 1 || words[0] == 2) &&
           words[1] == Recorder::headerWords && (words[2] == 0x0300 || words[2] == 0x0100);
}

Metafile addIfSound(Words words) {
    return isSound(words) ? add(std::move(words)) : Metafile();
}

bool write(const std::string &path, const Words &words) {
    const File file = _lcreat(path, 0);
    if (file == noFile) return false;
    const auto length = static_cast<int64_t>(words.size() * sizeof(uint16_t));
    const bool written = _lwrite(file, words.data(), static_cast<size_t>(length)) == length;
    _lclose(file);
    // A file that was written only in part is not left behind.
    if (!written) deleteFile(path);
    return written;
}

} // namespace

MetafileWords wordsOf(Metafile metafile) {
    const MetafileWords *words = shared<Metafiles>().table.find(metafile.number());
    return words ? *words : nullptr;
}

DeviceContext CreateMetaFile(std::string_view file) {
    const DeviceContext handle = openContext(screenSurface(), {}); // nothing is visible, so nothing is drawn
    const std::string path = fullPath(file); // the current directory may be another one at the end
    // A name that cannot be resolved is kept as it was given. Were it stored empty, CloseMetaFile
    // would take the metafile for one in memory and not try to write it.
    if (Context *context = findContext(handle))
        context->device = std::make_shared<Recorder>(file.empty() || path.empty() ? std::string(file) : path);
    return handle;
}

Metafile CloseMetaFile(DeviceContext handle) {
    const Context *context = findContext(handle);
    const auto recorder = context ? std::dynamic_pointer_cast<Recorder>(context->device) : nullptr;
    if (!recorder) return {};
    // The recorder outlives its context here through the shared pointer. The context is gone even
    // when writing the file fails below.
    closeContext(handle);
    Words words = std::move(*recorder).finish();
    if (!recorder->file.empty() && !write(recorder->file, words)) return {};
    return add(std::move(words));
}

Metafile GetMetaFile(std::string_view name) {
    const File file = _lopen(name, OF_READ | OF_SHARE_DENY_WRITE);
    if (file == noFile) return {};
    Words words;
    const int64_t length = FileLength(file);
    // A length of 0 or above the limit leaves no words, and isSound turns those away. Of an odd
    // length the last byte is dropped: 101 bytes make 50 words.
    if (length > 0 && static_cast<uint64_t>(length) <= pictureLimit)
        words.resize(static_cast<size_t>(length) / 2);
    const bool isRead =
        _lread(file, words.data(), words.size() * 2) == static_cast<int64_t>(words.size() * 2);
    _lclose(file);
    return isRead ? addIfSound(std::move(words)) : Metafile();
}

Metafile CopyMetaFile(Metafile metafile, std::string_view file) {
    const MetafileWords words = wordsOf(metafile);
    // The file is written first, so a failure there leaves no new handle. The copy has words of
    // its own, which changes to the original do not reach.
    if (!words || (!file.empty() && !write(fullPath(file), *words))) return {};
    return add(*words);
}

bool DeleteMetaFile(Metafile metafile) {
    return shared<Metafiles>().table.remove(metafile.number()) != nullptr;
}

Metafile SetMetaFileBits(Block block) {
    const std::span<const std::byte> bytes = blockBytes(block);
    Words words(bytes.size() / 2);
    if (!words.empty()) std::memcpy(words.data(), bytes.data(), words.size() * 2);
    const Metafile metafile = addIfSound(std::move(words));
    // The block is used up only on success; after an empty result it still belongs to the caller.
    if (metafile) GlobalFree(block);
    return metafile;
}

Block GetMetaFileBits(Metafile metafile) {
    const MetafileWords words = wordsOf(metafile);
    if (!words) return {};
    const Block block = GlobalAlloc(GMEM_MOVEABLE, words->size() * 2);
    if (!block) return {};
    std::memcpy(blockBytes(block).data(), words->data(), words->size() * 2);
    // The metafile goes only once its words are in the block, so a failed allocation leaves it to
    // the caller.
    DeleteMetaFile(metafile);
    return block;
}

std::optional<PlaceableHeader> placeableHeader(std::span<const std::byte> file) {
    PlaceableHeader header;
    // The expected key is the one that a fresh header carries, and it has to be taken before the
    // bytes of the file overwrite it.
    const uint32_t key = header.key;
    if (file.size() < sizeof header) return std::nullopt;
    std::memcpy(&header, file.data(), sizeof header);
    return header.key == key ? std::optional(header) : std::nullopt;
}

Metafile metafileIn(Block block) {
    METAFILEPICT picture;
    const std::span<const std::byte> bytes = blockBytes(block);
    if (bytes.size() >= sizeof picture) std::memcpy(&picture, bytes.data(), sizeof picture);
    return Metafile(picture.hMF);
}

} // namespace platform
