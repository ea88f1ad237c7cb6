#pragma once

#include <string>

#include "aoip/channels/base/SxGainAndPeak.h"
#include "aoip/wire/StreamAddress.h"

namespace aoip {

class CSxChBase;
struct SxRecvStatus;

// For an owner whose own gain stage stands in for a channel's.
class CSxGainHook {
public:
    virtual bool IsActive(const CSxChBase& channel) = 0;
    virtual float GetGainDb(const CSxChBase& channel) = 0;
    virtual bool SetGainDb(const CSxChBase& channel, float db) = 0;

protected:
    ~CSxGainHook() = default;
};

// A channel of either direction, as routing controllers see it. What a direction does not have does nothing. Any
// thread but an audio thread may call it.
class CSxChBase {
public:
    virtual ~CSxChBase() = default;

    virtual bool IsInput() const = 0;
    virtual int GetStreamKind() const = 0;
    virtual int GetChannelCount() const { return StreamKindChannels(GetStreamKind()); }
    virtual int GetSampleRate() const = 0;  // on the engine's side
    virtual int GetPayloadType() const = 0;
    virtual void SetEmphasis(int microseconds) { emphasisUs_ = microseconds; }  // of a composite; 0: none
    virtual int GetEmphasis() const { return emphasisUs_; }
    virtual std::string GetName() const = 0;
    virtual void SetName(const std::string& /*name*/) {}

    // Inputs.
    virtual float GetFifoBufferMs() const { return 0; }
    virtual bool SetFifoBufferMs(float /*ms*/) { return false; }
    virtual SxStreamAddress GetStreamAddress() const { return {}; }
    virtual void TakeStreamAddress(const SxStreamAddress& /*address*/) {}
    virtual bool GetLastStatus(SxRecvStatus& /*status*/) const { return false; }

    // Outputs.
    virtual std::string GetLabel() const { return ""; }
    virtual void SetLabel(const std::string& /*label*/) {}
    virtual uint32_t GetDestAddress() const { return 0; }
    virtual int GetDestPort() const { return 0; }
    virtual void SetDestination(const EndpointPair& /*destination*/) {}
    virtual bool IsRtpEnabled() const { return false; }
    virtual void SetRtpEnabled(bool /*on*/) {}
    virtual bool SetPacketSize(int /*samples*/) { return false; }
    virtual int GetPacketSize() const { return 0; }

    bool HasGain() const { return IsHooked() || gainEnabled; }
    float GetGainDb() const { return IsHooked() ? gainHook->GetGainDb(*this) : gainAndPeak_.GetGainDb(); }
    virtual bool SetGainDb(float db) {
        if (IsHooked()) return gainHook->SetGainDb(*this, db);
        if (gainEnabled) gainAndPeak_.SetGainDb(db);
        return gainEnabled;
    }
    float GetPeakDb(int channel) { return gainAndPeak_.GetPeakDb(channel, false); }

    // The owner's, before the manager's Init.
    bool gainEnabled = true;

    // --- Idle: no program sets these, so their defaults hold ---
    bool meteringEnabled = true;
    std::vector<int32_t> peakOverrides;
    int channelStride = 1;
    CSxGainHook* gainHook = nullptr;

protected:
    void ConfigureGainAndPeak() {
        gainAndPeak_.Configure({.channels = GetChannelCount(),
                                .sampleRate = GetSampleRate(),
                                .hasGain = gainEnabled,
                                .hasMeters = meteringEnabled,
                                .stride = channelStride,
                                .peakOverrides = peakOverrides});
    }

    CSxGainAndPeak gainAndPeak_;

private:
    bool IsHooked() const { return gainHook && gainHook->IsActive(*this); }

    std::atomic<int> emphasisUs_{0};
};

}  // namespace aoip
