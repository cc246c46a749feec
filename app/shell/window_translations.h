// Scripts that take part in what windows do: each message of a window that a script names becomes a message
// to an object, before, after or instead of what the window does by itself.
#pragma once

#include "app/runtime/messages/messages.h"
#include "platform/messages.h"

#include <map>
#include <memory>
#include <string>

namespace app {

class Program;

class WindowTranslations {
public:
    // The last two leave out the window; with `on` it gets what the handler forwards.
    enum class Order : uint16_t { before, after, instead, on };

    struct Translation {
        Order order = Order::before;
        uint16_t form = 0;        // of the result, by C type; `send`: the window's own counts
        std::string name;         // of the message
        engine::Reference target; // empty: the page
    };
    static constexpr uint16_t send = 10;

    ~WindowTranslations() { removeAll(); }

    // What follows is about this window.
    void begin(platform::Window window);
    void add(unsigned message, Translation translation);
    void remove(platform::Window window, unsigned message);
    void remove(platform::Window window); // all of it
    void removeAll();
    bool has(platform::Window window) const { return windows_.contains(window.number()); }

    // What the window does by itself. In the script that runs for a message, that gets all that came with it,
    // which may be more than fits into the numbers of scripts.
    platform::LResult callWindow(platform::Window window, unsigned message, platform::WParam wParam,
                                 platform::LParam lParam);
    platform::LResult translate(Program &program, platform::Window window, unsigned message,
                                platform::WParam wParam, platform::LParam lParam);

private:
    struct Translated {
        platform::WindowProcedure own = nullptr;
        // Held by whoever runs one: its script may remove it.
        std::map<unsigned, std::shared_ptr<const Translation>> messages;
    };
    struct Running {
        platform::Window window;
        unsigned message;
        platform::WParam wParam;
        platform::LParam lParam;
        Running *outer;
    };
    int64_t tellScript(Program &program, const Translation &translation, const Running &running);

    std::map<uint16_t, Translated> windows_;
    platform::Window current_;
    Running *running_ = nullptr;
};

} // namespace app
