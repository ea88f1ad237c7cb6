#include "nftcp/client/tree/NfTcpPresetManagerClient.h"

#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "nfcommonlib/data/encodings/Serialize.h"
#include "nftcp/client/NfTcpClient.h"

bool CNfTcpPresetManagerClient::LoadPreset(const std::string& name, CNfParameterList& list) {
    return SendPresetTransfer(eNfTcp_PresetRecall, name, false, list);
}

bool CNfTcpPresetManagerClient::SavePreset(const std::string& name, bool factory, CNfParameterList& list) {
    return SendPresetTransfer(eNfTcp_PresetStore, name, factory, list);
}

bool CNfTcpPresetManagerClient::SendPresetTransfer(int type, const std::string& name, bool factory,
                                                   const CNfParameterList& list) {
    CSerialize request;
    NfWriteParameterValues(request, list);
    request.AddInt32(NfTcpPresetTag::Manager, id);
    request.AddString(NfTcpPresetTag::Name, name);
    if (factory) request.AddInteger(NfTcpPresetTag::Factory, kSerializeInt8, 1);
    const auto payload = client_.DeflatePayload(request.GetWritten());
    if (!payload) return client_.Fail(NfTcpLinkError::Protocol, "Error deflating preset data");
    return client_.SendAfterChanges({type, *payload});
}

bool CNfTcpPresetManagerClient::DeletePreset(const std::string& name, bool factory) {
    CSerialize request;
    request.AddString(NfTcpPresetTag::Name, name);
    request.AddInt32(NfTcpPresetTag::Manager, id);
    request.AddInteger(NfTcpPresetTag::Factory, kSerializeInt8, factory);
    return client_.SendPackage(NfTcpPackage(eNfTcp_PresetDelete, request));
}

void CNfTcpPresetManagerClient::RecallBackup(CNfCoreDescriptor& core) {
    if (!(core.flags & CNfCoreDescriptor::RecallsBackup)) return CNfPresetManager::RecallBackup(core);
    client_.SendCoreRequest(core, kNfTcpRecallBackup);
}
