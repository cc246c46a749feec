#include "app/print/report_fields.h"

#include "engine/objects/object_list.h"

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

std::vector<PrintField> fieldsOfReport(const std::vector<PrintField> &present,
                                       const std::vector<PrintField> &stored) {
    std::vector<PrintField> fields;
    for (const PrintField &one : stored)
        for (const PrintField &field : present)
            if (field.id == one.id) fields.emplace_back(field).reportBounds = one.reportBounds;
    return fields;
}

std::string packFields(const std::vector<PrintField> &fields) {
    if (fields.empty()) return {};
    std::vector<PrintField> stored = fields;
    stored.emplace_back(PrintField{}).id = -1;
    return {reinterpret_cast<const char *>(stored.data()), stored.size() * sizeof(PrintField)};
}

std::vector<PrintField> unpackFields(std::string_view bytes) {
    std::vector<PrintField> fields;
    for (; bytes.size() >= sizeof(PrintField); bytes.remove_prefix(sizeof(PrintField))) {
        PrintField field;
        std::memcpy(&field, bytes.data(), sizeof field);
        if (field.id == -1) break;
        if (field.reportBounds.right > field.reportBounds.left) fields.push_back(field);
    }
    return fields;
}

} // namespace app
