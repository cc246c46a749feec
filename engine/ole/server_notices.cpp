/*
 * Gathers what OLE servers report and later writes it into the book. OLENOTIFY puts a notice in
 * the list that notices() shares and has wakeClient post a message; CDBOLENOTICES takes the whole
 * list, sets the serverNotice property of the objects and then refreshes the views of their
 * layers. An object counts for hasNotices from the first step until the list is taken.
 */
#include "engine/ole/server_notices.h"

#include "engine/books/book_file.h"
#include "engine/classes/class_table.h"
#include "engine/clients/clients.h"
#include "engine/clients/reference_table.h"
#include "engine/clients/references.h"
#include "engine/display/view.h"
#include "engine/ole/live_objects.h"
#include "platform/machine.h"
#include "platform/windows.h"

namespace engine {
namespace {

using platform::OleNotice, platform::OleObject;

struct Waiting {
    OleNotice notice;
    OleObject object;
};
struct Notices {
    std::vector<Waiting> list;
};
Notices &notices() {
    return platform::own<Notices>();
}

platform::Window windowOfTask() {
    for (const Client client : allInstances()) {
        const Instance *const instance = instanceOf(client);
        if (instance->task != platform::GetCurrentTask() || !instance->window) continue;
        const platform::Window around = platform::GetParent(instance->window);
        return around ? around : instance->window;
    }
    return {};
}

// One message for all; when it can't be sent, the next notice tries again.
void wakeClient() {
    const platform::Window window = windowOfTask();
    platform::Message waiting;
    if (!PeekMessage(waiting, window, oleNoticesWait, oleNoticesWait, platform::PM_NOREMOVE))
        PostMessage(window, oleNoticesWait);
}

} // namespace

bool OLENOTIFY(OleNotice notice, OleObject object) {
    LiveOle *const live = liveOle(object);
    if (!live) return true;
    switch (notice) {
    case OleNotice::changed:
    case OleNotice::saved:
    case OleNotice::closed:
    case OleNotice::renamed:
        notices().list.push_back({notice, object});
        wakeClient();
        return true;
    // False once the wait for this object has been cancelled; the wait dialog sets this flag.
    case OleNotice::queryRetry: return !live->isCancelled;
    default: return true;
    }
}

bool hasNotices(OleObject object) {
    return std::ranges::find(notices().list, object, &Waiting::object) != notices().list.end();
}

void CDBOLENOTICES(CallRecord &call) {
    uint8_t failure = 0;
    std::vector<LayerPointer> changed;
    // Those that come meanwhile have a message of their own.
    std::vector<Waiting> list = std::exchange(notices().list, {});
    // Works from the back: of changed, then saved, the property gets saved first and changed last.
    for (; !list.empty(); list.pop_back()) {
        const Waiting next = list.back();
        const LiveOle *const live = liveOle(next.object);
        if (!live) continue; // it has gone since
        const LayerPointer layer(live->layer);
        const Reference object(referenceTo(call, *layer, objectClass::OLE, live->id));
        CDBSETVALUE(call, object, property::serverNotice, next.notice);
        // A failure does not stop the rest; the last one is what the caller gets.
        if (call.status) failure = call.status;
        // Three notices for objects of one layer lead to one refresh.
        if (std::ranges::find(changed, layer.get(), &LayerPointer::get) == changed.end())
            changed.push_back(layer);
    }
    for (const LayerPointer &layer : changed)
        if (layer->record) RefreshViewsOfLayers(call, *layer);
    // Set again here, since the refresh works with the same call and may have altered its status.
    call.status = failure;
}

} // namespace engine
