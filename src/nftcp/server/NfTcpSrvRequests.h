#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "nftcp/protocol/NfTcpProtocol.h"

class CNfCoreDescriptor;
class CNfObjectServer;
class CNfParameter;
class CNfTcpSrvConn;
class CNfTcpSrvUpdates;
namespace SimpleComm {
class CPackage;
}

// From one client to the engine's tree: values, commands and presets, as far as the client's access level allows. What
// it may not change stays, and the client's copy is put right. Runs on the receive thread.
class CNfTcpSrvRequests {
public:
    CNfTcpSrvRequests(CNfTcpSrvConn& connection, CNfObjectServer& tree, CNfTcpSrvUpdates& updates)
        : connection_(connection), tree_(tree), updates_(updates) {}

    // False for a package that makes no sense, which ends the connection. Other types than its own are ignored.
    [[nodiscard]] bool Handle(const SimpleComm::CPackage& package);

private:
    bool OnParameterUpdate(const SimpleComm::CPackage& package);
    bool ApplyUpdate(const SimpleComm::CPackage& package);
    bool OnWatch(const SimpleComm::CPackage& package);
    bool OnParameterRequest(std::span<const uint8_t> run);
    NfTcpRequestStatus SetByName(const std::string& name, const std::string& text, bool isStep);
    bool OnPresetRequest(int type, std::span<const uint8_t> run);
    bool OnCoreDescriptorRequest(const SimpleComm::CPackage& package);
    void CompletePreset(CNfCoreDescriptor& core);

    bool MaySet(const CNfParameter& parameter) const;
    bool MayUsePresetsOf(const CNfCoreDescriptor& core) const;
    bool MayApplyPresetTo(const CNfParameter& parameter) const;

    CNfTcpSrvConn& connection_;
    CNfObjectServer& tree_;
    CNfTcpSrvUpdates& updates_;
};
