#include "nftcp/client/NfTcpClient.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/wire/NfHoldingsForm.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "nfcommonlib/data/encodings/Compression.h"
#include "nfcommonlib/net/packages/PackageReader.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nftcp/client/NfTcpClientThread.h"
#include "nftcp/client/audio/NfTcpAudioClient.h"
#include "nftcp/client/tree/NfTcpPresetManagerClient.h"
#include "nftcp/client/tree/NfTcpSnapshotReader.h"
#include "nftcp/client/vis/NfTcpVisClientService.h"

using SimpleComm::CPackage;

CNfTcpClient::CNfTcpClient() : compression_(ZlibUtility::kDefaultMaxOutput) {
    handlers_.Add(&fileSend_);
    handlers_.Add(&fileRecv_);
    fileTransfer_.Init();
    AddService(std::make_unique<CNfTcpVisClientService>(*this));
    AddService(std::make_unique<CNfTcpAudioClient>(*this));
}

CNfTcpClient::~CNfTcpClient() {
    Close();
    ReleaseTree();
    fileTransfer_.Shutdown();
}

// --- Life ------------------------------------------------------------------------------------------------------------

void CNfTcpClient::AddService(std::unique_ptr<CNfTcpClientService> service) {
    handlers_.Add(services_.emplace_back(std::move(service)).get());
}

void CNfTcpClient::LoadSettings(CVirtualPreset_SectionContainer& settings) {
    for (const auto& service : services_) service->LoadSettings(settings);
}

bool CNfTcpClient::Connect(const CNfTcpConnectInfo& info) {
    Close();
    ReleaseTree();
    info_ = info;
    status_.Begin(info_.listen ? NfTcpLinkState::Listening : NfTcpLinkState::Connecting);
    const auto connection = std::make_shared<CNfTcpClientThread>(*this);
    {
        const std::lock_guard guard(connectionLock_);
        connection_ = connection;
    }
    const bool isStarted = connection->StartSendThread() && connection->StartSimpleThread();
    return isStarted || Fail(NfTcpLinkError::NoConnection, "Connection Failed");
}

void CNfTcpClient::Close() {
    const auto connection = GetConnection();
    if (!connection) return;
    connection->Stop();
    status_.End();
}

void CNfTcpClient::ReleaseTree() {
    for (const auto& service : services_) service->ReleaseTree();
    statistics_.Reset();
    updates_.Reset();
    fileSend_.OnLinkClosed(*this);  // files that were started after the link had ended
    Clear();
    clock_.Reset();
    compression_.SetOn(false);
    isSilent_ = false;
    accessLevel_ = linkRate_ = 0;
    meterAckThreshold_ = kNfTcpMeterAckThreshold;
}

NfTcpLinkState CNfTcpClient::CheckHandshakeTimeout() {
    const auto connection = GetConnection();
    if (GetState() == NfTcpLinkState::Handshaking && connection->HasHandshakeStalled()) {
        Fail(NfTcpLinkError::Timeout, "Timeout during handshaking");
    }
    return GetState();
}

bool CNfTcpClient::Fail(NfTcpLinkError error, const std::string& text) {
    status_.Fail(error, text);
    if (const auto connection = GetConnection()) connection->RequestStop();
    return false;
}

std::shared_ptr<CNfTcpClientThread> CNfTcpClient::GetConnection() {
    const std::lock_guard guard(connectionLock_);
    return connection_;
}

// --- Sending ---------------------------------------------------------------------------------------------------------

bool CNfTcpClient::SendPackage(CPackage package) {
    const auto connection = GetConnection();
    if (!connection || GetState() == NfTcpLinkState::Failed) return false;
    statistics_.CountSent(package.GetPayloadSize());
    if (!NfTcpIsFlooded(*connection) && connection->sendPackage(std::move(package))) return true;
    connection->RequestStop();
    return false;
}

bool CNfTcpClient::SendAfterChanges(CPackage package) {
    updates_.Flush();
    return SendPackage(std::move(package));
}

bool CNfTcpClient::SendFile(CNfTcpOutgoingFile file, std::string& error) {
    return fileSend_.SendFile(std::move(file), error);
}

