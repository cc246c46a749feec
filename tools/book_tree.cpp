/*
 * Walks through a book and writes it as indented text, two spaces for each level. The book comes
 * first, then its backgrounds, pages and viewers one level deeper, and below backgrounds and pages
 * the objects on them, with groups opened recursively. Each record gives a title line, followed by
 * its properties, user properties and script one level further in. A member that cannot be reached
 * doesn't stop the walk: the first status noted is kept beside the text, so a caller can tell a
 * partial tree from a whole one.
 */
#include "tools/book_tree.h"

#include "compiler/compiler.h"
#include "engine/books/book_pages.h"
#include "engine/books/navigation.h"
#include "engine/classes/class_table.h"
#include "engine/clients/clients.h"
#include "engine/clients/references.h"
#include "engine/clients/target.h"
#include "engine/objects/object_list.h"
#include "engine/scripts/object_scripts.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/strings.h"
#include "platform/text.h"

#include <algorithm>

namespace engine {
namespace {

class Tree {
public:
    explicit Tree(CallRecord &call, Value book) : call_(call), book_(book) {}

    // The order of these calls is the order of the text. The tree is moved out at the end, so a
    // `Tree` can write only once.
    BookTree write() {
        writeObject(book_, 0);
        writeMembers(objectMessage::enumerateBackgrounds);
        writeMembers(objectMessage::enumeratePages);
        writeMembers(objectMessage::enumerateViewers);
        return std::move(tree_);
    }

private:
    // Keeps the first reason; later ones don't replace it, and a status of 0 changes nothing.
    void noteMissing() {
        if (!tree_.missing) tree_.missing = call_.status;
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
        // The visitor travels as a pointer in the message and does its work during the call. The
        // check afterwards catches a failure of the enumeration itself.
        CDBSENDVALUE(call_, book_, message, &visitor);
        noteMissing();
    }

    // A background is reached by way of a page: first a reference to a page of that background,
    // then from it the background's own. If the page can't be had, its null reference is returned
    // and the caller notes the status.
    Reference referenceTo(const MemberDetails &member) {
        if (member.classId == objectClass::Viewer)
            return Reference(CDBCREATEGRAPHICREF(call_, book_, objectClass::Viewer, member.id));
        const bool isPage = member.classId == objectClass::Page;
        const Reference page(
            CDBCREATEPAGEREF(call_, book_, isPage ? pageKind::id : pageKind::ofBackground, member.id));
        return isPage || !page ? page : Reference(CDBCREATEBKGNDREF(call_, page));
    }

    void writeObject(Value object, int level) {
        // The target stays in scope until the objects below are written, because its record is
        // used up to then.
        const Target target(call_, object);
        if (!target) return noteMissing();
        writeRecord(target.record(), level);
        // Only pages and backgrounds go on to the objects they hold; the book and viewers end
        // here.
        if (object.type() != valueType::layerReference) return;
        writeObjectsOn(target.record(), level + 1);
    }

    // What lies on a page or background, or in a group.
    void writeObjectsOn(std::byte *holder, int level) {
        const ObjectVisitor visitor = [&](std::byte *object, uint32_t, uint16_t classId) {
            writeRecord(object, level);
            // Members of a group are written right behind it, one level deeper: with a page at
            // level 1, its objects are at 2 and those in a group at 3.
            if (classId == objectClass::Group) writeObjectsOn(object, level + 1);
            return false;
        };
        DispatchSend(call_, holder, objectMessage::enumerate, &visitor, pack(0, enumerate::onlyTheList));
    }

    void writeRecord(std::byte *record, int level) {
        const uint16_t classId = classOf(record);
        const ClassRow *const row = ClassRowOf(call_, record);
        // `title` is the whole text so far, not just this line. Nothing else may add a line until
        // the line end is appended. A page with number 3 and a name gives: Page id 3 "Intro".
        std::string &title = line(level) += row ? row->name : "?";
        if (classId != objectClass::Book)
            title += " id " + std::to_string(DispatchGet(call_, record, property::idNumber));
        std::string name;
        DispatchGet(call_, record, property::name, &name);
        if (!name.empty()) title += " \"" + platform::toUtf8(name) + "\"";
        title += "\n";

        // Without a class row there is no list of properties to go through, but user properties
        // and the script are still tried.
        if (row)
            for (const PropertyDescription &one : propertiesOfClass(*row))
                writeProperty(record, one, level + 1);
        writeUserProperties(record, level + 1);
        writeScript(record, level + 1);
    }

    void writeProperty(std::byte *record, const PropertyDescription &property, int level) {
        // The number and the name already stand in the title line.
        constexpr uint16_t shownBefore[] = {property::idNumber, property::name, property::object};
        if (std::ranges::find(shownBefore, property.number) != std::end(shownBefore)) return;
        // An empty value gives no line, so a property that is empty and one that can't be read
        // look the same in the text.
        const std::string value = valueOf(record, property);
        if (!value.empty()) (line(level) += property.name) += ": " + platform::toUtf8(value) + "\n";
    }

