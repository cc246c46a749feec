#include "app/runtime/library/script_files.h"

#include "engine/values/strings.h"
#include "platform/files.h"
#include "utilities/files.h"

#include <algorithm>

namespace app {
namespace {

constexpr size_t bufferSize = 32 << 10;
constexpr size_t longestName = 127;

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
    return !name.empty() && name.size() <= longestName &&
           platform::OpenFile(name, record, platform::OF_PARSE) != platform::noFile;
}

} // namespace

// ---- One file ----

FileState ScriptFile::fill() {
    const OpenedFile file(path_, platform::OF_READ | platform::OF_SHARE_DENY_NONE);
    if (!file) return FileState::failed;
    buffer_.erase(0, next_);
    position_ += static_cast<int64_t>(std::exchange(next_, 0));
    const size_t before = buffer_.size();
    buffer_.resize(before + bufferSize);
    const int64_t count = platform::ReadAt(file, static_cast<uint64_t>(position_) + before,
                                           buffer_.data() + before, bufferSize);
    buffer_.resize(before + static_cast<size_t>(std::max<int64_t>(count, 0)));
    return count < 0 ? FileState::failed : count == 0 ? FileState::atEnd : FileState::done;
}

// `lengthOf` tells how many characters to take of those that are there, or npos when they don't suffice, and
// how many to drop behind them.
template<class Length>
ScriptFile::Read ScriptFile::read(Length lengthOf) {
    if (const FileState state = flush(); state != FileState::done) return {state, {}};
    appends_ = false;
    for (;;) {
        std::string_view rest = std::string_view(buffer_).substr(next_);
        const auto [length, dropped] = lengthOf(rest);
        if (std::min(length, rest.size()) > engine::longestText) return {FileState::tooLong, {}};
        if (length == rest.npos) {
            const FileState state = fill();
            if (state == FileState::done) continue;
            rest = buffer_;
            if (state == FileState::failed || rest.empty()) return {state, {}};
        }
        const std::string_view text = rest.substr(0, length);
        next_ += length == rest.npos ? text.size() : length + dropped;
        return {FileState::done, text};
    }
}

ScriptFile::Read ScriptFile::readTo(char stop) {
    size_t searched = 0;
    return read([&](std::string_view rest) {
        const size_t found = rest.find(stop, searched);
        searched = rest.size();
        return std::pair<size_t, size_t>(found, 1);
    });
}
ScriptFile::Read ScriptFile::readFor(size_t count) {
    return read([=](std::string_view rest) {
        const bool isThere = count && rest.size() >= count;
        return std::pair<size_t, size_t>(isThere ? count : rest.npos, 0);
    });
}

FileState ScriptFile::write(std::string_view text) {
    if (readOnly_) return FileState::readOnly;
    if (!writes_) {
        position_ += static_cast<int64_t>(std::exchange(next_, 0));
        buffer_.clear();
        writes_ = true;
    }
    buffer_ += text;
    return buffer_.size() < bufferSize ? FileState::done : flush();
}

FileState ScriptFile::flush() {
    if (!writes_) return FileState::done;
    const OpenedFile file(path_, platform::OF_READWRITE);
    if (!file) return stateOf(platform::lastFileError());
    if (appends_) position_ = platform::FileLength(file);
    const int64_t count =
        platform::WriteAt(file, static_cast<uint64_t>(position_), buffer_.data(), buffer_.size());
    // What could not be written stays, for another try when there is room.
    if (count < static_cast<int64_t>(buffer_.size())) return FileState::notWritten;
    appends_ = writes_ = false;
    position_ += count;
    buffer_.clear();
    return FileState::done;
}

FileState ScriptFile::seek(int64_t &position, int from) {
    if (const FileState state = flush(); state != FileState::done) return state;
    const int64_t here = position_ + static_cast<int64_t>(next_);
    int64_t target = position + (from == 1 ? here : 0);
    if (from > 1 || target > size_) { // else the file was long enough when it was last asked
        const OpenedFile file(path_, platform::OF_READ | platform::OF_SHARE_DENY_NONE);
        if (!file) return stateOf(platform::lastFileError());
        size_ = platform::FileLength(file);
        if (from > 1) target = position + size_;
    }
    if (target < 0 || target > size_) return FileState::badPosition;
    appends_ = false;
    buffer_.clear();
    next_ = 0;
    position = position_ = target;
    return FileState::done;
}

// ---- All of them ----

static constexpr auto isFree = [](const std::unique_ptr<ScriptFile> &file) { return !file; };

ScriptFiles::~ScriptFiles() {
    for (const auto &file : files_)
        if (file) file->flush();
}

// The one spelling of a name, by which open files are known.
const std::string &ScriptFiles::pathOf(std::string_view name) {
    auto &[lastName, lastDirectory, path] = lastLookUp_;
    std::string directory = platform::currentDirectory();
    if (name == lastName && directory == lastDirectory) return path;
    path = utilities::FILEINWINPATH(name);
    if (path.empty()) path = platform::fullPath(name);
    lastName = name;
    lastDirectory = std::move(directory);
    return path;
}

unsigned ScriptFiles::numberOf(std::string_view name) {
    const std::string &path = pathOf(name);
    for (unsigned i = 0; i < files_.size(); ++i)
        if (files_[i] && files_[i]->path() == path) return i + 1;
    return 0;
}
ScriptFile *ScriptFiles::find(std::string_view name) {
    const unsigned number = numberOf(name);
    return number ? files_[number - 1].get() : nullptr;
}

FileState ScriptFiles::add(std::string path, bool readOnly) {
    const auto free = std::ranges::find_if(files_, isFree);
    if (free == files_.end()) return FileState::tooManyOpen;
    *free = std::make_unique<ScriptFile>(std::move(path), readOnly);
    return FileState::done;
}

FileState ScriptFiles::open(std::string_view name) {
    if (!isName(name)) return FileState::badName;
    if (find(name)) return FileState::inUse;
    const std::string path = pathOf(name);
    if (OpenedFile(path, platform::OF_READWRITE)) return add(path, false);
    const FileState state = stateOf(platform::lastFileError());
    const bool maybeReadable = state == FileState::readOnly || state == FileState::inUse;
    return maybeReadable && OpenedFile(path, platform::OF_READ | platform::OF_SHARE_DENY_NONE)
               ? add(path, true)
               : state;
}

FileState ScriptFiles::create(std::string_view name) {
    if (!isName(name)) return FileState::badName;
    if (find(name)) return FileState::inUse;
    if (std::ranges::none_of(files_, isFree)) return FileState::tooManyOpen;
    platform::OpenFileRecord record;
    const platform::File file = platform::OpenFile(name, record, platform::OF_CREATE);
    if (file == platform::noFile) return stateOf(record.error);
    platform::_lclose(file);
    lastLookUp_ = {}; // a file further away may have had this name
    return add(record.path, false);
}

FileState ScriptFiles::close(std::string_view name) {
    const unsigned number = numberOf(name);
    if (!number) return FileState::notFound;
    const FileState state = files_[number - 1]->flush();
    if (state == FileState::done) files_[number - 1].reset();
    return state;
}

} // namespace app
