/*
 * Keeps track of which message log is the current one, and turns message numbers into names for
 * texts. Logs nest: a new one takes the place of the current one and remembers it, and at its end
 * puts it back. The place itself lies in the shared MessageLogs, so whoever reads it there finds
 * the innermost log that is alive. The names come from a fixed table that is searched from the
 * front, and tests compare whole texts made of them.
 */
#include "platform/message_log.h"

#include "platform/machine.h"
#include "platform/windows/message_logs.h"

#include <utility>

namespace platform {
namespace {

// Makes an entry from one word, so that number and name can't drift apart: NAMED(WM_PAINT) becomes
// { WM_PAINT, "WM_PAINT" }. The # takes the argument as it is spelled, before anything in it is
// expanded. Hence the constants have to be given here directly; passed on through another macro, a
// constant that is itself a macro would turn into its value first.
#define NAMED(number)                                                                                        \
    { number, #number }
// The order means nothing to the search as long as no number appears twice; with two names for one
// number, the earlier would win. A message that is not listed, such as WM_MOUSEWHEEL, still gets a
// text from messageName, but one with its number. Adding an entry therefore changes the text of
// that message, and expectations that spell out the number have to change with it. The names are
// string literals and live as long as the program.
constexpr std::pair<unsigned, const char *> names[] = {NAMED(WM_NULL),
                                                       NAMED(WM_CREATE),
                                                       NAMED(WM_DESTROY),
                                                       NAMED(WM_MOVE),
                                                       NAMED(WM_SIZE),
                                                       NAMED(WM_ACTIVATE),
                                                       NAMED(WM_SETFOCUS),
                                                       NAMED(WM_KILLFOCUS),
                                                       NAMED(WM_ENABLE),
                                                       NAMED(WM_SETREDRAW),
                                                       NAMED(WM_SETTEXT),
                                                       NAMED(WM_GETTEXT),
                                                       NAMED(WM_GETTEXTLENGTH),
                                                       NAMED(WM_PAINT),
                                                       NAMED(WM_CLOSE),
                                                       NAMED(WM_QUERYENDSESSION),
                                                       NAMED(WM_QUIT),
                                                       NAMED(WM_QUERYOPEN),
                                                       NAMED(WM_ERASEBKGND),
                                                       NAMED(WM_SYSCOLORCHANGE),
                                                       NAMED(WM_ENDSESSION),
                                                       NAMED(WM_SHOWWINDOW),
                                                       NAMED(WM_CTLCOLOR),
                                                       NAMED(WM_WININICHANGE),
                                                       NAMED(WM_ACTIVATEAPP),
                                                       NAMED(WM_CANCELMODE),
                                                       NAMED(WM_SETCURSOR),
                                                       NAMED(WM_MOUSEACTIVATE),
                                                       NAMED(WM_GETMINMAXINFO),
                                                       NAMED(WM_ICONERASEBKGND),
                                                       NAMED(WM_NEXTDLGCTL),
                                                       NAMED(WM_DRAWITEM),
                                                       NAMED(WM_MEASUREITEM),
                                                       NAMED(WM_DELETEITEM),
                                                       NAMED(WM_VKEYTOITEM),
                                                       NAMED(WM_CHARTOITEM),
                                                       NAMED(WM_SETFONT),
                                                       NAMED(WM_GETFONT),
                                                       NAMED(WM_QUERYDRAGICON),
                                                       NAMED(WM_COMPAREITEM),
                                                       NAMED(WM_COMPACTING),
                                                       NAMED(WM_WINDOWPOSCHANGING),
                                                       NAMED(WM_WINDOWPOSCHANGED),
                                                       NAMED(WM_NCCREATE),
                                                       NAMED(WM_NCDESTROY),
                                                       NAMED(WM_NCCALCSIZE),
                                                       NAMED(WM_NCHITTEST),
                                                       NAMED(WM_NCPAINT),
                                                       NAMED(WM_NCACTIVATE),
                                                       NAMED(WM_GETDLGCODE),
                                                       NAMED(WM_NCMOUSEMOVE),
                                                       NAMED(WM_NCLBUTTONDOWN),
                                                       NAMED(WM_NCLBUTTONUP),
                                                       NAMED(WM_NCLBUTTONDBLCLK),
                                                       NAMED(WM_NCRBUTTONDOWN),
                                                       NAMED(WM_NCRBUTTONUP),
                                                       NAMED(WM_NCRBUTTONDBLCLK),
                                                       NAMED(WM_NCMBUTTONDOWN),
                                                       NAMED(WM_NCMBUTTONUP),
                                                       NAMED(WM_NCMBUTTONDBLCLK),
                                                       NAMED(WM_KEYDOWN),
                                                       NAMED(WM_KEYUP),
                                                       NAMED(WM_CHAR),
                                                       NAMED(WM_DEADCHAR),
                                                       NAMED(WM_SYSKEYDOWN),
                                                       NAMED(WM_SYSKEYUP),
                                                       NAMED(WM_SYSCHAR),
                                                       NAMED(WM_INITDIALOG),
                                                       NAMED(WM_COMMAND),
                                                       NAMED(WM_SYSCOMMAND),
                                                       NAMED(WM_TIMER),
                                                       NAMED(WM_HSCROLL),
                                                       NAMED(WM_VSCROLL),
                                                       NAMED(WM_INITMENU),
                                                       NAMED(WM_INITMENUPOPUP),
                                                       NAMED(WM_MENUSELECT),
                                                       NAMED(WM_MENUCHAR),
                                                       NAMED(WM_ENTERIDLE),
                                                       NAMED(WM_MOUSEMOVE),
                                                       NAMED(WM_LBUTTONDOWN),
                                                       NAMED(WM_LBUTTONUP),
                                                       NAMED(WM_LBUTTONDBLCLK),
                                                       NAMED(WM_RBUTTONDOWN),
                                                       NAMED(WM_RBUTTONUP),
                                                       NAMED(WM_RBUTTONDBLCLK),
                                                       NAMED(WM_MBUTTONDOWN),
                                                       NAMED(WM_MBUTTONUP),
                                                       NAMED(WM_MBUTTONDBLCLK),
                                                       NAMED(WM_PARENTNOTIFY),
                                                       NAMED(WM_DROPFILES),
                                                       NAMED(WM_CUT),
                                                       NAMED(WM_COPY),
                                                       NAMED(WM_PASTE),
                                                       NAMED(WM_CLEAR),
                                                       NAMED(WM_UNDO),
                                                       NAMED(WM_DESTROYCLIPBOARD),
                                                       NAMED(WM_QUERYNEWPALETTE),
                                                       NAMED(WM_PALETTECHANGED),
                                                       NAMED(WM_DDE_INITIATE),
                                                       NAMED(WM_DDE_TERMINATE),
                                                       NAMED(WM_DDE_ADVISE),
                                                       NAMED(WM_DDE_UNADVISE),
                                                       NAMED(WM_DDE_ACK),
                                                       NAMED(WM_DDE_DATA),
                                                       NAMED(WM_DDE_REQUEST),
                                                       NAMED(WM_DDE_POKE),
                                                       NAMED(WM_DDE_EXECUTE),
                                                       NAMED(WM_USER)};
#undef NAMED

} // namespace

// The exchange installs this log and hands back the one before it in a single step. With a log A
// alive, making B sets B's outer_ to A and the current one to B. What is kept is the address of
// the object, so a log must stay where it is while it is current or while an inner one remembers
// it.
MessageLog::MessageLog() : outer_(std::exchange(shared<MessageLogs>().current, this)) {}

// Puts the outer log back without looking at which one is current, so logs have to end in the
// reverse order of their beginning, as local variables do. If A ended before the inner B, B would
// later make the dead A current again.
MessageLog::~MessageLog() {
    shared<MessageLogs>().current = outer_;
}

// Never fails: every number gets a text, by its name or else by its value. The result is a string
// of its own, which callers such as InputTest::taken can add to.
std::string messageName(unsigned number) {
    // Goes through the table entry by entry and stops at the first match. Only equal numbers
    // match, no ranges: WM_USER has its name, but the numbers a program counts up from it have
    // none.
    for (const auto &[known, name] : names)
        if (known == number) return name;
    // The number is written in decimal, which keeps unnamed messages apart from each other.
    // WM_USER is 1024, so WM_USER + 1 becomes "message 1025".
    return "message " + std::to_string(number);
}

} // namespace platform
