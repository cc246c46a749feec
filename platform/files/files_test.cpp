/*
 * Runs the DOS and Windows style file calls on a real host folder that appears as drive C, and
 * checks both what the calls answer and what the host then holds. The helpers put files there from
 * either side: one writes straight to the host, the others go through the emulated calls. Tests
 * therefore often make a file on one side and look at it from the other. Sharing, write failures
 * and links are set up with a second machine, a write hook and host system calls.
 */
#include "platform/files.h"

#include "platform/files/file_system.h"
#include "platform/ini.h"
#include "platform/machine_test_fixture.h"

#include <fstream>

#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

class FilesTest : public MachineTest {
protected:
    // Makes a file as the host's own programs would.
    void makeHost(const std::string &name, const std::string &text = "") {
        std::ofstream(folder() + '/' + name, std::ios::binary) << text;
    }
    // Gives the content, or a text with the error number if the file does not open, so a single
    // comparison can check either outcome. An empty file gives an empty string, which differs from
    // every failure.
    static std::string read(std::string_view name) {
        const File file = _lopen(name, OF_READ);
        if (file == noFile) return "cannot be opened: " + std::to_string(lastFileError());
        std::string text(static_cast<size_t>(FileLength(file)), '\0');
        EXPECT_EQ(_lread(file, text.data(), text.size()), static_cast<int64_t>(text.size()));
        EXPECT_EQ(_lclose(file), 0);
        return text;
    }
    // True only if the full length was taken and the close succeeded as well. An existing file is
    // cut and written anew, which the tests use to overwrite.
    static bool write(std::string_view name, std::string_view text) {
        const File file = _lcreat(name, 0);
        const bool done = _lwrite(file, text.data(), text.size()) == static_cast<int64_t>(text.size());
        return _lclose(file) == 0 && done;
    }
    // Each name is followed by a space, so expected lists end in one and an empty string means
    // that nothing was found. The order is the one findFiles gives, so comparing the string checks
    // the order too.
    static std::string names(std::string_view pattern, unsigned attributes = 0) {
        std::string all;
        for (const FoundFile &file : findFiles(pattern, attributes)) all += file.name + ' ';
        return all;
    }
};

TEST_F(FilesTest, OneFileHasOneSpelling) {
    mkdir((folder() + "/Books").c_str(), 0777);
    makeHost("Books/Tour.qvn", "tour");
    setCurrentDirectory("c:\\books");
    // The spellings differ in case, slashes, doubled separators and dots, or start from the
    // current directory. Going up past the root stays at the root, so "\..\..\books" is still
    // C:\BOOKS.
    for (const char *name : {"C:\\BOOKS\\TOUR.QVN", "tour.QVN", ".\\Tour.qvn", "c:/books//x/../tour.qvn",
                             "\\..\\..\\books\\tour.qvn", "c:tour.qvn"}) {
        EXPECT_EQ(fullPath(name), "C:\\BOOKS\\TOUR.QVN") << name;
        EXPECT_EQ(read(name), "tour") << name;
    }
    EXPECT_EQ(fromHostPath(folder() + "/Books/Tour.qvn"), "C:\\BOOKS\\TOUR.QVN");
    EXPECT_EQ(currentDirectory(), "C:\\BOOKS");
    EXPECT_EQ(fullPath("C:\\"), "C:\\");
    // The number tells how far the lookup came: 15 for a drive that does not exist, 3 for a
    // missing folder on the way, 2 for a missing last part, 5 for a folder where a file is wanted.
    EXPECT_EQ(read("Q:\\X"), "cannot be opened: 15");
    EXPECT_EQ(read("C:\\NONE\\X"), "cannot be opened: 3");
    EXPECT_EQ(read("C:\\NONE"), "cannot be opened: 2");
    EXPECT_EQ(read("C:\\BOOKS"), "cannot be opened: 5");
}

TEST_F(FilesTest, ACopyHasWhatWasThereWhenItWasWanted) {
    const auto keepCopyOf = [&](const std::string &name) {
        makeHost(name);
        // 33 << 20 is 33 MiB. Truncating upwards gives the file that length without writing the
        // bytes.
        EXPECT_EQ(truncate((folder() + '/' + name).c_str(), 33 << 20), 0); // more than is copied at once
        return KeepCopy(_lopen("C:\\" + name, OF_READ));
    };
    const File changed = keepCopyOf("changed");
    // The stream cuts and rewrites the same host file while its copy is still being made, so that
    // copy can no longer become whole.
    makeHost("changed", "by another program");
    const File whole = keepCopyOf("whole");
    // Copying goes on in the background, so the test polls: 10000 naps of at least a millisecond
    // give it ten seconds or more before the check fails.
    for (int i = 0; i < 10000 && !IsWhole(whole); ++i) usleep(1000);
    EXPECT_TRUE(IsWhole(whole));
    EXPECT_FALSE(IsWhole(changed));
}

