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

// Runs a shell command and gathers what it prints. The loop ends when the command closes its
// output, and pclose then waits for its end, so the caller is blocked for as long as the command
// runs.
std::string outputOf(const std::string &command) {
    std::string output;
    FILE *const pipe = popen(command.c_str(), "r");
    char buffer[4096];
    while (const size_t count = fread(buffer, 1, sizeof buffer, pipe)) output.append(buffer, count);
    pclose(pipe);
    return output;
}

// Has a connection to the X server of its own, as a separate process would, so that whatever
// passes between it and the clipboard under test goes through the server. A thread takes its
// requests in, while the test's own thread works the clipboard.
class OtherProgram {
public:
    explicit OtherProgram(const char *owned) {
        XSelectInput(display_, window_, PropertyChangeMask);
        XSetSelectionOwner(display_, atom(owned), window_, CurrentTime);
        // Waits until the server has carried out the change of owner. Once the constructor
        // returns, anybody who asks for the selection reaches this window.
        XSync(display_, False);
    }
    virtual ~OtherProgram() { XCloseDisplay(display_); }

protected:
    // Derived classes begin and end this: their functions run in it.
    void begin() {
        // The thread calls the virtual answer, so it can start only when the derived object is
        // complete, and must be over before that object's members go. That is why neither this
        // constructor nor this destructor starts or joins it.
        thread_ = std::thread([this] {
            for (XEvent event; next(event);)
                if (event.type == SelectionRequest) answer(event.xselectionrequest);
        });
    }
    void end() {
        // Makes next return false, also for an answer that is in the middle of a transfer, so that
        // join doesn't wait for pieces that nobody will take.
        ends_ = true;
        thread_.join();
    }
    virtual void answer(const XSelectionRequestEvent &request) = 0;

    Atom atom(const std::string &name) const { return XInternAtom(display_, name.c_str(), False); }

    // False: the test is over.
    bool next(XEvent &event) {
        while (!ends_ && !XPending(display_)) std::this_thread::sleep_for(std::chrono::microseconds(50));
        // XPending has found an event, so this doesn't block. Blocking here would keep the thread
        // from seeing ends_.
        if (!ends_) XNextEvent(display_, &event);
        return !ends_;
    }

    // The property is named as it was asked for, which means that the data stands there. So it has
    // to be written before this is called. With an empty event mask the server sends the event to
    // the program that created the window.
    void tellAnswer(const XSelectionRequestEvent &request) const {
        XEvent told{};
        told.xselection = {.type = SelectionNotify,
                           .requestor = request.requestor,
                           .selection = request.selection,
                           .target = request.target,
                           .property = request.property};
        XSendEvent(display_, request.requestor, False, 0, &told);
        XFlush(display_);
    }

    // Opens the display that DISPLAY names, which SetUp has set to its own server. It is declared
    // before window_, whose initialiser needs it.
    Display *const display_ = XOpenDisplay(nullptr);
    const ::Window window_ = XCreateSimpleWindow(display_, DefaultRootWindow(display_), 0, 0, 1, 1, 0, 0, 0);

private:
    std::atomic<bool> ends_ = false;
    std::thread thread_;
};

// Another program that has copied something. It gives all of it piece by piece, as slowly as it likes.
class Copier : public OtherProgram {
public:
    using Contents = std::map<std::string, std::string>; // by the names of their forms

    Copier(Contents contents, unsigned seed, int busy = 0, int slow = 0)
        : OtherProgram("CLIPBOARD"), contents_(std::move(contents)), random_(seed), busy_(busy), slow_(slow) {
        begin();
    }
    ~Copier() override { end(); }

private:
    // Count is in items of the format, not in bytes: atoms for 32, bytes for 8. Xlib wants items
    // of 32 bits as an array of long, whatever the size of that is.
    void put(const XSelectionRequestEvent &to, Atom type, int format, const void *data, size_t count) const {
        XChangeProperty(display_, to.requestor, to.property, type, format, PropModeReplace,
                        static_cast<const unsigned char *>(data), static_cast<int>(count));
    }

