/*
 * Hands out the pages of a book for printing one at a time, within a range of positions and, where
 * wanted, narrowed by a background or a script expression. next() takes candidates from
 * following() and passes each to tryCondition() until one is accepted; at_ keeps the last
 * candidate, refused or not, so the search moves on from there. A condition that can't be used
 * sets hasFailed_, after which next() looks no further. An empty reference therefore means the end
 * or a failure, and hasFailed() tells which.
 */
#include "app/print/pages.h"

#include "app/runtime/error_numbers.h"
#include "app/runtime/run_text.h"
#include "app/runtime/script_errors.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/messages.h"
#include "app/shell/program.h"
#include "engine/books/navigation.h"
#include "engine/display/print_mode.h"

#include <algorithm>

namespace app {

using engine::Reference;
using engine::Value;

PageChoice::PageChoice(Program &program, PageRange range)
    : program_(program), range_(std::move(range)), book_(program.viewers.current().book) {
    if (range_.conditions.empty()) return;
    condition_ = CompileExpressionText(program.runtime, range_.conditions);
    hasFailed_ = !condition_;
}

Reference PageChoice::following() {
    namespace kind = engine::pageKind;
    engine::CallRecord own;
    const auto at = [&](int position) {
        return position > range_.last ? Reference()
                                      : Reference(CDBCREATEPAGEREF(own, book_, kind::position, position));
    };
    if (!range_.withBackgroundOf) return at(at_ < 0 ? range_.first : at_ + 1);
    // From a page that has the background, the book itself leads to the next one; one beyond the
    // range ends the search.
    if (at_ >= 0) {
        Reference page(CDBCREATEPAGEREF(own, book_, kind::nextOfBackground, at_));
        return page && CDBQUERYVALUE(own, page).position <= range_.last ? std::move(page) : Reference();
    }
    const Reference background(CDBCREATEBKGNDREF(own, range_.withBackgroundOf));
    // With no such page to start from, the first is found by stepping. at() is empty past
    // range_.last, which ends the loop: for 4 to 6 without a match, 4, 5 and 6 are compared and 7
    // returns empty.
    for (int position = range_.first;; ++position) {
        Reference page = at(position);
        if (!page ||
            CDBSAMEVALUEP(Reference(CDBCREATEBKGNDREF(own, page)), background, engine::Sameness::object))
            return page;
    }
}

Reference PageChoice::next() {
    const engine::PrintPause pause; // for scripts and boxes
    engine::CallRecord own;
    while (!hasFailed_) {
        Reference page = following();
        if (!page) {
            // No page gave a plain yes or no and at least one lacked a number or date, so the
            // expression itself is refused.
            if (lacksValues_ && !hasAnswers_) refuseCondition();
            break;
        }
        at_ = CDBQUERYVALUE(own, page).position;
        if (tryCondition(page)) return page;
    }
    return {};
}

// The page is the one that scripts call theirs meanwhile. On many pages the object may be missing that the
// condition asks for.
bool PageChoice::tryCondition(const Reference &page) {
    if (!condition_) return true;
    Runtime &runtime = program_.runtime;
    engine::CallRecord own;
    const Reference background(CDBCREATEBKGNDREF(own, page));
    const Value pageBefore = std::exchange(runtime.call.page, page),
                backgroundBefore = std::exchange(runtime.call.background, background);
    const ErrorsKept quietly(runtime.errors);
    // Cleared first, so that the number read afterwards belongs to this evaluation.
    keepScriptError(runtime, 0, engine::nullValue);
    const Value answer = EvaluateCompiledExpression(runtime, condition_);
    // Put back before the returns below, or a stop by the user would leave the wrong page in the
    // runtime.
    runtime.call.page = pageBefore;
    runtime.call.background = backgroundBefore;
    if (runtime.errors.lastRun != ScriptErrors::RunEnd::regular) { // the user has stopped it
        hasFailed_ = true;
        return false;
    }
    const uint16_t error = runtime.errors.number;
    keepScriptError(runtime, 0, engine::nullValue); // scripts don't hear of pages that are left out
    if (isTrue(runtime.call, answer)) return hasAnswers_ = true;
    constexpr uint16_t sayingNo[] = {engine::errorNumber::noSuchObject, engine::errorNumber::notValidHere,
                                     engine::errorNumber::otherClass, engine::errorNumber::notAReference};
    // A card without a number or a date is left out. But when all of them are, the condition asks for the
    // wrong thing.
    constexpr uint16_t lackingValue[] = {engine::errorNumber::noNumber, engine::errorNumber::noDate};
    const auto isAmong = [&](std::span<const uint16_t> errors) {
        return std::ranges::find(errors, error) != errors.end();
    };
    // Errors in sayingNo drop the page and leave both flags alone.
    if (isAmong(lackingValue))
        lacksValues_ = true;
    else if (error == 0)
        hasAnswers_ = true;
    else if (!isAmong(sayingNo))
        refuseCondition();
    return false;
}

void PageChoice::refuseCondition() {
    constexpr uint16_t notAClause = 103;
    showError(notAClause, platform::MB_OK | platform::MB_ICONEXCLAMATION);
    hasFailed_ = true;
}

} // namespace app
