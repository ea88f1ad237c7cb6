#pragma once

#include <string>

#include "newframeworklib/media/NfRemovableMedia.h"

class CNfPbRemoteBackup;
struct CNfPbProcess;

// The configuration on a USB stick, for an operator who stands at the unit.
class CNfPbUserSaveConfig final : private CNfParameterCallback {
public:
    CNfPbUserSaveConfig(const CNfPbProcess& process, CNfPbRemoteBackup& backup) : process_(process), backup_(backup) {}

    // The stick of the registry value "UserMedia"; without a path in the filter nothing is declared.
    static CNfRemovableMediaFilter GetUserMedia();
    void Init(CNfBuilder& tree, CNfRemovableMediaFilter filter);  // on the present page, after the backup's Init
    void Stop() { media_.Stop(); }

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfPbUserSaveConfig"; }

    const char* Save();  // gives the text for the operator
    void Restore();

    const CNfPbProcess& process_;
    CNfPbRemoteBackup& backup_;
    std::string archivePath_;
    CNfRemovableMedia media_;
};
