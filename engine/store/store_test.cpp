#include "engine/store/store.h"

#include "engine/call_record.h"
#include "engine/status.h"
#include "engine/store/examine.h"
#include "platform/files.h"
#include "platform/machine_test_fixture.h"

#include <cstring>
#include <map>
#include <random>

namespace engine {
namespace {

using Bytes = std::vector<std::byte>;

class StoreTest : public platform::MachineTest {
protected:
    CallRecord call;

    static Bytes noise(std::mt19937 &random, size_t size) {
        Bytes bytes(size);
        for (std::byte &byte : bytes) byte = std::byte(random());
        return bytes;
    }

    void expectSound(std::string_view path) {
        const ExaminedBook book = examineBook(call, path);
        EXPECT_EQ(call.status, 0);
        for (const BookFault &fault : book.faults) ADD_FAILURE() << fault.position << ": " << fault.sentence;
    }

    Bytes fileBytes(std::string_view path) {
        const platform::File file = platform::_lopen(path, platform::OF_READ);
        Bytes bytes(static_cast<size_t>(std::max<int64_t>(platform::FileLength(file), 0)));
        platform::ReadAt(file, 0, bytes.data(), bytes.size());
        platform::_lclose(file);
        return bytes;
    }
};

// A book next to what it must contain.
struct Model {
    CallRecord call;
    StoreFile file;
    std::map<ObjRef, Bytes> records;
    std::map<uint16_t, Bytes> large;

    void write(std::byte *at, const Bytes &bytes) {
        std::memcpy(at, bytes.data(), bytes.size());
        OBJTOUCH(at);
    }

    void expectAll() {
        for (const auto &[ref, expected] : records) {
            const Locked<> record(call, file, ref);
            ASSERT_TRUE(record) << "status " << int{call.status};
            ASSERT_GE(recordSize(call, record.get(), Near<void>(ref.offset)), expected.size());
            ASSERT_EQ(std::memcmp(record.get(), expected.data(), expected.size()), 0)
                << std::hex << ref.number();
        }
        for (const auto &[id, expected] : large) {
            ASSERT_EQ(hugeBlockSize(call, file, id), expected.size());
            Bytes bytes(expected.size());
            ASSERT_EQ(HUGEGETDATA(call, file, id, bytes), expected.size());
            ASSERT_TRUE(bytes == expected);
        }
    }

