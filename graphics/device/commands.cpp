// What scripts tell the display device, one function for each verb.
#include "data/lookup.h"
#include "graphics/device/command_line.h"
#include "graphics/device/open_graphics.h"
#include "graphics/device/opening.h"
#include "graphics/replies.h"
#include "platform/far_space.h"
#include "platform/files.h"
#include "platform/format.h"
#include "platform/messages.h"
#include "platform/painting.h"
#include "platform/text.h"
#include "platform/windows.h"
#include "support/effects/words.h"

#include <algorithm>
#include <cstring>

namespace graphics {
namespace {

using namespace platform;

// Outcome carries these as errors, where 0 means success, so none of them may be 0. noText is the
// message for numbers that have no text of their own.
constexpr uint16_t noText = 10014, noWindow = 10017, missingWord = 10018, badValue = 10021,
                   unknownVerb = 10023, unknownItem = 10025, aliasInUse = 10035, noProgram = 10303,
                   notDrawn = 12005, unknownGraphic = 12006;
constexpr size_t longestText = 511;

// What a verb has to say: a text, or the number of an error.
struct Outcome {
    // The constructors are implicit so that a verb can return a text or one of the error numbers
    // alike.
    Outcome(const char *given) : text(given) {}
    Outcome(std::string given) : text(std::move(given)) {}
    Outcome(uint16_t number) : error(number) {}

    std::string text;
    uint16_t error = 0;
};

// What one command carries from QVNGRAPHICFX through its verb and back. The words in line point
// into the copy of the command held there.
struct CommandRequest {
    const CommandLine line;
    OwnedEffect effect;
    std::optional<Notification> notify; // now, unless an effect takes it along
    uint16_t id = 0;                    // of the graphic that it is about
    GraphicEntry *graphic = nullptr;

