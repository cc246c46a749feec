// The dialog in which users write the header or the footer: as on a page, with codes for the date, the time
// and the number of the sheet.
#include "app/print/dialogs.h"

#include "app/print/sheet_texts.h"
#include "app/runtime/engine_calls.h"
#include "app/shell/books/hidden_view.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/dialogs/dialogs.h"
#include "app/shell/input/focus.h"
#include "app/shell/menus/menu_commands.h"
#include "app/shell/messages.h"
#include "data/commands.h"
#include "data/default-handlers.h"
#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/display/paint_pass.h"
#include "engine/editing/undo.h"
#include "engine/engine_start.h"
#include "engine/objects/sheet_texts.h"
#include "platform/bitmaps.h"
#include "platform/clipboard.h"
#include "platform/controls.h"
#include "platform/drawing.h"
#include "platform/images.h"
#include "platform/input.h"
#include "platform/painting.h"
#include "platform/windows.h"
#include "support/buttons/bitmap_button.h"
#include "utilities/units.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace app {
namespace {

using engine::Reference;
using platform::MessageValue, platform::Rect, platform::Window;
namespace focusCommand = engine::focusCommand;
namespace objectMessage = engine::objectMessage;
namespace property = engine::property;

constexpr int editor = 2108, pageButton = 2104, timeButton = 2105, dateButton = 2106, clearButton = 2109,
              characterButton = 2102, paragraphButton = 2103;

// The text in its window: a view of the scratch page, which holds both texts. No script hears of what is done
// here.
class HeaderEditor {
public:
    // Does nothing with the engine yet. The window of the text exists only once the dialog does,
    // so open() does the rest.
    HeaderEditor(Program &program, uint32_t which) : program_(program), which_(which) {}
    ~HeaderEditor() {
        engine::CallRecord own;
        // The focus has to go while the instance still exists: hidden_ is destroyed only after
        // this body has run.
        if (view_.instance) CDBSETFOCUS(own, view_.instance, engine::focusKind::none);
    }
    HeaderEditor(const HeaderEditor &) = delete;
    HeaderEditor &operator=(const HeaderEditor &) = delete;

    // False: there is no memory, or the book can't have such texts.
    bool open(Window dialog) {
        view_.frame = dialog;
        view_.client = GetDlgItem(dialog, editor);
        // The first function gets the events of the engine. The second shows the text again, and
        // lets it be edited only if its window has the keyboard at that moment.
        hidden_.emplace(
            program_.viewers.main().instance, [this](const engine::Event &event) { return answer(event); },
            [this] {
                if (show()) takeFocus(platform::GetFocus() == view_.client);
            });
        view_.instance = hidden_->instance;
        if (!view_.instance) return false;
        engine::CallRecord own;
        // The instance must know its window before show() brings a page into it.
        CDBREGISTERINSTWINDOW(own, view_.instance, view_.client, 0);
        return show();
    }
    // The main window may have another book by now. What is written here would then be lost.
    bool isOver() const { return !program_.viewers.main().shows(view_.book); }

    void insertCode(int kind) {
        engine::CallRecord own;
        // The kinds are 1 for the date, 2 for the time and 3 for the number of the sheet, as
        // HEADERDIALOGPROC passes them. The click on a button has taken the keyboard away, so it
        // goes back to the text afterwards.
        CDBSENDVALUEEX(own, view_.instance, field_, objectMessage::insertPlaceholder, 0, kind);
        platform::SetFocus(view_.client);
    }
    void clear() {
        engine::CallRecord own;
        const std::string_view none;
        CDBSETVALUEEX(own, view_.instance, field_, property::text, &none);
        platform::SetFocus(view_.client);
    }
    // The program's own dialogs work on the text of the current viewer.
    void format(data::DefaultRoutine routine) {
        // Has to live until the command has run, which is why it is a named variable and not a
        // temporary.
        const CurrentViewer here(program_.viewers, view_);
        // Finds the command by its routine in the tables of all features, so the editor needs no
        // dialogs for formats of its own. If no feature has it, only the keyboard returns to the
        // text.
        const Command *const command = findInFeatures(
            programFeatures, &Feature::commands, [&](const Command &row) { return row.routine == routine; });
        if (command) command->run(program_.runtime, {data::defaultHandlers[0], Value(view_.page), {}, true});
        platform::SetFocus(view_.client);
    }

