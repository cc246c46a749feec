// The numbers of standard messages, as in data/symbols.tsv: those that the program itself sends to scripts.
#pragma once

#include <cstdint>

namespace app::message {

// Gives names to the numbers by which messages are known, so that code can compare and switch on
// them. The constants are grouped by subject and not by number, so a number that seems free in one
// group may stand in another: 12 and 13 follow only after 206. They are meant to be used with
// their namespace, since names such as `exit` also exist in the C library.
inline constexpr uint16_t idle = 1, mouseEnter = 2, mouseLeave = 3, buttonDown = 4, buttonDoubleClick = 5,
                          buttonUp = 6, buttonStillDown = 7, keyChar = 8, keyDown = 9, keyUp = 10;
inline constexpr uint16_t textScrolled = 11, enterButton = 14, enterField = 15, enterRecordField = 16,
                          leaveButton = 21, leaveField = 22, leaveRecordField = 23, enterComboBox = 205,
                          leaveComboBox = 206;
inline constexpr uint16_t enterBackground = 12, enterBook = 13, enterPage = 17, enterSystem = 18,
                          leaveBackground = 19, leaveBook = 20, leavePage = 24, make = 29, destroy = 30;
inline constexpr uint16_t activateInstance = 26, sized = 27, moved = 28, windowMoved = 38, windowShown = 39,
                          windowSized = 40, hidden = 216, shown = 217;
inline constexpr uint16_t rightButtonDown = 32, rightButtonDoubleClick = 33, rightButtonUp = 34;
// Commands of menus.
inline constexpr uint16_t clear = 55, copy = 56, cut = 57, paste = 60, exit = 70, help = 136;
// Some numbers here are above 255, such as 261 and 272, so a message number does not fit in a
// byte.
inline constexpr uint16_t selectChange = 179, enterApplication = 184, leaveApplication = 185, allowDrag = 196,
                          allowDrop = 197, menuItemSelected = 199, enterWindow = 201, leaveWindow = 202,
                          openWindow = 203, closeWindow = 204, buttonClick = 212, keyMnemonic = 220,
                          pageScrolled = 240, systemRestored = 254, stateChanged = 261, firstIdle = 272;
} // namespace app::message
