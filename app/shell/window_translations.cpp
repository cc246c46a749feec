#include "app/shell/window_translations.h"
#include "app/runtime/error_numbers.h"

#include "app/runtime/builtin.h"
#include "app/runtime/messages/outside_requests.h"
#include "app/runtime/objects/object_calls.h"
#include "app/shell/program.h"
#include "data/default-handlers.h"
#include "engine/values/conversion.h"
#include "engine/values/numbers.h"
#include "platform/script_messages.h"
#include "platform/windows.h"

#include <cstring>

namespace app {

using engine::Value;
using platform::LParam, platform::LResult, platform::Window, platform::WParam;

namespace {

LResult XDLLTRANSWINPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    Program &own = program();
    return own.translations.translate(own, window, message, wParam, lParam);
}

} // namespace

// By which users leave a viewer: scripts hear of them, but can't take them away.
static bool isForLeaving(Program &program, Window window, unsigned message) {
    using namespace platform;
    constexpr unsigned messages[] = {WM_CLOSE,      WM_QUERYENDSESSION, WM_ENDSESSION,    WM_SYSCOMMAND,
                                     WM_SYSKEYDOWN, WM_NCHITTEST,       WM_NCLBUTTONDOWN, WM_NCLBUTTONDBLCLK};
    return std::ranges::find(messages, message) != std::end(messages) && program.viewers.of(window);
}

void WindowTranslations::begin(Window window) {
    current_ = window;
    const auto [place, isNew] = windows_.try_emplace(window.number());
    if (!isNew) return;
    place->second.own = WParam(GetWindowLong(window, platform::GWL_WNDPROC)).procedure();
    SetWindowLong(window, platform::GWL_WNDPROC, XDLLTRANSWINPROC);
}

void WindowTranslations::add(unsigned message, Translation translation) {
    const auto place = windows_.find(current_.number());
    if (place != windows_.end())
        place->second.messages[message] = std::make_shared<const Translation>(std::move(translation));
}

void WindowTranslations::remove(Window window, unsigned message) {
    const auto place = windows_.find(window.number());
    if (place == windows_.end()) return;
    place->second.messages.erase(message);
    if (place->second.messages.empty()) remove(window);
}

void WindowTranslations::remove(Window window) {
    const auto place = windows_.find(window.number());
    if (place == windows_.end()) return;
    SetWindowLong(window, platform::GWL_WNDPROC, place->second.own);
    windows_.erase(place);
}

void WindowTranslations::removeAll() {
    while (!windows_.empty()) remove(Window(windows_.begin()->first));
}

LResult WindowTranslations::callWindow(Window window, unsigned message, WParam wParam, LParam lParam) {
    const auto place = windows_.find(window.number());
    if (place == windows_.end()) return 0;
    const Running *const now = running_;
    const bool isTheSame = now && now->window == window && now->message == message &&
                           now->wParam.lo() == wParam.lo() && now->lParam.lo() == lParam.lo() &&
                           now->lParam.hi() == lParam.hi();
    if (isTheSame)
        wParam = now->wParam, lParam = now->lParam;
    else if (!carriesNumbers(window, message, lParam))
        return 0;
    return CallWindowProc(place->second.own, window, message, wParam, lParam);
}

LResult WindowTranslations::translate(Program &program, Window window, unsigned message, WParam wParam,
                                      LParam lParam) {
    const auto place = windows_.find(window.number());
    if (place == windows_.end()) return DefWindowProc(window, message, wParam, lParam);
    const platform::WindowProcedure own = place->second.own;
    const auto found = place->second.messages.find(message);
    const std::shared_ptr<const Translation> translation =
        found == place->second.messages.end() ? nullptr : found->second;
    const bool takesAway = translation && translation->order > Order::after;
    const bool asksScript = translation && !isForControls(window, message) &&
                            !(takesAway && isForLeaving(program, window, message)) &&
                            !program.runtime.switches.suspendsMessages &&
                            program.phase != Program::Phase::closing;
    LResult answer = 0;
    if (!asksScript) {
        answer = CallWindowProc(own, window, message, wParam, lParam);
    } else {
        Running now{window, message, wParam, lParam, running_};
        running_ = &now;
        const auto isThere = [&] { return has(window) && IsWindow(window); };
        int64_t ofScript = 0;
        if (translation->order != Order::after) ofScript = tellScript(program, *translation, now);
        if (translation->order <= Order::after && isThere())
            answer = CallWindowProc(own, window, message, wParam, lParam);
        if (translation->order == Order::after && isThere())
            ofScript = tellScript(program, *translation, now);
        if (translation->form != send) answer = ofScript;
        running_ = now.outer;
    }
    if (message == platform::WM_NCDESTROY) windows_.erase(window.number());
    return answer;
}