    void answer(const XSelectionRequestEvent &request) override {
        // Only the first request is held up: the exchange leaves 0 for all later ones.
        SDL_Delay(std::exchange(busy_, 0));
        // Event masks are kept for each connection, so this leaves the requestor's own one as it
        // is. Without it no deletion of the property would be told here, and the loop below would
        // wait until the test ends.
        XSelectInput(display_, request.requestor, PropertyChangeMask);
        if (request.target == atom("TARGETS")) {
            std::vector<Atom> names;
            for (const auto &[name, bytes] : contents_) names.push_back(atom(name));
            put(request, XA_ATOM, 32, names.data(), names.size());
            return tellAnswer(request);
        }
        std::string_view left;
        for (const auto &[name, bytes] : contents_)
            if (atom(name) == request.target) left = bytes;
        // The marker holds the length as a long, since its format is 32. A form that isn't in
        // contents_ has length 0 and goes out as the marker and one empty piece.
        const long length = static_cast<long>(left.size());
        put(request, atom("INCR"), 32, &length, 1);
        tellAnswer(request);
        for (bool isLast = false; !isLast;) {
            XEvent taken;
            // The next piece may go only when the requestor has deleted the last one, or the
            // marker before the first; otherwise it would overwrite what hasn't been read.
            do
                if (!next(taken)) return;
            while (taken.type != PropertyNotify || taken.xproperty.state != PropertyDelete);
            if (random_() % 4 == 0) std::this_thread::sleep_for(std::chrono::microseconds(random_() % 500));
            SDL_Delay(slow_);
            // Between 1 and 4000 bytes, or what is left. When nothing is left the piece is empty,
            // and that one ends the transfer: 20,700 bytes take at least six pieces and the empty
            // one.
            const std::string_view piece = left.substr(0, 1 + random_() % 4000);
            put(request, request.target, 8, piece.data(), piece.size());
            XFlush(display_);
            isLast = piece.empty();
            left.remove_prefix(piece.size());
        }
    }

    const Contents contents_;
    std::minstd_rand random_;
    uint32_t busy_, slow_; // milliseconds before its first answer, and before each piece
};

// Keeps what programs have copied when they end: it asks for all forms at once.
class ClipboardManager : public OtherProgram {
public:
    ClipboardManager() : OtherProgram("CLIPBOARD_MANAGER") { begin(); }
    ~ClipboardManager() override { end(); }

    std::map<std::string, std::string> kept; // complete when the program has been told so

private:
    struct Property {
        Atom type;
        std::string bytes;
    };
    // What stands there; it is taken off.
    Property take(::Window window, Atom name) const {
        Property taken{};
        int format;
        unsigned long count, left;
        unsigned char *data = nullptr;
        // Only a property of its own window is deleted by reading it; the list on the requestor's
        // window stays. The deletion also tells the sender of a long form that the next piece is
        // wanted.
        XGetWindowProperty(display_, window, name, 0, 1 << 20, window == window_, AnyPropertyType,
                           &taken.type, &format, &count, &left, &data);
        taken.bytes.assign(reinterpret_cast<char *>(data), count * (format == 32 ? sizeof(long) : 1));
        XFree(data);
        return taken;
    }
    // Throws away all events before the one awaited. For a property only a new value counts, since
    // its deletion by take is told here, too.
    void await(int type, Atom property) {
        XEvent event;
        do
            if (!next(event)) return;
        while (event.type != type || (type == PropertyNotify && (event.xproperty.atom != property ||
                                                                 event.xproperty.state != PropertyNewValue)));
    }

    void answer(const XSelectionRequestEvent &request) override {
        const std::string wanted = take(request.requestor, request.property).bytes;
        std::vector<Atom> pairs;
        for (size_t at = 0; at < wanted.size(); at += sizeof(Atom)) {
            Atom form;
            std::memcpy(&form, wanted.data() + at, sizeof form);
            // Each form gets a property of its own, named after its offset: with atoms of 8 bytes,
            // three forms go to PLACE0, PLACE8 and PLACE16.
            pairs.insert(pairs.end(), {form, atom("PLACE" + std::to_string(at))});
        }
        // Nobody can give this form. Its place must come back as None, while the others are still
        // given.
        pairs.insert(pairs.end(), {atom("unknown form"), atom("PLACE")});
        const Atom place = atom("PAIRS");
        XChangeProperty(display_, window_, place, atom("ATOM_PAIR"), 32, PropModeReplace,
                        reinterpret_cast<const unsigned char *>(pairs.data()),
                        static_cast<int>(pairs.size()));
        XConvertSelection(display_, atom("CLIPBOARD"), atom("MULTIPLE"), place, window_, CurrentTime);
        // The giver writes all properties before it sends this event. So news of the markers is
        // thrown away here, and a later new value is a piece.
        await(SelectionNotify, None);
        const std::string given = take(window_, place).bytes;
        // The list comes back as long as it was sent, with None in the place of a form that was
        // refused, so it fits into pairs.
        std::memcpy(pairs.data(), given.data(), given.size());
        for (size_t i = 0; i < pairs.size(); i += 2) {
            if (pairs[i + 1] == None) continue;
            std::string &bytes = kept[XGetAtomName(display_, pairs[i])];
            // For a long form this takes off the marker, which sets off the first piece. The other
            // long forms wait meanwhile, as their markers still stand.
            Property piece = take(window_, pairs[i + 1]);
            if (piece.type != atom("INCR")) {
                bytes = piece.bytes;
                continue;
            }
            do {
                await(PropertyNotify, pairs[i + 1]);
                piece = take(window_, pairs[i + 1]);
                bytes += piece.bytes;
            } while (!piece.bytes.empty());
        }
        // Comes last, since handOver stops serving requests as soon as it gets this. Told earlier,
        // it would leave the remaining pieces unsent.
        tellAnswer(request);
    }
};

