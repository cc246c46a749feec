/*
 * Finds, describes, renames and removes files and directories by the names that programs use. A
 * name goes through locate first, which gives a Place with the host's path or an error, and the
 * host calls are then made on that path. Before a change mayChange is asked, and for renaming and
 * deleting also whether the file is held open. Failures are remembered through fileError or
 * fileErrorOfHost, and the int functions answer that same code, or 0 for success.
 */
#include "platform/files/file_system.h"
#include "platform/files/folder_names.h"
#include "platform/files/leftovers.h"
#include "platform/text.h"

#include <cstdio>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

std::optional<FoundFile> factsOf(const std::string &host, std::string name) {
    struct stat facts;
    if (stat(host.c_str(), &facts)) return std::nullopt;
    const bool directory = S_ISDIR(facts.st_mode);
    // The mode bits speak for everybody, access() for this user alone. For root access() allows
    // writing to a file of mode 0444, which still counts as read-only here.
    const bool readOnly = !(facts.st_mode & 0222) || access(host.c_str(), W_OK);
    FoundFile file{std::move(name), directory ? 0 : static_cast<uint64_t>(facts.st_size),
                   packDate(fromHostTime(facts.st_mtime)), directory ? directoryFile : archiveFile};
    if (readOnly && !directory) file.attributes |= readOnlyFile;
    // The host's own name decides, since `name` may be empty, as deleteFile passes it.
    if (host[host.rfind('/') + 1] == '.') file.attributes |= hiddenFile;
    return file;
}

std::string_view lastPart(std::string_view path) {
    return path.substr(path.find_last_of("\\/:") + 1); // all of it when there is none
}

// Hidden and system files and directories appear only when they are asked for.
bool isWanted(const FoundFile &file, unsigned attributes) {
    // Other bits exclude nothing: a read-only file passes with attributes 0. A hidden directory
    // needs both hiddenFile and directoryFile.
    return !(file.attributes & (hiddenFile | systemFile | directoryFile) & ~attributes);
}

// Answers 0 when the existing file or directory may be removed or renamed.
int mayRemove(const Place &place) {
    // The error has to come first: without a drive, mayChange would follow a null pointer.
    if (place.error) return place.error;
    if (!place.exists) return fileNotFound;
    if (const int refused = mayChange(place)) return refused;
    return isHeldOpen(place) ? sharingViolation : 0;
}

} // namespace

bool matchesPattern(std::string_view name, std::string_view pattern) {
    // Where to go on when the rest does not fit: behind the last *, which then takes one character more.
    size_t at = 0, in = 0, star = pattern.npos, taken = 0;
    for (;;) {
        const std::string_view rest = pattern.substr(in);
        if (rest == "*.*") return true; // also a name without a dot
        const bool ends = at == name.size();
        if (rest.starts_with('*')) {
            // With "*.txt" and "a.b.txt" the * first takes nothing, then "a"; ".b" fails against
            // ".t", so it goes on taking more until it holds "a.b" and ".txt" fits. Only the last
            // * is ever widened.
            star = ++in;
            taken = at;
        } else if (rest.starts_with('?') && (ends || name[at] == '.')) {
            ++in; // at the end of a name or of its first part it also stands for nothing
        } else if (!ends && !rest.empty() &&
                   (rest[0] == '?' || lstrcmpi(name.substr(at, 1), rest.substr(0, 1)) == 0)) {
            ++at;
            ++in;
        } else if (ends || star == pattern.npos) {
            // Once the name is used up nothing is tried again; it fits only if the pattern is used
            // up as well.
            return ends && rest.empty();
        } else {
            at = ++taken;
            in = star;
        }
    }
}

