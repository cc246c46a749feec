/*
 * Checks the tables of the data library and its record structures against known values. The table
 * tests look up single entries and also run through whole tables, to hold rules such as the order
 * of the symbols or the sizes of arguments. The record tests lay a structure over a plain byte
 * buffer, write through one and look at the other, so a member that moves shows as a wrong byte.
 */
#include "data/builtins.h"
#include "data/lookup.h"
#include "data/parts.h"
#include "data/special-arguments.h"
#include "data/types.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

using namespace data;

TEST(Texts, HoldCharactersOfWindows1252AndKeepBlanksAndEscapes) {
    EXPECT_EQ(findText(TextBlock::status, 1),
              "The object type specified is not valid.  Please check the spelling.");
    EXPECT_EQ(findText(TextBlock::run, 4404),
              "How to write a book stands in the handbook.\r\nPress F1 to open it.\r\n\r\n");
    EXPECT_FALSE(findText(TextBlock::status, 2500));
    EXPECT_EQ(findText(TextBlock::names, 271), "&Cancel");
    // The texts hold one byte for each character. 0xC3 begins the UTF-8 form of letters such as é
    // (C3 A9), so finding it means that a text was not converted.
    for (const Text &text : texts) EXPECT_EQ(text.text.find("\xC3"), text.text.npos) << text.number;
}

TEST(Symbols, AreFoundByNameAndTheLastInHashOrderIsTheNameOfANumber) {
    EXPECT_TRUE(
        std::ranges::is_sorted(symbols, {}, [](const Symbol &s) { return std::pair(s.table, s.hash); }));
    for (const Symbol &symbol : symbols) {
        const Symbol *const found = findSymbol(symbol.table, symbol.name);
        ASSERT_TRUE(found);
        EXPECT_EQ(found->number, symbol.number) << symbol.name;
    }
    EXPECT_EQ(findSymbol(SymbolTable::messages, "BUTTONDOWN")->number, 4);
    // The lookup has to compare the name as well as the hash, or this would find the wrong symbol.
    EXPECT_FALSE(findSymbol(SymbolTable::messages, "downButton")); // same hash
    // The cast chooses the lookup by number instead of the one by name.
    EXPECT_EQ(findSymbol(SymbolTable::messages, std::uint16_t(87))->name, "Find");
    EXPECT_EQ(findSymbol(SymbolTable::messages, std::uint16_t(189))->name, "Left");
    EXPECT_EQ(findSymbol(SymbolTable::messages, std::uint16_t(192))->name, "AlignBottom");
}

TEST(Records, ReadAndWriteTheirFileFormAtOddAddresses) {
    // One byte more than the record takes: it begins at &bytes[1], an odd address, so offsets in
    // the record are written below as 1 + offset.
    std::vector<std::uint8_t> bytes(1 + sizeof(Button));
    Button &button = *reinterpret_cast<Button *>(&bytes[1]);
    button.id = 0x01020304;
    button.bounds.left = -2;
    button.borderStyle = 7;
    button.graphics = Near<ButtonGraphics>(0x1234);
    EXPECT_EQ(std::vector(bytes.begin() + 1, bytes.begin() + 5), std::vector<std::uint8_t>({4, 3, 2, 1}));
    EXPECT_EQ(bytes[1 + 15], 0xFE);
    EXPECT_EQ(bytes[1 + 39], 7);
    // The low byte stands first: of 0x1234 the 0x34 is at offset 40 and the 0x12 at 41.
    EXPECT_EQ(bytes[1 + 41], 0x12);
    EXPECT_EQ(button.id, 0x01020304u);
    EXPECT_EQ(button.bounds.left, -2);

    Page page{};
    page.name = "a name";
    EXPECT_EQ(std::string_view(page.name), "a name");
    // A text that is too long is cut, not refused: 32 of the 40 characters stay.
    page.name = std::string(40, 'x');
    EXPECT_EQ(std::string_view(page.name), std::string(32, 'x'));
    EXPECT_FALSE(page.book);
}

TEST(Records, ItemsStandBehindTheFixedPart) {
    std::uint8_t bytes[sizeof(StyleRunTable) + 2 * sizeof(StyleRun)] = {};
    auto &table = *reinterpret_cast<StyleRunTable *>(bytes);
    // The start of the second run is expected at byte 15, behind 4 bytes of the fixed part and 11
    // of the first run.
    table.runs(2)[1].start = 0x55;
    EXPECT_EQ(bytes[4 + 11], 0x55);
}

TEST(Records, LoseWhatHasNoMeaningInAFile) {
    // With every bit set, whatever is cleared shows: 0xF7 has lost only 0x08, 0xDF only 0x20, and
    // lineCount is kept whole.
    std::vector<std::uint8_t> bytes(sizeof(ComboBox), 0xFF);
    const auto clear = [](auto &record) { clearRunTimeValues(record); };
    EXPECT_TRUE(visitByClass(ComboBox::classId, bytes, clear));
    const ComboBox &box = *reinterpret_cast<ComboBox *>(bytes.data());
    EXPECT_EQ(box.objectFlags, 0xF7);
    EXPECT_EQ(box.lineTable, 0);
    EXPECT_EQ(box.dropDown, 0);
    EXPECT_EQ(box.comboFlags, 0xDF);
    EXPECT_EQ(box.lineCount, 0xFFFF);
    // With one byte too few the visit must answer false.
    EXPECT_FALSE(visitByClass(ComboBox::classId, std::span(bytes).first(sizeof(ComboBox) - 1), clear));

    Background background{};
    clearRunTimeValues(background);
    // Clearing doesn't always mean zero: this member goes from 0 to -1.
    EXPECT_EQ(background.boundPosition, -1);
}

// What the listed arguments take on the evaluation stack is what a call removes from it.
TEST(Builtins, ArgumentBytesFollowFromTheTypes) {
    // From 1000 on an argument is a special kind with a size of its own. Below that its amount is
    // the number of a type, and a minus sign asks for the raw size: -3 counts the rawSize of type
    // 3, and 3 its valueSize.
    const auto sizeOf = [](std::int16_t argument) -> int {
        if (argument >= 1000) return find(specialArguments, &SpecialArgument::kind, argument)->bytes;
        const Type *const type = find(types, &Type::number, std::abs(argument));
        return argument < 0 ? type->rawSize : type->valueSize;
    };
    for (const Builtin &builtin : builtins) {
        int bytes =
            builtin.callKind >= 33 && (builtin.flags & 0x80) != 0 ? 2 : 0; // the address of the result
        for (const std::int16_t argument : builtin.arguments) bytes += sizeOf(argument);
        EXPECT_EQ(bytes, builtin.argumentBytes) << builtin.name;
    }
}

} // namespace
