// How a class from an extension library describes itself, and what the engine keeps of it.
// engine/extensions/extension.h tells how such a class is written.
#pragma once

#include "engine/classes/property_descriptions.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

namespace engine {

// All that it names must stay as long as the library: constants, best of all.
struct ClassDescription {
    std::string_view name;
    std::string_view base = "*QvxBase*"; // this root, or another class of a library
    uint16_t version = 1;                // grows whenever its record or its data changes
    uint32_t size = 0;                   // bytes that it adds to the record of its base
    uint16_t marks = 0;                  // classMark::focusable, ownsWindows, focusNotice and listener

    std::span<const MessageAnswer> messages;
    std::span<const PropertyAccess> properties;
    std::span<const PropertyDescription> descriptions; // of its own properties, numbered from 0x9000 on

    std::span<const std::byte> data; // of the class, kept in each book
};

// One that a book has.
struct LibraryClass {
    const ClassDescription &description;
    std::string library; // "GAUGE.QVX"
    std::string name;    // another one when the book has a class or property of that name
    size_t size = 0;     // of a record
    std::shared_ptr<const LibraryClass> base; // null: the root of them all
    ClassProcedures procedures;
};

} // namespace engine
