// Hotwords: words of a text that are objects, with a name, a script and a look of their own.
//
// The style runs say which characters belong to one: they name its record, which lies beside them. It lives
// for as long as runs of its text name it; Text::storeRuns sees to that. Its id is in the table of the page,
// among those of the objects there.
#pragma once

#include "engine/text/text.h"

#include <vector>

namespace engine {

class ReadBuffer;

using HotwordPlace = Near<data::Hotword>;

inline constexpr size_t mostHotwords = 255;

namespace hotwordFlag { // Hotword::hotwordFlags
inline constexpr uint8_t highlighted = 1, inverted = 2, plain = 4, colored = 8, framed = 0x10,
                         underlined = 0x20, dotted = 0x40, disabled = 0x80;
// In the order of the keywords for them; none of these: as the book has it, which names it by its place here.
inline constexpr uint8_t styles[] = {0, plain, framed, colored, underlined, dotted};
// What rich text calls them.
inline constexpr std::string_view styleWords[] = {"BookDefault", "None", "Frame", "Color", "Lundl", "Dundl"};
} // namespace hotwordFlag

// Each once, in the order of the text.
std::vector<HotwordPlace> hotwordsOf(std::span<const data::StyleRun> runs);
TextRange HotwordRange(const Text &text, HotwordPlace hotword); // empty: no run names it
data::Hotword *HotwordAt(const Text &text, int position);       // null: there is none
data::Hotword *HotwordAtPoint(const Text &text, platform::Point point);
// On its first line alone, when it has several.
platform::Rect HotwordRect(const Text &text, HotwordPlace hotword);

// How it is shown: one of the flags for that, its own or the book's.
uint8_t HotwordStyle(const data::Book &book, const data::Hotword &hotword);

// What a range, or the selection of the text that has the focus, has to do with hotwords.
enum class HotwordKind { none = 1, several = 2, one = 3 };
HotwordKind HotwordRangeKind(const Text &text, TextRange range);
HotwordKind HotwordSelectionKind(const Text &text);
// The one in which the caret stands, or in which the selection begins.
HotwordPlace HotwordAtCaret(const Text &text);
// Whose letters those are that take the place of a range: its only hotword's, or that of the letter before.
HotwordPlace hotwordReplacing(const Text &text, TextRange range);
// The one that goes on behind a range in whose place something comes.
HotwordPlace hotwordAround(const Text &text, TextRange range);

// Answers its id. Status 67: the range is empty, 69: there are too many.
uint32_t HotwordCreate(Text &text, TextRange range);
// The words stay. Answers the id that it had; status 66: there is none.
uint32_t HotwordRemoveAtCaret(Text &text);
bool HotwordSetText(Text &text, HotwordPlace hotword, std::string_view words);
// Before the user deletes a range: whether the scripts of the hotwords that go with it have heard of that,
// all but one that stays. False: nothing may be deleted. They hear of it when this call is over, and the
// command is given again, unless they have changed the text or the selection.
bool haveHotwordsHeard(Text &text, TextRange range, HotwordPlace stays = HotwordPlace(0));
// After a command for the focus. True: it has waited for hotwords, which have now heard that they go.
bool tellHotwordsThatGo(Client client, Value focus);

// ---- For the text engine ----

// One for runs that the text will get.
HotwordPlace newHotword(Text &text);
// The next hotword of a stream, for a text of this field in the segment. One that comes back to a text which
// still has it is that one.
HotwordPlace readHotword(CallRecord &call, const void *inSegment, const data::Field &field, ReadBuffer &from);
// Frees those that only the first runs name.
void freeHotwords(const void *inSegment, std::span<const data::StyleRun> named,
                  std::span<const data::StyleRun> stillNamed);
// Fields have a list of theirs as well.
bool listHotwords(CallRecord &call, data::Field &field, std::span<const data::StyleRun> runs);

} // namespace engine
