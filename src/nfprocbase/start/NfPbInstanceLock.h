#pragma once

#include "platform/threads/NamedObjects.h"

struct CNfPbProcess;

// One engine for each unique name, since two would overwrite each other's settings. The lock goes with its holder, also
// after a crash.
class CNfPbInstanceLock {
public:
    explicit CNfPbInstanceLock(const CNfPbProcess& process) : process_(process) {}

    [[nodiscard]] bool TryAcquireUNM();
    [[nodiscard]] bool AcquireUNM();  // waits some seconds for a copy that is on its way out
    bool IsHeld() const { return name_.IsHeld(); }
    void Release() { name_.Release(); }

private:
    const CNfPbProcess& process_;
    platform::CUniqueName name_;
};
