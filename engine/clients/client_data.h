// What the engine keeps of its clients, for a machine.
#pragma once

#include "engine/clients/clients.h"
#include "platform/handle_table.h"
#include "platform/machine.h"

#include <vector>

namespace engine {

struct ClientData {
    // By half the number of a client.
    platform::HandleTable<Instance> instances{1, 32767};
    platform::HandleTable<Thread> threads{1, 32767};
    size_t instanceCount = 0, threadCount = 0;
    Client exclusive; // whose calls alone are served

    Context context;
    // Of calls that wait for a client. Tasks may return in any order.
    std::vector<Context *> saved;
};

inline ClientData &clientData() {
    return platform::shared<ClientData>();
}

inline bool isThread(Client client) {
    return client.number() & 1;
}

} // namespace engine
