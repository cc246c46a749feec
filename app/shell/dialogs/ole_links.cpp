// The dialog Links: what the objects of a page are linked to, and how they are kept up to date.
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/ole_dialogs.h"
#include "platform/common_dialogs.h"
#include "platform/controls.h"
#include "platform/fonts.h"
#include "platform/ole_classes.h"
#include "platform/painting.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "utilities/files.h"
#include "utilities/help_context.h"

#include <array>

namespace app {

using platform::LParam, platform::LResult, platform::Window, platform::WParam;

namespace {

constexpr int linksDialog = 64002, linksHelp = 697;
namespace control {
constexpr int list = 3002, automatic = 3003, manual = 3004, update = 3005, separate = 3006, change = 3007,
              help = 3008;
}

// Upper and lower case don't matter, so C:\TEXTS\A.DOC and c:\texts\a.doc count as one document.
bool isSameDocument(const OleLinkEntry &a, const OleLinkEntry &b) {
    return platform::lstrcmpi(a.reference.document, b.reference.document) == 0;
}

// Edits the links it is given by setting their flags, and carries out nothing itself. Entries are
// never removed, so an index into links_ stays valid while the dialog is open; lines_ leads from a
// line of the list to such an index. Most commands read the selection, change flags and let fill
// build the list again.
class LinksDialog {
public:
    explicit LinksDialog(std::vector<OleLinkEntry> &links) : links_(links) {}

    void begin(Window window) {
        // This has to come first, as send and fill work on window_.
        window_ = window;
        const platform::Rect client = GetClientRect(GetDlgItem(window, control::list));
        width_ = client.width();
        platform::Rect units{0, 0, 1000, 1000}; // of the dialog, in which tabs count
        MapDialogRect(window, units);
        std::array<int, 3> stops{32, 60, 82}; // per cent
        // Turns a percentage of the list's width in pixels into dialog units. If the list is 400
        // pixels wide and 1000 units are 2000 pixels, 32 per cent gives 64 units, which are 128
        // pixels.
        for (int &stop : stops) stop = width_ * stop * 10 / units.width();
        send(platform::LB_SETTABSTOPS, stops.size(), stops.data());
        fill({});
    }

    void command(int id, int notification) {
        // The selection is read before anything changes, because fill empties the list and would
        // lose it. These are indices into links_, so they can be handed to fill to select the same
        // links again.
        const std::vector<size_t> selected = this->selected();
        switch (id) {
        case control::list:
            if (notification == platform::LBN_SELCHANGE) enableButtons();
            return;
        case control::automatic:
        case control::manual:
            for (const size_t each : selected) {
                links_[each].isManual = id == control::manual;
                links_[each].hasNewMode = true;
            }
            return fill(selected);
        case control::separate:
            // The entry is only marked, and fill then leaves it out. The caller still finds it in
            // the vector with its flag.
            for (const size_t each : selected) links_[each].isSeparated = true;
            return fill({});
        case control::update: update(selected); return fill(selected);
        case control::change:
            if (selected.size() == 1) changeDocument(selected.front());
            return fill(selected);
        case control::help: utilities::CXTHELPSHOWHELP(window_); return;
        case platform::IDOK:
        case platform::IDCANCEL: EndDialog(window_, id == platform::IDOK); return;
        default: return;
        }
    }

private:
    int64_t send(unsigned message, WParam wParam = 0, LParam lParam = 0) const {
        return SendDlgItemMessage(window_, control::list, message, wParam, lParam);
    }

    std::vector<size_t> selected() const {
        std::vector<size_t> selected;
        // LB_GETSEL gives a positive number for a selected line, 0 for others and a negative one
        // on failure.
        for (size_t line = 0; line < lines_.size(); ++line)
            if (send(platform::LB_GETSEL, line) > 0) selected.push_back(lines_[line]);
        return selected;
    }

