#include "engine/text/text_undo.h"

#include <string>
#include <vector>

namespace engine {

// The text as it was, and where its user was in it. Formats may go meanwhile, so their looks are kept.
struct TextSnapshot {
    explicit TextSnapshot(const Text &text)
        : characters(text.characters()), runs(text.runs().begin(), text.runs().end()),
          anchor(text.edit()->anchor), caret(text.edit()->caret) {
        for (const data::StyleRun &run : runs) looks.push_back(FormatDescribe(text.book(), run.format));
    }

    std::string characters;
    std::vector<data::StyleRun> runs;
    std::vector<FontDescription> looks;
    int anchor, caret;
};

static bool restore(Text &text, const TextSnapshot &snapshot) {
    std::vector<data::StyleRun> runs = snapshot.runs;
    bool hasFormats = true;
    for (size_t i = 0; i < runs.size(); ++i)
        if (runs[i].format != plainFormat && hasFormats) {
            runs[i].format = FormatFindOrAdd(text.call, text.book(), snapshot.looks[i]);
            hasFormats = runs[i].format != 0;
        }
    const bool done = hasFormats && text.replaceAll(snapshot.characters, runs);
    for (const data::StyleRun &run : runs) FormatRelease(text.book(), run.format);
    return done;
}

UndoStep TextUndoStep(const Text &text, uint16_t kind) {
    return {kind, std::make_shared<const TextSnapshot>(text)};
}

bool TextUndoRecord(Text &text, uint16_t kind) {
    TextEdit *const edit = text.edit();
    if (!edit) return true;
    if (kind == textChange::typing && !edit->typingStep.expired()) return true;
    const UndoStep step = TextUndoStep(text, kind);
    bool recorded = false;
    const bool isThere = text.outside([&] { recorded = RecordUndoStep(text.call, &text.field(), step); });
    if (!isThere || !recorded || !text.edit()) return false;
    text.edit()->typingStep.reset();
    if (kind == textChange::typing) text.edit()->typingStep = step.state;
    return true;
}

bool TextUndoApply(Text &text, const UndoStep &step) {
    const auto *const before = static_cast<const TextSnapshot *>(step.state.get());
    if (!before || !text.edit() || !TextUndoRecord(text, step.kind)) return false;
    if (!restore(text, *before)) return false;
    text.edit()->typingStep.reset();
    TextSetSelection(text, before->caret, before->anchor);
    return true;
}

} // namespace engine
