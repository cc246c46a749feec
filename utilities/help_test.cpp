// From the place where a user asks for help to the topic that is shown.
#include "platform/controls.h"
#include "platform/help.h"
#include "platform/machine_test_fixture.h"
#include "platform/metrics.h"
#include "platform/windows.h"
#include "utilities/help_context.h"
#include "utilities/help_requests.h"
#include "utilities/statement_key.h"

namespace utilities {
namespace {

using namespace platform;
using HelpTest = MachineTest;

// Covers words that are keys by themselves, parts of phrases, and words such as ELSE or TO whose
// key depends on what stands before them.
TEST_F(HelpTest, TheKeyIsThatOfTheStatementAtTheCaret) {
    const struct {
        const char *script; // the caret stands at the |
        const char *key;
    } cases[] = {
        {"put 5 into to|tal", "TOTAL"},
        {"|put 5 into total", "PUT"},
        {"request(|)", ""},
        {"get charCount|(\"sea\")", "CHARCOUNT"},
        {"do\n beep 1\nunt|il total > 10", "DO/UNTIL"},
        {"if total > 10 th|en", "IF/THEN/ELSE"},
        {"conditions\nwh|en total > 10", "CONDITIONS/WHEN/ELSE"},
        {"conditions\nwhen a\n if b\n  beep 1\n end\nel|se", "CONDITIONS/WHEN/ELSE"},
        {"if a\n conditions\n when b\n  beep 1\n end conditions\n el|se", "IF/THEN/ELSE"},
        {"if a; while b; beep 1; end; el|se; end", "IF/THEN/ELSE"},
        {"e|lse", "IF/THEN/ELSE"},
        {"search rec|ords for \"sea\"", "SEARCH"},
        {"rec|ords", "LOCATE"},
        {"step i from 1 t|o 5", "STEP"},
        {"step i from 1 to 5 b|y 2", "STEP"},
        {"step i from 1 \\ \n t|o 5", "STEP"},
        {"sort b|y text name of page", "SORT"},
        {"move self t|o 5,5", "TO"},
        {"t|o handle buttonClick", "TO HANDLE"},
        {"to hand|le buttonClick", "TO HANDLE"},
        {"to handle button|Click", "HANDLE BUTTONCLICK"},
        {"add menu|Item \"x\" to menu \"y\"", "ADD MENUITEM"},
        {"fxwipe left to bl|ack", "TO BLACK"},
        {"s|end next", "SEND"},
        {"if \"a\" is n|ot in b", "IS NOT IN"},
        {"if a i|s in b", "IS IN"},
        {"get n|ot true", "NOT"},
    };
    for (const auto &c : cases) {
        std::string script = c.script;
        // The mark's index is the caret's position once the mark is gone: in the first case 13,
        // inside the word from 11 to 16.
        const size_t caret = script.find('|');
        script.erase(caret, 1);
        EXPECT_EQ(statementKey(script, caret), c.key) << c.script;
    }
}

// A table of 16-bit words as callers bring it along.
uint32_t topicIn(const std::vector<uint16_t> &table, std::vector<uint16_t> path) {
    // The file's name plays no part in the search. The table is copied during the call, so a
    // temporary one will do.
    return HELPINTERPRETCONTEXT(
        {.file = "ANY.HLP", .table = std::as_bytes(std::span(table)), .path = std::move(path)});
}

// Besides the topics found, this checks that a table outlasts its request and that broken tables
// can't trap the search.
TEST_F(HelpTest, TablesLeadFromPathsToTopics) {
    constexpr uint16_t any = 0xFFFF;
    // The root; 7 with the children 1 and any, 8 with the child 1.
    std::vector<uint16_t> table = {2,   any, 0,  8, 7, 14, 20, 8, 0,  32, 1,  26, 38,
                                   any, 0,   42, 1, 0, 46, 71, 0, 79, 0,  81, 1};
    // Byte 8 holds 7, whose child at 20 holds 1, whose topic stands at 38.
    EXPECT_EQ(topicIn(table, {7, 1}), 71u);
    // The node 1 at byte 20 doesn't fit 5; its sibling at 26 takes any and leads to the topic at
    // 42.
    EXPECT_EQ(topicIn(table, {7, 5}), 79u);
    // The low word comes first: 81 + 1 * 65536 = 0x10051.
    EXPECT_EQ(topicIn(table, {8, 1}), 0x10051u);
    // Under 8 there is no node for any, so other numbers find nothing.
    EXPECT_EQ(topicIn(table, {8, 2}), 0u);
    EXPECT_EQ(topicIn(table, {9, 1}), 0u);
    // Must come before the empty table below, which replaces the kept one.
    EXPECT_EQ(HELPINTERPRETCONTEXT({.path = {7, 1}}), 71u) << "the last one is kept";

    // Damaged ones end the search instead of the program.
    EXPECT_EQ(topicIn({}, {7, 1}), 0u);
    // Puts wrong values into each word in turn: 0, odd offsets, nodes that lead back, and places
    // at or behind the end at byte 50. The answers don't matter, only that the search comes back.
    for (size_t at = 0; at < table.size(); ++at)
        for (const uint16_t wrong : {0, 1, 2, 8, 14, 47, 49, 50, 0xFFFE, 0xFFFF}) {
            std::vector<uint16_t> damaged = table;
            damaged[at] = wrong;
            topicIn(damaged, {7, 1});
            // A path deeper than the table makes the search take topics for further nodes.
            topicIn(damaged, {9, 9, 9, 9, 9});
            // Cuts the changed word off with all behind it, which leaves a table that ends too
            // early.
            damaged.resize(at);
            topicIn(damaged, {8, 1});
        }
}

TEST_F(HelpTest, TheWindowComesWhereTheDialogLeavesMostRoom) {
    std::vector<HelpCall> calls;
    // Stands in for the help program: notes each call and reports success.
    registerHelp([&](const HelpCall &call) {
        calls.push_back(call);
        return true;
    });
    const int width = GetSystemMetrics(SM_CXSCREEN), height = GetSystemMetrics(SM_CYSCREEN);
    // Leaves 10 on the left and 20 above, but far more on the right and 160 below, just over the
    // least height of 150. The free corner is therefore at the bottom right.
    HelpRequest request{.file = "ANY.HLP", .beside = Rect{10, 20, 60, height - 160}};
    EXPECT_TRUE(HELPSHOWHELP({}, request, HelpWish::contents));
    ASSERT_EQ(calls.size(), 2u);
    EXPECT_EQ(calls[0].command, HELP_SETWINPOS);
    EXPECT_EQ(calls[0].place, (Rect{60, height - 160, width, height}));
    EXPECT_EQ(calls[1].command, HELP_CONTENTS);
    calls.clear();
    // 150 isn't more than the least height, so the command to move the window is left out and one
    // call remains.
    request.beside->bottom = height - 150; // too little is left
    EXPECT_TRUE(HELPSHOWHELP({}, request, HelpWish::contents));
    EXPECT_EQ(calls.size(), 1u);
    EXPECT_FALSE(HELPSHOWHELP({}, request, HelpWish::key)) << "without a key";
    // The missing key is noticed before anything is sent.
    EXPECT_EQ(calls.size(), 1u);
}

TEST_F(HelpTest, F1InAnEditorOfScriptsAsksForTheStatement) {
    std::vector<HelpCall> calls;
    registerHelp([&](const HelpCall &call) {
        calls.push_back(call);
        return true;
    });
    EXPECT_FALSE(PROCESSVALIDF1()) << "nobody has the focus";
    for (const char *name : {"QVNCommand", "Other"})
        RegisterClass({.name = name, .procedure = DefWindowProc, .module = {}, .background = {}});
    // Opens an editor with the given parent, presses F1 in it and removes both windows again.
    const auto pressIn = [&](const char *parentClass) {
        const Window parent =
                         CreateWindow(parentClass, "", WS_POPUP | WS_VISIBLE, 0, 0, 300, 200, {}, {}, {}),
                     edit = CreateWindow("Edit", "send next", WS_CHILD | WS_VISIBLE, 0, 0, 200, 50, parent,
                                         {}, {});
        SetActiveWindow(parent);
        SetFocus(edit);
        // An empty selection behind the first letter puts the caret inside "send".
        SendMessage(edit, EM_SETSEL, 0, pack(1, 1));
        const bool isShown = PROCESSVALIDF1();
        DestroyWindow(parent);
        return isShown;
    };
    EXPECT_TRUE(pressIn("QVNCommand"));
    ASSERT_EQ(calls.size(), 1u);
    EXPECT_EQ(calls[0].command, HELP_PARTIALKEY);
    EXPECT_EQ(calls[0].key, "SEND");
    // The same editor under another parent isn't one of scripts, and no context has been set yet.
    EXPECT_FALSE(pressIn("Other"));
    // Holds to the end of the test, so the next F1 has a page to fall back on.
    const HelpPlace place(9, 1100);
    EXPECT_TRUE(pressIn("Other"));
    // The last call is looked at, since one that moves the window may come before it.
    EXPECT_EQ(calls.back().command, HELP_CONTEXT);
    EXPECT_EQ(calls.back().number, 1u);
}

TEST_F(HelpTest, TheContextIsPutBack) {
    EXPECT_EQ(CXTHELPGETCONTEXT(), HelpContext());
    {
        const HelpPlace outer(9, 1100);
        // Changes the dialog within the outer place. That doesn't alter what the outer one puts
        // back, which was saved when it was made.
        CXTHELPSETCONTEXT(helpUnchanged, 5);
        EXPECT_EQ(CXTHELPGETCONTEXT(), (HelpContext{2, 9, 5}));
        const HelpPlace inner(dialogContext, 707);
        EXPECT_EQ(CXTHELPGETCONTEXT(), (HelpContext{2, 2, 707}));
    }
    // The inner place goes first and restores dialog 5, then the outer one restores the state from
    // before the block.
    EXPECT_EQ(CXTHELPGETCONTEXT(), HelpContext());
}

} // namespace
} // namespace utilities