    // As much of a text as a part of the list has room for.
    std::string shortened(platform::DeviceContext context, std::string text, int percent) const {
        constexpr size_t most = 256;
        // Cutting to 256 characters first limits how often the loop below has to measure, as it
        // drops one character at a time.
        text.resize(std::min(text.size(), most));
        while (!text.empty() && GetTextExtent(context, text).width > width_ * percent / 100) text.pop_back();
        return text;
    }
    std::string lineOf(platform::DeviceContext context, const OleLinkEntry &link) const {
        constexpr uint16_t automatic = 5605, manual = 5606;
        const std::string document = platform::AnsiLower(utilities::fileNameOf(link.reference.document));
        // Each part is cut a little narrower than its column: the stops at 32, 60 and 82 per cent
        // leave 32, 28 and 22 for texts of at most 31, 26 and 21. A text that ran past its stop
        // would push the following ones to later stops.
        return shortened(context, platform::oleTitleOf(link.reference.className), 31) + '\t' +
               shortened(context, document, 26) + '\t' + shortened(context, link.reference.item, 21) + '\t' +
               textOrNumber(link.isManual ? manual : automatic);
    }

    void fill(const std::vector<size_t> &selected) {
        const Window list = GetDlgItem(window_, control::list);
        const platform::DeviceContext context = GetDC(list);
        // A fresh device context doesn't have the list's font, and shortened would measure with
        // the wrong widths.
        SelectObject(context, platform::Font(static_cast<uint16_t>(SendMessage(list, platform::WM_GETFONT))));
        send(platform::LB_RESETCONTENT);
        // The list and lines_ are emptied and filled together, or selected would return the wrong
        // links.
        lines_.clear();
        for (size_t i = 0; i < links_.size(); ++i) {
            if (links_[i].isSeparated) continue;
            const int64_t line = send(platform::LB_ADDSTRING, 0, lineOf(context, links_[i]).c_str());
            // Separated links get no line, so line numbers and indices can differ: with the second
            // of three links separated, lines_ is 0, 2. This needs a list that adds each line at
            // its end.
            lines_.push_back(i);
            if (std::ranges::count(selected, i)) send(platform::LB_SETSEL, 1, line);
        }
        ReleaseDC(list, context);
        enableButtons();
    }

    void enableButtons() const {
        const std::vector<size_t> selected = this->selected();
        const auto isManual = [&](size_t each) { return links_[each].isManual; };
        // For an empty selection both tests are true, so isAny is needed below to leave both
        // buttons unchecked. A mixed selection checks neither of them.
        const bool allManual = std::ranges::all_of(selected, isManual),
                   noneManual = std::ranges::none_of(selected, isManual), isAny = !selected.empty();
        CheckDlgButton(window_, control::automatic, isAny && noneManual);
        CheckDlgButton(window_, control::manual, isAny && allManual);
        for (const int id : {control::automatic, control::manual, control::update, control::separate})
            EnableWindow(GetDlgItem(window_, id), isAny);
        EnableWindow(GetDlgItem(window_, control::change), selected.size() == 1);
        // Separating leaves nothing selected, so OK must also be enabled by what has been done
        // already.
        const bool isTouched = std::ranges::any_of(links_, [](const OleLinkEntry &link) {
            return link.isChanged || link.isSeparated || link.wantsUpdate || link.hasNewMode;
        });
        EnableWindow(GetDlgItem(window_, platform::IDOK), isAny || isTouched);
        SendMessage(window_, platform::DM_SETDEFID, isAny ? platform::IDOK : platform::IDCANCEL);
    }

    // Whether what is done with one link is wanted for the others to the same document, too.
    bool asksForOthers(const std::string &document, uint16_t title, uint16_t question) const {
        std::string text = textOrNumber(question); // it names the document twice
        // The search goes on behind the inserted name, so a %s within the name itself is not
        // replaced.
        for (size_t at = 0; (at = text.find("%s", at)) != text.npos; at += document.size())
            text.replace(at, 2, document);
        return MessageBox(window_, text, textOrNumber(title),
                          platform::MB_YESNO | platform::MB_ICONEXCLAMATION) == platform::IDYES;
    }

    void update(const std::vector<size_t> &selected) {
        constexpr uint16_t title = 5610, question = 5611;
        // Each update starts afresh, so only the links chosen now, and those added by the
        // questions, keep the wish.
        for (OleLinkEntry &link : links_) link.wantsUpdate = false;
        // All chosen links are marked before the first question, because alsoForOthers passes over
        // marked ones and so doesn't ask about them.
        for (const size_t each : selected) links_[each].wantsUpdate = true;
        for (const size_t each : selected)
            alsoForOthers(links_[each], title, question, &OleLinkEntry::wantsUpdate);
    }

