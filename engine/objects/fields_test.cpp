/*
 * Exercises fields as objects on a page, from single key and mouse messages up to long random runs
 * that are compared pixel by pixel. The fixture shows a client in a window and makes plain fields
 * ready for use; tests of record fields first point `layer` at the background and add the field
 * there. A test then acts, either by messages sent to the object or by calls made for a client,
 * and reads back words, properties, pixels or the log of drawing calls. What is drawn comes out
 * when the screens are synchronised, so tests do that before they start a log and again before
 * they read it.
 */
#include "data/commands.h"
#include "engine/display/view_test_fixture.h"
#include "engine/editing/undo.h"
#include "engine/objects/object_changes.h"
#include "engine/text/caret.h"
#include "engine/text/lines.h"
#include "engine/text/looks.h"
#include "engine/text/ranges.h"
#include "engine/values/lists.h"
#include "platform/input.h"
#include "platform/messages.h"

#include <algorithm>
#include <random>

namespace engine {
namespace {

// With the built-in font, each letter is 120 units wide and 240 high.
constexpr int letter = 120, line = 240;

class Fields : public PageTest {
protected:
    // The focus mode that lets the tests write in a field, sent along with 1 for a gained focus.
    static constexpr uint16_t edited = 2;

    Fields() {
        CDBSETIMAGEMEMORYMODEL(client, 2);
        window.show(client);
    }
    data::Field &field(const PageRect &bounds, std::string_view words, uint16_t border = fieldBorder::none) {
        auto &made = add<data::Field>(objectClass::Field, bounds);
        // Initialising comes first: it gives the field its default format and paragraph settings,
        // on which the border and the words then build.
        send(made, objectMessage::initialise);
        set(made, property::borderstyle, border);
        set(made, property::text, &words);
        return made;
    }
    void type(PageObject &field, std::string_view keys) {
        const Reference object(ReferenceFromObject(call, &field)); // as the program has it
        for (const char key : keys) CDBSENDVALUEEX(call, client, object, objectMessage::character, key);
    }
    // A quarter of a letter into the column and half way down the row, so a click puts the caret
    // before that letter: at(4, 0) is the point 510, 120.
    static MessageValue at(int column, int row) {
        return pack(column * letter + letter / 4, row * line + line / 2);
    }