    // An empty answer means that the message is not for the editor; HEADFOOTWNDPROC then hands it
    // to DefWindowProc.
    std::optional<platform::LResult> handle(unsigned message, platform::WParam wParam,
                                            platform::LParam lParam) {
        using namespace platform;
        switch (message) {
        case WM_PAINT: paint(); return 0;
        // Says that the background is done, so that Windows doesn't clear the window just before
        // paint() draws the page over it.
        case WM_ERASEBKGND: return 1;
        case WM_GETDLGCODE: { // Enter closes the dialog, and begins a new line with Ctrl
            // Tab is not asked for, so it still moves on to the next control of the dialog.
            const bool beginsLine = wParam.lo() == VK_RETURN && GetKeyState(VK_CONTROL) < 0;
            return DLGC_WANTARROWS | DLGC_WANTCHARS | (beginsLine ? DLGC_WANTALLKEYS : 0);
        }
        case WM_SETFOCUS:
        case WM_KILLFOCUS:
            takeFocus(message == WM_SETFOCUS);
            // Windows has one caret for all windows of a thread, so the editor must give it up
            // when another window gets the keyboard.
            if (message == WM_KILLFOCUS) DestroyCaret();
            return 0;
        case WM_LBUTTONDOWN:
            platform::SetFocus(view_.client);
            // With the capture a selection can be dragged beyond the edge of the window. It also
            // marks that the button went down here, which the cases for moving and releasing ask
            // about.
            SetCapture(view_.client);
            useMouse(focusCommand::buttonDown, lParam.point());
            return 0;
        case WM_LBUTTONDBLCLK: useMouse(focusCommand::doubleClick, lParam.point()); return 0;
        case WM_MOUSEMOVE:
            if (GetCapture() == view_.client) useMouse(focusCommand::mouseMove, lParam.point());
            return 0;
        case WM_LBUTTONUP:
            // A release without a capture is ignored. This happens after a double click, which
            // takes none.
            if (GetCapture() != view_.client) return 0;
            ReleaseCapture();
            useMouse(focusCommand::buttonUp, lParam.point());
            return 0;
        case WM_SYSKEYDOWN:
        case WM_KEYDOWN: {
            const int key = wParam.lo();
            // Comes first, so that a key which stands for an editing command doesn't also reach
            // the field as a plain key further down.
            if (useCommand(editingCommand({view_.client, message, wParam, lParam}))) return 0;
            // Other keys with Alt go on to DefWindowProc, which makes the usual system commands of
            // them.
            if (message == WM_SYSKEYDOWN) return std::nullopt;
            if (key == VK_F6) format(data::DefaultRoutine::CharacterDialog);
            if (key == VK_F7) format(data::DefaultRoutine::ParagraphDialog);
            if (key == 'A' && GetKeyState(VK_CONTROL) < 0) selectAll();
            // The range from VK_PRIOR to VK_DOWN holds Page Up, Page Down, End, Home and the four
            // arrows. Keys that write something are left out, because they arrive once more as
            // WM_CHAR.
            const bool isEditing = key == VK_DELETE || key == VK_BACK || (key >= VK_PRIOR && key <= VK_DOWN);
            if (isEditing) use(focusCommand::keyDown, key);
            return 0;
        }
        case WM_CHAR:
            // Backspace has already been used as WM_KEYDOWN; taking it here too would delete
            // twice.
            if (wParam.lo() != '\b') use(focusCommand::character, wParam.lo());
            return 0;
        default: return std::nullopt;
        }
    }

private:
    using Value = engine::Value;

