#pragma once

#include "aoip/channels/SxSendChannelNf.h"
#include "newframeworklib/audio/NfAudioClient.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"

namespace aoip {

// Feeds a send channel from an audio set, at the channel's send level. It listens only while the channel sends, so a
// set that has to decode costs nothing otherwise.
class CSonaplexPpSend final : public CNfAudioClient, private CNfParameterCallback {
public:
    CSonaplexPpSend(CSxSendChannelNf& channel, CNfAudioSet& source);
    ~CSonaplexPpSend() override { Stop(); }

    void SetLevelOverride(float db);  // before Init: a fixed level, and no parameter
    void Init();                      // before the channel's controls are created
    void Maintenance();               // every 200 ms
    void Stop() { Disconnect(); }

    float GetLevelDb() const;

private:
    void OnAudio(const int32_t* const* buffers, int channels, int frames) override;
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;

    CSxSendChannelNf& channel_;
    CNfAudioSet& source_;
    std::optional<float> overrideDb_;
    CNfParameter* level_ = nullptr;  // the tree's
    CDitheredVolumeControl volume_;
    CChannelRows rows_;
    bool wasActive_ = false;
    int settlingTicks_ = 0;
};

}  // namespace aoip
