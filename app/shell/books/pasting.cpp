// What is on the clipboard comes into the text that has the focus, or onto the page and into the book that
// are shown.
#include "app/runtime/builtin.h"
#include "app/runtime/engine_calls.h"
#include "app/runtime/objects/editing_commands.h"
#include "app/runtime/objects/object_calls.h"
#include "app/runtime/objects/selecting.h"
#include "app/runtime/script_errors.h"
#include "app/shell/books/pages.h"
#include "app/shell/dialogs/ole_dialogs.h"
#include "data/commands.h"
#include "data/default-handlers.h"
#include "data/lookup.h"
#include "engine/books/navigation.h"
#include "engine/copying/clipboard.h"
#include "engine/editing/focus.h"
#include "engine/editing/selection.h"
#include "engine/engine_start.h"
#include "engine/text/text_clipboard.h"
#include "engine/values/conversion.h"
#include "engine/values/strings.h"
#include "platform/clipboard.h"
#include "platform/ole.h"
#include "platform/text.h"

namespace app {
namespace {

using engine::Value;

// Formats in the order in which they are taken.
std::array<unsigned, 2> formatsOfPages() {
    // firstOf takes the first of these that is present, so a page that was copied with its
    // background brings it along, and the page alone is the second choice.
    return {engine::clipboardFormats().pageAndBackground, engine::clipboardFormats().page};
}
// Objects of other programs come last: of a picture that another program has copied, the picture is wanted.
std::array<unsigned, 7> formatsOfObjects() {
    return {engine::clipboardFormats().viewer,
            engine::clipboardFormats().objects,
            platform::CF_METAFILEPICT,
            platform::CF_DIB,
            platform::CF_BITMAP,
            platform::oleFormats().native,
            platform::oleFormats().objectLink};
}
// Zero stands for no format at all. paste relies on that to go on to its next list.
unsigned firstOf(std::span<const unsigned> formats) {
    const auto known = std::ranges::find_if(formats, platform::IsClipboardFormatAvailable);
    return known == formats.end() ? 0 : *known;
}
bool isOneOf(unsigned format, std::span<const unsigned> formats) {
    return std::ranges::find(formats, format) != formats.end();
}

// Records the script error and answers false, so that a caller can leave with its result in one
// step.
bool refuse(Runtime &runtime, uint16_t reason = errorNumber::clipboardFailed) {
    CDBSETPLERR(runtime.call, reason);
    return false;
}

// Any failure of the focus command is reported as clipboardFailed. The status itself goes no
// further, unlike that of the selection command in pasteFormat.
bool pasteIntoText(Runtime &runtime, unsigned format) {
    engine::CallRecord &call = runtime.call;
    callWithRetry(runtime, call, CallKind::toFocus,
                  [&] { return CDBSENDFOCUS(call, call.client, engine::focusCommand::paste, format); });
    return call.status ? refuse(runtime) : true;
}

// A text format goes to the text, if there is one. Everything else is sent as a command to the
// selection, and what follows depends on the format: a pasted page is shown, pasted objects are
// told that they have been made.
bool pasteFormat(Runtime &runtime, unsigned format) {
    if (isOneOf(format, engine::textFormats())) {
        // Words can only go into a text, also when a script has just drawn or selected something.
        const bool isWords = !isOneOf(format, formatsOfObjects());
        const TextSelection text = isWords ? runtime.shell.selectedText() : editedText(runtime);
        if (text.object) return pasteIntoText(runtime, format);
        if (isWords) return refuse(runtime);
    }
    Program &program = programOf(runtime);
    engine::CallRecord &call = runtime.call;
    const engine::DrawingStyle style = styleOfNewObjects(runtime);
    const bool isLink = format == platform::oleFormats().objectLink;
    // For a page format the answer is the id of the new page, by which it is looked up below.
    const int64_t answer = callWithRetry(runtime, call, CallKind::toSelection, [&] {
        return CDBSENDSELECT(call, call.client, isLink ? data::command::pasteLink : data::command::paste,
                             format, &style);
    });
    if (call.status) return refuse(runtime, call.status);
    if (isOneOf(format, formatsOfPages())) {
        Viewer &viewer = program.viewers.current();
        // The search has a record of its own, so that its status does not get into the script's.
        engine::CallRecord own;
        engine::Reference page = findPage(program, own, viewer.book, engine::pageKind::id, answer);
        // Without a page nothing is shown and the answer is false. The last argument marks the
        // page as new, so it also hears that it was made.
        return page && showPage(program, viewer, std::move(page), true);
    }
    // A pasted viewer does not count as selected objects, so neither the flag is set nor Make is
    // sent for it.
    if (format != engine::clipboardFormats().viewer) {
        runtime.hasSelectedObjects = true;
        tellSelection(runtime, message::Make);
    }
    // Asked only now, because an error may also have been recorded while the selection was told.
    return !call.error;
}

// With an edited text, its formats win over a picture that is on the clipboard as well. Without
// one the order is pages, objects and then words, which pasteFormat takes only if selectedText
// still finds a place for them.
Value paste(Runtime &runtime, const DefaultCall &) {
    unsigned format = editedText(runtime).object ? firstOf(engine::textFormats()) : 0;
    if (!format) format = firstOf(formatsOfPages());
    if (!format) format = firstOf(formatsOfObjects());
    if (!format) format = firstOf(engine::textFormats());
    return Value::boolean(format ? pasteFormat(runtime, format) : refuse(runtime));
}

// ---- By their names ----

// Scripts see those that the system knows itself.
std::string nameOf(unsigned format) {
    // These formats are constants and fit into a table made at compile time. Those of OLE and the
    // program's own are only known at run time and are compared one by one below.
    static constexpr struct {
        unsigned format;
        uint16_t text;
    } numbered[] = {{platform::CF_TEXT, 5013},
                    {platform::CF_BITMAP, 5011},
                    {platform::CF_METAFILEPICT, 5010},
                    {platform::CF_DIB, 5012}};
    constexpr uint16_t embedded = 5612, linked = 5613;
    const auto text = [](uint16_t number) {
        // The result is used without a test, so each number passed here must exist among the
        // notices.
        return std::string(*data::findText(data::TextBlock::notices, number));
    };
    for (const auto &known : numbered)
        if (known.format == format) return text(known.text);
    if (format == platform::oleFormats().native) return text(embedded);
    if (format == platform::oleFormats().objectLink) return text(linked);
    const engine::ClipboardFormats &own = engine::clipboardFormats();
    const unsigned ours[] = {own.objects, own.pageAndBackground, own.page,     own.viewer,
                             own.text,    own.richText,          own.chromaKey};
    // An empty name means that scripts don't get to see the format. presentFormats leaves it out,
    // so it can't be asked for by name either.
    return isOneOf(format, ours) ? platform::GetClipboardFormatName(format) : std::string();
}

// The clipboard is open only while the formats are listed, and closed again before anybody pastes
// one of them. When it can't be opened the list is empty.
std::vector<unsigned> presentFormats() {
    std::vector<unsigned> formats;
    if (!platform::OpenClipboard({})) return formats;
    // Zero starts the enumeration, each format leads to the next one, and zero comes back after
    // the last.
    for (unsigned format = 0; (format = platform::EnumClipboardFormats(format)) != 0;)
        if (!nameOf(format).empty()) formats.push_back(format);
    platform::CloseClipboard();
    return formats;
}

Value formatNames(Runtime &runtime) {
    const Value names = engine::VALUENEWSTACK(runtime.call);
    for (const unsigned format : presentFormats())
        STACKPUSHONE(runtime.call, names, VALUENEWSTRING(runtime.call, nameOf(format)));
    return names;
}

// The formats for words are offered only while a text is edited. The names come from nameOf, as
// they do for scripts.
Value pasteByDialog(Runtime &runtime) {
    const engine::ClipboardFormats &own = engine::clipboardFormats();
    std::vector<unsigned> formats{own.objects};
    if (editedText(runtime).object)
        formats.insert(formats.end(), {own.text, own.richText, platform::CF_TEXT});
    formats.insert(formats.end(), {platform::CF_BITMAP, platform::CF_DIB, platform::CF_METAFILEPICT,
                                   own.pageAndBackground, own.page});
    std::vector<PasteFormat> named;
    for (const unsigned format : formats) named.push_back({format, nameOf(format)});
    const PasteChoice choice = askForPasteFormat(programOf(runtime), named);
    // A link is pasted as objectLink, whatever format was chosen with it. If zero is left, the
    // answer is false and no error is recorded.
    const unsigned format = choice.isLink ? platform::oleFormats().objectLink : choice.format;
    return Value::boolean(format && pasteFormat(runtime, format));
}

// An object of another program can also be asked for by what it is: "Chart Object".
std::string nameOfObject(engine::CallRecord &call) {
    constexpr uint16_t object = 5602;
    // The class name comes from the owner link, which describes the source of a linked or embedded
    // object.
    const platform::OleLink link =
        platform::readOleLink(engine::TakeFromClipboard(call, platform::oleFormats().ownerLink));
    std::string name = link.className + std::string(*data::findText(data::TextBlock::notices, object));
    name.pop_back(); // the text ends with a blank
    return name;
}

// Without an argument the user chooses in the dialog. A name is compared without regard to case
// with those of the present formats, in the order of the clipboard, and the first that fits is
// pasted.
Value pasteSpecial(Runtime &runtime, const DefaultCall &call) {
    constexpr uint16_t noSuchFormat = 50;
    if (call.arguments.empty()) return pasteByDialog(runtime);
    const Value wanted = VALUEAS(runtime.call, engine::valueType::string, call.arguments[0]);
    if (!wanted) return engine::nullValue;
    const std::string name(textOf(runtime.call, wanted));
    const auto isMeant = [&](const std::string &one) { return platform::lstrcmpi(one, name) == 0; };
    // What reading the owner link leaves in the record must not look like a failure of the
    // script's call.
    engine::CallRecord own;
    const bool isObject = isMeant(nameOfObject(own));
    for (const unsigned format : presentFormats())
        if (isMeant(nameOf(format)) || (isObject && (format == platform::oleFormats().native ||
                                                     format == platform::oleFormats().objectLink)))
            return Value::boolean(pasteFormat(runtime, format));
    // A name that fits nothing is no script error: the script finds the reason in the outcome and
    // goes on.
    keepOutcome(runtime, noSuchFormat);
    return Value::boolean(false);
}

constexpr Binding routines[] = {{"clipboardFormats", bind<formatNames>}};
constexpr Command commands[] = {
    {data::DefaultRoutine::Paste, paste},
    {data::DefaultRoutine::PasteSpecial, pasteSpecial},
};

} // namespace

// A constant at this level would be visible in this file alone without extern. constinit makes
// sure that it is complete before any code runs.
extern constinit const Feature pastingFeature{routines, commands};

} // namespace app
