// The way from a place in a segment to the parts of the record there (data/parts.h), for whoever goes along
// all that hangs on a record:
//
//     struct Walk {
//         const void *inSegment;
//         template<class Record>
//         void operator()(Near<Record> &place, size_t count) {
//             ...
//             eachPartAt(inSegment, place, count, *this);
//         }
//     };
//
// A segment comes from anywhere: it may name a record twice, or in a circle. Records with a class can contain
// each other; all others end after a few steps.
#pragma once

#include "data/parts.h"
#include "engine/store/store.h"

namespace engine {

template<class Record>
constexpr bool hasClass = std::is_same_v<Record, data::PageObject> || requires {
    Record::classId;
};

// Calls visit(record, size) for the record at a place, or for each of the `count` that lie there in a row, as
// far as the block holds them. A record with a class is visited as that class has it. False when there is
// none, or when its class is one that records.tsv does not know.
template<class Record, class Visit>
bool eachRecordAt(const void *inSegment, Near<Record> place, size_t count, Visit &&visit) {
    const std::span<uint8_t> bytes = nearBytes(inSegment, place.offset);
    const size_t size = bytes.size();
    if constexpr (hasClass<Record>) {
        return size != 0 &&
               data::visitByClass(classOf(bytes.data()), bytes, [&](auto &record) { visit(record, size); });
    } else if constexpr (!std::is_void_v<Record>) {
        for (size_t i = 0; i < std::min(count, size / sizeof(Record)); ++i)
            visit(reinterpret_cast<Record *>(bytes.data())[i], count == 1 ? size : sizeof(Record));
    }
    return size != 0;
}

template<class Record, class Visit>
bool eachPartAt(const void *inSegment, Near<Record> place, size_t count, Visit &&visit) {
    return eachRecordAt(inSegment, place, count,
                        [&](auto &record, size_t size) { data::eachPart(record, size, visit); });
}

// Frees all parts of an object, with what hangs on them, and forgets where they were. Other objects are not
// among them: these are told to go.
void FreeParts(const void *object);

} // namespace engine
