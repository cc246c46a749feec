// What the script values need of the rest of the engine: references to books, pages and objects, and what
// kinds of objects there are. The engine's core supplies both; before it does, and in console programs, such
// values fail politely and only the built-in classes are known.
#pragma once

#include "engine/values/value.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace engine {

struct CallRecord;

// Engine references: values of the types bookReference, layerReference and graphicReference, each counted by
// the engine. The heap holds one count for each reference that scripts know.
class EngineReferences {
public:
    virtual ~EngineReferences() = default;

    virtual void add(Value reference) = 0;
    virtual void release(Value reference) = 0;
    // Whether two references lie on the same page or background.
    virtual bool sameLayer(CallRecord &call, Value a, Value b) = 0;

    // The texts of books, pages, backgrounds, objects and resources, in both directions. Reading answers a
    // counted reference, or the datum of a resource, as a value in the call's frame. They record the error.
    virtual Value toText(CallRecord &call, Value object) = 0;
    virtual Value fromText(CallRecord &call, TypeCode type, Value text) = 0;
};

// What scripts hold: a value of the types book, layer and graphic, made in the call's frame. The heap keeps
// the reference counted until the frame is swept or released; the caller keeps its own count.
Value VALUEFROMCDBVALUE(CallRecord &call, Value reference);
// The engine reference behind such a value, without a count for the caller.
Value referenceOf(const CallRecord &call, Value object);

// Classes of objects by their ids: those of the system. The core adds what extension libraries have brought
// into the book at hand; their ids lie above 60 and differ from book to book.
class ClassInformation {
public:
    virtual ~ClassInformation() = default;

    virtual std::optional<uint16_t> idOf(std::string_view name);
    virtual std::string nameOf(uint16_t id); // empty: no such class
    // Whether the class comes from a library and brings this property.
    virtual bool hasProperty(std::string_view, std::string_view) { return false; }
    bool holdsText(uint16_t id);  // fields, record fields, combo boxes
    bool hasCaption(uint16_t id); // field text or a caption
};

// The core calls these once when the engine starts.
void setEngineReferences(std::unique_ptr<EngineReferences> references);
void setClassInformation(std::unique_ptr<ClassInformation> classes);

EngineReferences &engineReferences();
ClassInformation &classInformation();

} // namespace engine
