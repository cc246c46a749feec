#include "app/shell/notifications.h"

#include "app/runtime/machine/machine.h"
#include "app/shell/books/extensions.h"
#include "app/shell/books/history.h"
#include "app/shell/dialogs/boxes.h"
#include "app/shell/input/focus.h"
#include "app/shell/messages.h"
#include "app/shell/viewers/layout.h"
#include "app/shell/viewers/painting.h"
#include "app/shell/viewers/viewer_settings.h"
#include "app/shell/viewers/windows.h"
#include "data/default-handlers.h"
#include "engine/books/pages.h"
#include "engine/display/paint_pass.h"
#include "engine/resources/resource_types.h"
#include "engine/values/strings.h"
#include "platform/painting.h"
#include "platform/windows.h"

#include <cstring>

namespace app {

using engine::Value;
namespace event = engine::event;

namespace {

// An object has been clicked, or something has been chosen in it.
void sendForEngine(Program &program, Viewer &viewer, uint16_t number, const engine::ScriptMessage &request) {
    engine::CallRecord &call = program.runtime.call;
    if (number == message::ButtonClick) {
        sendMouseMessage(program, viewer, number, request.object, request.a.point());
    } else if (number == message::KeyMnemonic) {
        // Alt and a letter click the button that underlines it; a page learns of a letter that no button has.
        const bool isPage = request.object.type() == engine::valueType::layerReference;
        const Value arguments[] = {Value::integer(request.a.lo())};
        tell(program, viewer, isPage ? number : message::ButtonClick, request.object, arguments);
    } else if (number == message::SelectChange) {
        const auto *const text = request.a.to<const std::string_view>();
        const Value arguments[] = {VALUENEWSTRING(call, text ? *text : std::string_view())};
        tell(program, viewer, number, request.object, arguments);
    } else {
        tell(program, viewer, number, request.object);
    }
}

// Nobody sees what they are about, nor could answer.
bool waitsForScreen(uint8_t number) {
    return number == event::contentsChanged || number == event::irreversible || number == event::paint ||
           number == event::toolState;
}

int64_t useFile(const ScriptFiles &files, const engine::FileRequest &request) {
    using Kind = engine::FileRequest::Kind;
    ScriptFile *const file = files.numbered(request.file);
    if (!file) return 0;
    if (request.kind == Kind::seek) {
        int64_t position = request.distance;
        return file->seek(position, request.from) == FileState::done ? position : 0;
    }
    if (request.buffer.empty()) return 0;
    if (request.kind == Kind::write) {
        const std::string_view text(reinterpret_cast<const char *>(request.buffer.data()),
                                    request.buffer.size());
        return file->write(text) == FileState::done ? static_cast<int64_t>(text.size()) : 0;
    }
    const std::string_view text = file->readFor(request.buffer.size()).text;
    std::memcpy(request.buffer.data(), text.data(), text.size());
    return static_cast<int64_t>(text.size());
}

bool setCaption(const Viewer &viewer, const engine::CaptionRequest &request) {
    for (const engine::Reference &layer : {viewer.page, viewer.background}) {
        engine::CallRecord own;
        const engine::Reference object(
            CDBCREATEGRAPHICREF(own, layer, request.object.classId, request.object.id));
        if (own.status || !object) continue;
        CDBSETVALUE(own, object, engine::property::caption, &request.caption);
        return own.status == 0;
    }
    return false;
}

int64_t answer(Program &program, const engine::Event &event) {
    constexpr uint16_t irreversible = 7007;
    Viewer *const viewer = program.viewers.of(event.window);
    if (!viewer || (viewer->screen.isLocked && waitsForScreen(event.number))) return 0;
    switch (event.number) {
    case event::irreversible:
        return showMessage(irreversible, platform::MB_OKCANCEL | platform::MB_ICONSTOP) == platform::IDOK;
    case event::paint: {
        auto &request = *event.argument.to<engine::PaintRequest>();
        Machine &machine = *program.runtime.machine;
        if (request.mayWait && machine.mayScreenWait()) return machine.screenWaits = true;
        paintPage(*viewer, request);
        return 1;
    }
    case event::pageSize:
        takePageSize(*viewer, {static_cast<int>(event.argument), static_cast<int>(event.value)});
        return 1;
    case event::focus: {
        const engine::Value object = event.argument.to<const engine::FocusState>()->object;
        viewer->focus = engine::Reference(engine::CDBREFVALUE(object));
        return 1;
    }
    case event::selection: viewer->selection = *event.argument.to<const engine::SelectionState>(); return 1;
    case event::undoState:
        viewer->selection.undoKind = event.argument.lo();
        viewer->selection.undoIsRedo = event.argument.hi() != 0;
        return 1;
    case event::contentsChanged:
        // Later, when the viewer knows which page it shows.
        if (viewer->statusBar.isShown) PostMessage(viewer->frame, updateStatus);
        return 1;
    case event::pageRemoved: {
        engine::CallRecord own;
        forgetInHistory(program, CDBQUERYFILEPATH(own, viewer->book), static_cast<uint32_t>(event.argument));
        return 1;
    }
    case event::focusRectangle: showFocusFrame(*viewer, *event.argument.to<const platform::Rect>()); return 1;
    case event::caret: showCaret(*viewer, event.argument.to<const engine::CaretState>()->box); return 1;
    case event::leaveEditing: {
        constexpr int refused = 2;
        return moveFocus(program, *viewer, engine::focusKind::none) ? 1 : refused;
    }
    case event::areaChanged: {
        platform::Rect area = *event.argument.to<const platform::Rect>();
        OffsetRect(area, -viewer->layout.origin.x, -viewer->layout.origin.y);
        const int factor = viewer->layout.magnification;
        area = {area.left * factor, area.top * factor, area.right * factor, area.bottom * factor};
        InvalidateRect(viewer->client, area, false);
        return 0;
    }
    case event::pageToClient: return platform::pack(viewer->toClient(event.argument.point()));
    case event::scrollState: *event.argument.to<engine::PageView>() = viewOf(*viewer); return 1;
    case event::coloursChanged:
    case event::solidColours: InvalidateRect(viewer->client, std::nullopt, false); return 1;
    case event::resourceChanged:
        if (event.argument == engine::resourceType::icon) takeIcon(program, *viewer);
        if (event.argument == engine::resourceType::palette && !IsIconic(viewer->frame))
            InvalidateRect(viewer->frame, std::nullopt, true);
        if (event.argument == engine::resourceType::menuBar) readMenuBar(program, *viewer);
        return 1;
    case event::viewerSetting:
        takeSetting(program, *viewer, static_cast<int>(event.argument), event.value);
        return 1;
    case event::scriptMessage:
        sendForEngine(program, *viewer, event.argument.lo(), *event.value.to<engine::ScriptMessage>());
        return 1;
    case event::fileRequest:
        return useFile(program.runtime.files, *event.argument.to<const engine::FileRequest>());
    case event::setCaption: return setCaption(*viewer, *event.argument.to<const engine::CaptionRequest>());
    case event::runScript: return sendForExtension(program, *viewer, *event.value.to<engine::ScriptCall>());
    case event::systemBooks: return program.runtime.systemBooks.takeBound(program.runtime);
    case event::levelShown: return 1;
    case event::readerMode: return 1;
    case event::mainWindow: return program.viewers.main().frame.number();
    default: return 1;
    }
}

} // namespace

int64_t answerEngine(Program &program, const engine::Event &event) {
    const uint8_t status = program.runtime.call.status; // of the engine's call, which goes on afterwards
    const int64_t answered = answer(program, event);
    program.runtime.call.status = status;
    return answered;
}

} // namespace app
