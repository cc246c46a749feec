#include "engine/text/text_undo.h"

#include "engine/text/damage.h"
#include "engine/text/embedded.h"
#include "engine/text/looks.h"

#include <string>
#include <vector>

namespace engine {

// The text as it was, and where its user was in it, if it had the focus. Formats may go meanwhile, so their
// looks are kept.
struct TextSnapshot {
    explicit TextSnapshot(const Text &text)
        : characters(text.characters()), runs(text.runs().begin(), text.runs().end()),
          font(FormatDescribe(text.book(), text.field().defaultFormat)),
          anchor(text.edit() ? text.edit()->anchor : 0), caret(text.edit() ? text.edit()->caret : 0) {
        for (const data::StyleRun &run : runs) {
            looks.push_back(FormatDescribe(text.book(), run.format));
            objects.push_back(keptObject(text.inSegment(), run));
        }
    }

    std::string characters;
    std::vector<data::StyleRun> runs;
    std::vector<FontDescription> looks;
    std::vector<KeptResource> objects; // that stand in the place of a character
    FontDescription font;              // of letters without a format of their own
    int anchor, caret;
};

static bool restore(Text &text, const TextSnapshot &snapshot) {
    std::vector<data::StyleRun> runs = snapshot.runs;
    std::vector<uint16_t> formats; // counted here until the runs count them
    for (size_t i = 0; i < runs.size(); ++i) {
        if (runs[i].format == plainFormat) continue;
        formats.push_back(FormatFindOrAdd(text.call, text.book(), snapshot.looks[i]));
        runs[i].format = formats.back();
        if (!formats.back()) break;
    }
    bool done = formats.empty() || formats.back();
    for (size_t i = 0; i < runs.size(); ++i) {
        setFlag(runs[i].flags, runFlag::object, false);
        if (done && snapshot.objects[i].reference)
            done = EmbedCreate(text.call, text.inSegment(), runs[i], snapshot.objects[i]);
    }
    done = done && text.replaceAll(snapshot.characters, runs);
    if (!done)
        for (const data::StyleRun &run : runs) EmbedFree(text.inSegment(), run);
    for (const uint16_t format : formats) FormatRelease(text.book(), format);
    if (!done || sameFont(TextDefaultFormat(text), snapshot.font)) return done;
    TextDamageAll(text);
    return TextSetDefaultFormat(text, snapshot.font);
}

UndoStep TextUndoStep(const Text &text, uint16_t kind) {
    return {kind, std::make_shared<const TextSnapshot>(text)};
}

bool TextTakeOver(Text &text, const UndoStep &step) {
    return restore(text, *static_cast<const TextSnapshot *>(step.state.get()));
}

bool TextUndoRecord(Text &text, const UndoStep &step) {
    const bool isEdited = text.edit() != nullptr;
    bool recorded = false;
    const bool isThere = text.outside([&] { recorded = RecordUndoStep(text.call, &text.field(), step); });
    if (!isThere || !recorded || isEdited != (text.edit() != nullptr)) return false;
    if (!isEdited) return true;
    text.edit()->typingStep.reset();
    if (step.kind == textChange::typing) text.edit()->typingStep = step.state;
    return true;
}

bool TextUndoRecord(Text &text, uint16_t kind) {
    const TextEdit *const edit = text.edit();
    if (!edit || (kind == textChange::typing && !edit->typingStep.expired())) return true;
    return TextUndoRecord(text, TextUndoStep(text, kind));
}

bool TextUndoApply(Text &text, const UndoStep &step) {
    if (!step.state) return false;
    const std::shared_ptr<const void> state = step.state; // recording may drop the step
    if (text.edit()) text.edit()->typingStep.reset();     // the present state is a step of its own
    if (!TextUndoRecord(text, TextUndoStep(text, step.kind))) return false;
    const auto &before = *static_cast<const TextSnapshot *>(state.get());
    if (!restore(text, before)) return false;
    if (text.edit()) TextSetSelection(text, before.caret, before.anchor);
    return true;
}

} // namespace engine
