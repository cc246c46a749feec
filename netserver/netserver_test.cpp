/*
 * Runs the file server as a program on the test machine and talks to it as the engine does, by
 * sending a registered message to its window. The tests cover its start, its requests and its end.
 * In the second test one request record goes through all steps, and the server changes its mode,
 * handle and status, so the order of the steps matters.
 */
#include "engine/call_record.h"
#include "engine/status.h"
#include "engine/store/file_server.h"
#include "engine/store/store.h"
#include "platform/clock.h"
#include "platform/machine_test_fixture.h"
#include "platform/messages.h"
#include "platform/modules.h"
#include "platform/windows.h"

namespace netserver {
namespace {

using namespace platform;
using engine::FileServerRequest;

class NetServerTest : public MachineTest {
protected:
    // Tries the window numbers below 1000 for the server's class; an empty window means that no
    // server runs.
    Window server() {
        for (uint16_t number = 1; number < 1000; ++number)
            if (GetClassName(Window(number)) == "QvnNet3QV40") return Window(number);
        return {};
    }
    // The same name gives the same number to all programs, so this matches what the server listens
    // for.
    unsigned message = RegisterWindowMessage("QvnNet IO Message");

    int64_t ask(unsigned code, FileServerRequest &request) {
        return SendMessage(server(), message, code, &request);
    }
};

TEST_F(NetServerTest, StartsOnceAndOnlyForTheEngine) {
    // Results above 32 mean that the program was started. Without the right argument it leaves
    // before it creates a window.
    EXPECT_GT(WinExec("QV40NET.exe", SW_SHOWMINNOACTIVE), 32u);
    EXPECT_FALSE(server());
    EXPECT_GT(WinExec("QV40NET.exe QUORVANE", SW_SHOWMINNOACTIVE), 32u);
    const Window first = server();
    ASSERT_TRUE(first);
    EXPECT_FALSE(IsWindowVisible(first));
    // A second instance sees the previous one and leaves, so the first window stays.
    EXPECT_GT(WinExec("QV40NET.exe Quorvane", SW_SHOWMINNOACTIVE), 32u);
    EXPECT_EQ(server(), first);
    EXPECT_TRUE(engine::startFileServer());
    EXPECT_EQ(server(), first);
}

TEST_F(NetServerTest, ServesItsRequests) {
    ASSERT_TRUE(engine::startFileServer());
    std::string text = "Hello, world";
    FileServerRequest request;
    request.path = "C:\\FILE.TXT";
    EXPECT_EQ(ask(engine::existsRequest, request), 0);
    request.mode = OF_READWRITE | OF_CREATE;
    EXPECT_EQ(ask(engine::openRequest, request), noFile); // without OF_REOPEN nothing is touched
    EXPECT_EQ(ask(engine::existsRequest, request), 0);
    request.mode |= OF_REOPEN;
    EXPECT_NE(ask(engine::openRequest, request), noFile);
    // The mode is kept for opening again on demand; with OF_CREATE still set that would empty the
    // file.
    EXPECT_FALSE(request.mode & OF_CREATE);
    EXPECT_EQ(ask(engine::existsRequest, request), 1);

    request.buffer = reinterpret_cast<std::byte *>(text.data());
    request.count = static_cast<uint32_t>(text.size());
    EXPECT_EQ(ask(engine::writeRequest, request), 12);
    EXPECT_EQ(ask(engine::closeRequest, request), 1);
    EXPECT_EQ(request.handle, noFile);

    // A closed file is opened again on demand; reading stops at its end.
    text.assign(12, ' ');
    request.position = 7;
    // From position 7 of 12 bytes 5 are left; the rest of the buffer keeps its spaces, and the
    // short count sets the status.
    EXPECT_EQ(ask(engine::readRequest, request), 5);
    EXPECT_EQ(text, "world       ");
    EXPECT_EQ(request.status, engine::status::readWriteFailure);
    request.position = 5;
    request.count = 0;
    // Writing no bytes ends the file at the position, here 5.
    EXPECT_EQ(ask(engine::writeRequest, request), 0); // cuts the file
    EXPECT_EQ(FileLength(request.handle), 5);
    EXPECT_EQ(ask(60, request), 0);

    // With OF_DELETE the open request removes the file and answers 0, not a handle.
    request.mode |= OF_DELETE;
    EXPECT_EQ(ask(engine::openRequest, request), 0);
    EXPECT_EQ(ask(engine::existsRequest, request), 0);
    makeDirectory("C:\\BOOKS");
    for (const char *const path :
         {"C:\\*.*", "C:\\BOOKS"}) { // names are taken literally, directories are no files
        request.path = path;
        EXPECT_EQ(ask(engine::existsRequest, request), 0) << path;
    }
}

TEST_F(NetServerTest, EndsWhenNobodyElseUsesTheEngine) {
    // A second user of the engine beside the server itself, which ends once the count falls to 1.
    const Module user = LoadLibrary("QV40BAS");
    ASSERT_TRUE(engine::startFileServer());
    // Several ticks of the server's timer pass, and it must outlast them.
    advance(3000);
    EXPECT_TRUE(server());
    FreeLibrary(user);
    advance(1000);
    EXPECT_FALSE(server());

    // The next book starts it again.
    engine::CallRecord call;
    EXPECT_TRUE(engine::newStoreFile(call, engine::currentBookType));
    EXPECT_TRUE(server());
}

} // namespace
} // namespace netserver
