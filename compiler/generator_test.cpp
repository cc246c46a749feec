/*
 * Compiles short script texts and checks either the instructions that come out or the error and
 * the words it points at. In the table tests a row gives the statements, a loop puts a handler
 * around them, and the result becomes one string to compare. Expected code is a listing of
 * instruction names and operands, so a moved jump target fails as surely as a wrong instruction.
 * The last test runs the shared trial texts and asks only that the error number belongs to a known
 * set.
 */
#include "compiler/compiled_code_test_fixture.h"

#include "data/trial-texts.h"

namespace compiler {
namespace {

// Turns the outcome of a compilation into one string, so that a table row can hold the number and
// the place together. The right error at the wrong words then fails just like a wrong error.
struct GeneratorTest : CompiledCodeTest {
    // The error of a text and the words at its place; "5: x of self".
    static std::string errorOf(std::string_view text, int flags = COMPILE_SCRIPT) {
        const CompileRequest request = compile(text, flags);
        // The status decides, not the error number, so "none" stands for success alone.
        if (request.status == CompileStatus::SUCCESS) return "none";
        // The place counts from the start of the whole text, heading included. For "put char 0 of
        // p into p" in errorOfHandler, the heading takes 17 characters and the 0 stands 9 further
        // on, so substr(26, 1) yields "0" and the answer is "3: 0". A start beyond the end of the
        // text would throw, while a length that reaches too far is cut off.
        return std::to_string(request.error) + ": " +
               std::string(text.substr(request.place.start, request.place.length));
    }
    // Rows depend on this heading. The handler has the parameter "p", so "local p" clashes with
    // it, and it is a "to handle", so "return 5" is refused while a bare "return" is not.
    static std::string errorOfHandler(std::string_view body) {
        // The joined text is a temporary that lives until this statement is done. That is long
        // enough, because errorOf returns a string of its own and no view into the text.
        return errorOf("to handle test p\n" + std::string(body) + "\nend");
    }
};

// Books hold this code, and other versions run it.
TEST_F(GeneratorTest, WritesTheInstructionsThatAreSettled) {
    // Jump targets and places of constants count from the first instruction of the body, not from
    // that of the handler. In "if p; beep 1; end" the condition and its jump take 8 bytes and the
    // call 5, hence JUMP_IF_FALSE 13. Constants lie behind the end of the handler: in "put "a""
    // the body takes 6 bytes and the end 5, hence PUSH_CODE_FAR 11. A longer encoding of one
    // instruction therefore changes the operands of others in the same row.
    constexpr struct {
        // Parameters lie above the frame base, "p" at 8 and "q" at 12, and locals below it from -4
        // on. DROP with a negative operand makes room: "put p + 2 into p" reserves 10 bytes for
        // the result and pushes two numbers of 10 bytes, so PUSH_STACK_ADDR_NEAR 20 reaches the
        // reserved place. With "round(p)" a number and a word lie above it, hence 12. Constant
        // bounds settle the first test of a "step": from 1 to 10 enters the loop untested, and
        // from 10 to 1 leaves just the two assignments.
        std::string_view statement, code;
    } cases[] = {
        {"beep 1", "PUSH_BYTE 1; CALL_BUILTIN_B 19"},
        {"beep 256", "PUSH_WORD 256; CALL_BUILTIN_B 19"},
        {"put \"a\"", "PUSH_CODE_FAR 11; CALL_BUILTIN_B 154"},
        {"put p", "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 9; CALL_BUILTIN_B 154"},
        {"put p & \"a\"", "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 9; PUSH_CODE_FAR 21; CALL_BUILTIN_B_DWORD 62; "
                          "VALUE_TO_RAW 9; CALL_BUILTIN_B 154"},
        {"put 5 into p", "PUSH_DWORD 134217733; POP_LOCAL_DWORD 8"},
        {"put p into x", "PUSH_LOCAL_DWORD 8; POP_LOCAL_VALUE -4"},
        {"x = \"a\"; put x into p",
         "PUSH_CODE_NEAR 20; PUSH_LITERAL_4; POP_LOCAL_DWORD -4; PUSH_LOCAL_DWORD -4; POP_LOCAL_VALUE 8"},
        {"put p + 2 into p",
         "DROP -10; PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 34; PUSH_NUMBER_BYTE 2; PUSH_STACK_ADDR_NEAR 20; "
         "CALL_BUILTIN_B 72; NUMBER_TO_VALUE; POP_LOCAL_DWORD 8"},
        {"put -p into p", "DROP -10; PUSH_NUMBER_BYTE 0; PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 34; "
                          "PUSH_STACK_ADDR_NEAR 20; CALL_BUILTIN_B 69; NUMBER_TO_VALUE; POP_LOCAL_DWORD 8"},
        {"put p * 2 + 1 into p",
         "DROP -10; PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 34; PUSH_NUMBER_BYTE 2; PUSH_STACK_ADDR_NEAR 20; "
         "CALL_BUILTIN_B 73; DUP 10; PUSH_NUMBER_BYTE 1; PUSH_STACK_ADDR_NEAR 20; CALL_BUILTIN_B 72; "
         "NUMBER_TO_VALUE; POP_LOCAL_DWORD 8"},
        {"put p = \"\" into p",
         "PUSH_LOCAL_DWORD 8; CALL_BUILTIN_B_WORD 210; RAW16_TO_VALUE 128; POP_LOCAL_DWORD 8"},
        {"put p = 1 into p", "PUSH_LOCAL_DWORD 8; PUSH_DWORD 134217729; CALL_BUILTIN_B_WORD 194; "
                             "RAW16_TO_VALUE 128; POP_LOCAL_DWORD 8"},
        {"put p < 5 into p", "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 34; PUSH_NUMBER_BYTE 5; CALL_BUILTIN_B_WORD "
                             "202; RAW16_TO_VALUE 128; POP_LOCAL_DWORD 8"},
        {"put p > 5 as text into p", "PUSH_CODE_FAR 21; PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 9; "
                                     "CALL_BUILTIN_B_WORD 201; RAW16_TO_VALUE 128; POP_LOCAL_DWORD 8"},
        {"put not p into p", "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 128; CALL_BUILTIN_B_WORD 70; RAW16_TO_VALUE "
                             "128; POP_LOCAL_DWORD 8"},
        {"put p and q into p",
         "PUSH_BYTE 0; PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 128; JUMP_IF_FALSE 23; PUSH_LOCAL_DWORD 12; "
         "VALUE_TO_RAW 128; JUMP_IF_FALSE 23; DROP 2; PUSH_BYTE 1; RAW16_TO_VALUE 128; POP_LOCAL_DWORD 8"},
        {"if p; beep 1; end",
         "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 128; JUMP_IF_FALSE 13; PUSH_BYTE 1; CALL_BUILTIN_B 19"},
        {"if p; beep 1; else; beep 2; end",
         "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 128; JUMP_IF_FALSE 16; PUSH_BYTE 1; CALL_BUILTIN_B 19; JUMP 21; "
         "PUSH_BYTE 2; CALL_BUILTIN_B 19"},
        {"if p and q; beep 1; end",
         "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 128; JUMP_IF_FALSE 21; PUSH_LOCAL_DWORD 12; VALUE_TO_RAW 128; "
         "JUMP_IF_FALSE 21; PUSH_BYTE 1; CALL_BUILTIN_B 19"},
        {"if not (p or q); beep 1; end",
         "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 128; JUMP_IF_TRUE 21; PUSH_LOCAL_DWORD 12; VALUE_TO_RAW 128; "
         "JUMP_IF_TRUE 21; PUSH_BYTE 1; CALL_BUILTIN_B 19"},
        {"if not p; beep 1; end", "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 128; CALL_BUILTIN_B_WORD 70; "
                                  "JUMP_IF_FALSE 16; PUSH_BYTE 1; CALL_BUILTIN_B 19"},
        {"while p; beep 1; end",
         "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 128; JUMP_IF_FALSE 16; PUSH_BYTE 1; CALL_BUILTIN_B 19; JUMP 0"},
        {"do; beep 1; until p",
         "PUSH_BYTE 1; CALL_BUILTIN_B 19; PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 128; JUMP_IF_FALSE 0"},
        {"while p; if q; break while; end; continue while; end",
         "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 128; JUMP_IF_FALSE 25; PUSH_LOCAL_DWORD 12; VALUE_TO_RAW 128; "
         "JUMP_IF_FALSE 19; JUMP 25; JUMP 0; JUMP 0"},
        {"step i from 1 to 10; beep i; end",
         "PUSH_DWORD 1; POP_LOCAL_DWORD -4; PUSH_DWORD 10; POP_LOCAL_DWORD -8; PUSH_LOCAL_DWORD -4; "
         "CONVERT_NUMBER 33057; CALL_BUILTIN_B 19; INC_LOCAL_DWORD -4; PUSH_LOCAL_DWORD -4; PUSH_LOCAL_DWORD "
         "-8; GE_DWORD; JUMP_IF_TRUE 16"},
        {"step i from 10 to 1; beep i; end",
         "PUSH_DWORD 10; POP_LOCAL_DWORD -4; PUSH_DWORD 1; POP_LOCAL_DWORD -8"},
        {"step i from 0.5 to 2; beep 1; end",
         "PUSH_QWORD 4602678819172646912; PUSH_BYTE 0; POP_LOCAL_NUMBER -10; PUSH_NUMBER_BYTE 2; "
         "POP_LOCAL_NUMBER -20; PUSH_LOCAL_NUMBER -10; PUSH_LOCAL_NUMBER -20; CALL_BUILTIN_B_WORD 206; "
         "JUMP_IF_FALSE 62; PUSH_BYTE 1; CALL_BUILTIN_B 19; DROP -10; PUSH_LOCAL_NUMBER -10; "
         "PUSH_STACK_ADDR_NEAR 10; CALL_BUILTIN_B 163; DUP 10; POP_LOCAL_NUMBER -10; PUSH_LOCAL_NUMBER -20; "
         "CALL_BUILTIN_B_WORD 206; JUMP_IF_TRUE 31"},
        {"conditions; when p; when q; beep 1; else; beep 2; end",
         "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 128; JUMP_IF_FALSE 11; JUMP 19; PUSH_LOCAL_DWORD 12; VALUE_TO_RAW "
         "128; JUMP_IF_FALSE 27; PUSH_BYTE 1; CALL_BUILTIN_B 19; JUMP 32; PUSH_BYTE 2; CALL_BUILTIN_B 19"},
        {"put word 2 of p into p", "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 9; CHUNK_FROM_STRING; PUSH_BYTE 2; "
                                   "CHUNK_SELECT 3; CHUNK_TO_STRING; POP_LOCAL_DWORD 8"},
        {"put chars 2 to 3 of p into p",
         "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 9; CHUNK_FROM_STRING; PUSH_BYTE 2; PUSH_BYTE 3; "
         "CHUNK_SELECT_RANGE 0; CHUNK_TO_STRING; POP_LOCAL_DWORD 8"},
        {"put word 2 of text of field 1 into p",
         "PUSH_SYSVALUE 2; PUSH_CODE_FAR 26; PUSH_BYTE 10; CALL_BUILTIN_B_DWORD 182; COERCE 47; "
         "CHUNK_FROM_CONTAINER; PUSH_BYTE 2; CHUNK_COUNT 3; CHUNK_TEXT_VALUE; POP_LOCAL_DWORD 8"},
        {"put \"a\" into word 2 of p", "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 9; CHUNK_FROM_STRING; PUSH_BYTE 2; "
                                       "CHUNK_SELECT 3; PUSH_CODE_FAR 23; CHUNK_OP_55 0; POP_LOCAL_DWORD 8"},
        {"put \"a\" after text of field 1",
         "PUSH_SYSVALUE 2; PUSH_CODE_FAR 23; PUSH_BYTE 10; CALL_BUILTIN_B_DWORD 182; COERCE 47; "
         "CHUNK_FROM_CONTAINER; PUSH_CODE_FAR 25; CHUNK_OP_56 2"},
        {"increment p", "DROP -10; PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 34; PUSH_STACK_ADDR_NEAR 10; "
                        "CALL_BUILTIN_B 163; NUMBER_TO_VALUE; POP_LOCAL_DWORD 8"},
        {"increment p by 2",
         "DROP -10; PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 34; PUSH_NUMBER_BYTE 2; PUSH_STACK_ADDR_NEAR 20; "
         "CALL_BUILTIN_B 72; NUMBER_TO_VALUE; POP_LOCAL_DWORD 8"},
        {"decrement word 2 of p",
         "PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 9; CHUNK_FROM_STRING; PUSH_BYTE 2; CHUNK_SELECT 3; DUP 14; "
         "CHUNK_TO_STRING; VALUE_TO_RAW 34; DUP 10; PUSH_STACK_ADDR_NEAR 10; CALL_BUILTIN_B 164; "
         "NUMBER_TO_VALUE; VALUE_TO_RAW 9; CHUNK_OP_55 0; POP_LOCAL_DWORD 8"},
        {"local STACK s; put p after item 2 of s",
         "PUSH_BYTE 2; POP_LOCAL_WORD -6; "
         "PUSH_LOCAL_DWORD 8; POP_LOCAL_DWORD -10; PUSH_LOCAL_DWORD -4; PUSH_LOCAL_WORD -6; "
         "CALL_BUILTIN_B_DWORD 214; VALUE_TO_RAW 9; PUSH_LOCAL_DWORD -10; VALUE_TO_RAW 9; "
         "CALL_BUILTIN_B_DWORD 62; PUSH_LOCAL_DWORD -4; PUSH_LOCAL_WORD -6; CALL_BUILTIN_B 215"},
        {"put visible of button 1 into p",
         "PUSH_SYSVALUE 2; PUSH_CODE_FAR 26; PUSH_BYTE 9; CALL_BUILTIN_B_DWORD 182; PUSH_WORD 16437; "
         "CALL_BUILTIN_B_WORD 138; RAW16_TO_VALUE 128; POP_LOCAL_DWORD 8"},
        {"visible of button 1 = true", "PUSH_SYSVALUE 2; PUSH_CODE_FAR 25; PUSH_BYTE 9; CALL_BUILTIN_B_DWORD "
                                       "182; COERCE 58; PUSH_BYTE 1; PUSH_WORD 16437; CALL_BUILTIN_B 137"},
        {"fontSize of word 2 of text of field 1 = 12",
         "PUSH_SYSVALUE 2; PUSH_CODE_FAR 38; PUSH_BYTE 10; CALL_BUILTIN_B_DWORD 182; COERCE 47; "
         "CHUNK_FROM_CONTAINER; PUSH_BYTE 2; CHUNK_COUNT 3; PUSH_BYTE 12; DUP 16; DROP 2; PUSH_WORD 16399; "
         "CALL_BUILTIN_B 242; DROP 14"},
        {"put fontSize of word 2 of text of field 1 into p",
         "PUSH_SYSVALUE 2; PUSH_CODE_FAR 33; PUSH_BYTE 10; CALL_BUILTIN_B_DWORD 182; COERCE 47; "
         "CHUNK_FROM_CONTAINER; PUSH_BYTE 2; CHUNK_COUNT 3; PUSH_WORD 16399; CALL_BUILTIN_B_WORD 241; "
         "RAW16_TO_VALUE 37; POP_LOCAL_DWORD 8"},
        {"put my price into p",
         "PUSH_LOCAL_DWORD -4; COERCE 41; DUP 4; CALL_BY_NAME 22 1 0; REJECT_TYPE17; POP_LOCAL_VALUE 8"},
        {"my price = p", "PUSH_LOCAL_DWORD -4; COERCE 60; POP_LOCAL_DWORD -12; PUSH_LOCAL_DWORD 8; "
                         "OWN_IF_TYPE16; PUSH_LOCAL_DWORD -12; DUP 4; CALL_BY_NAME 28 2 0"},
        {"send foo p", "PUSH_LOCAL_DWORD 8; OWN_IF_TYPE16; PUSH_LOCAL_DWORD -4; DUP 4; SEND_BY_NAME 21 0; "
                       "PUSH_BYTE 4; CALL"},
        {"send buttonUp to page 1", "PUSH_SYSVALUE 0; PUSH_CODE_FAR 22; CALL_BUILTIN_B_DWORD 180; DUP 4; "
                                    "SEND_NUMBERED 0 6; PUSH_BYTE 0; CALL"},
        {"sendAfter foo", "PUSH_LOCAL_DWORD -4; DUP 4; SEND_BY_NAME 17 8; PUSH_BYTE 0; CALL"},
        {"forward", "PUSH_LOCAL_DWORD -4; PUSH_WORD 17002; CALL_BUILTIN_B_DWORD 152; PUSH_LOCAL_DWORD -8; "
                    "SEND_BY_NAME_NOTIFY 22 0; FORWARD"},
        {"push p onto q",
         "PUSH_LOCAL_DWORD 12; COERCE 16; PUSH_LOCAL_DWORD 8; CALL_BUILTIN_B_DWORD 165; POP_LOCAL_DWORD 12"},
        {"put round(p) into p",
         "DROP -10; PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 34; PUSH_BYTE 0; PUSH_STACK_ADDR_NEAR 12; "
         "CALL_BUILTIN_B 92; NUMBER_TO_VALUE; POP_LOCAL_DWORD 8"},
        {"put max(p, 1, q) into p",
         "DROP -10; PUSH_LOCAL_DWORD 8; PUSH_DWORD 134217729; PUSH_LOCAL_DWORD 12; PUSH_BYTE 3; PUSH_BYTE 1; "
         "CALL_BUILTIN_B_DROP_DWORD 192 16; PUSH_STACK_ADDR_NEAR 4; CALL_BUILTIN_B 118; NUMBER_TO_VALUE; "
         "POP_LOCAL_DWORD 8"},
        {"put next page into p",
         "PUSH_SYSVALUE 0; PUSH_WORD 65532; CALL_BUILTIN_B_DWORD 178; POP_LOCAL_DWORD 8"},
    };
    for (const auto &[statement, code] : cases) {
        // Both parameters are declared even where a row uses neither, which keeps their offsets
        // the same in all rows.
        const CompileRequest request = compile("to handle test p, q\n" + std::string(statement) + "\nend");
        // Stops the whole test, since without a block there is no first handler to take below. The
        // message of the compiler then says why the row failed.
        ASSERT_FALSE(request.block.empty()) << statement << ": " << request.message;
        // A difference here does not stop the loop, so one run shows all rows whose code has
        // changed.
        EXPECT_EQ(bodyOf(*handlersOf(request.block)[0]), code) << statement;
    }
}

// Unlike the table above, these listings hold the whole handler, with its entry, its common end
// and its kind. Offsets count from ENTER here, so the first statement of a handler without locals
// stands at 3.
TEST_F(GeneratorTest, BeginsAndEndsHandlersByTheirKind) {
    // Gives the name and the kind of the first handler, then its instructions in order.
    const auto codeOf = [](std::string_view text, int flags = COMPILE_SCRIPT) {
        const CompileRequest request = compile(text, flags);
        // The image belongs to the block in the request, which must stay alive while the code is
        // read. With no handler, at() throws and the test fails instead of reading past the end.
        const data::HandlerImage &image = *handlersOf(request.block).at(0);
        // The offset of the name counts from the start of the image, so the size of the header
        // comes off to give the length of what lies between the two.
        const auto code = image.code(image.nameOffset - sizeof image);
        std::string names = nameOf(image) + " " + std::to_string(image.kind) + ":";
        // Each step tells where the next one starts, and a step that converts to false ends the
        // walk. The first three characters of its text are left out of the listing.
        for (data::CodeStep step = data::stepAt(code, 0); step; step = data::stepAt(code, step.next))
            names += " " + data::textOf(step).substr(3);
        return names;
    };
    // The operand of ENTER is the size of the arguments: 4 for one parameter, 0 for none, and 8
    // for the set below with its parameter and its value.
    EXPECT_EQ(codeOf("to handle a b\nend"), "a 0: ENTER 4 ENTER_HEAP_FRAME LEAVE_RETURN RETURN END 8");
    // "return" leaves its value on the stack and jumps to the common end, even when that follows
    // directly: 3 bytes of entry, 5 for the push and 3 for the jump make 11.
    EXPECT_EQ(
        codeOf("to get a\nreturn null\nend"),
        "a 1: ENTER 0 ENTER_HEAP_FRAME PUSH_DWORD 67108865 JUMP 11 LEAVE_RETURN_VALUE RETURN_VALUE END 16");
    // The value of a set stands first. What the loop does not return is nothing.
    EXPECT_EQ(codeOf("to set a b to c\nbeep b\nend"), "a 2: ENTER 8 ENTER_HEAP_FRAME PUSH_LOCAL_DWORD 12 "
                                                      "VALUE_TO_RAW 37 CALL_BUILTIN_B 19 LEAVE_RETURN RETURN "
                                                      "END 16");
    // Both ways to the end must bring exactly one value. When the condition fails, control goes to
    // 20, where null is pushed; "return b" brings its own value and so jumps to 25, past that push
    // of 5 bytes.
    EXPECT_EQ(codeOf("to get a b\nwhile b\nreturn b\nend\nend"),
              "a 1: ENTER 4 ENTER_HEAP_FRAME PUSH_LOCAL_DWORD 8 VALUE_TO_RAW 128 JUMP_IF_FALSE 20 "
              "PUSH_LOCAL_DWORD 8 "
              "JUMP 25 JUMP 3 PUSH_DWORD 67108865 LEAVE_RETURN_VALUE RETURN_VALUE END 30");
    // The command window shows `it`, an expression there what it comes to.
    EXPECT_EQ(codeOf("", COMPILE_STATEMENTS | COMPILE_COMMAND),
              "CmdWindow 65: ENTER 0 ENTER_HEAP_FRAME DROP -4 PUSH_SYSVALUE 5 POP_LOCAL_DWORD -4 "
              "PUSH_LOCAL_DWORD -4 "
              "LEAVE_RETURN_VALUE RETURN_VALUE END 19");
    // The word at -4 starts as null here, where the command window fills it from system value 5.
    // The characters of the text begin at 26, the very offset that END names, so they follow the
    // code directly.
    EXPECT_EQ(
        codeOf("\"a\"", COMPILE_EXPRESSION),
        "<Execute/Evaluate body> 0: ENTER 0 ENTER_HEAP_FRAME DROP -4 PUSH_DWORD 67108865 POP_LOCAL_DWORD -4 "
        "PUSH_CODE_NEAR 26 PUSH_LITERAL_4 JUMP 21 LEAVE_RETURN_VALUE RETURN_VALUE END 26");
}

// Constants are checked while compiling, but what is known only at run time must pass: "draw line
// from x to y" is accepted, a constant 70000 as a coordinate is not. Rows with "none" mark the
// edges of a rule, such as 32767 and -32768 for an INT.
TEST_F(GeneratorTest, SaysWhatIsWrongAndWhere) {
    constexpr struct {
        // The words after the number show how wide the place is: the constant alone, the name of
        // an array, or the whole statement. Names are compared without regard to case, so "local
        // a, b, A" fails at the last one.
        std::string_view statements, error;
    } cases[] = {
        {"lineStyle of self = 3", "none"}, // left to the run, as for every value that is only stored
        {"put \"a\" + 1 into x", "2: \"a\""},
        {"local WORD w; w = -1", "3: -1"},
        {"local INT i; i = 32768", "3: 32768"},
        {"local INT i; i = 32767; i = -32768", "none"},
        {"put char 0 of p into p", "3: 0"},
        {"idNumber of self = 5", "6: idNumber of self"},
        {"sysRuntime = true", "6: sysRuntime"},
        {"put graphic of self into p", "5: graphic of self"},
        {"break do", "7: break do"},
        {"continue", "7: continue"},
        {"while p; break step; end", "7: break step"},
        {"step i from 1 to 2; step j from 1 to 2; break step i; continue step j; end; end", "none"},
        {"put abs() into p", "23: abs()"},
        {"put abs(1, 2) into p", "17: abs(1, 2)"},
        {"put nper(1, 2) into p", "23: nper(1, 2)"},
        {"return 5", "19: return 5"},
        {"return", "none"},
        {"draw line from 1,1 to 2,2 to 3,3", "22: draw line from 1,1 to 2,2 to 3,3"},
        {"draw line from x to y", "none"},
        {"draw line from 0,0 to 70000,900", "3: 70000"},
        {"draw arc from 1,1 to 2,2", "21: draw arc from 1,1 to 2,2"},
        {"put a[1] into p", "25: a"},
        {"local a[2]; put a[1][1] into p", "26: a[1][1]"},
        {"local a[2]; put a into p", "27: put a into p"},
        {"local a[2]; put a & 1 into p", "27: a"},
        {"fill p with 0", "25: p"},
        {"get dimensions(p)", "25: p"},
        {"local a[2], b[2]; put a into b; send foo a; get dimensions(a)", "none"},
        {"local a, b, A", "28: A"},
        {"local p", "28: p"},
        {"local fixed a[,]", "39: a"},
    };
    for (const auto &[statements, error] : cases) EXPECT_EQ(errorOfHandler(statements), error) << statements;

    // Parameters that clash have an error of their own, 34, where locals get 28.
    EXPECT_EQ(errorOf("to handle a b, B\nend"), "34: B");
    // A "to get" in which no value is returned is refused at its heading, as no single statement
    // is to blame.
    EXPECT_EQ(errorOf("to get a\nbeep 1\nend"), "33: to get a");
    // A "return" inside a "step" does not count as giving a value, though one inside a "while"
    // does, as the listing in the test above shows.
    EXPECT_EQ(errorOf("to get a\nstep i from 1 to 2\nreturn 1\nend\nend"), "33: to get a");
    EXPECT_EQ(errorOf("to get a b\nif b\nreturn 1\nelse\nreturn 2\nend\nend"), "none");
    // Two things are wrong here, and the missing value is the one reported. With a "return" added,
    // as in the next line, the "break" itself is reported as 38.
    EXPECT_EQ(errorOf("to get a\nbreak\nend"), "33: to get a");
    EXPECT_EQ(errorOf("to get a\nbreak\nreturn 1\nend"), "38: break");
    EXPECT_EQ(errorOf("to get a\nforward b\nreturn 1\nend"), "20: forward b");
    EXPECT_EQ(errorOf("notifyBefore a\nforward\nend"), "31: forward");
    // Handlers clash only within their kind: "to get a" may stand beside "to handle a", but "to
    // handle A" may not. The place covers the second handler up to its "end".
    EXPECT_EQ(errorOf("to handle a\nend\nto get a\nreturn 1\nend\nto handle A\nend"), "32: to handle A\nend");
    EXPECT_EQ(errorOf("beep 1", COMPILE_STATEMENTS | COMPILE_COMMAND), "none");
    // Statements from the command window have no handler around them that "break" could leave.
    EXPECT_EQ(errorOf("break", COMPILE_STATEMENTS | COMPILE_COMMAND), "38: break");
}

// What the syntax allows can still be wrong: jumps without a structure, names that are no arrays, missing
// points.
TEST_F(GeneratorTest, CompilesTheTrialTextsOrSaysWhatIsWrong) {
    for (const data::TrialText &trial : data::trialTexts) {
        // Only texts whose expected error is negative are compiled here.
        if (trial.error >= 0) continue;
        SCOPED_TRACE(trial.text);
        // The form of a trial text is passed on as the compile flags, so the two sets of numbers
        // have to agree.
        const CompileRequest request = compile(trial.text, int(trial.form));
        // Apart from 0, these numbers occur in the table of errors above: 2 for a text used as a
        // number, 7 for a jump without its structure, 21 and 22 for a wrong count of points, 25
        // and 27 for names that are no arrays and arrays used as values. A trial text that brings
        // up another error fails until its number is added.
        constexpr int allowed[] = {0, 2, 7, 21, 22, 25, 27};
        EXPECT_TRUE(std::ranges::count(allowed, request.error))
            << int(request.error) << " " << request.message;
    }
}

} // namespace
} // namespace compiler
