// Pictures of pages and backgrounds that are kept in their book, one for each kind of display.
//
// A page is painted faster than its picture is read, so views never show these: they are for the programs
// that ask for them. Objects that are drawn straight into the window are not on them.
#pragma once

#include "data/records.h"
#include "engine/call_record.h"
#include "platform/handles.h"

#include <functional>
#include <vector>

namespace engine {

// Told how many bytes of how many are done; false stops the work.
using StoringProgress = std::function<bool(size_t total, size_t done)>;

// Stores the picture of the page that the client's instance shows, or of its background, in place of the one
// before; or drops all pictures that there are. Status 19: nothing is shown, 78: `progress` has stopped it.
// Then everything is as it was.
void CDBIMAGESTORE(CallRecord &call, Client instance, bool ofBackground, bool stores,
                   const StoringProgress &progress = {});

std::vector<data::ImageEntry> storedImages(CallRecord &call, data::Page &layer);
// The layer has got another size since.
bool storedImagesAreInvalid(CallRecord &call, data::Page &layer);
void dropStoredImages(CallRecord &call, data::Page &layer);

// That of this display, for the caller to delete; 0 when there is none.
platform::Bitmap storedImage(CallRecord &call, data::Page &layer);

} // namespace engine