    // One change of a random kind.
    void change(std::mt19937 &random) {
        const auto size = [&] { return 1 + random() % (random() % 10 ? 200 : 9000); };
        const auto pick = [&](auto &map) {
            return std::next(map.begin(), static_cast<int>(random() % map.size()));
        };
        const auto noise = [&](size_t count) {
            Bytes bytes(count);
            for (std::byte &byte : bytes) byte = std::byte(random());
            return bytes;
        };
        const unsigned kind = random() % 100;
        if (records.empty() || kind < 10) {
            Bytes bytes = noise(size());
            const ObjRef ref = OBJNEWSEG(call, file, 1000, static_cast<uint32_t>(bytes.size()));
            ASSERT_TRUE(ref) << int{call.status};
            write(Locked<>(call, file, ref).get(), bytes);
            records[ref] = std::move(bytes);
        } else if (kind < 45) {
            const Locked<> neighbour(call, file, pick(records)->first);
            Bytes bytes = noise(size());
            const auto near = OBJNEWNEAR(call, neighbour.get(), static_cast<uint32_t>(bytes.size()), 1001);
            ASSERT_EQ(call.status, near ? 0 : status::recordTooLarge);
            if (!near) return;
            write(nearRecord(neighbour.get(), near.offset, 1), bytes);
            records[{OBJOPTOOH(call, neighbour.get()).segment, near.offset}] = std::move(bytes);
        } else if (kind < 65) {
            const auto at = pick(records);
            const Locked<> record(call, file, at->first);
            Bytes bytes = at->second;
            bytes.resize(size());
            const auto near = OBJREALLOCNEAR(call, record.get(), Near<void>(at->first.offset),
                                             static_cast<uint32_t>(bytes.size()));
            ASSERT_EQ(call.status, near ? 0 : status::recordTooLarge);
            if (!near) return;
            const uint16_t segment = at->first.segment;
            records.erase(at);
            records[{segment, near.offset}] = std::move(bytes);
        } else if (kind < 85) {
            // The first record of a segment goes last: without it a segment cannot be read again.
            auto at = pick(records);
            if (at->first.offset == principalOffset && std::next(at) != records.end() &&
                std::next(at)->first.segment == at->first.segment)
                ++at;
            ASSERT_TRUE(OBJFREE(call, file, at->first)) << int{call.status};
            records.erase(at);
        } else if (kind < 90) {
            Bytes bytes = noise(1 + random() % 200000);
            const uint16_t id = HugeBlockNew(call, file, static_cast<uint32_t>(bytes.size()));
            ASSERT_NE(id, 0) << int{call.status};
            const size_t part = random() % 2 ? bytes.size() : random() % bytes.size();
            HugeBlockWrite(call, file, id, std::span(bytes).first(part));
            std::fill(bytes.begin() + static_cast<ptrdiff_t>(part), bytes.end(), std::byte(0));
            large[id] = std::move(bytes);
        } else if (!large.empty()) {
            const auto at = pick(large);
            if (kind < 95) {
                const Bytes part = noise(1 + random() % at->second.size());
                ASSERT_EQ(HugeBlockWrite(call, file, at->first, part), part.size());
                std::copy(part.begin(), part.end(), at->second.begin());
            } else {
                ASSERT_TRUE(HugeBlockFree(call, file, at->first));
                large.erase(at);
            }
        }
    }
};

TEST_F(StoreTest, RandomBooksSurviveTinyMemorySavesAndCopies) {
    for (unsigned seed = 0; seed < 6; ++seed) {
        setStoreLimits({15, 71680});
        std::mt19937 random(seed);
        Model book;
        book.file = newStoreFile(call, currentBookType);
        ASSERT_TRUE(book.file) << int{call.status};
        for (int round = 0; round < 8; ++round) {
            for (int i = 0; i < 600; ++i) ASSERT_NO_FATAL_FAILURE(book.change(random));
            if (round == 0) {
                ASSERT_TRUE(OBJFILECOPY(call, book.file, "C:\\BOOK.QVN", true, currentBookType))
                    << int{call.status};
                ASSERT_TRUE(OBJFILECLOSE(call, book.file, true));
                book.file = OBJFILEOPEN(call, currentBookType, "C:\\BOOK.QVN");
            } else if (round % 2) {
                ASSERT_TRUE(saveStoreFile(call, book.file)) << int{call.status};
            } else {
                ASSERT_TRUE(OBJFILECLOSE(call, book.file, false)) << int{call.status};
                book.file = OBJFILEOPEN(call, currentBookType, "C:\\BOOK.QVN");
            }
            ASSERT_TRUE(book.file) << int{call.status};
            expectSound("C:\\BOOK.QVN");
            ASSERT_NO_FATAL_FAILURE(book.expectAll());
        }
        EXPECT_GT(storeCounters().spilled, 100u);
        // A copy has no hole: the only free extent lies behind everything.
        ASSERT_TRUE(OBJFILECOPY(call, book.file, "C:\\COPY.QVN", true, currentBookType)) << int{call.status};
        expectSound("C:\\COPY.QVN");
        ASSERT_TRUE(OBJFILECLOSE(call, book.file, true));
        book.file = OBJFILEOPEN(call, currentBookType, "C:\\COPY.QVN");
        ASSERT_NO_FATAL_FAILURE(book.expectAll());
        // Every record can go, and with the last one of each its segment.
        while (!book.records.empty()) {
            const auto last = std::prev(book.records.end());
            ASSERT_TRUE(OBJFREE(call, book.file, last->first));
            book.records.erase(last);
        }
        ASSERT_TRUE(OBJFILECLOSE(call, book.file, false));
        expectSound("C:\\COPY.QVN");
        EXPECT_TRUE(examineBook(call, "C:\\COPY.QVN").segments.empty());
    }
}

} // namespace
} // namespace engine
