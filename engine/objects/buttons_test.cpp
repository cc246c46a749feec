/*
 * Drives real buttons on a page with messages and property sets, then reads the outcome from
 * properties, from a log of drawing calls or from screen pixels. The fixture shows the page in a
 * window and makes the buttons. Painting is deferred, so a test that looks at the screen first
 * brings it up to date with CDBSYNCSCREENS, and again after the change. The last test makes random
 * changes and compares partial painting with full painting.
 */
#include "engine/display/view_test_fixture.h"
#include "engine/text/formats.h"
#include "engine/values/lists.h"
#include "platform/surface.h"

#include <random>

namespace engine {
namespace {

namespace border { // keywords of property borderstyle
// The numbers have gaps, and 2 is not among them: AreCheckedByTheirStyle sets it and expects a
// refusal.
constexpr uint16_t rectangle = 0, none = 1, shadowed = 3, rounded = 9, checkBox = 10, radioButton = 11,
                   pushButton = 12, checkBox3D = 13, radioButton3D = 14, label = 23;
}

class Buttons : public PageTest {
protected:
    Buttons() {
        CDBSETIMAGEMEMORYMODEL(client, 2);
        window.show(client);
    }
    data::Button &button(const PageRect &bounds, std::string_view caption,
                         uint16_t borderstyle = border::pushButton) {
        // Text properties take the address of a string_view, number properties the number itself;
        // that is why the caption is passed with & and the border without.
        auto &made = add<data::Button>(objectClass::Button, bounds);
        send(made, objectMessage::initialise);
        set(made, property::caption, &caption);
        set(made, property::borderstyle, borderstyle);
        return made;
    }

    // What a change lets be written, drawn and copied on the page.
    std::vector<std::string> paintedAfter(const std::function<void()> &change) {
        // The first synchronising paints what was still waiting, so that the log holds the effect
        // of the change alone. The second one must run while the log exists, because the drawing
        // happens there and not in the change.
        CDBSYNCSCREENS(call, client);
        const platform::DrawingLog log;
        change();
        CDBSYNCSCREENS(call, client);
        std::vector<std::string> texts;
        // Calls without text, such as those for lines and grounds, are left out, so a test can
        // compare captions alone.
        for (const platform::DrawingCall &one : log.calls())
            if (!one.text.empty()) texts.push_back(one.text);
        return texts;
    }

