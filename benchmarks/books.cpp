// The object store beside SQLite: 50,000 records of 4,000 bytes, 200 MB, each a segment of a book or a row of
// a table. Both make sure that a save is on the disk before they go on.
#include "benchmarks/measure.h"

#include "engine/call_record.h"
#include "engine/store/file_server.h"
#include "engine/store/store.h"
#include "platform/files.h"
#include "platform/machine.h"

#include <sqlite3.h>

#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iostream>
#include <random>
#include <string>
#include <vector>

#include <unistd.h>

namespace {

// The size has to be a multiple of 8: contents fills records in words of 4 bytes and sumOf reads
// them in words of 8.
constexpr int recordCount = 50000, recordSize = 4000, reads = 1000;

[[noreturn]] void stop(const std::string &reason) {
    std::cerr << reason << "\n";
    std::exit(1);
}

struct Folder {
    // mkdtemp replaces the six X in place, so afterwards this is the name of the real folder.
    std::string path = "/tmp/quorvane-benchmark-XXXXXX";
    Folder() {
        if (!mkdtemp(path.data())) stop("No temporary folder can be made.");
    }
    ~Folder() { std::system(("rm -r " + path).c_str()); }
};

// The index is the seed, so every process can work out what a record must hold without keeping a
// copy of it.
std::vector<std::byte> contents(int index) {
    std::mt19937 random(static_cast<unsigned>(index));
    std::vector<std::byte> bytes(recordSize);
    for (size_t i = 0; i < bytes.size(); i += 4) {
        const uint32_t word = random();
        std::memcpy(&bytes[i], &word, 4);
    }
    return bytes;
}

// The fixed seed gives book and table the same records in the same order in every round. An index
// may come up twice.
std::vector<int> scattered() {
    std::mt19937 random(1);
    std::vector<int> order(reads);
    for (int &index : order) index = static_cast<int>(random() % recordCount);
    return order;
}

// The sum keeps the compiler from leaving the reading out, and shows that both read the same.
uint64_t sumOf(const void *bytes) {
    uint64_t sum = 0, word;
    for (size_t i = 0; i < recordSize; i += sizeof word) {
        std::memcpy(&word, static_cast<const char *>(bytes) + i, sizeof word);
        sum += word;
    }
    return sum;
}

// Has the same open, begin, read, write and save as Table, so that the templates read and save
// below can time either.
class Book {
public:
    explicit Book(const std::string &folder)
        : path_(platform::fromHostPath(folder + "/book.qvn")), list_(folder + "/records") {}

    void make() {
        file_ = engine::newStoreFile(call_, engine::currentBookType);
        records_.resize(recordCount);
        for (int i = 0; i < recordCount; ++i) {
            // write finds a record through records_, so its reference has to be there first.
            records_[i] = engine::OBJNEWSEG(call_, file_, 1000, recordSize);
            write(i, contents(i));
        }
        if (!engine::OBJFILECOPY(call_, file_, path_, true, engine::currentBookType))
            stop("The book cannot be written.");
        close();
        // The references are written just as they lie in memory, for prepare to read back in a
        // later process. The unnamed stream is closed at the end of the statement, so the list is
        // complete by then.
        std::ofstream(list_).write(reinterpret_cast<char *>(records_.data()),
                                   recordCount * sizeof records_[0]);
    }
    // What a program knows and has by the time that it opens a book: where its records are, and a running
    // file server.
    void prepare() {
        if (!engine::startFileServer()) stop("The file server cannot be started.");
        records_.resize(recordCount);
        std::ifstream(list_).read(reinterpret_cast<char *>(records_.data()),
                                  recordCount * sizeof records_[0]);
    }
    void open() {
        file_ = engine::OBJFILEOPEN(call_, engine::currentBookType, path_);
        if (!file_) stop("The book cannot be opened.");
    }
    uint64_t read(int index) {
        const engine::Locked<> record(call_, file_, records_[index]);
        // The sum is taken while the record is locked. A record that cannot be locked counts as 0,
        // which the comparison in the function read then notices.
        return record ? sumOf(record.get()) : 0;
    }
    // Opening the book is enough; this is here for the templates, which call it for both stores.
    void begin() {}
    void write(int index, const std::vector<std::byte> &bytes) {
        const engine::Locked<> record(call_, file_, records_[index]);
        if (!record) stop("A record cannot be made.");
        std::memcpy(record.get(), bytes.data(), bytes.size());
        // Comes after the copying and while the lock still holds the record in place.
        engine::OBJTOUCH(record.get());
    }
    void save() {
        if (!engine::saveStoreFile(call_, file_)) stop("The book cannot be saved.");
    }
    void close() { engine::OBJFILECLOSE(call_, file_, true); }

private:
    engine::CallRecord call_;
    engine::StoreFile file_;
    std::string path_, list_;
    std::vector<engine::ObjRef> records_;
};

class Table {
public:
    explicit Table(const std::string &folder) : path_(folder + "/book.db") {}

