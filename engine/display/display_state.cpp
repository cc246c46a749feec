/*
 * Answers and changes how an instance shows its page, and damages the view when the picture
 * depends on it. Questions about the palette or the state, and a new decimal character, are
 * settled early. Otherwise the new flags are stored first; if author mode has changed, the objects
 * of the page are told, and then the background.
 */
#include "engine/display/display_state.h"

#include "engine/classes/class_table.h"
#include "engine/clients/clients.h"
#include "engine/display/page_bitmaps.h"
#include "engine/display/record_styles.h"
#include "engine/display/view.h"
#include "engine/text/text.h"

namespace engine {
namespace {

// All texts that can be seen will be broken into lines anew.
void layOutTexts(View &view) {
    const DrawLists &lists = *view.drawLists();
    for (size_t onLevel = 0; onLevel < level::count; ++onLevel)
        for (const Near<data::PageObject> place : lists[onLevel]) {
            data::PageObject *const object = nearRecord(view.layerOf(onLevel).record, place);
            if (object && classFacts(object).is(classMark::text))
                static_cast<data::Field *>(object)->layoutFlags |= layoutFlag::layoutWanted;
        }
}

} // namespace

uint32_t CDBDISPLAYSTATE(CallRecord &call, Client client, uint16_t flags, uint32_t value) {
    using namespace displayState;
    if (!CdbEnterClient(call, client, ClientKind::instance)) return 0;
    Instance &instance = *context().instance;
    // Counted, so that the view outlasts the messages below, whatever becomes of the instance.
    const std::shared_ptr<View> view = instance.view;
    if (flags & palette) return view->palette.of(*view).number();
    if (flags & (repaint | decimalCharacter) && view->isShown()) view->damageAll(level::background);
    if (flags & decimalCharacter) {
        instance.decimalCharacter = static_cast<char>(value);
        if (view->isShown()) layOutTexts(*view);
        return 0;
    }

    constexpr uint16_t all = holdsUpdates | isAuthor | showsHotwords | flag5;
    // Author mode is kept in the instance and the other flags in the view; here they are joined,
    // and parted again when stored.
    const auto before = static_cast<uint16_t>(view->state | (instance.isAuthor ? isAuthor : 0));
    if (flags & ask) return before;
    // From 0x0A, `set` with 0x04 gives 0x0E, and `clear` with 0x08 gives 0x02. The mask then
    // removes the command bits. If both are given, `set` wins.
    const int wanted = flags & set ? before | flags : flags & clear ? before & ~flags : flags;
    const auto now = static_cast<uint16_t>(wanted & all);
    view->state = now & ~isAuthor;
    instance.isAuthor = now & isAuthor;
    if (now == before || !view->isShown()) return now;

    if ((now ^ before) & (isAuthor | showsHotwords)) view->damageAll(level::background);
    if (!((now ^ before) & isAuthor)) return now;
    const int author = now & isAuthor ? -1 : 0;
    // A background shown alone is also the page, and is told below.
    if (!view->showsBackgroundAlone()) sendToObjectsOf(*view->page, objectMessage::displayChanged, author);
    const LayerPointer background = view->background; // the client is asked, and may do anything
    const bool agreed = background && background->record &&
                        DispatchSend(call, background->record, objectMessage::displayChanged, author);
    // A refusal only marks the answer; the new state stays.
    return agreed ? now : now | refused;
}

void CDBSETIMAGEMEMORYMODEL(Client client, uint8_t model) {
    const Instance *const instance = instanceOf(client);
    // Bitmaps in use keep their model, and the request is dropped.
    if (!instance || instance->view->memoryModel() == model || instance->view->bitmaps->inUse) return;
    instance->view->bitmaps->setModel(model);
    if (View *const view = shownView(client)) view->damageAll(level::background);
}

} // namespace engine
