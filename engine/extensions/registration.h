// A library on its way into a book, and what it asks for meanwhile (interface.h).
#pragma once

#include "engine/classes/class_registry.h"

#include <string>
#include <string_view>
#include <vector>

namespace engine {

struct ExtensionRegistration {
    ClassRegistry &registry;
    ClassTable &classes;
    std::string library;
    std::string bookPath;
    std::vector<uint16_t> newClasses = {}; // that the book has not had before
};

bool REGISTEROBJECT(CallRecord &call, ExtensionRegistration &registration,
                    const ClassDescription &description);
// Status 240: there is no such book.
bool REGISTERSYSBOOK(CallRecord &call, ExtensionRegistration &registration, std::string_view path);

} // namespace engine
