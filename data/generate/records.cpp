/*
 * Reads the rows of a table into a list of records and turns that list into three C++ texts. The
 * constructor does all the reading and checking: each row goes to readField, which appends
 * finished code lines to the strings of its record and leaves the lines for the walk to readPart.
 * header, source and walk later only join these strings, in the order of the table. That order
 * matters: a record held by value or as a base must stand before the one that holds it, because
 * look-ups see only what has been read so far.
 */
#include "records.h"

#include <algorithm>
#include <map>

namespace generate {
namespace {

// The C++ type to write and its width in bytes, against which the width column is checked. "near"
// and "link" give the same type; they differ only in the walk that readPart puts them in.
const std::map<std::string, std::pair<const char *, long>> simpleTypes = {
    {"u8", {"std::uint8_t", 1}},           {"u16", {"Stored<std::uint16_t>", 2}},
    {"u32", {"Stored<std::uint32_t>", 4}}, {"i16", {"Stored<std::int16_t>", 2}},
    {"i32", {"Stored<std::int32_t>", 4}},  {"handle", {"Stored<std::uint16_t>", 2}},
    {"near", {"Near<void>", 2}},           {"ref", {"ObjRef", 4}},
    {"point", {"StoredPoint", 4}},         {"rect", {"StoredRectangle", 8}},
    {"color", {"StoredColor", 4}},         {"link", {"Near<void>", 2}},
};

// Both prefixes have five characters, so one substr serves them, and the recursion handles the
// target: "near:u16" becomes "Near<Stored<std::uint16_t>>". A name that is not in the map comes
// back unchanged, since a record's name is also its C++ type.
std::string codeOf(const std::string &type) {
    if (const auto simple = simpleTypes.find(type); simple != simpleTypes.end()) return simple->second.first;
    const bool leads = type.starts_with("near:") || type.starts_with("link:");
    return leads ? "Near<" + codeOf(type.substr(5)) + ">" : type;
}

// "near:X[count]" without the number of items.
std::string withoutCount(const std::string &type) {
    // Without a bracket find gives npos, and the whole type comes back.
    return type.substr(0, type.find('['));
}

} // namespace

Records::Records(const Table &table) : table(table) {
    for (const Row &row : table.rows) {
        const std::string &name = table.cell(row, "record");
        // A change of name starts a new record. The search for the name must come before
        // push_back, or it would find the new record itself.
        if (records.empty() || records.back().name != name) {
            if (find(name)) table.fail(row, "The fields of " + name + " do not stand together.");
            records.push_back({name, table.cell(row, "class"), readNumber(row, "size")});
        }
        Record &record = records.back();
        readField(row, record);
        // The next row is looked at only when this one is not the last of the table. What follows
        // needs the complete record, so it waits for its last row.
        const bool last = &row == &table.rows.back() || table.cell((&row)[1], "record") != name;
        if (last && record.end != record.size)
            table.fail(row, name + " ends at " + std::to_string(record.end) + ", not at its size.");
        // From here on, later records that contain this one find it in clearable and call its
        // function.
        if (last && !record.clearing.empty()) clearable.insert(name);
        // Added behind the lines of the fields. It also makes parts non-empty, so records that
        // contain this one will walk into it.
        if (last && record.hasOtherParts) record.parts += "    eachOtherPart(record, visit);\n";
    }
}

void Records::readField(const Row &row, Record &record) {
    const std::string &type = table.cell(row, "type"), &name = table.cell(row, "field");
    const std::string &runTime = table.cell(row, "run"), &meaning = table.cell(row, "meaning");
    const std::string remark = meaning.empty() ? "" : " // " + meaning;
    const long width = readNumber(row, "width");

    // A "+" marks items behind the fixed part. They get accessor functions instead of a member and
    // do not count towards record.end, so the size column covers the fixed part only.
    if (table.cell(row, "offset") == "+") {
        if (record.repeats) return; // only the first repeating part has a known place
        record.repeats = true;
        const std::string item = itemType(row, withoutCount(type), width);
        // The name "size" here is the parameter of the function that walk() writes around this
        // line. For "near:X[count]" the text is "itemsBehind<Near<X>>(record, size,
        // record.count)".
        const std::string items = "itemsBehind<" + item + ">(record, size, " + countIn(type) + ")";
        const std::string before = record.parts + record.links;
        readPart(record, type, items, item, true);
        // If readPart has added a line, the items lead somewhere, and the walk has to know how
        // many there are. Items that lead nowhere may leave the number out.
        if (countIn(type) == "0" && record.parts + record.links != before)
            table.fail(row, "The items lead to other records: say how many there are, as in " +
                                withoutCount(type) + "[count].");
        record.members += "\n   " + remark + "\n";
        // Two accessors per field: for a field f with items T, "std::span<T> f(std::size_t count)"
        // and "std::span<const T> f(std::size_t count) const". The declaration goes into the
        // structure, the body into the text of source().
        for (const std::string constant : {"", "const "}) {
            const std::string span = "std::span<" + constant + item + "> ";
            const std::string arguments =
                std::string("(std::size_t count)") + (constant.empty() ? "" : " const");
            record.members += "    " + span + name + arguments + ";\n";
            record.functions += span + record.name + "::" + name + arguments + " { return behind<" +
                                constant + item + ">(this, count); }\n";
        }
        return;
    }
    // Fields must join without a gap: after fields that end at 6, only the offset 6 is accepted.
    if (readNumber(row, "offset") != record.end)
        table.fail(row, name + " overlaps the field before it or leaves a gap: that one ends at " +
                            std::to_string(record.end) + ".");
    record.end += width;

    const bool inherited = type.starts_with("base:");
    const bool leads = type.starts_with("near"); // then the brackets tell how many items stand there
    // For "u16[3]" the count is "[3]" and becomes part of the member. For "near:X[n]" it stays
    // empty, as the field itself is a single Near<X>.
    const std::string count = leads ? "" : type.substr(withoutCount(type).size());
    // std::stol stops at the closing bracket. With "u16[3]" and a width of 6, items is 3 and
    // itemType checks 6 / 3 = 2 bytes.
    const long items = count.empty() ? 1 : std::stol(count.substr(1));
    const std::string item = itemType(row, withoutCount(type).substr(inherited ? 5 : 0), width / items);
    if (inherited)
        record.base = item;
    else
        record.members += "    " + item + " " + name + count + ";" + remark + "\n";

    const std::string member = "record." + name;
    // The cast picks the overload for the base. With plain "record" the generated function would
    // call itself without end.
    readPart(record, type, inherited ? "static_cast<" + item + " &>(record)" : member, item, !count.empty());
    if (clearable.contains(item)) {
        if (inherited)
            record.clearing += "    clearRunTimeValues(static_cast<" + item + " &>(record));\n";
        else if (count.empty())
            record.clearing += "    clearRunTimeValues(" + member + ");\n";
        else
            record.clearing += "    for (" + item + " &item : " + member + ") clearRunTimeValues(item);\n";
    }
    // "bits 0x8" gives "record.f &= ~0x8;" and clears only these bits; other text is assigned as
    // it stands, so "0" gives "record.f = 0;". These lines follow the call that clears an inner
    // record.
    if (runTime.starts_with("bits "))
        record.clearing += "    " + member + " &= ~" + runTime.substr(5) + ";\n";
    else if (!runTime.empty())
        record.clearing += "    " + member + " = " + runTime + ";\n";
}

// The line by which a walk reaches a field: what leads to a record is visited, and what has such fields
// itself is gone through.
void Records::readPart(Record &record, const std::string &type, const std::string &value,
                       const std::string &item, bool isList) {
    // Such a field has a plain number as its item type, so neither branch below writes a line for
    // it; the constructor adds the call for the whole record.
    if (type == "near?") record.hasOtherParts = true;
    // A list becomes a loop whose variable is "item", so the call must name that instead of the
    // field.
    const auto add = [&](std::string &walk, const std::string &function, const std::string &arguments) {
        const std::string call = function + "(" + (isList ? "item" : value) + arguments + ");\n";
        walk += isList ? "    for (" + item + " &item : " + value + ") " + call : "    " + call;
    };
    if (item.starts_with("Near<")) {
        // The second argument of visit tells how many records stand at the target. "near:X[n]" as
        // a field f gives "visit(record.f, record.n);". In a list the count has already been used
        // for the loop, so each item is visited with 1.
        const std::string count = isList || countIn(type) == "0" ? "1" : countIn(type);
        add(type.starts_with("link") ? record.links : record.parts, "visit", ", " + count);
    } else if (const Record *const inner = find(item)) {
        // A base passes on the size of the whole object, so that items behind the fixed part stay
        // within reach; a member ends at its own sizeof.
        const std::string size = type.starts_with("base:") ? "size" : "sizeof(" + item + ")";
        // walk() writes eachPart and eachLink only for records with such lines, so a call without
        // this test could name a function that does not exist.
        if (!inner->parts.empty()) add(record.parts, "eachPart", ", " + size + ", visit");
        if (!inner->links.empty()) add(record.links, "eachLink", ", " + size + ", visit");
    }
}

// The number of items in a type "X[count]", where a field of the same record tells it.
std::string Records::countIn(const std::string &type) {
    // "near:X[count]" gives "record.count"; "X", "X[]" and "X[4]" give "0". The closing bracket
    // must be the last character, since the length is cut by two for both brackets.
    const size_t bracket = type.find('[');
    return bracket == type.npos || type[bracket + 1] == ']' || std::isdigit(type[bracket + 1])
               ? "0"
               : "record." + type.substr(bracket + 1, type.size() - bracket - 2);
}

long Records::readNumber(const Row &row, const char *column) const {
    long number;
    // The prefix generate:: is needed because the member of the same name hides the free function.
    // fail does not return, so number is set at the end.
    if (!generate::readNumber(table.cell(row, column), number))
        table.fail(row, "The column " + std::string(column) + " must hold a number.");
    return number;
}

std::string Records::itemType(const Row &row, const std::string &type, long width) const {
    // "text" and "near?" are not in the map and must be dealt with first. The width picks the
    // number behind "near?": 4 gives u32, anything else u16, whose own check then rejects a width
    // such as 3.
    if (type == "text") return "StoredText<" + std::to_string(width) + ">";
    if (type == "near?") return itemType(row, width == 4 ? "u32" : "u16", width);
    const auto simple = simpleTypes.find(type);
    const Record *const record = find(type);
    const bool leads = type.starts_with("near:") || type.starts_with("link:");
    // The target of a "near:" or "link:" is not looked up, so it may be a record further down. For
    // other types fail leaves here, which is why the last case below can use simple.
    if (simple == simpleTypes.end() && !record && !leads)
        table.fail(row, "No type or record \"" + type + "\" stands before this one.");
    const long known = leads ? 2 : record ? record->size : simple->second.second;
    if (width != known) table.fail(row, type + " takes " + std::to_string(known) + " bytes.");
    return codeOf(type);
}

// The pointer leads into the vector and holds only until the next record is added.
const Records::Record *Records::find(const std::string &name) const {
    const auto found = std::find_if(records.begin(), records.end(),
                                    [&](const Record &record) { return record.name == name; });
    return found == records.end() ? nullptr : &*found;
}

std::string Records::header() const {
    std::string text = "// Made from data/records.tsv: " + table.remark +
                       "\n#pragma once\n\n#include \"data/stored.h\"\n\nnamespace data {\n\n";
    // All names are declared first, so that a Near<X> may name a structure defined later or the
    // one it stands in.
    for (const Record &record : records) text += "struct " + record.name + ";\n";
    for (const Record &record : records) {
        text += "\nstruct " + record.name + (record.base.empty() ? "" : " : " + record.base) + " {\n";
        if (!record.classId.empty())
            text += "    static constexpr std::uint16_t classId = " + record.classId + ";\n\n";
        text += record.members + "};\nstatic_assert(sizeof(" + record.name +
                ") == " + std::to_string(record.size) + " && alignof(" + record.name + ") == 1);\n";
    }
    text += "\n// Some words have a meaning only while the system runs: clear them after reading a record.\n";
    for (const std::string &name : clearable) text += "void clearRunTimeValues(" + name + " &record);\n";
    return text + "\n} // namespace data\n";
}

std::string Records::walk() const {
    std::string text = "// Made from data/records.tsv. Include data/parts.h, which tells what it is.\n"
                       "#pragma once\n\n#include \"data/records.h\"\n\nnamespace data {\n";
    std::string cases;
    for (const Record &record : records) {
        // The overloads follow the order of the table, so those of inner records and bases stand
        // before the functions that call them.
        for (const auto &[function, fields] :
             {std::pair("eachPart", record.parts), {"eachLink", record.links}})
            if (!fields.empty())
                text += std::string("\ntemplate<class Visit>\nvoid ") + function + "(" + record.name +
                        " &record, [[maybe_unused]] std::size_t size, Visit &&visit) {\n" + fields + "}\n";
        // The cases are collected here and written last, inside the switch of visitByClass. A
        // record without a class gets no case.
        if (!record.classId.empty())
            cases += "    case " + record.classId + ": return visitAs<" + record.name + ">(bytes, visit);\n";
    }
    text += "\ntemplate<class Record, class Visit>\n"
            "bool visitAs(std::span<std::uint8_t> bytes, Visit &visit) {\n"
            "    if (bytes.size() < sizeof(Record)) return false;\n"
            "    visit(*reinterpret_cast<Record *>(bytes.data()));\n    return true;\n}\n";
    text += "\ntemplate<class Visit>\n"
            "bool visitByClass(std::uint16_t classId, std::span<std::uint8_t> bytes, Visit &&visit) {\n";
    text += "    // Classes of extension libraries begin as their root does.\n"
            "    constexpr std::uint16_t root = ExtensionObject::classId, last = 189;\n"
            "    switch (classId > root && classId <= last ? root : classId) {\n";
    return text + cases + "    }\n    return false;\n}\n\n} // namespace data\n";
}

std::string Records::source() const {
    std::string text = "#include \"data/records.h\"\n\nnamespace data {\n\n";
    for (const Record &record : records) text += record.functions;
    text += "\n";
    // Each function calls only those of records that it contains.
    for (const Record &record : records) {
        if (clearable.contains(record.name))
            text += "void clearRunTimeValues(" + record.name + " &record) {\n" + record.clearing + "}\n\n";
    }
    return text + "} // namespace data\n";
}

} // namespace generate
