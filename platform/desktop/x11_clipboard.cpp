#include "platform/desktop/x11_clipboard.h"

#include "platform/text.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <utility>
#include <vector>

#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/extensions/Xfixes.h>
#include <poll.h>

namespace platform {
namespace {

// The names of each form among programs, the usual one first.
constexpr struct {
    ClipboardForm form;
    const char *name;
} formNames[] = {
    {ClipboardForm::everything, "application/x-quorvane-clipboard"},
    {ClipboardForm::text, "UTF8_STRING"},
    {ClipboardForm::text, "text/plain;charset=utf-8"},
    {ClipboardForm::text, "STRING"}, // in Latin letters, from old programs
    {ClipboardForm::richText, "text/rtf"},
    {ClipboardForm::richText, "application/rtf"},
    {ClipboardForm::richText, "Rich Text Format"},
    {ClipboardForm::picture, "image/png"},
};

// The window of a program that asks may be gone; an error of X would end this one.
class IgnoredErrors {
public:
    explicit IgnoredErrors(Display *display)
        : display_(display), before_(XSetErrorHandler([](Display *, XErrorEvent *) { return 0; })) {}
    ~IgnoredErrors() {
        XSync(display_, False);
        XSetErrorHandler(before_);
    }
    IgnoredErrors(const IgnoredErrors &) = delete;
    IgnoredErrors &operator=(const IgnoredErrors &) = delete;

private:
    Display *const display_;
    const XErrorHandler before_;
};

class Selection : public X11Clipboard {
public:
    explicit Selection(Display *display)
        : display_(display),
          window_(XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0)) {
        XSelectInput(display_, window_, PropertyChangeMask);
        for (const auto &[form, name] : formNames) atoms_.push_back(atom(name));
        int error;
        tellsNews_ = XFixesQueryExtension(display_, &firstEvent_, &error);
        if (tellsNews_)
            XFixesSelectSelectionInput(display_, window_, clipboard_, XFixesSetSelectionOwnerNotifyMask);
        SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
    }

    void offer() override {
        const bool hasAny = std::ranges::any_of(clipboardForms, hasClipboard);
        XSetSelectionOwner(display_, clipboard_, hasAny ? window_ : None, CurrentTime);
        XFlush(display_);
    }

    std::optional<ClipboardContents> takeNews() override {
        if (tellsNews_ && !std::exchange(isNew_, false)) return std::nullopt;
        const ::Window owner = XGetSelectionOwner(display_, clipboard_);
        if (owner == None || owner == window_) return std::nullopt;
        ClipboardContents contents;
        // Whoever is there says at once what there is, but a long document has to be made first.
        constexpr std::chrono::seconds moment(1), patience(10);
        const std::string offered = ask(targets_, Clock::now() + moment);
        const auto end = Clock::now() + patience;
        for (size_t i = 0; i < atoms_.size(); ++i) {
            const ClipboardForm form = formNames[i].form;
            if (contents.contains(ClipboardForm::everything)) break;
            // A picture of words takes those who make it a while, and the words themselves are better.
            if (contents.contains(form) ||
                (form == ClipboardForm::picture && contents.contains(ClipboardForm::text)))
                continue;
            if (!isAmong(atoms_[i], offered)) continue;
            if (const std::string bytes = ask(atoms_[i], end); !bytes.empty())
                contents[form] = atoms_[i] == XA_STRING ? toUtf8(bytes) : bytes;
        }
        return contents;
    }

    bool follow(const SDL_Event &event) override {
        if (event.type != SDL_SYSWMEVENT) return false;
        const XEvent &told = event.syswm.msg->msg.x11.event;
        if (tellsNews_ && told.type == firstEvent_ + XFixesSelectionNotify) isNew_ = mayBeLate_ = true;
        // An answer that nobody awaits any more: the other program has time again. It is asked only once
        // more, since it may always be that slow.
        if (told.type == SelectionNotify && told.xselection.requestor == window_)
            isNew_ |= std::exchange(mayBeLate_, false);
        serve(told);
        return isNew_;
    }

    // It asks for all forms that we name, and says when it has them.
    void handOver() override {
        const Atom manager = atom("CLIPBOARD_MANAGER"), save = atom("SAVE_TARGETS");
        if (XGetSelectionOwner(display_, clipboard_) != window_ ||
            XGetSelectionOwner(display_, manager) == None)
            return;
        putAtoms(window_, property_, XA_ATOM, offeredForms());
        XConvertSelection(display_, manager, save, property_, window_, CurrentTime);
        XEvent told;
        const auto isForUs = [&](const XEvent &event) {
            told = event;
            return event.type == SelectionRequest || event.type == PropertyNotify ||
                   event.type == DestroyNotify ||
                   (event.type == SelectionNotify && event.xselection.target == save);
        };
        constexpr std::chrono::seconds patience(2);
        while (awaitEvent(isForUs, Clock::now() + patience) && told.type != SelectionNotify) serve(told);
    }

private:
    using Clock = std::chrono::steady_clock;

