// generate FOLDER TABLE...: writes FOLDER/NAME.h and FOLDER/NAME.cpp for each table data/NAME.tsv.
#include "code.h"
#include "records.h"

#include <algorithm>
#include <fstream>
#include <iostream>
#include <sstream>

namespace {

// Leaves a file that would not change alone, so that nothing is compiled again.
void write(const std::string &path, const std::string &text) {
    // A file that doesn't exist yet reads as empty text, differs from the new one and is written.
    std::ostringstream before;
    before << std::ifstream(path).rdbuf();
    if (before.str() == text) return;
    // Without flush an error could first show when the stream is destroyed, where nobody would see
    // it.
    if (!(std::ofstream(path) << text).flush()) throw generate::Fault(path + ": The file cannot be written.");
}

void generateAll(const std::string &folder, const std::vector<std::string> &files) {
    std::vector<generate::Table> tables(files.begin(), files.end());
    const auto characters = std::find_if(tables.begin(), tables.end(),
                                         [](const auto &table) { return table.file == "characters"; });
    if (characters == tables.end()) throw generate::Fault("characters.tsv: The table is missing.");
    const generate::CharacterSet set(*characters);
    // Rows are filled in first, so that the hashes are added for them too. Code comes after both,
    // since its constructor already reads the cells to collect names.
    expandRows(tables);
    for (generate::Table &table : tables) set.addHashes(table);
    const generate::Code code(tables, set);
    for (const generate::Table &table : tables) {
        const std::string path = folder + "/" + table.file;
        // The name of the file alone decides that a table describes records. These have a
        // generator of their own and a third file.
        if (table.file == "records") {
            const generate::Records records(table);
            write(path + ".h", records.header());
            write(path + ".cpp", records.source());
            write(path + "_walk.h", records.walk());
        } else {
            write(path + ".h", code.header(table));
            write(path + ".cpp", code.source(table));
        }
    }
}

} // namespace

int main(int count, char **arguments) {
    try {
        // count includes the program's own name, so 3 means a folder and one table. Every fault
        // ends below with status 1, by which a build can tell that it failed.
        if (count < 3) throw generate::Fault("usage: generate FOLDER TABLE...");
        generateAll(arguments[1], {arguments + 2, arguments + count});
    } catch (const std::exception &fault) {
        std::cerr << fault.what() << "\n";
        return 1;
    }
}