std::vector<FoundFile> findFiles(std::string_view pattern, unsigned attributes) {
    std::vector<FoundFile> found;
    const std::string_view last = lastPart(pattern);
    if (last.find_first_of("*?") == std::string_view::npos) {
        // For a missing file fileFacts has already remembered the error.
        if (const auto file = fileFacts(pattern); file && isWanted(*file, attributes)) found.push_back(*file);
        return found;
    }
    // "C:\BOOKS\*.TXT" asks for "C:\BOOKS\." and a bare "*.TXT" for ".", the current directory.
    // locate drops the dot.
    const Place folder = locate(std::string(pattern.substr(0, pattern.size() - last.size())) + '.');
    if (folder.error || !folder.exists) return fileError(folder.error ? folder.error : pathNotFound), found;
    for (const auto &[name, host] : listFolder(folder.host))
        if (matchesPattern(name, last))
            if (auto file = factsOf(folder.host + '/' + host, name); file && isWanted(*file, attributes))
                found.push_back(std::move(*file));
    if (found.empty()) fileError(fileNotFound);
    return found;
}

std::optional<FoundFile> fileFacts(std::string_view name) {
    const Place place = locate(name);
    auto file = place.exists ? factsOf(place.host, std::string(lastPart(place.path))) : std::nullopt;
    if (!file) return fileError(place.error ? place.error : fileNotFound), file;
    if (!(file->attributes & directoryFile) && isProtected(place.host)) file->attributes |= readOnlyFile;
    return file;
}

int setAttributes(std::string_view name, unsigned attributes) {
    const Place place = locate(name);
    struct stat facts;
    if (place.error || !place.exists) return fileError(place.error ? place.error : fileNotFound);
    if (const int refused = mayChange(place)) return fileError(refused);
    if (stat(place.host.c_str(), &facts)) return fileErrorOfHost();
    // Only the first bit can be set; the others follow from the kind of the file and from its name.
    const mode_t mode = attributes & readOnlyFile ? facts.st_mode & ~0222 : facts.st_mode | 0200;
    // chmod gets the permission bits without the file type. Setting the attribute turns 0644 into
    // 0444; clearing it gives 0644 back, as only the owner regains writing.
    return chmod(place.host.c_str(), mode & 07777) ? fileErrorOfHost() : 0;
}

int renameFile(std::string_view fromName, std::string_view toName) {
    const Place from = locate(fromName), to = locate(toName);
    if (const int refused = mayRemove(from)) return fileError(refused);
    if (to.error) return fileError(to.error);
    // The host's rename would replace an existing file without a word.
    if (to.exists) return fileError(accessDenied);
    if (const int refused = mayChange(to)) return fileError(refused);
    if (rename(from.host.c_str(), to.host.c_str())) return fileErrorOfHost();
    forgetLeftover(from.host);
    return 0;
}

int deleteFile(std::string_view name) {
    const Place place = locate(name);
    if (const int refused = mayRemove(place)) return fileError(refused);
    const auto facts = factsOf(place.host, "");
    // To unlink, the host wants write permission for the folder and not for the file, so a
    // read-only file has to be refused here.
    if (facts && facts->attributes & (readOnlyFile | directoryFile)) return fileError(accessDenied);
    if (unlink(place.host.c_str())) return fileErrorOfHost();
    forgetLeftover(place.host);
    return 0;
}

int makeDirectory(std::string_view name) {
    const Place place = locate(name);
    if (place.error) return fileError(place.error);
    if (const int refused = mayChange(place)) return fileError(refused);
    // A name that exists makes mkdir fail with EEXIST, which is told as accessDenied.
    return mkdir(place.host.c_str(), 0777) ? fileErrorOfHost() : 0;
}

int removeDirectory(std::string_view name) {
    const Place place = locate(name);
    if (place.error || !place.exists) return fileError(pathNotFound);
    if (const int refused = mayChange(place)) return fileError(refused);
    // The host removes empty directories only; a file of this name gives ENOTDIR and so
    // pathNotFound.
    return rmdir(place.host.c_str()) ? fileErrorOfHost() : 0;
}

} // namespace platform