    Atom atom(const char *name) const { return XInternAtom(display_, name, False); }

    static bool isAmong(Atom wanted, const std::string &atoms) {
        const auto *all = reinterpret_cast<const Atom *>(atoms.data());
        return std::find(all, all + atoms.size() / sizeof(Atom), wanted) != all + atoms.size() / sizeof(Atom);
    }

    // ---- From others ----

    // Takes an event out of the queue, past all others, before the user has waited too long.
    template<class Test>
    bool awaitEvent(Test test, Clock::time_point end) {
        const auto check = [](Display *, XEvent *event, XPointer test) -> int {
            return (*reinterpret_cast<Test *>(test))(*event);
        };
        XEvent event;
        while (!XCheckIfEvent(display_, &event, check, reinterpret_cast<XPointer>(&test))) {
            const auto left =
                std::chrono::duration_cast<std::chrono::milliseconds>(end - Clock::now()).count();
            pollfd connection = {ConnectionNumber(display_), POLLIN, 0};
            if (left <= 0 || poll(&connection, 1, static_cast<int>(left)) <= 0) return false;
        }
        return true;
    }

    struct Answer {
        Atom type = None; // none: there is no answer
        std::string bytes;
    };
    Answer read(::Window window, Atom property) const {
        Answer answer;
        long offset = 0; // in units of 4 bytes
        for (unsigned long left = 1; left;) {
            int format = 0;
            unsigned long count = 0;
            unsigned char *data = nullptr;
            constexpr long most = 1 << 20;
            if (XGetWindowProperty(display_, window, property, offset, most, False, AnyPropertyType,
                                   &answer.type, &format, &count, &left, &data) != Success)
                break;
            const size_t size = format == 32 ? sizeof(long) : static_cast<size_t>(format) / 8;
            answer.bytes.append(reinterpret_cast<const char *>(data), count * size);
            offset += static_cast<long>(count) * format / 32;
            if (data) XFree(data);
        }
        return answer;
    }
    // Takes the answer off, by which the other one knows that it has arrived. Where there is none yet nothing
    // is taken off: it may come at any moment.
    Answer takeAnswer() {
        Answer answer = read(window_, property_);
        if (answer.type != None) XDeleteProperty(display_, window_, property_);
        XFlush(display_);
        return answer;
    }

    std::string ask(Atom target, Clock::time_point end) {
        const IgnoredErrors ignored(display_);
        XDeleteProperty(display_, window_, property_);
        XConvertSelection(display_, clipboard_, target, property_, window_, CurrentTime);
        bool hasAnswer = false;
        const auto isAnswer = [&](const XEvent &event) {
            if (event.type != SelectionNotify || event.xselection.requestor != window_ ||
                event.xselection.target != target)
                return false;
            hasAnswer = event.xselection.property != None;
            return true;
        };
        if (!awaitEvent(isAnswer, end) || !hasAnswer) return "";
        const Answer first = takeAnswer();
        if (first.type != pieces_) return first.bytes;
        // It comes piece by piece, and ends with an empty one.
        const auto isPiece = [&](const XEvent &event) {
            return event.type == PropertyNotify && event.xproperty.window == window_ &&
                   event.xproperty.atom == property_ && event.xproperty.state == PropertyNewValue;
        };
        for (std::string bytes; awaitEvent(isPiece, end);) {
            const Answer piece = takeAnswer();
            if (piece.type == None) continue; // the event was older than the last piece
            if (piece.bytes.empty()) return bytes;
            bytes += piece.bytes;
        }
        return ""; // whoever sends it has stopped in the middle, or never ends
    }

    // ---- To others ----

    void serve(const XEvent &told) {
        if (told.type == SelectionRequest && told.xselectionrequest.owner == window_)
            answer(told.xselectionrequest);
        if (told.type == PropertyNotify && told.xproperty.state == PropertyDelete)
            sendPiece(told.xproperty.window, told.xproperty.atom);
        if (told.type == DestroyNotify)
            std::erase_if(deliveries_,
                          [&](const Delivery &each) { return each.to == told.xdestroywindow.window; });
    }

    std::vector<Atom> offeredForms() const {
        std::vector<Atom> offered;
        for (size_t i = 0; i < atoms_.size(); ++i)
            if (hasClipboard(formNames[i].form)) offered.push_back(atoms_[i]);
        return offered;
    }