    void make() {
        open();
        run("create table records (id integer primary key, bytes blob)");
        // One transaction for all 50,000 rows; otherwise each row would be a commit of its own and
        // wait for the disk.
        begin();
        for (int i = 0; i < recordCount; ++i) write(i, contents(i));
        save();
        close();
    }
    void open() {
        if (sqlite3_open(path_.c_str(), &database_) != SQLITE_OK) stop(sqlite3_errmsg(database_));
    }
    uint64_t read(int index) {
        // Prepared at the first read and kept for the others, so a round pays for it once, within
        // the measured time.
        if (!select_) select_ = prepare("select bytes from records where id = ?");
        sqlite3_bind_int(select_, 1, index);
        // The bytes belong to SQLite and last only until the statement is stepped or reset, so
        // they are summed before that. A missing row counts as 0.
        const uint64_t sum = sqlite3_step(select_) == SQLITE_ROW ? sumOf(sqlite3_column_blob(select_, 0)) : 0;
        sqlite3_reset(select_);
        return sum;
    }
    void begin() { run("begin"); }
    void write(int index, const std::vector<std::byte> &bytes) {
        // `replace` adds a row or overwrites the one with this id, so it serves both make and the
        // changes in save.
        if (!replace_) replace_ = prepare("replace into records values (?, ?)");
        sqlite3_bind_int(replace_, 1, index);
        // SQLITE_STATIC means that SQLite makes no copy: the bytes must live until the step below
        // is done. Later calls bind new ones before they step.
        sqlite3_bind_blob(replace_, 2, bytes.data(), static_cast<int>(bytes.size()), SQLITE_STATIC);
        if (sqlite3_step(replace_) != SQLITE_DONE) stop(sqlite3_errmsg(database_));
        // A statement that has been stepped takes new values only after a reset.
        sqlite3_reset(replace_);
    }
    void save() { run("commit"); }
    void close() {
        // sqlite3_close refuses while statements are left. Set to null, they are prepared anew if
        // the table is opened again; finalizing null does nothing.
        sqlite3_finalize(std::exchange(select_, nullptr));
        sqlite3_finalize(std::exchange(replace_, nullptr));
        sqlite3_close(database_);
    }

private:
    sqlite3_stmt *prepare(const char *text) {
        sqlite3_stmt *statement = nullptr;
        if (sqlite3_prepare_v2(database_, text, -1, &statement, nullptr) != SQLITE_OK)
            stop(sqlite3_errmsg(database_));
        return statement;
    }
    void run(const char *text) {
        if (sqlite3_exec(database_, text, nullptr, nullptr, nullptr) != SQLITE_OK)
            stop(sqlite3_errmsg(database_));
    }

    std::string path_;
    sqlite3 *database_ = nullptr;
    sqlite3_stmt *select_ = nullptr, *replace_ = nullptr;
};

double read(auto &store) {
    const std::vector<int> order = scattered();
    uint64_t expected = 0, sum = 0;
    // Worked out before the watch starts, as making the contents would cost time that belongs to
    // neither store.
    for (const int index : order) expected += sumOf(contents(index).data());
    const benchmarks::StopWatch watch;
    // Opening counts here, unlike in save, where the watch starts after it.
    store.open();
    store.begin(); // or every read would take the table's locks anew
    for (const int index : order) sum += store.read(index);
    const double time = watch.milliseconds();
    if (sum != expected) stop("The records are not what they were.");
    return time;
}

// `changes` may be at most `reads`, 1,000, because each change takes the next entry of the order.
double save(auto &store, int changes) {
    const std::vector<int> order = scattered();
    // The records have the indexes 0 to 49,999, so seed 50,000 gives bytes that none of them was
    // made from.
    const auto bytes = contents(recordCount);
    store.open();
    const benchmarks::StopWatch watch;
    store.begin();
    for (int i = 0; i < changes; ++i) store.write(order[i], bytes);
    store.save();
    return watch.milliseconds();
}

// One round, in a process of its own.
int measure(const std::string &what, const std::string &folder, int changes) {
    // Declared before book and table, so that it is still there when they are destroyed.
    platform::Machine machine;
    const platform::TaskHere task(machine);
    Book book(folder);
    Table table(folder);
    if (what == "make") return book.make(), table.make(), 0;
    book.prepare();
    // The number printed is the whole result of the round. Any other word than the first three
    // measures saving to the table.
    std::printf("%f\n", what == "readBook"    ? read(book)
                        : what == "readTable" ? read(table)
                        : what == "saveBook"  ? save(book, changes)
                                              : save(table, changes));
    return 0;
}

} // namespace

int main(int count, char **words) {
    // The program's name and three words, such as "saveBook", the folder and 10, make 4: this
    // process is one round. Otherwise it makes the data and reports.
    if (count == 4) return measure(words[1], words[2], std::atoi(words[3]));
    const Folder folder;
    measure("make", folder.path, 0);
    // For reading, the number of changes is passed as 0 and not used.
    const auto best = [&](const char *what, int changes = 0) {
        return benchmarks::best(20, what + (' ' + folder.path) + ' ' + std::to_string(changes));
    };
    benchmarks::report("Open 200 MB and read 1,000 scattered records", best("readBook"), "SQLite",
                       best("readTable"));
    for (const int changes : {1, 10, 1000})
        benchmarks::report(("Change " + std::to_string(changes) + " of its records and save").c_str(),
                           best("saveBook", changes), "SQLite", best("saveTable", changes));
}
