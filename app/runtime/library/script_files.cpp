/*
 * Keeps text files for scripts and works on them through a buffer, opening the file on disk just
 * for the length of one operation. Each file has a single buffer that holds either text read ahead
 * or text waiting to be written, and `writes_` tells which. Reading and seeking therefore flush
 * first, and the first write after a read drops what was read ahead. While reading, the script's
 * place is `position_ + next_`. The collection finds files by name, path or slot number, and
 * refuses whole-file operations on a file that is open here.
 */
#include "app/runtime/library/script_files.h"

#include "engine/values/strings.h"
#include "platform/files.h"
#include "platform/text.h"
#include "utilities/files.h"

#include <algorithm>

namespace app {
namespace {

// How much one read asks for, and the size from which waiting text is written out before more is
// taken.
constexpr size_t bufferSize = 32 << 10;

// A file for as long as one operation takes.
class OpenedFile {
public:
    OpenedFile(const std::string &path, unsigned mode) : file_(platform::_lopen(path, mode)) {}
    ~OpenedFile() {
        if (*this) platform::_lclose(file_);
    }
    OpenedFile(const OpenedFile &) = delete;
    OpenedFile &operator=(const OpenedFile &) = delete;

    explicit operator bool() const { return file_ != platform::noFile; }
    operator platform::File() const { return file_; }

private:
    platform::File file_;
};

// Several system errors share one state, so the exact cause is lost here. The last error must be
// fetched before another file operation replaces it.
FileState stateOf(int error) {
    switch (error) {
    case 0: return FileState::done;
    case platform::fileNotFound:
    case platform::pathNotFound:
    case platform::noSuchDrive: return FileState::notFound;
    case platform::accessDenied:
    case platform::writeProtected: return FileState::readOnly;
    case platform::sharingViolation: return FileState::inUse;
    case platform::diskFull: return FileState::notWritten;
    default: return FileState::failed;
    }
}

bool isName(std::string_view name) {
    platform::OpenFileRecord record;
    // OF_PARSE fills in the record without opening the file, so there is nothing to close.
    return !name.empty() && platform::OpenFile(name, record, platform::OF_PARSE) != platform::noFile;
}

} // namespace

// ---- One file ----

FileState ScriptFile::fill() {
    const OpenedFile file(path_, platform::OF_READ | platform::OF_SHARE_DENY_NONE);
    if (!file) return FileState::failed;
    // Drops what the script has already taken and moves `position_` along, so the place in the
    // file stays the same. With 32768 characters read from 0 and 32000 taken, 768 remain,
    // `position_` becomes 32000 and reading goes on at 32768.
    buffer_.erase(0, next_);
    position_ += static_cast<int64_t>(std::exchange(next_, 0));
    const size_t before = buffer_.size();
    buffer_.resize(before + bufferSize);
    const int64_t count = platform::ReadAt(file, static_cast<uint64_t>(position_) + before,
                                           buffer_.data() + before, bufferSize);
    // Cuts the buffer back to what really came. A failed read has a negative count and adds
    // nothing, so the rest that was there before survives.
    buffer_.resize(before + static_cast<size_t>(std::max<int64_t>(count, 0)));
    return count < 0 ? FileState::failed : count == 0 ? FileState::atEnd : FileState::done;
}

// `lengthOf` tells how many characters to take of those that are there, or npos when they don't suffice, and
// how many to drop behind them.
template<class Length>
ScriptFile::Read ScriptFile::read(Length lengthOf) {
    // Waiting text must leave the buffer before it can hold text that was read. If that fails,
    // nothing is read and the waiting text is kept.
    if (const FileState state = flush(); state != FileState::done) return {state, {}};
    // From here on a write goes to the place the script has reached instead of to the end of the
    // file.
    appends_ = false;
    for (;;) {
        std::string_view rest = std::string_view(buffer_).substr(next_);
        const auto [length, dropped] = lengthOf(rest);
        // When no end has been found, `length` is npos and the size of the rest counts. This also
        // stops the buffer from growing without limit while a distant end is searched. The place
        // does not move.
        if (std::min(length, rest.size()) > engine::longestText) return {FileState::tooLong, {}};
        if (length == rest.npos) {
            const FileState state = fill();
            if (state == FileState::done) continue;
            // `fill` has dropped the part already taken, so the whole buffer is the rest. At the
            // end of the file this remainder is returned as it is, and the state atEnd follows
            // when nothing is left.
            rest = buffer_;
            if (state == FileState::failed || rest.empty()) return {state, {}};
        }
        const std::string_view text = rest.substr(0, length);
        // Reading "ab;cd" up to ";" returns "ab" and moves on by 3, over the stop as well. The
        // next read finds no stop, meets the end and returns "cd".
        next_ += length == rest.npos ? text.size() : length + dropped;
        return {FileState::done, text};
    }
}

ScriptFile::Read ScriptFile::readTo(char stop) {
    // Remembers how far the search came. `fill` drops nothing of the rest but only adds to it, so
    // the offset stays valid and long texts aren't searched from the start again.
    size_t searched = 0;
    return read([&](std::string_view rest) {
        const size_t found = rest.find(stop, searched);
        searched = rest.size();
        return std::pair<size_t, size_t>(found, 1);
    });
}
ScriptFile::Read ScriptFile::readFor(size_t count) {
    return read([=](std::string_view rest) {
        // A count of 0, or one larger than what is there, asks for more until the file ends; then
        // whatever is left is the answer.
        const bool isThere = count && rest.size() >= count;
        return std::pair<size_t, size_t>(isThere ? count : rest.npos, 0);
    });
}

FileState ScriptFile::write(std::string_view text) {
    if (readOnly_) return FileState::readOnly;
    // Makes room before the new text is added, so a failure leaves that text wholly out. The
    // buffer can exceed its size by one text. Errors of the disk thus show at a later call, not at
    // the write that caused them.
    if (writes_ && buffer_.size() >= bufferSize)
        if (const FileState state = flush(); state != FileState::done) return state;
    if (!writes_) {
        // Writing starts where the script has read to, not where the buffer ends. What was read
        // ahead is dropped and can be read again.
        position_ += static_cast<int64_t>(std::exchange(next_, 0));
        buffer_.clear();
        writes_ = true;
    }
    buffer_ += text;
    return FileState::done;
}

FileState ScriptFile::flush() {
    if (!writes_) return FileState::done;
    const OpenedFile file(path_, platform::OF_READWRITE);
    if (!file) return stateOf(platform::lastFileError());
    // Asked anew at each flush, because another program may have made the file longer since.
    if (appends_) position_ = platform::FileLength(file);
    const int64_t count =
        platform::WriteAt(file, static_cast<uint64_t>(position_), buffer_.data(), buffer_.size());
    // What could not be written stays, for another try when there is room.
    const int64_t written = std::max<int64_t>(count, 0);
    // After 600 of 1000 characters went to 5000, `position_` is 5600 and 400 remain. `writes_`
    // stays set, so the next flush goes on from there.
    position_ += written;
    buffer_.erase(0, static_cast<size_t>(written));
    if (!buffer_.empty()) return stateOf(platform::lastFileError());
    writes_ = false;
    return FileState::done;
}

FileState ScriptFile::seek(int64_t &position, int from) {
    if (const FileState state = flush(); state != FileState::done) return state;
    const int64_t here = position_ + static_cast<int64_t>(next_);
    // Only a move to the very end brings back appending; it must be noted before `position` is
    // overwritten.
    const bool isEnd = from > 1 && position == 0;
    int64_t target = position + (from == 1 ? here : 0);
    if (from > 1 || target > size_) { // else the file was long enough when it was last asked
        const OpenedFile file(path_, platform::OF_READ | platform::OF_SHARE_DENY_NONE);
        if (!file) return stateOf(platform::lastFileError());
        size_ = platform::FileLength(file);
        if (from > 1) target = position + size_;
    }
    // The end itself is a valid place. A refused move leaves the place, the buffer and `position`
    // as they were after the flush.
    if (target < 0 || target > size_) return FileState::badPosition;
    appends_ = isEnd;
    buffer_.clear();
    next_ = 0;
    position = position_ = target;
    return FileState::done;
}

// ---- All of them ----

static constexpr auto isFree = [](const std::unique_ptr<ScriptFile> &file) { return !file; };

ScriptFiles::~ScriptFiles() {
    // Failures have nobody to be told to here; whoever wants to know calls `flush` with a path
    // beforehand.
    for (const auto &file : files_)
        if (file) file->flush();
}

template<class Condition>
unsigned ScriptFiles::numberWhere(Condition condition) const {
    // A number is the slot plus one. Closing empties a slot without moving the others, so numbers
    // hold for as long as a file is open.
    for (unsigned i = 0; i < files_.size(); ++i)
        if (files_[i] && condition(*files_[i])) return i + 1;
    return 0;
}
bool ScriptFiles::isOpen(const std::string &path) const {
    return numberWhere([&](const ScriptFile &file) { return file.path() == path; }) != 0;
}

// Where a name leads now.
static std::string pathOf(std::string_view name) {
    // A name that isn't found still gets a full path, which a file about to be created needs.
    const std::string found = utilities::FILEINWINPATH(name);
    return found.empty() ? platform::fullPath(name) : found;
}

unsigned ScriptFiles::numberOf(std::string_view name) {
    FileCall call{std::string(name), platform::currentDirectory(), platform::documentFolder()};
    // Three tries, the cheapest first: the same name called from the same folders, then the path
    // it leads to now, then the name it was opened by, regardless of case. The last one finds a
    // file after the folders have changed.
    unsigned number = numberWhere([&](const ScriptFile &file) { return file.lastCall == call; });
    if (number) return number;
    const std::string path = pathOf(name);
    number = numberWhere([&](const ScriptFile &file) { return file.path() == path; });
    if (!number)
        number =
            numberWhere([&](const ScriptFile &file) { return platform::lstrcmpi(file.name(), name) == 0; });
    if (number) files_[number - 1]->lastCall = std::move(call);
    return number;
}
ScriptFile *ScriptFiles::find(std::string_view name) {
    const unsigned number = numberOf(name);
    return number ? files_[number - 1].get() : nullptr;
}

FileState ScriptFiles::add(std::string path, std::string_view name, bool readOnly) {
    // The first empty slot is taken, so the number of a closed file passes to a later one.
    const auto free = std::ranges::find_if(files_, isFree);
    if (free == files_.end()) return FileState::tooManyOpen;
    // Calls by this name may lead here from now on.
    for (const auto &file : files_)
        if (file) file->lastCall = {};
    *free = std::make_unique<ScriptFile>(std::move(path), name, readOnly);
    return FileState::done;
}

FileState ScriptFiles::open(std::string_view name) {
    if (!isName(name)) return FileState::badName;
    const std::string path = pathOf(name);
    if (isOpen(path)) return FileState::inUse;
    // A trial: the temporary closes the file again before it is added.
    if (OpenedFile(path, platform::OF_READWRITE)) return add(path, name, false);
    const FileState state = stateOf(platform::lastFileError());
    // A file that can't be written may still be readable. The state is fetched before the second
    // trial, which would replace the last error.
    const bool maybeReadable = state == FileState::readOnly || state == FileState::inUse;
    return maybeReadable && OpenedFile(path, platform::OF_READ | platform::OF_SHARE_DENY_NONE)
               ? add(path, name, true)
               : state;
}

FileState ScriptFiles::create(std::string_view name) {
    if (!isName(name)) return FileState::badName;
    if (isOpen(pathOf(name))) return FileState::inUse;
    // Checked before OF_CREATE, which would empty an existing file even if there were no slot for
    // it.
    if (std::ranges::none_of(files_, isFree)) return FileState::tooManyOpen;
    platform::OpenFileRecord record;
    const platform::File file = platform::OpenFile(name, record, platform::OF_CREATE);
    if (file == platform::noFile) return stateOf(record.error);
    platform::_lclose(file);
    return add(record.path, name, false);
}

FileState ScriptFiles::close(std::string_view name) {
    const unsigned number = numberOf(name);
    if (!number) return FileState::notFound;
    const FileState state = files_[number - 1]->flush();
    // When the flush fails the file remains open with its waiting text, so closing can be tried
    // again.
    if (state == FileState::done) files_[number - 1].reset();
    return state;
}

FileState ScriptFiles::flush(std::string &path) {
    for (const auto &file : files_) {
        const FileState state = file ? file->flush() : FileState::done;
        // Stops at the first failure; the files behind it have not been flushed yet.
        if (state == FileState::done) continue;
        path = file->path();
        return state;
    }
    return FileState::done;
}

FileState ScriptFiles::readWhole(std::string_view name, std::string &text) const {
    if (!isName(name)) return FileState::badName;
    const std::string path = pathOf(name);
    // An open file may have text waiting in its buffer, which the disk doesn't show yet.
    if (isOpen(path)) return FileState::inUse;
    const OpenedFile file(path, platform::OF_READ | platform::OF_SHARE_DENY_NONE);
    if (!file) return stateOf(platform::lastFileError());
    text.resize(static_cast<size_t>(platform::FileLength(file)));
    const int64_t count = platform::ReadAt(file, 0, text.data(), text.size());
    text.resize(static_cast<size_t>(std::max<int64_t>(count, 0)));
    return count < 0 ? FileState::failed : FileState::done;
}

FileState ScriptFiles::writeWhole(std::string_view name, std::string_view text) const {
    if (!isName(name)) return FileState::badName;
    if (isOpen(pathOf(name))) return FileState::inUse;
    return platform::WriteWholeFile(name, std::as_bytes(std::span(text)))
               ? FileState::done
               : stateOf(platform::lastFileError());
}

} // namespace app