    // Can run more than once, as the hidden view calls it too. It therefore finds book, page and
    // field anew each time instead of relying on the references it kept.
    bool show() {
        engine::CallRecord own;
        view_.book = Reference(CDBCREATEBOOKREF(own, {}, view_.instance));
        // Making the fields, hiding one and setting bounds are changes to the book as well. The
        // state from before is kept, so that merely opening the dialog doesn't leave an unchanged
        // book marked as changed.
        const bool wasChanged = CDBGETVALUE(own, view_.book, property::isChanged);
        // A text that is there stays as it is; setting an empty one makes the fields.
        std::string text;
        const uint16_t ofBook = which_ == engine::sheetText::header ? property::header : property::footer;
        CDBGETVALUE(own, view_.book, ofBook, &text);
        if (text.empty()) {
            const std::string_view none;
            CDBSETVALUE(own, view_.book, ofBook, &none);
        }
        view_.page = Reference(CDBCREATEPAGEREF(own, view_.book, engine::pageKind::scratch));
        if (!view_.page || !CDBVIEWPAGEVALUE(own, view_.instance, view_.page, engine::ViewPageMode::repaint))
            return false;
        // Both texts lie on the same scratch page, so the other one is hidden while this one is
        // written. Either field may be missing, but without the wanted one show() fails.
        for (const uint32_t one : {engine::sheetText::header, engine::sheetText::footer}) {
            const Reference field(CDBCREATEGRAPHICREF(own, view_.page, engine::objectClass::Field, one));
            if (field) CDBSETVALUE(own, field, property::visible, one == which_);
            if (one == which_) field_ = field;
        }
        if (!field_) return false;
        SheetTexts(program_).sayCodes(field_);
        const platform::Size client = GetClientRect(view_.client).size();
        // The field fills the window, in page units. One pixel less keeps its far edges inside: a
        // window 400 pixels wide has its last one at 399.
        CDBSETVALUE(
            own, field_, property::bounds, platform::pack(0, 0),
            platform::pack(utilities::CXTTOPXT(client.width - 1), utilities::CYTTOPYT(client.height - 1)));
        if (!wasChanged) CDBSETVALUE(own, view_.book, property::clearChanged, true);
        return true;
    }

    void takeFocus(bool isEdited) {
        engine::CallRecord own;
        constexpr uint16_t shown = 1, edited = 2;
        // If the engine has told of an object with the focus, that one keeps it, and only the way
        // it is shown changes. Otherwise the focus goes to the text being written.
        CDBSETFOCUS(own, view_.instance, view_.focus ? engine::focusKind::same : engine::focusKind::onPage,
                    which_, isEdited ? edited : shown);
    }

    void use(uint16_t command, MessageValue argument) {
        // Keys and mouse come here without passing HEADERDIALOGPROC, which asks the same for its
        // buttons. Once the main viewer shows another book there is only a beep, and nothing is
        // sent.
        if (isOver()) return void(platform::MessageBeep());
        constexpr int shift = 4, control = 8;
        const auto isDown = [](int key) { return platform::GetKeyState(key) < 0; };
        // The two keys are added up as bits: Shift is 4, Ctrl is 8, and both together are 12.
        const int keys =
            (isDown(platform::VK_SHIFT) ? shift : 0) | (isDown(platform::VK_CONTROL) ? control : 0);
        engine::CallRecord own;
        callWithRetry(program_.runtime, own, CallKind::toFocus,
                      [&] { return CDBSENDFOCUS(own, view_.instance, command, argument, keys); });
    }
    // False: it is another one.
    bool useCommand(int command) {
        switch (command) {
        case message::Cut: use(focusCommand::cut, 0); return true;
        case message::Copy: use(focusCommand::copy, 0); return true;
        case message::Paste: {
            // Rich text is preferred because it keeps the formats. Plain text is asked for in
            // every other case, even if the clipboard has none.
            const unsigned rich = engine::clipboardFormats().richText;
            use(focusCommand::paste,
                platform::IsClipboardFormatAvailable(rich) ? rich : unsigned{platform::CF_TEXT});
            return true;
        }
        case message::Undo: {
            engine::CallRecord own;
            callWithRetry(program_.runtime, own, CallKind::general,
                          [&] { return CDBSENDUNDO(own, view_.instance, data::command::undo); });
            return true;
        }
        default: return false;
        }
    }
    void selectAll() {
        engine::CallRecord own;
        // A range from 0 to the length of the text covers all of it, and is set as the range of
        // the caret.
        const int end = static_cast<int>(CDBGETVALUE(own, field_, property::textLength));
        CDBSETFOCUSPROP(own, view_.instance, property::caretRange, platform::pack(0, end));
    }
    void useMouse(uint16_t command, platform::Point at) {
        // The mouse comes in pixels of the window, but the engine counts in page units.
        use(command, platform::pack(platform::Point{utilities::CXTTOPXT(at.x), utilities::CYTTOPYT(at.y)}));
    }

