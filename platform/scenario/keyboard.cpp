/*
 * Translates between keys and characters for the steps that press keys and type text. A name
 * becomes a key through the symbol table, and a key its character through ranges of key codes and
 * then the table of printed keys. The way back from a character tries that same table through
 * characterOn, so both directions agree about the keys in it.
 */
#include "platform/scenario/keyboard.h"

#include "data/lookup.h"
#include "platform/input.h"
#include "platform/text.h"

#include <string>

namespace platform {
namespace {

struct PrintedKey {
    uint16_t key;
    char plain, shifted;
};
constexpr PrintedKey printedKeys[] = {
    {VK_SPACE, ' ', ' '}, {'1', '1', '!'}, {'2', '2', '@'}, {'3', '3', '#'}, {'4', '4', '$'},
    {'5', '5', '%'},      {'6', '6', '^'}, {'7', '7', '&'}, {'8', '8', '*'}, {'9', '9', '('},
    {'0', '0', ')'},      {186, ';', ':'}, {187, '=', '+'}, {188, ',', '<'}, {189, '-', '_'},
    {190, '.', '>'},      {191, '/', '?'}, {192, '`', '~'}, {219, '[', '{'}, {220, '\\', '|'},
    {221, ']', '}'},      {222, '\'', '"'}};

} // namespace

std::optional<uint16_t> keyNamed(std::string_view name) {
    if (lstrcmpi(name, "Ctrl") == 0) return VK_CONTROL;
    if (lstrcmpi(name, "Alt") == 0) return VK_MENU;
    const data::Symbol *key = data::findSymbol(data::SymbolTable::keys, "key" + std::string(name));
    if (!key || key->number <= VK_MBUTTON) return std::nullopt; // the mouse has steps of its own
    return key->number;
}

unsigned char characterOn(uint16_t key, bool shift) {
    if (key >= 'A' && key <= 'Z')
        return static_cast<unsigned char>(shift ? key : AnsiLower(static_cast<unsigned char>(key)));
    if (key >= VK_NUMPAD0 && key < VK_NUMPAD0 + 10) return static_cast<unsigned char>('0' + key - VK_NUMPAD0);
    // The string follows the order of the key codes: VK_DIVIDE lies five after VK_MULTIPLY and
    // gives '/'.
    if (key >= VK_MULTIPLY && key <= VK_DIVIDE)
        return static_cast<unsigned char>("*+,-./"[key - VK_MULTIPLY]);
    for (const PrintedKey &printed : printedKeys)
        if (printed.key == key) return static_cast<unsigned char>(shift ? printed.shifted : printed.plain);
    return 0;
}

Stroke strokeFor(unsigned char character) {
    if (character == '\r') return {VK_RETURN};
    if (character == '\t') return {VK_TAB};
    const unsigned char upper = AnsiUpper(character);
    // An accented letter such as 'é' stays outside A to Z even as a capital, is not in the table
    // either, and so ends without a key.
    if (upper >= 'A' && upper <= 'Z') return {upper, character == upper};
    for (const PrintedKey &printed : printedKeys)
        for (const bool shift : {false, true})
            if (characterOn(printed.key, shift) == character) return {printed.key, shift};
    return {};
}

} // namespace platform
