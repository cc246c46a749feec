/*
 * Finds the record fields of a background, matches those of a stored report with them, and turns a
 * list of fields into bytes and back. unpackFields gives the stored list and recordFieldsOf the
 * present one; fieldsOfReport joins them, in the stored order. packFields makes the bytes that
 * unpackFields reads, so the two must change together.
 */
#include "app/print/report_fields.h"

#include "engine/objects/object_list.h"
#include "platform/text.h"

#include <algorithm>
#include <cstring>

namespace app {

using data::PrintField;

namespace {
constexpr uint8_t hasName = 2; // PrintField::flags
}

std::vector<PrintField> recordFieldsOf(engine::Value background) {
    constexpr size_t longestName = 32;
    engine::CallRecord own;
    std::vector<engine::ObjectId> found;
    CDBSENDVALUE(own, background, engine::objectMessage::collectOfClass,
                 platform::pack(UINT16_MAX, engine::objectClass::RecordField), &found);
    std::vector<PrintField> fields;
    for (const engine::ObjectId &one : found) {
        const engine::Reference field(
            CDBCREATEGRAPHICREF(own, background, engine::objectClass::RecordField, uint32_t{one.id}));
        engine::Rect bounds;
        std::string name;
        CDBGETVALUE(own, field, engine::property::bounds, &bounds);
        CDBGETVALUE(own, field, engine::property::name, &name);
        PrintField &entry = fields.emplace_back();
        entry.id = static_cast<int32_t>(one.id);
        entry.fieldBounds = {bounds.left, bounds.top, bounds.right, bounds.bottom};
        entry.reportBounds = entry.fieldBounds;
        entry.flags = name.empty() ? uint8_t{0} : hasName;
        entry.name = name.empty() ? "ID " + std::to_string(one.id) : name.substr(0, longestName);
    }
    return fields;
}

// Ids begin anew on each background, and a field that was drawn again has another one. So the name decides,
// then the id. One with another name is the same only where it was: it has been renamed.
static int likeness(const PrintField &field, const PrintField &stored) {
    const bool isNamesake =
        platform::lstrcmpi(std::string_view(field.name), std::string_view(stored.name)) == 0;
    const bool isInPlace =
        field.fieldBounds.left == stored.fieldBounds.left && field.fieldBounds.top == stored.fieldBounds.top;
    // 3: same name and id; 2: same name; 1: same id and top left corner under another name; 0:
    // another field. An id alone counts for nothing.
    return 2 * isNamesake + (field.id == stored.id && (isNamesake || isInPlace));
}

std::vector<PrintField> fieldsOfReport(std::vector<PrintField> present,
                                       const std::vector<PrintField> &stored) {
    std::vector<PrintField> fields;
    for (const PrintField &one : stored) {
        // Among equals max_element gives the first. The field found is then taken out of the copy,
        // so two stored fields can't become the same present one.
        const auto found = std::ranges::max_element(
            present, {}, [&](const PrintField &field) { return likeness(field, one); });
        if (found == present.end() || !likeness(*found, one)) continue;
        fields.emplace_back(*found).reportBounds = one.reportBounds;
        present.erase(found);
    }
    return fields;
}

std::string packFields(const std::vector<PrintField> &fields) {
    if (fields.empty()) return {};
    std::vector<PrintField> stored = fields;
    // The end mark is written only behind at least one field; no fields are no bytes at all.
    stored.emplace_back(PrintField{}).id = -1;
    return {reinterpret_cast<const char *>(stored.data()), stored.size() * sizeof(PrintField)};
}

std::vector<PrintField> unpackFields(std::string_view bytes) {
    std::vector<PrintField> fields;
    for (; bytes.size() >= sizeof(PrintField); bytes.remove_prefix(sizeof(PrintField))) {
        PrintField field;
        // Copied, as the bytes need not be aligned for a PrintField.
        std::memcpy(&field, bytes.data(), sizeof field);
        if (field.id == -1) break;
        // A field with a width of zero or less is skipped, but reading goes on to the end mark.
        if (field.reportBounds.right > field.reportBounds.left) fields.push_back(field);
    }
    return fields;
}

} // namespace app
