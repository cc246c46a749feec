// The form of what a compile answers: the block that books store, the tables beside it, and texts that run in
// the frame of a handler.
#include "compiler/compiled_code_test_fixture.h"
#include "compiler/debugger.h"
#include "compiler/variable_table.h"
#include "engine/values/script_heap.h"
#include "engine/values/strings.h"

namespace compiler {
namespace {

struct ScriptBlockTest : CompiledCodeTest {
    // The header is read in place, so the reference holds only as long as the request.
    static const data::CompiledScript &headerOf(const CompileRequest &request) {
        return *reinterpret_cast<const data::CompiledScript *>(request.block.data());
    }
};

TEST_F(ScriptBlockTest, ListsItsHandlers) {
    // Getter and setter have one name, spelled differently; they are no duplicates, because their
    // kinds differ.
    const CompileRequest request =
        compile("to handle buttonDown\nend\nto get Size1\nreturn 5\nend\nto set size1 to x\nend\n");
    const data::CompiledScript &header = headerOf(request);
    EXPECT_EQ(header.version, 549);
    EXPECT_EQ(header.standardHandlers, 1u << 3); // ButtonDown is message 4
    EXPECT_EQ(header.tableOffset, 16);
    // Header, count and three entries of four bytes put the area at 30.
    EXPECT_EQ(header.codeOffset, 16 + 2 + 3 * 4);
    EXPECT_EQ(header.codeLength, request.block.size() - header.codeOffset); // beside packed text
    EXPECT_EQ(header.notify, 0);
    const auto handlers = handlersOf(request.block);
    ASSERT_EQ(handlers.size(), 3u);
    EXPECT_EQ(nameOf(*handlers[1]), "Size1");
    EXPECT_EQ(handlers[1]->kind, 1);
    // The first handler takes 21 + 4 characters with its line ends. The second has 13 + 9 + 3,
    // without the line end that follows it.
    EXPECT_EQ(handlers[1]->textStart, 25);
    EXPECT_EQ(handlers[1]->textLength, 25);

    // The table starts one word after the count.
    const auto *entries = reinterpret_cast<const data::HandlerEntry *>(header.handlerCount(1).data() + 1);
    // The hash is the sum of the squares of the lower-case characters, and the kind.
    EXPECT_EQ(entries[1].hash, 's' * 's' + 'i' * 'i' + 'z' * 'z' + 'e' * 'e' + '1' * '1' + 1);
    // Both spellings are hashed in lower case, which leaves only the kinds, 1 and 2, to tell them
    // apart: 51737 and 51738.
    EXPECT_EQ(entries[2].hash, entries[1].hash + 1);

    EXPECT_EQ(headerOf(compile("notifyAfter leavePage\nend")).notify, 1);
    // With no handler, the 16 bytes of the header and a count of 0 remain.
    EXPECT_EQ(compile("").block.size(), 18u);
}

TEST_F(ScriptBlockTest, StoresEachConstantOnce) {
    const auto sizeOf = [&](std::string_view statement) {
        return compile("to handle a\n" + std::string(statement) + "\nend").block.size();
    };
    // The shorter text needs a constant of its own, two characters and a zero. If "text" were
    // stored twice, it would take five more bytes, and the first block would be the larger by two.
    EXPECT_EQ(sizeOf("put \"text\" & \"text\""), sizeOf("put \"text\" & \"te\"") - 3);
}

TEST_F(ScriptBlockTest, TellsTheDebuggerWhereStatementsAre) {
    const std::string text = "to handle a\nbeep 1\nput 5 into x\nend\nto handle b\nbeep 2\nend";
    const CompileRequest request = compile(text, COMPILE_SCRIPT | COMPILE_DEBUG_ENTRIES);
    const auto wordsAt = [&](const DebugEntry *entry) {
        return text.substr(entry->textStart, entry->textLength);
    };
    const auto &table = request.debugEntries;
    EXPECT_EQ(wordsAt(COMPILERDEBUGENTRYFROMTEXT(table, uint16_t(text.find("put")))), "put 5 into x");
    // The 2 is an expression with an entry of its own, narrower than that of the statement around
    // it.
    EXPECT_EQ(wordsAt(COMPILERDEBUGENTRYFROMTEXT(table, uint16_t(text.find("2")))), "2");
    // The code offset is the handler's own, so a text position goes with it to tell which handler
    // is meant.
    const uint16_t first = handlersOf(request.block)[1]->prologueEnd;
    EXPECT_EQ(wordsAt(COMPILERDEBUGENTRYFROMPCOFFSET(table, first, uint16_t(text.find("to handle b")))),
              "beep 2");
    EXPECT_EQ(COMPILERDEBUGENTRYFROMTEXT({}, 0), nullptr);
    EXPECT_TRUE(compile(text).debugEntries.empty());
}

// The runtime runs these instructions when a script calls a function of a library.
TEST_F(ScriptBlockTest, DeclaresTheFunctionsOfLibraries) {
    const CompileRequest request = compile("to handle a\nlinkDLL \"x\"\nINT size=lstrlen(STRING)\nDOUBLE "
                                           "half=7(INT,FLOAT)\nVOID stop()\nend\nend");
    const data::HandlerImage &image = *handlersOf(request.block)[0];
    // The name follows the code, so its offset less the size of the image is the length of the
    // code.
    const auto code = image.code(image.nameOffset - sizeof image);
    std::span<const uint8_t> block;
    // The declarations lie in the same code; the operand of the far push is their offset there.
    for (data::CodeStep step = data::stepAt(code, 0); step; step = data::stepAt(code, step.next))
        if (step.opcode() == data::Opcode::OP_PUSH_CODE_FAR) block = code.subspan(size_t(step.operands[0]));

    const auto word = [&](size_t at) { return size_t(block[at] | block[at + 1] << 8); };
    const auto textAt = [&](size_t at) { return std::string(reinterpret_cast<const char *>(&block[at])); };
    // Entries of ten bytes follow the count, at 2, 12 and 22. The word at 6 is the offset of the
    // calling code, the byte at 8 its length, and the byte at 9 the place of the address in it.
    const auto sequence = [&](size_t entry) {
        const auto own = block.subspan(word(entry + 6), block[entry + 8]);
        std::string text;
        for (data::CodeStep step = data::stepAt(own, 0); step; step = data::stepAt(own, step.next)) {
            if (step.offset + 1u == block[entry + 9]) text += '*'; // its operand is the address
            text += data::textOf(step).substr(3) + "; ";
        }
        return text;
    };
    ASSERT_EQ(word(0), 3u);
    // The top bit is a mark, so it has to be masked off before the word serves as an offset.
    EXPECT_EQ(textAt(word(2) & 0x7FFF), "lstrlen");
    EXPECT_TRUE(word(2) & 0x8000) << "by name";
    EXPECT_EQ(textAt(word(4)), "size");
    EXPECT_EQ(sequence(2), "ENTER 4; PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 9; *CALL_LINKED_WORD 0; "
                           "RAW16_TO_VALUE 35; RETURN_VALUE; END 18; ");
    // This function is called by number, so the top bit is clear and the number also stands in a
    // word of its own.
    EXPECT_EQ(textAt(word(12)), "7");
    EXPECT_EQ(textAt(word(14)), "half");
    // DROP -8 makes room for a double. The INT and the FLOAT pushed after it take 2 + 4 bytes,
    // hence the address 6 above the top of the stack.
    EXPECT_EQ(word(16), 7u);
    // Room for the result lies below the arguments.
    EXPECT_EQ(sequence(12), "ENTER 8; DROP -8; PUSH_LOCAL_DWORD 8; VALUE_TO_RAW 35; PUSH_LOCAL_DWORD 12; "
                            "VALUE_TO_RAW 94; PUSH_STACK_ADDR_NEAR 6; *CALL_LINKED_WORD 0; DROP 2; "
                            "DOUBLE_TO_VALUE; RETURN_VALUE; END 31; ");
    // Nothing comes back from a VOID function, so a constant is pushed for RETURN_VALUE.
    EXPECT_EQ(textAt(word(24)), "stop");
    EXPECT_EQ(sequence(22), "ENTER 0; *CALL_LINKED_DWORD 0; PUSH_DWORD 67108865; RETURN_VALUE; END 16; ");
}

TEST_F(ScriptBlockTest, CompilesTextsThatRunInTheFrameOfAHandler) {
    const CompileRequest request =
        compile("to handle a b\nlocal LONG n\nlocal STACK s\nx = 1\nexecute b\nend",
                COMPILE_SCRIPT | COMPILE_VARIABLES);
    const data::HandlerImage &image = *handlersOf(request.block)[0];
    SuspendedHandler handler;
    handler.variables = request.variables;
    handler.link = int16_t(image.linkOffset);
    handler.it = int16_t(image.itOffset);
    handler.self = int16_t(image.targetOffset);
    // In decimal this is 305419896, which the code below pushes as the address to jump back to.
    handler.resume = 0x12345678;

    engine::CallRecord call;
    std::vector<uint8_t> block;
    const auto codeOf = [&](std::string_view text, bool isExpression) {
        const bool made =
            isExpression ? CFUNEVALUATE(call, handler, text, block) : CFUNEXECUTE(call, handler, text, block);
        EXPECT_TRUE(made) << call.error.message;
        // Header, count, one entry and the image come before the code of the only handler, so what
        // is left is its code and name.
        const size_t start =
            sizeof(data::CompiledScript) + 2 + sizeof(data::HandlerEntry) + sizeof(data::HandlerImage);
        EXPECT_EQ(data::checkHandler(*handlersOf(block)[0], block.size() - start, true).fault, "");
        return bodyOf(*handlersOf(block)[0]);
    };
    // Parameters are listed first, so b is at 0 and n at 1.
    const std::string slotOfN = std::to_string(readVariables(request.variables)[1].entry->slot);
    EXPECT_EQ(codeOf("n + 1", true),
              "DROP -10; PUSH_LOCAL_DWORD " + slotOfN +
                  "; CONVERT_NUMBER 33573; PUSH_NUMBER_BYTE 1; PUSH_STACK_ADDR_NEAR 20; "
                  "CALL_BUILTIN_B 72; NUMBER_TO_VALUE; PUSH_DWORD 305419896; JUMP_FAR");

    // What a statement keeps for later lies beside the frame, from its first byte on.
    const std::string link = std::to_string(handler.link);
    const std::string element = codeOf("item 2 of s = 5", false);
    EXPECT_NE(element.find("PUSH_OUTER_WORD " + link + " 0; CALL_BUILTIN_B 215"), std::string::npos)
        << element;

    // New variables lie there too and are there for the next text.
    EXPECT_NE(codeOf("y = n", false).find("POP_OUTER_DWORD " + link + " 0"), std::string::npos);
    // Only y is new to the handler; n has its slot in the frame and is not added.
    ASSERT_EQ(readVariables(handler.addedVariables).size(), 1u);
    EXPECT_EQ(readVariables(handler.addedVariables)[0].name, "y");
    EXPECT_EQ(handler.storageSize, 4);
    // The next text finds y at the offset where the one before stored it.
    EXPECT_EQ(codeOf("y", true), "PUSH_OUTER_DWORD " + link + " 0; PUSH_DWORD 305419896; JUMP_FAR");
    // Declared again, y keeps its four bytes, and i takes four more. The second run finds both of
    // them, so the sum stays 8.
    codeOf("local y; step i from 1 to 3; y = i; end", false);
    codeOf("local y; step i from 1 to 3; y = i; end", false);
    EXPECT_EQ(handler.storageKept, 8) << "the same variables again need no more room";

    // What fails changes nothing.
    EXPECT_FALSE(CFUNEXECUTE(call, handler, "z = 1; break", block));
    EXPECT_EQ(call.error.number, 8090);
    EXPECT_EQ(call.error.message,
              "Error when compiling script: Cannot use EXIT or CONTINUE if not in a control structure.");
    EXPECT_EQ(readVariables(handler.addedVariables).size(), 2u);
}

// Variables of a handler that does not run: its frame is a piece of memory here.
TEST_F(ScriptBlockTest, ShowsAndSetsVariables) {
    const CompileRequest request =
        compile("to handle a b\nlocal LONG n\nlocal REAL r\nlocal s\nsystem v\nexecute b\nget it\nend",
                COMPILE_SCRIPT | COMPILE_VARIABLES);
    // One value serves all names. It starts as 7, so the text shown for v proves that the write
    // arrived.
    struct : SystemVariables {
        engine::Value read(std::string_view) override { return value; }
        void write(std::string_view, engine::Value written) override { value = written; }
        engine::Value value = engine::Value::integer(7);
    } system;
    engine::CallRecord call;
    call.heap = engine::HEAPREGISTER(1 << 20);
    // The frame base is put in the middle, at 100, because arguments lie above it and the
    // handler's own variables below.
    std::vector<std::byte> memory(200);
    engine::Value error = engine::nullValue;
    InspectedHandler handler{call,
                             *handlersOf(request.block)[0],
                             request.variables,
                             memory.data() + 100,
                             {},
                             nullptr,
                             system,
                             engine::nullValue,
                             engine::nullValue,
                             error};
    const auto set = [&](std::string_view name, std::string_view text) {
        return COMPILERSETVARIABLE(handler, name, engine::VALUENEWSTRING(call, text));
    };
    EXPECT_TRUE(set("N", "12"));
    EXPECT_TRUE(set("b", "text"));
    EXPECT_TRUE(set("it", "there"));
    EXPECT_TRUE(set("V", "new"));
    EXPECT_TRUE(set("sysError", "late"));
    // A name that the handler does not know is accepted, yet no row shows it.
    EXPECT_TRUE(set("nobody", "1"));
    // A text that is no number does not fit a LONG, and n keeps its 12 in the rows.
    EXPECT_FALSE(set("n", "text"));
    EXPECT_FALSE(set("TARGET", "1"));

    // The four built-in names come first. A, L and S mark parameters, locals and system variables;
    // r and s were not set, so their zeroed memory shows as 0 and as nothing.
    std::vector<VariableRow> rows;
    COMPILERGETVARIABLES(handler, rows);
    std::string shown;
    for (const VariableRow &row : rows) shown += row.name + "=" + row.text + ";";
    EXPECT_EQ(shown,
              "   IT=there;   Target=;   TargetWindow=;   sysError=late;A b=text;L n=12;L r=0;L s=;S v=new;");
    // The heap is given back only after the rows are made, since the values shown were created in
    // it.
    engine::HEAPDEREGISTER(call.heap);

    PropertyInformation property;
    EXPECT_TRUE(COMPILERPROPINFOFROMINDEX(property, 0));
    EXPECT_EQ(property.name, "activated");
    EXPECT_EQ(property.type, 128);
    // An index beyond the properties is answered with false.
    EXPECT_FALSE(COMPILERPROPINFOFROMINDEX(property, 1000));
}

} // namespace
} // namespace compiler
