// The texts of record fields. The field lies on a background, but each page of that background has words of
// its own for it, in its own segment: a list in the order of the fields' ids.
#pragma once

#include "data/records.h"
#include "engine/store/store.h"

#include <cstdint>
#include <optional>

namespace engine {

// 0 when the page has no words for the field.
Near<data::TextHeader> recordText(const data::Page &page, uint32_t recordField);
// The id of the field whose words name a hotword.
std::optional<uint32_t> recordFieldNaming(const data::Page &page, Near<data::Hotword> hotword);
// An empty one for a field that had none. 0 with a status of the store.
Near<data::TextHeader> RecordTextListAdd(CallRecord &call, data::Page &page, uint32_t recordField);
// Drops the texts of record fields that are gone. Who only reads the page is not asked to save that.
void PageRecordTextsSync(data::Page &page, const data::Background &background);

// With the page.
void FreeRecordTexts(data::Page &page);

} // namespace engine