// Names that the canonical spelling cannot carry are shown with escapes, and lead to their own file.
TEST_F(FilesTest, EveryHostFileCanBeNamed) {
    // Three names differ only by case. None is all capitals, so "book.qvn" gets the plain BOOK.QVN
    // and the others get escapes: "Book.qvn" becomes %42OOK.QVN. The first character of an escaped
    // name is always escaped, which is how such a name is recognised. "100%41" already looks like
    // it holds an escape, so it is shown as %3100%2541.
    const std::vector<std::string> hosts = {
        "BOOK.qvn", "Book.qvn", "book.qvn", "\u65E5\u672C.txt", "caf\u00E9", "100%41", "a\\b",
        "what?",    "%",        "a\"b c",   "tab\there",        "\u00FF",    "\u0178"};
    // Each file contains its own host name, so reading it through a shown name tells which file
    // that name really led to.
    for (const std::string &host : hosts) makeHost(host, host);
    std::vector<std::string> seen;
    for (const FoundFile &file : findFiles("C:\\*.*")) {
        const std::string text = read("C:\\" + file.name);
        EXPECT_EQ(fromHostPath(folder() + '/' + text), "C:\\" + file.name);
        seen.push_back(text);
    }
    // Shown names sort differently from host names, so both lists are sorted before they are
    // compared. Equality then means that no file was missed or reached twice.
    std::sort(seen.begin(), seen.end());
    std::vector<std::string> expected = hosts;
    std::sort(expected.begin(), expected.end());
    EXPECT_EQ(seen, expected);
    EXPECT_EQ(read("C:\\BOOK.QVN"), "book.qvn");
    // The exact host spelling is tried before any other, so this finds "Book.qvn" itself and not
    // the file that owns the plain name.
    EXPECT_EQ(fullPath("Book.qvn"), "C:\\%42OOK.QVN");
    EXPECT_EQ(fullPath("CAF\xC9"), "C:\\CAF\xC9");
    // %2E%2E would decode to "..", which unescaped() refuses, so the text is looked up as an
    // ordinary name and not found.
    EXPECT_EQ(read("C:\\%2E%2E"), "cannot be opened: 2") << "an escape does not lead out of the drive";
}

TEST_F(FilesTest, NewFilesKeepTheirLetters) {
    // A name typed all in capitals says nothing about the wanted letters and is stored in small
    // ones; a mixed one is stored as written. The third write finds Mixed.txt through the folder
    // listing and overwrites it instead of making a second file.
    EXPECT_TRUE(write("C:\\CAPITALS.TXT", "1"));
    EXPECT_TRUE(write("Mixed.txt", "2"));
    EXPECT_TRUE(write("MIXED.TXT", "3"));
    struct stat facts;
    EXPECT_EQ(stat((folder() + "/capitals.txt").c_str(), &facts), 0);
    EXPECT_EQ(stat((folder() + "/Mixed.txt").c_str(), &facts), 0);
    EXPECT_EQ(read("mixed.txt"), "3");
    EXPECT_EQ(_lcreat("a*b", 0), noFile);
    // Also after the name has been looked at, and when it gets its extension later.
    EXPECT_TRUE(write(fullPath("Dr. Miller") + ".txt", "4"));
    EXPECT_EQ(stat((folder() + "/Dr. Miller.txt").c_str(), &facts), 0);
}

TEST_F(FilesTest, UsersKnowWhatAnExtensionIs) {
    for (const char *name : {"tools.sbk", "C:\\A.B\\LIST.CSV", "song.mp3"})
        EXPECT_TRUE(hasExtension(name)) << name;
    // A dot is not enough: it may belong to a title or number, stand in a folder's name as in
    // "A.B\C", or have nothing after it.
    for (const char *name : {"Dr. Miller", "page 1.2", "A.B\\C", "end.", "letter to Mr.Miller", "none"})
        EXPECT_FALSE(hasExtension(name)) << name;
}

