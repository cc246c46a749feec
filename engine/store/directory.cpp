/*
 * Finds segments by number through a tree of four levels with 16 slots a node, read from the file
 * as it is needed. The number is used up from its lowest four bits: 0x1234 goes through slots 4,
 * 3, 2 and 1. Nodes count the segments below them, and add relies on these sums to choose a
 * number, so load verifies them and add and remove keep them right along the whole path. Saving
 * has two steps: save writes nodes and notes new positions, and settle then adopts or discards
 * them.
 */
#include "engine/store/directory.h"

#include "engine/call_record.h"
#include "engine/status.h"
#include "engine/store/new_homes.h"
#include "engine/store/served_file.h"

#include <optional>
#include <utility>

namespace engine {
namespace {

constexpr uint16_t unusable = 0xFFFF; // no segment has this number
// Nodes and segments stand in memory behind 6 bytes that are not stored.
constexpr uint16_t headLength = 6;
constexpr uint16_t smallItem = 4;

} // namespace

Directory::Directory(ServedFile &file) : file_(file), nodes_(nodeIndex(3, 0xFFF) + 1), leaves_(0x1000) {}

// Position 0 means that there is no tree yet, so the count is dropped with it.
void Directory::setRoot(uint32_t position, uint16_t segments) {
    nodes_[0] = {position, 0, position ? segments : uint16_t{0}};
}

// A node of level 3 has room for 16 segments, the root for 65,536. On the path to 0xFFFF it is one
// less, which also lets the count of the root fit into 16 bits.
uint32_t Directory::capacity(int level, uint16_t number) {
    const uint32_t below = 1u << 4 * (4 - level);
    return nodeIndex(level, number) == nodeIndex(level, unusable) ? below - 1 : below;
}

// The node must exist, and its parent must have been loaded, as that is what enters its position.
// A node counts as loaded only after its sums agree, so a failed one is read again at the next
// call.
bool Directory::load(CallRecord &call, int level, uint16_t number) {
    Node &parent = node(level, number);
    if (parent.loaded) return true;
    // Callers may pass a whole segment number; at level 2, 0x1234 becomes node 0x34, whose slot 2
    // leads to node 0x234.
    number &= static_cast<uint16_t>((1u << 4 * level) - 1);
    uint32_t segments = 0;
    if (level < 3) {
        data::DirectoryNode stored;
        if (!file_.read(call, parent.position, &stored, sizeof stored)) return false;
        for (unsigned slot = 0; slot < 16; ++slot) {
            const data::DirectoryEntry &entry = stored.entries[slot];
            const auto child = static_cast<uint16_t>(slot << 4 * level | number);
            node(level + 1, child) = {};
            if (!entry.position) continue;
            node(level + 1, child).position = entry.position;
            node(level + 1, child).segments = entry.segments;
            segments += entry.segments;
            if (entry.segments > capacity(level + 1, child)) return fail(call, status::damaged);
        }
    } else {
        data::DirectoryLeaf stored;
        if (!file_.read(call, parent.position, &stored, sizeof stored)) return false;
        auto leaf = std::make_unique<Leaf>();
        for (unsigned slot = 0; slot < 16; ++slot) {
            const data::DirectoryLeafEntry &entry = stored.entries[slot];
            if (!entry.position) continue;
            // 65,536 does not fit into the 16 bits of the entry and is stored as 0.
            const uint32_t length = entry.length ? uint32_t{entry.length} : 0x10000;
            // A bad entry is kept with length 0. That makes find report this segment as damaged
            // while its neighbours stay usable.
            const bool good = entry.number == (slot << 12 | number) && length >= smallestSegment;
            (*leaf)[slot] = {entry.position, 0, 0, good ? length : 0, entry.classId};
            ++segments;
        }
        leaves_[number] = std::move(leaf);
    }
    // New numbers are chosen by these sums.
    if (segments != parent.segments) return fail(call, status::damaged);
    parent.loaded = true;
    return true;
}

Directory::Segment *Directory::find(CallRecord &call, uint16_t number) {
    for (int level = 0; level < 4; ++level) {
        // Tested before load, which would otherwise read a node that has no place in the file.
        if (!node(level, number).exists()) {
            call.status = status::noSegment;
            return nullptr;
        }
        if (!load(call, level, number)) return nullptr;
    }
    Segment &found = segment(number);
    if (found.exists() && found.length) return &found;
    call.status = found.exists() ? status::damaged : status::noSegment;
    return nullptr;
}

// Goes from the root down, because loading one level enters the nodes of the next. A damaged node
// does not stop the walk, so that as much as possible gets loaded.
bool Directory::loadAll(CallRecord &call) {
    bool sound = true;
    for (int level = 0; level < 4; ++level)
        for (unsigned number = 0; number < 1u << 4 * level; ++number)
            if (node(level, static_cast<uint16_t>(number)).exists())
                sound &= load(call, level, static_cast<uint16_t>(number));
    return forEachKnown([](uint16_t, const Segment &segment) { return segment.length != 0; }) && sound;
}

// Counts as loaded, since there is nothing in the file to read, and as changed, so that save gives
// it a place.
void Directory::make(int level, uint16_t number) {
    node(level, number) = {0, 0, 0, true, true};
    if (level == 3) leaves_[number & 0xFFF] = std::make_unique<Leaf>();
}

// Builds the number four bits at a time on the way down. The segment returned is still blank and
// has to be filled by the caller.
Directory::Segment *Directory::add(CallRecord &call, uint16_t &number) {
    number = 0;
    if (full()) {
        call.status = status::noNumberLeft;
        return nullptr;
    }
    if (!nodes_[0].exists()) make(0, 0);
    for (int level = 0; level < 3; ++level) {
        // Fill up what is there before anything new is begun, and best of all what is in memory.
        if (!load(call, level, number)) return nullptr;
        std::optional<uint16_t> best, empty;
        for (unsigned slot = 0; slot < 16; ++slot) {
            const auto child = static_cast<uint16_t>(slot << 4 * level | number);
            const Node &candidate = node(level + 1, child);
            // Being in memory counts before being full: a loaded node with 3 segments wins over
            // one with 15 that would have to be read.
            const auto rank = [](const Node &node) { return std::pair(node.loaded, node.segments); };
            if (!candidate.exists()) {
                if (!empty) empty = child;
            } else if (candidate.segments < capacity(level + 1, child) &&
                       (!best || rank(candidate) > rank(node(level + 1, *best)))) {
                best = child;
            }
        }
        // When no child has room there is an empty slot, because the node itself was chosen for
        // having room.
        number = best ? *best : *empty;
        if (!best) make(level + 1, number);
    }
    if (!load(call, 3, number)) return nullptr;
    // Ends at a free slot, as the leaf is not full. In an empty leaf 0xFFF, slot 15 would give
    // 0xFFFF, so slot 14 is taken.
    unsigned slot = 15;
    while (has(static_cast<uint16_t>(slot << 12 | number)) || (slot << 12 | number) == unusable) --slot;
    number |= static_cast<uint16_t>(slot << 12);
    // Counted after the last step that can fail, so an error leaves the sums as they were.
    for (int level = 0; level < 4; ++level) {
        ++node(level, number).segments;
        node(level, number).changed = true;
    }
    return &segment(number);
}

// The segment must exist and its leaf be loaded, or the counts along the path would go wrong.
void Directory::remove(uint16_t number) {
    segment(number) = {};
    for (int level = 0; level < 4; ++level) {
        --node(level, number).segments;
        node(level, number).changed = true;
    }
}

data::DirectoryEntry Directory::nodeEntry(int level, uint16_t number, uint32_t position, uint16_t segments) {
    data::DirectoryEntry entry = {};
    entry.position = position;
    entry.flags = smallItem;
    entry.headLength = headLength;
    entry.length = static_cast<uint16_t>(nodeSize(level));
    entry.segments = segments;
    entry.full = segments == capacity(level, number);
    return entry;
}

data::DirectoryLeafEntry Directory::segmentEntry(uint16_t number, const Segment &segment, uint32_t position) {
    data::DirectoryLeafEntry entry = {};
    entry.position = position;
    entry.headLength = headLength;
    entry.length = static_cast<uint16_t>(segment.length); // 65,536 becomes 0
    entry.number = number;
    entry.classId = segment.classId;
    return entry;
}

// Works from the leaves to the root, because a node stores the positions of its children and these
// must have their new homes first.
bool Directory::save(CallRecord &call, NewHomes &homes) {
    const auto homeOf = [](const auto &item) { return item.newPosition ? item.newPosition : item.position; };
    for (int level = 3; level >= 0; --level) {
        for (unsigned number = 0; number < 1u << 4 * level; ++number) {
            Node &parent = node(level, static_cast<uint16_t>(number));
            // A node that is not loaded stays where it is, even if far off, since its entries are
            // not in memory to be written.
            if (!parent.changed && !(parent.loaded && homes.isFar(parent.position))) continue;
            data::DirectoryNode upper = {};
            data::DirectoryLeaf leaf = {};
            for (unsigned slot = 0; slot < 16; ++slot) {
                const auto child = static_cast<uint16_t>(slot << 4 * level | number);
                if (level == 3) {
                    if (const Segment &below = segment(child); below.exists())
                        leaf.entries[slot] = segmentEntry(child, below, homeOf(below));
                } else if (const Node &below = node(level + 1, child); below.exists()) {
                    upper.entries[slot] = nodeEntry(level + 1, child, homeOf(below), below.segments);
                }
            }
            const void *bytes = level < 3 ? static_cast<const void *>(&upper) : &leaf;
            parent.newPosition = homes.move(call, bytes, nodeSize(level), parent.position);
            if (!parent.newPosition) return false;
            // The parent now holds an outdated position and must be written too, which the next
            // level does.
            if (level > 0) node(level - 1, static_cast<uint16_t>(number)).changed = true;
        }
    }
    return true;
}

void Directory::settle(bool saved) {
    const auto settle = [&](auto &item) {
        // The new position is taken away in either case. After a failed save the old position and
        // the changed mark remain, so the next save writes the item again.
        const uint32_t position = std::exchange(item.newPosition, 0);
        if (!saved || !position) return false;
        item.position = position;
        item.changed = false;
        return true;
    };
    for (Node &node : nodes_) settle(node);
    forEachKnown([&](uint16_t, Segment &segment) {
        if (settle(segment)) segment.workPosition = 0;
        return true;
    });
}

} // namespace engine
