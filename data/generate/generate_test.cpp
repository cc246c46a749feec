/*
 * Runs the generator on small tables that are written into a temporary folder. Most checks go
 * through faultOf, which reads one table, generates from it and gives back the sentence of the
 * fault, or nothing if there was none. The filling in of rows from another table is tested on the
 * tables themselves, without generating code. The tests must run in the folder that contains data,
 * because the character set is read from there.
 */
#include "code.h"
#include "records.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>

namespace {

using namespace generate;

// For the tables of one test.
class Folder {
public:
    Folder() {
        // mkdtemp replaces the six X in path_ itself, so every folder gets a name of its own. The
        // member's initializer has run before this body.
        if (!mkdtemp(path_.data())) throw std::runtime_error("No temporary folder can be made for the test.");
    }
    ~Folder() { std::filesystem::remove_all(path_); }
    std::string operator/(const std::string &name) const { return path_ + '/' + name; }

private:
    std::string path_ = testing::TempDir() + "generate-test-XXXXXX";
};

// What the generator says to a table of this text, with "T" in place of the path.
std::string faultOf(const std::string &text, bool records = false) {
    // Declared first, so that the folder is removed last and on every way out, a fault included.
    const Folder folder;
    const std::string path = folder / "table.tsv";
    std::ofstream(path) << text;
    try {
        const Table table(path);
        // The comma calls header only for the faults it may throw, then gives back the empty text.
        if (records) return Records(table).header(), "";
        // Read once, by the first call that gets here, and kept for the later ones.
        static const CharacterSet characters(Table("data/characters.tsv"));
        const std::vector<Table> tables = {table};
        const Code code(tables, characters);
        // Both are called because the cells are turned only where the rows are written, which may
        // be either of the two.
        return code.header(table), code.source(table), "";
    } catch (const Fault &fault) {
        // The path differs from run to run, so it is replaced. This counts on the sentence
        // beginning with it.
        return std::string(fault.what()).replace(0, path.size(), "T");
    }
}

TEST(Generator, FaultsOfTablesHaveAPlace) {
    const std::pair<const char *, const char *> cases[] = {
        {"# R: r\na:u8\tb\n1\t2\n3\n", "T:4: The row has 1 columns, the table 2."},
        {"# R: r\na:u8 key\n1\n2\n1\n", "T:5: The key stands already in line 3."},
        {"# R: r\na:u8\n256\n", "T:3: \"256\" does not fit into u8."},
        {"# R: r\na:u8\nx\n", "T:3: \"x\" is no number."},
        {"# R: r\na:Colour\nx\n", "T:2: The type \"Colour\" is unknown."},
        {"# R: r\nn:Colour=u8\tname\tb:Colour\n1\tred\tblue\n", "T:3: \"blue\" is not the name of a Colour."},
        {"# R: r\na:text\nsnow \u2603\n", "T:3: \"\u2603\" is not in Windows-1252."},
        {"# R: r\na:text\n\\q\n", "T:3: The escape \"\\q\" is unknown."},
        {"# R: r\na:text\n\\\\ \u00e9\n", ""},
    };
    for (const auto &[text, fault] : cases) EXPECT_EQ(faultOf(text), fault);
}

TEST(Generator, RowsCanStandForThoseOfAnotherTable) {
    const Folder folder;
    std::ofstream(folder / "words.tsv") << "# Word: r\nkind:text\tword:text\tnumber:u8\n"
                                           "each fruits sort=tree,hidden!=yes\tfruit\t{name}\t{code}\n"
                                           "fruit\tpear\t9\nother\tpear\t8\n";
    std::ofstream(folder / "fruits.tsv")
        << "# Fruit: r\ncode:u8\tname:text\tsort\thidden\n"
           "1\tapple\ttree\t\n2\tpear\ttree\t\n3\tmelon\t\t\n4\tplum\ttree\tyes\n";
    std::vector<Table> tables = {Table(folder / "words.tsv"), Table(folder / "fruits.tsv")};
    // The "each" row gives way to the fruits whose sort is tree and that are not hidden: apple and
    // pear, but not melon or plum. For pear the row written by hand wins, so its number is 9 and
    // not 2; "other pear" is of another kind and stays.
    expandRows(tables);
    std::string rows;
    for (const Row &row : tables[0].rows)
        rows += row.cells[0] + " " + row.cells[1] + " " + row.cells[2] + "\n";
    EXPECT_EQ(rows, "fruit apple 1\nfruit pear 9\nother pear 8\n");
}

TEST(Generator, RecordsHaveNoGapsOverlapsOrWrongSizes) {
    const std::string head =
        "# R: r\nrecord\tclass\tsize\toffset\twidth\ttype\tfield\trun\tmeaning\nA\t\t4\t0\t2\tu16\ta\t\t\n";
    EXPECT_EQ(faultOf(head + "A\t\t4\t2\t2\tnear:A\tb\t\t\n", true), "");
    EXPECT_EQ(faultOf(head + "A\t\t4\t1\t2\tu16\tb\t\t\n", true),
              "T:4: b overlaps the field before it or leaves a gap: that one ends at 2.");
    EXPECT_EQ(faultOf(head + "A\t\t4\t2\t1\tu8\tb\t\t\n", true), "T:4: A ends at 3, not at its size.");
    EXPECT_EQ(faultOf(head + "A\t\t4\t2\t2\tu32\tb\t\t\n", true), "T:4: u32 takes 4 bytes.");
    EXPECT_EQ(faultOf(head + "A\t\t4\t2\t2\tB\tb\t\t\n", true),
              "T:4: No type or record \"B\" stands before this one.");
    // Else nobody would find what they lead to.
    EXPECT_EQ(faultOf(head + "A\t\t4\t2\t2\tu16\tcount\t\t\nA\t\t4\t+\t2\tnear:A[]\tb\t\t\n", true),
              "T:5: The items lead to other records: say how many there are, as in near:A[count].");
}

} // namespace
