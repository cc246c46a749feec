// On a display that nobody sees (Xvfb).
#include "platform/desktop/x11_clipboard.h"

#include "platform/clipboard.h"
#include "platform/machine_test_fixture.h"
#include "platform/memory.h"

#include <atomic>
#include <cstdio>
#include <cstring>
#include <map>
#include <random>
#include <thread>

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <csignal>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace platform {
namespace {

std::string outputOf(const std::string &command) {
    std::string output;
    FILE *const pipe = popen(command.c_str(), "r");
    char buffer[4096];
    while (const size_t count = fread(buffer, 1, sizeof buffer, pipe)) output.append(buffer, count);
    pclose(pipe);
    return output;
}

// Another program that has copied something. It gives all of it piece by piece, as slowly as it likes.
class Copier {
public:
    using Contents = std::map<std::string, std::string>; // by the names of their forms

    Copier(Contents contents, unsigned seed) : contents_(std::move(contents)), random_(seed) {
        XSelectInput(display_, window_, PropertyChangeMask);
        XSetSelectionOwner(display_, atom("CLIPBOARD"), window_, CurrentTime);
        XSync(display_, False);
        thread_ = std::thread([this] { serve(); });
    }
    ~Copier() {
        ends_ = true;
        thread_.join();
        XCloseDisplay(display_);
    }

private:
    Atom atom(const std::string &name) const { return XInternAtom(display_, name.c_str(), False); }

    // False: the test is over.
    bool next(XEvent &event) {
        while (!ends_ && !XPending(display_)) std::this_thread::sleep_for(std::chrono::microseconds(50));
        if (!ends_) XNextEvent(display_, &event);
        return !ends_;
    }

    void serve() {
        for (XEvent event; next(event);)
            if (event.type == SelectionRequest) answer(event.xselectionrequest);
    }

    void put(const XSelectionRequestEvent &to, Atom type, int format, const void *data, size_t count) const {
        XChangeProperty(display_, to.requestor, to.property, type, format, PropModeReplace,
                        static_cast<const unsigned char *>(data), static_cast<int>(count));
    }

    void answer(const XSelectionRequestEvent &request) {
        XSelectInput(display_, request.requestor, PropertyChangeMask);
        XEvent told{};
        told.xselection = {.type = SelectionNotify,
                           .requestor = request.requestor,
                           .selection = request.selection,
                           .target = request.target,
                           .property = request.property};
        const auto tell = [&] { XSendEvent(display_, request.requestor, False, 0, &told); };
        if (request.target == atom("TARGETS")) {
            std::vector<Atom> names;
            for (const auto &[name, bytes] : contents_) names.push_back(atom(name));
            put(request, XA_ATOM, 32, names.data(), names.size());
            return tell();
        }
        std::string_view left;
        for (const auto &[name, bytes] : contents_)
            if (atom(name) == request.target) left = bytes;
        const long length = static_cast<long>(left.size());
        put(request, atom("INCR"), 32, &length, 1);
        tell();
        for (bool isLast = false; !isLast;) {
            XEvent taken;
            do
                if (!next(taken)) return;
            while (taken.type != PropertyNotify || taken.xproperty.state != PropertyDelete);
            if (random_() % 4 == 0) std::this_thread::sleep_for(std::chrono::microseconds(random_() % 500));
            const std::string_view piece = left.substr(0, 1 + random_() % 4000);
            put(request, request.target, 8, piece.data(), piece.size());
            XFlush(display_);
            isLast = piece.empty();
            left.remove_prefix(piece.size());
        }
    }

    const Contents contents_;
    std::minstd_rand random_;
    Display *const display_ = XOpenDisplay(nullptr);
    const ::Window window_ = XCreateSimpleWindow(display_, DefaultRootWindow(display_), 0, 0, 1, 1, 0, 0, 0);
    std::atomic<bool> ends_ = false;
    std::thread thread_;
};

class X11ClipboardTest : public MachineTest {
protected:
    void SetUp() override {
        if (std::system("command -v Xvfb >/dev/null && command -v xclip >/dev/null"))
            GTEST_SKIP() << "Xvfb or xclip is not installed (tools/prepare desktop)";
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        const std::string number = std::to_string(ends[1]);
        server_ = fork();
        if (server_ == 0) {
            prctl(PR_SET_PDEATHSIG, SIGTERM);
            freopen("/dev/null", "w", stderr);
            execlp("Xvfb", "Xvfb", "-displayfd", number.c_str(), "-screen", "0", "64x64x24", "-nolisten",
                   "tcp", nullptr);
            _exit(1);
        }
        close(ends[1]);
        std::string display = ":";
        for (char c; ::read(ends[0], &c, 1) == 1 && c != '\n';) display += c;
        close(ends[0]);
        setenv("DISPLAY", display.c_str(), 1);
        setenv("SDL_VIDEODRIVER", "x11", 1);
        ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
        window_ = SDL_CreateWindow("test", 0, 0, 8, 8, SDL_WINDOW_HIDDEN);
        clipboard_ = findX11Clipboard(window_);
        ASSERT_TRUE(clipboard_);
    }
    void TearDown() override {
        clipboard_.reset();
        if (window_) SDL_DestroyWindow(window_);
        SDL_Quit();
        if (server_ <= 0) return;
        kill(server_, SIGTERM);
        waitpid(server_, nullptr, 0);
    }

    bool follow() {
        bool isNew = false;
        for (SDL_Event event; SDL_PollEvent(&event);) isNew |= clipboard_->follow(event);
        return isNew;
    }

    pid_t server_ = 0;
    SDL_Window *window_ = nullptr;
    std::unique_ptr<X11Clipboard> clipboard_;
};

TEST_F(X11ClipboardTest, TakesWhatComesInPiecesAsAWhole) {
    std::minstd_rand random;
    const auto bytes = [&](size_t length) {
        std::string made;
        while (made.size() < length) made += static_cast<char>('a' + random() % 26);
        return made;
    };
    for (unsigned round = 0; round < 50; ++round) {
        SCOPED_TRACE(round);
        const std::string text = bytes(20'700), picture = bytes(100'000);
        const bool hasText = round % 2;
        const Copier copier({{hasText ? "UTF8_STRING" : "image/png", hasText ? text : picture},
                             {"text/rtf", "{\\rtf1 " + text + "}"}},
                            round);
        while (!follow()) SDL_Delay(1);
        const ClipboardContents taken = clipboard_->takeNews().value();
        ASSERT_EQ(taken.size(), 2u);
        EXPECT_TRUE(taken.at(ClipboardForm::richText) == "{\\rtf1 " + text + "}");
        EXPECT_TRUE(taken.at(hasText ? ClipboardForm::text : ClipboardForm::picture) ==
                    (hasText ? text : picture));
    }
}

TEST_F(X11ClipboardTest, GivesALotInPieces) {
    const std::string text(3'000'000, 'x');
    const Block block = GlobalAlloc(GMEM_MOVEABLE, text.size() + 1);
    std::memcpy(blockBytes(block).data(), text.c_str(), text.size() + 1);
    OpenClipboard({});
    EmptyClipboard();
    SetClipboardData(CF_TEXT, block.number());
    CloseClipboard();
    clipboard_->offer();
    for (int time = 0; time < 2; ++time) {
        std::string taken;
        std::atomic<bool> isDone = false;
        std::thread other([&] {
            taken = outputOf("xclip -selection clipboard -o -t UTF8_STRING");
            isDone = true;
        });
        while (!isDone) follow();
        other.join();
        EXPECT_TRUE(taken == text);
    }
}

} // namespace
} // namespace platform
