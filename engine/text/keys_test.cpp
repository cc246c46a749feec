/*
 * Runs the keyboard, mouse, scrolling, list and undo functions on one field that has the focus,
 * and compares the outcome with marked texts. A test sets the flags and size of the field, puts
 * text, caret and selection in place with start, sends keys or clicks, and reads the result back
 * with state, which writes the notation that start reads. The helpers make a new Text for a key or
 * click, so whatever must last from one to the next, such as a drag or the wanted column, has to
 * be kept outside that object. Tables cover single steps; a random walk checks that the caret
 * stays visible.
 */
#include "engine/text/keys.h"

#include "engine/text/lists.h"
#include "engine/text/looks.h"
#include "engine/text/mouse.h"
#include "engine/text/scrolling.h"
#include "engine/text/text_focus.h"
#include "engine/text/text_test_fixture.h"
#include "engine/text/text_undo.h"
#include "platform/input.h"
#include "platform/messages.h"
#include "platform/windows.h"

#include <random>

namespace engine {
namespace {

using namespace platform;

// Gives each test an entered client and a visible field with the focus. The constructor checks
// with EXPECT_TRUE because the ASSERT macros return from their function, which a constructor does
// not allow.
class Keys : public TextTest {
protected:
    static constexpr uint16_t shift = keyFlag::shift, control = keyFlag::control;

    Keys() {
        EXPECT_TRUE(CdbEnterClient(call, client, ClientKind::any));
        TextFocusGained(call, *field);
        field->displayFlags = displayFlag::visible;
    }