void CNfTcpClient::SetSilent(bool isSilent) {
    if (isSilent_.exchange(isSilent) == isSilent) return;
    DebugPrintf(isSilent ? "NO ANSWER\n" : "ANSWERS AGAIN\n");
    statistics_.ShowNoAnswer(isSilent ? "No answer from " + GetProductInfo().hostName : "");
    // A preset's name is saved, and is no read-out: grey, it would lock the preset pages.
    ForEachParameter([=](CNfParameter& parameter) {
        const bool isReadout = parameter.controlType == nftext && parameter.Has(NfFlag::NoSave);
        if (isReadout) parameter.SetForcedGray(isSilent);
    });
    if (!isSilent) return;
    for (const auto& service : services_) service->OnSilence();
}

std::optional<CNfTcpCompression::Bytes> CNfTcpClient::InflatePayload(std::span<const uint8_t> data) {
    auto inflated = compression_.Unpack(data);
    if (!inflated) Fail(NfTcpLinkError::Protocol, "Inflation CRC error");
    return inflated;
}

std::optional<CNfTcpCompression::Bytes> CNfTcpClient::DeflatePayload(std::span<const uint8_t> data) {
    auto deflated = compression_.Pack(data);
    if (!deflated) Fail(NfTcpLinkError::Protocol, "Deflation CRC error");
    return deflated;
}

void CNfTcpClient::SendCoreRequest(const CNfCoreDescriptor& core, NfTcpCoreRequest request) {
    CPackage package(eNfTcp_CoreDescriptorRequest);
    package.AppendByte(request);
    package.AppendU32(static_cast<uint32_t>(core.GetInstance()));
    package.AppendU32(static_cast<uint32_t>(core.GetCore()));
    SendAfterChanges(std::move(package));
}

void CNfTcpClient::RequestParameterByName(const std::string& key, int requestId) {
    SendRequest(kNfTcpGet, key, requestId, nullptr);
}

void CNfTcpClient::SetParameterByName(const std::string& key, const std::string& text, int requestId, bool isStep) {
    SendRequest(isStep ? kNfTcpStep : kNfTcpSet, key, requestId, &text);
}

void CNfTcpClient::SendRequest(NfTcpRequestCode code, const std::string& key, int requestId, const std::string* text) {
    CSerialize request;
    request.AddString(NfTcpRequestTag::Name, key);
    request.AddInt32(NfTcpRequestTag::Code, code);
    request.AddInt32(NfTcpRequestTag::Id, requestId);
    if (text) request.AddString(NfTcpRequestTag::Value, *text);
    SendAfterChanges(NfTcpPackage(eNfTcp_ParameterRequest, request));
}

// --- The tree's hooks ------------------------------------------------------------------------------------------------

void CNfTcpClient::NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) {
    if (IsComplete()) updates_.OnParameterChanged(source, parameter, kind, data);
}

bool CNfTcpClient::IsRemoteHost() {
    return !info_.frontPanel && info_.host != kNfTcpLocalHost && !EqualNoCase(info_.host, "localhost");
}

void CNfTcpClient::OnVisWatched(CNfVis* vis, CNfVisClient* watcher) {
    for (const auto& service : services_) service->OnVisWatched(vis, watcher);
}

void CNfTcpClient::OnVisUnwatched(CNfVis* vis, CNfVisClient* watcher) {
    for (const auto& service : services_) service->OnVisUnwatched(vis, watcher);
}

CNfParameter* CNfTcpClient::GetAudioBufferParameter() {
    for (const auto& service : services_) {
        if (CNfParameter* const parameter = service->GetAudioBufferParameter()) return parameter;
    }
    return nullptr;
}

int CNfTcpClient::GetAudioBufferMs() {
    constexpr int kMsPerStep = 25;
    const CNfParameter* const parameter = GetAudioBufferParameter();
    return parameter ? parameter->GetValue() * kMsPerStep : 0;
}

// --- Receiving -------------------------------------------------------------------------------------------------------

