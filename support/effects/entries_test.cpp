/*
 * Exercises the effect entries as a script reaches them: by name, with 64-bit words as arguments
 * and results. The fixture reserves a 16-byte far block, passes its address as a number and reads
 * back what a call has written there. The first test takes one record from creation to
 * destruction, and its checks build on the state left by the calls before them, so their order
 * matters. The second checks that a result is written where there is room and writing is allowed.
 */
#include "support/effects/entries.h"

#include "platform/far_space.h"
#include "platform/machine_test_fixture.h"
#include "support/effects/info.h"

#include <cstring>

namespace support {
namespace {

using namespace platform;

// Scripts and other libraries call by number, with addresses that may lead anywhere.
class EffectEntries : public MachineTest {
protected:
    // Gives -99 when no entry has the name and -98 when the entry returns no value; no check below
    // expects either number, so a compared call cannot pass by mistake.
    int64_t call(std::string_view name, std::vector<int64_t> words) {
        const auto found = std::ranges::find(entries, name, &Entry::name);
        return found == entries.end() ? -99 : found->call(words).value_or(-98);
    }
    uint32_t written() const {
        uint32_t value;
        std::memcpy(&value, farSpace().pointer(place), sizeof value);
        return value;
    }

    const std::vector<Entry> entries = effectEntries();
    // Must be declared before `to`, which is initialized from it.
    const FarAddress place = farSpace().allocate(SelectorKind::block, 16);
    const int64_t to = place.value;
};

TEST_F(EffectEntries, FillRecords) {
    const int64_t effect = call("ZORVQVNFXSETTYPE", {0, 2});
    ASSERT_GT(effect, 0);
    EXPECT_EQ(call("ZORVQVNFXGETTYPE", {effect}), 2);
    EXPECT_EQ(call("ZORVQVNFXGETASYNC", {effect}), 1);
    EXPECT_EQ(call("ZORVQVNFXGETYIELDFLAG", {effect}), 1);

    // The duration counts with speed 3 alone: with speed 2 the same 5000 is dropped and 0 is read
    // back.
    call("ZORVQVNFXSETSPEED", {effect, 2, 5000});
    EXPECT_EQ(call("ZORVQVNFXGETSPEED", {effect, to}), 2);
    EXPECT_EQ(written(), 0u);
    call("ZORVQVNFXSETSPEED", {effect, 3, 5000});
    call("ZORVQVNFXGETSPEED", {effect, to});
    EXPECT_EQ(written(), 5000u);
    EXPECT_EQ(call("ZORVQVNFXGETSPEED", {0, to}), 1);

    // The message flags are added up, 1 and 16 giving 17, while a second callback call replaces
    // the mask, so 17 becomes 1.
    call("ZORVQVNFXSETNOTIFYMSG", {effect, 0, 1024, 1});
    call("ZORVQVNFXSETNOTIFYMSGFLAGS", {effect, 16});
    EXPECT_EQ(call("ZORVQVNFXGETMSGNOTIFYFLAGS", {effect}), 17);
    call("ZORVQVNFXSETNOTIFYCALLBACK", {effect, 0, 0, 17});
    call("ZORVQVNFXSETNOTIFYCALLBACK", {effect, 0, 0, 1});
    EXPECT_EQ(call("ZORVQVNFXGETFNNOTIFYFLAGS", {effect}), 1);

    // The low word is x and the high word a signed y: 0xFFFE0007 means 7 and -2. Switching the
    // point off later leaves these coordinates in the record.
    call("ZORVQVNFXSETPOINT", {effect, 1, 0xFFFE0007});
    EXPECT_EQ(call("ZORVQVNFXGETPOINT", {effect, to}), 1);
    EXPECT_EQ(written(), 0xFFFE0007u);
    call("ZORVQVNFXSETPOINT", {effect, 0, 0});
    EXPECT_EQ(call("ZORVQVNFXGETPOINT", {effect, to}), 0);
    EXPECT_EQ(infoOf(Effect(static_cast<uint16_t>(effect)))->point, (Point{7, -2}));

    EXPECT_EQ(call("ZORVQVNFXSTATUS", {effect, 2, to}), 0) << "nothing plays";
    call("ZORVQVNFXDESTROYINFO", {effect});
    call("ZORVQVNFXDESTROYINFO", {0});
    EXPECT_EQ(call("ZORVQVNFXGETTYPE", {effect}), 0);
}

TEST_F(EffectEntries, WriteOnlyWhereTheyMay) {
    // "bottom" takes 7 bytes with its closing zero, so 8 are enough and 6 are not; the failed call
    // leaves an empty text.
    EXPECT_EQ(call("ZORVQVNFXGETSTYLESTRING", {1, to, 8}), 1);
    EXPECT_EQ(farSpace().resolveText(place), "bottom");
    EXPECT_EQ(call("ZORVQVNFXGETSTYLESTRING", {1, to, 6}), 0);
    EXPECT_EQ(farSpace().resolveText(place), "");
    EXPECT_EQ(call("ZORVQVNFXGETSTYLESTRING", {1, to, 1000}), 0) << "there is no such room";

    const uint32_t before = written();
    farSpace().setAccess(place, Access::read);
    EXPECT_EQ(call("ZORVQVNFXGETSTYLESTRING", {1, to, 8}), 0);
    const int64_t effect = call("ZORVQVNFXCREATEINFO", {});
    call("ZORVQVNFXSETSPEED", {effect, 3, 5000});
    call("ZORVQVNFXGETSPEED", {effect, to});
    EXPECT_EQ(written(), before);
}

} // namespace
} // namespace support