    void putAtoms(::Window to, Atom property, Atom type, const std::vector<Atom> &atoms) const {
        XChangeProperty(display_, to, property, type, 32, PropModeReplace,
                        reinterpret_cast<const unsigned char *>(atoms.data()),
                        static_cast<int>(atoms.size()));
    }

    void answer(const XSelectionRequestEvent &request) {
        const IgnoredErrors ignored(display_);
        XSelectionEvent answer{};
        answer.type = SelectionNotify;
        answer.requestor = request.requestor;
        answer.selection = request.selection;
        answer.target = request.target;
        answer.time = request.time;
        const Atom property = request.property ? request.property : request.target;
        if (give(request.target, request.requestor, property)) answer.property = property;
        XSendEvent(display_, request.requestor, False, 0, reinterpret_cast<XEvent *>(&answer));
    }

    // Several forms at once: the property holds them, each with the property in which it is wanted. None
    // stands there afterwards for those that can't be had.
    bool giveSeveral(::Window to, Atom property) {
        const std::string wanted = read(to, property).bytes;
        std::vector<Atom> pairs(wanted.size() / sizeof(Atom));
        std::memcpy(pairs.data(), wanted.data(), pairs.size() * sizeof(Atom));
        for (size_t i = 0; i + 1 < pairs.size(); i += 2)
            if (pairs[i] == several_ || !give(pairs[i], to, pairs[i + 1])) pairs[i + 1] = None;
        putAtoms(to, property, atom("ATOM_PAIR"), pairs);
        return true;
    }

    bool give(Atom target, ::Window to, Atom property) {
        if (target == several_) return giveSeveral(to, property);
        if (target == targets_) {
            std::vector<Atom> offered = offeredForms();
            offered.insert(offered.end(), {targets_, several_});
            putAtoms(to, property, XA_ATOM, offered);
            return true;
        }
        const auto known = std::ranges::find(atoms_, target);
        if (known == atoms_.end()) return false;
        const ClipboardForm form = formNames[known - atoms_.begin()].form;
        if (!hasClipboard(form)) return false;
        std::string bytes = target == XA_STRING ? fromUtf8(clipboardIn(form)) : clipboardIn(form);
        if (bytes.size() <= longestPiece) {
            put(to, property, target, bytes);
            return true;
        }
        std::erase_if(deliveries_,
                      [&](const Delivery &each) { return each.to == to && each.property == property; });
        XSelectInput(display_, to, PropertyChangeMask | StructureNotifyMask);
        const auto length = static_cast<long>(bytes.size());
        XChangeProperty(display_, to, property, pieces_, 32, PropModeReplace,
                        reinterpret_cast<const unsigned char *>(&length), 1);
        deliveries_.push_back({to, property, target, std::move(bytes)});
        return true;
    }

    void put(::Window to, Atom property, Atom type, std::string_view bytes) const {
        XChangeProperty(display_, to, property, type, 8, PropModeReplace,
                        reinterpret_cast<const unsigned char *>(bytes.data()),
                        static_cast<int>(bytes.size()));
    }

    // The next one is wanted when the last one has been taken off. The end is an empty one.
    void sendPiece(::Window to, Atom property) {
        const auto delivery = std::ranges::find_if(
            deliveries_, [&](const Delivery &each) { return each.to == to && each.property == property; });
        if (delivery == deliveries_.end()) return;
        const IgnoredErrors ignored(display_);
        const std::string_view piece = std::string_view(delivery->bytes).substr(delivery->sent, longestPiece);
        put(to, property, delivery->type, piece);
        delivery->sent += piece.size();
        if (!piece.empty()) return;
        deliveries_.erase(delivery);
        if (std::ranges::find(deliveries_, to, &Delivery::to) == deliveries_.end())
            XSelectInput(display_, to, NoEventMask);
    }

    // Something long on its way to another program.
    struct Delivery {
        ::Window to;
        Atom property, type;
        std::string bytes;
        size_t sent = 0;
    };
    static constexpr size_t longestPiece = 200'000; // each server takes a request of this size

    Display *const display_;
    const ::Window window_; // nobody sees it
    const Atom clipboard_ = atom("CLIPBOARD"), targets_ = atom("TARGETS"), several_ = atom("MULTIPLE"),
               pieces_ = atom("INCR"), property_ = atom("QUORVANE_CLIPBOARD");
    std::vector<Atom> atoms_; // of formNames
    std::vector<Delivery> deliveries_;
    int firstEvent_ = 0; // of the extension that tells who has copied something
    bool tellsNews_ = false, isNew_ = true;
    bool mayBeLate_ = true; // once for all that somebody has copied
};

} // namespace

std::unique_ptr<X11Clipboard> findX11Clipboard(SDL_Window *window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return nullptr;
    return std::make_unique<Selection>(info.info.x11.display);
}

} // namespace platform
