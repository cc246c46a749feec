// The controls: windows of the classes BUTTON, EDIT, LISTBOX, COMBOBOX, STATIC and SCROLLBAR.
//
// They ask their parent for WM_CTLCOLOR before they paint, and tell it what the user did by WM_COMMAND with
// id, window and notification. They never notify about changes that messages made, but for EDIT, which does.
// Their messages begin at WM_USER, so the numbers of different classes overlap. Texts travel as const char *
// closed with NUL; a message that gives a text copies it into a buffer that is large enough.
#pragma once

#include "platform/messages.h"

#include <cstdint>
#include <string>

namespace platform {

// ---- BUTTON ----

constexpr uint32_t BS_PUSHBUTTON = 0;
constexpr uint32_t BS_DEFPUSHBUTTON = 1;
constexpr uint32_t BS_CHECKBOX = 2;
constexpr uint32_t BS_AUTOCHECKBOX = 3;
constexpr uint32_t BS_RADIOBUTTON = 4;
constexpr uint32_t BS_3STATE = 5;
constexpr uint32_t BS_AUTO3STATE = 6;
constexpr uint32_t BS_GROUPBOX = 7;
constexpr uint32_t BS_USERBUTTON = 8;
constexpr uint32_t BS_AUTORADIOBUTTON = 9; // clears the others of its group
constexpr uint32_t BS_OWNERDRAW = 11;
constexpr uint32_t BS_LEFTTEXT = 0x20; // the text of a check box or radio button stands left of it

constexpr unsigned BM_GETCHECK = WM_USER + 0; // 0, 1, or 2 for the third state
constexpr unsigned BM_SETCHECK = WM_USER + 1;
constexpr unsigned BM_GETSTATE = WM_USER + 2; // bits 3 check, 4 pressed, 8 focus
constexpr unsigned BM_SETSTATE = WM_USER + 3; // pressed or not
constexpr unsigned BM_SETSTYLE = WM_USER + 4; // style, lo paint

constexpr int BN_CLICKED = 0;
constexpr int BN_DOUBLECLICKED = 5; // radio buttons and owner-drawn ones

// ---- EDIT ----

constexpr uint32_t ES_LEFT = 0;
constexpr uint32_t ES_CENTER = 1;
constexpr uint32_t ES_RIGHT = 2;
constexpr uint32_t ES_MULTILINE = 4;
constexpr uint32_t ES_UPPERCASE = 8;
constexpr uint32_t ES_LOWERCASE = 0x10;
constexpr uint32_t ES_PASSWORD = 0x20;
constexpr uint32_t ES_AUTOVSCROLL = 0x40;
constexpr uint32_t ES_AUTOHSCROLL =
    0x80; // else text that does not fit is refused, or wrapped in several lines
constexpr uint32_t ES_NOHIDESEL = 0x100;
constexpr uint32_t ES_READONLY = 0x800;
constexpr uint32_t ES_WANTRETURN = 0x1000; // Enter makes a line instead of pressing the default button

constexpr unsigned EM_GETSEL = WM_USER + 0;  // lo start, hi end
constexpr unsigned EM_SETSEL = WM_USER + 1;  // non-zero: do not scroll there, lo start hi end; 0, -1 is all
constexpr unsigned EM_GETRECT = WM_USER + 2; // -, Rect
constexpr unsigned EM_SETRECT = WM_USER + 3;
constexpr unsigned EM_LINESCROLL = WM_USER + 6; // -, lo lines hi columns
constexpr unsigned EM_GETMODIFY = WM_USER + 8;
constexpr unsigned EM_SETMODIFY = WM_USER + 9;
constexpr unsigned EM_GETLINECOUNT = WM_USER + 10;
constexpr unsigned EM_LINEINDEX = WM_USER + 11;  // line, -1 the caret's. Its first character
constexpr unsigned EM_LINELENGTH = WM_USER + 17; // a character of the line; -1: what the selection leaves
constexpr unsigned EM_REPLACESEL = WM_USER + 18; // -, text
constexpr unsigned EM_GETLINE = WM_USER + 20;    // line, buffer whose first word holds its size. Length
constexpr unsigned EM_LIMITTEXT = WM_USER + 21;  // 0: 32,000 characters
constexpr unsigned EM_CANUNDO = WM_USER + 22;
constexpr unsigned EM_UNDO = WM_USER + 23;
constexpr unsigned EM_LINEFROMCHAR = WM_USER + 25; // character, -1 the selection's start. Line
constexpr unsigned EM_SETTABSTOPS = WM_USER + 27;  // count, const int *stops in dialog units
constexpr unsigned EM_SETPASSWORDCHAR = WM_USER + 28;
constexpr unsigned EM_EMPTYUNDOBUFFER = WM_USER + 29;
constexpr unsigned EM_GETFIRSTVISIBLELINE = WM_USER + 30;
constexpr unsigned EM_SETREADONLY = WM_USER + 31;

constexpr int EN_SETFOCUS = 0x100;
constexpr int EN_KILLFOCUS = 0x200;
constexpr int EN_CHANGE = 0x300; // after it shows
constexpr int EN_UPDATE = 0x400; // before it shows
constexpr int EN_ERRSPACE = 0x500;
constexpr int EN_MAXTEXT = 0x501;

// ---- LISTBOX ----

constexpr uint32_t LBS_NOTIFY = 1;
constexpr uint32_t LBS_SORT = 2;
constexpr uint32_t LBS_NOREDRAW = 4;
constexpr uint32_t LBS_MULTIPLESEL = 8;
constexpr uint32_t LBS_OWNERDRAWFIXED = 0x10;
constexpr uint32_t LBS_OWNERDRAWVARIABLE = 0x20;
constexpr uint32_t LBS_HASSTRINGS = 0x40; // owner-drawn, but with texts; else a "text" is the item's data
constexpr uint32_t LBS_USETABSTOPS = 0x80;
constexpr uint32_t LBS_NOINTEGRALHEIGHT = 0x100;
constexpr uint32_t LBS_MULTICOLUMN = 0x200;
constexpr uint32_t LBS_WANTKEYBOARDINPUT = 0x400;
constexpr uint32_t LBS_EXTENDEDSEL = 0x800;
constexpr uint32_t LBS_DISABLENOSCROLL = 0x1000; // the bar is always there

constexpr unsigned LB_ADDSTRING = WM_USER + 1;    // -, text. Index
constexpr unsigned LB_INSERTSTRING = WM_USER + 2; // index or -1, text. Index
constexpr unsigned LB_DELETESTRING = WM_USER + 3; // index. Items left
constexpr unsigned LB_RESETCONTENT = WM_USER + 5;
constexpr unsigned LB_SETSEL = WM_USER + 6; // selected, lo index or -1 for all
constexpr unsigned LB_SETCURSEL = WM_USER + 7;
constexpr unsigned LB_GETSEL = WM_USER + 8;
constexpr unsigned LB_GETCURSEL = WM_USER + 9;
constexpr unsigned LB_GETTEXT = WM_USER + 10; // index, buffer. Length
constexpr unsigned LB_GETTEXTLEN = WM_USER + 11;
constexpr unsigned LB_GETCOUNT = WM_USER + 12;
constexpr unsigned LB_SELECTSTRING = WM_USER + 13; // search after this index, beginning of the text
constexpr unsigned LB_DIR = WM_USER + 14;          // DDL_, pattern. Index of the last one
constexpr unsigned LB_GETTOPINDEX = WM_USER + 15;
constexpr unsigned LB_FINDSTRING = WM_USER + 16; // as LB_SELECTSTRING
constexpr unsigned LB_GETSELCOUNT = WM_USER + 17;
constexpr unsigned LB_GETSELITEMS = WM_USER + 18; // room, int *indexes. Count
constexpr unsigned LB_SETTABSTOPS = WM_USER + 19; // count, const int *stops in dialog units
constexpr unsigned LB_SETCOLUMNWIDTH = WM_USER + 22;
constexpr unsigned LB_SETTOPINDEX = WM_USER + 24;
constexpr unsigned LB_GETITEMRECT = WM_USER + 25; // index, Rect
constexpr unsigned LB_GETITEMDATA = WM_USER + 26;
constexpr unsigned LB_SETITEMDATA = WM_USER + 27;
constexpr unsigned LB_SELITEMRANGE = WM_USER + 28; // selected, lo first hi last
constexpr unsigned LB_SETCARETINDEX = WM_USER + 31;
constexpr unsigned LB_GETCARETINDEX = WM_USER + 32;
constexpr unsigned LB_SETITEMHEIGHT = WM_USER + 33; // index, height
constexpr unsigned LB_GETITEMHEIGHT = WM_USER + 34;
constexpr unsigned LB_FINDSTRINGEXACT = WM_USER + 35;

constexpr int LB_OKAY = 0;
constexpr int LB_ERR = -1; // no such item, nothing selected
constexpr int LB_ERRSPACE = -2;

constexpr int LBN_ERRSPACE = -2;
constexpr int LBN_SELCHANGE = 1;
constexpr int LBN_DBLCLK = 2;
constexpr int LBN_SELCANCEL = 3;
constexpr int LBN_SETFOCUS = 4;
constexpr int LBN_KILLFOCUS = 5;

// The list of a combo box is a window of the class ComboLBox. Somebody with a combo box of his own creates it
// as a child of no window, with the window that it reports to as its parameter. Besides LBN_SELCHANGE that
// learns when the user has let go over an item, or pressed elsewhere.
constexpr int listChosen = 100, listLeft = 101;
constexpr unsigned LIST_OPENED = WM_USER + 200; // to it: 1 it has appeared and takes the mouse, 0 it goes

// ---- COMBOBOX ----

constexpr uint32_t CBS_SIMPLE = 1;       // the list always shows
constexpr uint32_t CBS_DROPDOWN = 2;     // a field with a list that opens
constexpr uint32_t CBS_DROPDOWNLIST = 3; // only what the list holds
constexpr uint32_t CBS_OWNERDRAWFIXED = 0x10;
constexpr uint32_t CBS_OWNERDRAWVARIABLE = 0x20;
constexpr uint32_t CBS_AUTOHSCROLL = 0x40;
constexpr uint32_t CBS_SORT = 0x100;
constexpr uint32_t CBS_HASSTRINGS = 0x200;
constexpr uint32_t CBS_NOINTEGRALHEIGHT = 0x400;

constexpr unsigned CB_GETEDITSEL = WM_USER + 0;
constexpr unsigned CB_LIMITTEXT = WM_USER + 1;
constexpr unsigned CB_SETEDITSEL = WM_USER + 2; // -, lo start hi end
constexpr unsigned CB_ADDSTRING = WM_USER + 3;
constexpr unsigned CB_DELETESTRING = WM_USER + 4;
constexpr unsigned CB_DIR = WM_USER + 5;
constexpr unsigned CB_GETCOUNT = WM_USER + 6;
constexpr unsigned CB_GETCURSEL = WM_USER + 7;
constexpr unsigned CB_GETLBTEXT = WM_USER + 8;
constexpr unsigned CB_GETLBTEXTLEN = WM_USER + 9;
constexpr unsigned CB_INSERTSTRING = WM_USER + 10;
constexpr unsigned CB_RESETCONTENT = WM_USER + 11;
constexpr unsigned CB_FINDSTRING = WM_USER + 12;
constexpr unsigned CB_SELECTSTRING = WM_USER + 13;
constexpr unsigned CB_SETCURSEL = WM_USER + 14;
constexpr unsigned CB_SHOWDROPDOWN = WM_USER + 15;
constexpr unsigned CB_GETITEMDATA = WM_USER + 16;
constexpr unsigned CB_SETITEMDATA = WM_USER + 17;
constexpr unsigned CB_GETDROPPEDCONTROLRECT = WM_USER + 18; // -, Rect on the screen
constexpr unsigned CB_SETITEMHEIGHT = WM_USER + 19;         // index, or -1 for the field
constexpr unsigned CB_GETITEMHEIGHT = WM_USER + 20;
constexpr unsigned CB_SETEXTENDEDUI = WM_USER + 21; // 0 when done
constexpr unsigned CB_GETEXTENDEDUI = WM_USER + 22;
constexpr unsigned CB_GETDROPPEDSTATE = WM_USER + 23;
constexpr unsigned CB_FINDSTRINGEXACT = WM_USER + 24;

constexpr int CB_OKAY = 0;
constexpr int CB_ERR = -1;
constexpr int CB_ERRSPACE = -2;

constexpr int CBN_ERRSPACE = -1;
constexpr int CBN_SELCHANGE = 1;
constexpr int CBN_DBLCLK = 2;
constexpr int CBN_SETFOCUS = 3;
constexpr int CBN_KILLFOCUS = 4;
constexpr int CBN_EDITCHANGE = 5;
constexpr int CBN_EDITUPDATE = 6;
constexpr int CBN_DROPDOWN = 7;
constexpr int CBN_CLOSEUP = 8;
constexpr int CBN_SELENDOK = 9;
constexpr int CBN_SELENDCANCEL = 10;

// ---- STATIC. The mouse goes through it. ----

constexpr uint32_t SS_LEFT = 0;
constexpr uint32_t SS_CENTER = 1;
constexpr uint32_t SS_RIGHT = 2;
constexpr uint32_t SS_ICON = 3; // the text names the icon: "#43"
constexpr uint32_t SS_BLACKRECT = 4;
constexpr uint32_t SS_GRAYRECT = 5;
constexpr uint32_t SS_WHITERECT = 6;
constexpr uint32_t SS_BLACKFRAME = 7;
constexpr uint32_t SS_GRAYFRAME = 8;
constexpr uint32_t SS_WHITEFRAME = 9;
constexpr uint32_t SS_SIMPLE = 11;
constexpr uint32_t SS_LEFTNOWORDWRAP = 12;
constexpr uint32_t SS_NOPREFIX = 0x80;

constexpr unsigned STM_SETICON = WM_USER + 0; // icon. The old one
constexpr unsigned STM_GETICON = WM_USER + 1;

// ---- SCROLLBAR ----
// The thumb does not move by itself: whoever gets WM_HSCROLL or WM_VSCROLL sets the position.

constexpr uint32_t SBS_HORZ = 0;
constexpr uint32_t SBS_VERT = 1;
constexpr uint32_t SBS_TOPALIGN = 2; // as thick as a window's own bar, at the edge named
constexpr uint32_t SBS_LEFTALIGN = 2;
constexpr uint32_t SBS_BOTTOMALIGN = 4;
constexpr uint32_t SBS_RIGHTALIGN = 4;

// ---- Lists of files ----

constexpr unsigned DDL_READWRITE = 0;
constexpr unsigned DDL_READONLY = 0x0001;
constexpr unsigned DDL_HIDDEN = 0x0002;
constexpr unsigned DDL_SYSTEM = 0x0004;
constexpr unsigned DDL_DIRECTORY = 0x0010; // as [NAME]
constexpr unsigned DDL_ARCHIVE = 0x0020;
constexpr unsigned DDL_DRIVES = 0x4000;    // as [-c-]
constexpr unsigned DDL_EXCLUSIVE = 0x8000; // only what the other bits name

// Fills a list box of the dialog with the files that fit the path, makes the path's directory the current one
// and shows it in a static control (0: none). `path` is cut to its pattern. False: there is no such path.
bool DlgDirList(Window dialog, std::string &path, int list, int directoryLabel, unsigned attributes);

} // namespace platform
