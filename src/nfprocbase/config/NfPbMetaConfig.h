#pragma once

#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/tree/NfBuilder.h"

class CNfPbConfig;
struct CNfPbProcess;

// Idle: no product has metaConfigEnabled. A third tree, read before the configuration: what decides how the program
// itself is set up. It lies in "NAME - MetaCfgOpt.ini".
class CNfPbMetaConfig final : private CNfParameterCallback {
public:
    CNfPbMetaConfig(const CNfPbProcess& process, CNfPbConfig& files) : process_(process), files_(files) {}
    ~CNfPbMetaConfig() override { tree_.Stop(); }

    bool CreateMetaCfg();  // false when its file cannot be read; the tree is there all the same
    CNfBuilder& GetBuilder() { return tree_; }
    void SaveState() { tree_.SaveState(); }  // into its file, which the configuration writes to the disk

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfProcBaseMetaCfgCbDummy"; }

    const CNfPbProcess& process_;
    CNfPbConfig& files_;
    CNfBuilder tree_;
};
