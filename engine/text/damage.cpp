#include "engine/text/damage.h"

#include "engine/core/engine_start.h"
#include "engine/display/damage.h"
#include "engine/text/caret.h"
#include "engine/text/lines.h"

#include <utility>

namespace engine {
namespace {

using platform::Rect;
using Shortcut = TextDamage::Shortcut;

// With the strip at the right edge that holds the scroll bar.
Rect wholeArea(const Text &text) {
    Rect area = text.area();
    if (text.field().borderStyle == fieldBorder::scrolling) area.right = text.field().bounds.right;
    return area;
}

// Tells the views. A field may have its words alone on the level of direct objects.
void damageViews(const Text &text, const Rect &area) {
    if (!platform::IsRectEmpty(area))
        DamageInObject(text.field(), area, text.field().layoutFlags & layoutFlag::drawTextDirect);
}

// A change may be shown in short as long as it is the only one. That counts also for one that can't be seen:
// the text may scroll back to it before the paint.
void damageArea(const Text &text, Rect area, Shortcut shortcut) {
    TextDamage &damage = text.lines().damage;
    damage.shortcut =
        platform::IsRectEmpty(damage.area) && !platform::IsRectEmpty(area) ? shortcut : Shortcut::none;
    platform::UnionRect(damage.area, damage.area, area);
    if (TextEdit *const edit = text.edit(); edit && edit->unpainted)
        platform::UnionRect(edit->unpaintedArea, edit->unpaintedArea, area);
    else
        damageViews(text, area);
}

} // namespace

void TextShowTyped(const Text &text) {
    TextEdit *const edit = text.edit();
    if (edit && std::exchange(edit->unpainted, 0)) damageViews(text, std::exchange(edit->unpaintedArea, {}));
}

TextDamage TakeDamage(const Text &text) {
    return std::exchange(text.lines().damage, {});
}

void TextDamageRect(const Text &text, Rect rect) {
    platform::IntersectRect(rect, rect, text.area());
    damageArea(text, rect, Shortcut::none);
}

void TextDamageAll(const Text &text) {
    damageArea(text, wholeArea(text), Shortcut::none);
}

void TextDamageLines(const Text &text, int first, int last) {
    damageArea(text, LinesRect(text, first, last), Shortcut::none);
}

void TextDamageChars(const Text &text, TextRange range) {
    if (!range.isEmpty()) damageArea(text, CharsRect(text, range), Shortcut::none);
}

void TextDamageSelection(const Text &text, TextRange before) {
    const TextRange now = text.edit()->selection();
    if (now == before || text.selectsLines()) return;
    // What both have selected stays as it is.
    TextRange changed{std::min(now.from, before.from), std::max(now.to, before.to)};
    if (now.isEmpty())
        changed = before;
    else if (before.isEmpty())
        changed = now;
    else if (now.from == before.from)
        changed.from = std::min(now.to, before.to);
    else if (now.to == before.to)
        changed.to = std::max(now.from, before.from);
    if (changed.isEmpty()) return;

    TextDamage &damage = text.lines().damage;
    const bool goesOn = damage.shortcut == Shortcut::selection;
    const TextRange first = goesOn ? damage.selectionBefore : before;
    damageArea(text, CharsRect(text, changed), Shortcut::selection);
    if (goesOn) damage.shortcut = Shortcut::selection;
    damage.selectionBefore = first;
}

void TextDamageScroll(const Text &text, int lineBefore) {
    const int by = LineAt(text, FirstVisibleLine(text)).top - LineAt(text, lineBefore).top;
    if (!by) return;
    TextDamage &damage = text.lines().damage;
    const bool goesOn = damage.shortcut == Shortcut::scroll;
    const int scrolled = by + (goesOn ? damage.scrolledBy : 0);
    damageArea(text, wholeArea(text),
               std::abs(scrolled) < text.area().height() ? Shortcut::scroll : Shortcut::none);
    if (goesOn && std::abs(scrolled) < text.area().height()) damage.shortcut = Shortcut::scroll;
    damage.scrolledBy = scrolled;
}

} // namespace engine
