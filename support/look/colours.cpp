/*
 * Works out the colours for the surfaces, edges, buttons and texts of the three-dimensional look.
 * ZORVCTLREADCLASSINFO fills one shared Profile from control.ini, and until then its defaults
 * follow the system. The functions that take a scheme first settle a source number, the scheme's
 * if it is not 0 and otherwise the Profile's, and then fetch the colours of that source.
 * dialogColours has to be called first, since the others need its answer for groups that borrow
 * from the dialog. Only the user's choices are kept here, so a changed system colour shows at the
 * next call.
 */
#include "support/look/colours.h"

#include "data/lookup.h"
#include "platform/format.h"
#include "platform/ini.h"
#include "platform/machine.h"
#include "platform/metrics.h"
#include "platform/surface.h"
#include "platform/text.h"

#include <optional>

namespace support {

using namespace platform;

namespace {

// One that the user may have chosen; else it follows the system.
struct Choice {
    int usual; // COLOR_
    std::optional<ColorRef> chosen;

    // While nothing is chosen the system is asked at each conversion, so its new colours take
    // effect without reading the file again.
    operator ColorRef() const { return chosen ? *chosen : GetSysColor(usual); }
};

struct Profile {
    Choice lower{COLOR_BTNFACE}, upper{COLOR_BTNFACE}, highlight{COLOR_BTNHIGHLIGHT}, shadow{COLOR_BTNSHADOW},
        text{COLOR_BTNTEXT}, grayText{COLOR_GRAYTEXT};
    Choice buttonFace{COLOR_BTNFACE}, buttonHighlight{COLOR_BTNHIGHLIGHT}, buttonShadow{COLOR_BTNSHADOW},
        buttonText{COLOR_BTNTEXT};
    Choice visualHighlight{COLOR_BTNHIGHLIGHT}, visualShadow{COLOR_BTNSHADOW};
    int dialogSource = colourSource::system, buttonSource = colourSource::system,
        visualSource = colourSource::system; // outlines have that of the static controls
    // Any number but 0 turns the captions on, so they are drawn when the file says nothing.
    int drawsCaptions = 2;
    // isComplete turns false at the first name that cannot be found and stays so until the Profile
    // is reset.
    bool isRead = false, isComplete = true;
};

Profile &profile() {
    return shared<Profile>();
}

// Up to three numbers, whatever stands between them.
ColorRef readColour(std::string_view text) {
    // Numbers that the text lacks stay 0: "12 34" gives RGB(12, 34, 0).
    int parts[3] = {};
    for (int &part : parts) {
        // Without another digit the whole rest is removed, and the remaining parts meet an empty
        // text.
        const size_t first = std::min(text.find_first_of("0123456789"), text.size());
        text.remove_prefix(first);
        // The remainder is taken after each digit, so long numbers wrap instead of overflowing:
        // 300 goes 3, 30, 300 % 256 = 44.
        for (; !text.empty() && text[0] >= '0' && text[0] <= '9'; text.remove_prefix(1))
            part = (part * 10 + (text[0] - '0')) % 256;
    }
    return RGB(parts[0], parts[1], parts[2]);
}

class Reader {
public:
    explicit Reader(Profile &profile) : profile_(profile) {}

    // The present colour, written as three numbers, serves as the default, so an absent entry
    // comes back as the same text. Only a differing text becomes a choice; an entry that names
    // just the present system colour leaves the Choice following the system.
    void read(uint16_t key, Choice &choice) const {
        // The longest default, "255 255 255", has 11 characters, so the cut at 15 cannot make it
        // differ from missing.
        constexpr size_t room = 15;
        const ColorRef usual = choice;
        const std::string missing =
            wsprintf("%d %d %d", GetRValue(usual), GetGValue(usual), GetBValue(usual));
        const std::string text =
            GetPrivateProfileString(name(section), name(key), missing, file).substr(0, room);
        if (lstrcmpi(text, missing) != 0) choice.chosen = readColour(text);
    }
    // The present value is the default, so an absent key leaves the number as it was.
    void read(uint16_t key, int &number) const {
        number = GetPrivateProfileInt(name(section), name(key), number, file);
    }

private:
    static constexpr uint16_t section = 63820;
    static constexpr const char *file = "control.ini";

