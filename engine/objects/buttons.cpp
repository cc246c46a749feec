/*
 * Answers the messages and properties of button objects by reading and changing their records. The
 * two tables at the end lead the dispatcher to small functions, most of which test or set a field,
 * let the button be painted again if its look changed and report the outcome. Graphics live in a
 * separate record that makeGraphics creates on demand, while fonts and images belong to the book
 * and have to be released when a button gives them up. ButtonLayout does the measuring wherever a
 * result depends on the room.
 */
#include "engine/objects/buttons.h"

#include "engine/books/book_file.h"
#include "engine/classes/near_text.h"
#include "engine/clients/clients.h"
#include "engine/copying/object_items.h"
#include "engine/display/pressed.h"
#include "engine/display/record_styles.h"
#include "engine/editing/focus.h"
#include "engine/engine_start.h"
#include "engine/objects/drawing_style.h"
#include "engine/objects/font_properties.h"
#include "engine/objects/page_object.h"
#include "engine/resources/images.h"
#include "engine/resources/resource_fields.h"
#include "engine/text/formats.h"
#include "engine/text/text_stream.h"
#include "platform/machine.h"
#include "platform/metrics.h"

#include <algorithm>

namespace engine {
namespace {

using data::Button, data::ButtonGraphics;
using ButtonRequest = Request<Button>;

// What a change of its inside means: some styles let what lies below show through, and in a tiny button there
// may be room for the face only while it is pressed.
uint8_t changedInside(const Button &button) {
    // The smaller side decides: a push button 40 pixels wide and 7 high counts as tiny and gives
    // 0. Callers hand the result to DamageChangedObject or return it from a property setter.
    const uint8_t style = button.borderStyle;
    const PageRect bounds = onPage(button.bounds);
    const bool isTiny = std::min(bounds.width(), bounds.height()) < 8 * displayMetrics().pixelWidth;
    return isCheckStyle(style) || style == buttonStyle::label || isTiny ? 0 : change::picture;
}
void repaint(Button &button) {
    if (isPainted(button)) DamageChangedObject(button, changedInside(button));
}

// ---- Border ----

struct BorderKeyword {
    uint16_t keyword;
    uint8_t style;
};
// Searched in both directions for the first match, so a keyword or style must not appear twice.
// The order is also the one in which borderChoices lists them.
constexpr BorderKeyword borders[] = {
    {1, buttonStyle::none},         {12, buttonStyle::pushButton}, {10, buttonStyle::checkBox},
    {11, buttonStyle::radioButton}, {0, buttonStyle::rectangle},   {3, buttonStyle::shadowed},
    {9, buttonStyle::rounded},      {13, buttonStyle::checkBox3D}, {14, buttonStyle::radioButton3D},
    {23, buttonStyle::label},
};

uint16_t borderstyle(const Button &button) {
    const auto *const found = std::ranges::find(borders, button.borderStyle, &BorderKeyword::style);
    // A stored style that the table lacks reads as 0, which is the keyword of rectangle as well.
    return found == std::end(borders) ? uint16_t{0} : found->keyword;
}
// Of a button that has got no other: push buttons look like those of the system, the others like paper.
ColorRef groundOf(uint8_t style) {
    return style == buttonStyle::pushButton ? platform::GetSysColor(platform::COLOR_BTNFACE)
                                            : ColorRef{0xFFFFFF};
}

// The fill colour has to be compared while the old style is still in the record. A push button in
// the face colour of the system turns white as a rectangle, but a colour that differs from the
// ground of the old style stays. The check is cleared with every accepted change, even to the same
// style.
uint8_t setBorderstyle(ButtonRequest button, uint16_t keyword) {
    const auto *const found = std::ranges::find(borders, keyword, &BorderKeyword::keyword);
    if (found == std::end(borders)) return button.fail(status::valueNotAllowed);
    // The colour that came with one style doesn't suit the other.
    if (colorOf(button->fillColor) == groundOf(button->borderStyle))
        button->fillColor = storedColor(groundOf(found->style));
    button->borderStyle = found->style;
    setFlag(button->buttonFlags, buttonFlag::checked, false);
    return 0;
}
// The caller may pass null for present if it wants only the list.
std::vector<uint16_t> borderChoices(const Button &button, MessageValue, uint16_t *present) {
    std::vector<uint16_t> keywords;
    for (const BorderKeyword &border : borders) keywords.push_back(border.keyword);
    if (present) *present = borderstyle(button);
    return keywords;
}

// ---- Caption and font ----

std::string_view caption(const Button &button) {
    return nearText(&button, button.caption);
}
uint8_t setCaption(ButtonRequest button, std::string_view text) {
    setNearText(button.call, button.record, button->caption, text);
    return changedInside(*button);
}
// Builds a whole layout for one number, so each call measures the caption and the graphic again.
int textoverflow(const Button &button) {
    return ButtonLayout(button).overflow;
}
int textunderflow(const Button &) {
    return 0;
}

// Needs a button that belongs to a book, as the result of bookOfObject is used without a test. A
// function that may meet a button without one, such as destroy, has to ask for itself.
data::Book &bookOf(const AnyRequest &button) {
    return *bookOfObject(button.record)->record;
}
FontDescription fontOf(ButtonRequest button) {
    return FormatDescribe(bookOf(button), button->format);
}
// Captions are never raised or lowered.
uint8_t setFont(ButtonRequest button, uint8_t, FontDescription font) {
    setFlag(font.style, fontStyle::position, false);
    // The new format is obtained before the old one is released. If that fails, the button keeps a
    // format that is still valid.
    const uint16_t format = FormatFindOrAdd(button.call, bookOf(button), font);
    if (!format) return 0;
    FormatRelease(bookOf(button), std::exchange(button->format, format));
    return changedInside(*button);
}
using Font = FontProperties<ButtonRequest, fontOf, setFont>;

uint8_t setFontstyle(ButtonRequest button, Value list) {
    FontDescription font = fontOf(button);
    if (!FontStyleFromList(button.call, font, list)) return 0;
    // Raised or lowered text is refused here with an error, because setFont would drop that style
    // without a word.
    if (font.style & fontStyle::position) return button.fail(status::valueNotAllowed);
    return setFont(button, FontChange::style, font);
}

// ---- States ----

bool isLabel(const Button &button) {
    return button.borderStyle == buttonStyle::label;
}
template<uint8_t flag>
bool is(const Button &button) {
    return button.buttonFlags & flag;
}
// A label reports true whatever its flag says. The setter still stores the flag, so it counts
// again once the button gets another style. The highlight below works likewise, with false for a
// label.
bool excludetab(const Button &button) {
    return isLabel(button) || is<buttonFlag::excludedFromTab>(button);
}
bool setExcludetab(Button &button, bool on) {
    setFlag(button.buttonFlags, buttonFlag::excludedFromTab, on);
    return true;
}
bool highlight(const Button &button) {
    return !isLabel(button) && is<buttonFlag::highlight>(button);
}
bool setHighlight(Button &button, bool on) {
    setFlag(button.buttonFlags, buttonFlag::highlight, on);
    return true;
}
// `active`: whether it takes part, which a label never does.
bool enabled(const Button &button, bool active) {
    return !(active && isLabel(button)) && is<buttonFlag::enabled>(button);
}

// Returns whether anything changed, and a call that changes nothing causes no painting.
template<uint8_t flag>
bool setAndRepaint(Button &button, bool on) {
    if (is<flag>(button) == on) return false;
    setFlag(button.buttonFlags, flag, on);
    repaint(button);
    return true;
}
// What a script wants counts also while the button is held.
bool setInvert(Button &button, bool on) {
    // The look must be read before letGo ends the hold. If a button is held and so looks inverted
    // while its flag is clear, setting it to true changes the flag but not the look: nothing is
    // painted, yet the result is true.
    const bool looked = isShownInverted(button), was = is<buttonFlag::inverted>(button);
    letGo(&button);
    setFlag(button.buttonFlags, buttonFlag::inverted, on);
    if (looked != on) repaint(button);
    return was != on;
}
// While somebody holds it. In the end, without a holder, it is as it was before.
void press(Button &button, bool down, const void *holder) {
    // Only this branch writes the flag in the record, and it works for a disabled button too. With
    // a holder the flag stays untouched and a disabled button doesn't respond.
    if (!holder) {
        setInvert(button, down);
    } else if (is<buttonFlag::enabled>(button)) {
        holdPressed(&button, down, holder);
        repaint(button);
    }
}
bool isPressed(const Button &button) {
    return isHeld(&button);
}

int position(const Button &button) {
    return button.buttonFlags >> 5;
}
bool setPosition(Button &button, uint16_t to) {
    constexpr int shift = 5, mask = 7;
    if (position(button) == (to & mask)) return false;
    // The lower five bits hold the other flags and must survive. Flags of 0x03 with position 4
    // become 0x83. Only three bits of the new value count, so 9 is taken as 1.
    button.buttonFlags = static_cast<uint8_t>((button.buttonFlags & 0x1F) | (to & mask) << shift);
    repaint(button);
    return true;
}

// ---- Checked ----

// Whether the group has set the states of its radio buttons by itself.
bool groupChecks(ButtonRequest button, bool checked) {
    // Only checking a radio button concerns the group, and only if the direct holder is a group.
    // When the result is false the caller has to set the state itself.
    if (!checked || !isRadioStyle(button->borderStyle)) return false;
    std::byte *const group = holderOf(*button);
    return group && classOf(group) == objectClass::Group &&
           DispatchSend(button.call, group, objectMessage::radioClick, button.record);
}
// The flag is stored for any style, but only styles with a mark are painted again here.
void check(Button &button, bool checked) {
    setFlag(button.buttonFlags, buttonFlag::checked, checked);
    if (isCheckStyle(button.borderStyle)) repaint(button);
}

bool setChecked(ButtonRequest button, uint16_t value) {
    if (!groupChecks(button, value)) check(*button, value & 1);
    return true;
}
bool toggle(ButtonRequest button, MessageValue) {
    if (!isCheckStyle(button->borderStyle)) return false;
    // A radio button in a group asks to be checked whatever its state is, so a second click
    // doesn't clear it if the group answers. Otherwise the flag is simply reversed.
    if (!groupChecks(button, true)) check(*button, !is<buttonFlag::checked>(*button));
    return true;
}
// Doesn't ask the group, unlike setChecked and toggle. Whoever has settled the states of a group
// can set each button with it without being sent back to the group.
bool setCheckedAlone(Button &button, uint16_t value) {
    if (!isCheckStyle(button.borderStyle)) return false;
    check(button, value & 1);
    return true;
}

// ---- Graphics ----

constexpr data::GraphicSlot ButtonGraphics::*graphicSlots[] = {
    &ButtonGraphics::normal, &ButtonGraphics::invert, &ButtonGraphics::disabled, &ButtonGraphics::checked};

platform::Size pageSize(platform::Size pixels) {
    return {pixelsAcross(pixels.width), pixelsDown(pixels.height)};
}

// Older ones keep sizes in pixels.
ButtonGraphics *makeGraphics(ButtonRequest button) {
    constexpr uint16_t version = 514;
    // The offset is stored at once and looked up again below, so a failed allocation shows as null
    // there. Callers must be ready for that.
    if (!button->graphics)
        button->graphics.offset = OBJNEWNEAR(button.call, button.record, sizeof(ButtonGraphics)).offset;
    ButtonGraphics *const graphics = nearRecord(button.record, button->graphics);
    if (!graphics || graphics->version == version) return graphics;
    // The new version number keeps the sizes from being converted a second time by a later call.
    graphics->version = version;
    for (const auto slot : graphicSlots) {
        const platform::Size size = pageSize({(graphics->*slot).width, (graphics->*slot).height});
        (graphics->*slot).width = stored(size.width);
        (graphics->*slot).height = stored(size.height);
    }
    return graphics;
}
bool stretchgraphic(ButtonRequest button) {
    const ButtonGraphics *const graphics = nearRecord(button.record, button->graphics);
    return graphics && graphics->flags & 1;
}
bool setStretchgraphic(ButtonRequest button, bool on) {
    // Turning it off for a button without graphics ends here, so no record is made just to hold a
    // cleared flag.
    if (stretchgraphic(button) == on) return false;
    ButtonGraphics *const graphics = makeGraphics(button);
    if (!graphics) return false;
    setFlag(graphics->flags, 1, on);
    repaint(*button);
    return true;
}

template<auto slot>
Value graphic(ButtonRequest button) {
    const ButtonGraphics *const graphics = nearRecord(button.record, button->graphics);
    return graphics ? ResourceRefValue(button, (graphics->*slot).type, (graphics->*slot).resource)
                    : nullValue;
}
template<auto slot>
bool setGraphic(ButtonRequest button, Value resource) {
    // Removing a graphic from a button that has none needs no record either.
    if ((!resource || resource.isNull()) && !button->graphics) return false;
    ButtonGraphics *const graphics = makeGraphics(button);
    if (!graphics) return false;
    data::GraphicSlot &place = graphics->*slot;
    if (!resolveGraphic(button, place.type, place.resource, resource)) return false;
    const BookFile &book = *bookOfObject(button.record);
    // A slot holds the number of the resource plus one, so that 0 can mean none: a stored 1 is
    // resource 0. The size is kept in page units, as makeGraphics expects of a record with the
    // present version.
    const platform::Size size =
        place.resource ? pageSize(imageSize(book, place.type, static_cast<uint16_t>(place.resource - 1)))
                       : platform::Size{};
    place.width = stored(size.width);
    place.height = stored(size.height);
    if (isPainted(*button)) // the new one may need other colours
        DamageChangedObject(*button, static_cast<uint8_t>(changedInside(*button) | change::lists));
    return true;
}

// The number is compared as the slots hold it, one higher than the resource itself.
bool usesResource(ButtonRequest button, uint16_t type, uint16_t stored) {
    const ButtonGraphics *const graphics = nearRecord(button.record, button->graphics);
    return graphics && std::ranges::any_of(graphicSlots, [&](auto slot) {
               return (graphics->*slot).type == type && (graphics->*slot).resource == stored;
           });
}

void setEnabled(Button &button, bool on) {
    setAndRepaint<buttonFlag::enabled>(button, on);
    // The focus is checked whenever the button is set to disabled, even if it was so before.
    if (!on) RefreshFocusOfObject(&button);
}

// ---- Messages ----

int64_t initialise(ButtonRequest button, const DrawingStyle *tool, const PageRect *drawn) {
    // Rectangle and tool are both optional. Without them the button keeps the place, font and
    // caption that its record has.
    if (drawn) placeObject(*button, *drawn);
    if (tool && tool->text.hasFont()) setFont(button, FontChange::all, tool->text.font);
    button->borderStyle = buttonStyle::pushButton;
    button->buttonFlags = buttonFlag::enabled | buttonFlag::highlight;
    // White is the ground of the styles other than push buttons, so it is taken for a colour
    // nobody chose. Any other colour stays. Black lines give way to the text colour of the system
    // in the same manner.
    if (colorOf(button->fillColor) == groundOf(buttonStyle::none))
        button->fillColor = storedColor(groundOf(buttonStyle::pushButton));
    if (colorOf(button->strokeColor) == 0)
        button->strokeColor = storedColor(platform::GetSysColor(platform::COLOR_BTNTEXT));
    if (tool) setNearText(button.call, button.record, button->caption, tool->caption);
    return button.passOn();
}

// The images and the font are given back before the message is passed on, while the fields that
// name them can still be read. The font needs a book, so a button without one skips that step.
void destroy(ButtonRequest button) {
    if (ButtonGraphics *const graphics = nearRecord(button.record, button->graphics))
        for (const auto slot : graphicSlots)
            releaseField(button.record, (graphics->*slot).type, (graphics->*slot).resource);
    if (BookFile *const book = bookOfObject(button.record)) FormatRelease(*book->record, button->format);
    button.passOn();
}

// The order is caption, font, graphics record, then one resource for each slot. readStream takes
// them in the same order, so a change here needs the same change there.
int64_t writeStream(ButtonRequest button, WriteBuffer *to) {
    to->putText(caption(*button));
    writeFont(button.record, button->format, *to);
    if (button->graphics) {
        const ButtonGraphics *const graphics = button.part(button->graphics);
        if (!graphics) return 0;
        to->putRecord(*graphics);
        // The order of graphicSlots is thus part of the stream: normal, invert, disabled, checked.
        for (const auto slot : graphicSlots)
            writeResource(button.call, button.record, (graphics->*slot).type, (graphics->*slot).resource,
                          *to);
    }
    return button.passOn();
}
int64_t readStream(ButtonRequest button, ReadBuffer *from) {
    // The offset that came with the record means nothing here and tells only whether graphics
    // follow in the stream. It must be cleared, or makeGraphics would take it for an existing
    // record instead of allocating one.
    const bool hasGraphics = static_cast<bool>(std::exchange(button->graphics, {}));
    if (!setNearText(button.call, button.record, button->caption, from->text())) return 0;
    button->format = readFont(button.call, button.record, 0, *from);
    if (hasGraphics) {
        const auto sent = from->record<ButtonGraphics>();
        // The copy below also overwrites the version. A record sent with sizes in pixels is
        // therefore still marked as such and gets converted by the next makeGraphics.
        ButtonGraphics *const graphics = makeGraphics(button);
        if (!graphics) return 0;
        *graphics = sent;
        // The numbers that were sent belong to the source. All slots are emptied first, so none
        // holds such a number while the images are read one after another; the old ones remain in
        // the copy.
        for (const auto slot : graphicSlots) (graphics->*slot).resource = 0;
        for (const auto slot : graphicSlots) {
            const data::GraphicSlot &old = sent.*slot;
            (graphics->*slot).resource =
                readResource(button.call, button.record, old.type, old.resource, *from);
        }
    }
    return button.passOn();
}

int64_t mnemonic(ButtonRequest button) {
    // Goes through the dispatcher as a property change instead of calling toggle directly. The
    // value sent along doesn't matter, since toggle ignores it and works from the flag.
    if (isCheckStyle(button->borderStyle))
        DispatchSet(button.call, button.record, property::toggleChecked, is<buttonFlag::checked>(*button));
    return button.passOn();
}

int colors(const Button &button, std::vector<platform::ColorRef> *to) {
    const ButtonGraphics *const graphics = nearRecord(&button, button.graphics);
    if (!graphics) return 0;
    for (const auto slot : graphicSlots) {
        const data::GraphicSlot &place = graphics->*slot;
        // Without this test an empty slot would ask for resource 65535, as 0 less one wraps around
        // in 16 bits.
        if (!place.resource) continue;
        const auto id = static_cast<uint16_t>(place.resource - 1);
        const std::vector<platform::ColorRef> more = imageColors(*bookOfObject(&button), place.type, id);
        // Adds to what the list already holds. Colours that two graphics share are not merged.
        to->insert(to->end(), more.begin(), more.end());
    }
    return static_cast<int>(to->size());
}

void focus(ButtonRequest button, MessageValue how, MessageValue mode) {
    // A disabled button, or one with neither caption nor graphics, gets an empty rectangle, and no
    // layout is built for it.
    const bool isPressable = is<buttonFlag::enabled>(*button) && (button->caption || button->graphics);
    showFocusFrame(*button, how, mode, isPressable ? ButtonLayout(*button).focus() : PageRect());
}

constexpr MessageAnswer messages[] = {
    answer<objectMessage::destroy, destroy>,       answer<objectMessage::initialise, initialise>,
    answer<objectMessage::focus, focus>,           answer<objectMessage::draw, drawButton>,
    answer<objectMessage::mnemonic, mnemonic>,     answer<objectMessage::usesResource, usesResource>,
    answer<objectMessage::colors, colors>,         answer<objectMessage::writeStream, writeStream>,
    answer<objectMessage::readStream, readStream>,
};
// The setters defined above that stand under `shows` return change bits, those under `has` a bool
// or nothing, so a row can't simply switch between the two. Reading invert gives the look, which
// is also true while the button is held, and not the bare flag.
constexpr PropertyAccess properties[] = {
    shows<property::borderstyle, borderstyle, setBorderstyle>,
    has<property::borderChoices, borderChoices>,
    shows<property::caption, caption, setCaption>,
    shows<property::captionText, caption, setCaption>,
    has<property::captionPosition, position, setPosition>,
    shows<property::fontface, Font::face, Font::setFace>,
    shows<property::fontsize, Font::size, Font::setSize>,
    shows<property::fontstyle, Font::style, setFontstyle>,
    shows<property::fontDescription, Font::description, Font::setDescription>,
    has<property::textoverflow, textoverflow>,
    has<property::textunderflow, textunderflow>,
    has<property::excludetab, excludetab, setExcludetab>,
    has<property::highlight, highlight, setHighlight>,
    has<property::enabled, enabled, setEnabled>,
    has<property::invert, isShownInverted, setInvert>,
    PropertyAccess{property::pressed, procedure::run<isPressed>, procedure::run<press>},
    has<property::checked, is<buttonFlag::checked>, setChecked>,
    has<property::toggleChecked, is<buttonFlag::checked>, toggle>,
    has<property::setChecked, is<buttonFlag::checked>, setCheckedAlone>,
    has<property::stretchgraphic, stretchgraphic, setStretchgraphic>,
    has<property::normalgraphic, graphic<&ButtonGraphics::normal>, setGraphic<&ButtonGraphics::normal>>,
    has<property::invertgraphic, graphic<&ButtonGraphics::invert>, setGraphic<&ButtonGraphics::invert>>,
    has<property::disabledgraphic, graphic<&ButtonGraphics::disabled>, setGraphic<&ButtonGraphics::disabled>>,
    has<property::checkedgraphic, graphic<&ButtonGraphics::checked>, setGraphic<&ButtonGraphics::checked>>,
};

} // namespace

// The value has to be constant, or constinit stops the build. So the table is ready before any
// code runs at startup.
constinit const ClassProcedures buttonClass{&pageObjectClass, messages, properties};

} // namespace engine
