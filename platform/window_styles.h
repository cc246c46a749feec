// Style bits, offsets and codes of the window calls. Include platform/windows.h.
#pragma once

#include <cstdint>

namespace platform {

// Windows
constexpr uint32_t WS_OVERLAPPED = 0;
constexpr uint32_t WS_POPUP = 0x80000000;
constexpr uint32_t WS_CHILD = 0x40000000;
constexpr uint32_t WS_MINIMIZE = 0x20000000;
constexpr uint32_t WS_VISIBLE = 0x10000000;
constexpr uint32_t WS_DISABLED = 0x08000000;
constexpr uint32_t WS_CLIPSIBLINGS = 0x04000000;
constexpr uint32_t WS_CLIPCHILDREN = 0x02000000;
constexpr uint32_t WS_MAXIMIZE = 0x01000000;
constexpr uint32_t WS_CAPTION = 0x00C00000; // WS_BORDER and WS_DLGFRAME
constexpr uint32_t WS_BORDER = 0x00800000;
constexpr uint32_t WS_DLGFRAME = 0x00400000;
constexpr uint32_t WS_VSCROLL = 0x00200000;
constexpr uint32_t WS_HSCROLL = 0x00100000;
constexpr uint32_t WS_SYSMENU = 0x00080000;
constexpr uint32_t WS_THICKFRAME = 0x00040000;
constexpr uint32_t WS_MINIMIZEBOX = 0x00020000; // top-level windows
constexpr uint32_t WS_MAXIMIZEBOX = 0x00010000;
constexpr uint32_t WS_GROUP = 0x00020000; // controls
constexpr uint32_t WS_TABSTOP = 0x00010000;
constexpr uint32_t WS_OVERLAPPEDWINDOW = 0x00CF0000;
constexpr uint32_t WS_POPUPWINDOW = WS_POPUP | WS_BORDER | WS_SYSMENU;

constexpr uint32_t WS_EX_DLGMODALFRAME = 0x01;
constexpr uint32_t WS_EX_NOPARENTNOTIFY = 0x04;
constexpr uint32_t WS_EX_TOPMOST = 0x08;
constexpr uint32_t WS_EX_ACCEPTFILES = 0x10;
constexpr uint32_t WS_EX_TRANSPARENT = 0x20; // hides nothing of its siblings

// Classes
constexpr uint32_t CS_VREDRAW = 0x0001; // a new height damages everything
constexpr uint32_t CS_HREDRAW = 0x0002;
constexpr uint32_t CS_DBLCLKS = 0x0008;
constexpr uint32_t CS_OWNDC = 0x0020;    // the context keeps its state
constexpr uint32_t CS_SAVEBITS = 0x0800; // the screen below is saved and put back
constexpr uint32_t CS_BYTEALIGNCLIENT = 0x1000;

// Place and size "as you like" for CreateWindow
constexpr int CW_USEDEFAULT = 0x8000;

// ShowWindow
constexpr int SW_HIDE = 0;
constexpr int SW_SHOWNORMAL = 1;
constexpr int SW_SHOWMINIMIZED = 2;
constexpr int SW_SHOWMAXIMIZED = 3;
constexpr int SW_SHOWNOACTIVATE = 4;
constexpr int SW_SHOW = 5;
constexpr int SW_MINIMIZE = 6;
constexpr int SW_SHOWMINNOACTIVE = 7;
constexpr int SW_SHOWNA = 8;
constexpr int SW_RESTORE = 9;

// SetWindowPos
constexpr unsigned SWP_NOSIZE = 0x01;
constexpr unsigned SWP_NOMOVE = 0x02;
constexpr unsigned SWP_NOZORDER = 0x04;
constexpr unsigned SWP_NOREDRAW = 0x08;
constexpr unsigned SWP_NOACTIVATE = 0x10;
constexpr unsigned SWP_FRAMECHANGED = 0x20;
constexpr unsigned SWP_SHOWWINDOW = 0x40;
constexpr unsigned SWP_HIDEWINDOW = 0x80;
constexpr unsigned SWP_NOCOPYBITS = 0x100; // none of its pixels are right any more
// Only in WM_WINDOWPOSCHANGED, for DefWindowProc: the client area has kept its size or place, so no WM_SIZE
// or WM_MOVE follows.
constexpr unsigned SWP_NOCLIENTSIZE = 0x0800;
constexpr unsigned SWP_NOCLIENTMOVE = 0x1000;

// GetWindow
constexpr unsigned GW_HWNDFIRST = 0;
constexpr unsigned GW_HWNDLAST = 1;
constexpr unsigned GW_HWNDNEXT = 2;
constexpr unsigned GW_HWNDPREV = 3;
constexpr unsigned GW_OWNER = 4;
constexpr unsigned GW_CHILD = 5;

// GetWindowLong and its kin; extra bytes count from 0
constexpr int GWL_WNDPROC = -4;
constexpr int GWW_HINSTANCE = -6;
constexpr int GWW_HWNDPARENT = -8;
constexpr int GWW_ID = -12;
constexpr int GWL_STYLE = -16;
constexpr int GWL_EXSTYLE = -20;

// GetClassLong and its kin
constexpr int GCW_HBRBACKGROUND = -10;
constexpr int GCW_HCURSOR = -12;
constexpr int GCW_HICON = -14;
constexpr int GCW_HMODULE = -16;
constexpr int GCL_WNDPROC = -24;
constexpr int GCW_STYLE = -26;
constexpr int GCW_ATOM = -32;

// Scroll bars
constexpr int SB_HORZ = 0;
constexpr int SB_VERT = 1;
constexpr int SB_CTL = 2;
constexpr int SB_BOTH = 3; // ShowScrollBar only

} // namespace platform
