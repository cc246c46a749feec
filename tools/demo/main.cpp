/*
 * Runs the main window of the demo, whose menu opens the other windows and dialogs. The run
 * function registers the classes, creates the window and passes on messages until the window is
 * destroyed. Menu commands go from the window procedure to obey, which starts the matching action;
 * several of these report their outcome in the title.
 */
#include "tools/demo/demo.h"

#include "platform/common_dialogs.h"
#include "platform/images.h"
#include "platform/menus.h"
#include "platform/metrics.h"
#include "platform/modules.h"
#include "platform/painting.h"
#include "platform/program.h"
#include "platform/windows.h"

#include <string>

namespace demo {

namespace {

// The menu rows and obey share these numbers; a new entry needs a row there and a case in obey.
enum Command { open = 100, font, leave, lines, controls, question, clipboard, shaded, plain, about };

struct MenuRow {
    unsigned flags;
    int command;
    const char *text;
};
// A tab in a text sets what follows apart in a column of its own. A separator has neither command
// nor text.
constexpr MenuRow fileItems[] = {{MF_STRING, open, "&Open...\tCtrl+O"},
                                 {MF_STRING, font, "&Font..."},
                                 {MF_SEPARATOR, 0, ""},
                                 {MF_STRING, leave, "E&xit\tAlt+F4"}};
// The check mark starts at White because the class is registered with that background.
constexpr MenuRow colourItems[] = {{MF_CHECKED, plain, "&White"}, {MF_STRING, shaded, "&Gray"}};
constexpr MenuRow windowItems[] = {{MF_STRING, lines, "&Lines"},
                                   {MF_STRING, controls, "&Every Control..."},
                                   {MF_STRING, question, "&Question..."},
                                   {MF_STRING, clipboard, "&Clipboard"}};

// The size is deduced from the array, so rows can be added without a count to keep up.
template<size_t size>
Menu makePopup(const MenuRow (&rows)[size]) {
    const Menu menu = CreatePopupMenu();
    for (const MenuRow &row : rows) AppendMenu(menu, row.flags, static_cast<unsigned>(row.command), row.text);
    return menu;
}

// A popup is attached by its number in place of a command. It then belongs to the menu above it,
// and the whole tree goes with the window that has the bar, so nothing is destroyed here.
Menu makeMenu() {
    const Menu bar = CreateMenu(), windows = makePopup(windowItems);
    AppendMenu(windows, MF_SEPARATOR);
    AppendMenu(windows, MF_POPUP, makePopup(colourItems).number(), "&Background");
    AppendMenu(bar, MF_POPUP, makePopup(fileItems).number(), "&File");
    AppendMenu(bar, MF_POPUP, windows.number(), "&Window");
    AppendMenu(bar, MF_STRING, about, "&About");
    return bar;
}

void chooseFile(Window window) {
    OPENFILENAME record{.owner = window, .flags = OFN_FILEMUSTEXIST | OFN_HIDEREADONLY};
    // The filter is a pair of name and pattern, each ended by a zero: 15 + 1 + 3 + 1 = 20
    // characters. Without the length the string would end at the first zero and lose the pattern.
    record.filter = std::string("All Files (*.*)\0*.*\0", 20);
    // When the user cancels, the title stays as it is.
    if (GetOpenFileName(record)) SetWindowText(window, "Demo - " + record.file);
}

void chooseFont(Window window) {
    // A negative height means that of the characters, without the space above them. The flag
    // CF_INITTOLOGFONTSTRUCT makes the dialog start from this record, which also receives the
    // choice.
    LOGFONT chosen{.lfHeight = -16};
    CHOOSEFONT record{
        .owner = window, .font = &chosen, .flags = CF_SCREENFONTS | CF_INITTOLOGFONTSTRUCT | CF_EFFECTS};
    if (ChooseFont(record)) SetWindowText(window, std::string("Demo - ") + chosen.lfFaceName);
}

void setBackground(Window window, int colour, int item) {
    // Both items are set each time, so exactly one has the mark.
    for (const int other : {plain, shaded})
        CheckMenuItem(GetMenu(window), other, other == item ? MF_CHECKED : 0);
    // The background belongs to the class, not to one window, and is the number of the colour plus
    // 1, as at registration. It shows only when the window is erased again, so all of it is made
    // invalid.
    SetClassWord(window, GCW_HBRBACKGROUND, static_cast<uint16_t>(colour + 1));
    InvalidateRect(window);
}

void obey(Window window, int command) {
    // The window knows the module that created it, so the instance need not be kept in a variable.
    const Module instance(GetWindowWord(window, GWW_HINSTANCE));
    switch (command) {
    case open: chooseFile(window); break;
    case font: chooseFont(window); break;
    // Leaving takes the same way as closing by the title bar: DefWindowProc destroys the window,
    // WM_DESTROY posts the quit message, and the loop in run ends.
    case leave: SendMessage(window, WM_CLOSE); break;
    case lines: openLines(instance, window); break;
    // This returns only when the dialog has been closed, whereas the windows for lines and the
    // clipboard stay open beside this one.
    case controls: showControls(instance, window); break;
    case clipboard: openClipboard(instance, window); break;
    case question: {
        const int answer =
            MessageBox(window, "Shall the title say Yes?", "Question", MB_YESNO | MB_ICONQUESTION);
        SetWindowText(window, answer == IDYES ? "Demo - Yes" : "Demo - No");
        break;
    }
    case plain: setBackground(window, COLOR_WINDOW, plain); break;
    case shaded: setBackground(window, COLOR_BTNFACE, shaded); break;
    case about:
        MessageBox(window, "Windows, menus, drawing and controls.", "Demo", MB_OK | MB_ICONINFORMATION);
        break;
    default: break;
    }
}

LResult procedure(Window window, unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_PAINT: {
        PaintData data;
        // BeginPaint supplies the context and marks the window as painted. Without this pair
        // WM_PAINT would come again and again.
        paintShapes(BeginPaint(window, data));
        EndPaint(window, data);
        return 0;
    }
    case WM_COMMAND: obey(window, static_cast<int>(wParam)); return 0;
    case WM_DESTROY: PostQuitMessage(0); return 0;
    default: return DefWindowProc(window, message, wParam, lParam);
    }
}

int run(const ProgramStart &start) {
    RegisterClass({.name = "Demo",
                   .procedure = procedure,
                   .module = start.instance,
                   .icon = LoadIcon({}, IDI_APPLICATION),
                   .cursor = LoadCursor({}, IDC_ARROW),
                   .background = Brush(COLOR_WINDOW + 1)});
    // The class for the lines is registered once here, before any menu command can open such a
    // window.
    registerLines(start.instance);
    // With a default width the system chooses the height too, and the 0 is ignored.
    const Window window = CreateWindow("Demo", "Demo", WS_OVERLAPPEDWINDOW, CW_USEDEFAULT, CW_USEDEFAULT,
                                       CW_USEDEFAULT, 0, {}, makeMenu(), start.instance);
    ShowWindow(window, start.show);
    Message message;
    // GetMessage gives false for the quit message, whose wParam is the exit code given to
    // PostQuitMessage, here 0.
    while (GetMessage(message)) {
        TranslateMessage(message);
        DispatchMessage(message);
    }
    return static_cast<int>(message.wParam);
}

// This object is constructed before main begins, so the module is registered when runProgram asks
// for it. Both must use the name DEMO.
const ModuleRegistration program({.name = "DEMO", .fileName = "DEMO.EXE", .main = run});

} // namespace

} // namespace demo

int main(int count, char **words) {
    return platform::runProgram({.module = "DEMO"}, count, words);
}
