#pragma once

#include "newframeworklib/tree/base/NfObjectMgr.h"

namespace nfgui {

// The engine's instances and cores, followed by the cores of this computer's own tree, if there is one. These join
// the engine's instance when it has only one, and are an instance of their own otherwise.
class CCombinedTree : public CNfObjectMgr_CoreDescriptorInterface {
public:
    using Tree = CNfObjectMgr_CoreDescriptorInterface;

    CCombinedTree(Tree& engine, Tree* local) : engine_(engine), local_(local) {}

    bool IsLocalInstance(int instance) { return instance >= engine_.GetInstanceCount(); }
    bool IsLocalCore(int instance, int core) { return core >= engine_.GetCoreCount(instance); }

    int GetInstanceCount() override;
    int GetCoreCount(int instance) override;
    CNfTitle* GetInstanceTitle(int instance) override;
    CNfInstanceDescriptor* GetInstanceDescriptor(int instance) override;
    CNfCoreDescriptor* FindCoreDescriptor(int instance, int core) override;

private:
    bool HoldsLocalCores(int instance) { return local_ && instance == GetInstanceCount() - 1; }

    Tree& engine_;
    Tree* const local_;
};

}  // namespace nfgui
