// Writes cells and follows the evaluation stack meanwhile, for the decoder.
//
// What is only pushed to be used at once is never pushed: it waits as an operand, and whoever takes it reads
// it where it is. What a cell leaves on top can go to a variable at once.
#pragma once

#include "app/runtime/machine/decoder.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace app {

inline constexpr int numberSize = 10, wordSize = 2, valueSize = 4;

// Where an operand is: in a place, or a constant that stands in the code. A number may also lie in a place as
// an integer of 4 bytes.
struct Operand {
    enum class Kind : uint8_t { place, address, constant, integer, real, longPlace };
    Kind kind = Kind::place;
    int32_t place = 0; // of an address: the place that it names
    uint64_t bits = 0;

    bool isPlace() const { return kind == Kind::place; }
    bool reads(int32_t from, int32_t end, int size) const {
        if (kind == Kind::longPlace) size = 4;
        return (isPlace() || kind == Kind::longPlace) && place < end && place + size > from;
    }
};

class CellWriter {
    // On the stack, but not written there yet.
    struct Pending {
        Operand operand;
        int32_t place; // where it belongs
        int size;
    };

protected:
    // ---- The stack ----

    // The place of what lies on top when so many bytes are on the stack.
    int32_t placeAt(int32_t bytes) const { return -(made->frameBytes + bytes); }

    void push(Operand operand, int size) {
        depth += size;
        pending.push_back({operand, placeAt(depth), size});
    }
    void pushConstant(uint64_t bits, int size) { push({Operand::Kind::constant, 0, bits}, size); }

    // What lies on top, of this size.
    Operand take(int size) {
        const int32_t place = placeAt(depth);
        depth -= size;
        if (!pending.empty() && pending.back().place == place) {
            const Pending top = pending.back();
            if (top.size == size) {
                pending.pop_back();
                return top.operand;
            }
            if (size == numberSize && top.size == wordSize && pending.size() > 1 &&
                pending[pending.size() - 2].size == 8 && top.operand.kind == Operand::Kind::constant &&
                pending[pending.size() - 2].operand.kind == Operand::Kind::constant) {
                const uint64_t bits = pending[pending.size() - 2].operand.bits;
                pending.resize(pending.size() - 2);
                return {top.operand.bits ? Operand::Kind::integer : Operand::Kind::real, 0, bits};
            }
            settle();
        }
        return {Operand::Kind::place, place};
    }
    // The same, but in a place. A constant goes to where it belongs.
    int32_t takePlace(int size) {
        const int32_t home = placeAt(depth);
        return inPlace(take(size), home, size);
    }
    int32_t inPlace(const Operand &operand, int32_t home, int size) {
        if (operand.isPlace()) return operand.place;
        write({operand, home, size});
        return home;
    }

    // Takes what lies on top when it is the address of a place.
    bool takeAddressOf(int32_t place) {
        if (pending.empty() || pending.back().place != placeAt(depth) ||
            pending.back().operand.kind != Operand::Kind::address || pending.back().operand.place != place)
            return false;
        take(wordSize);
        return true;
    }
    // Below 0: makes room.
    void drop(int32_t bytes) {
        const int32_t end = placeAt(depth - bytes);
        while (bytes > 0 && !pending.empty() && pending.back().place < end) {
            if (pending.back().place + pending.back().size > end) {
                settle();
                break;
            }
            pending.pop_back();
        }
        depth -= bytes;
    }
    void copyTop(int32_t bytes) {
        const int32_t place = placeAt(depth);
        if (!pending.empty() && pending.back().place == place && pending.back().size == bytes) {
            Pending &top = pending.back();
            // An integer may lie where its number will, so the second one could not read it any more.
            if (top.operand.kind == Operand::Kind::longPlace &&
                top.operand.reads(place, place + bytes, bytes)) {
                write(top);
                top.operand = {Operand::Kind::place, place};
            }
            return push(Operand(top.operand), bytes);
        }
        if (!pending.empty() && pending.back().place < place + bytes) settle();
        if (bytes == wordSize || bytes == valueSize || bytes == 8 || bytes == numberSize)
            return push({Operand::Kind::place, place}, bytes);
        emitResult(Operation::copyBytes, bytes, place, bytes);
    }