    std::string name(uint16_t number) const {
        const auto text = data::findText(data::TextBlock::rcr, number);
        // The Profile is held by reference, so even this const method can record the failure.
        profile_.isComplete &= text.has_value();
        return std::string(text.value_or(""));
    }

    Profile &profile_;
};

} // namespace

bool ZORVCTLREADCLASSINFO() {
    Profile &own = profile();
    if (own.isRead) return true;
    own.isRead = true;
    const Reader reader(own);
    reader.read(63822, own.lower);
    reader.read(63823, own.upper);
    reader.read(63825, own.highlight);
    reader.read(63826, own.shadow);
    reader.read(63827, own.text);
    reader.read(63837, own.grayText); // of dialogs and buttons
    reader.read(63828, own.dialogSource);
    reader.read(63846, own.drawsCaptions);
    reader.read(63829, own.buttonFace);
    reader.read(63831, own.buttonHighlight);
    reader.read(63832, own.buttonShadow);
    reader.read(63833, own.buttonText);
    reader.read(63834, own.buttonSource);
    reader.read(63838, own.visualHighlight);
    reader.read(63839, own.visualShadow);
    reader.read(63841, own.visualSource);
    return own.isComplete;
}

void forgetClassInfo() {
    // Clears isRead together with the choices, so the next ZORVCTLREADCLASSINFO reads the file
    // again.
    profile() = {};
}

bool drawsCaptions() {
    return profile().drawsCaptions != 0;
}

bool hasShades() {
    return machine().options().format != ScreenFormat::monochrome;
}

namespace {

// Each assignment turns a Choice into the colour valid now; the result no longer follows the
// system.
DialogColours chosenDialogColours() {
    const Profile &own = profile();
    DialogColours colours;
    colours.lower = own.lower;
    colours.upper = own.upper;
    colours.shadow = own.shadow;
    colours.highlight = own.highlight;
    colours.text = own.text;
    colours.grayText = own.grayText;
    colours.buttonText = own.buttonText;
    return colours;
}

DialogColours windowDialogColours() {
    DialogColours colours;
    // The edges get the colour of the lower surface and so vanish on it.
    colours.lower = colours.shadow = colours.highlight = GetSysColor(COLOR_WINDOW);
    colours.upper = GetSysColor(COLOR_APPWORKSPACE);
    colours.text = colours.buttonText = GetSysColor(COLOR_WINDOWTEXT);
    colours.grayText = GetSysColor(COLOR_GRAYTEXT);
    return colours;
}

EdgeColours systemEdges() {
    return {GetSysColor(COLOR_BTNSHADOW), GetSysColor(COLOR_BTNHIGHLIGHT)};
}

ButtonColours systemButtonColours(int text) {
    return {systemEdges(), GetSysColor(COLOR_BTNFACE), GetSysColor(text), GetSysColor(COLOR_GRAYTEXT)};
}

// The result is built in the order of the fields: the edges, cut from the button's colours, then
// lower, upper, text, grayText and buttonText.
DialogColours systemDialogColours() {
    const ButtonColours button = systemButtonColours(COLOR_BTNTEXT);
    // Who has chosen another colour for the upper surface keeps it.
    return {button, button.face, profile().upper, button.text, button.grayText, button.text};
}

ButtonColours chosenButtonColours() {
    const Profile &own = profile();
    return {{own.buttonShadow, own.buttonHighlight}, own.buttonFace, own.buttonText, own.grayText};
}

int chosenOr(uint8_t source, int user) {
    // A scheme's 0 yields to the user's number; 2 against the user's 3 gives 2.
    return source ? source : user;
}

} // namespace

// The colours are copied as they are now, so a scheme that is kept does not follow later changes
// of the system.
NuiColorScheme usualScheme() {
    const Profile &own = profile();
    NuiColorScheme scheme;
    scheme.dialogSource = static_cast<uint8_t>(own.dialogSource);
    scheme.buttonSource = static_cast<uint8_t>(own.buttonSource);
    scheme.outlineSource = scheme.visualSource = static_cast<uint8_t>(own.visualSource);
    scheme.dialog = own.dialogSource == colourSource::window   ? windowDialogColours()
                    : own.dialogSource == colourSource::system ? systemDialogColours()
                                                               : chosenDialogColours();
    scheme.button = own.buttonSource == colourSource::window || own.buttonSource == colourSource::system
                        ? systemButtonColours(COLOR_BTNTEXT)
                        : chosenButtonColours();
    const ColorRef window = GetSysColor(COLOR_WINDOW);
    scheme.outline = scheme.visual = own.visualSource == colourSource::window ? EdgeColours{window, window}
                                     : own.visualSource == colourSource::system
                                         ? systemEdges()
                                         : EdgeColours{own.visualShadow, own.visualHighlight};
    return scheme;
}

DialogColours dialogColours(const NuiColorScheme *scheme, bool prefersSystem) {
    int source = chosenOr(scheme ? scheme->dialogSource : 0, profile().dialogSource);
    // The wish for system colours overrides every source but a scheme.
    if (prefersSystem && source != colourSource::scheme) source = colourSource::system;
    DialogColours colours;
    switch (source) {
    case colourSource::window: colours = windowDialogColours(); break;
    case colourSource::system: colours = systemDialogColours(); break;
    case colourSource::scheme:
        // The user's number may be 4 while the program has brought no scheme; the case then falls
        // through to the user's colours.
        if (scheme) {
            colours = scheme->dialog;
            // Text on buttons comes from the scheme's button group, whatever its dialog group
            // says.
            colours.buttonText = scheme->button.text;
            break;
        }
        [[fallthrough]];
    default: colours = chosenDialogColours();
    }
    // Done last, whichever source won, and measured against the lower surface only. Whoever draws
    // gray text on the upper one has to call visibleGray again, as paintDisabledText does.
    colours.grayText = visibleGray(colours.grayText, colours.lower);
    return colours;
}

ButtonColours buttonColours(const NuiColorScheme *scheme, const DialogColours &dialog) {
    switch (chosenOr(scheme ? scheme->buttonSource : 0, profile().buttonSource)) {
    // The edges are cut from the dialog's colours, and the lower surface serves as the face.
    case colourSource::dialog: return {dialog, dialog.lower, dialog.text, dialog.grayText};
    case colourSource::window: return systemButtonColours(COLOR_WINDOWTEXT);
    case colourSource::scheme:
        if (scheme) return scheme->button;
        [[fallthrough]];
    default: return chosenButtonColours();
    }
}

EdgeColours outlineColours(const NuiColorScheme *scheme, const DialogColours &dialog) {
    switch (chosenOr(scheme ? scheme->outlineSource : 0, profile().visualSource)) {
    case colourSource::dialog: return dialog;
    case colourSource::scheme:
        if (scheme) return scheme->outline;
        [[fallthrough]];
    default: return systemEdges();
    }
}

ButtonColours visualColours(const NuiColorScheme *scheme, const DialogColours &dialog) {
    switch (chosenOr(scheme ? scheme->visualSource : 0, profile().visualSource)) {
    case colourSource::dialog: return {dialog, dialog.lower, dialog.text, dialog.grayText};
    case colourSource::window: return systemButtonColours(COLOR_WINDOWTEXT);
    case colourSource::scheme:
        // The visual group holds only edges, so face and texts are borrowed from the scheme's
        // dialog group.
        if (scheme)
            return {scheme->visual, scheme->dialog.lower, scheme->dialog.text, scheme->dialog.grayText};
        [[fallthrough]];
    default: return systemButtonColours(COLOR_BTNTEXT);
    }
}

ColorRef visibleGray(ColorRef gray, ColorRef surface) {
    constexpr ColorRef lightGray = RGB(0xC0, 0xC0, 0xC0), darkGray = RGB(0x80, 0x80, 0x80);
    // Only an exact match counts: 0x808080 on itself becomes 0xC0C0C0, 0xC0C0C0 on itself becomes
    // 0x808080, and a merely similar shade is kept.
    if (gray != surface) return gray;
    return surface == lightGray ? darkGray : lightGray;
}

} // namespace support