TEST_F(FilesTest, PositionsAndLengths) {
    const File file = _lcreat("a", 0);
    EXPECT_EQ(_lwrite(file, "0123456789", 10), 10);
    // Origin 2 counts from the end, 10 - 4 = 6, which leaves four bytes for the read that asks for
    // eight.
    EXPECT_EQ(_llseek(file, -4, 2), 6);
    char buffer[8] = {};
    EXPECT_EQ(_lread(file, buffer, 8), 4) << "a short read is an answer";
    EXPECT_EQ(_lread(file, buffer, 8), 0);
    EXPECT_EQ(_llseek(file, 3, 0), 3);
    EXPECT_EQ(_lwrite(file, buffer, 0), 0);
    EXPECT_EQ(FileLength(file), 3) << "writing nothing cuts the file";
    // Origin 1 counts from the current position, 3 + 20 = 23, and may pass the end. Adding
    // 0x7FFFFFFF to that no longer fits in 31 bits, so the next seek fails and must leave the
    // position at 23.
    EXPECT_EQ(_llseek(file, 20, 1), 23);
    EXPECT_EQ(_llseek(file, 0x7FFFFFFF, 1), -1);
    EXPECT_EQ(_llseek(file, 0, 1), 23);
    // WriteAt takes a 64-bit offset, so it reaches 5 GiB, where _llseek cannot go.
    EXPECT_EQ(WriteAt(file, uint64_t{5} << 30, "x", 1), 1);
    EXPECT_EQ(FileLength(file), (int64_t{5} << 30) + 1);
    EXPECT_EQ(_lclose(file), 0);
    EXPECT_EQ(_lclose(file), -1);
    EXPECT_EQ(_lread(file, buffer, 1), -1);
}

TEST_F(FilesTest, SharingHoldsBetweenTasksAndMachines) {
    constexpr unsigned denyBoth = OF_SHARE_EXCLUSIVE, denyWrite = OF_SHARE_DENY_WRITE,
                       denyRead = OF_SHARE_DENY_READ;
    // Both opens must agree: the second may not want what the first denies, nor deny what the
    // first already has. So a writer that denies writing admits a plain reader, but not a reader
    // that denies writing too.
    const struct {
        unsigned first, second;
        bool opens;
    } cases[] = {{OF_READWRITE | denyWrite, OF_READWRITE | denyWrite, false},
                 {OF_READWRITE | denyWrite, OF_READ, true},
                 {OF_READWRITE | denyWrite, OF_READ | denyWrite, false},
                 {OF_READ | denyWrite, OF_READ | denyWrite, true},
                 {OF_READ, OF_READWRITE | denyBoth, false},
                 {OF_WRITE | denyRead, OF_READ, false},
                 {OF_READWRITE, OF_READWRITE | OF_SHARE_DENY_NONE, true}};
    makeHost("book", "text");
    // Uses the same host folder as its root, so both machines meet at the same file and sharing
    // has to hold across them.
    Machine other({.root = folder(), .settings = settings(), .temporary = folder()});
    for (const auto &[first, second, opens] : cases) {
        const auto tryIt = [&] {
            OpenFileRecord record;
            const File file = OpenFile("book", record, second);
            EXPECT_EQ(file != noFile, opens) << first << ' ' << second;
            EXPECT_EQ(record.error, opens ? 0 : sharingViolation);
            if (opens) _lclose(file);
            // Deleting is refused while the file is held, even in the rows where a second open
            // succeeds.
            EXPECT_EQ(deleteFile("book"), sharingViolation);
        };
        const File held = _lopen("book", first);
        ASSERT_NE(held, noFile);
        tryIt();
        {
            TaskHere here(other);
            tryIt();
        }
        _lclose(held);
    }
    OpenFileRecord record;
    EXPECT_EQ(OpenFile("book", record, OF_EXIST), 0);
    EXPECT_EQ(record.path, "C:\\BOOK");
    // With OF_REOPEN the name comes from the record, which the OF_EXIST call above filled; hence
    // the empty name. The file is gone afterwards, yet OF_PARSE still succeeds because it does not
    // need the file to exist.
    EXPECT_EQ(OpenFile("", record, OF_REOPEN | OF_DELETE), 0);
    EXPECT_EQ(OpenFile("book", record, OF_EXIST), noFile);
    EXPECT_EQ(OpenFile("book", record, OF_PARSE), 0);
}

