/*
 * Notes the handler stamp under which a number is given up, and purges the handler cache when it
 * returns under that stamp.
 */
#include "engine/books/reference_numbers.h"

#include "engine/scripts/handler_cache.h"

namespace engine {

void FreedNumbers::add(uint16_t number) {
    if (stamps_.size() <= number) stamps_.resize(number + 1u);
    stamps_[number] = handlerStamp();
}

void FreedNumbers::takeBack(uint16_t number) {
    if (number < stamps_.size() && stamps_[number] == handlerStamp()) HCACHEPURGE();
}

} // namespace engine
