// The segment directory of a book: where each segment lies, and how large it is.
//
// In the file it is a tree of four levels with 16 entries in each node; the lowest 4 bits of a segment's
// number choose the entry of the root, the next 4 that of the node below it, and so on. So a node is known by
// its level and by the lower bits that all its segments share. Nodes are read when something below them is
// wanted and stay in memory (1.6 MB for the fullest book). What a save writes gets a new home in the file.
#pragma once

#include "data/records.h"

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

namespace engine {

inline constexpr uint32_t smallestSegment = 16; // stored: its number, the head of the arena and a block

struct CallRecord;
class NewHomes;
class ServedFile;

class Directory {
public:
    struct Segment {
        uint32_t position = 0;     // home in the book's file; 0: none since it was made or changed its length
        uint32_t newPosition = 0;  // the home that it gets by a save that is going on
        uint32_t workPosition = 0; // a newer copy in the work file; 0: none
        uint32_t length = 0;       // as stored; 0: the entry is damaged
        uint16_t classId = 0;      // of the principal record
        uint16_t selector = 0;     // where it is loaded; 0: nowhere
        bool changed = false;      // memory holds the only current copy
        bool isLoose = false;      // it wants packing, but somebody was at work in it

        bool unsaved() const { return changed || workPosition != 0; }
        bool exists() const { return position || unsaved(); }
    };

    explicit Directory(ServedFile &file);

    // As the header names it; position 0 is an empty directory.
    void setRoot(uint32_t position, uint16_t segments);
    uint16_t segments() const { return nodes_[0].segments; }
    bool full() const { return segments() == capacity(0, 0); }

    // Null with a status when there is no such segment. What it answers stays valid until the book is closed.
    Segment *find(CallRecord &call, uint16_t number);
    // Whether a node that was loaded leads to this segment.
    bool has(uint16_t number) { return segment(number).exists(); }
    // An entry for a new segment, which the caller fills in, and its number. Null with a status.
    Segment *add(CallRecord &call, uint16_t &number);
    void remove(uint16_t number);

    // In a save, a segment gets a new home. Then `save` writes the nodes that have changed, each to a new
    // home as well, and `settle` makes these the homes, or forgets them.
    void move(uint16_t number, Segment &segment, uint32_t position) {
        segment.newPosition = position;
        node(3, number).changed = true;
    }
    bool save(CallRecord &call, NewHomes &homes);
    void settle(bool saved);
    uint32_t savedRoot() const { return nodes_[0].newPosition ? nodes_[0].newPosition : nodes_[0].position; }

    // Calls visit(number, segment) for each segment that has been looked for so far, until it answers false.
    template<class Visit>
    bool forEachKnown(Visit visit) {
        for (size_t leaf = 0; leaf < leaves_.size(); ++leaf) {
            if (!leaves_[leaf]) continue;
            for (size_t slot = 0; slot < 16; ++slot)
                if (Segment &segment = (*leaves_[leaf])[slot]; segment.exists())
                    if (!visit(static_cast<uint16_t>(slot << 12 | leaf), segment)) return false;
        }
        return true;
    }

    // Reads all nodes. False when one of them, or what it says, is damaged.
    bool loadAll(CallRecord &call);
    // Calls visit(position, length) for each node and each known segment that has a home.
    template<class Visit>
    void forEachHome(Visit visit) {
        for (int level = 0; level < 4; ++level)
            for (unsigned number = 0; number < 1u << 4 * level; ++number)
                if (const Node &found = node(level, static_cast<uint16_t>(number)); found.position)
                    visit(found.position, nodeSize(level));
        forEachKnown([&](uint16_t, const Segment &segment) {
            if (segment.position) visit(segment.position, segment.length);
            return true;
        });
    }

    // ---- The shape of the tree, for whoever writes a copy of it ----

    // The node of a level (0 to 3) that leads to a segment number; the root leads to all.
    static uint32_t nodeSize(int level) {
        return level < 3 ? sizeof(data::DirectoryNode) : sizeof(data::DirectoryLeaf);
    }
    // Reads it, so that what lies below is known.
    bool load(CallRecord &call, int level, uint16_t number);
    uint16_t segmentsBelow(int level, uint16_t number) const { return node(level, number).segments; }

    // What the file says about a node and about a segment.
    static data::DirectoryEntry nodeEntry(int level, uint16_t number, uint32_t position, uint16_t segments);
    static data::DirectoryLeafEntry segmentEntry(uint16_t number, const Segment &segment, uint32_t position);

private:
    struct Node {
        uint32_t position = 0; // home in the book's file; 0: none yet
        uint32_t newPosition = 0;
        uint16_t segments = 0; // below it
        bool loaded = false, changed = false;

        bool exists() const { return position || loaded; }
    };
    using Leaf = std::array<Segment, 16>;

    static constexpr size_t nodeIndex(int level, uint16_t number) {
        constexpr size_t first[] = {0, 1, 1 + 16, 1 + 16 + 256};
        return first[level] + (number & ((1u << 4 * level) - 1));
    }
    Node &node(int level, uint16_t number) { return nodes_[nodeIndex(level, number)]; }
    const Node &node(int level, uint16_t number) const { return nodes_[nodeIndex(level, number)]; }
    Segment &segment(uint16_t number) { return (*leaves_[number & 0xFFF])[number >> 12]; }
    static uint32_t capacity(int level, uint16_t number);
    void make(int level, uint16_t number);

    ServedFile &file_;
    std::vector<Node> nodes_;
    std::vector<std::unique_ptr<Leaf>> leaves_;
};

} // namespace engine