TEST_F(FilesTest, FindsByPatternInOrder) {
    for (const char *name : {"b.txt", "A.TXT", "c.doc", "noext", ".hidden"}) makeHost(name);
    makeDirectory("dir.txt");
    // Folders and hidden files appear only when their attribute is asked for. A leading dot on the
    // host makes a file hidden.
    EXPECT_EQ(names("*.txt"), "A.TXT B.TXT ");
    EXPECT_EQ(names("*.txt", directoryFile), "A.TXT B.TXT DIR.TXT ");
    EXPECT_EQ(names("*.*"), "A.TXT B.TXT C.DOC NOEXT ");
    EXPECT_EQ(names("c:\\?.?oc"), "C.DOC ");
    // Question marks at the end may match nothing: NO, two letters, T, and then two marks left
    // over.
    EXPECT_EQ(names("no??t??"), "NOEXT ");
    EXPECT_EQ(names("noext"), "NOEXT ");
    EXPECT_EQ(names("*", hiddenFile), ".HIDDEN A.TXT B.TXT C.DOC NOEXT ");
    EXPECT_EQ(names("*e*t"), "NOEXT ");
    // Plain backtracking would try billions of ways to spread the letters over the stars before
    // finding that there is no b.
    EXPECT_FALSE(matchesPattern(std::string(60, 'a'), "*a*a*a*a*a*a*a*a*a*a*a*a*b")) << "and soon";
    EXPECT_EQ(names("none\\*"), "");
    EXPECT_EQ(lastFileError(), pathNotFound);
}

TEST_F(FilesTest, AttributesRenamingAndRemoving) {
    write("a", "1");
    write("b", "2");
    EXPECT_EQ(setAttributes("a", readOnlyFile), 0);
    EXPECT_EQ(_lopen("a", OF_READWRITE), noFile);
    EXPECT_EQ(lastFileError(), accessDenied);
    EXPECT_EQ(deleteFile("a"), accessDenied);
    EXPECT_TRUE(fileFacts("a")->attributes & readOnlyFile);
    // Read-only protects the target from being replaced as well as from being written or deleted.
    // File b must survive this, since it is read again through drive D below.
    EXPECT_FALSE(ReplaceFile("b", "a"));
    EXPECT_EQ(setAttributes("a", 0), 0);
    EXPECT_EQ(renameFile("a", "b"), accessDenied) << "nothing is overwritten";
    EXPECT_EQ(renameFile("a", "c"), 0);
    EXPECT_EQ(read("c"), "1");
    EXPECT_EQ(makeDirectory("d"), 0);
    EXPECT_EQ(renameFile("c", "d\\c"), 0);
    EXPECT_EQ(removeDirectory("d"), accessDenied);
    EXPECT_EQ(deleteFile("d\\c"), 0);
    EXPECT_EQ(removeDirectory("d"), 0);

    // The same host folder appears a second time as a write-protected drive. Drives count from A =
    // 0, so D is 3.
    mountDrive({'D', folder(), DriveKind::remote, true});
    EXPECT_EQ(read("D:\\B"), "2");
    EXPECT_EQ(_lcreat("D:\\NEW", 0), noFile);
    EXPECT_EQ(lastFileError(), writeProtected);
    EXPECT_EQ(GetDriveType(3), DriveKind::remote);
}

TEST_F(FilesTest, FilesCarryTheMachinesDate) {
    setDate({1995, 8, 24, 9, 30, 12});
    write("a", "1");
    EXPECT_EQ(fileFacts("a")->modified, packDate({1995, 8, 24, 9, 30, 12}));
    const File file = _lopen("a", OF_READWRITE);
    EXPECT_TRUE(setFileDate(file, packDate({2001, 1, 2, 3, 4, 6})));
    EXPECT_EQ(unpackDate(*fileDate(file)), (DateTime{2001, 1, 2, 3, 4, 6, 0, 2}));
    _lclose(file);
}

TEST_F(FilesTest, AnUnwritableHomeIsToldAndReplaced) {
    // Nobody can make folders under /proc, not even root, so this fails whoever runs the test. It
    // must be set before the machine is built.
    setenv("XDG_CONFIG_HOME", "/proc/nowhere", 1);
    testing::internal::CaptureStderr();
    {
        Machine machine({.headless = false});
        const TaskHere here(machine);
        EXPECT_TRUE(WriteProfileString("a", "b", "c"));
    }
    unsetenv("XDG_CONFIG_HOME");
    EXPECT_NE(testing::internal::GetCapturedStderr().find("/proc/nowhere/quorvane cannot be written"),
              std::string::npos);
}

