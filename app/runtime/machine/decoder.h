// From checked byte code to the cells that the interpreter runs (cells.h).
#pragma once

#include "app/runtime/feature.h"
#include "app/runtime/machine/cells.h"

#include <memory>

namespace app {

// A message that code sends, with the handler that answered it last time.
struct MessageSite {
    uint8_t kind = 0;
    bool isComputed = false;   // its name lies on the stack
    bool ownArguments = false; // those of the running handler
    uint16_t hash = 0;         // of name and kind
    uint16_t number = 0;       // of a standard message
    uint16_t argumentBytes = 0;
    std::string_view name; // in the code
    // Where in the frame the receiver lies, to whom the message was sent at first, and a computed name.
    int16_t receiverPlace = 0, targetPlace = 0, namePlace = 0;

    // The last answer holds as long as the receiver is the same and the source of handlers keeps its stamp.
    const struct DecodedHandler *handler = nullptr;
    uint32_t stamp = 0;
    engine::Value receiver, holder;
};

struct VariableSite {
    uint8_t initial = 0; // what the variable holds at first, see SystemVariables
    std::string_view name;

    struct SystemVariable *variable = nullptr; // as long as the generation stays the same
    uint32_t generation = 0;
};

// One handler of a compiled script, or a text that runs in the frame of one.
struct DecodedHandler {
    uint8_t kind = 0;
    std::string_view name;
    platform::FarAddress start; // of its stored code
    engine::CodeImage *image = nullptr;
    uint8_t parameterBytes = 0;
    bool answers = false;   // a value
    int16_t selfPlace = 0;  // of its copy of self, 0: none
    int32_t frameBytes = 0; // below the frame base, without the evaluation stack
    int32_t room = 0;       // the same with all that it ever pushes
    // So much of the evaluation stack must be free below the frame base when it is called.
    static constexpr int32_t leastRoom = 10240;
    int32_t neededRoom = leastRoom;

    platform::FarAddress end() const { return start + codeBytes; }
    uint32_t codeBytes = 0;

    std::vector<uint16_t> breakpoints; // that it was made with, as offsets into the stored code
    std::vector<Cell> cells;
    std::vector<uint32_t> cellOfStep; // where each step of the stored code begins
    std::deque<MessageSite> messages;
    std::deque<VariableSite> variables;

    const data::HandlerImage &header() const { return *image_; }
    size_t stepOfCell(const Cell *cell) const;
    // The stored code once more, for those who leave a statement or come back from a text.
    const data::CheckedCode &stored() const;

private:
    friend class Decoder;
    const data::HandlerImage *image_ = nullptr;
    size_t size_ = 0;
    bool isText_ = false;
    mutable std::unique_ptr<data::CheckedCode> stored_;
};

struct DecodingFailure {
    std::string_view fault;
    uint16_t offset;
};

// The frame into which a text comes.
struct HostFrame {
    const DecodedHandler *handler = nullptr;
    int32_t stackStart = 0;   // bytes below the frame base that are taken
    uint16_t storageSize = 0; // of the block beside the frame, where the text has its own variables
};

// For the machine that is to run it. `image` lies in `code`, with `size` bytes behind its header. Throws a
// DecodingFailure for code that must not run. `breakpoints` are in their order.
std::unique_ptr<DecodedHandler> decode(const class Machine &machine, engine::CodeImage &code,
                                       const data::HandlerImage &image, size_t size,
                                       const HostFrame *host = nullptr,
                                       std::vector<uint16_t> breakpoints = {});

} // namespace app
