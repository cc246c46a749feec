#include "engine/text/text_undo.h"

#include "engine/books/book_file.h"
#include "engine/copying/stream_buffers.h"
#include "engine/text/looks.h"
#include "engine/text/paragraphs.h"
#include "engine/text/text_stream.h"

#include <optional>
#include <string>
#include <vector>

namespace engine {

// The text as it was, and where its user was in it, if it had the focus. Formats and hotwords may go
// meanwhile, so the runs are kept as they travel.
struct TextSnapshot {
    TextSnapshot(const Text &text, uint16_t kind)
        : characters(text.characters()), anchor(text.edit() ? text.edit()->anchor : 0),
          caret(text.edit() ? text.edit()->caret : 0) {
        if (kind == textChange::paste) paragraph = ParagraphGet(text.field());
        if (characters.empty()) return;
        CallRecord own;
        WriteBuffer to(*bookOfObject(&text.field())->classes);
        to.ids = ObjectIds::kept;
        SerialWriteRuns(own, text.inSegment(), text.runs(), 0, to);
        if (!own.status) runs = to.finish();
    }

    std::string characters;
    ObjectStream runs;
    std::optional<ParagraphLook> paragraph; // rich text may bring another one
    int anchor, caret;
};

static bool restore(Text &text, const TextSnapshot &snapshot) {
    std::vector<data::StyleRun> runs;
    NewResources pictures;
    if (!snapshot.characters.empty()) {
        ReadBuffer from(snapshot.runs, *bookOfObject(&text.field()));
        from.ids = ObjectIds::kept;
        runs = SerialReadRuns(text.call, text.inSegment(), text.field(), text.runs(),
                              static_cast<int>(snapshot.characters.size()), from);
        pictures = std::move(from.resources);
        if (runs.empty()) return fail(text.call, text.call.status ? text.call.status : from.status());
    }
    const bool done = text.replaceAll(snapshot.characters, runs);
    releaseRuns(text.inSegment(), runs, text.runs());
    if (done && snapshot.paragraph) TextSetParagraph(text, *snapshot.paragraph);
    return done;
}

UndoStep TextUndoStep(const Text &text, uint16_t kind) {
    return {kind, std::make_shared<const TextSnapshot>(text, kind)};
}

bool TextUndoRecord(Text &text, const UndoStep &step) {
    const bool isEdited = text.edit() != nullptr;
    bool recorded = false;
    const bool isThere = text.outside([&] { recorded = RecordUndoStep(text.call, &text.field(), step); });
    if (!isThere || !recorded || isEdited != (text.edit() != nullptr)) return false;
    if (!isEdited) return true;
    text.edit()->typingStep.reset();
    // What has been deleted and what is typed in its place belong together.
    if (step.kind == textChange::typing || step.kind == textChange::clear || step.kind == textChange::cut)
        text.edit()->typingStep = step.state;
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
    const auto &before = *static_cast<const TextSnapshot *>(state.get());
    const UndoStep present = TextUndoStep(text, step.kind);
    if (!restore(text, before) || !TextUndoRecord(text, present)) return false;
    if (!text.edit()) return true;
    text.edit()->typingStep.reset(); // the present state is a step of its own
    TextSetSelection(text, before.caret, before.anchor);
    return true;
}

} // namespace engine
