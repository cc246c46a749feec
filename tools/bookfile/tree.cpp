#include "engine/clients/target.h"
#include "tools/bookfile/command.h"

#include "compiler/compiler.h"
#include "engine/books/book_pages.h"
#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/classes/class_table.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"
#include "engine/engine_start.h"
#include "engine/objects/object_list.h"
#include "engine/scripts/object_scripts.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/script_heap.h"
#include "engine/values/strings.h"
#include "platform/files.h"
#include "platform/text.h"

#include <algorithm>
#include <iostream>

namespace bookfile {
namespace {

using namespace engine;

class Tree {
public:
    explicit Tree(CallRecord &call, Value book) : call_(call), book_(book) {}

    // Why something is missing from the tree; 0 when it is whole.
    uint8_t write() {
        writeObject(book_, 0);
        writeMembers(objectMessage::enumerateBackgrounds);
        writeMembers(objectMessage::enumeratePages);
        writeMembers(objectMessage::enumerateViewers);
        return missing_;
    }

private:
    void noteMissing() {
        if (!missing_) missing_ = call_.status;
    }

    void writeMembers(uint16_t message) {
        const MemberVisitor visitor = [this](const MemberDetails &member) {
            const Reference reference = referenceTo(member);
            if (reference)
                writeObject(reference, 1);
            else
                noteMissing();
            return true;
        };
        CDBSENDVALUE(call_, book_, message, &visitor);
        noteMissing();
    }

    Reference referenceTo(const MemberDetails &member) {
        if (member.classId == objectClass::Viewer)
            return Reference(CDBCREATEGRAPHICREF(call_, book_, objectClass::Viewer, member.id));
        const bool isPage = member.classId == objectClass::Page;
        const Reference page(
            CDBCREATEPAGEREF(call_, book_, isPage ? pageKind::id : pageKind::ofBackground, member.id));
        return isPage || !page ? page : Reference(CDBCREATEBKGNDREF(call_, page));
    }

    void writeObject(Value object, int level) {
        const Target target(call_, object);
        if (!target) return noteMissing();
        writeRecord(target.record(), level);
        if (object.type() != valueType::layerReference) return;
        writeObjectsOn(target.record(), level + 1);
    }

    // What lies on a page or background, or in a group.
    void writeObjectsOn(std::byte *holder, int level) {
        const ObjectVisitor visitor = [&](std::byte *object, uint32_t, uint16_t classId) {
            writeRecord(object, level);
            if (classId == objectClass::Group) writeObjectsOn(object, level + 1);
            return false;
        };
        DispatchSend(call_, holder, objectMessage::enumerate, &visitor, pack(0, enumerate::onlyTheList));
    }

    void writeRecord(std::byte *record, int level) {
        const uint16_t classId = classOf(record);
        const ClassRow *const row = ClassRowOf(call_, record);
        line(level) << (row ? row->name : "?");
        if (classId != objectClass::Book)
            std::cout << " id " << DispatchGet(call_, record, property::idNumber);
        std::string name;
        DispatchGet(call_, record, property::name, &name);
        if (!name.empty()) std::cout << " \"" << platform::toUtf8(name) << "\"";
        std::cout << "\n";

        if (row)
            for (const PropertyDescription &one : propertiesOfClass(*row))
                writeProperty(record, one, level + 1);
        writeUserProperties(record, level + 1);
        writeScript(record, level + 1);
    }

    void writeProperty(std::byte *record, const PropertyDescription &property, int level) {
        constexpr uint16_t shownBefore[] = {property::idNumber, property::name, property::object};
        if (std::ranges::find(shownBefore, property.number) != std::end(shownBefore)) return;
        const std::string value = valueOf(record, property);
        if (!value.empty()) line(level) << property.name << ": " << platform::toUtf8(value) << "\n";
    }

