/*
 * Lets something without a window keep a book open, through a cloned client of its own. All such
 * views are in one list, by which leaveForCopy finds those of a book. It notes path and caret,
 * closes the file and returns the views; the caller then calls goOn for each, which opens the copy
 * or the old book.
 */
#include "app/shell/books/hidden_view.h"

#include "engine/books/books.h"
#include "engine/books/navigation.h"
#include "engine/editing/focus.h"
#include "platform/machine.h"

namespace app {
namespace {

// These pointers own nothing; the destructor takes each one out.
struct HiddenViews {
    std::vector<HiddenView *> all;
};

} // namespace

HiddenView::HiddenView(engine::Client of, engine::NotificationProcedure answer,
                       std::function<void()> showAgain)
    : instance([&] {
          engine::CallRecord own;
          return CDBCLONEINSTANCE(own, of, std::move(answer));
      }()),
      showAgain_(std::move(showAgain)) {
    platform::own<HiddenViews>().all.push_back(this);
}

HiddenView::~HiddenView() {
    std::erase(platform::own<HiddenViews>().all, this);
    if (!instance) return;
    leave();
    engine::CallRecord own;
    CDBDESTROYINSTANCE(own, instance);
}

void HiddenView::leave() const {
    engine::CallRecord own;
    CDBVIEWNONE(own, instance);
    CDBFILECLOSE(own, instance, true);
}

std::vector<HiddenView *> HiddenView::leaveForCopy(engine::Value book) {
    std::vector<HiddenView *> left;
    for (HiddenView *const view : platform::own<HiddenViews>().all) {
        engine::CallRecord own;
        const engine::Reference its(CDBCREATEBOOKREF(own, {}, view->instance));
        if (!its || !CDBSAMEVALUEP(its, book, engine::Sameness::book)) continue;
        // Caret and path must be read before leave() closes the file.
        view->caret_ = CDBGETFOCUSPROP(own, view->instance, engine::property::caretRange);
        view->left_ = CDBFILEPATH(own, view->instance);
        view->leave();
        left.push_back(view);
    }
    return left;
}

void HiddenView::goOn(const std::string &copy, bool areReferencesThere) {
    engine::CallRecord own;
    // Just a view that shows nothing returns to the old book, and only if the references stayed
    // there.
    if (!CDBFILEOPEN(own, instance, areReferencesThere || showAgain_ ? copy : left_) || !showAgain_) return;
    showAgain_();
    // The caret comes last, when showAgain_ has put something there to hold it.
    CDBSETFOCUSPROP(own, instance, engine::property::caretRange, caret_);
}

} // namespace app
