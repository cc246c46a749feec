// Sending events to clients.
#include "engine/books/book_file.h"
#include "engine/classes/class_table.h"
#include "engine/clients/after_call.h"
#include "engine/clients/client_data.h"
#include "engine/clients/references.h"
#include "engine/display/paint_pass.h"
#include "engine/display/view.h"
#include "platform/painting.h"
#include "platform/windows.h"

#include <optional>

namespace engine {
namespace {

// The client's windows get another look or size. What scripts are to hear of that can wait.
bool isAboutWindows(uint8_t number) {
    return number == event::pageSize || number == event::viewerSetting || number == event::resourceChanged;
}

int64_t tellClient(const Instance &instance, uint8_t number, MessageValue argument, MessageValue value) {
    // The procedure is copied: the client may destroy its instance while it runs.
    const NotificationProcedure notify = instance.notify;
    std::optional<OutsideOfCalls> outside;
    // For the three events about windows this stays empty; for others it is held until the
    // procedure has returned.
    if (!isAboutWindows(number)) outside.emplace();
    return notify({.number = number, .argument = argument, .value = value, .window = instance.window});
}

// A picture, icon or cursor of the book has changed. Texts that show it make room for the new one.
void showResource(const Instance &instance, MessageValue type, MessageValue id) {
    // Taken before any message is sent: from there on the number and the context are used, not the
    // instance.
    const Client client = instance.number;
    CallRecord own;
    // Fills the context with what this instance shows. The caller's own comes back through the
    // SavedContext in CdbNotifyInstance.
    if (!CdbEnterClient(own, client, ClientKind::instance)) return;
    bool isShown = false;
    // Both layers are asked, even when the first has said yes, since each has to make room in its
    // own texts. The id travels as one more than it is: 0 is sent as 1.
    for (Layer *layer : {context().background, context().page})
        if (layer && layer->record)
            isShown |= DispatchSend(own, layer->record, objectMessage::usesResource, type,
                                    static_cast<int64_t>(id) + 1) != 0;
    // A client without a book has no layers either, so isShown stays false and the null book is
    // not touched.
    if (isShown) RebuildBookPalette(own, *context().book);
    CDBSYNCSCREENS(own, client);
}

// Some events are meant for the engine itself, or for both.
int64_t deliver(Instance &instance, uint8_t number, MessageValue argument, MessageValue value) {
    const Client client = instance.number;
    switch (number) {
    case event::resourceChanged:
        // Other types skip the engine's part and go straight to the client.
        if (argument >= 0 && argument <= 2) showResource(instance, argument, value);
        break;
    case event::giveFocus:
        if (value && !instance.keepsWindowOnFocus) platform::UpdateWindow(instance.window);
        platform::SetFocus(platform::Window(argument.lo()));
        // This event and the next are carried out here alone; the client's procedure does not hear
        // of them.
        return 0;
    case event::destroyWindow: platform::DestroyWindow(platform::Window(argument.lo())); return 0;
    case event::scriptMessage:
        // The message is looked at only when the instance is not busy. Either way the sender gets
        // 0, as if the client had answered so.
        if (instance.busy != 0 || !value.to<ScriptMessage>()->object.isEngineReference()) return 0;
        break;
    case event::instanceWindow: return instance.window.number();
    case event::replyValue: return instance.replyValue;
    default: break;
    }
    // The engine's own part may have run scripts that destroyed the instance, so it is looked up
    // again by number.
    const Instance *const still = instanceOf(client);
    return still ? tellClient(*still, number, argument, value) : 0;
}

} // namespace

int64_t CdbNotifyInstance(Client client, uint8_t number, MessageValue argument, MessageValue value) {
    // Must outlive deliver: the answer is fetched first, then the old context is restored.
    const SavedContext saved;
    Instance *const instance = instanceOf(client);
    return instance ? deliver(*instance, number, argument, value) : 0;
}

void sendScriptMessage(Client instance, uint16_t number, Value object, MessageValue a, MessageValue b) {
    // Whatever must last until delivery is held by value: the object as a reference, the client as
    // a number. If the instance has gone by then, CdbNotifyInstance does nothing.
    afterCall([=, object = Reference(CDBREFVALUE(object))] {
        // Lives as long as this one delivery, so a client must not keep the pointer.
        ScriptMessage message{object, a, b};
        CdbNotifyInstance(instance, event::scriptMessage, number, &message);
    });
}
void sendScriptMessage(Client instance, uint16_t number, const void *object, MessageValue a, MessageValue b) {
    CallRecord own;
    // The reference is made at once, while the pointer still holds; it need not do so when the
    // message is delivered.
    sendScriptMessage(instance, number, Reference(ReferenceFromObject(own, object)), a, b);
}

void CdbNotifyBookViews(const BookFile &book, uint8_t number, MessageValue argument, MessageValue value) {
    // The list is made once, before the first event, and the book is not used again. An instance
    // that joins during the round is not told, and the answers are dropped.
    for (const Client instance : instancesOfBook(book)) CdbNotifyInstance(instance, number, argument, value);
}

} // namespace engine
