#include "nfguipages/window/tree/CombinedTree.h"

namespace nfgui {

int CCombinedTree::GetInstanceCount() {
    const int count = engine_.GetInstanceCount();
    return local_ && count != 1 ? count + 1 : count;
}

int CCombinedTree::GetCoreCount(int instance) {
    return engine_.GetCoreCount(instance) + (HoldsLocalCores(instance) ? local_->GetCoreCount(0) : 0);
}

CNfTitle* CCombinedTree::GetInstanceTitle(int instance) {
    CNfInstanceDescriptor* const descriptor = GetInstanceDescriptor(instance);
    return descriptor ? &descriptor->title : nullptr;
}

CNfInstanceDescriptor* CCombinedTree::GetInstanceDescriptor(int instance) {
    if (IsLocalInstance(instance) && HoldsLocalCores(instance)) return local_->GetInstanceDescriptor(0);
    return engine_.GetInstanceDescriptor(instance);
}

CNfCoreDescriptor* CCombinedTree::FindCoreDescriptor(int instance, int core) {
    if (IsLocalCore(instance, core) && HoldsLocalCores(instance)) {
        return local_->FindCoreDescriptor(0, core - engine_.GetCoreCount(instance));
    }
    return engine_.FindCoreDescriptor(instance, core);
}

}  // namespace nfgui
