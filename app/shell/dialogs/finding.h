// Finding words in the texts of a book, page by page, and putting others in their place.
#pragma once

#include "engine/clients/references.h"
#include "engine/text/search.h"
#include "platform/geometry.h"

#include <optional>
#include <string>
#include <vector>

namespace app {

// What is looked for, and how far the search has come. It goes on behind the last match.
struct Finding {
    std::string text, replacement;
    engine::TextPattern::Options options;
    bool isOnThisPage = false, withBackground = false;
    std::vector<uint32_t> onlyRecordFields; // their ids; empty: all fields
    engine::Reference fieldsOn;             // their background: others have other fields with the same ids

    bool isNew = true;       // text or options have changed: it starts where the reader is
    bool isUnderWay = false; // scripts that run meanwhile can't start another one
    engine::Reference start; // the page where it began, or a background that is shown alone
    engine::Reference page;  // of the last match
    struct Match {
        engine::Reference page;
        engine::ObjectId field;
        bool isOnBackground;
        bool hasWrapped; // the search had, when it came there
        int from;
    };
    std::optional<Match> first;            // nothing is found twice
    bool hasWrapped = false;               // it has gone on at the beginning of the book
    bool isDeclined = false;               // the reader doesn't want that
    engine::TextSearch last{};             // the last match
    std::optional<platform::Point> corner; // of the dialog, where the reader has put it
};

} // namespace app