    // A pixel is 15 page units here, so the window shows 6900 by 6300 units, more than the largest
    // bounds that a test uses.
    ViewWindow window{{460, 420}};
};

TEST_F(Buttons, ShowWhatFitsOfTheirCaption) {
    // With the built-in font, each letter is 120 units wide and 240 high.
    struct Case {
        std::string_view caption;
        int width, height;
        uint16_t border;
        int overflow;
    };
    constexpr int frame = 30 - 15; // both sides, less the pixel at the right
    // "OK" needs 2 * 120 = 240 units and the frame 15, so 255 fits and 254 gives 1. A single &
    // takes no room, while && is drawn as one letter: "R&&D" needs 3 * 120 = 360. A height of 200
    // is less than the 240 of a letter and gives 2. A check box needs 195 + 60 more for its mark,
    // and an empty caption fits even where no letter would.
    const Case cases[] = {
        {"OK", 240 + frame, 300, border::rectangle, 0},
        {"OK", 239 + frame, 300, border::rectangle, 1},
        {"&OK", 240 + frame, 300, border::rectangle, 0},
        {"R&&D", 360 + frame, 300, border::rectangle, 0},
        {"R&&D", 240 + frame, 300, border::rectangle, 1},
        {"OK&", 240 + frame, 300, border::rectangle, 0},
        {"&OK", 900, 200, border::rectangle, 2},
        {"OK", 240 + frame, 300, border::label, 1},
        {"OK", 240 + 195 + 60 + frame, 300, border::checkBox, 0},
        {"OK", 239 + 195 + 60 + frame, 300, border::checkBox, 1},
        {"", 100, 100, border::pushButton, 0},
    };
    for (const Case &one : cases) {
        // The buttons pile up at the same place, which does no harm: each is asked at once,
        // without a paint in between.
        auto &made = button({0, 0, one.width, one.height}, one.caption, one.border);
        EXPECT_EQ(get(made, property::textoverflow), one.overflow) << one.caption << ' ' << one.width;
    }
}

TEST_F(Buttons, HaveTheGroundOfTheirStyle) {
    constexpr int white = 0xFFFFFF, red = 0xFF;
    auto &made = button({0, 0, 900, 300}, "Sound");
    // The colour of the face is read and kept, since the test needs to know just that it differs
    // from white and comes back with the push button.
    const int64_t face = get(made, property::fillColor);
    EXPECT_NE(face, white);
    set(made, property::borderstyle, border::checkBox);
    EXPECT_EQ(get(made, property::fillColor), white);
    set(made, property::borderstyle, border::pushButton);
    EXPECT_EQ(get(made, property::fillColor), face);
    set(made, property::fillColor, red);
    set(made, property::borderstyle, border::checkBox);
    EXPECT_EQ(get(made, property::fillColor), red) << "unless it has got another one";
}

TEST_F(Buttons, AreCheckedByTheirStyle) {
    auto &made = button({0, 0, 900, 300}, "Sound");
    set(made, property::checked, true); // is kept, but cannot be seen
    // A push button keeps the value but does not toggle it, so it stays 1. The change to a check
    // box then starts unchecked, whatever was kept before.
    EXPECT_EQ(get(made, property::checked), 1);
    set(made, property::toggleChecked, 0);
    EXPECT_EQ(get(made, property::checked), 1);
    set(made, property::borderstyle, border::checkBox);
    EXPECT_EQ(get(made, property::checked), 0);
    // The caption has no & and the letter comes in lower case; still the box gets checked, and its
    // caption is drawn exactly once.
    EXPECT_EQ(paintedAfter([&] { send(made, objectMessage::mnemonic, 's'); }),
              (std::vector<std::string>{"Sound"}));
    EXPECT_EQ(get(made, property::checked), 1);
    // A refused border returns false, leaves its reason in the status of the call and keeps the
    // old border.
    EXPECT_FALSE(set(made, property::borderstyle, 2));
    EXPECT_EQ(call.status, status::valueNotAllowed);
    EXPECT_EQ(get(made, property::borderstyle), border::checkBox);
}

TEST_F(Buttons, ArePressedWithoutChangingTheBook) {
    auto &made = button({0, 0, 900, 300}, "OK");
    CDBSYNCSCREENS(call, client);
    // Reads the screen anew at each call, two pixels inside the corner, where the edge of the
    // button changes when it is pressed. `raised` keeps the first reading for comparison.
    const auto corner = [] { return platform::screenSurface().pixel(2, 2); };
    const auto raised = corner();
    set(made, property::pressed, true, this);
    CDBSYNCSCREENS(call, client);
    EXPECT_EQ(get(made, property::invert), 1);
    EXPECT_NE(corner(), raised);
    set(made, property::pressed, false);
    set(made, property::enabled, false);
    set(made, property::pressed, true, this);
    // The button was released before it was disabled; otherwise the 0 here would not show that a
    // disabled button refuses to be pressed.
    EXPECT_EQ(get(made, property::invert), 0);
}

TEST_F(Buttons, HaveFontsOfTheirBook) {
    auto &made = button({0, 0, 900, 300}, "OK");
    const Value words = VALUENEWSTACK(call);
    STACKPUSHONE(call, words, Value::keyword(keywordType::fontStyle, 1));
    STACKPUSHONE(call, words, Value::keyword(keywordType::fontStyle, 2));
    EXPECT_TRUE(set(made, property::fontstyle, words.word));
    EXPECT_TRUE(set(made, property::fontsize, 12));
    const std::string_view face = "Arial";
    EXPECT_TRUE(set(made, property::fontface, &face));

    FontDescription font{};
    get(made, property::fontDescription, &font);
    EXPECT_EQ(font.style & fontStyle::attributes, fontStyle::bold | fontStyle::italic);
    // A size of 12 becomes 12 * 20 = 240 units. As in Windows fonts, a negative height measures
    // the letters without the leading above them.
    EXPECT_EQ(font.height, -240);
    std::string named;
    get(made, property::fontface, &named);
    EXPECT_EQ(named, face);
    const Value list(static_cast<uint32_t>(get(made, property::fontstyle)));
    ASSERT_EQ(STACKGETSIZE(call, list), 2u);
    EXPECT_EQ(STACKELEMENT(call, list, 0).keywordNumber(), 1);

    // The list still holds 1 and 2, so it is now 1, 2, 7: one keyword that does not fit makes the
    // whole list fail.
    STACKPUSHONE(call, words, Value::keyword(keywordType::fontStyle, 7)); // no room for lowered letters
    EXPECT_FALSE(set(made, property::fontstyle, words.word));
    EXPECT_EQ(call.status, status::valueNotAllowed);
}

TEST_F(Buttons, TakeTheFrameOfTheFocusAlong) {
    auto &made = button({0, 0, 900, 300}, "OK");
    platform::Rect frame;
    const auto answer = instanceOf(client)->notify;
    // Listens in on the notifications and hands each one to the former receiver. The function
    // refers to locals of this test, so the former one must be put back before they end.
    instanceOf(client)->notify = [&](const Event &event) {
        if (event.number == event::focusRectangle) frame = *event.argument.to<platform::Rect>();
        return answer(event);
    };
    constexpr uint16_t hasKeyboard = 2, isShown = 1;
    CDBSETFOCUS(call, client, focusKind::onPage, uint32_t{made.id}, hasKeyboard);
    EXPECT_GT(frame.width(), 16);
    // The button ends at 900 / 15 = 60 pixels, and the frame may not reach beyond it.
    EXPECT_LT(frame.right, 61);

    const platform::Rect before = frame;
    send(made, objectMessage::moveBy, 300, 150);
    CDBSYNCSCREENS(call, client);
    // 300 and 150 units are 20 and 10 pixels.
    EXPECT_EQ(frame.topLeft(), platform::Point(before.left + 20, before.top + 10));
    const std::string_view caption = "Cancel";
    set(made, property::caption, &caption);
    CDBSYNCSCREENS(call, client);
    EXPECT_GT(frame.width(), before.width());

    CDBSETFOCUS(call, client, focusKind::same, {}, isShown); // in a window that waits
    EXPECT_TRUE(IsRectEmpty(frame));
    instanceOf(client)->notify = answer;
}

// Whatever is set, painting the damage leaves what painting all would leave.
TEST_F(Buttons, ShowEachChangeAsIfAllWerePainted) {
    // Lies behind the buttons, so that a button which shrinks, moves or hides must bring back more
    // than an empty page.
    add(data::objectClass::Ellipse, PageRect{200, 200, 3000, 2000});
    // The second button overlaps both others, so a change of one also has to repaint its
    // neighbours in the right order.
    data::Button *const buttons[] = {&button({300, 300, 1500, 800}, "&First"),
                                     &button({1200, 600, 2400, 1200}, "Second"),
                                     &button({600, 1000, 1800, 1500}, "Third && last")};
    PaintCheck check({240, 160});
    constexpr uint16_t borders[] = {border::rectangle, border::none,      border::shadowed,
                                    border::rounded,   border::checkBox,  border::radioButton3D,
                                    border::label,     border::pushButton};
    constexpr uint16_t switches[] = {property::invert, property::enabled, property::checked,
                                     property::visible, property::useWindowsColors};
    // The seed is fixed and the numbers are used without a distribution, so a step that fails
    // comes again at the same number.
    std::mt19937 random(1);
    for (int step = 0; step < 300; ++step) {
        data::Button &one = *buttons[random() % std::size(buttons)];
        const int number = static_cast<int>(random() % 30);
        // Takes 0 to 15 of the 16 letters, so the empty caption occurs too.
        const std::string_view caption = std::string_view("A longer caption").substr(0, random() % 16);
        switch (random() % 8) {
        case 0: set(one, property::borderstyle, borders[random() % std::size(borders)]); break;
        case 1: set(one, property::captionPosition, number % 6); break;
        case 2: set(one, property::caption, &caption); break;
        case 3: set(one, property::fontsize, 6 + number % 14); break;
        // The largest is 29 * 0x80505, which still fits in the 24 bits of a colour.
        case 4: set(one, property::fillColor, number * 0x80505); break;
        // Moves by whole pixels: -30 to 30 units sideways, -15 to 15 down.
        case 5: send(one, objectMessage::moveBy, (number % 5 - 2) * 15, (number % 3 - 1) * 15); break;
        default: set(one, switches[random() % std::size(switches)], number % 2);
        }
        // About a third of the steps go unchecked, so that their damage gathers with that of the
        // next ones.
        if (random() % 3 == 0) continue; // several steps at once
        ASSERT_FALSE(check.wrongPixel(client)) << "step " << step;
    }
}

} // namespace
} // namespace engine
