/*
 * Checks how characters, words, items and lines of a text are selected, counted and replaced. The
 * fixture starts from the whole text and narrows it step by step; the tests then read the chunk
 * that is left, or put an x into, before or after it. A failed selection doesn't return its error:
 * it stays in the runtime, where shown finds it and makes it a text to compare.
 */
#include "app/runtime/library/text_chunks.h"
#include "app/runtime/runtime_test_fixture.h"

namespace app {
namespace {

using engine::ChunkType;

struct Step {
    ChunkType type;
    // With 0 in to, the step means a single chunk, and select uses from for both ends.
    uint16_t from, to = 0;
};

class TextChunksTest : public RuntimeTest {
protected:
    ChunkRange select(std::string_view text, std::initializer_list<Step> steps) {
        ChunkRange chunk = wholeText(text, {});
        for (const Step &step : steps)
            selectChunks(runtime, chunk, text, step.type, step.from, step.to ? step.to : step.from);
        return chunk;
    }
    std::string put(std::string_view text, Placement placement, std::initializer_list<Step> steps) {
        return shown(PutIntoTextChunk(runtime.call, select(text, steps), text, "x", placement));
    }
};

TEST_F(TextChunksTest, SelectsByNumberPlaceAndRange) {
    const std::string_view text = "a b,c d,e\r\nf,g h i,j";
    const struct {
        std::initializer_list<Step> steps;
        std::string_view chosen;
    } cases[] = {
        {{{ChunkType::line, 2}}, "f,g h i,j"},
        {{{ChunkType::line, 2}, {ChunkType::item, 2}, {ChunkType::word, lastChunk}}, "i"},
        {{{ChunkType::line, 1}, {ChunkType::item, middleChunk}}, "c d"},
        {{{ChunkType::line, 1}, {ChunkType::item, 3, 2}}, "c d,e"},
        {{{ChunkType::character, 1, 3}}, "a b"},
        {{{ChunkType::line, 2}, {ChunkType::item, 2, 9}}, "g h i,j"},
        {{{ChunkType::line, 5}}, ""},
    };
    for (const auto &test : cases) EXPECT_EQ(textOfChunk(select(text, test.steps), text), test.chosen);

    // The range returned doesn't matter here, only the error that the number 0 leaves behind.
    select("a,b", {{ChunkType::item, 0}});
    EXPECT_EQ(shown(engine::nullValue), "error 8253: Outside the range 1 to 32767: 0.");
}

// Long texts are counted by blocks.
TEST_F(TextChunksTest, FindsEachChunkOfALongText) {
    const struct {
        ChunkType type;
        std::string separator;
        std::vector<std::string> chunks; // over and over
    } cases[] = {
        {ChunkType::word, " \r\n", {"a", "word", "of", "forty", std::string(150, 'x')}},
        {ChunkType::line, "\r\n", {"", "a line", "\n", "\r", std::string(130, ' ')}},
        {ChunkType::item, ",", {"", "1", "\"a,b\"", "c\"d", ",\"", std::string(70, '2')}},
    };
    constexpr size_t count = 300;
    for (const auto &test : cases) {
        const auto chunk = [&](size_t i) -> const std::string & {
            return test.chunks[i % test.chunks.size()];
        };
        std::string text;
        for (size_t i = 0; i < count; ++i) text += (i ? test.separator : "") + chunk(i);
        // A quote that is open takes the next comma into its item.
        const size_t taken = test.type == ChunkType::item ? count / test.chunks.size() : 0;
        EXPECT_EQ(engine::CDBCHUNKLAST(test.type, text).count, count - taken);
        // Joined items no longer have the numbers of their chunks, so items are only counted and
        // this loop doesn't run for them.
        for (size_t i = 0; taken == 0 && i < count; ++i)
            ASSERT_EQ(textOfChunk(select(text, {{test.type, static_cast<uint16_t>(i + 1)}}), text), chunk(i))
                << i;
    }
}

TEST_F(TextChunksTest, PutsTextsWhereTheirChunksAreOrWillBe) {
    // Items 3 and 4 are made up as empty ones, so that x becomes item 5.
    EXPECT_EQ(put("a,b", Placement::into, {{ChunkType::item, 5}}), "a,b,,,x");
    EXPECT_EQ(put("a,b,c", Placement::into, {{ChunkType::item, 2}}), "a,x,c");
    EXPECT_EQ(put("a,b,c", Placement::before, {{ChunkType::item, lastChunk}}), "a,b,xc");
    EXPECT_EQ(put("a b", Placement::after, {{ChunkType::word, 1}}), "ax b");
    EXPECT_EQ(put("a", Placement::after, {{ChunkType::line, 3}}), "a\r\n\r\nx");
    EXPECT_EQ(put("a\r\n", Placement::into, {{ChunkType::line, 2}}), "a\r\nx");
    EXPECT_EQ(put("", Placement::before, {{ChunkType::line, 1}}), "x");
    // Item 2 exists, so the range ends at the last item and nothing is made up to reach item 5.
    EXPECT_EQ(put("a,b", Placement::into, {{ChunkType::item, 2, 5}}), "a,x");
    EXPECT_EQ(put("a", Placement::into, {{ChunkType::line, 2}, {ChunkType::item, 3}}), "a\r\n,,x");
    // Missing items are made up with commas, but a missing word adds no blank before the x.
    EXPECT_EQ(put("a", Placement::into, {{ChunkType::item, 3}, {ChunkType::word, 2}}), "a,,x");
    // Without steps the chunk is the whole text; the x makes it 65533 characters, which is too
    // long.
    EXPECT_EQ(put(std::string(65532, 'a'), Placement::after, {}),
              "error 8191: The resulting string is too long.");
}

} // namespace
} // namespace app
