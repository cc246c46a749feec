#include "engine/text/keys.h"

#include "engine/display/record_styles.h"
#include "engine/text/hotwords.h"
#include "engine/text/lists.h"
#include "engine/text/looks.h"
#include "engine/text/runs.h"
#include "engine/text/scrolling.h"
#include "engine/text/text_undo.h"
#include "platform/input.h"
#include "platform/messages.h"
#include "platform/windows.h"

namespace engine {
namespace {

constexpr unsigned char nonBreakingSpace = 160;

// ---- Characters ----

// Changes by keys belong to one undo step; one by anybody else ends it.
class TypingGoesOn {
public:
    explicit TypingGoesOn(const Text &text) : edit_(*text.edit()), step_(edit_.typingStep) {}
    ~TypingGoesOn() { edit_.typingStep = step_; }
    TypingGoesOn(const TypingGoesOn &) = delete;
    TypingGoesOn &operator=(const TypingGoesOn &) = delete;

private:
    TextEdit &edit_;
    const std::weak_ptr<const void> step_;
};

// After a change: the caret stands behind it, and the next character looks as it is said here.
void standAt(Text &text, int position, std::optional<TextLook> typing = std::nullopt) {
    TextEdit &edit = *text.edit();
    edit.caret = edit.anchor = position;
    edit.line = LineOfPosition(text, position);
    edit.goalX = std::nullopt;
    edit.typing = std::move(typing);
    ScrollToCaret(text);
}

// To which the next character belongs: that of the one whose place it takes, as long as any of it is left.
HotwordPlace hotwordToType(const Text &text) {
    const TextEdit &edit = *text.edit();
    const HotwordPlace usual = hotwordReplacing(text, edit.selection());
    if (!edit.typing || !edit.selection().isEmpty()) return usual;
    const HotwordPlace erased = edit.typing->hotword;
    const bool goesOn = edit.caret < text.length() && text.runs()[text.runAt(edit.caret)].hotword == erased;
    return goesOn || !erased ? erased : usual;
}

// Puts characters in the place of what is selected. They look like that, or else as has been chosen, or like
// the character before.
void type(Text &text, std::string_view added) {
    const TypingGoesOn goesOn(text);
    const TextEdit &edit = *text.edit();
    const TextRange selected = edit.selection();
    data::StyleRun style = styleBefore(text, selected.isEmpty() ? edit.caret : selected.from + 1);
    style.hotword = hotwordToType(text);
    uint16_t chosen = plainFormat;
    if (edit.typing && selected.isEmpty()) {
        if (edit.typing->font) chosen = formatFor(text, *edit.typing->font);
        if (!chosen) return;
        style.format = chosen;
        setColor(text, style, edit.typing->color.value_or(colorOf(text.field().strokeColor)));
    }
    const bool done = text.replace(selected, added, style);
    FormatRelease(text.book(), chosen);
    if (done) standAt(text, selected.from + static_cast<int>(added.size()));
}

// The letter or line break before the caret or behind it. None, with a beep, where it can't be seen.
TextRange atCaret(const Text &text, bool before) {
    const int caret = text.edit()->caret;
    const TextRange range{before ? wholePosition(text, caret - 1) : caret,
                          before ? caret : wholePosition(text, caret + 1, true)};
    if (range.isEmpty() || text.scrollsSideways() ||
        range.from < LineAt(text, LineOfPosition(text, range.from)).end)
        return range;
    platform::MessageBeep(0);
    return {caret, caret};
}

// What is typed where a range has been looks as the range did.
void eraseAtCaret(Text &text, TextRange range) {
    const TypingGoesOn goesOn(text);
    const TextLook look = lookOf(text, text.runs()[text.runAt(range.from)]);
    text.erase(range);
    standAt(text, range.from, look);
}

// Lines that are not wrapped take no more than what shows of them.
bool hasRoom(const Text &text, unsigned char character) {
    if (text.scrollsSideways() || !text.is(textFlag::singleLine | textFlag::noWrap)) return true;
    const TextEdit &edit = *text.edit();
    const bool isChosen = edit.typing && edit.typing->font;
    const uint16_t font =
        isChosen ? FontTableAdd(text.book(), *edit.typing->font) : text.fontOf(styleBefore(text, edit.caret));
    const int width = FONTCHARWIDTH(font, character);
    if (isChosen) UNLOCKFONT(font);
    const TextRange selected = edit.selection();
    if (selected.isEmpty()) return LineAt(text, edit.line).width + width <= LineAvailWidth(text, edit.line);
    // What is selected goes, and the rest of its line with it as far as need be.
    const int line = LineOfPosition(text, selected.from);
    return selected.from <= LineAt(text, line).end &&
           PositionToX(text, line, selected.from) - LineLeft(text, line) + width <=
               LineAvailWidth(text, line);
}

// ---- Moves ----

void moveToLine(Text &text, int line, bool extend) {
    TextEdit &edit = *text.edit();
    const int x = edit.goalX.value_or(PositionToX(text, edit.line, edit.caret));
    if (line < 0 || line >= LineCount(text)) // only the selection ends
        return CaretPlace(text, edit.caret, {.extend = extend, .line = edit.line, .keepGoal = true});
    edit.goalX = x;
    CaretPlace(text, LinePositionAtX(text, line, x), {.extend = extend, .line = line, .keepGoal = true});
}

// The caret stays where it is in the field while the text moves by a page below it. When nothing more than a
// last line would come into view, it goes to the end of the text.
void movePage(Text &text, bool down, bool extend) {
    TextEdit &edit = *text.edit();
    const int end = down ? shownPosition(text, text.length()) : 0;
    if (down ? LastVisibleLine(text) < LineCount(text) - 1 : FirstVisibleLine(text) > 0) {
        const int x = edit.goalX.value_or(PositionToX(text, edit.line, edit.caret));
        const int y = LineTop(text, edit.line);
        down ? ScrollPageDown(text) : ScrollPageUp(text);
        const int line = LineAtHeight(text, y);
        edit.goalX = x;
        CaretPlace(text, LinePositionAtX(text, line, x), {.extend = extend, .line = line, .keepGoal = true});
    } else if (edit.caret != end || !(extend || edit.selection().isEmpty())) {
        CaretPlace(text, end, {.extend = extend});
    } else if (takeBeep()) {
        platform::MessageBeep(0);
    }
}

} // namespace

bool TypingPending() {
    platform::Message next;
    if (!platform::PeekMessage(next, platform::GetFocus(), platform::WM_KEYDOWN, platform::WM_KEYDOWN,
                               platform::PM_NOREMOVE | platform::PM_NOYIELD))
        return false;
    const auto key = static_cast<uint16_t>(next.wParam);
    return (key >= '0' && key <= '_') || key == platform::VK_RETURN || key == platform::VK_SHIFT ||
           key == platform::VK_SPACE;
}

void TextTypeKey(Text &text, unsigned char character, uint16_t keyFlags) {
    if (!text.edit()) return;
    if (text.selectsLines()) return ListTypeKey(text, character);
    const bool shift = keyFlags & keyFlag::shift, isReturn = character == '\r' || character == '\n';
    constexpr unsigned char erase = 127; // Ctrl and Backspace
    if ((character < ' ' && character != '\t' && !isReturn) || character == erase) return;
    if (isReturn && text.is(textFlag::singleLine)) return;
    if (character == ' ' && shift && (keyFlags & keyFlag::control)) character = nonBreakingSpace;

    if (!isReturn && !hasRoom(text, character)) return platform::MessageBeep(0);
    const TextRange selected = text.edit()->selection();
    if (!haveHotwordsHeard(text, selected, hotwordToType(text)) || !TextUndoRecord(text, textChange::typing))
        return;
    // Painting may wait for a few more characters, so that it never falls behind the keyboard.
    constexpr int mostUnpainted = 10;
    const bool waits = text.edit()->unpainted < mostUnpainted && TypingPending();
    text.edit()->unpainted += waits;
    const char typed = static_cast<char>(character);
    type(text, !isReturn ? std::string_view(&typed, 1) : shift ? "\n" : "\r\n");
    if (!waits) TextShowTyped(text);
}

void TextKeyDown(Text &text, uint16_t key, uint16_t keyFlags) {
    TextEdit *const edit = text.edit();
    if (!edit || text.length() == 0) return;
    if (text.selectsLines()) return ListKeyDown(text, key);
    TextShowTyped(text);
    const bool extend = keyFlags & keyFlag::shift, control = keyFlags & keyFlag::control;
    const int caret = edit->caret, line = edit->line;
    allowBeep();
    switch (key) {
    case platform::VK_BACK:
    case platform::VK_DELETE: {
        TextRange range = edit->selection();
        if (range.isEmpty()) range = atCaret(text, key == platform::VK_BACK);
        if (!range.isEmpty() && haveHotwordsHeard(text, range) && TextUndoRecord(text, textChange::typing))
            eraseAtCaret(text, range);
        return;
    }
    case platform::VK_LEFT:
        return CaretPlace(text, control ? WordBefore(text, caret) : caret - 1, {.extend = extend});
    case platform::VK_RIGHT:
        return CaretPlace(text, shownPosition(text, control ? WordAfter(text, caret) : caret + 1, true),
                          {.extend = extend});
    case platform::VK_HOME:
        return CaretPlace(text, control || text.scrollsSideways() ? 0 : LineAt(text, line).start,
                          {.extend = extend, .line = line});
    case platform::VK_END:
        return CaretPlace(text, control || text.scrollsSideways() ? text.length() : LineTextEnd(text, line),
                          {.extend = extend, .line = line});
    case platform::VK_UP: return moveToLine(text, line - 1, extend);
    case platform::VK_DOWN: return moveToLine(text, line + 1, extend);
    case platform::VK_PRIOR:
    case platform::VK_NEXT: return movePage(text, key == platform::VK_NEXT, extend);
    default: return;
    }
}

bool TextDeleteSelection(Text &text) {
    const TextRange selected = text.edit() ? text.edit()->selection() : TextRange();
    if (selected.isEmpty()) return false;
    eraseAtCaret(text, selected);
    return true;
}

} // namespace engine
