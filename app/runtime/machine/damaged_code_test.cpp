// Compiled scripts come from books, and a book can be damaged or made by anybody.
#include "app/runtime/runtime_test_fixture.h"
#include "data/records.h"

#include <csignal>
#include <sys/time.h>

namespace app {
namespace {

// A loop that has lost its end runs for ever, like any such script. So that the test goes on, every cell of
// the script then becomes one that leaves the handler.
std::vector<DecodedHandler *> running;

void leaveAll(int) {
    for (DecodedHandler *const handler : running)
        for (Cell &cell : handler->cells) cell.operation = Operation::leave;
}

class DamagedCodeTest : public RuntimeTest {
protected:
    void SetUp() override {
        std::signal(SIGALRM, leaveAll);
        runtime.errors.suspend = false; // otherwise the first error would hide the others
    }
    void TearDown() override { std::signal(SIGALRM, SIG_DFL); }

    void runFor(int milliseconds) {
        const auto *block = reinterpret_cast<const data::CompiledScript *>(bytes.data());
        const auto *entries = reinterpret_cast<const data::HandlerEntry *>(&block->handlerCount(1)[1]);
        const auto *const end = reinterpret_cast<const data::HandlerEntry *>(bytes.data() + bytes.size());
        running.clear();
        for (size_t i = 0; i < block->handlerCount(1)[0] && &entries[i + 1] < end; ++i) {
            const auto offset = static_cast<uint16_t>(block->codeOffset + entries[i].offset);
            if (const DecodedHandler *const handler = runtime.machine->decoded({handlers.script(), offset}))
                running.push_back(const_cast<DecodedHandler *>(handler));
            engine::CDBRESETPLERR(runtime.call);
        }
        const itimerval limit{{}, {0, milliseconds * 1000}}, none{};
        setitimer(ITIMER_REAL, &limit, nullptr);
        call("test", {engine::Value::integer(3), engine::VALUENEWSTRING(runtime.call, "a,b,c")});
        setitimer(ITIMER_REAL, &none, nullptr);
        running.clear();
    }

    std::vector<uint8_t> bytes;
};

TEST_F(DamagedCodeTest, EveryByteCanBeWrong) {
    compiler::CompileRequest request;
    ASSERT_TRUE(
        compileText(runtime, request,
                    "to get sum n, LONG m\n if n < 1\n  return m\n end\n return sum(n - 1, m + n)\nend\n"
                    "to handle note t\n system s\n system LONG c\n s = t\n increment c\n forward\nend\n"
                    "to get test n, given\n"
                    " x = sum(n, 0) / 4\n"
                    " step i from 1 to n\n"
                    "  put item i of given & x after word 2 of y\n"
                    "  if i = 2 or x > 100.5\n   send note y\n  end\n"
                    " end\n"
                    " local a[3]\n local LONG b[2]\n"
                    " push x onto l\n a[2] = l\n b[n - 1] = a[1] * 3\n"
                    " get evaluate(\"x + n\")\n"
                    " while x <> 0\n  decrement x by 2\n  if x < 0\n   break while\n  end\n end\n"
                    " return given\n"
                    "end",
                    compiler::COMPILE_SCRIPT | compiler::COMPILE_BLOCK))
        << request.message << " at " << request.place.start;
    bytes = request.block;
    for (size_t at = 0; at < bytes.size(); ++at) {
        for (const uint8_t change : {0x01, 0x04, 0x80, 0xFF}) {
            SCOPED_TRACE(at);
            bytes[at] ^= change;
            if (handlers.load(std::as_bytes(std::span(bytes)))) runFor(20);
            bytes[at] ^= change;
        }
    }
    ASSERT_TRUE(handlers.load(std::as_bytes(std::span(bytes))));
    runFor(100);
}

} // namespace
} // namespace app
