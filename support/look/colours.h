// The colours of the three-dimensional look. The user may choose them in a section of control.ini, a program
// may bring a scheme of its own, and without either they are those of the system.
#pragma once

#include "platform/colours.h"

#include <cstdint>

namespace support {

using platform::ColorRef;

// Where a group of colours comes from. Any other number means those that the user has chosen.
namespace colourSource {
inline constexpr uint8_t dialog = 1, window = 2, system = 3, scheme = 4;
}

struct EdgeColours {
    ColorRef shadow = 0, highlight = 0;
};
struct ButtonColours : EdgeColours {
    ColorRef face = 0, text = 0, grayText = 0;
};
// The lower surface lies inside of the upper one, which the push buttons stand on.
struct DialogColours : EdgeColours {
    ColorRef lower = 0, upper = 0, text = 0, grayText = 0, buttonText = 0;
};

// What a program wants instead of the user's colours, group by group.
struct NuiColorScheme {
    uint8_t dialogSource = 0, buttonSource = 0, outlineSource = 0,
            visualSource = 0; // 0: as the user wants it
    DialogColours dialog;
    ButtonColours button;
    EdgeColours outline, visual;
};

// Reads the user's choice, once for as long as the library is loaded. False: a key has no name.
bool ZORVCTLREADCLASSINFO();
void forgetClassInfo();
// The look draws frames and captions, too, unless the user has chosen otherwise.
bool drawsCaptions();
// With two colours no edge could be told from its surface: dialogs stay plain there.
bool hasShades();

// The scheme that says what the user has chosen.
NuiColorScheme usualScheme();

// As a program's scheme has them, or else the user. All answer the colours of this moment.
DialogColours dialogColours(const NuiColorScheme *scheme, bool prefersSystem);
ButtonColours buttonColours(const NuiColorScheme *scheme, const DialogColours &dialog);
EdgeColours outlineColours(const NuiColorScheme *scheme, const DialogColours &dialog);
// Of static controls; only the face has no meaning.
ButtonColours visualColours(const NuiColorScheme *scheme, const DialogColours &dialog);

// Gray text that would not show on a surface takes another gray.
ColorRef visibleGray(ColorRef gray, ColorRef surface);

} // namespace support
