/*
 * Lets the user pick a typeface, style, size and effects, and writes them into the caller's
 * CHOOSEFONT. begin fills the boxes and selects the starting font. From then on the controls hold
 * the state: each change calls changed, which renews the kind label and has the sample painted
 * again. choice reads the controls back into a LOGFONT for the sample, for
 * WM_CHOOSEFONT_GETLOGFONT and for the final result, so the three agree. The dialog writes to the
 * record only on OK, after requireSize has passed the size.
 */
#include "platform/controls.h"
#include "platform/dialogs/common_dialog.h"
#include "platform/dialogs/dialog_rows.h"
#include "platform/format.h"
#include "platform/frames/look.h"
#include "platform/painting.h"
#include "platform/text.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace platform {

namespace {

// Converts both ways between points and device units, together with the units per inch of the
// screen.
constexpr int pointsPerInch = 72;

// Laid out when the caller brings no template. The named controls are the ones the dialog fills,
// reads and reacts to, so their ids must stay in step with the code below.
constexpr DialogRow usualRows[] = {
    {.windowClass = "DIALOG", .text = "Font"},
    {.control = 1088, .windowClass = "Static", .text = "&Font:", .style = dialogStyle::label},
    {.control = fontFaceBox, .windowClass = "ComboBox", .style = dialogStyle::simple},
    {.control = 1089, .windowClass = "Static", .text = "Font St&yle:", .style = dialogStyle::label},
    {.control = fontStyleBox, .windowClass = "ComboBox", .style = dialogStyle::simple},
    {.control = 1090, .windowClass = "Static", .text = "&Size:", .style = dialogStyle::label},
    {.control = fontSizeBox, .windowClass = "ComboBox", .style = dialogStyle::simple},
    {.control = 1072, .windowClass = "Button", .text = "Effects", .style = dialogStyle::groupBox},
    {.control = fontStrikeOutBox,
     .windowClass = "Button",
     .text = "Stri&keout",
     .style = dialogStyle::checkBox},
    {.control = fontUnderlineBox,
     .windowClass = "Button",
     .text = "&Underline",
     .style = dialogStyle::checkBox},
    {.control = 1073, .windowClass = "Button", .text = "Sample", .style = dialogStyle::groupBox},
    {.control = fontKindLabel, .windowClass = "Static"},
    {.control = fontSample, .windowClass = "Static", .text = "AaBbYyZz", .style = dialogStyle::hidden},
    {.control = IDOK, .windowClass = "Button", .text = "OK", .style = dialogStyle::defaultPushButton},
    {.control = IDCANCEL, .windowClass = "Button", .text = "Cancel"},
    {.control = fontApplyButton, .windowClass = "Button", .text = "&Apply"},
    {.control = commonHelpButton, .windowClass = "Button", .text = "&Help"}};

struct Style {
    const char *name;
    int weight;
    bool italic;
};
// The names serve as list entries and as keys: choice finds the weight and slant again by
// comparing the text of the style box with them.
constexpr Style styles[] = {{"Regular", FW_NORMAL, false},
                            {"Italic", FW_NORMAL, true},
                            {"Bold", FW_BOLD, false},
                            {"Bold Italic", FW_BOLD, true}};
constexpr int usualSizes[] = {8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 24, 26, 28, 36, 48, 72};

class FontDialog : public CommonDialog {
public:
    explicit FontDialog(CHOOSEFONT &record)
        : CommonDialog(record.owner, record.flags & CF_ENABLEHOOK ? record.hook : nullptr, &record),
          record_(record) {}

private:
    void begin() override;
    LResult handle(unsigned message, WParam wParam, LParam lParam) override;
    void paint();
    void changed();
    int points() const { return GetDlgItemInt(dialog(), fontSizeBox).value_or(0); } // 0: not a whole number
    LOGFONT choice() const;
    bool requireSize();
    void choose(int box, const char *text);

