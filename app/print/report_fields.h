// The record fields of a report, as the settings of the book keep them.
#pragma once

#include "data/records.h"
#include "engine/clients/references.h"

#include <string>
#include <vector>

namespace app {

// Those of a background, with their names or "ID 3", in the order in which they lie. Groups count.
std::vector<data::PrintField> recordFieldsOf(engine::Value background);
// Those of a report that are among the present ones: with their names of today, and the widths of the report.
std::vector<data::PrintField> fieldsOfReport(std::vector<data::PrintField> present,
                                             const std::vector<data::PrintField> &stored);

// The stored form: 56 bytes for each field, and a last one with the id -1. Whatever a damaged book has
// instead is no field.
std::string packFields(const std::vector<data::PrintField> &fields);
std::vector<data::PrintField> unpackFields(std::string_view bytes);

} // namespace app
