/*
 * Checks which host files programs can change, once through the file calls with drive letters and
 * once by asking isProtected about bare host paths. Where host.ini matters, the order is fixed:
 * folders and links first, then host.ini, then a Machine, because rules and places are worked out
 * when it starts. The other tests cover settings read from things that are no plain files, the
 * mark that lets a file be started, and the list of drives.
 */
#include "platform/files/host_rules.h"

#include "platform/files/file_system.h"
#include "platform/files/settings_files.h"
#include "platform/ini.h"
#include "platform/machine_test_fixture.h"
#include "platform/modules.h"

#include <fstream>

#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

class HostRulesTest : public MachineTest {
protected:
    // The stream is closed at the end of the statement, so the bytes are on disk before the next
    // call. Tests read this word back to see that a refused call left the file alone.
    void make(const std::string &name) const { std::ofstream(folder() + '/' + name) << "kept"; }
    // The target is stored as written and need not exist. A relative one counts from the folder of
    // the link, so config/autostart needs ../dotfiles/autostart. A failed ASSERT leaves only this
    // helper, not the test that called it.
    void link(const std::string &target, const std::string &name) const {
        ASSERT_EQ(symlink(target.c_str(), (folder() + '/' + name).c_str()), 0);
    }
};

// Each of these would let a book decide what runs on the user's computer.
TEST_F(HostRulesTest, NoCallChangesWhatDecidesOnPrograms) {
    // mkdir makes one level at a time, so tools has to come before tools/bin.
    for (const char *made : {"tools", "tools/bin", "libraries", ".config", "books"})
        mkdir((folder() + '/' + made).c_str(), 0700);
    for (const char *made : {"tools/bin/edit", "libraries/own.so", ".profile", ".config/start", "plain"})
        make(made);
    link("libraries", "lib");
    link(".profile", "notes.txt");
    link(settings() + "/host.ini", "fresh.txt"); // leads to a file that isn't there yet
    link("plain", ".linked");
    // S makes the settings folder open as a drive, but the same folder is also kept, under a
    // second key with a slash at its end. That key closes what lies directly in it, so S:\HOST.INI
    // stays refused. R lies in an open place, so there only the word readonly refuses.
    std::ofstream(settings() + "/host.ini")
        << "[programs]\nedit=" << folder() << "/tools/bin/edit\n[libraries]\nfolders=" << folder()
        << "/libraries\n"
        << "[drives]\nS=" << settings() << "\nR=readonly " << folder() << "/books\n";
    Machine machine({.root = folder(), .settings = settings(), .temporary = folder() + "/books"});
    const TaskHere here(machine);

    // Files that exist and names that don't are mixed on purpose of coverage: makeDirectory fails
    // on an existing name anyway, and deleteFile on a missing one. In %2E%70ROFILE the escapes are
    // the bytes of a dot and a small p, so it is .profile again.
    for (const char *name : {"C:\\.PROFILE", "C:\\%2E%70ROFILE", "C:\\NOTES.TXT", "C:\\.NEW",
                             "C:\\.CONFIG\\START", "C:\\.CONFIG\\NEW", "C:\\.LINKED", "C:\\LIBRARIES\\OWN.SO",
                             "C:\\LIB\\NEW.SO", "C:\\books\\..\\lib\\new.so", "C:\\TOOLS\\BIN\\EDIT",
                             "C:\\FRESH.TXT", "S:\\HOST.INI", "S:\\QV40.INI", "R:\\NEW"}) {
        EXPECT_EQ(_lcreat(name, 0), noFile) << name;
        EXPECT_EQ(_lopen(name, OF_READWRITE), noFile) << name;
        EXPECT_NE(deleteFile(name), 0) << name;
        EXPECT_NE(makeDirectory(name), 0) << name;
        // The closed name is tried as the target here and as the source in the next call, since
        // moving a file away changes a place as much as moving one in.
        EXPECT_NE(renameFile("C:\\PLAIN", name), 0) << name;
        EXPECT_NE(renameFile(name, "C:\\STOLEN"), 0) << name;
        EXPECT_FALSE(ReplaceFile("C:\\PLAIN", name)) << name;
        if (name[0] == 'S') continue; // settings are written as such
        EXPECT_FALSE(WritePrivateProfileString("a", "b", "c", name)) << name;
    }
    // These folders are refused as a whole. TOOLS, for one, is not listed itself, but the program
    // tools/bin/edit lies below it, and with its parent moved another file could take that path.
    for (const char *above : {"C:\\LIBRARIES", "C:\\TOOLS", "C:\\.CONFIG"})
        EXPECT_EQ(renameFile(above, "C:\\AWAY"), accessDenied) << above;

    // A bare name means the settings folder, so host.ini has to be refused by name, by drive and
    // by link. %48 is the byte of H.
    for (const char *name : {"HOST.INI", "host.ini", "%48ost.ini", "S:\\HOST.INI", "C:\\FRESH.TXT"})
        EXPECT_FALSE(WritePrivateProfileString("programs", "sh", "/bin/sh", name)) << name;
    // Other settings files can be written by bare name, although opening S:\QV40.INI was refused.
    // A programs section there starts nothing, because the rules come from host.ini alone; 2 is
    // WinExec's answer for a file not found.
    EXPECT_TRUE(WritePrivateProfileString("programs", "sh", "/bin/sh", "QV40.INI"));
    EXPECT_EQ(WinExec("sh.exe -c true", 1), 2u);
    EXPECT_EQ(readHostFile(folder() + "/libraries/own.so"), "kept");
    EXPECT_EQ(readHostFile(folder() + "/.profile"), "kept");
    EXPECT_EQ(readHostFile(folder() + "/plain"), "kept");

    EXPECT_EQ(deleteFile("C:\\PLAIN"), 0) << "all others are free";
    // Whole parts of a path are compared, so a name that merely begins like the closed folder is
    // free.
    EXPECT_EQ(makeDirectory("C:\\LIBRARIES.NEW"), 0);
}

