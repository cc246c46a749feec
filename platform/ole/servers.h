// Servers of objects, as the client library sees them. Programs of others can't run here; tests bring servers
// of their own, which play what such a program would do.
#pragma once

#include "platform/ole.h"

#include <functional>

namespace platform {

struct OleRequest {
    OleMethod method;
    OleObject object;
    int verb = 0;               // activate
    std::string_view text = {}; // setHostNames
    Size size = {};             // setBounds
};
// Answers `waitForRelease` when it will call oleRequestDone later.
using OleServer = std::function<OleStatus(const OleRequest &request)>;
void setOleServer(std::string_view className, OleServer server); // none: it has gone

void oleRequestDone(OleObject object, OleStatus error);
// Something has happened in the server. With `stored`, the object is now this.
void oleServerTells(OleObject object, OleNotice notice, std::vector<std::byte> stored = {});

} // namespace platform
