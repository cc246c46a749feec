/*
 * Lets scripts read and change the startup settings, which are kept as text in the ini file.
 * Nothing is cached: each getter reads the file and converts the text to a value, and each setter
 * checks its value and writes text that the getter understands. A missing key and an empty one
 * look the same and stand for the default. Changing the startup books goes further than the rest,
 * since names are first resolved to paths and the user may have to agree.
 */
#include "app/runtime/error_numbers.h"
#include "app/runtime/library/settings_properties.h"
#include "app/runtime/library/system_property_names.h"
#include "app/runtime/runtime.h"
#include "app/runtime/script_errors.h"
#include "app/runtime/shell.h"
#include "engine/books/books.h"
#include "engine/values/conversion.h"
#include "engine/values/lists.h"
#include "engine/values/strings.h"
#include "platform/ini.h"
#include "platform/text.h"
#include "utilities/files.h"

namespace app {
namespace {

using engine::Value;
using systemProperties::property;

// Arrays rather than pointers, so that they can be template arguments. `setBooks` also compares a
// key by its address, so callers must pass these very arrays.
constexpr char width[] = "startupWidth", height[] = "startupHeight", units[] = "startupUnits",
               book[] = "startupBook", systemBooks[] = "startupSysBooks", drawDirect[] = "startupDrawDirect",
               threeDimensions[] = "startup3DInterface";

std::string read(const char *key) {
    return platform::GetPrivateProfileString(platform::settingsSection, key, "", platform::settingsFile);
}
void write(Runtime &runtime, const char *key, const std::string &text) {
    // A failure becomes an error of the running call; the setters have nothing to undo.
    if (!platform::WritePrivateProfileString(platform::settingsSection, key, text, platform::settingsFile))
        CDBSETPLERR(runtime.call, errorNumber::cannotSet);
}

// ---- Books ----

// Null when the file says nothing.
template<const char *key>
Value getBooks(Runtime &runtime) {
    const std::string text = read(key);
    return text.empty() ? engine::nullValue : TextToValue(runtime.call, text);
}
// They would hear everything at all later starts, so the user decides, by paths that lead to these files
// alone. What isn't there, or has no place in the list or in the box, is left out.
void setBooks(Runtime &runtime, const char *key, Value names) {
    constexpr size_t most = 15;
    engine::CallRecord &call = runtime.call;
    const std::string beside = CDBFILEPATH(call, engine::Client(call.client));
    std::vector<std::string> paths;
    std::string text;
    const uint32_t count = STACKGETSIZE(call, names);
    for (uint32_t i = 0; i < count && paths.size() < most; ++i) {
        const Value item = VALUEAS(call, engine::valueType::string, STACKELEMENT(call, names, i));
        // An item that can't become a string ends the whole operation, and the setting stays as it
        // was.
        if (!item) return;
        const std::string name(engine::VALUECLEANSTRING(textOf(call, item)));
        std::string path = utilities::FILEINWINPATH(name, beside);
        // A name may come without its extension: "tools" is looked for as it stands, then as
        // "tools.qvn".
        if (path.empty()) path = utilities::FILEINWINPATH(name + ".qvn", beside);
        // A comma separates the paths in the list of system books, so a path that contains one
        // would be read back as two. The single startup book has no such limit.
        if (path.empty() || (key == systemBooks && path.find(',') != path.npos)) continue;
        text += (paths.empty() ? "" : ",") + path;
        paths.push_back(std::move(path));
    }
    // Names were given but none could be used: the old setting stays, instead of being emptied by
    // a typing error.
    if (count && paths.empty()) return keepOutcome(runtime, outcomeWord::noSuchFile);
    keepOutcome(runtime);
    // The user is asked only when the list would gain a new content. Emptying it or writing the
    // same text again needs no consent, and a refusal leaves the file unchanged.
    if (text.empty() || text == read(key) || runtime.shell.mayOpenAtStart(paths)) write(runtime, key, text);
}
void setBook(Runtime &runtime, Value name) {
    // Null skips the conversion and means no book. A name that fails to convert ends here without
    // a change.
    const Value text = name.isNull() ? name : VALUETOSTRING(runtime.call, name);
    if (text) setBooks(runtime, book, text.isNull() ? text : ValuesToList(runtime.call, {&text, 1}));
}
void setSystemBooks(Runtime &runtime, Value names) {
    const Value list = names.isNull() ? names : VALUEAS(runtime.call, engine::valueType::stack, names);
    if (list) setBooks(runtime, systemBooks, list);
}
Value getSystemBooks(Runtime &runtime) {
    const Value names = getBooks<systemBooks>(runtime);
    // The file gives one text with commas, which becomes a list here; null passes through when
    // nothing is set.
    return names.isNull() ? names : VALUEAS(runtime.call, engine::valueType::stack, names);
}

// ---- New books ----

template<const char *key>
Value getLength(Runtime &runtime) {
    const std::string text = read(key);
    if (text.empty()) return Value::integer(0);
    const auto length = engine::VALUEASC<uint16_t>(runtime.call, engine::constraintType::word,
                                                   TextToValue(runtime.call, text));
    // Text that is no fitting number counts as 0, just like a missing entry.
    return Value::integer(length.value_or(0));
}
template<const char *key>
void setLength(Runtime &runtime, Value length) {
    constexpr int longestSide = 20160;
    // The limit itself is accepted: 20160 is written, 20161 is an error and leaves the file alone.
    if (length.integer() > longestSide)
        CDBSETPLERR(runtime.call, engine::errorNumber::outOfRange, length);
    else
        write(runtime, key, std::to_string(length.integer()));
}

Value getUnits(Runtime &runtime) {
    constexpr int english = 1;
    const std::string text = read(units);
    // A missing entry and a word that names no unit both end in the default, 1.
    const Value known =
        text.empty() ? engine::noValue
                     : VALUEAS(runtime.call, engine::keywordType::units, TextToValue(runtime.call, text));
    return Value::integer(known && !known.isNull() ? known.keywordNumber() : english);
}
void setUnits(Runtime &runtime, Value number) {
    // Only the numbers up to 1 have a word here. The word is written rather than the number,
    // because `getUnits` looks for a keyword.
    if (number.integer() > 1) return CDBSETPLERR(runtime.call, engine::errorNumber::outOfRange, number);
    const Value word = VALUETOSTRING(
        runtime.call, Value::keyword(engine::keywordType::units, static_cast<uint16_t>(number.integer())));
    if (word) write(runtime, units, std::string(textOf(runtime.call, word)));
}

// On, unless the file says something else.
template<const char *key>
Value getSwitch(Runtime &) {
    const std::string text = read(key);
    // Only the first letter counts, in either case: "TRUE" and "t" are on, while "1" or "yes" are
    // off.
    return Value::boolean(text.empty() || platform::AnsiLower(text).starts_with('t'));
}
template<const char *key>
void setSwitch(Runtime &runtime, Value on) {
    write(runtime, key, on == Value::boolean(true) ? "TRUE" : "FALSE");
}

// Getters and setters of one property must use the same key, or a script would not read back what
// it has set.
constexpr SystemProperty properties[] = {
    {property("startupwidth"), getLength<width>, setLength<width>},
    {property("startupheight"), getLength<height>, setLength<height>},
    {property("startupunits"), getUnits, setUnits},
    {property("startupbook"), getBooks<book>, setBook},
    {property("startupsysbooks"), getSystemBooks, setSystemBooks},
    {property("startupdrawdirect"), getSwitch<drawDirect>, setSwitch<drawDirect>},
    {property("startup3dinterface"), getSwitch<threeDimensions>, setSwitch<threeDimensions>},
};

} // namespace

// Declared extern because a const would otherwise be local to this file.
extern constinit const std::span<const SystemProperty> startupProperties = properties;

} // namespace app
