/*
 * Reads a whole scenario into a list of steps, then plays them on a machine made for it. The first
 * word of a line picks a reader from a table, and the reader takes its words and returns a
 * function that acts on the Stage later. So a fault in the text shows before anything runs, while
 * failures of the program show during play. Steps that describe the machine change its options
 * instead, and must come first because the machine is made before the program starts. After each
 * act the stage settles, which lets the program work and throws what went wrong.
 */
#include "platform/scenario.h"

#include "platform/dialogs.h"
#include "platform/drawing_log.h"
#include "platform/files.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/machine/end_signals.h"
#include "platform/program.h"
#include "platform/scenario/keyboard.h"
#include "platform/scenario/stage.h"
#include "platform/scenario/words.h"
#include "platform/sounds.h"
#include "platform/system.h"
#include "platform/text.h"

#include <algorithm>
#include <cstdio>
#include <fstream>

namespace platform {
namespace {

using Kind = InputEvent::Kind;
using Act = std::function<void(Stage &)>;

// ---- Mouse and keys ----

// The clock stands still between two steps, but two clicks are not meant as a double one: each step begins
// anew.
std::vector<InputEvent> mouse(Point point, int button, std::initializer_list<Kind> kinds) {
    std::vector<InputEvent> events = {{.kind = Kind::move, .point = point}};
    // Of the events after the move, the one that finds the list with a single entry is marked as
    // first. In a double click that is the first press; the second press lacks the mark and so can
    // count as the second half.
    for (const Kind kind : kinds)
        events.push_back({.kind = kind, .point = point, .button = button, .first = events.size() == 1});
    return events;
}

// The point is read now and the events are finished before play. Without kinds, as for "move",
// only the movement is left.
template<int button, Kind... kinds>
Act useMouse(Words &words, const ScenarioScripts &) {
    return [events = mouse(words.point(), button, {kinds...})](Stage &stage) { stage.use(events); };
}

template<Kind kind>
Act useButton(Words &words, const ScenarioScripts &) {
    const Point point = words.point();
    // The flag also serves as the button number: false is 0 and true is 1, the numbers that
    // "click" and "rclick" use.
    const bool right = !words.atEnd();
    if (right && words.word() != "right") throw Unreadable{"Only \"right\" may follow the point."};
    return [events = mouse(point, right, {kind})](Stage &stage) { stage.use(events); };
}

// The last key is pressed while the others are held.
std::vector<InputEvent> chord(const std::vector<uint16_t> &keys, unsigned char character) {
    const auto event = [](Kind kind, uint16_t key) {
        // These keys exist twice on a keyboard, in a block of their own and on the number pad. The
        // flag says that the one in the block is meant.
        const bool extended = (key >= VK_PRIOR && key <= VK_DOWN) || key == VK_INSERT || key == VK_DELETE;
        return InputEvent{.kind = kind, .key = key, .extended = extended};
    };
    std::vector<InputEvent> events;
    for (const uint16_t key : keys) events.push_back(event(Kind::keyDown, key));
    // The character comes while the keys are still down. 0 means that the chord types nothing, and
    // no character event is made.
    if (character) events.push_back({.kind = Kind::character, .character_ = character});
    // Keys go up in reverse order: Ctrl+Shift+A releases A, then Shift, then Ctrl, so the
    // modifiers still hold when the last key goes up.
    std::for_each(keys.rbegin(), keys.rend(),
                  [&](uint16_t key) { events.push_back(event(Kind::keyUp, key)); });
    return events;
}

Act pressKey(Words &words, const ScenarioScripts &) {
    const std::string names = words.word();
    std::vector<uint16_t> keys;
    // Splits at the plus signs. "Alt+X" gives 0 to 3 and 4 to 5; then `at` is 6, beyond the length
    // of 5, and the loop ends. It runs at least once, so `keys` is not empty afterwards.
    for (size_t at = 0; at <= names.size();) {
        const size_t end = std::min(names.find('+', at), names.size());
        const std::optional<uint16_t> key = keyNamed(names.substr(at, end - at));
        if (!key) throw Unreadable{"There is no key \"" + names.substr(at, end - at) + "\"."};
        keys.push_back(*key);
        at = end + 1;
    }
    // Looks at all keys but the last, which is the one being pressed and not a modifier.
    const auto held = [&](uint16_t key) {
        return std::find(keys.begin(), keys.end() - 1, key) != keys.end() - 1;
    };
    // A chord with Ctrl types no character. Alt does not suppress it: Alt+X carries 'x', which the
    // program gets as a system character. Shift+2 carries '@'.
    const unsigned char character = held(VK_CONTROL) ? 0 : characterOn(keys.back(), held(VK_SHIFT));
    return [events = chord(keys, character)](Stage &stage) { stage.use(events); };
}

Act typeText(Words &words, const ScenarioScripts &) {
    std::vector<InputEvent> events;
    for (const char c : words.quoted()) {
        if (c == '\n') continue; // the key has made both characters of the line end
        const auto character = static_cast<unsigned char>(c);
        const Stroke stroke = strokeFor(character);
        // A character that is on no key, such as 'é', arrives alone, without a key going down or
        // up.
        if (!stroke.key) {
            events.push_back({.kind = Kind::character, .character_ = character});
            continue;
        }
        std::vector<uint16_t> keys = {stroke.key};
        // Shift goes down and up again for each character that needs it, so "AB" presses it twice.
        if (stroke.shift) keys.insert(keys.begin(), VK_SHIFT);
        // Tab and Return go as bare keys without a character event, just as the "key" step sends
        // them.
        std::ranges::copy(chord(keys, character < ' ' ? 0 : character), std::back_inserter(events));
    }
    return [events](Stage &stage) { stage.use(events); };
}

// ---- What the user or the desktop does to whole windows ----

Act changeWindow(Words &words, const ScenarioScripts &) {
    struct Named {
        std::string_view name;
        InputEvent::Change change;
    };
    static constexpr Named changes[] = {
        {"activate", InputEvent::activated}, {"place", InputEvent::placed},
        {"raise", InputEvent::raised},       {"minimise", InputEvent::minimised},
        {"maximise", InputEvent::maximised}, {"restore", InputEvent::restored},
        {"close", InputEvent::closed}};
    const std::string name = words.word();
    const auto change = std::ranges::find(changes, name, &Named::name);
    if (change == std::end(changes)) throw Unreadable{"No desktop does \"" + name + "\"."};
    InputEvent event{.kind = Kind::windowChange, .change = change->change};
    const std::string title = toUtf8(words.quoted());
    if (event.change == InputEvent::placed) {
        // The step gives a corner and a size, the event holds edges: 10 20 and 300 200 become 10,
        // 20, 310, 220. The corner is read first because declarators are evaluated from left to
        // right.
        const Point corner = words.point(), size = words.point();
        event.place = {corner.x, corner.y, corner.x + size.x, corner.y + size.y};
    }
    return [event, title](Stage &stage) {
        // The window is looked up when the step is played, since earlier steps may open it or
        // change its title. Of several with the same title the first is taken.
        const std::vector<TopWindow> tops = topWindows();
        const auto top = std::ranges::find(tops, title, &TopWindow::title);
        if (top == tops.end()) throw StepFailure{stage.line, "No window has the title \"" + title + "\"."};
        InputEvent there = event;
        there.window = top->window;
        stage.use({there});
    };
}

// ---- Other programs ----

template<Kind kind>
Act changeProgram(Words &, const ScenarioScripts &) {
    return [](Stage &stage) { stage.use({{.kind = kind}}); };
}

// ---- Boxes, time and pictures ----

Act prepare(Words &words, const ScenarioScripts &) {
    const std::string name = words.word();
    if (name == "file")
        return [path = words.path()](Stage &stage) {
            stage.noteAnswer();
            prepareFile(path.empty() ? "" : fromHostPath(path)); // empty: Cancel
        };
    // 0 stands for a name that is no button. "later" is none either, but leaves the box open for
    // the steps that follow.
    const int button = name == "later" ? answeredLater : buttonNamed(name);
    if (!button) throw Unreadable{"No box has a button \"" + name + "\"."};
    return [button, part = words.atEnd() ? "" : words.quoted()](Stage &stage) {
        stage.noteAnswer();
        prepareAnswer(button, part);
    };
}

Act wait(Words &words, const ScenarioScripts &) {
    const int time = words.number();
    if (time < 0) throw Unreadable{"Time does not run backwards."};
    // Only the clock moves here; what falls due is handled by the program at the latest when the
    // stage settles after the step.
    return [time](Stage &) { advance(static_cast<uint32_t>(time)); };
}

void tell(const Stage &stage, const std::string &text) {
    // Flushing at once makes a failure to write show in this step, and not after the scenario has
    // ended.
    if (std::fputs(text.c_str(), stdout) < 0 || std::fflush(stdout))
        throw StepFailure{stage.line, "The answer cannot be written."};
}

Act tellBoxes(Words &, const ScenarioScripts &) {
    // Taking the boxes also empties the list, so a second "boxes" right after the first prints
    // nothing.
    return [](Stage &stage) { tell(stage, stage.takeBoxes()); };
}

Act tellSounds(Words &, const ScenarioScripts &) {
    return [](Stage &stage) { tell(stage, takeSoundsPlayed()); };
}

Act takePicture(Words &words, const ScenarioScripts &) {
    return [path = words.path()](Stage &stage) {
        if (!writePicture(screenSurface(), path)) throw StepFailure{stage.line, path + " cannot be written."};
    };
}

// ---- Scripts ----

Act runScript(Words &words, const ScenarioScripts &scripts) {
    return [run = scripts.run, script = words.script()](Stage &stage) {
        // The answer of request is ignored on purpose of the step: a script that waits in a dialog
        // is not finished yet, and the next steps answer it. A failure of the script is thrown by
        // settle.
        stage.request([run, script] { run(script); });
    };
}

// Keeps a text on one line of the error stream: a tab becomes \t, and the two characters of a line
// end become \n alone.
std::string inQuotes(const std::string &text) {
    std::string quoted = "\"";
    for (const char c : text) {
        if (c == '\r') continue;
        if (c == '"' || c == '\\' || c == '\t' || c == '\n') quoted += '\\';
        quoted += c == '\t' ? 't' : c == '\n' ? 'n' : c;
    }
    return toUtf8(quoted) + '"';
}

Act compare(Words &words, const ScenarioScripts &scripts) {
    const std::string expected = words.quoted();
    return [evaluate = scripts.evaluate, expected, expression = words.script()](Stage &stage) {
        // The result is shared because the work can outlive this function: when the program is
        // busy, the step throws while the request still holds its copy of the pointer and may
        // write to it later.
        const auto got = std::make_shared<std::string>();
        if (!stage.request([=] { *got = evaluate(expression); }))
            throw StepFailure{stage.line, "The program is busy with something else."};
        if (*got != expected)
            throw StepFailure{stage.line, "expected " + inQuotes(expected) + ", got " + inQuotes(*got)};
    };
}

// ---- The whole ----

struct StepKind {
    std::string_view name;
    // Takes the words of its step and leaves the rest of the line, which read() then reports as
    // too much.
    Act (*read)(Words &words, const ScenarioScripts &scripts);
    // Such a step counts as unknown when the program brings no function to run scripts.
    bool needsScripts = false;
};

constexpr StepKind kinds[] = {
    {"click", useMouse<0, Kind::press, Kind::release>},
    {"dblclick", useMouse<0, Kind::press, Kind::release, Kind::press, Kind::release>},
    {"rclick", useMouse<1, Kind::press, Kind::release>},
    {"move", useMouse<0>},
    {"press", useButton<Kind::press>},
    {"release", useButton<Kind::release>},
    {"key", pressKey},
    {"type", typeText},
    {"desktop", changeWindow},
    {"leave", changeProgram<Kind::left>},
    {"return", changeProgram<Kind::windowChange>},
    {"answer", prepare},
    {"wait", wait},
    {"boxes", tellBoxes},
    {"sounds", tellSounds},
    {"shot", takePicture},
    {"script", runScript, true},
    {"expect", compare, true},
};

struct Step {
    int line;
    Act act;
};

struct Scenario {
    MachineOptions machine;
    std::vector<Rect> moreMonitors;
    std::vector<Step> steps;
};

// The first steps may tell what the machine is like.
bool readMachine(const std::string &name, Words &words, Scenario &scenario) {
    // Answers false for a name that is not one of its own, before taking any further word, so that
    // the reader of the step still finds them all.
    MachineOptions &machine = scenario.machine;
    if (name == "size") {
        const Point size = words.point();
        constexpr int most = 16384;
        if (size.x < 1 || size.y < 1 || size.x > most || size.y > most)
            throw Unreadable{"No screen has this size."};
        machine.screen = {size.x, size.y};
    } else if (name == "monitor") {
        const Point corner = words.point(), size = words.point();
        // Kept as edges, like a placed window: "monitor 400 0 800 600" becomes 400, 0, 1200, 600.
        scenario.moreMonitors.push_back({corner.x, corner.y, corner.x + size.x, corner.y + size.y});
    } else if (name == "colours") {
        const int colours = words.number();
        // "All colours" has no number to write: leaving the step out keeps the format that the
        // options begin with.
        if (colours != 2 && colours != 256) throw Unreadable{"A screen has 2, 256 or all colours."};
        machine.format = colours == 2 ? ScreenFormat::monochrome : ScreenFormat::palette;
    } else if (name == "settings") {
        machine.settings = words.path();
    } else {
        return false;
    }
    return true;
}

// The indented lines that follow, as a text in a script, and how many they are.
std::pair<std::string, int> readTextBelow(std::ifstream &file) {
    std::string text;
    int count = 0;
    // Peeking comes before reading, so the first line that is not indented stays in the file for
    // the caller.
    for (std::string line; file.peek() == ' ' && std::getline(file, line); ++count) {
        // Builds one expression: the lines a and say "b" become "a" & CRLF & "say ""b""", with
        // quotes doubled inside. A line of blanks alone becomes an empty text.
        text += count ? " & CRLF & \"" : " \"";
        for (const char c : line.substr(std::min(line.find_first_not_of(' '), line.size())))
            text += c == '"' ? "\"\"" : std::string(1, c);
        text += '"';
    }
    return {text, count};
}

Scenario read(const std::string &path, const ScenarioScripts &scripts) {
    std::ifstream file(path);
    const std::string unreadable = path + ": The scenario cannot be read.";
    if (!file) throw Unreadable{unreadable};
    Scenario scenario;
    int line = 0, linesBelow = 0;
    for (std::string text; std::getline(file, text);) {
        line += 1 + std::exchange(linesBelow, 0);
        if (text.starts_with("script ")) {
            const auto [below, count] = readTextBelow(file);
            text += below;
            linesBelow = count;
        }
        try {
            Words words(text);
            if (words.atEnd()) continue;
            const std::string name = words.word();
            const auto kind = std::ranges::find(kinds, name, &StepKind::name);
            if (readMachine(name, words, scenario)) {
                if (!scenario.steps.empty())
                    throw Unreadable{"Only the first steps may tell what the machine is like."};
            } else if (kind == std::end(kinds) || (kind->needsScripts && !scripts.run)) {
                throw Unreadable{"There is no step \"" + name + "\"."};
            } else {
                scenario.steps.push_back({line, kind->read(words, scripts)});
            }
            // One check for all steps, made after the reader has taken what it needs.
            if (!words.atEnd()) throw Unreadable{"The line should end before \"" + words.path() + "\"."};
        } catch (const Unreadable &fault) {
            // Faults are thrown without their place; path and line are put in front here.
            throw Unreadable{path + ':' + std::to_string(line) + ": " + fault.message};
        }
    }
    if (file.bad()) throw Unreadable{unreadable}; // a folder, for one
    return scenario;
}

void play(const Scenario &scenario, const std::string &program, const std::string &file,
          const ScenarioScripts &scripts) {
    Stage stage(program, asArgument(file));
    for (const Step &step : scenario.steps) {
        // Set before the act, because failures thrown by the stage and by the steps take their
        // line from here.
        stage.line = step.line;
        step.act(stage);
        stage.settle();
        // When afterStep ends the scenario, finish is skipped, and prepared answers that nobody
        // asked for are not reported.
        if (scripts.afterStep && !scripts.afterStep(stage)) return;
    }
    stage.finish();
}

} // namespace

int playScenario(const std::string &path, const std::string &program, const std::string &file,
                 const ScenarioScripts &scripts) {
    Scenario scenario;
    try {
        scenario = read(path, scripts);
    } catch (const Unreadable &fault) {
        std::fprintf(stderr, "%s\n", fault.message.c_str());
        return 2;
    }
    const EndSignals signals;
    // The order counts: the machine is made from the options first, then this task enters it, and
    // only then are its monitors asked for. Leaving goes the other way round.
    Machine machine(scenario.machine);
    const TaskHere here(machine);
    std::vector<Monitor> all = monitors();
    // The further monitors join those that the machine has already. The same box serves for both
    // areas of a monitor, so nothing is set aside on it.
    for (const Rect &more : scenario.moreMonitors) all.push_back({more, more});
    setMonitors(std::move(all));
    int result = 0;
    try {
        play(scenario, program, file, scripts);
    } catch (const StepFailure &failure) {
        std::fprintf(stderr, "%s:%d: %s\n", path.c_str(), failure.line, failure.message.c_str());
        result = 1;
    }
    // The log is written after success and failure alike and does not change the result.
    for (const std::string &entry : machineLog()) std::fprintf(stderr, "%s\n", toUtf8(entry).c_str());
    return result;
}

} // namespace platform
