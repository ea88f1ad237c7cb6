#pragma once

#include "newframeworklib/tree/NfObjectServer.h"

// A copy of an engine's tree, with what its builder needs of it. Only the thread that builds it may look at it before
// it is complete.
class CNfTcpMirror : public CNfObjectServer {
public:
    ~CNfTcpMirror() override { Clear(); }

    bool IsLocalTree() override { return false; }
    bool IsMirror() override { return true; }

    // Also makes the instances, each with a place for as many cores as the largest has.
    void SetProductInfo(const CNfProductInfo& info);
    using CNfObjectServer::AddLocalParameter;
    using CNfObjectServer::AppendMirroredParameter;
    // Parameters that the access level may not change become restricted ones.
    void Complete(int accessLevel);
    bool IsComplete() const { return isComplete_; }

    // Nobody may hold on to anything in it.
    void Clear();

private:
    std::atomic<bool> isComplete_{false};
};
