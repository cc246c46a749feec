/*
 * Keeps the records of all viewers and decides which of them is current. Making one current copies
 * its book, page and background into the runtime's call record, where scripts find them. The first
 * record is made by the constructor and never erased; others stay after closing, with an empty
 * frame, until forgetClosed removes them.
 */
#include "app/shell/viewers/viewer.h"

#include "app/runtime/machine/machine.h"
#include "app/runtime/runtime.h"
#include "platform/windows.h"
#include "utilities/units.h"

namespace app {

bool Viewer::isChild() const {
    return static_cast<uint32_t>(GetWindowLong(frame, platform::GWL_STYLE)) & platform::WS_CHILD;
}

platform::Point Viewer::toPage(platform::Point client) const {
    return utilities::CLIENTTOPAGE(client, layout.origin, layout.magnification);
}
platform::Point Viewer::toClient(platform::Point page) const {
    return utilities::PAGETOCLIENT(page, layout.origin, layout.magnification);
}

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
    call.editsBackground = viewer.showsBackground;
}

void Viewers::bringBack(Viewer &before) {
    if (current_ == &before && before.isOpen()) return;
    // While a script runs, the viewer from before comes back, even if the keyboard is elsewhere.
    // If that one has closed, the main viewer takes its place.
    const bool isUsed = active && active->isOpen() && !runtime_.machine->isInScript();
    makeCurrent(isUsed ? *active : before.isOpen() ? before : main());
}

Viewer *Viewers::of(platform::Window window) {
    // A closed viewer has an empty frame, so an empty window would match it if it weren't ruled
    // out.
    for (const auto &viewer : list_)
        if (window && (viewer->frame == window || viewer->client == window)) return viewer.get();
    return nullptr;
}

Viewer *Viewers::of(engine::Value object) {
    if (!object.isEngineReference()) return nullptr;
    for (const auto &viewer : list_)
        if (viewer->isOpen() && viewer->object &&
            CDBSAMEVALUEP(viewer->object, object, engine::Sameness::object))
            return viewer.get();
    return nullptr;
}

Viewer *Viewers::showing(engine::Value book) const {
    const auto found = std::ranges::find_if(list_, [&](const auto &viewer) { return viewer->shows(book); });
    return found == list_.end() ? nullptr : found->get();
}

std::vector<Viewer *> Viewers::open() const {
    // A list of its own, so viewers may be added during the walk. One that closes meanwhile stays
    // in it, with a record that is still there.
    std::vector<Viewer *> found;
    for (const auto &viewer : list_)
        if (viewer->isOpen()) found.push_back(viewer.get());
    return found;
}

Viewer &Viewers::add() {
    // The list holds pointers, so this reference stays good when the list grows.
    return *list_.emplace_back(std::make_unique<Viewer>());
}

void Viewers::forgetClosed() {
    // Both pointers must leave the closed viewers before these are erased, or they would point to
    // freed records.
    if (!current_->isOpen()) makeCurrent(main());
    if (active && !active->isOpen()) active = nullptr;
    std::erase_if(list_, [&](const auto &viewer) { return viewer.get() != &main() && !viewer->isOpen(); });
}

} // namespace app
