#include "records.h"

#include <algorithm>
#include <map>

namespace generate {
namespace {

const std::map<std::string, std::pair<const char *, long>> simpleTypes = {
    {"u8", {"std::uint8_t", 1}},           {"u16", {"Stored<std::uint16_t>", 2}},
    {"u32", {"Stored<std::uint32_t>", 4}}, {"i16", {"Stored<std::int16_t>", 2}},
    {"i32", {"Stored<std::int32_t>", 4}},  {"handle", {"Stored<std::uint16_t>", 2}},
    {"near", {"Near<void>", 2}},           {"ref", {"ObjRef", 4}},
    {"point", {"StoredPoint", 4}},         {"rect", {"StoredRectangle", 8}},
    {"color", {"StoredColor", 4}},
};

} // namespace

Records::Records(const Table &table) : table(table) {
    for (const Row &row : table.rows) {
        const std::string &name = table.cell(row, "record");
        if (records.empty() || records.back().name != name) {
            if (find(name)) table.fail(row, "The fields of " + name + " do not stand together.");
            records.push_back({name, table.cell(row, "class"), readNumber(row, "size")});
        }
        Record &record = records.back();
        readField(row, record);
        const bool last = &row == &table.rows.back() || table.cell((&row)[1], "record") != name;
        if (last && record.end != record.size)
            table.fail(row, name + " ends at " + std::to_string(record.end) + ", not at its size.");
        if (last && !record.clearing.empty()) clearable.insert(name);
    }
}

void Records::readField(const Row &row, Record &record) {
    const std::string &type = table.cell(row, "type"), &name = table.cell(row, "field");
    const std::string &runTime = table.cell(row, "run"), &meaning = table.cell(row, "meaning");
    const std::string remark = meaning.empty() ? "" : " // " + meaning;
    const long width = readNumber(row, "width");

    if (table.cell(row, "offset") == "+") {
        if (record.repeats) return; // only the first repeating part has a known place
        record.repeats = true;
        const std::string item = itemType(row, type.substr(0, type.find('[')), width);
        record.members += "\n   " + remark + "\n";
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
    if (readNumber(row, "offset") != record.end)
        table.fail(row, name + " overlaps the field before it or leaves a gap: that one ends at " +
                            std::to_string(record.end) + ".");
    record.end += width;

    const bool inherited = type.starts_with("base:");
    const size_t bracket = type.find('[');
    const std::string count = bracket == type.npos ? "" : type.substr(bracket);
    const long items = count.empty() ? 1 : std::stol(count.substr(1));
    const std::string item = itemType(row, type.substr(0, bracket).substr(inherited ? 5 : 0), width / items);
    if (inherited)
        record.base = item;
    else
        record.members += "    " + item + " " + name + count + ";" + remark + "\n";

    const std::string member = "record." + name;
    if (clearable.contains(item)) {
        if (inherited)
            record.clearing += "    clearRunTimeValues(static_cast<" + item + " &>(record));\n";
        else if (count.empty())
            record.clearing += "    clearRunTimeValues(" + member + ");\n";
        else
            record.clearing += "    for (" + item + " &item : " + member + ") clearRunTimeValues(item);\n";
    }
    if (runTime.starts_with("bits "))
        record.clearing += "    " + member + " &= ~" + runTime.substr(5) + ";\n";
    else if (!runTime.empty())
        record.clearing += "    " + member + " = " + runTime + ";\n";
}

long Records::readNumber(const Row &row, const char *column) const {
    long number;
    if (!generate::readNumber(table.cell(row, column), number))
        table.fail(row, "The column " + std::string(column) + " must hold a number.");
    return number;
}

std::string Records::itemType(const Row &row, const std::string &type, long width) const {
    if (type == "text") return "StoredText<" + std::to_string(width) + ">";
    std::pair<std::string, long> known;
    if (const auto simple = simpleTypes.find(type); simple != simpleTypes.end())
        known = simple->second;
    else if (type.starts_with("near:"))
        known = {"Near<" + type.substr(5) + ">", 2};
    else if (const Record *const record = find(type))
        known = {type, record->size};
    else
        table.fail(row, "No type or record \"" + type + "\" stands before this one.");
    if (width != known.second) table.fail(row, type + " takes " + std::to_string(known.second) + " bytes.");
    return known.first;
}

const Records::Record *Records::find(const std::string &name) const {
    const auto found = std::find_if(records.begin(), records.end(),
                                    [&](const Record &record) { return record.name == name; });
    return found == records.end() ? nullptr : &*found;
}

std::string Records::header() const {
    std::string text = "// Made from data/records.tsv: " + table.remark +
                       "\n#pragma once\n\n#include \"data/stored.h\"\n\nnamespace data {\n\n";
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
    text +=
        "\n// The same for any record with a class; one that is too short for its class stays as it is.\n";
    text += "void clearRunTimeValues(std::uint16_t classId, std::span<std::uint8_t> record);\n";
    return text + "\n} // namespace data\n";
}

std::string Records::source() const {
    std::string text = "#include \"data/records.h\"\n\nnamespace data {\n\n", cases;
    for (const Record &record : records) text += record.functions;
    text += "\n";
    for (const Record &record : records) {
        if (!clearable.contains(record.name)) continue;
        text += "void clearRunTimeValues(" + record.name + " &record) {\n" + record.clearing + "}\n\n";
        if (!record.classId.empty())
            cases += "    case " + record.classId + ": return clearAs<" + record.name + ">(bytes);\n";
    }
    text += "template<class Record> static void clearAs(std::span<std::uint8_t> bytes) {\n";
    text += "    if (bytes.size() < sizeof(Record)) return;\n";
    text += "    clearRunTimeValues(*reinterpret_cast<Record *>(bytes.data()));\n}\n\n";
    text += "void clearRunTimeValues(std::uint16_t classId, std::span<std::uint8_t> bytes) {\n";
    return text + "    switch (classId) {\n" + cases + "    }\n}\n\n} // namespace data\n";
}

} // namespace generate
