// A view of a book that is no viewer, such as that of a print job. When the book is saved under another name
// it goes on there, as all windows do.
#pragma once

#include "engine/clients/clients.h"
#include "engine/clients/references.h"

#include <functional>
#include <string>
#include <vector>

namespace app {

class HiddenView {
public:
    // `showAgain` is called in the copy, where it shows nothing so far.
    HiddenView(engine::Client of, engine::NotificationProcedure answer, std::function<void()> showAgain = {});
    ~HiddenView();
    HiddenView(const HiddenView &) = delete;
    HiddenView &operator=(const HiddenView &) = delete;

    const engine::Client instance; // none: there is no memory

    // Those of a book leave it, so that it can be closed, and go on in its copy. When references stay with
    // the old book, so does who only works with references.
    static std::vector<HiddenView *> leaveForCopy(engine::Value book);
    void goOn(const std::string &copy, bool areReferencesThere);

private:
    void leave() const;

    const std::function<void()> showAgain_;
    std::string left_; // the old book
    int64_t caret_ = 0;
};

} // namespace app
