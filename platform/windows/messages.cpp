/*
 * Delivers messages to window procedures: directly when the window belongs to the running task,
 * otherwise by running the call inside the task that owns it. Both ways of SendMessage end in
 * call, which counts and logs the message first.
 */
#include "platform/messages.h"

#include "platform/counters.h"
#include "platform/tasks.h"
#include "platform/windows/message_logs.h"
#include "platform/windows/queue.h"
#include "platform/windows/tree.h"

namespace platform {
namespace {

LResult call(WindowProcedure procedure, Window window, unsigned message, WParam wParam, LParam lParam) {
    ++counters().messages;
    if (MessageLog *log = shared<MessageLogs>().current) log->add({window, message, wParam, lParam});
    return procedure(window, message, wParam, lParam);
}

} // namespace

LResult SendMessage(Window window, unsigned message, WParam wParam, LParam lParam) {
    if (window == HWND_BROADCAST) {
        // The list holds handles, so a window that an earlier procedure has destroyed is not found
        // and its send gives 0.
        for (const Window top : childrenOf(tree().screen)) SendMessage(top, message, wParam, lParam);
        return 1;
    }
    const WindowRecord *record = findWindow(window);
    if (!record) return 0;
    if (record->task == GetCurrentTask()) return call(record->procedure, window, message, wParam, lParam);

    LResult result = 0;
    runInTask(record->task, [&] {
        // Whoever waits for something new must look again: the message may have changed anything.
        ++ownQueue().arrivals;
        // Looked up again by its handle, because the window may be gone once the other task runs
        // this; the result then stays 0.
        if (const WindowRecord *still = findWindow(window))
            result = call(still->procedure, window, message, wParam, lParam);
    });
    return result;
}

LResult CallWindowProc(WindowProcedure procedure, Window window, unsigned message, WParam wParam,
                       LParam lParam) {
    // Goes around call, so a procedure that passes its message on does not have it counted twice.
    return procedure ? procedure(window, message, wParam, lParam) : 0;
}

LResult DispatchMessage(const Message &message) {
    if (message.number == WM_TIMER && message.lParam) {
        callTimer(message);
        return 0;
    }
    return SendMessage(message.window, message.number, message.wParam, message.lParam);
}

} // namespace platform