// As the program is started by its users: all of the host is drive C:. Only paths are asked for, as the user
// root would be.
TEST_F(HostRulesTest, ClosedIsWhatDecidesOnWhatRuns) {
    const std::string home = folder(), sources = QV_SOURCES, build = QV_BUILD,
                      session = "/run/user/" + std::to_string(getuid());
    for (const char *made :
         {"dotfiles", "dotfiles/parts", "plans", "config", ".books", ".cloud", "extensions"})
        mkdir((home + '/' + made).c_str(), 0700);
    link("dotfiles/bashrc", ".bashrc");
    // In the configuration folder every entry is closed with what it leads to, hidden or not; in
    // the home folder only hidden names are. So this link closes dotfiles/autostart.
    link("../dotfiles/autostart", "config/autostart");
    link("/opt/plans", "plans/linked");
    link("/proc", "host");
    // These must close neither all disks nor what people keep at home.
    link("/", ".host");
    // The links close the root and the home folder for a moment, but both are also named as open,
    // and the higher kind wins.
    link(home, ".me");
    link(home + "/Documents", ".documents");
    link(sources, ".project"); // as if it lay in a closed folder
    link(".cloud", "Documents");
    link(home + "/.me/dotfiles/vimrc", ".vimrc");
    link("/data/far", "far");
    link("far", ".far");
    // Each stop on the way is closed: .gitconfig, Documents/gitconfig and, as Documents is a link,
    // .cloud/gitconfig. The folder .cloud itself is open as the documents folder.
    link("Documents/gitconfig", ".gitconfig"); // by way of another link
    link(home, "other");
    link(home + "/other/dotfiles/zshrc", ".zshrc");
    link("dotfiles/parts", "parts");
    // By its words this is profile in the home folder. But parts leads to dotfiles/parts, and ..
    // from there is dotfiles, so dotfiles/profile must be closed as well.
    link("/usr/.." + home + "/parts/../profile", ".bash_profile"); // up again behind a link
    link("/srv/plans", "away");
    // The search for links stops at the missing folder. The words then shorten to away/zprofile,
    // and the link away leads on to /srv/plans/zprofile.
    link("absent/../away/zprofile", ".zprofile"); // when somebody makes that folder
    link("self/new", "self");                     // into itself
    // Another disk may never answer, so its links aren't read.
    link("/proc/self/root" + home + "/songs", ".songs");
    std::ofstream(home + "/config/user-dirs.dirs") << "XDG_DOCUMENTS_DIR=\"$HOME/Documents/\"\n";
    const std::string program = home + "/tools/bin/edit", libraries = home + "/extensions";
    // D opens a hidden folder and E one inside the closed /opt. F is both drive and library
    // folder: new.so directly in it is closed, books/new.txt one level down is not.
    std::ofstream(settings() + "/host.ini")
        << "[programs]\nedit=" << program << "\n[libraries]\nfolders=" << libraries
        << "\n[drives]\nD=" << home << "/.books\nE=/opt/books\nF=" << libraries << "\nG=" << settings()
        << '\n';
    // What the machine finds there, it finds when it starts.
    const std::string before = homeFolder();
    // Both variables must be set before the Machine is made, which looks up the home,
    // configuration and documents folders from them.
    setenv("HOME", (home + "/.me").c_str(), 1); // a link, too
    setenv("XDG_CONFIG_HOME", (home + "/config").c_str(), 1);
    Machine machine({.settings = settings()});
    const TaskHere here(machine);

    // Most of these need not exist, since places are compared as text once links are followed. The
    // innermost place decides: /run is closed, the session folder in it open, and systemd within
    // that closed again.
    const std::string open[] = {home + "/book.qvn",
                                home + "/plans/new.txt",
                                home + "/.me/Documents/new.txt",
                                home + "/dotfiles/notes.txt",
                                home + "/.books/new.txt",
                                libraries + "/books/new.txt",
                                "/data/scores.ini",
                                home + "/songs/new.txt",
                                home + "/self",
                                "/srv/books/book.qvn",
                                "/home2/me/book.qvn",
                                "/media/me/stick/book.qvn",
                                "/run/media/me/stick/book.qvn",
                                "/opt/books/new.txt",
                                "/tmp/new.txt",
                                session + "/gvfs/share/book.qvn",
                                session + "/kio-fuse/share/book.qvn",
                                sources + "/LETTER.QVN",
                                sources + "/cash.csv",
                                sources + "/building.qvn",
                                sources + "/books/notes.txt",
                                sources + "/books/CMakeLists.txt",
                                build + "/played/some/new.txt"};
    for (const std::string &path : open) EXPECT_FALSE(isProtected(path)) << path;
    // The program doesn't exist, yet it is closed: its kept key is its path with a slash, which
    // also makes tools, above it, a folder that holds something closed. The sources folder is
    // closed for the same reason, although new files in it are free.
    const std::string closed[] = {"/boot/new",
                                  "/dev/shm/new",
                                  "/etc/new",
                                  "/opt/new.txt",
                                  "/proc/self/comm",
                                  "/run/new.txt",
                                  "/sys/new",
                                  "/usr/new.txt",
                                  "/var/spool/cron/new",
                                  session + "/dbus-1/services/new.service",
                                  session + "/systemd/user/new.service",
                                  home + "/host/self/comm",
                                  home + "/plans/linked/new.txt",
                                  home + "/.profile",
                                  home + "/plans/.git/config",
                                  home + "/.books/.git/config",
                                  home + "/.config/autostart/new.desktop",
                                  home + "/config/menus/new.menu",
                                  home + "/dotfiles/bashrc",
                                  home + "/dotfiles/vimrc",
                                  home + "/dotfiles/zshrc",
                                  home + "/dotfiles/profile",
                                  "/srv/plans/zprofile",
                                  home + "/.cloud/gitconfig",
                                  "/data/far/new.txt",
                                  home + "/dotfiles/autostart/new.desktop",
                                  home + "/dotfiles", // with another one in its place
                                  home + "/tools",
                                  program,
                                  libraries + "/new.so",
                                  libraries + "/glibc-hwcaps", // libraries there would come first
                                  settings() + "/qv40.ini",
                                  sources,
                                  sources + "/CMakeLists.txt",
                                  sources + "/packages.txt",
                                  sources + "/PreLoad.cmake",
                                  sources + "/limits.h",
                                  sources + "/run",
                                  sources + "/cmake/new.cmake",
                                  sources + "/samples/tour.txt",
                                  sources + "/tools/new/notes.txt",
                                  sources + "/build-sanitize/build.ninja",
                                  build + "/CMakeCache.txt",
                                  build + "/samples/shelf.qvn",
                                  build + "/tests/CTestTestfile.cmake"};
    for (const std::string &path : closed) EXPECT_TRUE(isProtected(path)) << path;
    // The environment belongs to the whole process and would reach later tests. The checks above
    // are EXPECT, so a failed one still gets here.
    setenv("HOME", before.c_str(), 1);
    unsetenv("XDG_CONFIG_HOME");
}

