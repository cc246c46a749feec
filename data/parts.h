// The parts of a record: what lies in the same segment and belongs to it, such as its name, its texts and its
// script. Whoever copies, frees, checks or packs records finds them all here, and none is forgotten when a
// field is added.
//
//     eachPart(record, size, visit)
//
// calls visit(place, count) for each field that leads to a part, and for those in the items behind the
// record: `size` is what the record really takes up, with them. `place` is a Near<X> &, which may be changed,
// and 0 when there is no such part; `count` Xs lie there in a row (with more behind the only one, when X is
// of that kind). That number comes from the file: compare it with the size of the block. Near<void> leads to
// bytes without parts of their own.
//
//     eachLink(record, size, visit)
//
// does the same for fields that name records in the segment which belong to something else, such as a parent.
//
//     visitByClass(classId, bytes, visit)
//
// calls visit(record) with the record as its class has it. False when it is too short, or when records.tsv
// doesn't know the class.
//
// All this is made from data/records.tsv. What a field means can depend on others; these few stand below.
#pragma once

#include "data/records_walk.h"

#include <type_traits>

namespace data {

// Records without such fields, and items that lead somewhere by themselves.
template<class Record, class Visit>
requires(!std::is_const_v<Record>) void eachPart(Record &, std::size_t, Visit &&) {}
template<class Record, class Visit>
requires(!std::is_const_v<Record>) void eachLink(Record &, std::size_t, Visit &&) {}
template<class Record>
requires(!std::is_const_v<Record>) void clearRunTimeValues(Record &) {}
template<class Record, class Visit>
void eachPart(Near<Record> &place, std::size_t, Visit &&visit) {
    visit(place, 1);
}

// Visits a place that is kept in a plain number.
template<class Part, class Number, class Visit>
void visitNumber(Stored<Number> &number, Visit &visit) {
    Near<Part> place(static_cast<std::uint16_t>(number));
    visit(place, 1);
    number = place.offset;
}

// The script of an object lies beside it, or in segments of its own.
template<class Object, class Visit>
requires requires(Object object) {
    object.script;
}
void eachOtherPart(Object &object, Visit &visit) {
    constexpr std::uint8_t kind = 3, inSegments = 2;
    std::uint8_t flags;
    if constexpr (requires { object.objectFlags; })
        flags = object.objectFlags;
    else
        flags = object.flags;
    if ((flags & kind) != inSegments) visitNumber<void>(object.script, visit);
}

// The data of a picture or a resource lies beside it, or in a large block.
template<class Visit>
void eachOtherPart(Picture &picture, Visit &visit) {
    if (!(picture.pictureFlags & 1)) visitNumber<void>(picture.data, visit);
}
template<class Visit>
void eachOtherPart(ResourceRecord &resource, Visit &visit) {
    if (!(resource.flags & 1)) visitNumber<void>(resource.data, visit);
}

template<class Visit>
void eachOtherPart(StyleRun &run, Visit &visit) {
    constexpr std::uint8_t holdsObject = 8;
    if (run.flags & holdsObject) visitNumber<EmbeddedObject>(run.value, visit);
}

} // namespace data