    // Empty for what has no value here, and for lists and resources.
    std::string valueOf(std::byte *record, const PropertyDescription &property) {
        using data::PropertyType;
        const auto get = [&](MessageValue into = {}) {
            const int64_t answer = DispatchGet(call_, record, property.number, into);
            return call_.status ? std::nullopt : std::optional(answer);
        };
        const auto join = [](std::initializer_list<int> numbers) {
            std::string text;
            for (const int number : numbers) text += (text.empty() ? "" : ",") + std::to_string(number);
            return text;
        };
        switch (property.type) {
        case PropertyType::string: {
            std::string text;
            if (property.number == property::script || !get(&text)) return {};
            return text;
        }
        case PropertyType::rectangle: {
            Rect box;
            return get(&box) ? join({box.left, box.top, box.right, box.bottom}) : std::string();
        }
        case PropertyType::logical:
        case PropertyType::keyword: {
            const auto answer = get();
            if (!answer) return {};
            for (const data::Choice &word : property.words)
                if (word.number == *answer) return std::string(word.text);
            return std::to_string(*answer);
        }
        case PropertyType::integer:
        case PropertyType::number: {
            const auto answer = get();
            return answer ? std::to_string(*answer) : std::string();
        }
        case PropertyType::point: {
            const auto answer = get();
            const platform::Point point = MessageValue(answer.value_or(0)).point();
            return answer ? join({point.x, point.y}) : std::string();
        }
        case PropertyType::color:
        case PropertyType::rgbColor: {
            const auto answer = get();
            const auto color = static_cast<uint32_t>(answer.value_or(0));
            return answer ? join({static_cast<uint8_t>(color), static_cast<uint8_t>(color >> 8),
                                  static_cast<uint8_t>(color >> 16)})
                          : std::string();
        }
        default: return {};
        }
    }

    void writeUserProperties(std::byte *record, int level) {
        const Value names(static_cast<uint32_t>(DispatchGet(call_, record, property::userproperties)));
        for (uint32_t i = 0; i < STACKGETSIZE(call_, names); ++i) {
            const std::string_view name = textOf(call_, STACKELEMENT(call_, names, i));
            const Value value(
                static_cast<uint32_t>(DispatchGet(call_, record, property::userProperty, &name)));
            line(level) << platform::toUtf8(name) << " = "
                        << platform::toUtf8(textOf(call_, VALUETOSTRING(call_, value))) << "\n";
        }
    }

    void writeScript(const std::byte *record, int level) {
        const ObjectScript script = GetObjectScript(call_, record);
        std::string text;
        if (script.text.empty() ||
            !COMPILEREXPANDTEXT(text,
                                {reinterpret_cast<const char *>(script.text.data()), script.text.size()}))
            return;
        line(level) << "script:\n";
        for (size_t at = 0; at < text.size();) {
            const size_t end = std::min(text.find_first_of("\r\n", at), text.size());
            line(level + 1) << platform::toUtf8(text.substr(at, end - at)) << "\n";
            at = end + (text.compare(end, 2, "\r\n") == 0 ? 2 : 1);
        }
    }

    static std::ostream &line(int level) {
        for (int i = 0; i < level; ++i) std::cout << "  ";
        return std::cout;
    }

    CallRecord &call_;
    Value book_;
    uint8_t missing_ = 0;
};

} // namespace

// What a book holds: its backgrounds and pages with their objects, and its viewers.
void tree(const Arguments &arguments) {
    CallRecord call;
    call.heap = HEAPREGISTER(); // values of properties live as long as the command
    CDBINIT(call);
    const Client client = CDBCREATEINSTANCE(call, {}, true, 0);
    if (!client || !CDBFILEOPEN(call, client, platform::fromHostPath(arguments[0])))
        throw console::statusFailure(call.status);
    uint8_t missing;
    {
        const Reference book(CDBCREATEBOOKREF(call, {}, client));
        missing = Tree(call, book).write();
    }
    CDBFILECLOSE(call, client, true);
    HEAPDEREGISTER(call.heap);
    if (missing) throw console::statusFailure(missing);
}

} // namespace bookfile
