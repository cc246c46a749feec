// For tests of compiled scripts that are damaged: runs them with every byte changed.
#pragma once

#include "app/runtime/compiler_binding.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/messages/single_script.h"
#include "app/runtime/runtime.h"
#include "data/records.h"

#include <gtest/gtest.h>

#include <csignal>
#include <string_view>
#include <vector>

#include <sys/time.h>

namespace app {

class DamagedScript {
public:
    DamagedScript(Runtime &runtime, SingleScript &handlers) : runtime_(runtime), handlers_(handlers) {
        std::signal(SIGALRM, leaveAll);
        runtime.errors.suspend = false; // otherwise the first error would hide the others
    }
    ~DamagedScript() { std::signal(SIGALRM, SIG_DFL); }
    DamagedScript(const DamagedScript &) = delete;
    DamagedScript &operator=(const DamagedScript &) = delete;

    // Asks for `test` with each byte changed in turn, in several ways. `before` is called each time.
    template<class Before>
    void run(std::string_view script, engine::Value receiver, std::vector<engine::Value> arguments,
             Before before) {
        compiler::CompileRequest request;
        ASSERT_TRUE(
            compileText(runtime_, request, script, compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK))
            << request.message << " at " << request.place.start;
        std::vector<uint8_t> &bytes = request.block;
        for (size_t at = 0; at < bytes.size(); ++at) {
            for (const uint8_t change : {0x01, 0x04, 0x80, 0xFF}) {
                SCOPED_TRACE(at);
                bytes[at] ^= change;
                before();
                runFor(20, bytes, receiver, arguments);
                bytes[at] ^= change;
            }
        }
        runFor(100, bytes, receiver, arguments);
    }

private:
    // A loop that has lost its end runs for ever, like any such script. So that the test goes on, every cell
    // of the script then becomes one that leaves the handler.
    static inline std::vector<DecodedHandler *> running;
    static void leaveAll(int) {
        for (DecodedHandler *const handler : running)
            for (Cell &cell : handler->cells) cell.operation = Operation::leave;
    }

    void runFor(int milliseconds, const std::vector<uint8_t> &bytes, engine::Value receiver,
                const std::vector<engine::Value> &arguments) {
        if (!handlers_.load(std::as_bytes(std::span(bytes)))) return;
        const auto *block = reinterpret_cast<const data::CompiledScript *>(bytes.data());
        const auto *entries = reinterpret_cast<const data::HandlerEntry *>(block->handlerCount(1).data() + 1);
        const auto *const end = reinterpret_cast<const data::HandlerEntry *>(bytes.data() + bytes.size());
        running.clear();
        for (size_t i = 0; i < block->handlerCount(1)[0] && &entries[i + 1] < end; ++i) {
            const auto offset = static_cast<uint16_t>(block->codeOffset + entries[i].offset);
            if (const DecodedHandler *const handler = runtime_.machine->decoded({handlers_.script(), offset}))
                running.push_back(const_cast<DecodedHandler *>(handler));
            engine::CDBRESETPLERR(runtime_.call);
        }
        const itimerval limit{{}, {0, milliseconds * 1000}}, none{};
        setitimer(ITIMER_REAL, &limit, nullptr);
        SendNamedProtected(runtime_, "test", MessageKind::get, arguments, receiver);
        setitimer(ITIMER_REAL, &none, nullptr);
        running.clear();
    }

    Runtime &runtime_;
    SingleScript &handlers_;
};

} // namespace app
