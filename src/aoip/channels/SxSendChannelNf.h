#pragma once

#include "aoip/channels/base/SdpTransfer.h"
#include "aoip/channels/base/SxChNfBase.h"
#include "aoip/texts/SendTexts.h"
#include "aoip/wire/Sdp.h"
#include "nfcommonlib/data/buffers/StateHold.h"

namespace aoip {

struct SxSendChannelSettings : SxManagerSettings, SxSendIdleSettings {
    int clockTickMs = 2;  // the low-latency modes need 1
};

// A sender with its page.
class CSxSendChannelNf final : public CSxChNfBase, public SxSendChannelIdleOptions {
public:
    // The owner's, before the manager's Init.
    int fifoMax = 60;  // raw

    // The manager's. It fills in what an SDP says of the machine: session number, host name and clock.
    void Init(const SxSendChannelSettings& settings, std::function<SxSdpOffer()> describeHost);
    void CreateControls();
    void ApplyEdit() override;
    void UpdateStatus();  // every 250 ms
    void RefreshSdp() { currentSdp_->SetValueText(this, GetSdp()); }
    void Stop();  // while the tree is still there
    CSxSend& GetSender() { return *sender_; }

    // The audio thread, with at most CSxGainAndPeak::kMaxFrames. The rows as they were sent.
    const int32_t* const* FeedAudio(const int32_t* const* rows, int frames);

    bool IsActive() const { return GetDestAddress() != 0 && IsRtpEnabled(); }
    void RestartStream() { sender_->RestartStream(); }
    std::string GetSdp();
    CNfParameter* GetLevelReadout() const { return levelReadout_; }  // the owner sets it; null without

    bool IsInput() const override { return false; }
    int GetPayloadType() const override { return sender_->GetPayloadType(); }
    void SetEmphasis(int microseconds) override;
    std::string GetLabel() const override { return GetTextOrTitle(*label_, kLabelLength); }
    void SetLabel(const std::string& label) override { label_->SetText(label.substr(0, kLabelLength)); }
    uint32_t GetDestAddress() const override { return sender_->GetDestination().ip; }
    int GetDestPort() const override { return sender_->GetDestination().port; }
    void SetDestination(const EndpointPair& destination) override;
    bool IsRtpEnabled() const override { return enable_->GetValue() != 0; }
    void SetRtpEnabled(bool on) override { enable_->SetRaw(on); }
    bool SetPacketSize(int samples) override;
    int GetPacketSize() const override { return streamMode_->GetValue(); }
    const char* GetCallbackName() override { return "CSxSendChannelNf"; }

private:
    static constexpr int kLabelLength = 10;
    enum OwnId : int { kEnableId = kFirstOwnId, kStreamModeId, kSilenceId, kFifoId, kPayloadTypeId };

    void CreateEnable(const CChannelPage& page);
    void CreateStreamMode(const CChannelPage& page);
    void CreateTuning(const CChannelPage& page);
    void ApplyChannel() override;
    void ResetStatistics() override { RestartStream(); }
    void OnValue(CNfParameter& parameter) override;
    void OnCommand(CNfParameter& /*command*/) override {}
    void OverridePayloadType(const std::string& text);
    bool IsClipping();

    SxSendChannelSettings settings_;
    SendLineOptions lineOptions_;
    std::function<SxSdpOffer()> describeHost_;
    std::unique_ptr<CSxSend> sender_;
    CSxSDP_SendNf download_;
    CNfParameter *label_ = nullptr, *enable_ = nullptr, *streamMode_ = nullptr, *currentSdp_ = nullptr;
    CNfParameter* levelReadout_ = nullptr;
    CStateHold clipping_{kProblemShownMs};  // of the status timer

    CSimpleMutex mutex_{"CSxSendChannelNf::mutex"};  // guards the rest; no parameter is set under it
    SxSdpOffer lastOffer_;
    int sdpVersion_ = 0;
};

}  // namespace aoip