    // Writes everything that waits to where it belongs.
    void settle() {
        for (const Pending &item : pending) write(item);
        pending.clear();
        result = {};
    }
    void beginBlock() {
        settle();
        blockStart = made->cells.size();
    }
    // The cell so many before the end, unless a jump may lead behind it.
    Cell *earlierCell(size_t back) {
        const size_t count = made->cells.size();
        return count >= back && count - back >= blockStart ? &made->cells[count - back] : nullptr;
    }
    // Whether something waits to be read from a place.
    bool isAwaited(int32_t place, int size) const {
        return std::ranges::any_of(
            pending, [&](const Pending &item) { return item.operand.reads(place, place + size, item.size); });
    }
    // Before a place changes, what waits to be read from there is read.
    bool settleReadersOf(int32_t place, int size) {
        bool hasWritten = false;
        for (Pending &item : pending) {
            if (!item.operand.reads(place, place + size, item.size)) continue;
            write(item);
            item.operand = {Operand::Kind::place, item.place};
            hasWritten = true;
        }
        return hasWritten;
    }

    void write(const Pending &item) {
        const Operand &from = item.operand;
        const auto copy = [&](Operation operation) { emit(operation, item.place, from.place); };
        const auto set = [&](Operation operation) { emit(operation, item.place).bits = from.bits; };
        switch (from.kind) {
        case Operand::Kind::place:
            if (from.place == item.place) return;
            switch (item.size) {
            case 2: return copy(Operation::copyWord);
            case 4: return copy(Operation::copyLong);
            case 8: return copy(Operation::copyQuad);
            case 10: return copy(Operation::copyNumber);
            default: emit(Operation::copyBytes, item.place, from.place, item.size); return;
            }
        case Operand::Kind::address: emit(Operation::nearAddress, item.place, from.place); return;
        case Operand::Kind::longPlace: emit(Operation::numberFromLong, item.place, from.place); return;
        case Operand::Kind::constant:
            return set(item.size == 2   ? Operation::setWord
                       : item.size == 4 ? Operation::setLong
                                        : Operation::setQuad);
        case Operand::Kind::integer:
        case Operand::Kind::real:
            emit(Operation::setNumber, item.place, 0, from.kind == Operand::Kind::integer).bits = from.bits;
        }
    }

    // ---- Cells ----

    Cell &emit(Operation operation, int32_t a = 0, int32_t b = 0, int32_t c = 0) {
        result = {};
        made->cells.push_back(
            {operation, static_cast<int16_t>(a), static_cast<int16_t>(b), static_cast<int16_t>(c)});
        return made->cells.back();
    }
    // A cell that reads its operands before it writes its result, the new top of the stack.
    Cell &emitResult(Operation operation, int size, int32_t b = 0, int32_t c = 0) {
        depth += size;
        Cell &cell = emit(operation, placeAt(depth), b, c);
        result = {made->cells.size() - 1, placeAt(depth), size};
        return cell;
    }

    // Takes what is on top to a place of the frame.
    void popTo(int32_t place, int size) {
        const bool isResult = result.size == size && result.place == placeAt(depth) &&
                              result.cell + 1 == made->cells.size() &&
                              (pending.empty() || pending.back().place != result.place);
        const size_t cell = result.cell;
        const Operand from = take(size);
        const bool hasWritten = settleReadersOf(place, size);
        if (isResult && !hasWritten) {
            made->cells[cell].a = static_cast<int16_t>(place);
            result = {};
        } else {
            write({from, place, size});
        }
    }

    std::unique_ptr<DecodedHandler> made = std::make_unique<DecodedHandler>();
    int32_t depth = 0; // bytes on the evaluation stack

    // What the last cell has left on top of the stack, so that it can go elsewhere at once.
    struct Result {
        size_t cell = SIZE_MAX;
        int32_t place = 0;
        int size = 0;
    };
    Result result;

private:
    std::vector<Pending> pending;
    size_t blockStart = 0; // the first cell behind the last place to which jumps lead
};

} // namespace app