    void paint() {
        platform::PaintData damage;
        const platform::DeviceContext context = BeginPaint(view_.client, damage);
        // Draws the whole window each time, not only the damaged part, since the engine is given
        // the full client area.
        const Rect client = GetClientRect(view_.client);
        engine::CallRecord own;
        CDBPAINTCLIENT(own, view_.instance,
                       {0, 0, utilities::CXTTOPXT(client.right), utilities::CYTTOPYT(client.bottom)},
                       context);
        EndPaint(view_.client, damage);
    }

    // Answers 1 to every event, also to those it does nothing about.
    int64_t answer(const engine::Event &event) {
        switch (event.number) {
        case engine::event::paint: {
            auto &request = *event.argument.to<engine::PaintRequest>();
            const platform::DeviceContext given = request.context;
            // The engine may ask without a context. Then one is borrowed from the window for this
            // drawing, and the request gets its empty one back, so that nobody goes on with a
            // released context.
            if (!given) request.context = platform::GetDC(view_.client);
            request.paint(request, nullptr, platform::SRCCOPY);
            if (!given) ReleaseDC(view_.client, request.context);
            request.context = given;
            return 1;
        }
        case engine::event::caret: {
            const Rect box = event.argument.to<const engine::CaretState>()->box;
            // The old caret goes first, as the new one may have another size or none at all. An
            // empty box means that no caret is wanted, and without the keyboard this window must
            // not take the caret from another.
            platform::DestroyCaret();
            if (IsRectEmpty(box) || platform::GetFocus() != view_.client) return 1;
            // A narrow box may come to 0 pixels when it is converted, so the width is held at 1 or
            // more.
            platform::CreateCaret(view_.client, {}, std::max(1, utilities::PXTTOCXT(box.width())),
                                  utilities::PYTTOCYT(box.height()));
            platform::SetCaretPos({utilities::PXTTOCXT(box.left), utilities::PYTTOCYT(box.top)});
            platform::ShowCaret(view_.client);
            return 1;
        }
        case engine::event::focus:
            // Kept for takeFocus(), which has to know whether some object has the focus already.
            view_.focus =
                Reference(engine::CDBREFVALUE(event.argument.to<const engine::FocusState>()->object));
            return 1;
        default: return 1;
        }
    }

    Program &program_;
    const uint32_t which_;
    Viewer view_; // in no list: only this window and the dialogs for formats know it
    // The text that is written, set by show(). What uses it needs open() to have succeeded.
    Reference field_;
    // Declared last and so destroyed first, while the members that its functions use through
    // `this` still exist.
    std::optional<HiddenView> hidden_;
};

// Lives in runSheetTextDialog() for as long as the dialog runs. Both window procedures reach it
// through the record of the dialog window.
struct HeaderDialog {
    HeaderEditor editor;
    std::string title;
    platform::Module module;
    std::vector<platform::Bitmap> pictures = {}; // on its buttons, which don't own them