    ViewWindow window{{400, 300}};
};

TEST_F(Fields, AreTypedInto) {
    PageObject &words = field({0, 0, 3000, 2000}, "One two\r\nthree");
    send(words, objectMessage::focus, 1, edited);
    // Column 4 stands before "two", so what is typed goes between the two words.
    send(words, objectMessage::buttonDown, at(4, 0));
    send(words, objectMessage::buttonUp, at(4, 0));
    type(words, "and ");
    EXPECT_EQ(wordsIn(words), "One and two\r\nthree");
    // Dragging from column 0 to column 5 of the second line selects "three". The typed 3 replaces
    // all of it, and Backspace then takes the 3 away, which leaves an empty second line.
    send(words, objectMessage::buttonDown, at(0, 1));
    send(words, objectMessage::mouseMove, at(5, 1));
    send(words, objectMessage::buttonUp, at(5, 1));
    type(words, "3");
    send(words, objectMessage::keyDown, platform::VK_BACK);
    EXPECT_EQ(wordsIn(words), "One and two\r\n");

    set(words, property::enabled, false);
    // The low word tells a disabled field from one that has taken the click, which answers 1.
    EXPECT_EQ(MessageValue(send(words, objectMessage::buttonDown, at(0, 0))).lo(), 0);
}

TEST_F(Fields, FindChunksInAPartOfTheirText) {
    PageObject &words = field({0, 0, 3000, 2000}, "One two\r\nthree four five");
    // An end of -1 stands for the end of the text. The part begins at the line feed at 8, so
    // "three" is its first word.
    TextChunk chunk{ChunkType::word, {8, -1}};
    // The low word asks for two chunks and the high word skips one: after "three" come "four" at
    // 15 and "five", which ends at 24. The answer is the number found.
    EXPECT_EQ(DispatchGet(call, &words, property::chunkFind, pack(2, 1), &chunk), 2);
    EXPECT_EQ(chunk.range, (TextRange{15, 24}));
    // The second line begins at 9, but the part ends at 12, so the line is cut there and just
    // "thr" is found.
    chunk = {ChunkType::line, {0, 12}};
    EXPECT_EQ(DispatchGet(call, &words, property::chunkFind, pack(1, 1), &chunk), 1);
    EXPECT_EQ(chunk.range, (TextRange{9, 12}));
}

TEST_F(Fields, KeepTheLooksOfWordsAndTakeThemBackByUndo) {
    PageObject &words = field({0, 0, 3000, 2000}, "One two");
    ASSERT_TRUE(CDBSETFOCUS(call, client, focusKind::onPage, uint32_t{words.id}, edited));
    constexpr uint16_t bold = 1, italic = 2;
    // Gives one digit each for the field, for characters 0 to 3 and for characters 5 to 8. With
    // bold as 1 and italic as 2, "001" says that the last word alone is bold.
    const auto styles = [&] { // of the field, and of its words
        const Text text(call, reinterpret_cast<data::Field &>(words));
        std::string all;
        for (const FontDescription &each : {TextDefaultFormat(text), TextMergeFormats(text, {0, 3}).font,
                                            TextMergeFormats(text, {5, 8}).font})
            all += std::to_string(each.style & fontStyle::attributes);
        return all;
    };
    const auto undo = [&] { CDBSENDUNDO(call, client, data::command::undo); };
    // The typed 1 moves "two" from 4 to 5, and gives the first undo below something that it must
    // leave alone.
    CDBSENDFOCUS(call, client, focusCommand::character, '1');
    CDBSETFOCUSPROP(call, client, property::caretRange, pack(5, 8)); // "two"
    CDBSETFOCUSPROP(call, client, property::selectionFormat, 0, pack(bold, 1));
    CDBSETFOCUSPROP(call, client, property::caretRange, pack(0, 0));
    EXPECT_EQ(styles(), "001");
    undo();
    EXPECT_EQ(styles(), "000");
    EXPECT_EQ(wordsIn(words), "1One two") << "what was typed before stays";
    // A second undo takes back the first, so the bold word returns.
    undo();
    EXPECT_EQ(styles(), "001");

    // A pixel is 15 units wide, as a letter of 120 units takes 8 pixels. The checked 240 by 200
    // pixels are thus 3600 by 3000 units and hold the whole field.
    PaintCheck check({240, 200});
    set(words, property::fontDescription, 0, pack(italic, 1));
    // The first word has no look of its own and turns italic with the field, while the bold one
    // stays at 1.
    EXPECT_EQ(styles(), "221") << "a word keeps its own look";
    EXPECT_EQ(check.wrongPixel(client), std::nullopt);
    undo();
    EXPECT_EQ(styles(), "001");
    EXPECT_EQ(check.wrongPixel(client), std::nullopt);

    // A style without attributes, set for three characters from 5, makes "two" equal to its field
    // again. From then on it has no look of its own to keep, and the next change of the field
    // reaches it.
    const FontChange plain{FontChange::style, {}};
    set(words, property::rangeStyle, pack(5, 3), &plain);
    set(words, property::fontDescription, 0, pack(italic, 1));
    EXPECT_EQ(styles(), "222") << "what was bold for a moment follows its field";
}

TEST_F(Fields, PaintOnlyWhatIsTyped) {
    PageObject &words = field({0, 0, 3000, 2400}, "One\r\ntwo\r\nthree\r\nfour");
    send(words, objectMessage::focus, 1, edited);
    // Column 3 is the end of "two", so the new letter pushes nothing along.
    send(words, objectMessage::buttonDown, at(3, 1));
    send(words, objectMessage::buttonUp, at(3, 1));
    // Paints what is still due from making and clicking the field, so that the log holds the work
    // for one letter alone.
    CDBSYNCSCREENS(call, client);
    const platform::DrawingLog log;
    type(words, "!");
    CDBSYNCSCREENS(call, client);
    // A letter takes 8 by 16 pixels, so each call may touch up to 384. A whole line of this field
    // is 200 by 16, or 3200, and would fail.
    constexpr int pixelsOfLetter = 8 * 16;
    for (const platform::DrawingCall &one : log.calls())
        EXPECT_LE(one.pixels, 3 * pixelsOfLetter) << one.name;
    // Without any call the loop above would pass with nothing checked.
    EXPECT_FALSE(log.calls().empty());
}

TEST_F(Fields, PaintTogetherWhatIsTypedFast) {
    PageObject &words = field({0, 0, 3000, 2400}, "One");
    ASSERT_TRUE(CDBSETFOCUS(call, client, focusKind::onPage, uint32_t{words.id}, edited));
    platform::SetFocus(window.window());
    CDBSYNCSCREENS(call, client);
    // The count is captured here, after the first painting, so the lambda tells how many paints
    // came later.
    const auto paints = [&, before = window.paints] { return window.paints - before; };
    // A key that still waits in the queue of the window holds back the painting of the letter
    // typed next.
    platform::PostMessage(window.window(), platform::WM_KEYDOWN, 'B', 0);
    CDBSENDFOCUS(call, client, focusCommand::character, 'a');
    EXPECT_EQ(paints(), 0) << "another key waits";
    // A script takes that key.
    platform::Message key;
    // With the key out of the queue nothing holds the painting back, and one paint has to show the
    // letter.
    PeekMessage(key, window.window(), platform::WM_KEYDOWN, platform::WM_KEYDOWN, platform::PM_REMOVE);
    CDBSYNCSCREENS(call, client);
    EXPECT_EQ(paints(), 1);
}

TEST_F(Fields, ScrollByTheirBar) {
    std::string words = "0";
    // Forty lines, of which a field 2400 units high has room for ten at the most, so there is
    // something to scroll.
    for (int i = 1; i < 40; ++i) words += "\r\n" + std::to_string(i);
    PageObject &list = field({0, 0, 2400, 2400}, words, fieldBorder::scrolling);
    // x is 2300 in a field 2400 wide, which lies on the bar at the right edge. The answer is the
    // high word read as a signed number: the new top line, or -1 if the text has not moved.
    const auto click = [&](int y) {
        const MessageValue point = pack(2300, y), answer = send(list, objectMessage::buttonDown, point);
        send(list, objectMessage::buttonUp, point);
        return static_cast<int16_t>(answer.hi());
    };
    EXPECT_EQ(click(2300), 1); // arrow down
    EXPECT_EQ(get(list, property::scroll), 1);
    EXPECT_GT(click(2000), 5); // page down
    EXPECT_EQ(click(400), 1);  // page up
    EXPECT_EQ(click(100), 0);
    EXPECT_EQ(click(100), -1); // there is nothing above

    // The thumb takes the text along when it is let go.
    send(list, objectMessage::buttonDown, pack(2300, 300));
    send(list, objectMessage::mouseMove, pack(2300, 1200));
    EXPECT_EQ(get(list, property::scroll), 0);
    send(list, objectMessage::buttonUp, pack(2300, 1200));
    // Half way down the bar stands for about half of the 40 lines. The tolerance leaves room for
    // the arrows and for the size of the thumb.
    EXPECT_NEAR(static_cast<int>(get(list, property::scroll)), 20, 4);
}

TEST_F(Fields, LetReadersChooseFromLists) {
    constexpr uint16_t singleSelect = 1905, multiSelect = 1906;
    PageObject &list = field({0, 0, 2400, 2400}, "a\r\nb\r\nc");
    set(list, property::fieldtype, multiSelect);
    // Becoming a list is enough to make the field react to clicks; nothing here sets `activated`.
    EXPECT_EQ(get(list, property::activated), 1);
    send(list, objectMessage::focus, 1, edited);
    // Collects the numbers of the chosen lines, which count from 1.
    const auto chosen = [&] {
        std::vector<int> lines;
        const Value all(static_cast<uint32_t>(get(list, property::selectedtextlines)));
        for (uint32_t i = 0; i < STACKGETSIZE(call, all); ++i)
            lines.push_back(STACKELEMENT(call, all, i).integer());
        return lines;
    };
    // A pixel on a stroke of the "a" in the first line: black while the line is plain, and white
    // once the line is chosen and its colours are reversed.
    const auto ink = [&] { // in the first letter
        CDBSYNCSCREENS(call, client);
        return platform::screenSurface().pixel(3, 8);
    };
    EXPECT_EQ(ink(), 0u);
    for (const int row : {0, 2}) {
        send(list, objectMessage::buttonDown, at(0, row));
        send(list, objectMessage::buttonUp, at(0, row));
    }
    EXPECT_EQ(chosen(), (std::vector<int>{1, 3}));
    EXPECT_EQ(ink(), 0xFFFFFFu) << "the line is black now";
    set(list, property::fieldtype, singleSelect);
    // Changing the kind of list drops the choice instead of keeping a part of it.
    EXPECT_EQ(chosen(), std::vector<int>());
    set(list, property::textalignment, textAlignment::center); // lists stay at the left
    EXPECT_EQ(get(list, property::textalignment), textAlignment::left);
}

TEST_F(Fields, HaveOtherWordsOnEachPageOfTheirBackground) {
    // Objects are added to `layer`, and a record field belongs on the background, not on the page.
    layer = LayerPointer(threadOf(client)->page->background);
    auto &name = add<data::Field>(objectClass::RecordField, PageRect{0, 0, 2400, 480});
    send(name, objectMessage::initialise);
    DispatchSend(call, &*book().record, objectMessage::newPage, layer->reference.number(), 1);
    // Entering the client afterwards makes its new page the one that the context holds, and the
    // words of a record field are read from there.
    const auto turnTo = [&](int position) {
        CDBVIEWPAGE(call, client, pageKind::position, position);
        CdbEnterClient(call, client, ClientKind::instance);
    };
    const std::string_view words[] = {"Ann", "Bill"};
    // Each page starts without words, also the second one after the first has been filled.
    for (const int position : {0, 1}) {
        turnTo(position);
        EXPECT_EQ(wordsIn(name), "");
        set(name, property::text, &words[position]);
    }
    for (const int position : {0, 1}) {
        // The log starts before the page is turned, so it catches the words of that page as they
        // are painted.
        const platform::DrawingLog log;
        turnTo(position);
        CDBSYNCSCREENS(call, client);
        EXPECT_EQ(wordsIn(name), words[position]);
        EXPECT_TRUE(std::ranges::any_of(
            log.calls(), [&](const platform::DrawingCall &one) { return one.text == words[position]; }));
    }

    // A change is painted, also when somebody has looked at another page meanwhile.
    turnTo(0);
    const LayerPointer first(threadOf(client)->page);
    turnTo(1);
    CDBSYNCSCREENS(call, client);
    // The context is moved to the first page while the window goes on showing the second. Reading
    // the words there must not keep the later change from being painted in the window.
    Layer *const shown = std::exchange(context().page, first.get());
    EXPECT_EQ(wordsIn(name), "Ann");
    context().page = shown;
    const platform::DrawingLog log;
    const std::string_view other = "Bob";
    set(name, property::text, &other);
    CDBSYNCSCREENS(call, client);
    EXPECT_TRUE(std::ranges::any_of(log.calls(),
                                    [&](const platform::DrawingCall &one) { return one.text == other; }));

    // Without a page there are no words.
    CDBVIEWBKGND(call, client);
    CdbEnterClient(call, client, ClientKind::instance);
    EXPECT_EQ(wordsIn(name), "");
    // Setting the words succeeds although there is no page to take them. The check after turning
    // back shows that "Bob" was not touched.
    EXPECT_TRUE(set(name, property::text, &words[0]));
    EXPECT_TRUE(set(name, property::borderstyle, fieldBorder::inset));
    turnTo(1);
    EXPECT_EQ(wordsIn(name), "Bob");
}

// Two windows of one background, each with a page of its own.
TEST_F(Fields, ShowTwoPagesOfTheirBackgroundAtOnce) {
    constexpr uint16_t wordWrap = 1902, singleSelect = 1905;
    layer = LayerPointer(threadOf(client)->page->background);
    // The field is four lines high and the texts below have six and five, so either of them can
    // scroll.
    auto &list = add<data::Field>(objectClass::RecordField, PageRect{0, 0, 2400, 4 * line});
    send(list, objectMessage::initialise);
    set(list, property::fieldtype, singleSelect);
    DispatchSend(call, &*book().record, objectMessage::newPage, layer->reference.number(), 1);
    CDBSETIMAGEMEMORYMODEL(client, 1); // one bitmap for all, whose pixels can be moved
    // The second window stands right beside the first, at 400, which lets one check of 800 by 300
    // pixels cover both.
    ViewWindow beside({400, 300}, {400, 0});
    const Client other = CDBCLONEINSTANCE(call, client, {});
    CDBVIEWPAGE(call, other, pageKind::last);
    beside.show(other);
    PaintCheck check({800, 300});

    // The client is entered first, because the choice goes to the page that this client shows.
    const auto choose = [&](Client window, int row) {
        CdbEnterClient(call, window, ClientKind::instance);
        const Value chosen[] = {Value::integer(row)};
        set(list, property::selectedtextlines, ValuesToList(call, chosen).word);
    };
    const auto chosenIn = [&](Client window) {
        CdbEnterClient(call, window, ClientKind::instance);
        const Value chosen(static_cast<uint32_t>(get(list, property::selectedtextlines)));
        // No choice comes back as the null value, which is no list to take an element from. Lines
        // count from 1, so 0 is free to stand for it.
        return chosen == nullValue ? 0 : STACKELEMENT(call, chosen, 0).integer();
    };
    const std::string_view letters = "a\r\nb\r\nc\r\nd\r\ne\r\nf", numbers = "1\r\n2\r\n3\r\n4\r\n5";
    CdbEnterClient(call, client, ClientKind::instance);
    set(list, property::text, &letters);
    choose(client, 2);
    // Checked after each change and over both windows, so that a change painted into the wrong one
    // shows up too.
    EXPECT_EQ(check.wrongPixel(client), std::nullopt);
    CdbEnterClient(call, other, ClientKind::instance);
    set(list, property::text, &numbers);
    choose(other, 3);
    EXPECT_EQ(check.wrongPixel(client), std::nullopt);
    EXPECT_EQ(chosenIn(client), 2);
    EXPECT_EQ(chosenIn(other), 3);

    // Both are laid out anew when the field changes.
    set(list, property::borderstyle, fieldBorder::scrolling);
    EXPECT_EQ(check.wrongPixel(client), std::nullopt);
    EXPECT_EQ(chosenIn(client), 2);
    EXPECT_EQ(chosenIn(other), 3);

    // What moves in one window stays in the other, and nothing is chosen in a text.
    set(list, property::fieldtype, wordWrap);
    EXPECT_EQ(check.wrongPixel(client), std::nullopt);
    set(list, property::scroll, 1);
    EXPECT_EQ(check.wrongPixel(client), std::nullopt);
    set(list, property::fieldtype, singleSelect);
    // The field was a text in between, and the choice is gone on both pages, not just on the one
    // that was entered last.
    EXPECT_EQ(chosenIn(client), 0);
    EXPECT_EQ(chosenIn(other), 0);

    // The second client is taken down in steps: first its view, then its file, and then the
    // instance itself.
    CDBVIEWNONE(call, other);
    CDBFILECLOSE(call, other, true);
    CDBDESTROYINSTANCE(call, other);
}

TEST_F(Fields, AreLaidOutAnewWhenTheyComeBackToTheirBackground) {
    const LayerPointer background(threadOf(client)->page->background);
    layer = background;
    // Two fields are needed: while `notes` is away, reading the words of `other` makes the page
    // deal with its texts without it.
    auto &notes = add<data::Field>(objectClass::RecordField, PageRect{0, 0, 2400, 4 * line});
    auto &other = add<data::Field>(objectClass::RecordField, PageRect{0, 1200, 2400, 2400});
    for (data::Field *field : {&notes, &other}) send(*field, objectMessage::initialise);
    CdbEnterClient(call, client, ClientKind::instance);
    const std::string_view words = "a\r\nb\r\nc";
    set(notes, property::text, &words);
    CDBSYNCSCREENS(call, client);

    DispatchSend(call, background->record, objectMessage::removeObject, placeOf(notes));
    CDBSYNCSCREENS(call, client);
    EXPECT_EQ(wordsIn(other), "");
    // The object goes back to the place it had, and its words have to be laid out again without
    // any change to the text.
    DispatchSend(call, background->record, objectMessage::insertObject, 0, placeOf(notes));
    const Text text(call, notes);
    // The last line must reach the end of the text; lines left over from before the removal, or
    // none at all, would not.
    EXPECT_EQ(LineAt(text, LineCount(text) - 1).end, text.length());
}

TEST_F(Fields, ComeBackByUndoWithTheirWords) {
    const LayerPointer background(threadOf(client)->page->background);
    layer = background;
    auto &notes = add<data::Field>(objectClass::RecordField, PageRect{0, 0, 2400, 4 * line});
    auto &other = add<data::Field>(objectClass::RecordField, PageRect{0, 1200, 2400, 2400});
    CdbEnterClient(call, client, ClientKind::instance);
    const std::string_view words = "Ann";
    set(notes, property::text, &words);

    const uint32_t id = notes.id;
    // Unlike a bare removeObject message, this removal can be undone, and undo has to bring back
    // words that lie on the page and not in the field.
    ASSERT_TRUE(RemoveObjects(call, *background, {&id, 1}));
    EXPECT_EQ(wordsIn(other), ""); // the page looks for texts without a field now
    CDBSENDUNDO(call, client, data::command::undo);
    EXPECT_EQ(wordsIn(notes), words);
}

TEST_F(Fields, MoveTheirPixelsWhenTheyScroll) {
    // Each of the ten lines is a digit, so the logged text tells which lines were drawn. Five of
    // them fit.
    PageObject &words = field({0, 0, 2400, 5 * line}, "0\r\n1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7\r\n8\r\n9");
    const std::string_view face = "Arial"; // heavy letters may reach into the next line
    set(words, property::fontface, &face);
    // The first synchronising paints what is still due, so the log holds the scrolling alone. A
    // moved block is noted as "moved", and other calls add their text.
    const auto scrollTo = [&](int top) {
        CDBSYNCSCREENS(call, client);
        const platform::DrawingLog log;
        set(words, property::scroll, top);
        CDBSYNCSCREENS(call, client);
        std::string drawn;
        for (const platform::DrawingCall &one : log.calls())
            drawn += one.name == std::string("ScrollDC") ? "moved " : one.text;
        return drawn;
    };
    EXPECT_EQ(scrollTo(1), "moved 5");
    EXPECT_EQ(scrollTo(3), "moved 67");
    EXPECT_EQ(scrollTo(2), "moved 2");
    add(objectClass::Rectangle, PageRect{300, 300, 600, 600}); // covers a part
    // The rectangle lies over the field, and moving pixels would drag its image along. All five
    // visible lines are drawn instead.
    EXPECT_EQ(scrollTo(3), "34567");
}

TEST_F(Fields, KeepTheirMarksWhenWhatLiesBelowChanges) {
    // The right edge of `below` lies at pixel 65, within the area of `words`, so a new colour
    // damages a part of the selected text and not all of it.
    PageObject &below = field({0, 0, 15 * 65, 2400}, "below"),
               &words = field({200, 200, 2900, 2400}, "Some more words that are selected");
    set(below, property::drawdirect, true);
    set(words, property::drawtextdirect, true);
    send(words, objectMessage::focus, 1, edited);
    PaintCheck check({240, 200});
    // Each round takes one letter from the start of the selection and gives the field below a new
    // colour, 0xC0C000 and then 0xC0C014. The reversed letters must come out right after both.
    for (int from = 0; from < 10; ++from) {
        set(words, property::caretRange, pack(from, 30));
        EXPECT_EQ(check.wrongPixel(client), std::nullopt);
        set(below, property::fillColor, 0xC0C000 + 20 * from);
        EXPECT_EQ(check.wrongPixel(client), std::nullopt) << from;
    }
}

// Whatever is done in a field, painting the damage leaves what painting all would leave.
TEST_F(Fields, ShowEachStepAsIfAllWerePainted) {
    // Lines of one to eight characters, so that moving up and down meets ends at different
    // columns.
    std::string lines = "0";
    for (int i = 1; i < 40; ++i)
        lines += "\r\n" + std::string(static_cast<size_t>(i % 7), 'a') + std::to_string(i);
    PageObject &words = field({200, 200, 2900, 2400}, lines);
    send(words, objectMessage::focus, 1, edited);
    PaintCheck check({240, 200});
    // The fixed seed repeats the same steps in each run, so a failing step number can be reached
    // again.
    std::mt19937 random(1);
    int moves = 0;
    for (int step = 0; step < 2000; ++step) {
        // VK_DOWN stands twice to let the caret drift down through the text, where scrolling is
        // needed.
        constexpr uint16_t keys[] = {platform::VK_UP,    platform::VK_DOWN, platform::VK_DOWN,
                                     platform::VK_PRIOR, platform::VK_NEXT, platform::VK_RIGHT,
                                     platform::VK_BACK};
        const int number = static_cast<int>(random() % 30);
        const platform::DrawingLog log;
        // Eleven of the 17 values have a case of their own; the other six press a key.
        switch (random() % 17) {
        case 0: type(words, "x"); break;
        case 1: type(words, "\r"); break;
        case 2:
        case 3: {
            // Each row gives a property, its first value and how many values there are: for
            // fieldtype a number of 13 sets 1902 + 13 % 5, which is 1905.
            constexpr struct {
                uint16_t property;
                int first, count;
            } looks[] = {{property::borderstyle, 0, 6},      {property::baselines, 0, 2},
                         {property::fieldtype, 1902, 5},     {property::textalignment, 0, 4},
                         {property::useWindowsColors, 0, 2}, {property::drawtextdirect, 0, 2},
                         {property::transparent, 0, 2}};
            const auto &look = looks[random() % std::size(looks)];
            set(words, look.property, look.first + number % look.count);
            break;
        }
        case 4: set(words, property::fillColor, number * 0x50505); break;
        case 5:
            send(words, objectMessage::buttonDown, at(2 + number % 9, 2));
            send(words, objectMessage::mouseMove, at(9, 2 + number % 9));
            send(words, objectMessage::buttonUp, at(9, 2 + number % 9));
            break;
        case 6:
        case 7:
        // Goes on by up to two lines, a short way for which pixels can be moved, while the next
        // case may jump anywhere in the first 30 lines.
        case 8: set(words, property::scroll, get(words, property::scroll) + number % 3); break;
        case 9: set(words, property::scroll, number); break;
        case 10: CDBSENDUNDO(call, client, data::command::undo); break;
        default: send(words, objectMessage::keyDown, keys[random() % std::size(keys)]);
        }
        // About a third of the steps are left unpainted, so the damage of several must add up
        // rightly before the next check.
        if (random() % 3 == 0) continue; // several steps at once
        CDBSYNCSCREENS(call, client);
        moves += std::ranges::any_of(log.calls(), [](const platform::DrawingCall &one) {
            return one.name == std::string("ScrollDC");
        });
        // Stops at the first wrong pixel, since the steps after it would start from a wrong
        // picture.
        ASSERT_FALSE(check.wrongPixel(client)) << "step " << step;
    }
    // Makes sure that the run has really moved pixels and did not pass by painting everything
    // afresh.
    EXPECT_GT(moves, 10);
}

TEST_F(Fields, LineUpNumbersByTheDecimalCharacterOfTheirView) {
    data::Field &numbers = field({0, 0, 5000, 1000}, "\t1,25");
    set(numbers, property::tabspacing, 2000);
    set(numbers, property::tabtype, 1);
    // Gives the x of the first character behind the tab.
    const auto start = [&] { return PositionToX(Text(call, numbers), 0, 1); };
    const int before = start();
    CDBDISPLAYSTATE(call, client, displayState::decimalCharacter, ',');
    // Before, all four characters of "1,25" stand in front of the tab stop. With the comma as
    // decimal character just the 1 does, so the number starts three letters further to the right.
    EXPECT_EQ(start() - before, 3 * letter) << "what follows the comma may stand behind the tab stop";
}

TEST_F(Fields, ArePaintedOnce) {
    field({0, 0, 2400, 2400}, "One\r\ntwo", fieldBorder::scrolling);
    // The first call paints the new field; the second, under the log, must find nothing left to
    // do.
    CDBSYNCSCREENS(call, client);
    const platform::DrawingLog log;
    CDBSYNCSCREENS(call, client);
    EXPECT_TRUE(log.calls().empty());
}

// Each grows beyond its place in turn, and the others lie in its way.
TEST_F(Fields, UseAllRoomOfTheirPageForLongTexts) {
    std::pair<data::Field *, std::string> fields[3];
    for (auto &[field, words] : fields) field = &add<data::Field>(objectClass::Field, {0, 0, 5000, 5000});
    size_t length = 0;
    // The fields take turns with 100 letters each until the page has no more room, so none of them
    // can grow at the end of the page undisturbed.
    for (size_t round = 0; !call.status; ++round) {
        auto &[field, words] = fields[round % 3];
        const std::string more(100, static_cast<char>('a' + round % 26));
        Text text(call, *field);
        if (!text.insert(text.length(), more, {0, plainFormat, {}, 0, 0})) break;
        // The expected words grow after an insertion has succeeded. The one that fails is left
        // out, so the comparison at the end also shows that a refused insertion leaves the text
        // whole.
        words += more;
        length += more.size();
    }
    EXPECT_EQ(call.status, status::recordTooLarge);
    // More than 620 rounds must have succeeded, so little room may be lost to the gaps left by
    // growing texts.
    EXPECT_GT(length, 62000u);
    for (const auto &[field, words] : fields) EXPECT_EQ(Text(call, *field).characters(), words);
}

} // namespace
} // namespace engine
