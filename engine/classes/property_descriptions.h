// What scripts can learn about the properties of an object: their names, types, ranges and words. The facts
// stand in data/properties.tsv and data/class-properties.tsv, and in the descriptions of classes from
// libraries.
#pragma once

#include "data/choice.h"
#include "data/property-types.h"
#include "engine/classes/class_procedures.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace engine {

struct ClassRow;

struct PropertyDescription {
    uint16_t number = 0;
    std::string_view name;
    data::PropertyType type{};
    uint8_t flags = presentFlags;
    uint16_t low = 0, high = 0; // of the numbers that need no word; high 0: no bounds
    std::span<const data::Choice> words;

    static constexpr uint8_t presentFlags = 7; // of nearly all: it can be read and set

    bool hasWords() const {
        return type == data::PropertyType::keyword || type == data::PropertyType::logical;
    }
    // The number of a word, or of a number within the bounds.
    std::optional<uint16_t> numberOf(std::string_view word) const;
};

// What a class says of one of its properties; nothing when it has no such property to show.
std::optional<PropertyDescription> propertyOfClass(const ClassRow &row, uint16_t number);
std::optional<PropertyDescription> propertyOfClass(const ClassRow &row, std::string_view name);
// The same, but only one that a library has brought.
std::optional<PropertyDescription> libraryProperty(const ClassRow &row, std::string_view name);
std::vector<PropertyDescription> propertiesOfClass(const ClassRow &row);

// List values, made in the call's frame; null where there is nothing to tell.
Value propertyNames(CallRecord &call, const ClassRow &row);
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
