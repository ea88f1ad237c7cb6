#pragma once

#include "aoip/channels/RecvPresets.h"
#include "aoip/channels/base/SdpTransfer.h"
#include "aoip/channels/base/SxChNfBase.h"
#include "aoip/receive/SxRecv.h"
#include "newframeworklib/holdings/NfSxSrcList.h"

namespace aoip {

struct SxRecvChannelSettings : SxManagerSettings, SxRecvIdleSettings {};

// A receiver with its page: it subscribes to what the operator types or picks, a channel number, an address or an SDP.
class CSxRecvChannelNf final : public CSxChNfBase, public SxRecvChannelIdleOptions, private CNfSxSrcListClient {
public:
    // The owner's, before the manager's Init.
    bool hasDummyLabel = false;  // keeps the columns like those of other channels
    CSxRecvPresets::Setup presets;

    // The manager's.
    void Init(const SxRecvChannelSettings& settings, platform::CEvent& readEvent);
    void CreateControls();
    void ApplyEdit() override;
    void UpdateStatus();  // every 250 ms
    void Stop();          // while the tree is still there
    CSxRecv& GetReceiver() { return receiver_; }

    // The audio thread; as CSxRecv::ReadAudio.
    bool GetAudio(int32_t* const* rows, bool keep, int frames);

    std::string GetSourceText(bool isLongForm) const;  // one line, for lists of inputs
    SxSource GetSource() const;

    bool IsInput() const override { return true; }
    int GetPayloadType() const override;
    int GetEmphasis() const override;
    float GetFifoBufferMs() const override { return static_cast<float>(fifo_->GetDisplayValue()); }
    bool SetFifoBufferMs(float ms) override;
    SxStreamAddress GetStreamAddress() const override { return receiver_.GetStream(); }
    void TakeStreamAddress(const SxStreamAddress& address) override;
    bool GetLastStatus(SxRecvStatus& status) const override;
    const char* GetCallbackName() override { return "CSxRecvChannelNf"; }

private:
    enum OwnId : int { kIgnoreTimestampsId = kFirstOwnId, kPacketBuffersId, kFifoId, kResamplerId };

    void CreatePicker(const CChannelPage& page);
    void CreateBufferControls(const CChannelPage& page);
    void ApplyChannel() override;
    void ResetStatistics() override { receiver_.ResetStats(); }
    std::string NormalisePayload(const std::string& payload) const override;
    void OnValue(CNfParameter& parameter) override;
    void OnCommand(CNfParameter& /*command*/) override {}
    void OnSxSrcListChanged(const CNfSxSrcNotification& notification) override;

    SxSource FindAdvertised(Endpoint endpoint) const;
    std::string GetAddressText() const;

    SxRecvChannelSettings settings_;
    CSxRecv receiver_;
    CSxRecvPresets presets_;
    CSxSDP_RecvNf upload_;
    CNfSxSrcList* sources_ = nullptr;  // the tree's
    CNfParameter *receivedGroup_ = nullptr, *sourceName_ = nullptr, *fifo_ = nullptr;
    std::atomic<bool> haveSourcesChanged_{false};
    bool showedNumbers_ = true;  // of the status timer

    mutable CSimpleMutex mutex_{"CSxRecvChannelNf::mutex"};  // guards the rest; no parameter is set under it
    std::string sdpName_, sdpError_;                         // of what was taken last
    int sdpEmphasisUs_ = 0;
    SxRecvStatus lastStatus_;
};

}  // namespace aoip
