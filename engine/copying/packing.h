// Taking the holes out of pages when a book is written.
#pragma once

#include "engine/store/store.h"

#include <memory>

namespace engine {

// Packs pages, backgrounds and resources. All other segments stay as they are: the texts of all pages name
// the formats of the book by their places.
std::unique_ptr<Compactor> makePacker();

} // namespace engine
