// What scripts can learn about the properties of an object: their names, types, ranges and words. The facts
// stand in data/properties.tsv and data/class-properties.tsv.
#pragma once

#include "data/choice.h"
#include "data/property-types.h"
#include "engine/call_record.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace engine {

struct PropertyDescription {
    uint16_t number = 0;
    std::string_view name;
    data::PropertyType type{};
    uint8_t flags = 0;
    uint16_t low = 0, high = 0; // of the numbers that need no word; high 0: no bounds
    std::span<const data::Choice> words;

    bool hasWords() const {
        return type == data::PropertyType::keyword || type == data::PropertyType::logical;
    }
    // The number of a word, or of a number within the bounds.
    std::optional<uint16_t> numberOf(std::string_view word) const;
};

// What a class says of one of its properties; nothing when it has no such property to show.
std::optional<PropertyDescription> propertyOfClass(uint16_t classId, uint16_t number);
std::optional<PropertyDescription> propertyOfClass(uint16_t classId, std::string_view name);

// List values, made in the call's frame; null where there is nothing to tell.
Value propertyNames(CallRecord &call, uint16_t classId);
// Count, five marks, type, number and a last mark, at the places where scripts look for them.
Value PropertyDescribe(CallRecord &call, const PropertyDescription &property);
enum class PropertyWords : uint8_t {
    all, // lowest and highest number, then each number and its word
    words,
    numbers,
    range
};
Value propertyWords(CallRecord &call, const PropertyDescription &property, PropertyWords which);

} // namespace engine
