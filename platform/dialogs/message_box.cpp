/*
 * Shows a message box as a dialog built from the style bits, or answers it without a user.
 * MessageBox chooses between the two; showMessageBox fills a dialog template, disables other
 * windows if the style asks for it, and runs the dialog with boxProcedure. A Box on its stack
 * carries text, style and the disabled windows to that procedure, which arranges the controls at
 * the start and later turns commands into answers. In the unseen case the answer comes from the
 * shared PreparedAnswers or from the default button, and the box is recorded there.
 */
#include "platform/dialogs/message_box.h"

#include "platform/controls.h"
#include "platform/dialogs/answers.h"
#include "platform/dialogs/dialog_items.h"
#include "platform/frames/look.h"
#include "platform/host.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/monitors.h"
#include "platform/system.h"
#include "platform/text.h"
#include "platform/window_record.h"
#include "platform/windows.h"
#include "platform/windows/activation.h"

#include <algorithm>
#include <array>
#include <span>

namespace platform {

namespace {

constexpr int textId = -1, iconId = 20;
constexpr int margin = 12, buttonWidth = 72, buttonPadding = 10, buttonGap = 10;

struct Button {
    int id;
    const char *text;
};
constexpr Button ok{IDOK, "OK"}, cancel{IDCANCEL, "Cancel"}, abortButton{IDABORT, "&Abort"},
    retry{IDRETRY, "&Retry"}, ignore{IDIGNORE, "&Ignore"}, yes{IDYES, "&Yes"}, no{IDNO, "&No"};
// The low four bits of the style are the index: 4 gives Yes and No. Shorter sets are filled up
// with buttons of id 0 and no text, so real buttons must come first in each set.
constexpr std::array<std::array<Button, 3>, 6> sets = {
    {{ok}, {ok, cancel}, {abortButton, retry, ignore}, {yes, no, cancel}, {yes, no}, {retry, cancel}}};

std::span<const Button> buttonsOf(unsigned style) {
    // A number beyond the table gets the last set, Retry and Cancel. The span points into the
    // constant table and so stays valid after the call.
    const auto &set = sets[std::min<size_t>(style & 0xF, sets.size() - 1)];
    return {set.data(),
            static_cast<size_t>(std::ranges::count_if(set, [](const Button &b) { return b.id != 0; }))};
}

int defaultOf(unsigned style) {
    const auto buttons = buttonsOf(style);
    // Bits 8 and 9 count from the first button and stop at the last: style 0x204 asks for the
    // third of Yes and No, and gets No.
    return buttons[std::min<size_t>(style >> 8 & 3, buttons.size() - 1)].id;
}

// What Esc answers; 0: the user must choose.
int escapeOf(unsigned style) {
    const auto buttons = buttonsOf(style);
    // A lone OK is also what Esc answers. Yes/No and Abort/Retry/Ignore have no Cancel and give 0.
    if (buttons.size() == 1) return buttons[0].id;
    return std::ranges::find(buttons, IDCANCEL, &Button::id) == buttons.end() ? 0 : IDCANCEL;
}

std::string nameOf(const Button &button) {
    // The comparison is 1 for a label that begins with an ampersand, so just that character is
    // dropped.
    return std::string(button.text).substr(*button.text == '&');
}

std::string nameOf(int id) {
    for (const auto &set : sets)
        for (const Button &button : set)
            if (button.id == id) return nameOf(button);
    return "button " + std::to_string(id);
}

// The default button answers unless a prepared answer fits, which takes both a button that this
// box has and a text found in its message. If either is wrong, the fault is recorded and the
// default stands. A default of Retry becomes Cancel in Retry/Cancel and Abort in
// Abort/Retry/Ignore.
int answerUnseen(std::string_view text, std::string_view title, unsigned style) {
    PreparedAnswers &prepared = shared<PreparedAnswers>();
    BoxShown box{std::string(title), std::string(text), {}, {}};
    int button = defaultOf(style);
    // Nobody is there who could mend what has failed.
    if (button == IDRETRY) button = escapeOf(style) ? escapeOf(style) : IDABORT;
    if (const auto answer = prepared.take(false)) {
        const auto buttons = buttonsOf(style);
        if (std::ranges::find(buttons, answer->button, &Button::id) == buttons.end())
            box.fault = "the box has no button " + nameOf(answer->button);
        else if (text.find(answer->text) == text.npos)
            box.fault = "the box does not say \"" + answer->text + "\"";
        else
            button = answer->button;
    }
    box.answer = nameOf(button);
    prepared.shown.push_back(std::move(box));
    return button;
}

// Top-level windows that cannot be used while the box is open.
class Disabled {
public:
    explicit Disabled(unsigned style) {
        if (!(style & (MB_SYSTEMMODAL | MB_TASKMODAL))) return;
        const Task task = GetCurrentTask();
        // Only windows that are enabled now are remembered, so those disabled before stay disabled
        // after release(). They are collected first and disabled afterwards, because EnableWindow
        // sends messages whose handlers could change the list of siblings during the walk.
        for (Window window = GetWindow({}, GW_CHILD); window; window = GetWindow(window, GW_HWNDNEXT))
            if (IsWindowEnabled(window) && (style & MB_SYSTEMMODAL || GetWindowTask(window) == task))
                windows_.push_back(window);
        for (const Window window : windows_) EnableWindow(window, false);
    }
    ~Disabled() {
        untilTaskEnds([this] { release(); });
    }
    Disabled(const Disabled &) = delete;
    Disabled &operator=(const Disabled &) = delete;

