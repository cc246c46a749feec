/*
 * Fills a text with hotwords up to the limit and checks that one more is refused.
 */
#include "engine/text/hotwords.h"

#include "engine/text/text_focus.h"
#include "engine/text/text_test_fixture.h"

namespace engine {
namespace {

class HotwordsTest : public TextTest {};

TEST_F(HotwordsTest, AreNoMoreThanATextCanCount) {
    EXPECT_TRUE(CdbEnterClient(call, client, ClientKind::any));
    TextFocusGained(call, *field);
    Text text(call, *field);
    text.insert(0, std::string(30000, 'x'), plain());
    // The ranges end at 2545 and leave gaps of 5, so none covers another and 20000 is clear of
    // them.
    for (int i = 0; i < 255; ++i) HotwordCreate(text, {i * 10, i * 10 + 5});
    EXPECT_EQ(call.status, 0);
    HotwordCreate(text, {20000, 20005});
    EXPECT_EQ(call.status, 69);
    EXPECT_EQ(hotwordsOf(text.runs()).size(), 255u);
}

} // namespace
} // namespace engine
