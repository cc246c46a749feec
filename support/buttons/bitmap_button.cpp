/*
 * Implements a window class for picture buttons: one window procedure finds the button object of a
 * window and passes the message on to it. Mouse, key and timer messages change flags for held,
 * pressed, checked and focused, and painting picks the picture and the face from those flags. News
 * goes to the parent as posted WM_COMMAND messages. Mouse and keys finish a click in the same
 * order: endPress clears the press silently, then click settles the check and tells the parent.
 * Radio buttons share no state and uncheck one another by messages.
 */
#include "support/buttons/bitmap_button.h"

#include "platform/bitmaps.h"
#include "platform/dialogs.h"
#include "platform/drawing.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/messages.h"
#include "platform/metrics.h"
#include "platform/painting.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "support/mouse_tracking.h"

#include <memory>
#include <unordered_map>
#include <utility>

namespace support {
namespace {

using namespace platform;

// Ids that come back in wParam of WM_TIMER, not times; those are in delay_ and interval_.
constexpr unsigned delayTimer = 100, repeatTimer = 200;

class BitmapButton {
public:
    explicit BitmapButton(Window window)
        : window_(window), style_(static_cast<uint32_t>(GetWindowLong(window, GWL_STYLE))) {}
    // Deletes only a bitmap loaded by name; one handed in stays the program's.
    ~BitmapButton() {
        if (ownsBitmap_) DeleteObject(source_.bitmap);
    }
    BitmapButton(const BitmapButton &) = delete;
    BitmapButton &operator=(const BitmapButton &) = delete;

    LResult handle(unsigned message, WParam wParam, LParam lParam);

private:
    bool is(uint32_t style) const { return style_ & style; }
    bool isLatched() const { return is(buttonStyle::latched); }
    bool hasCheck() const { return is(buttonStyle::toggle | buttonStyle::radio); }

    void create(const CreateData &data);
    void paint();
    void notify(int news) const;
    void redraw() const { InvalidateRect(window_, std::nullopt, false); }
    void showPressed(bool isPressed);
    void startRepeating();
    void stopRepeating();
    void endPress(); // whatever held it
    void setCheck(bool isChecked);
    void click();
    bool isPressKey(WParam key) const;
    bool isMnemonic(WParam key) const;

