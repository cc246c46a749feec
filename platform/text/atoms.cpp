/*
 * Keeps names under 16-bit numbers and counts how often each was added. An atom is 0xC000 plus an
 * index into entries_, while numbers_ leads from the lower-case name back to the atom; both must
 * change together. The global functions pass their calls on to one shared table.
 */
#include "platform/atoms.h"

#include "platform/machine.h"
#include "platform/text.h"

#include <charconv>

namespace platform {
namespace {

constexpr uint16_t firstAtom = 0xC000;

struct GlobalAtoms {
    AtomTable table;
};

// "#123" names the number itself.
uint16_t plainNumber(std::string_view name) {
    uint16_t number = 0;
    if (!name.starts_with('#')) return 0;
    const auto [end, error] = std::from_chars(name.data() + 1, name.data() + name.size(), number);
    // #0, #49152 and #12x all give 0 here, so add() and find() treat them as ordinary names.
    return error == std::errc() && end == name.data() + name.size() && number < firstAtom ? number : 0;
}

} // namespace

uint16_t AtomTable::add(std::string_view name) {
    if (const uint16_t number = plainNumber(name)) return number;
    if (name.empty() || name.size() > 255) return 0;
    // The key ignores case, while the entry keeps the spelling that was added first.
    const auto [it, isNew] = numbers_.try_emplace(AnsiLower(name));
    if (isNew) {
        size_t index = 0;
        while (index < entries_.size() && entries_[index].count) ++index;
        // Indexes end at 0x3FFF, which gives atom 0xFFFF. When all are taken, the key just
        // inserted must go again, or find() would come upon a name without an entry.
        if (index > 0xFFFF - firstAtom) return numbers_.erase(it), uint16_t{0};
        if (index == entries_.size()) entries_.emplace_back();
        entries_[index].name = name;
        it->second = static_cast<uint16_t>(firstAtom + index);
    }
    ++entries_[it->second - firstAtom].count;
    return it->second;
}

uint16_t AtomTable::find(std::string_view name) const {
    if (const uint16_t number = plainNumber(name)) return number;
    const auto it = numbers_.find(AnsiLower(name));
    return it == numbers_.end() ? 0 : it->second;
}

uint16_t AtomTable::remove(uint16_t atom) {
    if (atom < firstAtom) return 0;
    const size_t index = atom - firstAtom;
    // Returning the atom itself reports failure; 0 is success.
    if (index >= entries_.size() || !entries_[index].count) return atom;
    // The entry stays with a count of 0, so the other atoms keep their index and add() can reuse
    // the place.
    if (--entries_[index].count == 0) numbers_.erase(AnsiLower(entries_[index].name));
    return 0;
}

std::string AtomTable::name(uint16_t atom) const {
    if (atom && atom < firstAtom) return '#' + std::to_string(atom);
    const size_t index = atom - firstAtom;
    return atom && index < entries_.size() && entries_[index].count ? entries_[index].name : "";
}

uint16_t GlobalAddAtom(std::string_view name) {
    return shared<GlobalAtoms>().table.add(name);
}

uint16_t GlobalFindAtom(std::string_view name) {
    return shared<GlobalAtoms>().table.find(name);
}

uint16_t GlobalDeleteAtom(uint16_t atom) {
    return shared<GlobalAtoms>().table.remove(atom);
}

std::string GlobalGetAtomName(uint16_t atom) {
    return shared<GlobalAtoms>().table.name(atom);
}

} // namespace platform
