/*
 * Finds where a record keeps its line style, fill pattern, colours and tool handles, and exchanges
 * the pen and brush that it holds while it is shown. The constructor turns the offsets of the
 * class into pointers, and everything else works through these. A change locks the new tools
 * first, then gives back the old ones, and writes the new style last, so that a failure leaves the
 * record untouched.
 */
#include "engine/display/record_styles.h"

#include "data/records.h"
#include "engine/status.h"

namespace engine {
namespace {

struct Tools {
    platform::Pen pen;
    platform::Brush brush;
};

// Those that are asked for, or none.
bool lock(CallRecord &call, const Style &style, bool wantsPen, bool wantsBrush, Tools &tools) {
    if (wantsPen) tools.pen = LockPen(style.penIndex, style.stroke);
    if (wantsBrush) tools.brush = LOCKPATTERN(style.pattern, style.stroke, style.fill);
    if ((!wantsPen || tools.pen) && (!wantsBrush || tools.brush)) return true;
    // One of the two may have been locked although the other failed: it goes back, so that a
    // failure holds nothing.
    if (tools.pen) UnlockPen(tools.pen);
    if (tools.brush) UNLOCKPATTERN(style.pattern, tools.brush);
    return fail(call, status::graphicsFailure);
}

// Gives the record another look, and other tools when it holds some.
bool change(CallRecord &call, const RecordStyles &styles, const Style &wanted) {
    // A handle of 0 means that the record isn't shown. Then nothing is locked, and just the
    // numbers and colours change.
    const bool hasPen = styles.pen && *styles.pen, hasBrush = styles.brush && *styles.brush;
    Tools tools;
    if (!lock(call, wanted, hasPen, hasBrush, tools)) return false;
    // Must come before the writes below: the brush is given back under the pattern that the record
    // still names, which has to be the old one.
    unlockStyles(styles);
    if (hasPen) *styles.pen = tools.pen.number();
    if (hasBrush) *styles.brush = tools.brush.number();
    if (styles.penIndex) *styles.penIndex = wanted.penIndex;
    if (styles.pattern) *styles.pattern = wanted.pattern;
    *styles.stroke = storedColor(wanted.stroke);
    *styles.fill = storedColor(wanted.fill);
    return true;
}

} // namespace

const ClassRow &classFacts(const void *record) {
    static const ClassRow nothing{};
    CallRecord own;
    const ClassRow *const row = ClassRowOf(own, record);
    return row ? *row : nothing;
}

RecordStyles::RecordStyles(void *record, const data::ObjectClass &facts) {
    auto *const bytes = static_cast<uint8_t *>(record);
    const auto word = [bytes](uint8_t at) { return reinterpret_cast<data::Stored<uint16_t> *>(bytes + at); };
    // An offset of 0 stands for a class without such a field, and leaves both pointers null.
    if (facts.lineStyleAt) penIndex = bytes + facts.lineStyleAt, pen = word(facts.penAt);
    if (facts.patternAt) pattern = bytes + facts.patternAt, brush = word(facts.brushAt);
    if (facts.id == objectClass::Background) {
        auto *const background = static_cast<data::Background *>(record);
        stroke = &background->strokeColor, fill = &background->fillColor;
    } else {
        auto *const object = static_cast<data::PageObject *>(record);
        stroke = &object->strokeColor, fill = &object->fillColor;
    }
}

Style RecordStyles::get() const {
    Style style{.stroke = colorOf(*stroke), .fill = colorOf(*fill)};
    if (penIndex) style.penIndex = ValidPenIndex(*penIndex) ? *penIndex : lineStyle::hairline;
    if (pattern) style.pattern = ValidPattern(*pattern) ? *pattern : fillPattern::solidFill;
    return style;
}

bool lockStyles(CallRecord &call, const RecordStyles &styles) {
    Tools tools;
    if (!lock(call, styles.get(), styles.pen, styles.brush, tools)) return false;
    if (styles.pen) *styles.pen = tools.pen.number();
    if (styles.brush) *styles.brush = tools.brush.number();
    return true;
}

void unlockStyles(const RecordStyles &styles) {
    if (styles.pen && *styles.pen) {
        UnlockPen(platform::Pen(*styles.pen));
        *styles.pen = 0;
    }
    if (styles.brush && *styles.brush) {
        // Asks get() and not the raw number: a damaged pattern was locked as solidFill, and must
        // be unlocked as that too.
        UNLOCKPATTERN(styles.get().pattern, platform::Brush(*styles.brush));
        *styles.brush = 0;
    }
}

bool SetObjectPenAndPattern(CallRecord &call, void *record, int penIndex, int pattern) {
    const RecordStyles styles(record);
    const bool isSound =
        (!styles.penIndex || ValidPenIndex(penIndex)) && (!styles.pattern || ValidPattern(pattern));
    if (!isSound) return fail(call, status::valueNotAllowed);
    Style wanted = styles.get();
    // A number for a field that the class lacks isn't checked, and the cast may cut it (300
    // becomes 44). That does no harm, as change() neither locks nor writes it.
    wanted.penIndex = static_cast<uint8_t>(penIndex);
    wanted.pattern = static_cast<uint8_t>(pattern);
    return change(call, styles, wanted);
}

bool SetObjectColor(CallRecord &call, void *record, ColorRef color, bool isStroke) {
    const RecordStyles styles(record);
    Style wanted = styles.get();
    (isStroke ? wanted.stroke : wanted.fill) = color;
    return change(call, styles, wanted);
}

} // namespace engine
