// What reaches scripts from outside, and what they tell the user.
#include "app/runtime/error_box.h"
#include "app/runtime/messages/extension_messages.h"
#include "app/runtime/messages/outside_requests.h"
#include "app/runtime/runtime_test_fixture.h"
#include "platform/dialogs.h"

namespace app {
namespace {

// Sends messages with typed C arguments to script handlers and reads the results back from plain
// buffers, first where the conversion works, then from a table of failures.
TEST_F(RuntimeTest, ExtensionsAskScriptsInTheirOwnForms) {
    load("to get joined a, b\n put b after a\n return a\nend\nto get half n\n return n / 2\nend\n"
         "to handle note n\n system s\n s = n\nend\nto get noted\n system s\n return s\nend");
    const uint16_t word = 65535;
    const double real = 2.5;
    uint8_t status;
    char text[8];
    const ExtensionArgument both[] = {{ExtensionType::word, &word}, {ExtensionType::text, "abcd"}};
    EXPECT_TRUE(SendExtensionMessage(runtime,
                                     {.name = "joined",
                                      .arguments = both,
                                      .resultType = ExtensionType::text,
                                      .result = std::as_writable_bytes(std::span(text))},
                                     status));
    // `b` is put after `a`, which makes "65535abcd", nine characters. The buffer of 8 has room for
    // seven and the NUL, so the text is cut.
    EXPECT_STREQ(text, "65535ab");

    const ExtensionArgument one[] = {{ExtensionType::double_, &real}};
    float half = 0;
    const auto result = std::as_writable_bytes(std::span(&half, 1));
    EXPECT_TRUE(SendExtensionMessage(
        runtime, {.name = "half", .arguments = one, .resultType = ExtensionType::float_, .result = result},
        status));
    // 2.5 / 2 is 1.25, which a float holds exactly, so the comparison needs no tolerance.
    EXPECT_EQ(half, 1.25f);
    EXPECT_FALSE(SendExtensionMessage(runtime, {.name = "note", .arguments = one}, status));
    // `note` did run, though the call answered false: the system variable holds the argument it
    // was given.
    EXPECT_EQ(call("noted"), "2.5");

    // Status 0 together with false means that no handler has the name, so a caller must look at
    // both. The last row fails on the way back: "abcd" can't become a long integer.
    const struct {
        std::string_view name;
        ExtensionArgument argument;
        ExtensionType wanted;
        uint8_t status;
    } failures[] = {{"nobody", one[0], ExtensionType::float_, 0},
                    {"half", {ExtensionType::word, nullptr}, ExtensionType::float_, 255},
                    {"half", {ExtensionType{50}, &word}, ExtensionType::float_, 9},
                    {"joined", both[1], ExtensionType::longInteger, 107}};
    for (const auto &test : failures) {
        EXPECT_FALSE(SendExtensionMessage(runtime,
                                          {.name = test.name,
                                           .arguments = {&test.argument, 1},
                                           .resultType = test.wanted,
                                           .result = result},
                                          status));
        EXPECT_EQ(status, test.status) << test.name;
    }
    // Failures reach the caller by status only; no script error was shown to the user on the way.
    EXPECT_EQ(errors, "");
}

TEST_F(RuntimeTest, AnErrorIsShownInABox) {
    EXPECT_EQ(showErrorBox({}, {}, {8110, "Error: Overflow.", ""}), AfterError::cancel);
    const auto boxes = platform::takeBoxesShown();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].title + ": " + boxes[0].text, "Error: Error: Overflow.");
}

TEST_F(RuntimeTest, OtherProgramsAskForValues) {
    platform::FarSpace &space = *runtime.space;
    const platform::FarAddress block = space.allocate(platform::SelectorKind::block, 100);
    std::byte *const bytes = space.pointer(block);
    // Lays out one block for each question: the record at 0, room for the answer at 20, the
    // expression at 40. Clearing it first ends the expression with a NUL and keeps an earlier
    // answer from passing for a new one.
    const auto ask = [&](std::string_view expression, uint16_t form, uint16_t room = 0) {
        const platform::FarAddress text = block + 40, place = block + 20;
        std::memset(bytes, 0, 100);
        std::memcpy(bytes, &text, 4);
        std::memcpy(bytes + 4, &form, 2);
        std::memcpy(bytes + 6, &place, 4);
        std::memcpy(bytes + 10, &room, 2);
        std::memcpy(bytes + 40, expression.data(), expression.size());
        return EvaluateRequest(runtime, true, block);
    };
    // The argument serves only to name the type. Copying the bytes out avoids reading a number
    // through a pointer of another type.
    const auto answer = [&]<class T>(T) {
        T item;
        std::memcpy(&item, bytes + 20, sizeof item);
        return item;
    };
    EXPECT_TRUE(ask("-100 - 28", 0));
    EXPECT_EQ(answer(int8_t()), -128);
    EXPECT_FALSE(ask("128", 0)) << "it has no room for that";
    // Too large for a signed long, but below 4294967296, so a dword takes it.
    EXPECT_TRUE(ask("4000000000", 5));
    EXPECT_EQ(answer(uint32_t()), 4000000000);
    EXPECT_FALSE(ask("1.5", 5));
    EXPECT_TRUE(ask("1 / 4", 7));
    EXPECT_EQ(answer(double()), 0.25);
    EXPECT_TRUE(ask("\"abcdef\"", 9, 4));
    // A room of 4 bytes leaves three letters and the NUL.
    EXPECT_STREQ(reinterpret_cast<const char *>(bytes + 20), "abc");
    EXPECT_FALSE(ask("1 +", 2));
    EXPECT_FALSE(EvaluateRequest(runtime, true, platform::FarAddress(0x7FFF0000))) << "nothing is there";
    load("to get long\n t = \"16 characters...\"\n step i from 1 to 10\n  t = t & t\n end\n return t\nend");
    // Each answer is 16 characters doubled ten times, 16384 in all. A thousand of them come to 16
    // MB, so the limit of 1 MB holds only if every request gives its values back.
    for (int i = 0; i < 1000; ++i) EXPECT_TRUE(ask("long()", 9, 4));
    EXPECT_LT(heapFigures(*runtime.call.heap).most, 1u << 20);

    // Statements stand at the address itself, without a record; the count includes the NUL.
    std::memcpy(bytes, "sysError = 5", 13);
    EXPECT_TRUE(ExecuteRequest(runtime, true, block));
    EXPECT_EQ(evaluate("sysError"), "5");
    EXPECT_TRUE(runtime.errors.suspend);

    std::memcpy(bytes, "get 1 / 0", 10);
    EXPECT_FALSE(ExecuteRequest(runtime, false, block)) << "an error that was shown has ended it";
    EXPECT_NE(errors, "");
}

} // namespace
} // namespace app
