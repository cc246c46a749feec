/*
 * Lengthens the records on a page that are shorter than their extension class now asks for. The
 * new sizes are gathered first, then the records are reallocated within one change, and at last a
 * walk from the principal record puts the new offsets where the old ones stood. The walk needs the
 * finished map, since any record may point to any other.
 */
#include "engine/extensions/older_objects.h"

#include "engine/classes/id_table.h"
#include "engine/store/parts.h"

#include <map>
#include <set>

namespace engine {
namespace {

// Goes along all that hangs on a record, and puts in new places for old ones.
struct Moving {
    const void *inSegment;
    const std::map<uint16_t, uint16_t> &moved;
    std::set<uint16_t> seen = {};

    template<class Record>
    void rename(Near<Record> &place) const {
        const auto found = moved.find(place.offset);
        if (found != moved.end()) place.offset = found->second;
    }
    template<class Record>
    void operator()(Near<Record> &place, size_t count) {
        if (!place) return;
        rename(place);
        // Following a place once ends rings. It also keeps offsets from being renamed twice: with
        // 100 moved to 300 and 200 to 100, a link to 200 becomes 100, and a second visit would
        // make it 300.
        if (seen.insert(place.offset).second) follow(place, count);
    }
    template<class Record>
    void follow(Near<Record> place, size_t count) {
        eachRecordAt(inSegment, place, count, [this](auto &record, size_t size) {
            // Links are only renamed; parts are renamed and followed as well.
            data::eachLink(record, size, [this](auto &link, size_t) { rename(link); });
            data::eachPart(record, size, *this);
        });
    }
};

} // namespace

bool lengthenOlderObjects(CallRecord &call, data::Page &layer, const ClassTable &classes) {
    if (classes.libraries.empty()) return true;
    std::map<uint16_t, uint16_t> longer; // sizes by place
    for (const IdEntry &entry : idEntries(call, &layer, layer.ids)) {
        const auto bytes = nearBytes(&layer, entry.object.offset);
        const ClassRow *const row = bytes.empty() ? nullptr : classes.row(classOf(bytes.data()));
        if (row && row->extension && bytes.size() < row->size) longer[entry.object.offset] = row->size;
    }
    if (longer.empty()) return true;

    const StoreFile file = OBJGETFILE(&layer);
    // Read before the change, which would set it. Afterwards the mark is cleared only if it was
    // clear before, and the status is kept across that call.
    const bool wasChanged = ObjFileInfo(call, file).changed;
    const bool isDone = changeTogether(call, &layer, [&] {
        std::map<uint16_t, uint16_t> moved;
        for (const auto &[place, size] : longer) {
            const Near<void> now = OBJREALLOCNEAR(call, &layer, Near<void>(place), size);
            if (!now) return false;
            moved[place] = now.offset;
        }
        Moving{&layer, moved}.follow(Near<data::PageObject>(principalOffset), 1);
        return true;
    });
    const uint8_t status = call.status;
    if (!wasChanged) ObjFileClearChanged(call, file);
    call.status = status;
    return isDone;
}

} // namespace engine