    const Window window_;
    // Read once, so a style changed later has no effect on the button.
    const uint32_t style_;
    std::string mnemonic_; // of its own; else that of the text before it
    ButtonBitmap source_;
    bool ownsBitmap_ = false;
    TransformInfo colours_;
    // isHeld_ lasts from a mouse press until endPress, wherever the cursor goes, while isPressed_
    // says whether the button is pushed in: dragging off clears only isPressed_. A press by key
    // sets isPressed_ alone.
    bool isPressed_ = false, isHeld_ = false, isChecked_ = false, hasFocus_ = false;
    unsigned delay_ = 0, interval_ = 0; // of repeats; 0: none
};

// "&Sound" gives "S"; no sign, or nothing behind it, gives an empty string. Upper case is needed
// because the key codes of letters are those of capitals.
std::string mnemonicOf(const std::string &text) {
    const size_t sign = text.find('&');
    return sign == std::string::npos || sign + 1 >= text.size() ? "" : AnsiUpper(text.substr(sign + 1, 1));
}

void BitmapButton::create(const CreateData &data) {
    const std::string text = data.text ? data.text : "";
    mnemonic_ = mnemonicOf(text);
    // The text does double duty here: "DISC&Play" loads the bitmap DISC and answers to the key P.
    if (is(buttonStyle::namesBitmap)) {
        source_.bitmap = LoadBitmap(data.module, std::string_view(text).substr(0, text.find('&')));
        ownsBitmap_ = bool(source_.bitmap);
        constexpr ColorRef grounds[] = {0, RGB(128, 128, 128), RGB(192, 192, 192), RGB(255, 255, 255), 0};
        // Values 1 to 4 pick a fixed colour, for example 3 white; grounds[0] only keeps the index
        // straight. With 0 or 5 to 7 the top left pixel of the bitmap tells its ground.
        if (const uint32_t ground = style_ & buttonStyle::transparentColour; ground >= 1 && ground <= 4) {
            source_.transparent = grounds[ground];
        } else if (ownsBitmap_) {
            const DeviceContext context = CreateCompatibleDC();
            const Bitmap before = SelectObject(context, source_.bitmap);
            source_.transparent = GetPixel(context, 0, 0);
            SelectObject(context, before);
            DeleteDC(context);
        }
    } else if (data.parameter) {
        // ownsBitmap_ stays false, so the program has to keep the bitmap alive while the button
        // may paint.
        source_ = *data.parameter.to<const ButtonBitmap>();
    }
}

void BitmapButton::paint() {
    using namespace buttonFace;
    PaintData damage;
    const DeviceContext context = BeginPaint(window_, damage);
    const Rect box = GetClientRect(window_);
    const bool isEnabled = IsWindowEnabled(window_),
               isDown = isEnabled && (isPressed_ || isChecked_ || isLatched());

    // The pictures for the states stand side by side, as many as there are.
    const int pictures = std::max(source_.hasUp + source_.hasDown + source_.hasDisabled, 1);
    // With all three pictures in a bitmap 72 wide, each takes 24: up is 0 to 24, down 24 to 48,
    // and disabled, being last, 48 to 72. A state without its own picture uses the first.
    const int wanted = !isEnabled && source_.hasDisabled ? pictures - 1 : isDown && source_.hasDown ? 1 : 0;
    Picture picture{source_.bitmap, {}};
    if (BITMAP facts; GetObject(source_.bitmap, sizeof facts, &facts)) {
        const int wide = facts.bmWidth / pictures;
        picture.part = {wide * wanted, 0, wide * (wanted + 1), facts.bmHeight};
    }
    TransformInfo colours = colours_;
    colours.transparent = source_.transparent;
    // With isCentered a button that is down keeps the black of its picture; the flag image would
    // turn it dark red.
    const uint32_t face = !isEnabled ? background | raised | (source_.hasDisabled ? plainImage : shadowImage)
                          : isDown   ? pressed | sunken | (source_.isCentered ? plainImage : image)
                                     : background | image | raised;
    BMRDRAWBUTTON(context, box, picture, colours, face);
    if (hasFocus_ && !is(buttonStyle::noFocus)) {
        // In a box 40 wide the right edge lies at 39 when down and at 37 when up.
        const int shift = isDown ? 1 : -1;
        DrawFocusRect(context, {box.left + 2, box.top + 2, box.right - 2 + shift, box.bottom - 2 + shift});
    }
    EndPaint(window_, damage);
}

// Posted, not sent, so the parent hears of it only when messages are next fetched. Quiet buttons
// report clicks alone.
void BitmapButton::notify(int news) const {
    if (is(buttonStyle::quiet) && news != buttonNews::clicked) return;
    const auto id = static_cast<uint16_t>(GetWindowLong(window_, GWW_ID));
    PostMessage(GetParent(window_), WM_COMMAND, id, pack(window_.number(), news));
}

// Tells the parent only of a change, so further moves inside bring no more news. A checked toggle
// stays silent, as it is down already.
void BitmapButton::showPressed(bool isPressed) {
    if (std::exchange(isPressed_, isPressed) == isPressed) return;
    redraw();
    if (!is(buttonStyle::toggle) || !isChecked_)
        notify(isPressed ? buttonNews::pressed : buttonNews::released);
}

// With a delay the first repeat comes from WM_TIMER, which then starts the interval; without one
// it is told at once. Both zero means no repeats.
void BitmapButton::startRepeating() {
    if (delay_) {
        SetTimer(window_, delayTimer, delay_);
    } else if (interval_) {
        notify(buttonNews::repeated);
        SetTimer(window_, repeatTimer, interval_);
    }
}
void BitmapButton::stopRepeating() {
    KillTimer(window_, delayTimer);
    KillTimer(window_, repeatTimer);
}

// Posts no news; where the press was a click, click tells of the release.
void BitmapButton::endPress() {
    stopRepeating();
    isHeld_ = false;
    if (std::exchange(isPressed_, false)) redraw();
}

void BitmapButton::setCheck(bool isChecked) {
    if (!hasCheck()) return;
    // Unchecking the others sends them setCheck with false, which skips this branch, so the
    // messages do not go round in circles.
    if (isChecked && is(buttonStyle::radio)) {
        const Window dialog = GetParent(window_), first = GetNextDlgGroupItem(dialog, window_, false);
        Window other = first; // disabled ones are left out, and this may be one
        do {
            // Class and style are tested before asking, since other controls may take the same
            // message numbers for something else, and a toggle in the group must keep its check.
            if (other != window_ && GetClassName(other) == GetClassName(window_) &&
                GetWindowLong(other, GWL_STYLE) & buttonStyle::radio &&
                SendMessage(other, buttonMessage::getCheck, 0, 0))
                SendMessage(other, buttonMessage::setCheck, false, 0);
            other = GetNextDlgGroupItem(dialog, other, false);
        } while (other != first);
    }
    isChecked_ = isChecked;
    redraw();
}

// A toggle going on, or a radio button, stays down and tells only clicked; a plain button or a
// toggle going off tells released, then clicked.
void BitmapButton::click() {
    if (is(buttonStyle::toggle)) setCheck(!isChecked_);
    if (is(buttonStyle::radio)) setCheck(true);
    if (!isChecked_) notify(buttonNews::released);
    notify(buttonNews::clicked);
}

bool BitmapButton::isPressKey(WParam key) const {
    const bool isArrow = key.lo() >= VK_LEFT && key.lo() <= VK_DOWN;
    return key.lo() == VK_SPACE || (is(buttonStyle::radio) && isArrow);
}
// Without a mnemonic of its own the button uses that of the item before it in the group, read
// afresh at each key, so a changed text counts.
bool BitmapButton::isMnemonic(WParam key) const {
    const std::string known =
        !mnemonic_.empty()
            ? mnemonic_
            : mnemonicOf(GetWindowText(GetNextDlgGroupItem(GetParent(window_), window_, true)));
    return !known.empty() && key.lo() == static_cast<unsigned char>(known[0]);
}

LResult BitmapButton::handle(unsigned message, WParam wParam, LParam lParam) {
    const bool isEnabled = IsWindowEnabled(window_);
    const auto isInside = [&] {
        const Rect box = GetClientRect(window_);
        // The halves are signed: with the mouse captured, a point 10 to the left arrives as 65526
        // and must read as -10.
        return PtInRect(box, {static_cast<int16_t>(lParam.lo()), static_cast<int16_t>(lParam.hi())});
    };
    if (!is(buttonStyle::quiet)) {
        if (message == trackingMessages().enter) return notify(buttonNews::entered), 0;
        // Leaving while held is not told, but tracking ends either way; a later hit test starts it
        // again.
        if (message == trackingMessages().leave) {
            if (!isHeld_) notify(buttonNews::left);
            ZORVMTRKUNHOOK(window_);
            return 0;
        }
    }
    switch (message) {
    case WM_CREATE: create(*lParam.to<const CreateData>()); return 0;
    case WM_ERASEBKGND: return 1; // the picture covers all
    case WM_PAINT: paint(); return 0;
    case WM_SIZE:
    case WM_ENABLE: redraw(); return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        hasFocus_ = message == WM_SETFOCUS;
        // The release of a key would now go to another window, so the press has to end here.
        if (!hasFocus_) endPress();
        redraw();
        return 0;

    case WM_LBUTTONDOWN:
        if (!isEnabled || isLatched()) return 0;
        // Captured, so that moves and the release arrive from outside the window too.
        SetCapture(window_);
        isHeld_ = true;
        if (!is(buttonStyle::noFocus)) SetFocus(window_);
        showPressed(true);
        startRepeating();
        return 0;
    case WM_MOUSEMOVE:
        notify(buttonNews::moved);
        if (isHeld_) showPressed(isInside());
        return 0;
    case WM_LBUTTONUP: {
        if (!isEnabled) return 0;
        if (isLatched()) return notify(buttonNews::clicked), 0;
        // Asked before endPress, which clears isPressed_.
        const bool isClick = isPressed_ && isInside();
        endPress();
        if (GetCapture() == window_) ReleaseCapture();
        if (isClick) click();
        return 0;
    }
    case WM_LBUTTONDBLCLK:
        if (isEnabled) notify(buttonNews::doubleClicked);
        // The system sends this in place of the second press, so it has to act as one, or the
        // second of two fast clicks would be lost.
        return handle(WM_LBUTTONDOWN, wParam, lParam);
    // Goes on to DefWindowProc, which releases the capture.
    case WM_CANCELMODE: endPress(); break;

    case WM_KEYDOWN:
        // A key held down repeats this message; isPressed_ lets only the first through.
        if (!isPressKey(wParam) || isLatched() || isHeld_ || isPressed_) break;
        isPressed_ = true;
        redraw();
        if (is(buttonStyle::pressedByKey) || (hasCheck() && !isChecked_)) notify(buttonNews::pressed);
        startRepeating();
        return 0;
    case WM_KEYUP:
    case WM_SYSKEYUP: {
        stopRepeating();
        if (isHeld_) break;
        // A release counts only if its press was seen here, except for a mnemonic, which needs
        // none.
        const bool isKey = isPressKey(wParam) && isPressed_;
        if (!isKey && !isMnemonic(wParam)) break;
        if (isLatched()) return notify(buttonNews::clicked), 0;
        if (!isKey && is(buttonStyle::pressedByKey)) notify(buttonNews::pressed);
        endPress();
        click();
        return 0;
    }
    case WM_TIMER:
        if (wParam == delayTimer) {
            KillTimer(window_, delayTimer);
            if (interval_) SetTimer(window_, repeatTimer, interval_);
        }
        // Both timers end here: with a delay of 500 and an interval of 100, repeats come at 500,
        // 600, 700. A toggle is silent while the mouse has slid off it; others go on.
        if (isPressed_ || !is(buttonStyle::toggle)) notify(buttonNews::repeated);
        return 0;

    case WM_NCHITTEST:
        // A mouse move asks for a hit test first, so tracking is set up before the move itself is
        // handled.
        if (!is(buttonStyle::quiet)) ZORVMTRKHOOK(window_);
        break;
    case WM_DESTROY: ZORVMTRKUNHOOK(window_); return 0;

    case buttonMessage::getCheck: return hasCheck() && isChecked_;
    case buttonMessage::setCheck: setCheck(bool(wParam)); return 0;
    case buttonMessage::setBitmap:
        if (std::exchange(ownsBitmap_, false)) DeleteObject(source_.bitmap);
        source_ = *lParam.to<const ButtonBitmap>();
        if (wParam) redraw();
        return 0;
    case buttonMessage::setColour: {
        // Asked before the change, as the answer is the colour in force until now; for 4, which
        // resets them, that is -1.
        const LResult before = handle(buttonMessage::getColour, wParam, 0);
        const auto colour = static_cast<ColorRef>(static_cast<uint64_t>(lParam));
        if (wParam == 1) colours_.face = colour;
        if (wParam == 2) colours_.shadow = colour;
        if (wParam == 3) colours_.highlight = colour;
        if (wParam == 4) colours_ = {};
        redraw();
        return before;
    }
    case buttonMessage::getColour:
        if (wParam == 1) return colours_.face.value_or(GetSysColor(COLOR_BTNFACE));
        if (wParam == 2) return colours_.shadow.value_or(GetSysColor(COLOR_BTNSHADOW));
        if (wParam == 3) return colours_.highlight.value_or(GetSysColor(COLOR_BTNHIGHLIGHT));
        return -1;
    case buttonMessage::setRepeat:
        delay_ = lParam.lo();
        interval_ = lParam.hi();
        return 0;
    case buttonMessage::isEnabled: return isEnabled;
    default: break;
    }
    return DefWindowProc(window_, message, wParam, lParam);
}

// A button lives a little longer than its window while one of its messages is still at work.
LResult BTNPROCBITMAPBUTTONPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    struct All {
        std::unordered_map<Window, std::shared_ptr<BitmapButton>> buttons;
    };
    auto &buttons = shared<All>().buttons;
    if (message == WM_NCCREATE) buttons[window] = std::make_shared<BitmapButton>(window);
    const auto found = buttons.find(window);
    if (found == buttons.end()) return DefWindowProc(window, message, wParam, lParam);
    const std::shared_ptr<BitmapButton> button = found->second;
    // The iterator is used up before handle runs, since buttons made meanwhile could invalidate
    // it; the pointer above keeps this button alive.
    if (message == WM_NCDESTROY) buttons.erase(found);
    return button->handle(message, wParam, lParam);
}

} // namespace

// The class style is passed on as it is, so double clicks are told only if it holds CS_DBLCLKS.
uint16_t BTNREGREGBMPBUTTONCLASS(Module module, const std::string &name, unsigned classStyle) {
    return RegisterClass({.name = name,
                          .procedure = BTNPROCBITMAPBUTTONPROC,
                          .style = classStyle,
                          .module = module,
                          .cursor = LoadCursor({}, IDC_ARROW)});
}

std::vector<Entry> buttonEntries() {
    return {{"BTNREGREGBMPBUTTONCLASS", BTNREGREGBMPBUTTONCLASS},
            {"BTNPROCBITMAPBUTTONPROC", BTNPROCBITMAPBUTTONPROC}};
}

} // namespace support