bool CNfTcpClient::BuildTree(std::span<const uint8_t> payload, bool isCompressed) {
    compression_.SetOn(isCompressed);
    const auto snapshot = InflatePayload(payload);
    if (!snapshot) return false;
    CNfTcpSnapshotReader reader(
        *this, [this] { return std::make_unique<CNfTcpPresetManagerClient>(*this); }, services_);
    if (!(info_.compatibilityTest ? reader.ReadHandshakeFixedOrder(*snapshot) : reader.ReadHandshake(*snapshot))) {
        Fail(NfTcpLinkError::Protocol, reader.GetError());
        return Fail(NfTcpLinkError::Protocol, isCompressed ? "Error analyzing compressed handshake package"
                                                           : "Error analyzing uncompressed handshake package");
    }
    if (!info_.compatibilityTest) SendPackage(CPackage(eNfTcp_HandshakeDone));
    if (GetProductInfo().parameterCount != GetParameterCount()) {
        return Fail(NfTcpLinkError::Protocol, "Object Count Consistency Error");
    }
    accessLevel_ = reader.GetAccessLevel();
    Complete(accessLevel_);
    statistics_.Open();
    for (const auto& service : services_) service->OnTreeComplete();
    status_.GetCallback().OnTreeReady(*this, GetProductInfo());
    return true;
}

bool CNfTcpClient::HandleTreePackage(const CPackage& package) {
    switch (package.type) {
        case eNfTcp_ParameterText:
        case eNfTcp_ParameterTitle:
        case eNfTcp_ParameterColour:
        case eNfTcp_ParameterFlag:
        case eNfTcp_ParameterBytes:
        case eNfTcp_ParameterValue:
        case eNfTcp_ParameterFull:
            return updates_.OnParameterUpdate(package) || Fail(NfTcpLinkError::Protocol, "Update Parameter Error");
        case eNfTcp_TitleUpdate:
            updates_.OnTitleUpdate(package);
            return true;
        case eNfTcp_PresetListUpdate:
            return OnPresetListUpdate(package);
        case eNfTcp_ParameterReply:
            return OnParameterReply(package);
        case eNfTcp_SxSrcListUpdate:
            return NfApplySourceListChange(package.GetPayload(), *this) ||
                   Fail(NfTcpLinkError::Protocol, "SonaplexSrcList Update serialization Error");
        default:
            return true;
    }
}

bool CNfTcpClient::OnPresetListUpdate(const CPackage& package) {
    SimpleComm::CPackageReader reader(package);
    CNfPresetManager* const manager = GetPresetManagers().GetItem(static_cast<int>(reader.ReadU32()));
    if (!manager) return Fail(NfTcpLinkError::Protocol, "Preset List Update Error");
    const auto form = InflatePayload(reader.GetCurrent());
    if (!form) return Fail(NfTcpLinkError::Protocol, "Error inflating preset list update");
    // Pages read all but the list without a lock, so nothing else is taken over.
    CNfPresetManager update;
    if (!NfRead(form->data(), static_cast<int>(form->size()), update)) {
        return Fail(NfTcpLinkError::Protocol, "Preset List Update Error");
    }
    manager->SetEntries(update.GetEntries());
    manager->Notify(nullptr, CNfPresetManagerCallback::ListChanged);
    return true;
}

bool CNfTcpClient::OnParameterReply(const CPackage& package) {
    int code = 0, id = 0, status = 0;
    std::string key, text;
    const bool isSound = NfForEachItem(package.GetPayload(), [&](const CSerialize& in) {
        NfTakeItem(in, NfTcpRequestTag::Code, code);
        NfTakeItem(in, NfTcpRequestTag::Id, id);
        NfTakeItem(in, NfTcpRequestTag::Status, status);
        NfTakeItem(in, NfTcpRequestTag::Name, key);
        NfTakeItem(in, NfTcpRequestTag::Value, text);
        return true;
    });
    if (isSound && code == kNfTcpGetAnswer) status_.GetCallback().OnGetAnswer(status, id, key, text);
    if (isSound && code == kNfTcpSetAnswer) status_.GetCallback().OnSetAnswer(status, id, key);
    return isSound;
}
