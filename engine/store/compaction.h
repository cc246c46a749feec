// Packing: taking the holes out of segments while a book is written, by the engine's Compactor.
#pragma once

#include "engine/store/segments.h"

namespace engine {

// One round of packing, between the compactor's begin and end. Without a compactor nothing is packed.
class Packing {
public:
    Packing(OpenBook &book, bool inPlace);
    ~Packing();
    Packing(const Packing &) = delete;
    Packing &operator=(const Packing &) = delete;

    bool refused() const { return refused_; }
    bool active() const { return active_; }

    // Packs a segment of the open book. False: it stays as it is.
    bool packInPlace(Segments::Loaded &loaded);

    // A packed image of a loaded segment, with a home of its own; null when it stays as it is. Give it to
    // Segments::replace, or forget it.
    Segments::Loaded *pack(Segments::Loaded &loaded);
    void forget(Segments::Loaded &packed);

    // Lets the compactor mend the segments that the header of a book names.
    bool mendReferences(CallRecord &call, OpenBook &book);

private:
    OpenBook &book_;
    bool inPlace_, refused_ = false, active_ = false;
    Directory::Segment packed_;
};

// Packs what a save in place is going to write.
bool packForSave(CallRecord &call, OpenBook &book);

} // namespace engine
