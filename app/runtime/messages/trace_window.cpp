/*
 * Reports script messages to a window that has asked to watch them. `configure` stores the window,
 * its message number and three bit filters; `report` drops what the filters exclude, collects
 * names and numbers into a record on the stack and sends its address. The send is synchronous, so
 * the record outlives its use, and the message number is taken out meanwhile.
 */
#include "app/runtime/messages/trace_window.h"

#include "app/runtime/messages/messages.h"
#include "app/runtime/runtime.h"
#include "data/classes.h"
#include "data/default-handlers.h"
#include "data/lookup.h"
#include "engine/clients/object_texts.h"
#include "engine/scripts/handler_cache.h"
#include "engine/values/strings.h"
#include "platform/windows.h"

#include <utility>

namespace app {

using engine::Value;

namespace {

// In the order of their bits in the filter.
constexpr struct {
    MessageKind kind;
    std::string_view name;
} kinds[] = {{MessageKind::send, "Send"},
             {MessageKind::get, "Get"},
             {MessageKind::set, "Set"},
             {MessageKind::notifyBefore, "NotifyBefore"},
             {MessageKind::notifyAfter, "NotifyAfter"}};

// 0 stands for a name that is not in the table of standard messages; `wants` gives those a filter
// bit of their own.
uint16_t numberOf(const Message &message) {
    const data::Symbol *const symbol = data::findSymbol(data::SymbolTable::messages, message.name);
    return symbol ? symbol->number : 0;
}

// Both names stay empty for a value that refers to no object, and a form that yields no text stays
// empty by itself.
TraceReport::Names namesOf(engine::CallRecord &call, Value object) {
    if (!object.isEngineReference()) return {};
    constexpr uint16_t full = 10, brief = 7;
    const engine::TryOnly attempt(call);
    const auto name = [&](uint16_t form) {
        const Value text = OBJECTNAME(call, object, form);
        return text ? std::string(textOf(call, text)) : std::string();
    };
    return {name(full), name(brief)};
}

} // namespace

int64_t TraceWindow::configure(uint16_t operation, platform::MessageValue value) {
    // Filters keep the low byte only. Operations that set something answer 0, as unknown ones do.
    const auto filter = static_cast<uint8_t>(value);
    switch (operation) {
    case 0:
        window_ = platform::Window(value.lo());
        message_ = value.hi();
        engine::HCACHEPURGE(); // messages whose handlers are known would not be seen
        return 0;
    case 1: return window_.number();
    case 2: return messages_;
    case 3: messages_ = filter; return 0;
    case 4: return targets_;
    case 5: targets_ = filter; return 0;
    case 6: return kinds_;
    case 7: kinds_ = filter; return 0;
    default: return 0;
    }
}

bool TraceWindow::wants(const Message &message) const {
    const uint16_t number = numberOf(message);
    // One bit for each group: a filter of 5 lets idle messages and those without a number through
    // and holds back the other standard ones.
    const int wanted = number == message::Idle || number == message::FirstIdle ? 1 : number == 0 ? 4 : 2;
    const Value target = message.target;
    // The target filter concerns only graphic objects that are no viewers; other targets pass
    // whatever it says.
    const bool isObject = target.type() == engine::valueType::graphicReference &&
                          target.referenceClass() != data::objectClass::Viewer;
    if (!(messages_ & wanted) || (isObject && !(targets_ & 1))) return false;
    // The place in the table is the bit: `set` stands at index 2, so it needs the bit of value 4.
    // A kind that the table lacks is reported.
    for (size_t i = 0; i < std::size(kinds); ++i)
        if (kinds[i].kind == message.kind) return kinds_ >> i & 1;
    return true;
}

void TraceWindow::report(Runtime &runtime, const Message &message, const FoundHandler &found,
                         size_t argumentCount) {
    if (!wants(message)) return;
    if (!IsWindow(window_)) {
        // The watcher has closed its window; with the number at 0, `isOn` turns false and
        // reporting ends.
        message_ = 0;
        return;
    }
    engine::CallRecord &call = runtime.call;
    TraceReport report{.argumentCount = static_cast<uint16_t>(argumentCount),
                       .number = numberOf(message),
                       .name = message.name,
                       .target = namesOf(call, message.target),
                       .holder = found.script ? namesOf(call, found.holder) : TraceReport::Names(),
                       .book = namesOf(call, call.book),
                       .receiver = namesOf(call, message.receiver)};
    for (const auto &kind : kinds)
        if (kind.kind == message.kind) report.kind = kind.name;
    const uint16_t number = std::exchange(message_, 0);
    SendMessage(window_, number, 0, &report);
    // A nonzero number that `configure` stored during the send stays; otherwise the one taken out
    // comes back.
    if (!message_) message_ = number;
}

} // namespace app
