/*
 * Lets the user pick a file to open or save and writes the choice into the caller's OPENFILENAME.
 * Both entry points go through chooseFile, which takes a prepared answer if the program runs
 * unseen and has one, and otherwise runs a FileDialog. The dialog keeps a directory and a set of
 * patterns of its own; typed names and the lists change these, after which the lists are filled
 * anew from them. accept turns the typed name into a full path, fills the record and ends the
 * dialog with 1. After other results chooseFile puts the record back as it was.
 */
#include "platform/controls.h"
#include "platform/dialogs/answers.h"
#include "platform/dialogs/common_dialog.h"
#include "platform/dialogs/directory_list.h"
#include "platform/files.h"
#include "platform/frames/look.h"
#include "platform/host.h"
#include "platform/machine.h"
#include "platform/painting.h"
#include "platform/text.h"

#include <algorithm>

namespace platform {

namespace {

constexpr int usualTemplate = 758;

struct LastError {
    int code = 0;
};

bool hasWildcard(std::string_view name) {
    return name.find_first_of("*?") != name.npos;
}

// Gives 9 for "c:\books\a.txt", 2 for "c:a.txt" and 0 for a bare name. A path that ends in a
// separator gives its own length, so the name after it is empty.
size_t nameStart(std::string_view path) {
    const size_t end = path.find_last_of("\\/:");
    return end == path.npos ? 0 : end + 1;
}

// The texts of a filter: names and patterns in turn.
std::vector<std::string> filterParts(std::string_view filter) {
    std::vector<std::string> parts;
    for (size_t start = 0; start < filter.size();) {
        const size_t end = std::min(filter.find('\0', start), filter.size());
        // An empty text ends the filter, as two nulls in a row do; what follows it is not read.
        if (end == start) break;
        parts.emplace_back(filter.substr(start, end - start));
        start = end + 1;
    }
    // A name without a pattern at the end is dropped: three texts become two. Code that finds the
    // pattern right after its name relies on this.
    parts.resize(parts.size() / 2 * 2);
    return parts;
}

// Keeps the path and the offsets into it in step. For "c:\books\a.txt" the file offset is 9, the
// title "a.txt" and the extension offset 11, just after the dot. Without a dot in the title the
// extension offset is the length of the path.
void fillIn(OPENFILENAME &record, std::string path) {
    record.file = std::move(path);
    record.fileOffset = static_cast<int>(nameStart(record.file));
    record.fileTitle = record.file.substr(static_cast<size_t>(record.fileOffset));
    const size_t dot = record.fileTitle.rfind('.');
    record.extensionOffset = dot == std::string::npos ? static_cast<int>(record.file.size())
                                                      : record.fileOffset + static_cast<int>(dot) + 1;
}

// Who opens "diary.jan" may mean diary.jan.qvn.
std::string withExtension(const std::string &name, const std::string &extension, bool saves) {
    const std::string longer = name + "." + extension;
    // When saving, a name that has an extension is kept as typed; the disk is asked only when
    // opening.
    const bool isShort = !hasExtension(name) || (!saves && !fileFacts(name) && fileFacts(longer));
    return isShort && !extension.empty() ? longer : name;
}

class FileDialog : public CommonDialog {
public:
    FileDialog(OPENFILENAME &record, bool saves)
        : CommonDialog(record.owner, record.flags & OFN_ENABLEHOOK ? record.hook : nullptr, &record),
          record_(record), saves_(saves), filter_(filterParts(record.filter)) {}

private:
    void begin() override;
    LResult handle(unsigned message, WParam wParam, LParam lParam) override;

    std::string pathOf(std::string name) const;
    bool changeDirectory(const std::string &path);
    void showFiles();
    void showDirectories();
    // What is typed next takes the place of the name.
    void selectName() { SendMessage(dialog(), WM_NEXTDLGCTL, item(fileNameEdit), 1); }
    void fill(int list, const std::vector<std::string> &names);
    void chooseType();
    std::string typedName() const;
    void accept();
    void refuse(const std::string &name, const char *reason);
    bool confirm(const std::string &path);
    std::string chosenItem(int list) const { return chosen(list, LB_GETCURSEL, LB_GETTEXTLEN, LB_GETTEXT); }

