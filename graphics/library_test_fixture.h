// For tests of what scripts call: the entries by their names, with numbers and the addresses of texts.
#pragma once

#include "platform/machine_test_fixture.h"
#include "platform/memory.h"
#include "platform/messages.h"
#include "platform/modules.h"

#include <string>
#include <vector>

namespace graphics {

class LibraryTest : public platform::MachineTest {
protected:
    explicit LibraryTest(platform::MachineOptions options = testOptions())
        : MachineTest(std::move(options)) {}

    // Converts without a cast, so that one braced list can mix numbers, handles and texts. `call`
    // replaces the 0 that a text leaves in `number` with an address.
    struct Argument {
        template<std::integral Number>
        Argument(Number given) : number(static_cast<int64_t>(given)) {}
        template<class Kind>
        Argument(platform::Handle<Kind> handle) : number(handle.number()) {}
        Argument(const std::string &given) : text(given), isText(true) {}
        Argument(const char *given) : text(given), isText(true) {}

        int64_t number = 0;
        std::string text;
        bool isText = false;
    };
    // Passes each argument as one word, in the order given. A missing entry throws, which fails
    // the test with its name.
    int64_t call(const char *name, const std::vector<Argument> &arguments = {}) {
        const platform::Entry *const entry = platform::GetProcAddress(library, name);
        if (!entry) throw std::runtime_error(std::string(name) + " is missing.");
        std::vector<int64_t> words;
        std::vector<platform::Block> texts;
        for (const Argument &argument : arguments) {
            words.push_back(argument.number);
            if (!argument.isText) continue;
            // One byte more than the text in a zeroed block, so the text ends with a zero. The
            // blocks live only until the entry returns.
            texts.push_back(platform::GlobalAlloc(platform::GMEM_ZEROINIT, argument.text.size() + 1));
            std::ranges::copy(std::as_bytes(std::span(argument.text)),
                              platform::blockBytes(texts.back()).begin());
            words.back() = platform::GlobalLock(texts.back()).value;
        }
        const auto answer = entry->call(words);
        for (const platform::Block text : texts) platform::GlobalFree(text);
        return answer.value();
    }
    // A reply as its text, or "error 12008".
    std::string ask(const char *name, const std::vector<Argument> &arguments = {}) {
        // The high word is an error number, the low word a block with the text: 0x2EE80000 gives
        // "error 12008". The block is the caller's to free, and the text is copied first.
        const auto reply = static_cast<uint32_t>(call(name, arguments));
        if (reply >> 16) return "error " + std::to_string(reply >> 16);
        const platform::Block block(static_cast<uint16_t>(reply));
        const std::string text(platform::farSpace().resolveText(platform::GlobalLock(block)));
        platform::GlobalFree(block);
        return text;
    }

    // Does all work that waits, as a program's loop does.
    static void settle() {
        // Takes messages until none is left and doesn't move the clock; a test must do that itself
        // before timers can fire.
        for (platform::Message message; PeekMessage(message, {}, 0, 0, platform::PM_REMOVE);)
            DispatchMessage(message);
    }

    // Loaded once the machine of the base class exists, since members are made after bases.
    const platform::Module library = platform::LoadLibrary("QV40BMP");
};

} // namespace graphics