int64_t WindowTranslations::tellScript(Program &program, const Translation &translation, const Running &now) {
    Runtime &runtime = program.runtime;
    const engine::TemporaryValues values(runtime.call);
    const auto half = [](uint16_t word) { return Value::integer(static_cast<int16_t>(word)); };
    const Value arguments[] = {half(now.window.number()), half(static_cast<uint16_t>(now.message)),
                               half(now.wParam.lo()), half(now.lParam.lo()), half(now.lParam.hi())};
    const bool isSent = translation.form == send;
    const engine::Reference &page = program.viewers.current().page;
    const Value answer =
        SendNamedProtected(runtime, translation.name, isSent ? MessageKind::send : MessageKind::get,
                           arguments, translation.target ? translation.target : page,
                           translation.order == Order::on ? Origin::window : Origin::script);
    if (isSent || answer.isNull()) return 0;
    const std::optional<std::string> bytes = ValueToCType(runtime.call, answer, translation.form);
    CDBRESETPLERR(runtime.call);
    if (!bytes) return 0; // it has no such form
    int32_t number = 0;
    std::memcpy(&number, bytes->data(), std::min(bytes->size(), sizeof number));
    const bool isSigned = translation.form == 0 || translation.form == 2; // char and int
    return isSigned && bytes->size() == 1 ? int64_t{static_cast<int8_t>(number)}
           : isSigned                     ? int64_t{static_cast<int16_t>(number)}
                                          : int64_t{number};
}

// ---- As scripts say it ----

namespace {

constexpr uint16_t wrongCount = 8359;

void begin(Runtime &runtime, uint16_t window) {
    if (!platform::IsWindow(Window(window)))
        return programOf(runtime).translations.begin({}),
               CDBSETPLERR(runtime.call, errorNumber::noSuchWindow, int32_t{window});
    programOf(runtime).translations.begin(platform::SystemQuestion::isOpen() ? Window() : Window(window));
}

void translate(Runtime &runtime, uint16_t order, uint16_t form, std::string_view name, uint16_t message,
               Value target) {
    engine::Reference object;
    if (!target.isNull()) {
        object = engine::Reference(CDBREFVALUE(objectBehind(runtime, target)));
        if (!object) return CDBSETPLERR(runtime.call, errorNumber::notAnObject, target);
    }
    programOf(runtime).translations.add(message, {.order = static_cast<WindowTranslations::Order>(order),
                                                  .form = form,
                                                  .name = std::string(name),
                                                  .target = std::move(object)});
}

void untranslate(Runtime &runtime, uint16_t messageOrWindow, uint16_t window) {
    WindowTranslations &translations = programOf(runtime).translations;
    if (!window && platform::IsWindow(Window(messageOrWindow)))
        translations.remove(Window(messageOrWindow));
    else
        translations.remove(Window(window), messageOrWindow);
}
void untranslateAll(Runtime &runtime, uint16_t) {
    programOf(runtime).translations.removeAll();
}

Value callPrevious(Runtime &runtime, const DefaultCall &call) {
    uint16_t words[5] = {};
    if (call.arguments.size() != std::size(words))
        return CDBSETPLERR(runtime.call, wrongCount), engine::nullValue;
    for (size_t i = 0; i < std::size(words); ++i) {
        const auto number =
            engine::VALUEASC<int32_t>(runtime.call, engine::constraintType::long_, call.arguments[i]);
        if (!number) return engine::nullValue;
        words[i] = static_cast<uint16_t>(*number);
    }
    const LResult answer = programOf(runtime).translations.callWindow(Window(words[0]), words[1], words[2],
                                                                      platform::pack(words[3], words[4]));
    return VALUENEWLONG(runtime.call, static_cast<int32_t>(static_cast<int64_t>(answer)));
}

constexpr Binding routines[] = {
    {"BeginWindowTranslation", bind<begin>},
    {"translateWindowMessage", bind<translate>},
    {"untranslateWindowMessage", bind<untranslate>},
    {"untranslateAllWindowMessages", bind<untranslateAll>},
};
constexpr Command commands[] = {{data::DefaultRoutine::CallPreviousWindowProc, callPrevious}};

} // namespace

extern constinit const Feature windowMessageFeature{routines, commands};

} // namespace app
