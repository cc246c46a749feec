// The script machine: runs handlers. One for each program; runs nest, since routines may send messages.
//
// A handler's variables and its evaluation stack lie in the 64 KB that scripts can address. Where a call came
// from stays out of their reach, in the activations.
#pragma once

#include "app/runtime/machine/decoder.h"
#include "app/runtime/messages/messages.h"

#include <memory>
#include <span>
#include <utility>
#include <vector>

namespace app {

struct TextsInFrame;

struct Activation {
    const DecodedHandler *handler = nullptr;
    const DecodedHandler *code = nullptr; // which runs: the handler, or a text in its frame
    std::byte *frame = nullptr;           // its base
    const Cell *at = nullptr;             // where it is while something else runs
    const Cell *caller = nullptr;         // in the activation below; null: a run began here
    uint16_t argumentBytes = 0;           // that were passed
    Origin origin = Origin::script;       // of the message that it answers
    uint16_t heapFrame = 0;               // where it makes its values
    std::unique_ptr<TextsInFrame> texts;  // what `execute` and `evaluate` have brought
};

class Machine {
public:
    explicit Machine(Runtime &runtime);
    ~Machine();

    // Runs a handler with all that it calls, and answers its value. A script error that ends the run has been
    // dealt with; a silent one is left for the script around it, and the answer is the null value.
    engine::Value run(const DecodedHandler &handler, std::span<const engine::Value> arguments,
                      Origin origin = Origin::script);
    // The same for what a search has found; self and target are those of the message.
    engine::Value run(const FoundHandler &found, const Message &message,
                      std::span<const engine::Value> arguments);

    // The decoded form of a handler. Null when its code is damaged: a script error says so.
    const DecodedHandler *decoded(const FoundHandler &found);

    const std::vector<Adapter *> routines;      // what answers each slot of data/builtins.tsv
    const std::vector<Adapter *> quickRoutines; // in the order of their addresses

    // The running handler; null outside of handlers.
    Activation *running() const { return top_ != activations_.get() ? top_ : nullptr; }
    // All that run, the outermost first, and the object in whose script one of them stands.
    std::span<const Activation> handlers() const {
        return {activations_.get() + 1, static_cast<size_t>(top_ - activations_.get())};
    }
    engine::Reference holderOf(const DecodedHandler &handler) const;
    // To whom the message was sent that a handler answers.
    engine::Value targetOf(const Activation &handler) const;
    // Whether a script has asked for what happens now, rather than the user or another program.
    bool isInScript() const { return top_ != eventsBegin_; }

    // While it lives, a script waits in a loop of messages. What these send to scripts are events of their
    // own: errors in them, and `break to system`, don't end the script that waits.
    class WaitingScript {
    public:
        explicit WaitingScript(Machine &machine)
            : machine_(machine), before_(std::exchange(machine.eventsBegin_, machine.top_)) {}
        ~WaitingScript() { machine_.eventsBegin_ = before_; }
        WaitingScript(const WaitingScript &) = delete;
        WaitingScript &operator=(const WaitingScript &) = delete;

    private:
        Machine &machine_;
        Activation *const before_;
    };

    // Whether what the running statement changes may be painted a little later: no host would show it yet,
    // and the script goes on at once. Who puts it off sets `screenWaits`. Then the shell is asked to paint
    // before the script does anything but change objects and calculate, before the host's next turn, and at
    // the end.
    bool mayScreenWait() const;
    bool screenWaits = false;
    void showChanges();

    // Its arguments as values, without the new value that a set handler gets first.
    std::vector<engine::Value> arguments() const;

    // What `this page`, `self` and others are, by the numbers below.
    engine::Value systemValues[10];
    // To which texts without an object belong: the page that is shown.
    engine::Value currentObject() const;

    // Sends a message from outside of scripts. An error is left in the call record.
    engine::Value send(Message message, std::span<const engine::Value> arguments);

    // Somebody may want attention while a script works on. Throws a ScriptAbort when the user has had enough.
    void heedUser();

    // When no script runs: frees the global values that nobody holds any more, once they have become many.
    void collectWhenIdle();

private:
    class Unwinding;
    void endEvent();

    // Between two steps of a script: frees the values that nobody holds any more.
    void collect();
    void collectGlobals();
    void markHeld(uint16_t frame, const Activation &oldest) const;

    engine::Value interpret();

    bool enter(const DecodedHandler &handler, std::byte *arguments, unsigned bytes, const Cell *caller);
    engine::Value leave(engine::Value answer);
    uint32_t callOut(Adapter *routine, const std::byte *arguments, int size);
    const std::byte *callForElement(const Cell &cell, const std::byte *frame, int size, bool sets);

    // The cell at which the run goes on when the one where it is has failed. Null: the handler answers null.
    const Cell *recover();
    const Cell *answerThatObjectIsMissing();
    const Cell *jumpTo(const Cell *from, platform::FarAddress target);
    void leaveText(Activation &top);

    // Enters the handler that answers a message. False: the message has been answered without one, or an
    // error is recorded.
    bool deliver(const Cell &cell, std::byte *frame, engine::Value &answer);
    bool refuseCall(uint16_t error);
    bool complete(Message &message);
    engine::Value tellListeners(const FoundHandler &found, const Message &message,
                                std::span<const engine::Value> arguments);
    FoundHandler search(const Message &message, size_t argumentCount);
    engine::Value answerWithoutHandler(const Message &message, std::span<const engine::Value> arguments);
    platform::FarAddress nameInMemory(std::string_view name);

    SystemVariable *variableAt(VariableSite &site);
    engine::Value systemValueAt(int index) const;
    // The engine's reference behind an object that a script holds; anything else as it is.
    engine::Value referenceBehind(engine::Value value) const;
    void setSystemValue(int index, engine::Value value);
    void changeSystemValue(int index, engine::Value value);

    Runtime &runtime_;
    std::unique_ptr<Activation[]> activations_; // the first is none
    Activation *top_;
    Activation *eventsBegin_; // the top outside of events
    bool isShowingChanges_ = false;
};

// Indexes of system values.
namespace systemValue {
inline constexpr int book = 0, background = 1, page = 2, self = 3, target = 4, commandIt = 5, window = 6,
                     inDestination = 7, statusBlock = 8, context = 9;
}

} // namespace app