// Each test has an X server of its own, so no clipboard of the desktop or of another test gets in
// the way.
class X11ClipboardTest : public MachineTest {
protected:
    void SetUp() override {
        if (std::system("command -v Xvfb >/dev/null && command -v xclip >/dev/null"))
            GTEST_SKIP() << "Xvfb or xclip is not installed (tools/prepare desktop)";
        // Xvfb chooses a free display number and writes it into this pipe with a newline when it
        // is ready. Reading it therefore also waits for the server: "5" and a newline make ":5".
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        const std::string number = std::to_string(ends[1]);
        server_ = fork();
        if (server_ == 0) {
            // Ends the server with the test program even if that crashes before TearDown.
            prctl(PR_SET_PDEATHSIG, SIGTERM);
            freopen("/dev/null", "w", stderr);
            execlp("Xvfb", "Xvfb", "-displayfd", number.c_str(), "-screen", "0", "64x64x24", "-nolisten",
                   "tcp", nullptr);
            _exit(1);
        }
        // Without this the reading below would never come to an end if the server failed to start,
        // as a writer would still be open.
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
        // It is 0 when the test was skipped and -1 when fork failed. Given to kill, these would
        // mean the whole process group, or every process that may be signalled.
        if (server_ <= 0) return;
        kill(server_, SIGTERM);
        waitpid(server_, nullptr, 0);
    }

    bool follow() {
        bool isNew = false;
        // Takes every waiting event, even after news has been found, because follow also serves
        // the requests of others.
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
        // Odd rounds offer text and even ones a picture, never both, since takeNews leaves out a
        // picture when it has text.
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

TEST_F(X11ClipboardTest, TakesWhatABusyProgramGivesLate) {
    const Copier copier({{"UTF8_STRING", "words"}}, 0, 1500);
    while (!follow()) SDL_Delay(1);
    // The first answer takes 1.5 seconds, but takeNews waits only one for the list of forms, so it
    // comes back empty. The late answer then makes follow report news once more, and by now the
    // program is quick.
    EXPECT_TRUE(clipboard_->takeNews().value().empty());
    const uint64_t begin = SDL_GetTicks64();
    while (!follow() && SDL_GetTicks64() < begin + 5000) SDL_Delay(1);
    EXPECT_EQ(clipboard_->takeNews(), (ClipboardContents{{ClipboardForm::text, "words"}}));
}

TEST_F(X11ClipboardTest, GivesUpOnWhoeverNeverEnds) {
    // A second before each piece of at most 4000 bytes makes at least 250 seconds, while takeNews
    // allows 10 for all forms together. So no time is left for the second form either.
    const Copier copier({{"UTF8_STRING", std::string(1'000'000, 'x')}, {"STRING", "words"}}, 0, 0, 1000);
    while (!follow()) SDL_Delay(1);
    const uint64_t begin = SDL_GetTicks64();
    EXPECT_TRUE(clipboard_->takeNews().value().empty());
    EXPECT_LT(SDL_GetTicks64(), begin + 20'000);
}

static void copy(const std::string &text) {
    const Block block = GlobalAlloc(GMEM_MOVEABLE, text.size() + 1);
    std::memcpy(blockBytes(block).data(), text.c_str(), text.size() + 1);
    OpenClipboard({});
    EmptyClipboard();
    SetClipboardData(CF_TEXT, block.number());
    CloseClipboard();
}

TEST_F(X11ClipboardTest, GivesALotInPieces) {
    // At 200,000 bytes a piece these are 15 pieces and an empty one. The second round shows that
    // the first has left nothing behind that disturbs another transfer.
    const std::string text(3'000'000, 'x');
    copy(text);
    clipboard_->offer();
    for (int time = 0; time < 2; ++time) {
        std::string taken;
        std::atomic<bool> isDone = false;
        // The command blocks until it has everything, and the pieces are sent from follow. So it
        // needs a thread of its own while this one keeps following.
        std::thread other([&] {
            taken = outputOf("xclip -selection clipboard -o -t UTF8_STRING");
            isDone = true;
        });
        while (!isDone) follow();
        other.join();
        EXPECT_TRUE(taken == text);
    }
}

TEST_F(X11ClipboardTest, AManagerKeepsWhatWasCopied) {
    // The short text fits into the property at once; the long one goes in five pieces and an empty
    // one.
    for (const size_t length : {5, 1'000'000}) {
        ClipboardManager manager;
        const std::string text(length, 'x');
        copy(text);
        clipboard_->offer();
        clipboard_->handOver();
        EXPECT_TRUE(manager.kept["UTF8_STRING"] == text);
        EXPECT_TRUE(manager.kept["STRING"] == text);
        // The three names under which text is offered; the unknown form isn't among them.
        EXPECT_EQ(manager.kept.size(), 3u);
    }
    clipboard_->handOver(); // there is none any more
}

} // namespace
} // namespace platform
