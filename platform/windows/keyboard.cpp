// From keys to characters.

#include "platform/input.h"
#include "platform/windows/input_queue.h"

namespace platform {
namespace {

// 0: the key makes no character.
unsigned char characterOf(const Message &message) {
    const auto key = static_cast<int>(message.wParam);
    const auto typed = static_cast<unsigned char>(message.lParam >> characterShift);
    const bool letter = key >= 'A' && key <= 'Z', digit = key >= '0' && key <= '9';
    const bool control = GetKeyState(VK_CONTROL) < 0, alt = GetKeyState(VK_MENU) < 0;
    switch (key) {
    case VK_BACK: return control ? 127 : 8;
    case VK_TAB: return 9;
    case VK_RETURN: return control ? 10 : 13;
    case VK_ESCAPE: return 27;
    default: break;
    }
    if (control && !alt) return letter ? static_cast<unsigned char>(key - 'A' + 1) : 0;
    // Not every host says what a key with Alt would type. With Ctrl as well it types a character of its own,
    // or one that programs don't know.
    if (!typed && alt && !control && (letter || digit || key == VK_SPACE))
        return static_cast<unsigned char>(letter ? key + ('a' - 'A') : key);
    return typed;
}

} // namespace

unsigned char letterOfKey(WParam character, LParam details) {
    const int64_t key = details >> characterShift;
    const bool isLetter = key >= 'A' && key <= 'Z' && character >= ' '; // else Ctrl was held
    return static_cast<unsigned char>(isLetter ? key + ('a' - 'A') : int64_t{character});
}

bool TranslateMessage(const Message &message) {
    if (message.number != WM_KEYDOWN && message.number != WM_SYSKEYDOWN) return false;
    const unsigned char character = characterOf(message);
    if (!character) return false;
    Message made = message;
    made.number = message.number == WM_KEYDOWN ? WM_CHAR : WM_SYSCHAR;
    made.wParam = character;
    made.lParam = static_cast<uint32_t>(message.lParam) | int64_t{message.wParam} << characterShift;
    MessageQueue &queue = ownQueue();
    queue.posted.push_front(made);
    queue.notify();
    return true;
}

} // namespace platform