    CHOOSEFONT &record_;
    // Set when the starting font has a height of zero points. The size may then stay empty, and
    // choice gives the height 0 again.
    bool mayLackSize_ = false;
    std::vector<std::pair<std::string, int>> faces_; // with their kind
};

void FontDialog::choose(int box, const char *text) {
    // An entry that matches is selected; other text, such as a size of 13 that the list lacks, is
    // written into the field. Empty text is not searched for and clears the field.
    const LResult item = *text ? send(box, CB_FINDSTRINGEXACT, -1, text) : -1;
    if (item >= 0)
        send(box, CB_SETCURSEL, item);
    else
        SetDlgItemText(dialog(), box, text);
}

void FontDialog::begin() {
    show(fontColourBox, false);
    show(fontApplyButton, record_.flags & CF_APPLY);
    show(commonHelpButton, record_.flags & CF_SHOWHELP);
    // Without CF_EFFECTS the two boxes are hidden but still set below, so the effects of the
    // starting font pass through to the result.
    for (const int id : {fontStrikeOutBox, fontUnderlineBox}) show(id, record_.flags & CF_EFFECTS);

    const Measuring screen;
    // The 1 asks for the next font. The type is kept for the kind label in changed.
    EnumFonts(screen, {}, [this](const LOGFONT &font, const TEXTMETRIC &, int type) {
        faces_.emplace_back(font.lfFaceName, type);
        return 1;
    });
    for (const auto &face : faces_) send(fontFaceBox, CB_ADDSTRING, 0, face.first.c_str());
    for (const Style &style : styles) send(fontStyleBox, CB_ADDSTRING, 0, style.name);
    for (const int size : usualSizes) {
        const bool fits =
            !(record_.flags & CF_LIMITSIZE) || (size >= record_.leastSize && size <= record_.greatestSize);
        if (fits) send(fontSizeBox, CB_ADDSTRING, 0, std::to_string(size).c_str());
    }

    const int perInch = GetDeviceCaps(screen, LOGPIXELSY);
    // Ten points unless the caller gives a font: at 96 units per inch that is a height of 13,
    // which the conversion below turns back from 9.75 into 10.
    LOGFONT font{.lfHeight = static_cast<int16_t>(MulDiv(10, static_cast<int16_t>(perInch), pointsPerInch))};
    if (record_.flags & CF_INITTOLOGFONTSTRUCT && record_.font) font = *record_.font;
    // The height may be negative, which is a way of measuring and not a smaller size, so the sign
    // is dropped.
    const int size =
        MulDiv(static_cast<int16_t>(std::abs(font.lfHeight)), pointsPerInch, static_cast<int16_t>(perInch));
    const auto style = std::ranges::find_if(styles, [&](const Style &candidate) {
        // A weight of 0 says nothing about the style and leaves the box empty. From 550 on a
        // weight counts as bold, so 600 with italics selects "Bold Italic".
        return font.lfWeight && candidate.italic == bool(font.lfItalic) &&
               (candidate.weight == FW_BOLD) == (font.lfWeight >= 550);
    });
    choose(fontFaceBox,
           std::string(font.lfFaceName, strnlen(font.lfFaceName, sizeof font.lfFaceName)).c_str());
    choose(fontStyleBox, style == std::end(styles) ? "" : style->name);
    mayLackSize_ = size == 0;
    choose(fontSizeBox, size ? std::to_string(size).c_str() : "");
    CheckDlgButton(dialog(), fontStrikeOutBox, font.lfStrikeOut ? 1 : 0);
    CheckDlgButton(dialog(), fontUnderlineBox, font.lfUnderline ? 1 : 0);
    // Comes last, since the label and the sample are made from what the controls now hold.
    changed();
}

LOGFONT FontDialog::choice() const {
    LOGFONT font;
    // Starting from the caller's font keeps the fields that no control shows.
    if (record_.font) font = *record_.font;
    const std::string face = GetDlgItemText(dialog(), fontFaceBox),
                      styleName = GetDlgItemText(dialog(), fontStyleBox);
    // The array is zeroed and one byte less than its size is copied, so a name that is too long is
    // cut and still ends in a null.
    std::memset(font.lfFaceName, 0, sizeof font.lfFaceName);
    std::memcpy(font.lfFaceName, face.data(), std::min(face.size(), sizeof font.lfFaceName - 1));
    const int perInch = GetDeviceCaps(Measuring(), LOGPIXELSY);
    // A negative height asks for the size of the characters without the extra space above them: 10
    // points at 96 units per inch give -13. The limit keeps the number of points within the 16
    // bits of the cast.
    font.lfHeight = static_cast<int16_t>(-MulDiv(static_cast<int16_t>(std::min(points(), 32767)),
                                                 static_cast<int16_t>(perInch), pointsPerInch));
    for (const Style &style : styles) {
        // A text that is none of the known styles leaves the weight and slant of the starting
        // font.
        if (lstrcmpi(styleName, style.name) != 0) continue;
        font.lfWeight = static_cast<int16_t>(style.weight);
        font.lfItalic = style.italic;
    }
    font.lfStrikeOut = IsDlgButtonChecked(dialog(), fontStrikeOutBox) == 1;
    font.lfUnderline = IsDlgButtonChecked(dialog(), fontUnderlineBox) == 1;
    return font;
}

bool FontDialog::requireSize() {
    const bool limited = record_.flags & CF_LIMITSIZE;
    if (mayLackSize_ && GetDlgItemText(dialog(), fontSizeBox).empty()) return true;
    // Text that is not a whole number counts as 0, which is below the usual least size of 1 and so
    // is refused.
    const int size = points(), least = limited ? record_.leastSize : 1,
              greatest = limited ? record_.greatestSize : 4096;
    if (size >= least && size <= greatest) return true;
    say("The size must be a whole number between " + std::to_string(least) + " and " +
            std::to_string(greatest) + ".",
        MB_OK | MB_ICONEXCLAMATION);
    // Puts the user back into the size box, where the next number can be typed.
    SendMessage(dialog(), WM_NEXTDLGCTL, item(fontSizeBox), 1);
    return false;
}

void FontDialog::changed() {
    const std::string name = GetDlgItemText(dialog(), fontFaceBox);
    // Case does not matter here, so a face typed in small letters is known too. For an unknown one
    // the label is emptied.
    const auto face =
        std::ranges::find_if(faces_, [&](const auto &known) { return lstrcmpi(known.first, name) == 0; });
    const bool trueType = face != faces_.end() && face->second & TRUETYPE_FONTTYPE;
    SetDlgItemText(dialog(), fontKindLabel,
                   face == faces_.end() ? ""
                   : trueType           ? "TrueType font"
                                        : "Screen font");
    // Only the place of the sample is painted again. Its rectangle comes in screen coordinates and
    // has to be mapped to those of the dialog.
    if (const Window place = item(fontSample))
        InvalidateRect(dialog(), MapWindowPoints({}, dialog(), GetWindowRect(place)));
}

// The sample is drawn where the hidden control lies.
void FontDialog::paint() {
    PaintData data;
    // BeginPaint and EndPaint stay outside the test for the sample control: a template may lack
    // it, but the area still has to be marked as painted, or WM_PAINT would keep coming.
    const DeviceContext context = BeginPaint(dialog(), data);
    if (const Window place = item(fontSample)) {
        Rect box = MapWindowPoints({}, dialog(), GetWindowRect(place));
        const Font font = CreateFontIndirect(choice());
        {
            // The inner block ends the selection before DeleteObject, as a font must not be
            // deleted while a context still uses it.
            const Selected selected(context, font);
            SetBkMode(context, TRANSPARENT);
            SetTextColor(context, record_.colour);
            DrawText(context, GetWindowText(place), box,
                     DT_SINGLELINE | DT_CENTER | DT_VCENTER | DT_NOPREFIX);
        }
        DeleteObject(font);
    }
    EndPaint(dialog(), data);
}

LResult FontDialog::handle(unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
    case WM_PAINT: paint(); return 1;
    // The sender passes the address of a LOGFONT of its own, which gets the choice as it stands,
    // with no check of the size.
    case WM_CHOOSEFONT_GETLOGFONT: *lParam.to<LOGFONT>() = choice(); return 1;
    case WM_COMMAND: break;
    default: return 0;
    }
    switch (static_cast<int>(wParam)) {
    case IDOK:
        // The message counts as handled, but the dialog stays open and the record unchanged.
        if (!requireSize()) return 1;
        if (record_.font) *record_.font = choice();
        // In tenths of a point: 12 points are stored as 120.
        record_.pointSize = 10 * points();
        EndDialog(dialog(), 1);
        return 1;
    case IDCANCEL: EndDialog(dialog(), 0); return 1;
    case fontFaceBox:
    case fontStyleBox:
    case fontSizeBox:
        // Picking from a list and typing into the field both renew the sample.
        if (lParam.hi() == CBN_SELCHANGE || lParam.hi() == CBN_EDITCHANGE) changed();
        return 1;
    case fontStrikeOutBox:
    case fontUnderlineBox: changed(); return 1;
    default: return 0;
    }
}

} // namespace

// A cancel and a dialog that could not run both give false.
bool ChooseFont(CHOOSEFONT &dialog) {
    const bool ownTemplate = dialog.flags & CF_ENABLETEMPLATE && dialog.dialogTemplate;
    return FontDialog(dialog).run(dialog.module,
                                  ownTemplate ? *dialog.dialogTemplate : layOutDialog(usualRows)) == 1;
}

} // namespace platform
