// Reading and writing text files by name.
//
// Scripts expect some failures, such as the end of a file: these leave a word in `syserror` and its number in
// `syserrornumber`, and the script goes on. Others are script errors.
#include "app/runtime/builtin.h"
#include "app/runtime/error_numbers.h"
#include "app/runtime/library/script_files.h"
#include "app/runtime/machine/machine.h"
#include "app/runtime/script_errors.h"
#include "engine/values/numbers.h"
#include "engine/values/strings.h"
#include "platform/text.h"

namespace app {

using engine::Value;
using std::string_view;

// Looked up by the number of a FileState, so the rows must stay in the order of its values. A new
// state needs its row at the same place.
static constexpr struct {
    // An error of 0 means that the state is no script error, a word of 0 that there is no word for
    // it.
    uint16_t error, word;
} outcomes[] = {
    {0, 0},                                // done
    {errorNumber::noSuchFile, 0},          // see below
    {8052, outcomeWord::readOnly},         // readOnly
    {10, 0},                               // notWritten
    {8066, 565},                           // atEnd
    {8059, 0},                             // inUse
    {8065, 0},                             // failed
    {8053, 0},                             // tooManyOpen
    {errorNumber::notAFileName, 58},       // badName
    {engine::errorNumber::textTooLong, 0}, // tooLong
    {0, 63},                               // badPosition
};

uint16_t errorOf(FileState state) {
    return outcomes[static_cast<size_t>(state)].error;
}

// For callers that want errors and no words. A bad position has no error number, so it gives false
// without setting one.
bool refuseFile(Runtime &runtime, FileState state, string_view name) {
    if (const uint16_t error = errorOf(state)) CDBSETPLERR(runtime.call, error, name);
    return state == FileState::done;
}

bool reportFile(Runtime &runtime, FileState state, string_view name, uint16_t whenNotFound) {
    const auto [error, stateWord] = outcomes[static_cast<size_t>(state)];
    // The row for a missing file has no word, because the caller chooses it: closeFile passes the
    // one for a file that isn't open.
    const uint16_t word = state == FileState::notFound ? whenNotFound : stateWord;
    // Words are for running scripts. The end of a file leaves 565 while one runs, but is error
    // 8066 otherwise.
    const bool isExpected = word && runtime.machine->running();
    if (error && !isExpected) return refuseFile(runtime, state, name);
    // Reached by success too, with the word 0, so the outcome of an earlier statement doesn't
    // linger.
    keepOutcome(runtime, word);
    return state == FileState::done;
}

namespace {

void openFile(Runtime &runtime, string_view name) {
    reportFile(runtime, runtime.files.open(name), name);
}
void createFile(Runtime &runtime, string_view name) {
    reportFile(runtime, runtime.files.create(name), name);
}
void closeFile(Runtime &runtime, string_view name) {
    reportFile(runtime, runtime.files.close(name), name, outcomeWord::fileNotOpen);
}

template<class Operation>
Value read(Runtime &runtime, string_view name, Operation operation) {
    ScriptFile *const file = runtime.files.find(name);
    // A file that isn't open is treated like one that isn't found, and the operation isn't run.
    const ScriptFile::Read read = file ? operation(*file) : ScriptFile::Read{FileState::notFound, {}};
    if (!reportFile(runtime, read.state, name)) return engine::nullValue;
    // Bytes are converted only when the runtime allows for UTF-8 and this piece is valid as such.
    // Otherwise they are taken as they stand.
    const bool isUtf8 = runtime.files.maybeUtf8 && platform::isUtf8(read.text);
    return VALUENEWSTRING(runtime.call, isUtf8 ? platform::fromUtf8(read.text) : std::string(read.text));
}
Value readFileTo(Runtime &runtime, string_view name, string_view stop) {
    // Just the first character counts as the stop: "end" stops at "e". An empty text passes the
    // character 0.
    return read(runtime, name, [=](ScriptFile &file) { return file.readTo(stop.empty() ? '\0' : stop[0]); });
}
Value readFileFor(Runtime &runtime, string_view name, uint16_t count) {
    return read(runtime, name, [=](ScriptFile &file) { return file.readFor(count); });
}

void writeFile(Runtime &runtime, string_view name, string_view text) {
    ScriptFile *const file = runtime.files.find(name);
    reportFile(runtime, file ? file->write(text) : FileState::notFound, name);
}

Value seekFile(Runtime &runtime, string_view name, int32_t distance, uint16_t from) {
    ScriptFile *const file = runtime.files.find(name);
    // Goes in as the distance and comes back as the new position, which is the script's answer.
    int64_t position = distance;
    const FileState state = file ? file->seek(position, from) : FileState::notFound;
    // The position has 64 bits, hence the way through a double, which is exact up to 2 to the
    // power of 53.
    return reportFile(runtime, state, name)
               ? engine::VALUENEWFROMDOUBLE(runtime.call, static_cast<double>(position))
               : engine::nullValue;
}

uint16_t getFileNumber(Runtime &runtime, string_view name) {
    const unsigned number = runtime.files.numberOf(name);
    // Sets the error directly, so a missing file is a script error here even while a script runs,
    // and no word is left.
    if (!number) CDBSETPLERR(runtime.call, errorNumber::noSuchFile, name);
    return static_cast<uint16_t>(number);
}

constexpr Binding list[] = {
    {"openFile", bind<openFile>},     {"createFile", bind<createFile>},       {"closeFile", bind<closeFile>},
    {"readFileTo", bind<readFileTo>}, {"readFileFor", bind<readFileFor>},     {"writeFile", bind<writeFile>},
    {"seekFile", bind<seekFile>},     {"getfilenumber", bind<getFileNumber>},
};

} // namespace

extern constinit const std::span<const Binding> fileRoutines = list;

} // namespace app