    void changeDocument(size_t index) {
        constexpr uint16_t title = 5608, question = 5609, anyFile = 5617;
        // A copy, because the loop at the end overwrites the document of this very entry while it
        // still compares the others with the old one.
        const OleLinkEntry before = links_[index];
        const std::string document = chooseDocument(before.reference.document, title, anyFile);
        // Nothing was chosen, so no flag is touched.
        if (document.empty()) return;
        // Marked before the question, so that the link doesn't count as one of the others to its
        // own document.
        links_[index].isChanged = true;
        alsoForOthers(before, title, question, &OleLinkEntry::isChanged);
        for (OleLinkEntry &link : links_)
            if (link.isChanged && isSameDocument(link, before)) link.reference.document = document;
    }

    // One question for all other links to the same document for which this is not wanted yet.
    void alsoForOthers(const OleLinkEntry &link, uint16_t title, uint16_t question,
                       bool OleLinkEntry::*wanted) {
        // The member pointer lets updating and changing share this. Callers set the flag of the
        // link itself beforehand, which keeps it out of the list. The pointers hold because links_
        // doesn't grow or shrink meanwhile.
        std::vector<OleLinkEntry *> others;
        for (OleLinkEntry &other : links_)
            if (!other.isSeparated && !(other.*wanted) && isSameDocument(other, link))
                others.push_back(&other);
        if (others.empty() || !asksForOthers(link.reference.document, title, question)) return;
        for (OleLinkEntry *const other : others) other->*wanted = true;
    }

    std::string chooseDocument(const std::string &document, uint16_t title, uint16_t anyFile) const {
        using namespace platform;
        const std::string_view name = utilities::fileNameOf(document);
        std::string folder = document.substr(0, document.size() - name.size());
        // The backslash at the end is dropped, so C:\TEXTS\A.DOC starts in C:\TEXTS; a lone
        // backslash stays, as it is the whole folder.
        if (folder.size() > 1 && folder.back() == '\\') folder.pop_back();
        // The filter is a row of pairs, a title and a pattern, each ended by a null character.
        OPENFILENAME dialog{.owner = window_,
                            .filter = textOrNumber(anyFile) + '\0' + "*.*" + '\0',
                            .initialDirectory = folder,
                            .title = textOrNumber(title),
                            .flags =
                                OFN_HIDEREADONLY | OFN_NOCHANGEDIR | OFN_PATHMUSTEXIST | OFN_FILEMUSTEXIST};
        // Filters count from 1, and the first is the one for any file, so the first type in the
        // loop gets 2. The type with the extension of the present document is chosen beforehand.
        int index = 1;
        for (const OleFileType &type : oleFileTypes()) {
            ++index;
            dialog.filter += type.title + '\0' + '*' + type.extension + '\0';
            if (lstrcmpi(type.extension, utilities::extensionOf(document)) == 0) dialog.filterIndex = index;
        }
        return GetOpenFileName(dialog) ? dialog.file : std::string();
    }

    std::vector<OleLinkEntry> &links_;
    Window window_;
    int width_ = 0;
    // Rebuilt by fill together with the list; separated links are missing here.
    std::vector<size_t> lines_; // the link in each line of the list
};

LResult OLEMLINKSDLGPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    if (message == platform::WM_INITDIALOG) {
        // Later messages find the LinksDialog through this address, so it must live until the
        // dialog has ended.
        SetWindowLong(window, platform::DWL_USER, lParam);
        lParam.to<LinksDialog>()->begin(window);
        return 1;
    }
    if (message != platform::WM_COMMAND) return 0;
    platform::dialogRecord<LinksDialog>(window)->command(wParam.lo(), lParam.hi());
    return 1;
}

} // namespace

bool editOleLinks(Program &program, std::vector<OleLinkEntry> &links) {
    // The dialog works on a copy, so Cancel or a dialog that fails to run leaves the caller's
    // links as they were. The copy is declared before the dialog, which keeps a reference to it.
    std::vector<OleLinkEntry> edited = links;
    LinksDialog dialog(edited);
    if (runOleDialog(program, linksDialog, linksHelp, OLEMLINKSDLGPROC, &dialog) != 1) return false;
    links = std::move(edited);
    return true;
}

} // namespace app
