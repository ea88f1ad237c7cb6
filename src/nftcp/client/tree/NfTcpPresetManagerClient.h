#pragma once

#include "newframeworklib/presets/NfPresetManager.h"

class CNfTcpClient;
class CSerialize;

// The presets of an engine, in a client. Loading, saving and deleting ask the engine, and answer only whether the
// request has left; what came of it shows in the parameters and in the list when the engine's updates arrive.
class CNfTcpPresetManagerClient : public CNfPresetManager {
public:
    explicit CNfTcpPresetManagerClient(CNfTcpClient& client) : client_(client) {}

    bool LoadPreset(const std::string& name, CNfParameterList& list) override;
    bool SavePreset(const std::string& name, bool factory, CNfParameterList& list) override;
    bool DeletePreset(const std::string& name, bool factory) override;
    void RecallBackup(CNfCoreDescriptor& core) override;

private:
    bool SendPresetTransfer(int type, const std::string& name, bool factory, const CNfParameterList& list);

    CNfTcpClient& client_;
};
