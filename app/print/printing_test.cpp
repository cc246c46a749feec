// What scripts print, and with which settings.
#include "app/print/job.h"
#include "app/print/preview.h"
#include "app/print/report.h"
#include "app/print/report_fields.h"
#include "app/print/run.h"
#include "app/shell/program_test_fixture.h"

#include "platform/counters.h"
#include "platform/files.h"
#include "platform/printing.h"
#include "platform/windows.h"

namespace app {
namespace {

// These tests take an empty answer from play as success. Steps that print come after choosesFile,
// so that there is a file to look for, and deleting it keeps a later check from finding an old
// one.
class PrintTest : public ProgramTest {
protected:
    // A step after which jobs go into a file of the test's folder.
    static inline const std::string choosesFile = "script printerName = \"PDF,QVPDF,C:\\a.pdf\"\n";
};

// The first play saves the settings with the book, the second opens that file. Neighbouring values
// differ, such as 720 and 721 or 4 and 8, so that two that changed places would be noticed.
TEST_F(PrintTest, SettingsTravelWithTheBook) {
    EXPECT_EQ(
        play("script printerMargins = 720,721,1000,1001\n"
             "script printerGutters = 100,200; printerArrangement = 4,8; printerSize = 5,6\n"
             "script printerStyle = groups; printerScaling = printer; printerGroupsAcross = 4; "
             "printerLabelWidth = 7\n"
             "script printerBorders = false; printerClipText = true; printerFieldNames = false\n"
             "script printerPageBitmap = true; printerConditions = \"name of this page = \"\"here\"\"\"\n"
             "script draw recordField from 300,300 to 2700,700\n"
             "script name of last item of objects of this background = \"city\"\n"
             "script printerFields = \"city\"\n"
             "script save changes to this book\n"),
        "");
    // Another run of the program opens the file.
    EXPECT_EQ(play("expect \"720,721,1000,1001\" printerMargins\n"
                   "expect \"1001\" printerBottomMargin\n"
                   "expect \"100,200\" printerGutters\n"
                   "expect \"200\" printerGutterHeight\n"
                   "expect \"4,8\" printerArrangement\n"
                   "expect \"5,6\" printerSize\n"
                   "expect \"groups printer 4 7\" printerStyle && printerScaling && printerGroupsAcross && "
                   "printerLabelWidth\n"
                   "expect \"false true\" printerBorders && printerClipText\n"
                   "expect \"false true\" printerFieldNames && printerPageBitmap\n"
                   "expect \"name of this page = \\\"here\\\"\" printerConditions\n"
                   // What is there already makes no changed book.
                   "script printerConditions = printerConditions; printerFields = \"city\"\n"
                   "script printerMargins = printerMargins; printerStyle = groups\n"
                   "expect \"false\" isChanged of this book\n"
                   "script restore system\n"
                   "expect \"1,1 pages 360\" printerArrangement && printerStyle && printerGutterWidth\n",
                   "book.qvn"),
              "");
}

TEST_F(PrintTest, WhatCannotBeIsRefused) {
    // The first test shows that 4,8 is accepted, while 5,7 is not. The last name has a line break
    // in it, which would put a line [x] of its own into WIN.INI.
    const std::string refused[] = {"printerArrangement = 5,7",
                                   "printerArrangement = 0,1",
                                   "printerLeftMargin = 12000",
                                   "printerMargins = -1,0,0,0",
                                   "printerGutterWidth = 13000",
                                   "printerLabelWidth = 0",
                                   "printerName = \"Laser,PS,LPT1:\"",
                                   "printerConditions = \"1 +\"",
                                   "printerConditions = \"1 > " + std::string(250, '0') + "12\"",
                                   "printerName = \"PDF,QVPDF,A\" & CRLF & \"[x]\""};
    std::string steps;
    // With sysSuspend false the script goes on after an error. The number goes back to 0 before
    // each statement, so that an earlier error cannot pass for its own.
    for (const std::string &statement : refused)
        steps += "script sysSuspend = false; sysErrorNumber = 0; " + statement +
                 "\nexpect \"true\" sysErrorNumber > 0\n";
    // No refused statement has left a trace. At 1440 units per inch, the margins are still one
    // inch, the gutter a quarter and the labels one and a half.
    EXPECT_EQ(play(steps +
                   "expect \"1,1 1440,1440,1440,1440 360 2160\" printerArrangement && printerMargins && "
                   "printerGutterWidth && printerLabelWidth\n"
                   "expect \"PDF,QVPDF,FILE:\" printerName\nexpect \"true\" printerConditions = null\n"),
              "");
}

TEST_F(PrintTest, ADamagedBlockDoesNoHarm) {
    data::PrintSettings settings = PrintSettings::defaults();
    // Each value is judged on its own: 0 across, 40000 down, style 9 and a left margin of 60000
    // are read as defaults, while the gutter of 77 in the same block is kept.
    settings.across = 0;
    settings.down = 40000;
    settings.style = 9;
    settings.gutterWidth = 77;
    settings.leftMargin = 60000;
    std::string_view bytes(reinterpret_cast<const char *>(&settings), sizeof settings);
    const std::string prints = choosesFile + "script start spooler; print all pages; end spooler\n";
    CDBSETVALUE(call, bookReference(), engine::property::printSettings, &bytes);
    EXPECT_EQ(play("expect \"1,1 pages 77 1440\" printerArrangement && printerStyle && printerGutterWidth && "
                   "printerLeftMargin\n" +
                   prints),
              "");
    // Deleting succeeds only if the job has written its file in spite of the block.
    EXPECT_EQ(platform::deleteFile("C:\\A.PDF"), 0);
    // A block cut short by 20 bytes: even the gutter that was kept a moment ago is now 360, the
    // default.
    bytes.remove_suffix(20);
    CDBSETVALUE(call, bookReference(), engine::property::printSettings, &bytes);
    EXPECT_EQ(play("expect \"360\" printerGutterWidth\n" + prints), "");
    EXPECT_EQ(platform::deleteFile("C:\\A.PDF"), 0);
}

TEST_F(PrintTest, StatementsOutsideOfASpoolerAreRefused) {
    // Two refusals have numbers here: 8120 for printing outside of a spooler, 8166 for starting
    // one inside another. The second is kept as the name of the page, where the next step can read
    // it.
    EXPECT_EQ(play(choosesFile +
                   "script sysSuspend = false; print 1 pages\n"
                   "expect \"8120\" sysErrorNumber\n"
                   // What a failing script leaves open is over with it, and prints what was there.
                   "script start spooler; print 1 pages; return null; end\n"
                   "script start spooler; print 0 pages; print 1 pages; end\n" +
                   choosesFile +
                   "script start spooler; start spooler; name of this page = sysErrorNumber; end; end\n"
                   "expect \"8166\" name of this page\n"),
              "");
    EXPECT_TRUE(platform::fileFacts("C:\\A.PDF"));
}

// Two of three records fit on a sheet. The words of the last one go on over several.
TEST_F(PrintTest, ARecordGoesOnOnTheNextSheet) {
    // The field is found although blanks and capitals differ, and its width is the 2700 - 300 =
    // 2400 it was drawn with, not one of the widths set before. A list with one unknown name is
    // refused as a whole and leaves the old one.
    const std::string makesBook =
        "script draw recordField from 300,300 to 2700,700\n"
        "script name of last item of objects of this background = \"words\"\n"
        "script text of recordField \"words\" = \"one\"\n"
        "script send newPage; text of recordField \"words\" = \"two\"\n"
        "script send newPage; local i; step i from 1 to 300; put \"line\" && i & CRLF "
        "after text of recordField \"words\"; end\n"
        "script printerFieldWidths = \"1000,2000\"\n"
        "expect \"words, 1000,2000\" printerFields && printerFieldWidths\n"
        "script printerFields = \" WORDS \"\n"
        "expect \"words 2400\" printerFields && printerFieldWidths\n"
        "script sysSuspend = false; printerFields = \"words,none\"\n"
        "expect \"8189 words\" sysErrorNumber && printerFields\n"
        "script sysSuspend = true\n";
    uint64_t sheets = 0;
    // Called as the last step of each play, when the spooler has ended and its sheets are counted.
    act = [&](Program &) { sheets = platform::counters().sheets; };
    // A group that does not fit begins on a sheet of its own.
    for (const auto &[style, expected] : {std::pair{"columns", 6u}, {"groups", 7u}}) {
        EXPECT_EQ(play(makesBook + choosesFile + "script printerStyle = " + std::string(style) +
                       "; start spooler; print all pages; end\nscript act\n"),
                  "");
        EXPECT_EQ(sheets, expected) << style;
    }
}

// On each background, whatever its fields have as ids.
TEST_F(PrintTest, ReportsHaveTheFieldsThatWereChosen) {
    std::string fields;
    act = [&](Program &program) {
        for (const data::PrintField &field : fieldsOfReport(
                 recordFieldsOf(program.viewers.current().background), printSettings(program).fields))
            fields += std::string(std::string_view(field.name)) + ' ';
        fields += "| ";
    };
    const auto draw = [](const std::string &name, int top) {
        return "script draw recordField from 300," + std::to_string(top) + " to 2700," +
               std::to_string(top + 400) + "; name of last item of objects of this background = \"" + name +
               "\"\n";
    };
    EXPECT_EQ(play(draw("name", 300) + draw("city", 900) +
                   "script printerFields = \"city,name\"\nscript act\n"
                   "script name of recordField \"name\" = \"who\"\nscript act\n"
                   "script send background; select recordField \"city\" of this background; send clear; send "
                   "foreground\n" +
                   draw("City", 1500) + "script act\nscript send newBackground\n" + draw("city", 300) +
                   draw("year", 1200) + draw("name", 1800) + "script act\n"),
              "");
    // The chosen order counts, not that of drawing. A renamed field stays chosen, as who. With
    // city deleted, a new field City takes its place. Another background is searched for the names
    // as they were chosen, so name is there again; year was not chosen and is missing.
    EXPECT_EQ(fields, "city name | city who | City who | city name | ");
}

// Names and gaps have the widths that were set, as long as two fifths of the paper remain for the words.
TEST_F(PrintTest, GroupsHaveRoomForTheirWords) {
    act = [](Program &) {
        const OpenPrinter printer(OpenPrinter::information);
        PrintSettings settings;
        settings.fields.emplace_back().reportBounds = {0, 0, 3000, 300};
        settings.values.style = printStyle::groups;
        // With one or two groups across, the names keep their 2160. With three or four this would
        // leave too little for the words, so the names shrink to 1465 and 1086.
        for (const auto &[across, label, words] :
             {std::tuple{1, 2160, 6840}, {2, 2160, 1980}, {3, 1465, 1249}, {4, 1086, 938}}) {
            settings.values.groupsAcross = static_cast<uint16_t>(across);
            const ReportLayout layout = layOutReport(printer, settings);
            EXPECT_EQ(layout.labelWidth, label) << across;
            // One unit is allowed for rounding; the next check keeps the last column inside the
            // room.
            EXPECT_NEAR(layout.columns.back().width, words, 1) << across;
            EXPECT_LE(layout.columns.back().left + layout.columns.back().width, layout.room.right);
        }
    };
    EXPECT_EQ(play("script act\n"), "");
}

TEST_F(PrintTest, HeadersAndFootersTravelWithTheBook) {
    EXPECT_EQ(play("expect \"true\" header of this book = null\n"
                   "script header of this book = \"Page ~p of the ~x \"\"report\"\"\" & CRLF & \"~D~t\"\n"
                   "script footer of this book = \"\"\"plain\"\"\"\n"
                   "script save changes to this book\n" +
                   choosesFile + "script start spooler; print 1 pages; end\n"),
              "");
    EXPECT_TRUE(platform::fileFacts("C:\\A.PDF"));
    // Read from the file, ~p and ~t have become capitals and ~x is as it was. Quotes inside the
    // header are doubled and its line break is spelled out as CRLF, while the footer of one line
    // comes back unchanged.
    EXPECT_EQ(
        play("expect \"Page ~P of the ~x \\\"\\\"report\\\"\\\"\\\"&CRLF&\\\"~D~T\" header of this book\n"
             "expect \"\\\"plain\\\"\" footer of this book\n",
             "book.qvn"),
        "");
}

TEST_F(PrintTest, PagesAreChosenByRangeBackgroundAndCondition) {
    // Pages 1 to 3 share a background with city and fee. Page 4 has another one; it was third
    // until a page was put in after page 2. The cities are A, B and B, and only page 2 has a fee.
    const std::string makesBook =
        "script draw recordField from 300,300 to 2700,700\n"
        "script name of last item of objects of this background = \"city\"; text of recordField \"city\" = "
        "\"A\"\n"
        "script draw recordField from 300,900 to 2700,1300\n"
        "script name of last item of objects of this background = \"fee\"\n"
        "script send newPage; text of recordField \"city\" = \"B\"; text of recordField \"fee\" = 30\n"
        "script send newBackground\n" // its page has no city
        "script go to page 2; send newPage; text of recordField \"city\" = \"B\"; go to page 1\n"
        "expect \"4\" pageCount of this book\n";
    std::string chosen;
    act = [&](Program &program) {
        const Viewer &viewer = program.viewers.main();
        const engine::Reference here = viewer.page;
        const std::string condition = "text of recordField \"city\" = \"B\"",
                          fee = "text of recordField \"fee\" > 20 as number",
                          city = "text of recordField \"city\" > 20 as number";
        // Positions count from 0, so {1, 2} picks pages 2 and 3, and {2, 9} with the condition
        // only page 3, though page 2 has a B as well. With here, pages of its background remain, 1
        // to 3. The last condition needs a number where there is an A, and has to fail.
        for (PageRange range :
             {PageRange{0, 9}, PageRange{1, 2}, PageRange{0, 9, here}, PageRange{0, 9, {}, condition},
              PageRange{2, 9, {}, condition}, PageRange{0, 9, {}, fee}, PageRange{0, 9, {}, city}}) {
            PageChoice pages(program, std::move(range));
            engine::CallRecord own;
            while (const engine::Reference page = pages.next())
                chosen += std::to_string(CDBQUERYVALUE(own, page).position + 1);
            chosen += pages.hasFailed() ? "failed " : " ";
        }
    };
    // The answer to the box is given ahead, because the box opens within act.
    EXPECT_EQ(play(makesBook + "answer OK \"Not a valid where clause\"\nscript act\n"), "");
    EXPECT_EQ(chosen, "1234 23 123 23 3 2 failed ") << "cities are no numbers";
}

// Conditions are chosen whenever a dialog is opened, but not on the way back from the preview.
TEST_F(PrintTest, AfterThePreviewTheDialogHasWhatWasShown) {
    const std::string makesRecords = "script draw recordField from 300,300 to 2700,700; printerFields = "
                                     "\"ID 0\"; printerConditions = \"false\"\n";
    for (const char *const choosesAll :
         {"PrintPages\nclick 50 103\nclick 355 74\n", "PrintReport\nclick 50 298\nclick 433 71\n"}) {
        // By the condition of the book, false, nothing would be printed. The dialog is told to
        // take all, Escape leads back from the preview and Enter prints; there is a file only if
        // the dialog kept that choice and did not read the condition again.
        EXPECT_EQ(play(choosesFile + makesRecords + "script send " + choosesAll + "key Escape\nkey Enter\n"),
                  "");
        EXPECT_EQ(platform::deleteFile("C:\\A.PDF"), 0) << choosesAll;
    }
}

// Neither can a script that comes in the midst of a job end it.
TEST_F(PrintTest, ConditionsDoNotPrint) {
    // The condition holds only if prints() gets 8166, the refusal of a spooler inside another. So
    // the file shows that the inner job was refused and the outer one went on.
    giveScript(bookReference(),
               "to get prints\n start spooler\n print 1 pages\n end\n return sysErrorNumber\nend\n");
    EXPECT_EQ(play(choosesFile + "script printerConditions = \"prints() = 8166\"\n"
                                 "script start spooler; print 1 pages; end\n"),
              "");
    EXPECT_TRUE(platform::fileFacts("C:\\A.PDF"));
}

TEST_F(PrintTest, WhoGetsNoPaperIsToldWhy) {
    // The range is wide enough for the whole book, but the condition lets no page through.
    act = [](Program &program) { printNow(program, {0, 9, {}, "false"}); }; // as the dialogs do
    EXPECT_EQ(
        play(choosesFile +
             "answer OK \"nothing to print.\"\nscript start spooler; end\n"
             "answer OK \"No pages match\"\nscript act\n"
             // A script goes on without a box.
             "script printerConditions = \"false\"; start spooler; print 1 pages; end\n"
             "answer OK \"no record field\"\n"
             "script printerConditions = null; printerStyle = columns; start spooler; print 1 pages; end\n"),
        "");
    EXPECT_FALSE(platform::fileFacts("C:\\A.PDF"));
}

// The user learns what is wrong, all windows work, and the next job prints.
TEST_F(PrintTest, TroubleInASpoolerEndsWithIt) {
    // In the second case the printer is gone before the job, which cannot start, so print stands
    // outside of a spooler. In the third it goes within the job, which keeps the printer it has
    // opened.
    const struct {
        std::string statements, error;
    } cases[] = {{"start spooler\n print 1 pages\n get text of field \"none\"\n end",
                  "There is no object named none."},
                 {"printerName = null\n start spooler\n print 1 pages\n end",
                  "Print command must be within a Start Spooler control structure."},
                 // The job goes on with what it has begun.
                 {"start spooler\n print 1 pages\n printerName = null\n print 1 pages\n end", ""},
                 {"start spooler\n print 1 pages\n send new\n print 1 pages\n end", ""}};
    for (const auto &[statements, error] : cases) {
        SCOPED_TRACE(statements);
        giveScript(bookReference(), "to handle go\n " + statements + "\nend\n");
        act = [](Program &program) { EXPECT_TRUE(IsWindowEnabled(program.viewers.main().frame)); };
        // The file is chosen again before the last job, because a case may have set printerName to
        // null.
        EXPECT_EQ(play(choosesFile + "script sysError = null; sysSuspend = false; send go\nexpect \"" +
                       error + "\" sysError\nscript act\n" + choosesFile +
                       "script start spooler; print 1 pages; end spooler\n"),
                  "");
        EXPECT_EQ(platform::deleteFile("C:\\A.PDF"), 0);
    }
}

// The user presses Cancel while the second sheet is printed.
TEST_F(PrintTest, ACancelledJobLeavesNothing) {
    act = [](Program &program) {
        const auto isEnabled = [&] { return IsWindowEnabled(program.viewers.main().frame); };
        PrintJob job(program);
        ASSERT_TRUE(job.start());
        EXPECT_FALSE(isEnabled());
        const platform::Window dialog = platform::GetActiveWindow();
        // Posted, not sent: like a click of the user, it waits in the queue until the job looks
        // for messages while it prints.
        PostMessage(dialog, platform::WM_COMMAND, platform::IDCANCEL, 0);
        const int result = printPages(program, job.printer, job.texts, {0, 4});
        EXPECT_EQ(result, platform::SP_APPABORT);
        // Ends the job while the object still lives: the checks below want the dialog gone and the
        // main window usable at once.
        job.fail(result);
        EXPECT_TRUE(job.isCancelled());
        EXPECT_TRUE(isEnabled());
        EXPECT_FALSE(IsWindow(dialog));
    };
    EXPECT_EQ(play(choosesFile + "script act\n"), "");
    EXPECT_FALSE(platform::fileFacts("C:\\A.PDF"));
    // Cancelling must not carry over to the next job, which writes its file as usual.
    EXPECT_EQ(play(choosesFile + "script start spooler; print 1 pages; end\n"), "");
    EXPECT_TRUE(platform::fileFacts("C:\\A.PDF"));
}

} // namespace
} // namespace app