    void release() {
        // The exchange empties the list before the first window is enabled. A second call, as from
        // the destructor after boxProcedure has released them, therefore finds nothing to do.
        for (const Window window : std::exchange(windows_, {})) EnableWindow(window, true);
    }

private:
    std::vector<Window> windows_;
};

// Lives in showMessageBox while the dialog runs. The text is a view of the caller's string, and
// isRead matters only for system-modal boxes.
struct Box {
    std::string_view text;
    unsigned style;
    Disabled *disabled;
    bool isRead = false;
};

void focusDefault(Window dialog, const Box &box) {
    // The 1 says that the other parameter is a window and not a direction. This message also moves
    // the default button's mark, which SetFocus alone would not do.
    SendMessage(dialog, WM_NEXTDLGCTL, GetDlgItem(dialog, defaultOf(box.style)), 1);
}

// Keys and clicks that were meant for something else give no answer for which all programs wait, but the
// usual one. Timers come when nothing else waits: with the first one the box has been painted, and nobody who
// has answered before can have read it.
constexpr unsigned painted = 1, read = 2;

// Starts the wait from the beginning, on each WM_ACTIVATE and after an answer that came too early.
// The old read timer must go, or it would mark the box as read before the new wait is over.
void beginToRead(Window dialog, Box &box) {
    if (!(box.style & MB_SYSTEMMODAL)) return;
    box.isRead = false;
    KillTimer(dialog, read);
    SetTimer(dialog, painted, 1);
}

// Two timers follow each other: the first starts the 1000 ms for reading, and the second sets
// isRead. Each is killed when it fires, since timers repeat otherwise.
void readOn(Window dialog, Box &box, unsigned timer) {
    constexpr unsigned timeToRead = 1000;
    KillTimer(dialog, timer);
    if (timer == painted) SetTimer(dialog, read, timeToRead);
    box.isRead = timer == read;
}

// Everything gets its place by the text: it wraps at 5/8 of the screen. What is too high for the screen loses
// its last lines, never the buttons.
void arrange(Window dialog, const Box &box) {
    const Measuring context;
    const Rect screen = roomAround(GetWindow(dialog, GW_OWNER));
    Rect text{0, 0, screen.width() * 5 / 8, 0};
    // The control gets the same cut text that is measured below; otherwise its lines could break
    // elsewhere than the rectangle allows for.
    const std::string lines = withLongWordsCut(context, box.text, text.width());
    SetDlgItemText(dialog, textId, lines);
    // DT_CALCRECT draws nothing but changes the rectangle to what the text needs.
    DrawText(context, lines, text, DT_CALCRECT | DT_WORDBREAK | DT_EXPANDTABS | DT_NOPREFIX);

    const auto buttons = buttonsOf(box.style);
    const int count = static_cast<int>(buttons.size());
    int width = buttonWidth;
    for (const Button &button : buttons)
        width = std::max(width, labelSize(context, button.text).width + 2 * buttonPadding);
    const int line = context.metrics().tmHeight, height = line + buttonPadding,
              row = count * width + (count - 1) * buttonGap;
    // What the screen leaves for text after the buttons, three margins and two caption heights. It
    // is rounded down to whole lines, so that none is cut through: with lines of 16, a room of 250
    // gives 240.
    const int room = screen.height() - 2 * GetSystemMetrics(SM_CYCAPTION) - height - 3 * margin;
    text.bottom = std::min(text.bottom, room / line * line);

    const Window icon = GetDlgItem(dialog, iconId);
    const Size iconSize = icon ? Size{GetSystemMetrics(SM_CXICON), GetSystemMetrics(SM_CYICON)} : Size{};
    const int textLeft = margin + iconSize.width + (icon ? margin : 0);
    const int body = std::max(text.height(), iconSize.height);
    const int caption = std::min(captionWidth(GetWindowText(dialog)), screen.width() * 3 / 4);
    Rect client{0, 0, std::max({textLeft + text.width() + margin, row + 2 * margin, caption}),
                body + height + 3 * margin};
    // Kept because AdjustWindowRectEx below turns client into the outer rectangle. Controls are
    // placed by the inner size, the window by the outer one.
    const Size size = client.size();
    if (icon)
        MoveWindow(icon, margin, margin + (body - iconSize.height) / 2, iconSize.width, iconSize.height,
                   false);
    MoveWindow(GetDlgItem(dialog, textId), textLeft, margin + (body - text.height()) / 2, text.width(),
               text.height(), false);
    // Centres the row of buttons: three of width 72 make 236, so an inner width of 300 starts them
    // at 32.
    int left = (size.width - row) / 2;
    for (const Button &button : buttons) {
        MoveWindow(GetDlgItem(dialog, button.id), left, body + 2 * margin, width, height, false);
        left += width + buttonGap;
    }
    AdjustWindowRectEx(client, static_cast<uint32_t>(GetWindowLong(dialog, GWL_STYLE)), false,
                       static_cast<uint32_t>(GetWindowLong(dialog, GWL_EXSTYLE)));
    findWindow(dialog)->staysInFront = box.style & MB_SYSTEMMODAL;
    // The max keeps the top edge, and with it the caption, on the screen when the box is higher
    // than the screen.
    SetWindowPos(dialog, box.style & MB_SYSTEMMODAL ? HWND_TOPMOST : HWND_TOP,
                 screen.left + (screen.width() - client.width()) / 2,
                 screen.top + std::max((screen.height() - client.height()) / 2, 0), client.width(),
                 client.height(), SWP_NOACTIVATE);
}

LResult boxProcedure(Window dialog, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG) {
        const Box &box = *lParam.to<Box>();
        SetWindowLong(dialog, DWL_USER, lParam);
        arrange(dialog, box);
        focusDefault(dialog, box);
        MessageBeep(box.style & 0xF0);
        return 0;
    }
    // Only these three messages need the Box; for the others, 0 leaves the work to the dialog's
    // usual handling.
    if (message != WM_COMMAND && message != WM_ACTIVATE && message != WM_TIMER) return 0;
    Box &box = *dialogRecord<Box>(dialog);
    if (message == WM_ACTIVATE) return beginToRead(dialog, box), 0;
    if (message == WM_TIMER) return readOn(dialog, box, static_cast<unsigned>(wParam)), 1;
    int answer = static_cast<int>(wParam);
    // Esc arrives as IDCANCEL even if there is no such button. It becomes OK in a box with only
    // OK, and 0 with Yes/No, which only beeps below.
    if (answer == IDCANCEL) answer = escapeOf(box.style);
    // In a system-modal box the default button answers at once, the others only after the time to
    // read.
    const bool isTooEarly = box.style & MB_SYSTEMMODAL && answer != defaultOf(box.style) && !box.isRead;
    if (isTooEarly) {
        beginToRead(dialog, box);
        focusDefault(dialog, box); // the next Enter may not be meant for it, either
    }
    if (!answer || isTooEarly) {
        MessageBeep();
        return 1;
    }
    box.disabled->release(); // first, so that one of them becomes active again
    EndDialog(dialog, answer);
    return 1;
}

} // namespace