    ~HeaderDialog() { std::ranges::for_each(pictures, platform::DeleteObject); }
};

// The window of the editor asks the dialog around it.
platform::LResult HEADFOOTWNDPROC(Window window, unsigned message, platform::WParam wParam,
                                  platform::LParam lParam) {
    // There is no record before WM_INITDIALOG has stored it, nor after the dialog was told to
    // close. Messages of those times get the default treatment.
    auto *const dialog = platform::dialogRecord<HeaderDialog>(platform::GetParent(window));
    const auto answer =
        dialog ? dialog->editor.handle(message, wParam, lParam) : std::optional<platform::LResult>();
    return answer ? *answer : DefWindowProc(window, message, wParam, lParam);
}

void showPicture(Window window, HeaderDialog &dialog, int button, const char *name) {
    dialog.pictures.push_back(platform::LoadBitmap(dialog.module, name));
    support::ButtonBitmap picture{
        .bitmap = dialog.pictures.back(), .isCentered = true, .transparent = platform::RGB(192, 192, 192)};
    SendDlgItemMessage(window, button, support::buttonMessage::setBitmap, 0, &picture);
}

platform::LResult HEADERDIALOGPROC(Window window, unsigned message, platform::WParam wParam,
                                   platform::LParam lParam) {
    using namespace platform;
    if (message == WM_INITDIALOG) {
        auto &dialog = *lParam.to<HeaderDialog>();
        SetWindowText(window, dialog.title);
        showPicture(window, dialog, pageButton, "page");
        showPicture(window, dialog, timeButton, "time");
        showPicture(window, dialog, dateButton, "date");
        // Nothing has been stored in the window at this point, so a failure only has to end the
        // dialog.
        if (!dialog.editor.open(window)) {
            EndDialog(window, 0);
            return 1;
        }
        // Stored only after open() has succeeded. Until then messages to the window of the text
        // find no record and can't reach a half-opened editor.
        SetWindowLong(window, DWL_USER, lParam);
        platform::SetFocus(GetDlgItem(window, ::app::editor));
        // 0 tells Windows that the focus has been set here; with 1 it would move to the first
        // control.
        return 0;
    }
    auto *const dialog = dialogRecord<HeaderDialog>(window);
    if (message != WM_COMMAND || !dialog || lParam.hi() != BN_CLICKED) return 0;
    HeaderEditor &text = dialog->editor;
    // If the main viewer has lost the book, a click on any button counts as Cancel and closes the
    // dialog.
    switch (text.isOver() ? int{IDCANCEL} : wParam.lo()) {
    case dateButton: text.insertCode(1); return 1;
    case timeButton: text.insertCode(2); return 1;
    case pageButton: text.insertCode(3); return 1;
    case clearButton: text.clear(); return 1;
    case characterButton: text.format(data::DefaultRoutine::CharacterDialog); return 1;
    case paragraphButton: text.format(data::DefaultRoutine::ParagraphDialog); return 1;
    // OK and Cancel do the same, because every change has gone into the book at once and nothing
    // is left to be taken.
    case IDOK:
    case IDCANCEL:
        // Cuts the tie first, so that messages sent while the windows are being destroyed don't
        // reach the editor.
        SetWindowLong(window, DWL_USER, MessageValue());
        EndDialog(window, 1);
        return 1;
    default: return 0;
    }
}

} // namespace

void runSheetTextDialog(Program &program, bool isFooter) {
    const platform::Module module = program.start.instance;
    // Both classes must be registered before runDialog(), as a dialog can create only controls
    // whose classes are known. Without CS_DBLCLKS the window would get no WM_LBUTTONDBLCLK.
    platform::RegisterClass({.name = "QVNHeadedit",
                             .procedure = HEADFOOTWNDPROC,
                             .style = platform::CS_DBLCLKS,
                             .module = module,
                             .cursor = platform::LoadCursor({}, platform::IDC_IBEAM)});
    support::BTNREGREGBMPBUTTONCLASS(module, "ZORV_BMPBTN", 0);
    constexpr uint16_t header = 1031, footer = 1032;
    std::string title = textOrNumber(isFooter ? footer : header);
    title.pop_back(); // its colon
    HeaderDialog dialog{
        {program, isFooter ? engine::sheetText::footer : engine::sheetText::header}, title, module};
    runDialog(program, platform::systemDialog(716), HEADERDIALOGPROC, &dialog);
}

} // namespace app
