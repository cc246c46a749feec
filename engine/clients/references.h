// References: how everybody outside the engine names books, pages, backgrounds and objects.
//
// A reference is a value word (types 26 to 28) with the class of the object in it. It is counted: whoever
// gets one from a call here gives it back with CDBDEREFVALUE, or holds it in a Reference. It stays good while
// pages and objects come and go around it; when its own object is gone, using it fails with status 66.
//
// Calls that make a reference answer noValue when they fail; the others 0. Test the status, not the answer.
#pragma once

#include "engine/call_record.h"
#include "engine/classes/names.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace engine {

struct BookFile;
struct Layer;
struct PropertyDescription;

// ---- Counting ----

Value CDBREFVALUE(Value reference); // null for anything that is no reference
void CDBDEREFVALUE(Value reference);

class Reference {
public:
    Reference() = default;
    // Takes over a count, as calls hand it out.
    explicit Reference(Value counted) : value_(counted) {}
    Reference(const Reference &other) : value_(other ? CDBREFVALUE(other.value_) : noValue) {}
    Reference(Reference &&other) noexcept : value_(std::exchange(other.value_, noValue)) {}
    Reference &operator=(Reference other) noexcept {
        std::swap(value_, other.value_);
        return *this;
    }
    ~Reference() { CDBDEREFVALUE(value_); }

    operator Value() const { return value_; }
    explicit operator bool() const { return value_.isEngineReference(); }
    Value release() { return std::exchange(value_, noValue); }

private:
    Value value_ = noValue;
};

// ---- Making them ----

// An object on a page or background, or in a group or field there (its parent); a viewer of a book. Status 9:
// the object has another class.
Value CDBCREATEGRAPHICREF(CallRecord &call, Value parent, uint16_t classId, uint32_t id);
Value CDBCREATEGRAPHICREF(CallRecord &call, Value parent, uint16_t classId, std::string_view name);
// Pages and backgrounds are found in many ways: CDBCREATEPAGEREF and CDBCREATEBKGNDREF in navigation.h.
// Books: CDBCREATEBOOKREF in books.h.

Value CDBBOOKOFVALUE(CallRecord &call, Value reference);
Value CDBLAYEROFVALUE(CallRecord &call, Value object); // the page or background of an object
Value CDBPARENTVALUE(CallRecord &call, Value reference);

// That of a locked record: a book, page, background, viewer or object.
Value ReferenceFromObject(CallRecord &call, const void *object);
Value referenceTo(BookFile &book);
Value referenceTo(Layer &layer);

// ---- What they name ----

struct ReferenceDetails {
    uint16_t classId = 0;
    uint32_t layerId = 0;
    uint16_t layerClass = 0; // page or background; 0 for books and viewers
    uint32_t id = 0;         // of an object on it
    int position = 0;        // of the page or background
    uint16_t offset = 0;     // of the object's record in the segment of its layer
};
// For an object that is gone, what can still be told, and status 66.
ReferenceDetails CDBQUERYVALUE(CallRecord &call, Value reference);
std::string CDBQUERYFILEPATH(CallRecord &call, Value reference); // of its book
std::string CDBGETCLASSNAMEVALUE(CallRecord &call, Value reference);
// The class of that name in the book of the reference. Status 1: there is none.
uint16_t CDBGETCLASSIDVALUE(CallRecord &call, Value reference, std::string_view name);
// A property that only the library of its class knows; nothing for all others.
std::optional<PropertyDescription> CDBPROPERTYOFVALUE(CallRecord &call, Value reference,
                                                      std::string_view name);

// Whether objects of its class have one of the marks of data/classes.tsv (classMark).
bool CDBCLASSTABLEGETBEHAVIOR(CallRecord &call, Value reference, uint16_t mark);

enum class Sameness : uint8_t { book = 1, layer = 2, object = 4, parent = 8 };
bool CDBSAMEVALUEP(Value a, Value b, Sameness mode);

// ---- Using them ----
//
// Arguments and answers are those of the class (class_procedures.h): texts, rectangles and lists come in an
// object of the caller's whose address is `a`. The context is that of the object meanwhile, and afterwards
// the caller's again. The views that show the object are brought up to date where the message or property
// asks for it.

int64_t CDBGETVALUE(CallRecord &call, Value object, uint16_t property, MessageValue a = {},
                    MessageValue b = {});
int64_t CDBSETVALUE(CallRecord &call, Value object, uint16_t property, MessageValue a = {},
                    MessageValue b = {});
int64_t CDBSENDVALUE(CallRecord &call, Value object, uint16_t message, MessageValue a = {},
                     MessageValue b = {});
// The same on behalf of an instance, which is then the current one.
int64_t CDBGETVALUEEX(CallRecord &call, Client instance, Value object, uint16_t property, MessageValue a = {},
                      MessageValue b = {});
int64_t CDBSETVALUEEX(CallRecord &call, Client instance, Value object, uint16_t property, MessageValue a = {},
                      MessageValue b = {});
int64_t CDBSENDVALUEEX(CallRecord &call, Client instance, Value object, uint16_t message, MessageValue a = {},
                       MessageValue b = {});

} // namespace engine