    // Empty for what has no value here, and for lists and resources.
    std::string valueOf(std::byte *record, const PropertyDescription &property) {
        using data::PropertyType;
        // Keeps an answer of 0 apart from no answer. A failure here only leaves the property out;
        // it isn't noted as missing. Larger values, such as texts and boxes, are written through
        // `into`.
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
            // The script is left to `writeScript`, which expands it into readable lines.
            if (property.number == property::script || !get(&text)) return {};
            // No words, no looks: an empty text answers with a document or with nothing.
            if (property.number != property::richtext) return text;
            return isEmpty(record) ? std::string() : withoutFile(text);
        }
        case PropertyType::rectangle: {
            Rect box;
            return get(&box) ? join({box.left, box.top, box.right, box.bottom}) : std::string();
        }
        case PropertyType::logical:
        case PropertyType::keyword: {
            const auto answer = get();
            if (!answer) return {};
            // The first word with this number is shown; a number without a word is shown as it is.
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
            // The 0 only lets the unpacking run without an answer; the result is then thrown away.
            const platform::Point point = MessageValue(answer.value_or(0)).point();
            return answer ? join({point.x, point.y}) : std::string();
        }
        case PropertyType::color:
        case PropertyType::rgbColor: {
            const auto answer = get();
            const auto color = static_cast<uint32_t>(answer.value_or(0));
            // Red is in the lowest byte, so 0x00804020 gives "32,64,128".
            return answer ? join({static_cast<uint8_t>(color), static_cast<uint8_t>(color >> 8),
                                  static_cast<uint8_t>(color >> 16)})
                          : std::string();
        }
        default: return {};
        }
    }

    // Pictures in rich text say from which file they come. Copies of a book shall look the same, and so shall
    // their lines, which end when they are long or behind a paragraph.
    static std::string withoutFile(std::string_view document) {
        constexpr std::string_view origin = "\\resbook", paragraph = "\\par ", lineEnd = "\r\n";
        std::string text;
        while (!document.empty()) {
            // The origin is cut up to the closing brace, which stays so that the braces of the
            // document still match.
            if (document.starts_with(origin)) document.remove_prefix(document.find('}'));
            // A line end behind a paragraph is kept; elsewhere it is only a wrap and is dropped,
            // so "ab", a line end and "cd" become "abcd". The test looks at the text already
            // written, not at the source.
            const bool isLong = document.starts_with(lineEnd) && !text.ends_with(paragraph);
            if (!isLong) text += document[0];
            document.remove_prefix(isLong ? lineEnd.size() : 1);
        }
        return text;
    }

    bool isEmpty(std::byte *text) {
        std::string words;
        DispatchGet(call_, text, property::text, &words);
        return words.empty();
    }

    void writeUserProperties(std::byte *record, int level) {
        // The names come as a list value, whose handle is the number returned.
        const Value names(static_cast<uint32_t>(DispatchGet(call_, record, property::userproperties)));
        for (uint32_t i = 0; i < STACKGETSIZE(call_, names); ++i) {
            const std::string_view name = textOf(call_, STACKELEMENT(call_, names, i));
            // Here the pointer carries the name in, unlike the other gets, where it receives the
            // result.
            const Value value(
                static_cast<uint32_t>(DispatchGet(call_, record, property::userProperty, &name)));
            // A user property with an empty value still gets its line, unlike the built-in ones.
            line(level) += platform::toUtf8(name) + " = " +
                           platform::toUtf8(textOf(call_, VALUETOSTRING(call_, value))) + "\n";
        }
    }

    void writeScript(const std::byte *record, int level) {
        const ObjectScript script = GetObjectScript(call_, record);
        std::string text;
        // A script that is empty or can't be expanded leaves no trace, not even the heading.
        if (script.text.empty() ||
            !COMPILEREXPANDTEXT(text,
                                {reinterpret_cast<const char *>(script.text.data()), script.text.size()}))
            return;
        line(level) += "script:\n";
        // Takes one line at a time and indents it again. A pair of CR and LF counts as one break,
        // a single one of them also. Blank lines are kept, but a break at the very end adds none:
        // "a" with CR and LF has size 3, and `at` becomes 3 after the first line.
        for (size_t at = 0; at < text.size();) {
            const size_t end = std::min(text.find_first_of("\r\n", at), text.size());
            line(level + 1) += platform::toUtf8(text.substr(at, end - at)) + "\n";
            at = end + (text.compare(end, 2, "\r\n") == 0 ? 2 : 1);
        }
    }

    // Starts a line by adding its indent and returns the whole text to append to; the caller must
    // add the line end.
    std::string &line(int level) { return tree_.text.append(static_cast<size_t>(level) * 2, ' '); }

    CallRecord &call_;
    Value book_;
    BookTree tree_;
};

} // namespace

BookTree bookTree(CallRecord &call, Value book) {
    return Tree(call, book).write();
}

} // namespace engine
