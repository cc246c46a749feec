// Conversations with other programs of the machine: scripts ask them for values, set these and run statements
// there, and this program's scripts answer.
//
//     getRemote "text of field ""name""" application "Quorvane" topic "System"
//
// One hidden window, a child of the main one, stands for each side of a conversation. A request waits until
// the other side has answered, or has gone.
#pragma once

#include "engine/clients/references.h"
#include "platform/messages.h"

#include <cstdint>
#include <list>
#include <string>
#include <string_view>

namespace app {

class Program;
struct Viewer;

class Conversations {
public:
    explicit Conversations(Program &program) : program_(program) {}

    // What a request has come to.
    static constexpr uint16_t refused = 0x8000, busy = 0x4000, noMemory = 0x2000, noServer = 0x1000,
                              interrupted = 0x0800;
    struct Answer {
        uint16_t status = 0; // its low byte is the other program's own
        std::string text;
    };
    enum class Request : uint16_t { none, execute, get, set };
    Answer ask(Request request, std::string_view application, std::string_view topic, std::string_view item,
               std::string_view text = {});
    // The next request goes on with the same conversation.
    void keep(std::string_view application, std::string_view topic);
    void close(std::string_view application, std::string_view topic);

    // ---- As a server ----

    // Another program looks for somebody to talk to.
    void accept(platform::Window client, uint16_t application, uint16_t topic);
    // What a script or a default handler answers to the request that has come last. False: there is none, or
    // it has been answered.
    bool respond(uint16_t status, std::string text = {});
    Request requested() const { return served_ ? served_->request : Request::none; }

    platform::LResult handle(platform::Window window, unsigned message, platform::WParam wParam,
                             platform::LParam lParam);

private:
    struct Line {
        platform::Window own, partner;
        std::string application, topic;
        engine::Reference book; // that another program talks about; none: the system
        bool isServer = false, isKept = false, isWaiting = false;
        Answer answer;
    };
    struct Served {
        Request request;
        bool isAnswered = false;
        Answer answer{refused, {}};
        Served *outer = nullptr;
    };

    Line *find(platform::Window window);
    Line *find(std::string_view application, std::string_view topic);
    Line *connect(std::string_view application, std::string_view topic);
    platform::Window newWindow();
    void hangUp(platform::Window own);
    Viewer *viewerAbout(std::string_view topic); // null: nobody talks about that here
    Answer serve(const Line &line, Request request, const std::string &item, const std::string &text);

    Program &program_;
    std::list<Line> lines_;
    Served *served_ = nullptr;
};

} // namespace app