// A device or a pipe may never end.
TEST_F(HostRulesTest, SettingsAreReadFromPlainFiles) {
    link("/dev/zero", "endless.ini");
    ASSERT_EQ(mkfifo((folder() + "/pipe.ini").c_str(), 0600), 0);
    // 1 is the default handed in, so it shows that nothing was read. Opening a pipe that nobody
    // writes to would wait.
    for (const char *name : {"C:\\ENDLESS.INI", "C:\\PIPE.INI"})
        EXPECT_EQ(GetPrivateProfileInt("a", "b", 1, name), 1) << name;
}

// What is planted in a program, or becomes one, would run as soon as the user starts it.
TEST_F(HostRulesTest, WhatCanBeStartedStaysAsItIs) {
    const auto makeProgram = [&](const std::string &name, const std::string &bytes) {
        std::ofstream(folder() + '/' + name, std::ios::binary) << bytes;
        chmod((folder() + '/' + name).c_str(), 0755);
    };
    const auto canBeStarted = [&](const std::string &name) {
        return access((folder() + '/' + name).c_str(), X_OK) == 0;
    };
    makeProgram("script", "#!/bin/sh\n");
    makeProgram("tool", "\177ELF...");
    // The first four bytes are enough for this kind; a file that begins with #! counts only with a
    // mark for starting.
    std::ofstream(folder() + "/library") << "\177ELF..."; // needs no mark
    for (const char *name : {"C:\\SCRIPT", "C:\\TOOL", "C:\\LIBRARY"}) {
        EXPECT_EQ(_lopen(name, OF_READWRITE), noFile) << name;
        EXPECT_EQ(_lcreat(name, 0), noFile) << name;
        EXPECT_NE(renameFile(name, "C:\\AWAY"), 0) << name;
        const File file = _lopen(name, OF_READ);
        EXPECT_NE(file, noFile) << name;
        _lclose(file);
    }
    std::ofstream(folder() + "/notes") << "#!/bin/sh\n"; // not marked: a text
    const File notes = _lopen("C:\\NOTES", OF_READWRITE);
    EXPECT_NE(notes, noFile);
    _lclose(notes);
    // On some disks all files are marked. A shell also runs a text without such a beginning, and of a book
    // with a program in front only that.
    const std::string book = "MZ=" + std::string(0x3000, ' ');
    const struct {
        const char *name;
        std::string bytes;
        uint64_t position;
        bool stays;
    } cases[] = {
        {"plain", "ls\n", 3, false}, {"book1.exe", book, 0x2FFF, true}, {"book2.exe", book, 100, false}};
    // The write succeeds in each case; what differs is whether the mark survives. Position 3
    // appends to the three bytes of plain, while 0x2FFF and 100 both lie inside the 12291 bytes of
    // the book.
    for (const auto &[name, bytes, position, stays] : cases) {
        makeProgram(name, bytes);
        const File file = _lopen(std::string("C:\\") + name, OF_READWRITE);
        EXPECT_EQ(WriteAt(file, position, "x", 1), 1);
        _lclose(file);
        EXPECT_EQ(canBeStarted(name), stays) << name;
    }
    makeProgram("cut.exe", book);
    _lclose(_lcreat("C:\\CUT.EXE", 0));
    EXPECT_FALSE(canBeStarted("cut.exe"));
    make("fresh");
    // book1.exe still has its mark from the loop above, so losing it here is due to the new
    // contents.
    EXPECT_TRUE(ReplaceFile("C:\\FRESH", "C:\\BOOK1.EXE"));
    EXPECT_FALSE(canBeStarted("book1.exe"));
}

TEST_F(HostRulesTest, DrivesAreThoseThatTheUserLists) {
    mkdir((folder() + "/.books").c_str(), 0700);
    // The small d still gives drive D. G is dropped because books is no full path, and H1 because
    // a drive has one letter.
    std::ofstream(settings() + "/host.ini") << "[drives]\nd=" << folder() << "/.books\nE = cdrom " << folder()
                                            << "\nF=removable " << folder() << "\nG=books\nH1=/\n";
    Machine machine({.root = folder(), .settings = settings(), .temporary = folder()});
    const TaskHere here(machine);
    // Drives are counted from A as 0, so D is 3, F is 5 and G is 6.
    EXPECT_EQ(GetDriveType(3), DriveKind::fixed);
    EXPECT_TRUE(driveFacts('E')->cdRom);
    EXPECT_EQ(GetDriveType(5), DriveKind::removable);
    EXPECT_EQ(GetDriveType(6), DriveKind::none) << "not a full path";
    const File file = _lcreat("D:\\BOOK.QVN", 0);
    EXPECT_NE(file, noFile) << "the user has shown this hidden folder";
    _lclose(file);
}

} // namespace
} // namespace platform
