/*
 * Keeps the viewers and copies what the current one shows into the call record of the runtime; as
 * these are copies, they do not follow the viewer by themselves.
 */
#include "app/shell/viewer.h"

#include "app/runtime/runtime.h"
#include "platform/windows.h"

namespace app {

Viewers::Viewers(Runtime &runtime) : runtime_(runtime) {
    list_.push_back(std::make_unique<Viewer>());
    current_ = list_.front().get();
}

void Viewers::makeCurrent(Viewer &viewer) {
    current_ = &viewer;
    engine::CallRecord &call = runtime_.call;
    call.client = viewer.instance;
    call.book = viewer.book;
    call.page = viewer.page;
    call.background = viewer.background;
}

Viewer *Viewers::of(platform::Window window) {
    // Closed viewers have empty handles, so an empty window would match one of them without the
    // first test.
    for (const auto &viewer : list_)
        if (window && (viewer->frame == window || viewer->client == window)) return viewer.get();
    return nullptr;
}

} // namespace app
