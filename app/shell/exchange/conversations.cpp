/*
 * Lets scripts talk to other programs over DDE, both asking and answering. Each conversation is a
 * Line with a child window of its own, and lines_ holds both kinds. A script's request goes
 * through ask, which connects, posts one message and turns the program's loop until handle has
 * stored the answer in the line. A request from outside reaches handle, which calls serve; that
 * sends a script message, and a script or a default handler answers through respond. Scripts can
 * run during either, so afterwards a line must be looked up again by its window.
 */
#include "app/shell/exchange/conversations.h"

#include "app/runtime/builtin.h"
#include "app/runtime/messages/messages.h"
#include "app/runtime/run_text.h"
#include "app/shell/messages.h"
#include "app/shell/program.h"
#include "data/default-handlers.h"
#include "engine/books/books.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/strings.h"
#include "platform/atoms.h"
#include "platform/clipboard.h"
#include "platform/dde.h"
#include "platform/format.h"
#include "platform/memory.h"
#include "platform/windows.h"
#include "utilities/files.h"
#include "utilities/texts.h"

#include <algorithm>

namespace app {

using engine::Value;
using platform::Block, platform::LParam, platform::LResult, platform::Window, platform::WParam;

namespace {

constexpr const char *windowClass = "ZanthDDEClass", *applicationName = "Quorvane", *systemTopic = "System";

LResult DDEWNDPROC(Window window, unsigned message, WParam wParam, LParam lParam) {
    return program().conversations.handle(window, message, wParam, lParam);
}

bool isSame(std::string_view a, std::string_view b) {
    return platform::lstrcmpi(a, b) == 0;
}
// Each atom made here adds to a count that somebody has to take back with GlobalDeleteAtom. An
// empty name becomes 0, which in a search stands for any application or topic.
uint16_t atomOf(std::string_view name) {
    return name.empty() ? uint16_t{0} : platform::GlobalAddAtom(name);
}
std::string takeName(uint16_t atom) {
    const std::string name = atom ? platform::GlobalGetAtomName(atom) : std::string();
    if (atom) platform::GlobalDeleteAtom(atom);
    return name;
}
std::string textOf(Block block) {
    const std::optional<platform::DdeData> data = platform::readDdeBlock(block);
    return data && data->format == platform::CF_TEXT ? std::string(data->text()) : std::string();
}
// A command stands in its block alone.
Block commandBlock(std::string_view command) {
    const Block block =
        platform::GlobalAlloc(platform::GMEM_MOVEABLE | platform::GMEM_DDESHARE, command.size() + 1);
    if (block) std::ranges::copy(std::as_bytes(std::span(command)), platform::blockBytes(block).begin());
    return block;
}
std::string commandIn(Block block) {
    const std::span<const std::byte> bytes = platform::blockBytes(block);
    const std::string_view all(reinterpret_cast<const char *>(bytes.data()), bytes.size());
    return std::string(all.substr(0, all.find('\0')));
}

} // namespace

// ---- The two sides ----

Window Conversations::newWindow() {
    platform::RegisterClass({.name = windowClass, .procedure = DDEWNDPROC});
    return platform::CreateWindow(windowClass, "", platform::WS_CHILD, 0, 0, 100, 100,
                                  program_.viewers.main().frame, 0, program_.start.instance);
}

// Gives null for a window that has no line any more. Whoever has let messages or scripts run asks
// here again instead of trusting an old Line pointer, because hangUp may have removed the line.
Conversations::Line *Conversations::find(Window window) {
    const auto line = std::ranges::find(lines_, window, &Line::own);
    return line == lines_.end() ? nullptr : &*line;
}
// Finds only lines on which this program asks, that wait for nothing and whose partner still has
// its window. While a request is under way its line is passed over, so a second request to the
// same partner opens another conversation.
Conversations::Line *Conversations::find(std::string_view application, std::string_view topic) {
    const auto line = std::ranges::find_if(lines_, [&](const Line &each) {
        return !each.isServer && !each.isWaiting && isSame(each.application, application) &&
               isSame(each.topic, topic) && IsWindow(each.partner);
    });
    return line == lines_.end() ? nullptr : &*line;
}

// The window comes by value, because the line it was read from is gone after remove_if. The line
// goes before its window, so messages sent during the destruction find none and get the default
// treatment.
void Conversations::hangUp(Window own) {
    const Line *const line = find(own);
    if (!line) return;
    const Window partner = line->partner;
    lines_.remove_if([&](const Line &each) { return each.own == own; });
    if (IsWindow(partner)) PostMessage(partner, platform::WM_DDE_TERMINATE, own.number(), 0);
    DestroyWindow(own);
}

// ---- Asking ----

Conversations::Line *Conversations::connect(std::string_view application, std::string_view topic) {
    if (Line *const known = find(application, topic)) {
        // Those that have rested longest come first.
        lines_.splice(lines_.end(), lines_, std::ranges::find(lines_, known->own, &Line::own));
        return known;
    }
    constexpr int mostKept = 10;
    const auto rests = [](const Line &line) { return !line.isServer && !line.isWaiting; };
    // Only resting lines on the asking side count towards the ten. With ten of them the front one,
    // unused for longest, is hung up before another is made; lines in use can bring the total
    // higher.
    if (std::ranges::count_if(lines_, rests) >= mostKept) hangUp(std::ranges::find_if(lines_, rests)->own);
    const Window own = newWindow();
    if (!own) return nullptr;
    Line &line = lines_.emplace_back();
    line.own = own;
    line.application = application;
    line.topic = topic;
    // Set before the broadcast: a script that runs during it can neither find this unfinished line
    // by its names nor have it given up as a resting one.
    line.isWaiting = true;
    const uint16_t wanted = atomOf(application), about = atomOf(topic);
    // Whoever wants to talk answers before this returns. Scripts may hear of it, and search or hang up
    // themselves.
    SendMessage(platform::HWND_BROADCAST, platform::WM_DDE_INITIATE, own.number(),
                platform::pack(wanted, about));
    for (const uint16_t atom : {wanted, about})
        if (atom) platform::GlobalDeleteAtom(atom);
    Line *const found = find(own);
    if (found) found->isWaiting = false;
    if (found && found->partner) return found;
    hangUp(own);
    return nullptr;
}

Conversations::Answer Conversations::ask(Request request, std::string_view application,
                                         std::string_view topic, std::string_view item,
                                         std::string_view text) {
    constexpr size_t longestName = 255;
    // An atom's name has at most 255 characters. A command travels in a block and not as an atom,
    // so it may be longer.
    if (request != Request::execute && item.size() > longestName) return {noMemory, {}};
    Line *const found = connect(application, topic);
    if (!found) return {noServer, {}};
    const Window own = found->own, partner = found->partner;
    found->isWaiting = true;
    found->answer = {};
    // Name and block stay ours, but for data that the partner has accepted.
    const uint16_t name = request == Request::execute ? uint16_t{0} : atomOf(item);
    // Data carry DDE_RELEASE: a partner that accepts them frees the block. A command's block is
    // only lent and is freed below whatever the answer; a get has no block.
    const Block block =
        request == Request::execute ? commandBlock(item)
        : request == Request::set
            ? platform::makeDdeBlock({platform::DDE_RELEASE, platform::CF_TEXT, std::string(text) + '\0'})
            : Block();
    if (request == Request::execute)
        PostMessage(partner, platform::WM_DDE_EXECUTE, own.number(), platform::pack(0, block.number()));
    else if (request == Request::get)
        PostMessage(partner, platform::WM_DDE_REQUEST, own.number(), platform::pack(platform::CF_TEXT, name));
    else
        PostMessage(partner, platform::WM_DDE_POKE, own.number(), platform::pack(block.number(), name));
    // A partner that has gone sends nothing: the clock looks after it.
    constexpr unsigned clock = 1, milliseconds = 100;
    // The timer's messages do nothing themselves: they wake the loop every 100 ms, so that
    // isWaiting gets to test whether the partner's window is still there.
    SetTimer(own, clock, milliseconds);
    const auto isWaiting = [&] {
        const Line *const line = find(own);
        return line && line->isWaiting && IsWindow(partner);
    };
    {
        const ScriptPause pause(program_);
        while (isWaiting() && program_.loop.turn()) continue;
    }
    // Stays interrupted when the line was hung up during the wait, and when it is still waiting,
    // which means that the partner went or the loop ended without an answer.
    Answer answer{interrupted, {}};
    if (Line *const line = find(own)) {
        KillTimer(own, clock);
        if (!std::exchange(line->isWaiting, false)) answer = line->answer;
        if (!line->isKept) hangUp(own);
    }
    if (name) platform::GlobalDeleteAtom(name);
    // Data answered with status 0 belong to the partner and are left alone; data refused or never
    // answered are freed here.
    const bool isTaken = request == Request::set && !(answer.status & (refused | interrupted));
    if (block && !isTaken) GlobalFree(block);
    return answer;
}

// Opens the conversation if there is none. The mark keeps ask from hanging up, but the partner can
// still end the line, and connect can give it up when ten lines rest.
void Conversations::keep(std::string_view application, std::string_view topic) {
    if (Line *const line = connect(application, topic)) line->isKept = true;
}
void Conversations::close(std::string_view application, std::string_view topic) {
    if (const Line *const line = find(application, topic)) hangUp(line->own);
}

// ---- Answering ----

// The current one, or the main one by the name of its book.
Viewer *Conversations::viewerAbout(std::string_view topic) {
    Viewers &viewers = program_.viewers;
    if (isSame(topic, systemTopic)) return &viewers.current();
    for (Viewer *const viewer : {&viewers.current(), &viewers.main()}) {
        engine::CallRecord own;
        const std::string path = CDBFILEPATH(own, viewer->instance);
        if (isSame(topic, path) || isSame(topic, utilities::fileNameOf(path))) return viewer;
    }
    return nullptr;
}

// Stays silent where it cannot serve, and so leaves the search to other programs. Searches from
// this program's own task are passed over too. An application atom of 0 fits, and a topic of 0
// means the system topic.
void Conversations::accept(Window client, uint16_t application, uint16_t topic) {
    if (GetWindowTask(client) == GetWindowTask(program_.viewers.main().frame) ||
        program_.runtime.switches.suspendsMessages || program_.phase != Program::Phase::running ||
        !IsWindowEnabled(program_.viewers.main().frame))
        return;
    const std::string wanted = topic ? platform::GlobalGetAtomName(topic) : systemTopic;
    const Viewer *const viewer = viewerAbout(wanted);
    if ((application && !isSame(platform::GlobalGetAtomName(application), applicationName)) || !viewer)
        return;
    const Window window = newWindow();
    if (!window) return;
    // The line is complete before the acknowledgement goes out, because the client may send its
    // first request at once, and handle must find the line and its partner. The atoms sent along
    // are the client's to delete.
    Line &line = lines_.emplace_back();
    line.own = window;
    line.partner = client;
    line.topic = wanted;
    line.isServer = true;
    if (!isSame(wanted, systemTopic)) line.book = viewer->book;
    SendMessage(client, platform::WM_DDE_ACK, window.number(),
                platform::pack(atomOf(applicationName), atomOf(wanted)));
}

// Only the first answer to a request counts; false means that no request is being served or that
// it has its answer already.
bool Conversations::respond(uint16_t status, std::string text) {
    if (!served_ || std::exchange(served_->isAnswered, true)) return false;
    served_->answer = {status, std::move(text)};
    return true;
}

// Scripts have the word first; what they leave, the default handlers below do.
Conversations::Answer Conversations::serve(const Line &line, Request request, const std::string &item,
                                           const std::string &text) {
    Runtime &runtime = program_.runtime;
    if (runtime.switches.suspendsMessages || !IsWindowEnabled(program_.viewers.main().frame))
        return {refused | busy, {}};
    Viewers &viewers = program_.viewers;
    // The book of the conversation may have another name by now. When it has been closed, its name counts
    // again.
    Viewer *viewer = viewers.current().shows(line.book) ? &viewers.current() : viewers.showing(line.book);
    if (!viewer) viewer = viewerAbout(line.topic);
    const CurrentViewer current(viewers, viewer ? *viewer : viewers.current());
    const engine::TemporaryValues values(runtime.call);
    // The record lives on this stack frame. A script may turn the loop by asking in its turn, and
    // a request that comes in then is served inside this one; outer brings this one back
    // afterwards.
    Served now{.request = request, .outer = served_};
    served_ = &now;
    const Value arguments[] = {VALUENEWSTRING(runtime.call, item), VALUENEWSTRING(runtime.call, text)};
    const uint16_t number = request == Request::execute ? message::RemoteCommand
                            : request == Request::get   ? message::RemoteGet
                                                        : message::RemoteSet;
    SendMessageProtected(runtime, number, MessageKind::send,
                         std::span(arguments).first(request == Request::set ? 2 : 1),
                         program_.viewers.current().page);
    served_ = now.outer;
    return now.answer;
}

LResult Conversations::handle(Window window, unsigned message, WParam wParam, LParam lParam) {
    Line *const line = find(window);
    const Window from(wParam.lo());
    if (line && !line->isServer && line->partner && from != line->partner &&
        message == platform::WM_DDE_ACK) { // one more answer to the search, and one is enough
        takeName(lParam.lo()), takeName(lParam.hi());
        PostMessage(from, platform::WM_DDE_TERMINATE, window.number(), 0);
        return 0;
    }
    // Messages from anybody but the partner end here, and so do those of the timer that ask sets.
    if (!line || (line->partner && from != line->partner) || message < platform::WM_DDE_INITIATE ||
        message > platform::WM_DDE_EXECUTE)
        return DefWindowProc(window, message, wParam, lParam);
    // DDE sets the bit for acceptance, while refused means the opposite here, so it is turned over
    // on the way out: status 0 goes as that bit alone, refused with busy as busy alone. The
    // acknowledgement case turns it back.
    const auto answer = [&](const Answer &given, uint16_t about) {
        const int status = given.status & refused ? given.status & ~refused : given.status | refused;
        PostMessage(from, platform::WM_DDE_ACK, window.number(), platform::pack(status, about));
    };
    switch (message) {
    case platform::WM_DDE_TERMINATE:
        if (line->isWaiting) line->answer = {interrupted, {}}, line->isWaiting = false;
        line->isKept = false;
        // This also posts a termination back, as DDE wants one from both sides, and removes the
        // line; a waiting ask then finds no line and reports an interruption.
        hangUp(window);
        return 0;
    case platform::WM_DDE_ACK:
        if (!line->partner) { // the answer to the search
            takeName(lParam.lo()), takeName(lParam.hi());
            line->partner = from;
        } else if (std::exchange(line->isWaiting, false)) {
            // The name or block in the high word is not freed here, since ask still holds both and
            // deletes them after its wait. An acknowledgement that nobody waits for is dropped.
            line->answer.status = lParam.lo() ^ refused;
        }
        return 0;
    case platform::WM_DDE_DATA:
        line->answer = {0, textOf(Block(lParam.lo()))};
        GlobalFree(Block(lParam.lo()));
        line->isWaiting = false;
        return 0;
    case platform::WM_DDE_EXECUTE: {
        // Scripts run in serve and may hang up this very line. After it only window and from are
        // used, which are copies, and line no more.
        const Answer given = serve(*line, Request::execute, commandIn(Block(lParam.hi())), {});
        answer(given, lParam.hi());
        return 0;
    }
    case platform::WM_DDE_REQUEST: {
        const Answer given = lParam.lo() == platform::CF_TEXT
                                 ? serve(*line, Request::get, platform::GlobalGetAtomName(lParam.hi()), {})
                                 : Answer{refused, {}};
        if (given.status & refused) return answer(given, lParam.hi()), 0;
        // Data take the place of an acknowledgement and carry no status, so further bits that a
        // script gave with its acceptance do not reach the asker.
        const Block data = platform::makeDdeBlock(
            {platform::DDE_RELEASE | platform::DDE_REQUESTED, platform::CF_TEXT, given.text + '\0'});
        if (!PostMessage(from, platform::WM_DDE_DATA, window.number(),
                         platform::pack(data.number(), lParam.hi())))
            GlobalFree(data);
        return 0;
    }
    case platform::WM_DDE_POKE: {
        const Block data(lParam.lo());
        const Answer given =
            serve(*line, Request::set, platform::GlobalGetAtomName(lParam.hi()), textOf(data));
        // Who has gone meanwhile has taken it along.
        if (!(given.status & refused) && IsWindow(from)) GlobalFree(data);
        answer(given, lParam.hi());
        return 0;
    }
    default: // nobody is told of changes
        answer({refused, {}}, lParam.hi());
        return 0;
    }
}

// ---- As scripts say it ----

namespace {

using Request = Conversations::Request;

// Numbers of texts in the resources, counted on from 8123, so wordBusy is 8125 and wordInterrupted
// 8128. Their order has to stay.
enum : uint16_t { wordOk = 8123, wordDenied, wordBusy, wordNoMemory, wordNoServer, wordInterrupted };

std::string wordOf(uint16_t status) {
    const uint16_t word = status & Conversations::refused
                              ? status & Conversations::busy ? wordBusy : wordDenied
                          : status & Conversations::noMemory    ? wordNoMemory
                          : status & Conversations::noServer    ? wordNoServer
                          : status & Conversations::interrupted ? wordInterrupted
                                                                : wordOk;
    return std::string(*utilities::LOADRESSTR(word));
}

// The outcome is a text in sysError, with the eight bits that are the other program's own.
Conversations::Answer ask(Runtime &runtime, Request request, std::string_view application,
                          std::string_view topic, std::string_view item, std::string_view text = {}) {
    Program &program = programOf(runtime);
    const Conversations::Answer answer = program.conversations.ask(
        request, std::string(application), std::string(topic), std::string(item), std::string(text));
    if (program.phase == Program::Phase::closing) { // the script has nothing left to work on
        engine::setSilentError(runtime.call);
        return answer;
    }
    std::string outcome = wordOf(answer.status);
    // Bits 7 to 0, the highest first: a status of 5 adds ",0,0,0,0,0,1,0,1" to the word.
    for (int bit = 7; bit >= 0; --bit) outcome += answer.status >> bit & 1 ? ",1" : ",0";
    runtime.keepGlobal(runtime.errors.text, TextToValue(runtime.call, outcome));
    return answer;
}

void executeRemote(Runtime &runtime, std::string_view command, std::string_view application,
                   std::string_view topic) {
    ask(runtime, Request::execute, application, topic, command);
}
Value getRemote(Runtime &runtime, std::string_view item, std::string_view application,
                std::string_view topic) {
    const Conversations::Answer answer = ask(runtime, Request::get, application, topic, item);
    return answer.status ? engine::nullValue : VALUENEWSTRING(runtime.call, answer.text);
}
void setRemote(Runtime &runtime, std::string_view item, std::string_view text, std::string_view application,
               std::string_view topic) {
    ask(runtime, Request::set, application, topic, item, text);
}
void keepRemote(Runtime &runtime, std::string_view application, std::string_view topic) {
    programOf(runtime).conversations.keep(std::string(application), std::string(topic));
}
void closeRemote(Runtime &runtime, std::string_view application, std::string_view topic) {
    programOf(runtime).conversations.close(std::string(application), std::string(topic));
}

// A word, and then truths for the bits from the highest on.
void respondRemote(Runtime &runtime, Value data, Value response) {
    constexpr uint16_t nobodyAsks = 8131;
    engine::CallRecord &call = runtime.call;
    Conversations &conversations = programOf(runtime).conversations;
    if (conversations.requested() == Request::none) return CDBSETPLERR(call, nobodyAsks);
    const auto textFrom = [&](Value value) {
        const Value text = value.isNull() ? value : VALUETOSTRING(call, value);
        return text && !text.isNull() ? std::string(textOf(call, text)) : std::string();
    };
    const uint32_t count = STACKGETSIZE(call, response);
    const std::string word = count ? textFrom(STACKELEMENT(call, response, 0)) : std::string();
    uint16_t status = isSame(word, *utilities::LOADRESSTR(wordOk)) ? 0
                      : isSame(word, *utilities::LOADRESSTR(wordBusy))
                          ? Conversations::refused | Conversations::busy
                          : Conversations::refused;
    // The first truth goes to bit 7 and the eighth to bit 0: after the word, true, false, true
    // gives 128 + 32 = 160. Further items are ignored.
    for (uint32_t i = 1; i < count && i <= 8; ++i) {
        const Value truth = VALUEAS(call, engine::keywordType::bool_, STACKELEMENT(call, response, i));
        // An item that cannot be made a truth refuses the whole request and drops the bits
        // gathered so far; the error is cleared so that the script goes on.
        if (!truth) {
            CDBRESETPLERR(call);
            status = Conversations::refused;
            break;
        }
        if (truth == Value::boolean(true)) status |= static_cast<uint16_t>(1 << (8 - i));
    }
    conversations.respond(status, textFrom(data));
}

// ---- What happens when no script answers ----

std::string argument(Runtime &runtime, const DefaultCall &call, size_t index) {
    const Value text = index < call.arguments.size() ? VALUETOSTRING(runtime.call, call.arguments[index])
                                                     : engine::nullValue;
    return text && !text.isNull() ? std::string(textOf(runtime.call, text)) : std::string();
}

// A script can send this message too, with no other program behind it, hence the look at
// requested. Text that does not run successfully gets no answer here.
Value answerCommand(Runtime &runtime, const DefaultCall &call) {
    Conversations &conversations = programOf(runtime).conversations;
    if (conversations.requested() == Request::execute &&
        ExecuteScriptText(runtime, argument(runtime, call, 0)))
        conversations.respond(0);
    return engine::nullValue;
}
Value answerGet(Runtime &runtime, const DefaultCall &call) {
    Conversations &conversations = programOf(runtime).conversations;
    if (conversations.requested() != Request::get) return engine::nullValue;
    // The item is evaluated as an expression, so it need not be the name of a container as in
    // answerSet. A null result is answered with an empty text.
    const engine::CodePointer expression = CompileExpressionText(runtime, argument(runtime, call, 0));
    const Value value = expression ? EvaluateCompiledExpression(runtime, expression) : engine::nullValue;
    if (!hasRunToItsEnd(runtime)) return engine::nullValue;
    const Value text = value.isNull() ? value : VALUETOSTRING(runtime.call, value);
    conversations.respond(0,
                          text && !text.isNull() ? std::string(textOf(runtime.call, text)) : std::string());
    return engine::nullValue;
}

// The name of a container, and nothing with which another program could slip in statements or calls.
bool isContainer(std::string_view item) {
    bool isInText = false;
    for (const char character : item) {
        if (character == '"') isInText = !isInText;
        if (static_cast<unsigned char>(character) < ' ' ||
            (!isInText && std::string_view(";()[]=").find(character) != std::string_view::npos))
            return false;
    }
    return !isInText && !item.empty() && item.find("--") == std::string_view::npos;
}
Value answerSet(Runtime &runtime, const DefaultCall &call) {
    Conversations &conversations = programOf(runtime).conversations;
    const std::string item = argument(runtime, call, 0);
    // The text goes in as the value of it and is not read as script: the item "caption of
    // mainWindow" runs as "set caption of mainWindow to it".
    if (conversations.requested() == Request::set && call.arguments.size() == 2 && isContainer(item) &&
        ExecuteScriptText(runtime, "set " + item + " to it", call.arguments[1]))
        conversations.respond(0);
    return engine::nullValue;
}

constexpr Binding routines[] = {
    {"executeRemote", bind<executeRemote>}, {"getRemote", bind<getRemote>},
    {"setRemote", bind<setRemote>},         {"keepRemote", bind<keepRemote>},
    {"closeRemote", bind<closeRemote>},     {"respondRemote", bind<respondRemote>},
};
constexpr Command commands[] = {
    {data::DefaultRoutine::AnswerRemoteCommand, answerCommand},
    {data::DefaultRoutine::AnswerRemoteGet, answerGet},
    {data::DefaultRoutine::AnswerRemoteSet, answerSet},
};

} // namespace

// Without extern a const at namespace level could not be seen from other files. constinit demands
// a constant initializer, so the tables are ready before any constructor of a static object runs.
extern constinit const Feature conversationFeature{routines, commands};

} // namespace app
