#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "nftcp/client/NfTcpClientService.h"
#include "nftcp/client/NfTcpClockSync.h"
#include "nftcp/client/NfTcpConnectInfo.h"
#include "nftcp/client/status/NfTcpClientStatus.h"
#include "nftcp/client/status/NfTcpLinkStatistics.h"
#include "nftcp/client/tree/NfTcpClientUpdates.h"
#include "nftcp/client/tree/NfTcpMirror.h"
#include "nftcp/protocol/NfTcpCompression.h"
#include "nftcp/protocol/files/NfTcpFileRecv.h"
#include "nftcp/protocol/files/NfTcpFileSend.h"
#include "nftcp/protocol/files/NfTcpFileTransfer.h"

class CNfTcpClientThread;

// An engine's tree in another program. Pages work on it as they would on the engine's own: what they change goes to the
// engine, and what changes there arrives here, on the threads of the link.
//
//     CNfTcpClient client;
//     client.SetCallback(&owner);
//     client.Connect({.host = "10.0.0.5", .password = password});
//     while (IsUnderWay(client.CheckHandshakeTimeout())) SleepMs(50);
//
// It never connects again by itself. After a loss the tree stays as it was until the next Connect.
class CNfTcpClient : public CNfTcpMirror, public CNfTcpClientInterface {
public:
    CNfTcpClient();
    ~CNfTcpClient() override;

    // --- The owner's thread ----------------------------------------------------------------------------------------
    // These three before the first Connect.
    void SetCallback(CNfTcpClient_callback* callback) { status_.SetCallback(callback); }
    void AddService(std::unique_ptr<CNfTcpClientService> service);
    void LoadSettings(CVirtualPreset_SectionContainer& settings);

    // Returns at once. It empties the tree, so whatever showed the old one must be gone.
    bool Connect(const CNfTcpConnectInfo& info);
    // The state; a handshake in which nothing has arrived for 30 s fails here.
    NfTcpLinkState CheckHandshakeTimeout();
    void Close();  // returns when the threads of the link have ended

    // --- Any thread ------------------------------------------------------------------------------------------------
    NfTcpLinkState GetState() const { return status_.GetState(); }
    NfTcpLinkError GetErrorCode() const { return status_.GetError(); }
    std::string GetErrorText() const { return status_.GetErrorText(); }
    const CNfTcpConnectInfo& GetConnectInfo() const { return info_; }
    int GetMeterAckThreshold() const { return meterAckThreshold_; }

    // For the parts of the link. Fail ends it and answers false; a failure to inflate or deflate has done so too.
    bool Fail(NfTcpLinkError error, const std::string& text);
    std::optional<CNfTcpCompression::Bytes> InflatePayload(std::span<const uint8_t> data);
    std::optional<CNfTcpCompression::Bytes> DeflatePayload(std::span<const uint8_t> data);
    bool SendAfterChanges(SimpleComm::CPackage package);  // does not overtake values that wait to be sent
    void SendCoreRequest(const CNfCoreDescriptor& core, NfTcpCoreRequest request);
    void SetSilent(bool isSilent);  // the engine answers no more, or does again

    // CNfTcpClientInterface
    bool SendFile(CNfTcpOutgoingFile file, std::string& error) override;
    bool SendPackage(SimpleComm::CPackage package) override;
    int GetLinkRate() const override { return linkRate_; }
    void AddPackageHandler(CNfTcpPackageHandler* handler) override { handlers_.Add(handler); }
    void RemovePackageHandler(CNfTcpPackageHandler* handler) override { handlers_.Remove(handler); }
    void AddFileCallback(CNfTcpFile_Callback* callback) override { fileCallbacks_.AddCallback(callback); }
    void RemoveFileCallback(CNfTcpFile_Callback* callback) override { fileCallbacks_.RemoveCallback(callback); }
    int GetRoundTripMs() const override { return clock_.GetRoundTripMs(); }
    int GetAccessLevel() const override { return accessLevel_; }

    // CNfObjectServer
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    bool IsRemoteHost() override;
    void OnCoreDescriptorChanged(CNfCoreDescriptor* core) override { SendCoreRequest(*core, kNfTcpPresetApplied); }
    CNfFileTransfer* GetFileTransfer() override { return &fileTransfer_; }
    void AddLocalParameters() override { statistics_.Declare(*this, info_.statisticsVisible); }
    void OnVisWatched(CNfVis* vis, CNfVisClient* watcher) override;
    void OnVisUnwatched(CNfVis* vis, CNfVisClient* watcher) override;
    CNfParameter* GetAudioBufferParameter() override;
    int GetAudioBufferMs() override;

    // --- Idle: no program switches these on ---
    // The answers go to the callback. A step adds the number in the text to the raw value of a slider.
    void RequestParameterByName(const std::string& key, int requestId);
    void SetParameterByName(const std::string& key, const std::string& text, int requestId, bool isStep = false);

private:
    friend class CNfTcpClientThread;  // the life of one connection

    std::shared_ptr<CNfTcpClientThread> GetConnection();
    void ReleaseTree();
    void SendRequest(NfTcpRequestCode code, const std::string& key, int requestId, const std::string* text);

    // Receive thread. Each answers whether the link lives on.
    bool BuildTree(std::span<const uint8_t> snapshot, bool isCompressed);
    bool HandleTreePackage(const SimpleComm::CPackage& package);
    bool OnPresetListUpdate(const SimpleComm::CPackage& package);
    bool OnParameterReply(const SimpleComm::CPackage& package);

    CNfTcpConnectInfo info_;
    CNfTcpClientStatus status_{*this};
    CNfTcpLinkStatistics statistics_;
    CNfTcpClockSync clock_;
    CNfTcpCompression compression_;
    CNfTcpClientUpdates updates_{*this, *this};
    std::atomic<bool> isSilent_{false};
    std::atomic<int> accessLevel_{0}, linkRate_{0}, meterAckThreshold_{kNfTcpMeterAckThreshold};

    CNfTcpPackageHandlerList handlers_;
    CNfTcpFileCallbackManager fileCallbacks_;
    CNfTcpFileSend fileSend_{*this};
    CNfTcpFileRecv fileRecv_{fileCallbacks_};
    CNfTcpFileTransfer fileTransfer_{*this, *this};
    CNfTcpClientServices services_;

    std::mutex connectionLock_;  // of the pointer
    std::shared_ptr<CNfTcpClientThread> connection_;
};

inline bool IsUnderWay(NfTcpLinkState state) {
    return state == NfTcpLinkState::Connecting || state == NfTcpLinkState::Handshaking ||
           state == NfTcpLinkState::Listening;
}
