/*
 * Finds the filter for a type of resource and passes requests to it. filterFor looks in a shared
 * table with one place per type; when the place is empty, it loads the libraries of the setting
 * and then the default one, until the place is filled. askFilter goes through filterFor, calls the
 * procedure and turns its outcome into a status. The table points at descriptors that the
 * libraries hold, so these stay loaded until unloadFilters.
 */
#include "engine/resources/filters.h"

#include "data/lookup.h"
#include "engine/status.h"
#include "platform/ini.h"
#include "platform/machine.h"
#include "platform/modules.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

namespace engine {
namespace {

namespace text { // of block "bas"
constexpr uint16_t section = 100, key = 101, registration = 103, defaultLibrary = 104;
}
std::string_view textOf(uint16_t number) {
    return data::findText(data::TextBlock::bas, number).value_or("");
}

struct Filters {
    std::array<const FilterDescriptor *, resourceType::count> byType{};
    std::vector<platform::Module> libraries;

    // Tells all filters that the engine goes, and gives the libraries back.
    void unload() {
        for (const FilterDescriptor *&filter : byType) {
            if (!filter) continue;
            // The end request has to come before FreeLibrary below, because the procedure is code
            // of the library. Clearing the place lets a later filterFor load libraries anew
            // instead of following a dead pointer.
            FilterRequest request{.type = filter->type, .message = filterRequest::end};
            filter->procedure(request);
            filter = nullptr;
        }
        for (const platform::Module library : libraries) platform::FreeLibrary(library);
        libraries.clear();
    }
};
Filters &filters() {
    return platform::shared<Filters>();
}

// A library that is not there, or is none of filters, is passed over.
void load(std::string_view name) {
    const platform::Module library = platform::LoadLibrary(name);
    if (library.number() < platform::lowestModule) return;
    RegisterFilter *const describe = platform::procedure<RegisterFilter>(library, textOf(text::registration));
    std::vector<platform::Module> &loaded = filters().libraries;
    // The list keeps one load count per library, to match the one FreeLibrary in unload. A second
    // load of a listed library is given back at once; describe can still be called, as the first
    // count holds the library.
    if (!describe || std::ranges::find(loaded, library) != loaded.end())
        platform::FreeLibrary(library);
    else
        loaded.push_back(library);
    if (!describe) return;
    for (const FilterDescriptor &filter : describe()) {
        // The type becomes an index into byType, so 20 and above are passed over.
        if (filter.type >= resourceType::count || !filter.procedure) continue;
        filters().byType.at(filter.type) = &filter;
        FilterRequest request{.type = filter.type, .message = filterRequest::start, .instance = library};
        filter.procedure(request);
    }
}

// The setting names libraries separated by semicolons.
void loadUntilFound(uint16_t type) {
    const std::string_view byDefault = textOf(text::defaultLibrary);
    std::string names =
        platform::GetPrivateProfileString(textOf(text::section), textOf(text::key), {}, "QV40.INI");
    // An empty setting gives ";" and the default library: the first name then has length 0 and is
    // skipped. After the last name, end + 1 would pass the end, so it is cut to the length that is
    // left.
    names += ';';
    names += byDefault;
    for (std::string_view left = names; !left.empty() && !filters().byType.at(type);) {
        const size_t end = std::min(left.find(';'), left.size());
        if (end) load(left.substr(0, end));
        left.remove_prefix(std::min(end + 1, left.size()));
    }
}

uint8_t statusOf(FilterOutcome outcome) {
    switch (outcome) {
    case FilterOutcome::done:
    case FilterOutcome::notCompiled: return 0;
    case FilterOutcome::notHandled: return status::leftToCaller;
    case FilterOutcome::noMemory: return status::noMemory;
    case FilterOutcome::wrongFormat: return status::noResource;
    case FilterOutcome::notWritten: return status::diskFull;
    case FilterOutcome::notConverted: return status::graphicsFailure;
    case FilterOutcome::fileNotOpened: return status::fileNotFound;
    case FilterOutcome::fileNotWritable: return status::readOnlyFile;
    }
    // Reached when a library answers with a number that is not in the enumeration, such as 7.
    return status::generalFailure;
}

} // namespace

const FilterDescriptor *filterFor(CallRecord &call, uint16_t type) {
    call.status = 0;
    if (type < resourceType::count) {
        // A search that found nothing is not remembered, so the next request for that type goes
        // through the libraries again.
        if (!filters().byType.at(type)) loadUntilFound(type);
        if (const FilterDescriptor *const found = filters().byType.at(type)) return found;
    }
    call.status = status::noFilter;
    return nullptr;
}

int64_t askFilter(CallRecord &call, FilterRequest &request) {
    const FilterDescriptor *const filter = filterFor(call, request.type);
    if (!filter) return 0;
    // Reset here, so that a request that is sent twice doesn't carry its old outcome along. The
    // answer is returned on failure too; callers have to look at call.status.
    request.outcome = FilterOutcome::done;
    const int64_t answer = filter->procedure(request);
    call.status = statusOf(request.outcome);
    return answer;
}

void unloadFilters() {
    filters().unload();
}

} // namespace engine