TEST_F(FilesTest, ReplacingALinkChangesTheFileBehindIt) {
    // The array must be writable, as mkdtemp puts the real name in place of the X's. A host rename
    // cannot cross file systems, so the far target needs more than renaming the new file onto it.
    char other[] = "/dev/shm/quorvane-test-XXXXXX"; // another disk, as far as the host is concerned
    ASSERT_TRUE(mkdtemp(other));
    shared<FileSystem>().places().add(HostPlaces::open, {other});
    const std::string far = std::string(other) + "/far";
    makeHost("near", "old");
    std::ofstream(far) << "old";
    // One target is relative to the link's folder, the other absolute.
    for (const std::string &target : {std::string("near"), far}) {
        const std::string link = folder() + "/link";
        ASSERT_EQ(symlink(target.c_str(), link.c_str()), 0);
        write("new", "new");
        EXPECT_TRUE(ReplaceFile("new", "link"));
        EXPECT_EQ(read("link"), "new");
        EXPECT_FALSE(fileFacts("new"));
        struct stat facts;
        // lstat looks at the link itself; stat would follow it and could not tell whether it had
        // been replaced by a plain file.
        EXPECT_TRUE(lstat(link.c_str(), &facts) == 0 && S_ISLNK(facts.st_mode));
        unlink(link.c_str());
    }
    EXPECT_EQ(read("near"), "new");
    unlink(far.c_str());
    rmdir(other);
}

TEST_F(FilesTest, TemporaryFilesAreMade) {
    const std::string first = GetTempFileName(0, "OBJ"), second = GetTempFileName(0, "OBJ");
    EXPECT_NE(first, second);
    EXPECT_EQ(read(first), "");
    // With a given number the name is fixed: the prefix is cut to three letters and 0xAB becomes
    // four hexadecimal digits.
    EXPECT_EQ(GetTempFileName('C', "objx", 0xAB), "C:\\~OBJ00AB.TMP");
}

TEST_F(FilesTest, TheWriteHookSpoilsWhatATestWants) {
    write("book", "old text");
    std::string steps;
    WriteOutcome next;
    setWriteHook([&](const WriteStep &step) {
        steps += "wflr"[step.kind];
        // Hands out the prepared outcome once and resets it, so each one spoils a single step and
        // later steps go through.
        return std::exchange(next, {});
    });
    const File file = _lopen("book", OF_READWRITE);
    next = {.error = diskFull};
    EXPECT_EQ(WriteAt(file, 0, "new", 3), -1);
    EXPECT_EQ(lastFileError(), diskFull);
    // Two of three bytes arrive, turning "old text" into "NEd text". The flush after it makes this
    // the content that survives.
    next = {.length = 2};
    EXPECT_EQ(WriteAt(file, 0, "NEW", 3), 2) << "the disk is full";
    EXPECT_TRUE(FlushFile(file));
    EXPECT_EQ(WriteAt(file, 0, "lost", 4), 4);
    EXPECT_EQ(WriteAt(file, 7, "lost", 4), 4);
    EXPECT_TRUE(SetFileLength(file, 5));
    // The replacement's flush ends everything and drops what was not flushed: both "lost" writes
    // and the new length. Later calls fail without reaching the hook, so the steps stop at this f
    // and no r follows.
    next = {.end = true, .dropUnflushed = true};
    EXPECT_FALSE(ReplaceFile("book", "other"));
    EXPECT_EQ(WriteAt(file, 0, "dead", 4), -1);
    EXPECT_EQ(deleteFile("book"), writeFault);
    _lclose(file);
    EXPECT_EQ(steps, "wwfwwlf");
    setWriteHook(nullptr);
    EXPECT_EQ(read("book"), "NEd text");
}

TEST_F(FilesTest, ReplacingIsAllOrNothing) {
    write("Book", "old");
    write("new", "new");
    EXPECT_TRUE(ReplaceFile("new", "BOOK"));
    EXPECT_EQ(read("book"), "new");
    struct stat facts;
    EXPECT_EQ(stat((folder() + "/Book").c_str(), &facts), 0) << "the host's name stays";
    EXPECT_FALSE(fileFacts("new"));
}

TEST_F(FilesTest, WhatIsOpenedWhileItsSuccessorIsFlushedStays) {
    write("book", "old");
    write("new", "new");
    File reader = noFile;
    setWriteHook([&](const WriteStep &step) {
        // Opens the target from inside the replacement, after it has begun. ReplaceFile must
        // therefore check for holders after the flush as well; a check made only beforehand would
        // swap the file under its reader.
        if (step.kind == WriteStep::flush) reader = _lopen("book", OF_READWRITE);
        return WriteOutcome();
    });
    EXPECT_FALSE(ReplaceFile("new", "book"));
    EXPECT_EQ(lastFileError(), sharingViolation);
    setWriteHook(nullptr);
    _lclose(reader);
    EXPECT_EQ(read("book"), "old");
}

} // namespace
} // namespace platform