    // Texts with "|" at the caret and "[" at the other end of the selection. "<>" is a line break.
    void start(std::string_view marked) {
        // Positions count the characters without the marks, and a line break as two: "one<>|two"
        // puts the caret at 5. The marks themselves can therefore not be part of a text.
        std::string characters;
        int caret = 0, anchor = -1;
        for (const char c : marked) {
            if (c == '|')
                caret = static_cast<int>(characters.size());
            else if (c == '[')
                anchor = static_cast<int>(characters.size());
            else
                characters += c == '<' ? '\r' : c == '>' ? '\n' : c;
        }
        Text text(call, *field);
        text.erase({0, text.length()});
        // A failure here ends only this helper; the test that called it goes on.
        ASSERT_TRUE(text.insert(0, characters, plain()));
        // Without "[" both ends are the same position, so nothing is selected.
        TextSetSelection(text, caret, anchor < 0 ? caret : anchor);
    }
    std::string state() { return state(Text(call, *field)); }
    static std::string state(const Text &text) {
        std::string marked;
        // Goes one step past the last character, so that a caret or anchor behind the text is
        // written too; the break below keeps that step from reading a character. Where both ends
        // meet only "|" appears.
        for (int i = 0; i <= text.length(); ++i) {
            if (i == text.edit()->anchor && i != text.edit()->caret) marked += '[';
            if (i == text.edit()->caret) marked += '|';
            if (i == text.length()) break;
            const char c = text.characters()[static_cast<size_t>(i)];
            marked += c == '\r' ? '<' : c == '\n' ? '>' : c;
        }
        return marked;
    }
    void press(uint16_t key, uint16_t flags = 0) {
        Text text(call, *field);
        TextKeyDown(text, key, flags);
    }
    void type(std::string_view characters, uint16_t flags = 0) {
        for (const char c : characters) {
            Text text(call, *field);
            TextTypeKey(text, static_cast<unsigned char>(c), flags);
        }
    }
    // Where words wrap, one position is both the end of a line and the start of the next. Only the
    // line kept beside the caret tells which is meant.
    int caretLine() { return instanceOf(client)->textEdit->line; }
    // The left edge of a column at half the height of its row. A click there falls between two
    // letters: column 2 on "three" gives "th|ree".
    platform::Point at(int column, int row) { return {column * character, row * line + line / 2}; }
};

TEST_F(Keys, MoveTheCaretAndDelete) {
    setSize(8, 10);
    static constexpr struct {
        const char *before;
        uint16_t key, flags;
        const char *after;
    } cases[] = {
        {"one|<>two", VK_RIGHT, 0, "one<>|two"},
        {"one<>|two", VK_LEFT, 0, "one|<>two"},
        {"|one", VK_LEFT, 0, "|one"},
        {"one|", VK_RIGHT, 0, "one|"},
        {"one| two", VK_RIGHT, shift, "one[ |two"},
        {"o[ne| two", VK_RIGHT, 0, "one |two"},
        {"one t|wo", VK_LEFT, control, "one |two"},
        {"one |two", VK_LEFT, control, "|one two"},
        {"o|ne, two", VK_RIGHT, control, "one, |two"},
        {"one t|wo  ", VK_RIGHT, control, "one two|  "},
        {"one| <> two", VK_RIGHT, control, "one <> |two"},
        {"one<>t|wo<>", VK_HOME, 0, "one<>|two<>"},
        {"one<>t|wo<>", VK_END, 0, "one<>two|<>"},
        {"one<>t|wo<>", VK_HOME, control, "|one<>two<>"},
        {"one<>t|wo<>", VK_END, control | shift, "one<>t[wo<>|"},
        {"one<>tw|o<>", VK_UP, 0, "on|e<>two<>"},
        {"four|<>a<>five", VK_DOWN, 0, "four<>a|<>five"},
        // Also where the way ends nothing stays selected.
        {"[one<>two|", VK_DOWN, 0, "one<>two|"},
        {"o|ne[", VK_UP, 0, "o|ne"},
        {"[one<>two|", VK_NEXT, 0, "one<>two|"},
        {"|one[<>two", VK_PRIOR, 0, "|one<>two"},
        {"[one<>two|", VK_DOWN, shift, "[one<>two|"},
        {"one|<>two", VK_DELETE, 0, "one|two"},
        {"one<>|two", VK_BACK, 0, "one|two"},
        {"|one", VK_BACK, 0, "|one"},
        {"o[ne<>t|wo", VK_BACK, 0, "o|wo"},
        {"o|ne<>t[wo", VK_DELETE, 0, "o|wo"},
    };
    // Each case starts from a fresh text, so none depends on the one before. A line break goes as
    // a whole: from "one|<>two" the Delete key takes both of its characters and leaves "one|two".
    for (const auto &each : cases) {
        SCOPED_TRACE(each.before);
        start(each.before);
        press(each.key, each.flags);
        EXPECT_EQ(state(), each.after);
    }

    // Through a short line the caret keeps its column.
    start("four|<>a<>five");
    // No start between the two presses, as the column must last from one to the other: the caret
    // stands at column 1 behind "a", yet the second press takes it to column 4 of "five".
    press(VK_DOWN);
    press(VK_DOWN);
    EXPECT_EQ(state(), "four<>a<>five|");
    // Where words wrap, the end of one line is not the start of the next.
    start("o|ne two three");
    press(VK_END);
    EXPECT_EQ(state(), "one two |three");
    EXPECT_EQ(caretLine(), 0);
    press(VK_HOME);
    EXPECT_EQ(state(), "|one two three");
}

// The caret skips what is cut off, and a single deletion does not touch it: from 4, the end of
// what shows, Right goes to 9, behind the break, and Delete does nothing. A selection that reaches
// over the hidden part is deleted with it.
TEST_F(Keys, StayWhereLinesAreCutOff) {
    setSize(4, 10); // "1234" and "abcd" show
    static constexpr struct {
        const char *before;
        uint16_t key, flags;
        const char *after;
    } cases[] = {
        {"1234|567<>abcdef", VK_RIGHT, 0, "1234567<>|abcdef"},
        {"1234567<>|abcdef", VK_LEFT, 0, "1234|567<>abcdef"},
        {"1234567<>abcd|ef", VK_RIGHT, 0, "1234567<>abcd|ef"},
        {"1|234567<>abcdef", VK_RIGHT, control, "1234567<>|abcdef"},
        {"1|234567<>abcdef", VK_END, control, "1234567<>abcd|ef"},
        {"1234|567<>abcdef", VK_DELETE, 0, "1234|567<>abcdef"},
        {"1234567<>|abcdef", VK_BACK, 0, "1234567<>|abcdef"},
        {"123[4567<>|abcdef", VK_BACK, 0, "123|abcdef"},
        {"123|4567<>abcdef", VK_DELETE, 0, "123|567<>abcdef"},
        {"1234567<>abcde|f", VK_BACK, 0, "1234567<>abcde|f"},
        {"12|<>ab", VK_DELETE, 0, "12|ab"},
    };
    // Set before start, which replaces the whole text, so that the lines of each case are laid out
    // without wrapping.
    field->textFlags = textFlag::noWrap;
    for (const auto &each : cases) {
        SCOPED_TRACE(each.before);
        start(each.before);
        press(each.key, each.flags);
        EXPECT_EQ(state(), each.after);
    }
}

TEST_F(Keys, GoToLinesOfText) {
    setSize(4, 10); // the second of them takes two lines of the field
    start("one<>t[wo three<>fou|r");
    static constexpr struct {
        TextLinePlace place;
        const char *after;
    } cases[] = {
        {{2, 9}, "one<>two three|<>four"},  {{2, 10}, "one<>two three<>|four"}, // behind its end
        {{2, 11}, "one<>two three<>|four"},                                     // there is no such place
        {{1, 0}, "|one<>two three<>four"},  {{9, 0}, "one<>two three<>four|"},
    };
    Text text(call, *field);
    // "one<>" takes 5 characters, so the anchor behind "t" is 6. "two three<>" takes 11 more,
    // which puts "four" at 16 and the caret behind "fou" at 19. Lines count from 1, and by breaks
    // in the text, not by rows of the field.
    EXPECT_EQ(TextSelectionInfo(text), (SelectionInfo{.from = 6, .to = 19, .firstLine = 2, .lastLine = 3}));
    for (const auto &each : cases) {
        // A status from the place before must not carry over to this one.
        text.call.status = 0;
        const bool exists = CaretToTextLine(text, each.place);
        EXPECT_EQ(exists, each.place.offset != 11);
        EXPECT_EQ(state(text), each.after);
    }
}

TEST_F(Keys, Type) {
    start("one |");
    type("two\rthree");
    EXPECT_EQ(state(), "one two<>three|");
    // Return alone puts in both characters of a break, with shift only the second one, hence the
    // lone ">". Blank with shift and control becomes the blank at which no line ends, 0xA0.
    type("\r", shift);
    type(" ", shift | control);
    EXPECT_EQ(state(), "one two<>three>\xA0|");
    start("o[ne tw|o");
    type("x");
    EXPECT_EQ(state(), "ox|o");
    type("\x1B\x02\x7F"); // not characters
    EXPECT_EQ(state(), "ox|o");

    field->textFlags = textFlag::singleLine;
    setSize(5, 1);
    start("1234|");
    // Five letters fit and four are there: "5" goes in, "6" does not, and neither does the break,
    // as the field has a single line.
    type("56\r");
    EXPECT_EQ(state(), "12345|") << "what does not fit is refused";
}

TEST_F(Keys, PaintWhatIsTypedInOneGo) {
    const Window window = CreateWindow("STATIC", "", WS_VISIBLE, 0, 0, 100, 100, {}, {}, {}, nullptr);
    SetFocus(window);
    // Creating the window and giving it the focus may leave messages in the queue. They are worked
    // off first, so that the key posted below is the one that waits.
    Message message;
    while (PeekMessage(message, {}, 0, 0, PM_REMOVE)) DispatchMessage(message);
    const auto unpainted = [&] { return instanceOf(client)->textEdit->unpainted; };
    start("|");
    // Stays in the queue while type calls the text directly. It stands for a user who types faster
    // than the field paints.
    PostMessage(window, WM_KEYDOWN, 'A', 0);
    type("abcde");
    EXPECT_EQ(unpainted(), 5);
    type("fghijk");
    // Eleven characters have come by now. The count may reach ten; the eleventh has everything
    // painted and sets it back to 0, so the next one counts as 1.
    EXPECT_EQ(unpainted(), 0) << "ten at most";
    type("l");
    EXPECT_EQ(unpainted(), 1);
    PeekMessage(message, window, WM_KEYDOWN, WM_KEYDOWN, PM_REMOVE);
    // With no key waiting there is nothing to put off for, so this character is painted at once,
    // along with the one before.
    type("m");
    EXPECT_EQ(unpainted(), 0);
}

TEST_F(Keys, TypeInTheLookThatIsChosenOrWasDeleted) {
    const auto stylesOf = [&] {
        std::string styles;
        const Text text(call, *field);
        for (int i = 0; i < text.length(); ++i) {
            // Asks for one character at a time, so the merged format is that character's own look
            // and never a mix.
            const CommonFont font = TextMergeFormats(text, {i, i + 1});
            styles += font.font.style & fontStyle::bold ? 'B' : '.';
        }
        return styles;
    };
    start("one |two");
    {
        Text text(call, *field);
        EXPECT_TRUE(TextSetStyle(text, 1, 1));
        EXPECT_EQ(text.runs().size(), 1u) << "nothing is selected, so nothing changes";
    }
    type("xy");
    EXPECT_EQ(stylesOf(), "....BB...");
    // Both bold letters go, and with them the last bold text. Their look is still remembered for
    // what is typed in the same place, so "z" comes out bold.
    press(VK_BACK);
    press(VK_BACK);
    type("z");
    EXPECT_EQ(stylesOf(), "....B...");
    // Moving the caret drops the remembered look. The next "z" follows the blank at 3 and is
    // plain, while the bold one moves on to 5.
    press(VK_LEFT);
    type("z");
    EXPECT_EQ(stylesOf(), ".....B...") << "as the character before";
}

TEST_F(Keys, FollowWithTheMouse) {
    setSize(20, 4);
    start("|one two<>three, four<><>five");
    const auto down = [&](platform::Point point, uint16_t flags = 0) {
        Text text(call, *field);
        TextMouseDown(text, point, flags);
    };
    const auto drag = [&](platform::Point point) {
        Text text(call, *field);
        return TextMouseMove(text, point);
    };
    const auto up = [&](platform::Point point) {
        Text text(call, *field);
        TextMouseUp(text, point);
    };
    // The anchor is set here, between "th" and "ree", and stays through the drags and the click
    // with shift below; only the caret follows the mouse.
    down(at(2, 1));
    EXPECT_EQ(state(), "one two<>th|ree, four<><>five");
    EXPECT_EQ(drag(at(2, 0)), DragDirection::inside);
    EXPECT_EQ(state(), "on|e two<>th[ree, four<><>five");
    EXPECT_EQ(drag(at(2, 9)), DragDirection::forward);
    up(at(19, 2));
    EXPECT_EQ(state(), "one two<>th[ree, four<>|<>five");
    EXPECT_EQ(drag(at(0, 0)), DragDirection::inside) << "the button is up";
    down(at(3, 0), shift);
    EXPECT_EQ(state(), "one| two<>th[ree, four<><>five");
    up(at(3, 0));

    const auto doubleClick = [&](platform::Point point) {
        Text text(call, *field);
        TextDoubleClick(text, point);
    };
    doubleClick(at(1, 1));
    EXPECT_EQ(state(), "one two<>[three|, four<><>five");
    // After a double click the selection grows by whole words: column 8 lies inside "four", so all
    // of it is taken. When the drag goes to before the first word, the anchor changes to that
    // word's end, so "three" stays selected.
    drag(at(8, 1));
    EXPECT_EQ(state(), "one two<>[three, four|<><>five");
    drag(at(1, 0));
    EXPECT_EQ(state(), "|one two<>three[, four<><>five");
    up(at(1, 0));
    doubleClick({5 * character + 10, line + 10});
    EXPECT_EQ(state(), "one two<>three[,| four<><>five");
    up({5 * character + 10, line + 10});
    // The nearest caret position is already the one behind the word, but the letter under the
    // mouse decides, so "three" is picked and not the comma.
    doubleClick({5 * character - 10, line + 10}); // on the last half letter
    EXPECT_EQ(state(), "one two<>[three|, four<><>five");

    // Behind a line the last word is picked.
    start("|one two <>three, four.<><>five");
    setSize(11, 6);
    doubleClick(at(10, 0));
    EXPECT_EQ(state(), "one [two| <>three, four.<><>five");
    doubleClick(at(10, 1)); // wrapped
    EXPECT_EQ(state(), "one two <>[three|, four.<><>five");
    doubleClick(at(10, 2));
    EXPECT_EQ(state(), "one two <>three, [four|.<><>five");
    doubleClick(at(10, 3));
    EXPECT_EQ(state(), "one two <>three, four.<>|<>five") << "there is none";
    // Row 4 holds "five" and row 5 lies below the text, which counts as the last line.
    doubleClick(at(10, 5));
    EXPECT_EQ(state(), "one two <>three, four.<><>[five|");
    up(at(10, 5));
    setSize(20, 4);
    start("|one two<>three, four<><>five");

    // The text may change while the button is down.
    doubleClick(at(8, 1));
    {
        Text text(call, *field);
        EXPECT_TRUE(text.replace({0, text.length()}, "so", plain()));
    }
    drag(at(1, 0));
    EXPECT_EQ(state(), "[so|");
    up(at(1, 0));

    field->textFlags = textFlag::singleLine;
    start("|one two");
    down(at(2, 3)); // a field may be higher than its line
    EXPECT_EQ(state(), "on|e two");
}

TEST_F(Keys, ScrollWithTheCaret) {
    setSize(10, 3);
    start("|1<>2<>3<>4<>5<>6<>7<>8<>9");
    // Counts from 1, as the digits in the text do, so that the top line and the digit on the
    // caret's line can be compared directly.
    const auto top = [&] { return int{field->topLine} + 1; };
    const auto pressed = [&](uint16_t key) {
        press(key);
        const Text text(call, *field);
        const Line &there = LineAt(text, caretLine());
        EXPECT_EQ(IsRectEmpty(text.edit()->box), false) << "the caret shows";
        return std::pair(top(), text.characters()[static_cast<size_t>(there.start)] - '0');
    };
    for (int i = 2; i <= 3; ++i) EXPECT_EQ(pressed(VK_DOWN), std::pair(1, i));
    EXPECT_EQ(pressed(VK_DOWN), std::pair(2, 4));
    // A page is three lines: the top goes from 2 to 5 and the caret from 4 to 7, so it stays on
    // the last row.
    EXPECT_EQ(pressed(VK_NEXT), std::pair(5, 7)) << "the caret keeps its place in the field";
    EXPECT_EQ(pressed(VK_NEXT), std::pair(8, 9));
    press(VK_HOME, control);
    EXPECT_EQ(top(), 1);
    press(VK_END, control);
    EXPECT_EQ(top(), 7) << "the last page is full";
    EXPECT_EQ(pressed(VK_UP), std::pair(7, 8));
    EXPECT_EQ(pressed(VK_PRIOR), std::pair(5, 6));

    start("|1<>2<>3<>4<>5<>6<>7");
    EXPECT_EQ(pressed(VK_NEXT), std::pair(4, 4));
    EXPECT_EQ(pressed(VK_NEXT), std::pair(5, 7)) << "the last page is a full one";
    start("|1<>2<>3");
    EXPECT_EQ(pressed(VK_NEXT), std::pair(1, 3)) << "all can be seen already";
    {
        Text text(call, *field);
        EXPECT_FALSE(ScrollLineDown(text));
        TextMouseDown(text, at(0, 0), 0);
        // The move is evaluated first and its direction handed on, as for a button that is held
        // below the field. With three lines in three rows there is nowhere to scroll.
        TextMouseStillDown(text, TextMouseMove(text, at(1, 9)));
        TextMouseUp(text, at(1, 9));
    }
    EXPECT_EQ(top(), 1) << "nor does a drag move it away";
    start("|1<>2<>3<>4<>5<>6<>7<>8<>9");

    Text text(call, *field);
    TextSetSelection(text, 3, 6);
    TextSetSelection(text, text.length(), text.length() - 7);
    EXPECT_EQ(top(), 7) << "all that is selected fits";
    ScrollToLine(text, 0);
    EXPECT_FALSE(ScrollLineUp(text));
    EXPECT_FALSE(ScrollPageUp(text));
    EXPECT_TRUE(ScrollPageDown(text));
    EXPECT_EQ(top(), 4);
}

TEST_F(Keys, NeverLoseTheCaret) {
    constexpr uint8_t kinds[] = {0, textFlag::noWrap, textFlag::singleLine};
    constexpr std::string_view words[] = {"a", "bc ", "longer ", "\r", "d-e", " ", "\r\r"};
    constexpr uint16_t keys[] = {VK_LEFT, VK_RIGHT, VK_UP,   VK_DOWN, VK_HOME,
                                 VK_END,  VK_PRIOR, VK_NEXT, VK_BACK, VK_DELETE};
    // The seed settles the kind of field and, through the generator, the steps; the trace names
    // it, so a failing walk can be run again.
    for (unsigned seed = 0; seed < 60; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        const auto one = [&](const auto &of) { return of[random() % std::size(of)]; };
        field->textFlags = kinds[seed % 3];
        field->layoutFlags = seed % 3 == 2 ? layoutFlag::scrollsSideways : uint8_t{0};
        // Dividing by 3 first makes the alignment change independently of the kind: seeds 2, 5, 8
        // and 11 are all single lines, with alignments 0 to 3.
        field->alignment = seed % 3 == 1 ? textAlignment::left : static_cast<uint8_t>(seed / 3 % 4);
        setSize(3 + static_cast<int>(random() % 12), 1 + static_cast<int>(random() % 5));
        start("|");
        for (int step = 0; step < 120; ++step) {
            const unsigned what = random() % 10;
            if (what < 5) {
                type(one(words));
            } else if (what < 9) {
                press(one(keys),
                      static_cast<uint16_t>((random() % 4 ? 0 : shift) | (random() % 4 ? 0 : control)));
            } else {
                Text text(call, *field);
                const auto place = at(static_cast<int>(random() % 15), static_cast<int>(random() % 5));
                TextMouseDown(text, place, random() % 3 ? 0 : shift);
                TextMouseUp(text, place);
            }
            const Text text(call, *field);
            const TextEdit &edit = *text.edit();
            const Line &there = LineAt(text, edit.line);
            // Both ends are allowed, as a caret at a wrap may belong to either line. A failure
            // stops the walk, since later steps would start from a broken state.
            ASSERT_TRUE(there.start <= edit.caret && edit.caret <= there.end) << state(text);
            ASSERT_FALSE(IsRectEmpty(CaretRect(text, edit))) << state(text);
        }
    }
}

TEST_F(Keys, MoveALineSideways) {
    field->textFlags = textFlag::singleLine;
    field->layoutFlags |= layoutFlag::scrollsSideways;
    setSize(8, 1);
    start("|");
    const auto shown = [&] {
        const Text text(call, *field);
        const Line &there = LineAt(text, 0);
        // In a line that scrolls sideways its start is the first character that shows, not the
        // first of the text.
        return std::string(text.characters().substr(static_cast<size_t>(there.start), 8));
    };
    type("abcdefgh");
    EXPECT_EQ(shown(), "abcdefgh");
    type("i");
    EXPECT_EQ(shown(), "bcdefghi");
    press(VK_HOME);
    EXPECT_EQ(shown(), "abcdefgh");
    press(VK_END);
    EXPECT_EQ(shown(), "bcdefghi");
    // Takes the caret from 9 to 1. There it would stand at the very edge of "bcdefghi", so the
    // line has moved back and the letter before the caret can be seen.
    for (int i = 0; i < 8; ++i) press(VK_LEFT);
    EXPECT_EQ(shown(), "abcdefgh");
    EXPECT_EQ(state(), "a|bcdefghi");

    // A script may have put a line break there: what is behind it can't be seen.
    start("|one<>two");
    press(VK_END);
    type("s");
    EXPECT_EQ(state(), "ones|<>two");
    press(VK_RIGHT);
    EXPECT_EQ(state(), "ones|<>two");
}

TEST_F(Keys, ChooseFromLists) {
    field->textFlags = textFlag::noWrap | textFlag::list;
    setSize(10, 3);
    start("apple<>Banana<>berry<>cherry");
    const auto chosen = [&] {
        const Text text(call, *field);
        // First the line from which the keys start, then a colon and the selected lines, all
        // counted from 1. The two differ once several lines can be selected.
        std::string lines = std::to_string(text.edit()->line + 1) + ":";
        for (const int line : SelectedLines(text)) lines += " " + std::to_string(line + 1);
        return lines;
    };
    const auto click = [&](int row) {
        Text text(call, *field);
        TextMouseDown(text, at(1, row), 0);
        TextMouseUp(text, at(1, row));
    };
    // A letter goes to the next line that begins with it, whatever its case: from "apple" to
    // "Banana", and the second time on to "berry".
    type("b");
    EXPECT_EQ(chosen(), "2: 2");
    type("b");
    EXPECT_EQ(chosen(), "3: 3");
    press(VK_DOWN);
    EXPECT_EQ(chosen(), "4: 4");
    EXPECT_EQ(field->topLine, 1);
    click(0);
    EXPECT_EQ(chosen(), "2: 2");

    field->textFlags |= textFlag::multipleSelect;
    // With multiple selection an arrow key only moves the line; the blank then adds it to what is
    // selected, and a click on a selected line takes it out again.
    press(VK_UP);
    type(" ");
    EXPECT_EQ(chosen(), "1: 1 2");
    click(1);
    EXPECT_EQ(chosen(), "2: 1");
    Text text(call, *field);
    ListSetSelection(text, std::vector{1, 3, 9});
    EXPECT_EQ(shown(ListSelectionValue(text)), "2,4");
    field->textFlags &= static_cast<uint8_t>(~textFlag::multipleSelect);
    // With single selection only the first of the given lines is taken.
    ListSetSelection(text, std::vector{2, 3});
    EXPECT_EQ(SelectedLines(text), std::vector{2});
}

TEST_F(Keys, UndoBringsTheTextBack) {
    start("one |two");
    type("x");
    Text text(call, *field);
    EXPECT_TRUE(TextSetStyle(text, 1, 1));
    ASSERT_TRUE(
        TextRangeSetFormat(text, {0, 3}, {.what = FontChange::style, .font = {.style = fontStyle::bold}}));
    // Has to be taken before the text is erased, as it holds the characters, looks and caret that
    // are to come back.
    const UndoStep step = TextUndoStep(text, textChange::clear);
    text.erase({0, text.length()});
    ASSERT_TRUE(TextUndoApply(text, step));
    EXPECT_EQ(text.characters(), "one xtwo");
    EXPECT_EQ(text.edit()->caret, 5);
    EXPECT_EQ(TextMergeFormats(text, {0, 3}).font.style, fontStyle::bold);
    // The bold chosen at the caret above was meant for the next typed character; it must not get
    // into the text that undo puts back.
    EXPECT_EQ(TextMergeFormats(text, {3, 8}).font.style, 0);
}

} // namespace
} // namespace engine
