// What the programs that serve objects tell. Nothing is done about it at once, since a notice may come in the
// middle of anything: it waits in a list, and the window of the client learns by one message that there is
// something. The client then calls CDBOLENOTICES.
#pragma once

#include "engine/call_record.h"
#include "platform/ole.h"

namespace engine {

inline constexpr unsigned oleNoticesWait = 1237; // to the window around that of an instance

// The client of all objects of the engine.
bool OLENOTIFY(platform::OleNotice notice, platform::OleObject object);
// Brings books up to date with all that has been told, the last notice first.
void CDBOLENOTICES(CallRecord &call);
bool hasNotices(platform::OleObject object);

} // namespace engine