int buttonNamed(std::string_view name) {
    // The name is compared without ampersand and case. Fillers are skipped by their id, as they
    // have no text; Retry and Cancel stand in several sets with the same id, so the first match
    // will do.
    for (const auto &set : sets)
        for (const Button &button : set)
            if (button.id && lstrcmpi(nameOf(button), name) == 0) return button.id;
    return 0;
}

DialogEnd showMessageBox(Window owner, std::string_view text, std::string_view title, unsigned style) {
    DialogTemplate dialog{.text = std::string(title), .points = 0};
    // Bits 4 to 7 choose the icon: 0x30 gives 3 and so IDI_EXCLAMATION. Other numbers than 1 to 4
    // show none. The "#" makes the control read its text as a resource number.
    if (const unsigned icon = style >> 4 & 0xF; icon >= 1 && icon <= 4) {
        constexpr int icons[] = {IDI_HAND, IDI_QUESTION, IDI_EXCLAMATION, IDI_ASTERISK};
        dialog.controls.push_back({.windowClass = "STATIC",
                                   .text = "#" + std::to_string(icons[icon - 1]),
                                   .id = iconId,
                                   .style = WS_VISIBLE | SS_ICON});
    }
    dialog.controls.push_back({.windowClass = "STATIC",
                               .text = std::string(text),
                               .id = textId,
                               .style = WS_VISIBLE | SS_LEFT | SS_NOPREFIX});
    for (const Button &button : buttonsOf(style))
        dialog.controls.push_back(
            {.windowClass = "BUTTON",
             .text = button.text,
             .id = button.id,
             .style = WS_VISIBLE | WS_TABSTOP |
                      (button.id == defaultOf(style) ? BS_DEFPUSHBUTTON : BS_PUSHBUTTON)});
    // Made before the dialog exists, so that the dialog itself is not among the windows it
    // disables.
    Disabled disabled(style);
    Box box{text, style, &disabled};
    const DialogEnd end = showDialog({}, dialog, owner, boxProcedure, &box);
    return end.value < 0 ? DialogEnd() : end;
}

int MessageBox(Window owner, std::string_view text, std::string_view title, unsigned style) {
    const auto show = [&] {
        auto &answers = shared<PreparedAnswers>().answers;
        // An answeredLater entry at the front is used up here and shows the box even where boxes
        // are otherwise unseen.
        const bool isLeftToUser = !answers.empty() && answers.front().button == answeredLater;
        if (isLeftToUser) answers.pop_front();
        if (isLeftToUser || !isUnseen()) return showMessageBox(owner, text, title, style);
        if (!machine().options().headless) OutputDebugString(text); // else takeBoxesShown tells
        return DialogEnd{answerUnseen(text, title, style)};
    };
    return static_cast<int>(showInFrame(owner, show).value);
}

} // namespace platform