    // The caller's own record, not a copy: what accept writes here is seen by the caller at once.
    OPENFILENAME &record_;
    bool saves_;
    // Names stand at even places, each with its pattern right behind it.
    std::vector<std::string> filter_;
    std::string patterns_ = "*.*"; // one or several, between semicolons
    // The one that is shown. Scripts that run meanwhile keep their current one.
    std::string directory_ = currentDirectory();
};

void FileDialog::begin() {
    SetWindowText(dialog(), !record_.title.empty() ? record_.title : saves_ ? "Save As" : "Open");
    show(readOnlyBox, !(record_.flags & OFN_HIDEREADONLY));
    show(commonHelpButton, record_.flags & OFN_SHOWHELP);
    CheckDlgButton(dialog(), readOnlyBox, record_.flags & OFN_READONLY ? 1 : 0);

    for (size_t i = 0; i < filter_.size(); i += 2) send(fileTypeList, CB_ADDSTRING, 0, filter_[i].c_str());
    // The index in the record counts from 1, and one out of range goes to the nearest type. The
    // inner max matters when there is no filter: clamp must not get an upper bound below its lower
    // one.
    const int type = std::clamp(record_.filterIndex, 1, std::max(static_cast<int>(filter_.size() / 2), 1));
    if (!filter_.empty()) {
        send(fileTypeList, CB_SETCURSEL, type - 1);
        // Type 2 has its pattern at place 3, since each type takes two places.
        patterns_ = filter_[static_cast<size_t>(type) * 2 - 1];
    }
    for (char letter = 'a'; letter <= 'z'; ++letter) {
        if (GetDriveType(static_cast<unsigned>(letter - 'a')) == DriveKind::none) continue;
        const char name[] = {letter, ':', '\0'};
        send(driveList, CB_ADDSTRING, 0, name);
    }

    const size_t name = nameStart(record_.file);
    // The initial directory wins over one that is part of the proposed file name.
    const std::string directory =
        record_.initialDirectory.empty() ? record_.file.substr(0, name) : record_.initialDirectory;
    // If this directory does not exist, the dialog stays in the current one.
    if (!directory.empty()) changeDirectory(directory);
    std::string proposed = record_.file.substr(name);
    // A proposal such as "*.txt" overrules the pattern of the filter type. This has to come before
    // the lists are filled, as showFiles reads patterns_.
    if (hasWildcard(proposed)) patterns_ = proposed;
    if (proposed.empty()) proposed = patterns_;
    SetDlgItemText(dialog(), fileNameEdit, shownName(proposed));
    showDirectories();
    showFiles();
}

// What a name means in the directory that is shown.
std::string FileDialog::pathOf(std::string name) const {
    // With "C:\BOOKS" shown, "a.txt" and "c:a.txt" both become "C:\BOOKS\a.txt", "\a.txt" becomes
    // "C:\a.txt", and "d:a.txt" comes back unchanged. The first two characters of directory_ are
    // taken to be its drive.
    if (name.size() > 1 && name[1] == ':') {
        if (lstrcmpi(name.substr(0, 2), directory_.substr(0, 2)) != 0) return name; // it has its own
        name.erase(0, 2);
    }
    const bool isFromRoot = name.starts_with('\\') || name.starts_with('/');
    return (isFromRoot ? directory_.substr(0, 2) : directory_ + '\\') + name;
}

// ---- Lists ----

void FileDialog::fill(int list, const std::vector<std::string> &names) {
    const Window box = item(list);
    // Redrawing is off while the entries are replaced, so a long list is painted once at the end
    // and not for each entry.
    SendMessage(box, WM_SETREDRAW, 0);
    SendMessage(box, LB_RESETCONTENT);
    for (const std::string &name : names) SendMessage(box, LB_ADDSTRING, 0, name.c_str());
    SendMessage(box, WM_SETREDRAW, 1);
    InvalidateRect(box);
}

void FileDialog::showFiles() {
    std::vector<std::string> names;
    // "*.txt;*.doc" is searched as two patterns, one after the other, in the directory that is
    // shown.
    for (size_t start = 0; start < patterns_.size();) {
        const size_t end = std::min(patterns_.find(';', start), patterns_.size());
        for (std::string &name : listDirectory(pathOf(patterns_.substr(start, end - start)), DDL_READWRITE))
            names.push_back(std::move(name));
        start = end + 1;
    }
    // A file that fits several patterns was found several times. unique drops only equal
    // neighbours, so the names must be sorted first.
    std::ranges::sort(names);
    names.erase(std::ranges::unique(names).begin(), names.end());
    fill(fileList, names);
}

// A path without the directories in its middle that a control has no room for: "c:\...\books".
std::string cutToFit(std::string path, Window control) {
    // Widths are measured in the control's own font, as the text will be drawn with it.
    const Measuring context(Font(SendMessage(control, WM_GETFONT)));
    const int room = GetClientRect(control).width();
    size_t cut = 3; // after the drive
    for (const std::string full = path; GetTextExtent(context, path).width > room;) {
        // Each turn cuts one more directory from the uncut path: "c:\one\two\books" becomes
        // "c:\...\two\books", then "c:\...\books". When no backslash is left the last form stays,
        // even if it is still too wide.
        cut = full.find('\\', cut);
        if (cut == full.npos) break;
        path = full.substr(0, 3) + "..." + full.substr(cut++);
    }
    return path;
}

void FileDialog::showDirectories() {
    // DDL_EXCLUSIVE without other file bits leaves the files out, so each entry has the form
    // "[name]" and can lose its first and last character below.
    std::vector<std::string> names = listDirectory(pathOf("*.*"), DDL_EXCLUSIVE | DDL_DIRECTORY);
    for (std::string &name : names)
        name = name.substr(1, name.size() - 2); // there is nothing else in this list
    fill(directoryList, names);
    SetDlgItemText(dialog(), directoryLabel, cutToFit(shownName(directory_), item(directoryLabel)));
    send(driveList, CB_SELECTSTRING, -1, AnsiLower(directory_.substr(0, 2)).c_str());
}

// Moves the dialog alone; the current directory of the program waits for accept. On failure the
// old directory stays. The lists are not touched, so callers follow a success with showDirectories
// and showFiles.
bool FileDialog::changeDirectory(const std::string &path) {
    const std::string full = fullPath(pathOf(path));
    if (!isDirectory(full)) return false;
    directory_ = full;
    return true;
}

void FileDialog::chooseType() {
    const LResult type = send(fileTypeList, CB_GETCURSEL);
    // A negative index means that no type is chosen.
    if (type < 0 || static_cast<size_t>(type) * 2 + 1 >= filter_.size()) return;
    patterns_ = filter_[static_cast<size_t>(type) * 2 + 1];
    // A pattern in the name field gives way to the new one, but a file name typed there is kept.
    if (hasWildcard(GetDlgItemText(dialog(), fileNameEdit)))
        SetDlgItemText(dialog(), fileNameEdit, shownName(patterns_));
    showFiles();
}

// ---- The choice ----

bool FileDialog::confirm(const std::string &path) {
    const bool exists = fileFacts(path).has_value();
    if (record_.flags & OFN_FILEMUSTEXIST && !exists) {
        say(shownName(path) + "\nThis file does not exist.", MB_OK | MB_ICONEXCLAMATION);
        return false;
    }
    const std::string directory = path.substr(0, nameStart(path));
    // A root, at most three characters long as a full path, passes without being looked up.
    if (record_.flags & OFN_PATHMUSTEXIST && !isDirectory(directory) && fullPath(directory).size() > 3) {
        say(shownName(directory) + "\nThis directory does not exist.", MB_OK | MB_ICONEXCLAMATION);
        return false;
    }
    // The question comes up only when saving over an existing file with OFN_OVERWRITEPROMPT set.
    // An answer other than Yes keeps the dialog open, since accept returns on false.
    return !saves_ || !exists || !(record_.flags & OFN_OVERWRITEPROMPT) ||
           say(shownName(path) + "\nThis file exists. Replace it?", MB_YESNO | MB_ICONEXCLAMATION) == IDYES;
}

// Names that were copied elsewhere often have blanks around them, or quotes.
std::string FileDialog::typedName() const {
    const std::string text = GetDlgItemText(dialog(), fileNameEdit);
    // A text that names something on the disk as it stands is left alone, so a real name keeps its
    // blanks or quotes.
    if (text.empty() || fileFacts(pathOf(text))) return text;
    std::string_view name = text;
    const auto cut = [&](char sign) {
        // Takes the sign off both ends, however often it is repeated. A text made of nothing else
        // becomes empty.
        const size_t first = name.find_first_not_of(sign);
        name = first == name.npos ? "" : name.substr(first, name.find_last_not_of(sign) - first + 1);
    };
    cut(' ');
    // Quotes go only as a pair, and after the blanks, which may stand outside them.
    if (name.size() > 1 && name.front() == '"' && name.back() == '"') cut('"');
    return std::string(name);
}

// The dialog stays open, and the next name can be typed at once.
void FileDialog::refuse(const std::string &name, const char *reason) {
    say(name + "\n" + reason, MB_OK | MB_ICONEXCLAMATION);
    selectName();
}

void FileDialog::accept() {
    const std::string typed = typedName();
    // With the focus in the directory list, OK and a double click there open the chosen directory,
    // whatever the name field holds.
    if (GetFocus() == item(directoryList) && send(directoryList, LB_GETCURSEL) >= 0) {
        if (changeDirectory(chosenItem(directoryList))) showDirectories(), showFiles();
        return;
    }
    if (typed.empty()) return;
    const size_t name = nameStart(typed);
    // "c:\books\*.txt" moves to the directory and makes "*.txt" the pattern, while the name of a
    // directory just moves there. Neither ends the dialog.
    if (hasWildcard(typed) || isDirectory(pathOf(typed))) {
        const bool pattern = hasWildcard(typed);
        const std::string directory = pattern ? typed.substr(0, name) : typed;
        // The move is tried before patterns_ changes, so a refused directory leaves the lists and
        // the patterns in agreement.
        if (!directory.empty() && !changeDirectory(directory))
            return refuse(shownName(directory), "This directory does not exist.");
        if (pattern) patterns_ = typed.substr(name);
        SetDlgItemText(dialog(), fileNameEdit, shownName(patterns_));
        showDirectories();
        showFiles();
        selectName();
        return;
    }
    const std::string named = pathOf(typed);
    if (!isValidName(named)) return refuse(typed, "This file name is not valid.");
    std::string path = fullPath(named);
    // The name is tried as typed first. The default extension comes into play only if nothing was
    // found under it.
    if (!fileFacts(path)) path = fullPath(withExtension(named, record_.defaultExtension, saves_));
    if (!confirm(path)) {
        selectName();
        return;
    }
    fillIn(record_, path);
    // Back to counting from 1; with no type chosen, the -1 of the list becomes 0.
    record_.filterIndex = static_cast<int>(send(fileTypeList, CB_GETCURSEL)) + 1;
    // The bit is cleared first, as it may have been set on the way in and the box unticked since.
    record_.flags &= ~OFN_READONLY;
    if (IsDlgButtonChecked(dialog(), readOnlyBox)) record_.flags |= OFN_READONLY;
    if (!(record_.flags & OFN_NOCHANGEDIR)) {
        setCurrentDrive(directory_.front());
        setCurrentDirectory(directory_);
    }
    EndDialog(dialog(), 1);
}

LResult FileDialog::handle(unsigned message, WParam wParam, LParam lParam) {
    if (message != WM_COMMAND) return 0;
    const int notification = lParam.hi();
    switch (static_cast<int>(wParam)) {
    case IDOK: accept(); return 1;
    case IDCANCEL: EndDialog(dialog(), 0); return 1;
    case fileNameEdit:
        // The list tells when its choice changes: after a name was typed, that is any click.
        if (notification == EN_CHANGE) send(fileList, LB_SETCURSEL, -1);
        return 1;
    case fileList:
        if (notification == LBN_SELCHANGE) SetDlgItemText(dialog(), fileNameEdit, chosenItem(fileList));
        if (notification == LBN_DBLCLK) accept();
        return 1;
    case directoryList:
        if (notification == LBN_DBLCLK) accept();
        return 1;
    case fileTypeList:
        if (notification == CBN_SELCHANGE) chooseType();
        return 1;
    case driveList:
        if (notification == CBN_SELCHANGE) {
            const std::string drive = chosen(driveList, CB_GETCURSEL, CB_GETLBTEXTLEN, CB_GETLBTEXT);
            // The directory that was the current one there may have gone.
            if (!drive.empty() && (changeDirectory(drive) || changeDirectory(drive + '\\')))
                showDirectories(), showFiles();
        }
        return 1;
    default: return 0;
    }
}

// What the prepared answer makes of the dialog.
bool answerUnseen(OPENFILENAME &record, bool saves, const std::string &answer) {
    // An empty answer stands for Cancel, and the title falls back to the same words the visible
    // dialog uses.
    BoxShown box{record.title, record.file, answer.empty() ? "Cancel" : answer, {}};
    if (box.title.empty()) box.title = saves ? "Save As" : "Open";
    const std::string path = fullPath(withExtension(answer, record.defaultExtension, saves));
    if (!answer.empty() && !isValidName(answer))
        box.fault = "the file name " + answer + " is not valid";
    else if (!answer.empty() && record.flags & OFN_FILEMUSTEXIST && !fileFacts(path))
        box.fault = "there is no file " + path;
    // A fault counts as not chosen and leaves the record alone. The box is noted in each case, and
    // is read here before it is moved away.
    const bool chosen = !answer.empty() && box.fault.empty();
    if (chosen) fillIn(record, path);
    shared<PreparedAnswers>().shown.push_back(std::move(box));
    return chosen;
}

bool chooseFile(OPENFILENAME &record, bool saves) {
    // Cleared on each call, so that an old failure is not reported for this one.
    shared<LastError>().code = 0;
    if (isUnseen())
        if (const auto answer = shared<PreparedAnswers>().take(true))
            return answerUnseen(record, saves, answer->text);
    // The dialog works on the caller's record itself, so the copy is what undoes changes after a
    // cancel or a failure.
    const OPENFILENAME before = record;
    const bool ownTemplate = record.flags & OFN_ENABLETEMPLATE && record.dialogTemplate;
    const int64_t result =
        FileDialog(record, saves)
            .run(record.module, ownTemplate ? *record.dialogTemplate : systemDialog(usualTemplate));
    // 1 is a choice and 0 a cancel; a negative result means the dialog did not run, and is the
    // only one to leave an error code.
    if (result != 1) {
        record = before;
        if (result < 0) shared<LastError>().code = CDERR_MEMALLOCFAILURE;
    }
    return result == 1;
}

} // namespace

bool GetOpenFileName(OPENFILENAME &dialog) {
    return chooseFile(dialog, false);
}

bool GetSaveFileName(OPENFILENAME &dialog) {
    return chooseFile(dialog, true);
}

// A cancel and a failure both make the file dialogs return false; a cancel leaves 0 here, which
// tells them apart.
int CommDlgExtendedError() {
    return shared<LastError>().code;
}

} // namespace platform
