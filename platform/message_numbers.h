// The numbers of all messages, and of the codes that travel in their parameters. Scripts and stored data name
// them by number, so none ever changes. Beside each message stands what its parameters hold, in the order
// wParam, lParam; lo and hi are the low and high 16 bits. An answer is 0 unless something else is said.
// Include platform/messages.h.
#pragma once

#include <cstdint>

namespace platform {

// Life of a window
constexpr unsigned WM_NULL = 0x0000;
constexpr unsigned WM_CREATE = 0x0001;    // -, CreateData. -1: creation fails
constexpr unsigned WM_DESTROY = 0x0002;   // the children still exist
constexpr unsigned WM_MOVE = 0x0003;      // -, lo x hi y of the client corner in the parent's client area
constexpr unsigned WM_SIZE = 0x0005;      // SIZE_, lo width hi height of the client area
constexpr unsigned WM_ACTIVATE = 0x0006;  // 0 off 1 on 2 on by mouse, lo the other window hi minimised
constexpr unsigned WM_SETFOCUS = 0x0007;  // window that loses it
constexpr unsigned WM_KILLFOCUS = 0x0008; // window that gets it
constexpr unsigned WM_ENABLE = 0x000A;    // new state
constexpr unsigned WM_SETREDRAW = 0x000B; // 0: nothing is painted and no damage kept until it comes with 1
constexpr unsigned WM_SETTEXT = 0x000C;   // -, const char *text closed with NUL
constexpr unsigned WM_GETTEXT = 0x000D;   // size of the buffer, char *buffer. Length copied
constexpr unsigned WM_GETTEXTLENGTH = 0x000E; // Length
constexpr unsigned WM_PAINT = 0x000F;
constexpr unsigned WM_CLOSE = 0x0010;           // by default the window is destroyed
constexpr unsigned WM_QUERYENDSESSION = 0x0011; // the host asks the programs to end. 1: agreed
constexpr unsigned WM_QUIT = 0x0012;            // exit code. Never sent to a window
constexpr unsigned WM_QUERYOPEN = 0x0013;       // a minimised window is to be opened. 1: yes
constexpr unsigned WM_ERASEBKGND = 0x0014;      // context. Non-zero: done
constexpr unsigned WM_SYSCOLORCHANGE = 0x0015;
constexpr unsigned WM_ENDSESSION = 0x0016;   // non-zero: the session ends
constexpr unsigned WM_SHOWWINDOW = 0x0018;   // will be shown, 0 by call 1 owner closes 3 owner opens
constexpr unsigned WM_CTLCOLOR = 0x0019;     // context, lo control hi CTLCOLOR_. Brush, or 0 for the default
constexpr unsigned WM_WININICHANGE = 0x001A; // -, const char *section
constexpr unsigned WM_ACTIVATEAPP = 0x001C;  // gains or loses, the other task
constexpr unsigned WM_CANCELMODE = 0x001F;   // end capture, tracking and menus
constexpr unsigned WM_SETCURSOR = 0x0020; // window under the pointer, lo hit code hi mouse message. 1: done
constexpr unsigned WM_MOUSEACTIVATE = 0x0021;  // top-level window, lo hit code hi mouse message. MA_
constexpr unsigned WM_GETMINMAXINFO = 0x0024;  // -, SizeLimits
constexpr unsigned WM_ICONERASEBKGND = 0x0027; // context; for a minimised window with a class icon
constexpr unsigned WM_NEXTDLGCTL = 0x0028;     // control, or 0 next 1 previous, lo non-zero: a control
constexpr unsigned WM_DRAWITEM = 0x002B;       // control id, DrawItem
constexpr unsigned WM_MEASUREITEM = 0x002C;    // control id, MeasureItem
constexpr unsigned WM_DELETEITEM = 0x002D;     // control id, DeleteItem
constexpr unsigned WM_VKEYTOITEM = 0x002E;     // key, lo window hi caret item. -2 done, -1 default, else item
constexpr unsigned WM_CHARTOITEM = 0x002F;     // character, as above
constexpr unsigned WM_SETFONT = 0x0030;        // font, lo repaint
constexpr unsigned WM_GETFONT = 0x0031;        // Font
constexpr unsigned WM_QUERYDRAGICON = 0x0037;  // Icon or cursor to drag
constexpr unsigned WM_COMPAREITEM = 0x0039;    // control id, CompareItem. -1, 0, 1
constexpr unsigned WM_COMPACTING = 0x0041;     // never sent
constexpr unsigned WM_WINDOWPOSCHANGING = 0x0046; // -, WindowPosition, which may be changed
constexpr unsigned WM_WINDOWPOSCHANGED = 0x0047;  // -, WindowPosition. By default WM_MOVE and WM_SIZE follow

// Frame of a window
constexpr unsigned WM_NCCREATE = 0x0081;   // -, CreateData. 0: creation fails
constexpr unsigned WM_NCDESTROY = 0x0082;  // the last message that a window gets
constexpr unsigned WM_NCCALCSIZE = 0x0083; // 1 the old places are given too, FrameSizes
constexpr unsigned WM_NCHITTEST = 0x0084;  // -, lo x hi y on the screen. Hit code
constexpr unsigned WM_NCPAINT = 0x0085;    // region on the screen, or 1 for all
constexpr unsigned WM_NCACTIVATE = 0x0086; // active, lo the other window
constexpr unsigned WM_GETDLGCODE = 0x0087; // DLGC_ bits: the keys that the control wants

// Mouse outside the client area: hit code, lo x hi y on the screen
constexpr unsigned WM_NCMOUSEMOVE = 0x00A0;
constexpr unsigned WM_NCLBUTTONDOWN = 0x00A1;
constexpr unsigned WM_NCLBUTTONUP = 0x00A2;
constexpr unsigned WM_NCLBUTTONDBLCLK = 0x00A3;
constexpr unsigned WM_NCRBUTTONDOWN = 0x00A4;
constexpr unsigned WM_NCRBUTTONUP = 0x00A5;
constexpr unsigned WM_NCRBUTTONDBLCLK = 0x00A6;
constexpr unsigned WM_NCMBUTTONDOWN = 0x00A7;
constexpr unsigned WM_NCMBUTTONUP = 0x00A8;
constexpr unsigned WM_NCMBUTTONDBLCLK = 0x00A9;

// Keys: key code, lo repeat count, bits 16-23 scan code, KEY_ bits. WM_CHAR: the Windows-1252 character
constexpr unsigned WM_KEYFIRST = 0x0100;
constexpr unsigned WM_KEYDOWN = 0x0100;
constexpr unsigned WM_KEYUP = 0x0101;
constexpr unsigned WM_CHAR = 0x0102;
constexpr unsigned WM_DEADCHAR = 0x0103;
constexpr unsigned WM_SYSKEYDOWN = 0x0104;
constexpr unsigned WM_SYSKEYUP = 0x0105;
constexpr unsigned WM_SYSCHAR = 0x0106;
constexpr unsigned WM_KEYLAST = 0x0108;

// Commands, menus, dialogs
constexpr unsigned WM_INITDIALOG = 0x0110;    // control that would get the focus, value. Non-zero: give it
constexpr unsigned WM_COMMAND = 0x0111;       // id, lo control hi notification; menu 0; accelerator hi 1
constexpr unsigned WM_SYSCOMMAND = 0x0112;    // SC_; the low 4 bits are inner use, lo x hi y
constexpr unsigned WM_TIMER = 0x0113;         // id, callback or 0
constexpr unsigned WM_HSCROLL = 0x0114;       // SB_ code, lo position (thumb codes only) hi control or 0
constexpr unsigned WM_VSCROLL = 0x0115;       // likewise
constexpr unsigned WM_INITMENU = 0x0116;      // menu
constexpr unsigned WM_INITMENUPOPUP = 0x0117; // popup, lo position in its parent hi 1 for the system menu
constexpr unsigned WM_MENUSELECT = 0x011F;    // id or popup, lo flags hi menu; closed: lo 0xFFFF hi 0
constexpr unsigned WM_MENUCHAR = 0x0120;  // character, lo popup flag hi menu. hi 0 beep 1 close 2 choose lo
constexpr unsigned WM_ENTERIDLE = 0x0121; // 0 dialog 2 menu, lo window

// Mouse in the client area: MK_ bits, lo x hi y
constexpr unsigned WM_MOUSEFIRST = 0x0200;
constexpr unsigned WM_MOUSEMOVE = 0x0200;
constexpr unsigned WM_LBUTTONDOWN = 0x0201;
constexpr unsigned WM_LBUTTONUP = 0x0202;
constexpr unsigned WM_LBUTTONDBLCLK = 0x0203;
constexpr unsigned WM_RBUTTONDOWN = 0x0204;
constexpr unsigned WM_RBUTTONUP = 0x0205;
constexpr unsigned WM_RBUTTONDBLCLK = 0x0206;
constexpr unsigned WM_MBUTTONDOWN = 0x0207;
constexpr unsigned WM_MBUTTONUP = 0x0208;
constexpr unsigned WM_MBUTTONDBLCLK = 0x0209;
constexpr unsigned WM_MOUSELAST = 0x0209;
constexpr unsigned WM_PARENTNOTIFY = 0x0210; // WM_CREATE or WM_DESTROY, lo child hi id; a press, lo x hi y
constexpr unsigned WM_DROPFILES = 0x0233;    // drop block

// Clipboard and palette
constexpr unsigned WM_CUT = 0x0300;
constexpr unsigned WM_COPY = 0x0301;
constexpr unsigned WM_PASTE = 0x0302;
constexpr unsigned WM_CLEAR = 0x0303;
constexpr unsigned WM_UNDO = 0x0304;
constexpr unsigned WM_DESTROYCLIPBOARD = 0x0307;
constexpr unsigned WM_QUERYNEWPALETTE = 0x030F; // Non-zero: the palette changed
constexpr unsigned WM_PALETTECHANGED = 0x0311;  // window that changed it

// Conversations between programs (platform/dde.h): window of the sender, and what follows. The first one and
// its answers are sent, all others are posted.
constexpr unsigned WM_DDE_INITIATE = 0x03E0;  // lo application atom or 0 hi topic atom or 0
constexpr unsigned WM_DDE_TERMINATE = 0x03E1; // -
constexpr unsigned WM_DDE_ADVISE = 0x03E2;    // lo block with the options hi item atom
constexpr unsigned WM_DDE_UNADVISE = 0x03E3;  // lo format or 0 hi item atom or 0
constexpr unsigned WM_DDE_ACK = 0x03E4;  // lo DDE_ bits hi item atom or command block; to the first as there
constexpr unsigned WM_DDE_DATA = 0x03E5; // lo block or 0 hi item atom
constexpr unsigned WM_DDE_REQUEST = 0x03E6; // lo format hi item atom
constexpr unsigned WM_DDE_POKE = 0x03E7;    // lo block hi item atom
constexpr unsigned WM_DDE_EXECUTE = 0x03E8; // lo 0 hi command block

constexpr unsigned WM_USER = 0x0400; // private numbers begin here

// WM_SIZE
constexpr int SIZE_RESTORED = 0;
constexpr int SIZE_MINIMIZED = 1;
constexpr int SIZE_MAXIMIZED = 2;

// WM_ACTIVATE
constexpr int WA_INACTIVE = 0;
constexpr int WA_ACTIVE = 1;
constexpr int WA_CLICKACTIVE = 2;

// Answers to WM_MOUSEACTIVATE
constexpr int MA_ACTIVATE = 1;
constexpr int MA_ACTIVATEANDEAT = 2; // the click is dropped
constexpr int MA_NOACTIVATE = 3;
constexpr int MA_NOACTIVATEANDEAT = 4;

// WM_CTLCOLOR
constexpr int CTLCOLOR_MSGBOX = 0;
constexpr int CTLCOLOR_EDIT = 1;
constexpr int CTLCOLOR_LISTBOX = 2;
constexpr int CTLCOLOR_BTN = 3;
constexpr int CTLCOLOR_DLG = 4;
constexpr int CTLCOLOR_SCROLLBAR = 5;
constexpr int CTLCOLOR_STATIC = 6;

// WM_NCHITTEST
constexpr int HTERROR = -2;
constexpr int HTTRANSPARENT = -1;
constexpr int HTNOWHERE = 0;
constexpr int HTCLIENT = 1;
constexpr int HTCAPTION = 2;
constexpr int HTSYSMENU = 3;
constexpr int HTSIZE = 4;
constexpr int HTMENU = 5;
constexpr int HTHSCROLL = 6;
constexpr int HTVSCROLL = 7;
constexpr int HTREDUCE = 8;
constexpr int HTZOOM = 9;
constexpr int HTLEFT = 10;
constexpr int HTRIGHT = 11;
constexpr int HTTOP = 12;
constexpr int HTTOPLEFT = 13;
constexpr int HTTOPRIGHT = 14;
constexpr int HTBOTTOM = 15;
constexpr int HTBOTTOMLEFT = 16;
constexpr int HTBOTTOMRIGHT = 17;
constexpr int HTBORDER = 18;

// WM_GETDLGCODE
constexpr int DLGC_WANTARROWS = 0x0001;
constexpr int DLGC_WANTTAB = 0x0002;
constexpr int DLGC_WANTALLKEYS = 0x0004;
constexpr int DLGC_HASSETSEL = 0x0008;
constexpr int DLGC_DEFPUSHBUTTON = 0x0010;
constexpr int DLGC_UNDEFPUSHBUTTON = 0x0020;
constexpr int DLGC_RADIOBUTTON = 0x0040;
constexpr int DLGC_WANTCHARS = 0x0080;
constexpr int DLGC_STATIC = 0x0100;
constexpr int DLGC_BUTTON = 0x2000;

// WM_SYSCOMMAND
constexpr unsigned SC_SIZE = 0xF000;
constexpr unsigned SC_MOVE = 0xF010;
constexpr unsigned SC_MINIMIZE = 0xF020;
constexpr unsigned SC_MAXIMIZE = 0xF030;
constexpr unsigned SC_NEXTWINDOW = 0xF040;
constexpr unsigned SC_CLOSE = 0xF060;
constexpr unsigned SC_VSCROLL = 0xF070;
constexpr unsigned SC_HSCROLL = 0xF080;
constexpr unsigned SC_MOUSEMENU = 0xF090;
constexpr unsigned SC_KEYMENU = 0xF100;
constexpr unsigned SC_RESTORE = 0xF120;
constexpr unsigned SC_TASKLIST = 0xF130; // switches to the next window

// WM_HSCROLL, WM_VSCROLL
constexpr int SB_LINEUP = 0;
constexpr int SB_LINEDOWN = 1;
constexpr int SB_PAGEUP = 2;
constexpr int SB_PAGEDOWN = 3;
constexpr int SB_THUMBPOSITION = 4;
constexpr int SB_THUMBTRACK = 5;
constexpr int SB_TOP = 6;
constexpr int SB_BOTTOM = 7;
constexpr int SB_ENDSCROLL = 8;

// Mouse messages: what is held down
constexpr int MK_LBUTTON = 0x01;
constexpr int MK_RBUTTON = 0x02;
constexpr int MK_SHIFT = 0x04;
constexpr int MK_CONTROL = 0x08;
constexpr int MK_MBUTTON = 0x10;

// Key messages, in lParam
constexpr uint32_t KEY_EXTENDED = 1u << 24;
constexpr uint32_t KEY_ALT = 1u << 29;     // Alt is held
constexpr uint32_t KEY_WASDOWN = 1u << 30; // the key was down before
constexpr uint32_t KEY_RELEASED = 1u << 31;

// Owner-drawn items: type, action and state
constexpr unsigned ODT_MENU = 1;
constexpr unsigned ODT_LISTBOX = 2;
constexpr unsigned ODT_COMBOBOX = 3;
constexpr unsigned ODT_BUTTON = 4;
constexpr unsigned ODA_DRAWENTIRE = 1;
constexpr unsigned ODA_SELECT = 2;
constexpr unsigned ODA_FOCUS = 4;
constexpr unsigned ODS_SELECTED = 0x01;
constexpr unsigned ODS_GRAYED = 0x02;
constexpr unsigned ODS_DISABLED = 0x04;
constexpr unsigned ODS_CHECKED = 0x08;
constexpr unsigned ODS_FOCUS = 0x10;

} // namespace platform
