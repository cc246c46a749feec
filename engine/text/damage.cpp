#include "engine/text/damage.h"

#include "engine/display/damage.h"
#include "engine/engine_start.h"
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

Rect scrollBarArea(const Text &text) {
    Rect area = wholeArea(text);
    area.left = text.area().right;
    return area;
}

// Tells the views. A field may have its words alone on the level of direct objects.
void damageViews(const Text &text, Rect area) {
    if (platform::IsRectEmpty(area)) return;
    if (area.right == text.area().right) area.right = MarkedArea(text).right;
    if (text.lines().reachesDown)
        area.bottom = std::min(area.bottom + displayMetrics().pixelHeight, text.area().bottom);
    DamageInObject(text.field(), area, text.field().layoutFlags & layoutFlag::drawTextDirect);
}

// A change may be shown in short as long as it is the only one. That counts also for one that can't be seen:
// the text may scroll back to it before the paint.
// False: the views hear of it together with typed characters that wait.
bool noteDamage(const Text &text, const Rect &area, Shortcut shortcut) {
    TextDamage &damage = text.lines().damage;
    damage.shortcut =
        platform::IsRectEmpty(damage.area) && !platform::IsRectEmpty(area) ? shortcut : Shortcut::none;
    platform::UnionRect(damage.area, damage.area, area);
    TextEdit *const edit = text.edit();
    if (!edit || !edit->unpainted) return true;
    platform::UnionRect(edit->unpaintedArea, edit->unpaintedArea, area);
    return false;
}

void damageArea(const Text &text, const Rect &area, Shortcut shortcut) {
    if (noteDamage(text, area, shortcut)) damageViews(text, area);
}

// Dotted lines don't fit together after they have moved: the rules of a field, and the frame in a list at
// work. Words that are drawn into the window have no pixels to be moved.
bool canMovePixels(const Text &text, int by) {
    const data::Field &field = text.field();
    const bool hasFrame = text.selectsLines() && !(field.layoutFlags & layoutFlag::activated);
    return by % displayMetrics().pixelHeight == 0 && !hasFrame &&
           !(field.displayFlags & displayFlag::direct) &&
           !(field.layoutFlags & (layoutFlag::baselines | layoutFlag::drawTextDirect));
}

void scrollViews(const Text &text, int by) {
    if (!canMovePixels(text, by)) return damageViews(text, wholeArea(text));
    const int pixel = displayMetrics().pixelHeight;
    ScrollInObject(text.field(), MarkedArea(text), by / pixel);
    if (text.lines().reachesDown) {
        // A line that has come or gone above the others reaches into the one below.
        Rect row = text.area();
        row.top += std::max(-by, 0);
        row.bottom = row.top + pixel;
        damageViews(text, row);
    }
    damageViews(text, scrollBarArea(text));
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

void TextDamageScrollBar(const Text &text) {
    damageArea(text, scrollBarArea(text), Shortcut::none);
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
    const bool isShort = std::abs(scrolled) < text.area().height();
    if (noteDamage(text, wholeArea(text), isShort ? Shortcut::scroll : Shortcut::none)) scrollViews(text, by);
    if (goesOn && isShort) damage.shortcut = Shortcut::scroll;
    damage.scrolledBy = scrolled;
}

} // namespace engine