    // Empty behind the last word, so that says can ask for a word without checking how many there
    // are.
    std::string_view word(size_t i) const { return i < line.rest.size() ? line.rest[i] : std::string_view(); }
    bool says(size_t i, std::string_view text) const { return lstrcmpi(word(i), text) == 0; }
    // Hands on the effect and what waits for its end.
    Showing takeShowing() {
        // Without an effect the notification stays here, and QVNGRAPHICFX tells it when the verb
        // is done. With one it moves into the Showing and is emptied here, so that it is not told
        // twice.
        if (!effect) return {};
        return {std::move(effect), std::exchange(notify, std::nullopt)};
    }
};

bool fits(int64_t number) {
    return number >= INT16_MIN && number <= INT16_MAX;
}
// Which is 0 only for "0".
std::optional<int> coordinate(std::string_view word) {
    // numberIn gives 0 for a word without digits too, so 0 counts only when written as "0": "abc"
    // is refused, "-5" is -5, and "40000" is refused as too large for 16 bits.
    const int64_t number = numberIn(word);
    return fits(number) && (number || word == "0") ? std::optional(static_cast<int>(number)) : std::nullopt;
}

// Needs at least two values. A missing or unreadable one reads as 0 and is refused, as both sides
// must be at least 1.
std::optional<Size> sizeFrom(std::span<const std::string_view> values) {
    const int64_t width = numberIn(values[0]), height = numberIn(values[1]);
    if (width < 1 || height < 1 || !fits(width) || !fits(height)) return std::nullopt;
    return Size{static_cast<int>(width), static_cast<int>(height)};
}

// Width and height, not the right and bottom edges: a rectangle from 10, 20 to 110, 70 is
// "10,20,100,50".
std::string listed(const Rect &rect) {
    return wsprintf("%d,%d,%d,%d", rect.left, rect.top, rect.width(), rect.height());
}

bool isChildWindow(Window window) {
    return GetWindowLong(window, GWL_STYLE) & WS_CHILD;
}
// In its parent, or on the screen.
Rect placeOf(Window window) {
    const Rect place = GetWindowRect(window);
    return isChildWindow(window) ? MapWindowPoints({}, GetParent(window), place) : place;
}

// A graphic may have no window. The system would take a null handle as a request to repaint all
// windows, hence the test.
void redraw(Window window) {
    if (window) InvalidateRect(window, std::nullopt, false);
}
// Where it is and as large as it is.
void uncover(Window window) {
    // Without SWP_NOACTIVATE this activates the window as well as showing it.
    SetWindowPos(window, {}, 0, 0, 0, 0, SWP_SHOWWINDOW | SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER);
}

// ---- Opening and closing ----

struct Styles {
    uint32_t style = WS_OVERLAPPEDWINDOW, extended = 0;
};
std::optional<Styles> stylesFrom(std::string_view word) {
    if (lstrcmpi(word, "child") == 0) return Styles{WS_CHILD};
    if (lstrcmpi(word, "popup") == 0) return Styles{WS_POPUP | WS_BORDER};
    if (lstrcmpi(word, "overlapped") == 0) return Styles{};
    const int64_t number = numberIn(word);
    // A style may be written signed or unsigned: -2147483648 and 2147483648 both give 0x80000000.
    if ((!number && word != "0") || number < INT32_MIN || number > UINT32_MAX) return std::nullopt;
    // These two extended styles travel as low bits in the same number and are split off here:
    // 0x50000005 gives the style 0x50000000 and the extended style 5.
    constexpr uint32_t extended = WS_EX_DLGMODALFRAME | WS_EX_NOPARENTNOTIFY;
    const auto style = static_cast<uint32_t>(number);
    return Styles{style & ~extended, style & extended};
}

// Alias, style, parent and picture are all checked before the window is made, so that an error in
// them leaves nothing to undo. Without an alias the element is its own.
Outcome open(CommandRequest &request) {
    const CommandLine &line = request.line;
    const std::string alias(line.option("alias").value_or(line.element));
    if (findGraphic(alias)) return aliasInUse;
    const std::optional<Styles> styles = stylesFrom(line.option("style").value_or("overlapped"));
    if (!styles) return badValue;

    Window parent;
    if (const auto given = line.option("parent")) {
        const int64_t number = numberIn(*given);
        // Both "0" and "null" ask for no parent; any other word without a number is an error.
        if (number < 0 || number > UINT16_MAX || (!number && *given != "0" && lstrcmpi(*given, "null") != 0))
            return badValue;
        parent = Window(static_cast<uint16_t>(number));
    } else if (styles->style & (WS_CHILD | WS_POPUP)) {
        // A child or popup without a given parent gets the host window or, failing that, the first
        // window of the instance. There is an instance, as QVNGRAPHICFX turns a command away
        // without one.
        const InstanceEntry &instance = *currentInstance();
        parent = instance.host ? instance.host : instance.firstWindow;
    }

    // The picture comes before the window, which is made with its size.
    const OpenedPicture opened = openPicture(line.element, line.option("type"));
    if (opened.error) return opened.error;
    const Size extent = opened.picture->place().size();
    const std::string element(line.element);
    const Window window = createDisplayWindow(element, styles->style, styles->extended, extent, parent);
    if (!window) return noWindow;
    GraphicEntry *const graphic = keepGraphic(std::make_unique<GraphicEntry>(GraphicEntry{
        .alias = alias, .element = element, .window = window, .picture = opened.picture, .extent = extent}));
    // Until a graphic is kept, nothing else answers for the window, so it is destroyed here.
    if (!graphic) return DestroyWindow(window), noWindow;
    request.id = graphic->id;
    SetWindowWord(window, 0, request.id);
    // The page may be a sibling. Its scripts hear of it, and may close the picture.
    SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    // Nothing of it shows yet, unless the style says so: nobody waits for the effect.
    if (GraphicEntry *const still = findGraphic(request.id)) show(*still, {std::move(request.effect)});
    return std::to_string(request.id);
}

// "all" names no graphic, so the table asks for none and the test is made here. After closing,
// request.graphic must not be used any more; the id still serves the notification.
Outcome close(CommandRequest &request) {
    if (lstrcmpi(request.line.element, "all") == 0) return closeAllGraphics(), "0";
    if (!request.graphic) return unknownGraphic;
    closeGraphic(request.id);
    return "0";
}

// ---- Showing ----

Outcome play(CommandRequest &request) {
    // The effect is handed over before the window is uncovered and marked for painting, so that
    // this painting already finds it. "wait" has the window painted before the command returns,
    // instead of when its messages are next handled.
    const Window window = request.graphic->window;
    show(*request.graphic, request.takeShowing());
    uncover(window);
    redraw(window);
    if (request.line.waits) UpdateWindow(window); // the effect knows that word, too
    return "0";
}

constexpr struct {
    std::string_view word;
    int state;
} windowStates[] = {{"hide", SW_HIDE},
                    {"normal", SW_SHOWNORMAL},
                    {"minimized", SW_SHOWMINIMIZED},
                    {"maximized", SW_SHOWMAXIMIZED},
                    {"aswas", SW_SHOWNOACTIVATE},
                    {"show", SW_SHOW},
                    {"minimize", SW_MINIMIZE},
                    {"iconic", SW_SHOWMINNOACTIVE},
                    {"asis", SW_SHOWNA}};

// Called by window for "state", so word 0 is "state" and word 1 the state. An effect may follow,
// as in "window sky state hide wipe left".
Outcome setState(CommandRequest &request) {
    const auto known = std::ranges::find_if(
        windowStates, [&](const auto &state) { return lstrcmpi(state.word, request.word(1)) == 0; });
    if (known == std::end(windowStates)) return badValue;
    const int state = known->state;
    const Window window = request.graphic->window;
    const bool disappears =
        state == SW_HIDE || state == SW_SHOWMINIMIZED || state == SW_MINIMIZE || state == SW_SHOWMINNOACTIVE;

    Showing showing = request.takeShowing();
    // A window that is to disappear must stay until its effect has played. The effect then runs to
    // a colour, 0 if none was given, and the new state waits in stateAfter instead of being set
    // below.
    if (support::EffectInfo *const info = infoOf(showing.effect.get()); info && disappears) {
        info->colour = info->colour.value_or(0);
        showing.stateAfter = state;
    }
    const bool isLater = showing.stateAfter.has_value();
    show(*request.graphic, std::move(showing));

    if (state == SW_SHOW) {
        uncover(window);
    } else if (!isLater) {
        // A window that is already visible takes SW_SHOWNOACTIVATE in place of SW_SHOWNA. "show"
        // does not come here, but goes through uncover.
        ShowWindow(window, state == SW_SHOWNA && IsWindowVisible(window) ? SW_SHOWNOACTIVATE : state);
        if (state == SW_SHOWNORMAL) BringWindowToTop(window);
    }
    redraw(window);
    UpdateWindow(window);
    // The parent paints the area that the child has left, at once rather than with its next
    // messages.
    if (disappears && isChildWindow(window)) UpdateWindow(GetParent(window));
    // Where nobody sees the window, no effect has begun.
    if (const GraphicEntry *const graphic = findGraphic(request.id);
        isLater && graphic && graphic->showing.stateAfter && !graphic->isPlaying)
        effectEnded(request.id, completion::successful);
    return "0";
}

Outcome window(CommandRequest &request) {
    const CommandLine &line = request.line;
    // Each item needs at least one word behind it, a coordinate, a text or a state.
    if (line.rest.size() < 2) return missingWord;
    GraphicEntry &graphic = *request.graphic;
    const Window window = graphic.window;
    constexpr unsigned inPlace = SWP_NOZORDER | SWP_NOACTIVATE;
    if (request.says(0, "position")) {
        // The numbers may be parted by blanks or commas; a missing one is empty and refused by
        // coordinate.
        const std::vector<std::string_view> values = line.values(1, 2);
        const std::optional<int> x = coordinate(values[0]), y = coordinate(values[1]);
        if (!x || !y) return badValue;
        SetWindowPos(window, {}, *x, *y, 0, 0, SWP_NOSIZE | inPlace);
    } else if (request.says(0, "size")) {
        const std::optional<Size> size = sizeFrom(line.values(1, 2));
        if (!size) return badValue;
        SetWindowPos(window, {}, 0, 0, size->width, size->height, SWP_NOMOVE | inPlace);
    } else if (request.says(0, "text")) {
        // "default" alone brings back the element's name, while "text default page" sets "default
        // page". Other texts are taken as written, with their inner blanks, not put together from
        // the words.
        const bool isDefault = line.rest.size() == 2 && request.says(1, "default");
        SetWindowText(window, isDefault ? graphic.element : std::string(line.textBehind(0)));
    } else {
        // setState paints for itself and returns from here, past the steps below.
        return request.says(0, "state") ? setState(request) : unknownItem;
    }
    // The colour that an effect has left gives way to the picture.
    if (GraphicEntry *const shown = findGraphic(request.id); shown && !shown->isPlaying && shown->endColour) {
        shown->endColour.reset();
        redraw(window);
    }
    UpdateWindow(window);
    return "0";
}

Outcome put(CommandRequest &request) {
    const CommandLine &line = request.line;
    if (line.rest.size() < 2) return missingWord;
    // A share of its own keeps the picture alive to the end of this function, even if its graphic
    // is closed.
    const std::shared_ptr<GraphicObject> picture = request.graphic->picture;
    const bool isSource = request.says(0, "source");
    if (!isSource && !request.says(0, "destination")) return unknownItem;

    const std::vector<std::string_view> values = line.values(2, 4); // behind a word like "at"
    // Unlike a position, x and y may be words without digits, which count as 0. "put sky source at
    // 10 20 100 50" gives the rectangle from 10, 20 to 110, 70.
    const int64_t x = numberIn(values[0]), y = numberIn(values[1]);
    const std::optional<Size> size = sizeFrom(std::span(values).last(2));
    if (!size || !fits(x) || !fits(y)) return badValue;
    const int left = static_cast<int>(x), top = static_cast<int>(y);
    std::optional<Rect> &place = isSource ? picture->source : picture->destination;
    // render works from the place stored in the picture, so the new one is set first and the old
    // one put back if it reports an error.
    const std::optional<Rect> before =
        std::exchange(place, Rect{left, top, left + size->width, top + size->height});
    if (picture->render()) return place = before, badValue;

    const Window window = request.graphic->window;
    redraw(window);
    if (request.graphic->isPlaying) effectEnded(request.id, completion::aborted); // it has played the old one
    return "0";
}

// ---- Answering ----

Outcome where(CommandRequest &request) {
    if (request.line.rest.empty()) return missingWord;
    const GraphicObject &picture = *request.graphic->picture;
    // A place that put has not set is listed as an empty rectangle.
    if (request.says(0, "source")) return listed(picture.source.value_or(Rect()));
    if (request.says(0, "destination")) return listed(picture.destination.value_or(Rect()));
    return unknownItem;
}

Outcome status(CommandRequest &request) {
    if (request.line.rest.empty()) return missingWord;
    const GraphicEntry &graphic = *request.graphic;
    const Window window = graphic.window;
    // The table asks for a graphic here, not for a window, so there may be none to measure.
    const Rect place = window ? placeOf(window) : Rect();
    if (request.says(0, "window")) return std::to_string(window.number());
    if (request.says(0, "position")) return wsprintf("%d,%d", place.left, place.top);
    if (request.says(0, "size")) return wsprintf("%d,%d", place.width(), place.height());
    // The extent is the picture's size from when it was opened; "size" above is that of the window
    // now.
    if (request.says(0, "extent")) return wsprintf("%d,%d", graphic.extent.width, graphic.extent.height);
    if (request.says(0, "visible")) return IsWindowVisible(window) ? "true" : "false";
    if (request.says(0, "palette")) return std::to_string(graphic.picture->palette().number());
    if (!request.says(0, "style")) return unknownItem;
    // WS_CHILD is asked first, so a window with both bits is a child.
    return isChildWindow(window)                                  ? "child"
           : GetWindowLong(window, GWL_STYLE) & int64_t{WS_POPUP} ? "popup"
                                                                  : "overlapped";
}

Outcome info(CommandRequest &request) {
    if (request.line.rest.empty()) return missingWord;
    const GraphicEntry &graphic = *request.graphic;
    if (request.says(0, "text")) return GetWindowText(graphic.window).substr(0, longestText);
    if (request.says(0, "product")) return "Quelthorn Bitmap Displayer";
    if (!request.says(0, "file")) return unknownItem;
    OpenFileRecord file;
    // OF_PARSE fills in the full path without opening the file.
    if (OpenFile(graphic.element, file, OF_PARSE) < 0) return unknownGraphic;
    return file.path;
}

Outcome capability(CommandRequest &request) {
    if (request.line.rest.empty()) return missingWord;
    // Each word gets a blank on both sides, so that a search matches whole words only: "Has Video"
    // becomes " has video ", which is found, while "has videos" is not.
    std::string words = " ";
    for (const std::string_view word : request.line.rest) words += AnsiLower(word) + ' ';
    const auto asks = [&](const char *about) { return words.find(about) != std::string::npos; };
    if (asks(" device type ")) return "bitmap";
    constexpr const char *all[] = {" has video ", " has files ", " compound device ", " static ",
                                   " uses palettes "};
    return std::ranges::any_of(all, asks) ? "TRUE" : "FALSE";
}

// ---- Commands ----

enum class Wants : uint8_t { nothing, graphic, window };
constexpr struct {
    std::string_view verb;
    Wants wants; // of what the element names
    Outcome (*run)(CommandRequest &);
} displayCommandTable[] = {
    {"play", Wants::window, play},      {"open", Wants::nothing, open},
    {"close", Wants::nothing, close},   {"window", Wants::window, window},
    {"status", Wants::graphic, status}, {"capability", Wants::nothing, capability},
    {"info", Wants::graphic, info},     {"put", Wants::graphic, put},
    {"where", Wants::graphic, where},
};

Outcome run(CommandRequest &request) {
    // The names bound here hide the function's own, so the call at the end of the loop runs the
    // verb from the table, not this function again. An unknown verb is reported as such even when
    // the element is unknown too.
    for (const auto &[verb, wants, run] : displayCommandTable) {
        if (lstrcmpi(verb, request.line.verb) != 0) continue;
        if (wants != Wants::nothing && !request.graphic) return unknownGraphic;
        if (wants == Wants::window && !request.graphic->window) return notDrawn;
        return run(request);
    }
    return unknownVerb;
}

// The way of each command: split it, parse its effect, find its graphic, run its verb, then
// answer. A notification is told here unless an effect has taken it along.
Reply QVNGRAPHICFX(std::string_view text, uint32_t target, uint16_t message) {
    constexpr uint16_t noGraphic = 0xFFFF;
    const std::string command(text); // whoever runs meanwhile may change it
    const Notification notification{target, message};
    CommandRequest request{CommandLine(command)};
    const bool isOurs = currentInstance();
    // Without an instance or an element no verb runs. The caller hears of the failure even if the
    // command does not say "notify".
    if (!isOurs || request.line.element.empty()) {
        notification.tell(completion::failed, noGraphic);
        return failure(isOurs ? missingWord : noProgram);
    }
    request.effect = OwnedEffect(support::ZORVQVNFXPARSESTRING(request.line.effect));
    if (request.line.notifies) request.notify = notification;
    request.graphic = findGraphic(request.line.element);
    // The id is kept apart from the pointer, which a verb like close leaves invalid.
    if (request.graphic) request.id = request.graphic->id;

    // open sets request.id, so a notification after it names the new graphic. A verb that fails
    // before takeShowing leaves the notification here, to be told as failed.
    const Outcome outcome = run(request);
    const Reply answer = outcome.error ? failure(outcome.error) : reply(outcome.text);
    if (request.notify)
        request.notify->tell(outcome.error ? completion::failed : completion::successful, request.id);
    return answer;
}

Reply QVNBITMAP(std::string_view command) {
    return QVNGRAPHICFX(command, 0, 0);
}

Reply QVNBMPERRORSTRING(uint16_t number) {
    constexpr uint16_t fine[] = {0, 255, 642};
    if (std::ranges::find(fine, number) != std::end(fine)) return reply("Ok");
    const auto text = data::findText(data::TextBlock::bmp, number);
    // The argument of value_or is worked out on each call that gets here, whether needed or not,
    // so the text for noText must exist in the block.
    return reply(text.value_or(*data::findText(data::TextBlock::bmp, noText)).substr(0, longestText));
}

uint16_t QVNGETGRAPHICID(std::string_view alias) {
    // CommandLine serves to take the first word, without blanks around it. 0 stands for no
    // graphic.
    const GraphicEntry *const graphic = currentInstance() ? findGraphic(CommandLine(alias).verb) : nullptr;
    return graphic ? graphic->id : 0;
}

// Without a zero behind it.
uint16_t QVNGETGRAPHICNAME(uint16_t id, FarAddress buffer, uint16_t length) {
    const GraphicEntry *const graphic = currentInstance() ? findGraphic(id) : nullptr;
    if (!graphic) return 0;
    // A longer alias is cut to the buffer. The result fits 16 bits, as it is at most length, and
    // just the bytes that will be written are asked for below.
    const auto copied = static_cast<uint16_t>(std::min<size_t>(length, graphic->alias.size()));
    std::byte *const place = farSpace().resolve(buffer, copied, Access::write);
    if (!place) return 0;
    std::memcpy(place, graphic->alias.data(), copied);
    return copied;
}

} // namespace

std::vector<Entry> displayEntries() {
    return {{"QMMSETUP", +[](Module) {}}, // the library begins and ends by itself
            {"QMMCLEANUP", +[] {}},
            {"QVNGRAPHICFX", QVNGRAPHICFX},
            {"QVNBITMAP", QVNBITMAP},
            {"QVNBMPERRORSTRING", QVNBMPERRORSTRING},
            {"QVNGETGRAPHICID", QVNGETGRAPHICID},
            {"QVNGETGRAPHICNAME", QVNGETGRAPHICNAME}};
}

} // namespace graphics
