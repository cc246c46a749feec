#include "engine/display/draw_lists.h"
#include "engine/display/level_damage.h"
#include "engine/engine_start.h"
#include "engine/objects/fields.h"
#include "engine/objects/object_geometry.h"
#include "engine/text/damage.h"
#include "engine/text/drawing.h"
#include "engine/text/scroll_bar.h"
#include "platform/drawing.h"
#include "platform/metrics.h"

namespace engine {
namespace {

using platform::GetSysColor, platform::Rect;

Rect shrunk(Rect rect) {
    platform::InflateRect(rect, -1, -1);
    return rect;
}

// With the ground for the text. Pen and brush are those of the field already.
void drawFrame(const data::Field &field, DCState &state) {
    PageRect bounds = onPage(field.bounds);
    // In the flat look the button of a combo box stands beside the frame.
    if (const int room = field.textFlags & textFlag::comboBox ? roomForDropButton(field) : 0;
        room && !hasModernLook(field))
        bounds.right -= room - pixelsAcross(1);
    const Rect box = BoundsToPixels(bounds);
    const bool isRaised = field.borderStyle == fieldBorder::raised;
    if (field.borderStyle == fieldBorder::shadowed) {
        DrawShadowedFrame(state, box, field.displayFlags & displayFlag::windowsColors);
        return;
    }
    if (field.borderStyle == fieldBorder::none) state.SelectPen(platform::GetStockObject(platform::NULL_PEN));
    const bool hasLine = field.borderStyle != fieldBorder::none;
    // Without a line the inside ends one pixel earlier.
    platform::Rectangle(state.hdc(), box.left, box.top, box.right + !hasLine, box.bottom + !hasLine);
    if (isMonochrome() || (!isRaised && field.borderStyle != fieldBorder::inset)) return;

    const ColorRef highlight = GetSysColor(platform::COLOR_BTNHIGHLIGHT),
                   shadow = GetSysColor(platform::COLOR_BTNSHADOW),
                   dark = GetSysColor(platform::COLOR_3DDKSHADOW),
                   light = GetSysColor(platform::COLOR_3DLIGHT);
    DrawEdges(state, box, isRaised ? light : shadow, isRaised ? dark : highlight);
    DrawEdges(state, shrunk(box), isRaised ? highlight : dark, isRaised ? shadow : light);
}

} // namespace

// The words may lie on the level of direct objects, and the rest below.
void drawField(FieldRequest field, PaintRecord *paint) {
    const SavedDCState saved(paint->dcState);
    if (!saved) return;
    const bool isApart = isTextDirect(*field), isDirect = paint->level >= level::backgroundDirect;
    if (!isApart || !isDirect) drawFrame(*field, paint->dcState);
    if (isApart && !isDirect) return;
    const Text text(field.call, *field);
    if (field->borderStyle == fieldBorder::scrolling || text.is(textFlag::comboBox))
        ScrollBarDraw(text, *paint);
    TextDrawLines(text, *paint);
    TakeDamage(text);
}

} // namespace engine
