// `store backgroundImage` and its like: the picture of a page goes into its book.
#include "app/runtime/builtin.h"
#include "app/runtime/engine_calls.h"
#include "app/shell/dialogs/work_dialog.h"
#include "engine/clients/object_texts.h"
#include "engine/display/stored_images.h"
#include "engine/status.h"
#include "engine/values/strings.h"

namespace app {
namespace {

void storeImage(Runtime &runtime, bool ofBackground, bool stores) {
    constexpr int storing = 745, name = 5301, percentage = 5302;
    Program &program = programOf(runtime);
    const engine::Client instance = program.viewers.current().instance;
    engine::CallRecord &call = runtime.call;
    // The name is read once beforehand, as the dialog shows it during the whole work.
    const std::string subject(
        textOf(call, OBJECTNAME(call, ofBackground ? call.background : call.page, engine::textOption::name)));
    // Made with the first report of progress, so it never appears when none comes.
    std::optional<WorkDialog> dialog;
    size_t shown = 0;
    const auto show = [&](size_t total, size_t done) {
        // A total of zero counts as one, which avoids a division by zero. 3 of 8 gives 37.
        const size_t percent = done * 100 / std::max<size_t>(total, 1);
        if (!dialog) {
            dialog.emplace(program);
            dialog->show(storing);
            SetDlgItemText(dialog->window(), name, subject);
        }
        // The text is set only when the whole percentage has changed, not with each report.
        if (std::exchange(shown, percent) != percent)
            SetDlgItemText(dialog->window(), percentage, std::to_string(percent) + "%");
        return dialog->takeMessages();
    };
    // The retry wants a number as its answer. Failures are told by the status alone, so zero will
    // do.
    callWithRetry(runtime, call, CallKind::sendMessage,
                  [&] { return CDBIMAGESTORE(call, instance, ofBackground, stores, show), int64_t{0}; });
    dialog.reset();
    // When the user stops the work, the script gets no error.
    if (call.status && call.status != engine::status::stoppedByUser) CDBSETPLERR(call, call.status);
}

constexpr Binding routines[] = {{"storeImage", bind<storeImage>}};

} // namespace

extern constinit const Feature storedImageFeature{routines, {}};

} // namespace app
