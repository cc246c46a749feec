// What the host does for programs besides showing their picture.

#include "platform/host.h"
#include "platform/input.h"
#include "platform/machine.h"
#include "platform/text.h"
#include "platform/windows/tree.h"

#include <algorithm>
#include <utility>

namespace platform {
namespace {

struct LastTold {
    std::string title;
    std::optional<Cursor> cursor;
};

} // namespace

HostWork takeHostWork() {
    HostWork work = std::exchange(shared<HostWork>(), {});
    LastTold &last = shared<LastTold>();
    const auto &windows = tree().screen.children;
    const auto front = std::find_if(windows.begin(), windows.end(),
                                    [](const WindowRecord *window) { return isShownMainWindow(*window); });
    if (front != windows.end() && (*front)->text != last.title) {
        last.title = (*front)->text;
        work.title = toUtf8(last.title);
    }
    if (last.cursor != shownCursor()) work.cursor = last.cursor = shownCursor();
    return work;
}

} // namespace platform
