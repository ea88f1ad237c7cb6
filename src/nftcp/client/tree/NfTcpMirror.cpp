#include "nftcp/client/tree/NfTcpMirror.h"

#include "newframeworklib/params/NfParameter.h"

void CNfTcpMirror::SetProductInfo(const CNfProductInfo& info) {
    productInfo_ = info;
    for (int instance = 0; instance < info.instanceCount; ++instance) {
        for (int core = 0; core < info.coreCount; ++core) NeedCoreDescriptor(instance, core);
    }
}

void CNfTcpMirror::Complete(int accessLevel) {
    CompleteMirror();
    ForEachParameter([=](CNfParameter& parameter) { parameter.SetRestricted(!parameter.MayChange(accessLevel)); });
    isComplete_ = true;
}

void CNfTcpMirror::Clear() {
    isComplete_ = false;
    CNfObjectServer::StopMaintenanceThread();
    DestroyParameters();
    ResetHoldings();
    productInfo_ = {};
}
