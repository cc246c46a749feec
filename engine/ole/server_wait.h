// Waiting for the program that serves an object. Messages go on meanwhile, so that windows are painted and
// scripts run; but the windows of this task take no input. After 16 seconds a dialog lets the user give up.
#pragma once

#include "engine/call_record.h"
#include "platform/ole.h"

namespace engine {

// Until its program is ready for it. Anything may have happened then: the object may be gone. False, with
// status 136: the user has given up.
bool waitForOle(CallRecord &call, platform::OleObject object);
// The outcome of a request to the client library, for which this waits if need be. True: it was done, and the
// object is still there.
bool finishOleRequest(CallRecord &call, platform::OleObject object, platform::OleStatus answer);
// Whether its program works on it, or has told something that is not in the book yet.
bool isOleBusy(platform::OleObject object);

bool CDBOLEWAITINGFORSERVER();

} // namespace engine
