#pragma once

#include <cstdint>
#include <vector>

#include "nfcommonlib/data/buffers/MemoryBuffer.h"
#include "nfprocbase/audio/asio/ASIOSampleConversion.h"
#include "nfprocbase/audio/asio/MultiASIO.h"

// What the block converter needs of its device block.
class CNfPbAudioASIO_EngineCallback {
public:
    // On the driver's thread, in this order for every block. One row of 32-bit samples for each channel of the host's
    // list: reads the inputs, writes the outputs, which leave with the next block.
    virtual void OnBlockStart() {}
    virtual void ProcessBlock(int32_t* const* channels, int frames) = 0;
    virtual void OnBlockEnd() {}

    // Gains of a channel of the host's list, kUnityChannelGain = 1; outputs are never raised. On the driver's thread,
    // for every block.
    virtual int GetInputGain(int /*channel*/) const { return kUnityChannelGain; }
    virtual int GetOutputGain(int /*channel*/) const { return kUnityChannelGain; }

    // The driver's notices, as platform::ISoundDriverCallback has them. May run on the driver's thread.
    virtual void OnSampleRateChanged(double /*rate*/) {}
    virtual void OnResetRequest() {}
    virtual void OnResyncRequest() {}

    // On the control thread. The first two are those requests once more, for the log.
    virtual void OnResetNotice() {}
    virtual void OnResyncNotice() {}
    virtual void OnDryRunBegin(int /*samples*/) {}
    virtual void OnDryRunEnd() {}

protected:
    ~CNfPbAudioASIO_EngineCallback() = default;
};

// Converts between the driver's buffers and the 32-bit channel buffers of a device block. Outputs are copied before the
// block is processed, so the device path adds exactly one device block to the driver's own latencies, and the
// processing has a whole block of time.
class CNfPbAudioASIO_Engine : public CMultiASIO_V2 {
public:
    explicit CNfPbAudioASIO_Engine(CNfPbAudioASIO_EngineCallback& callback) : callback_(callback) {}
    ~CNfPbAudioASIO_Engine() override { UninitASIO(); }

    // Before InitASIO.
    void Set24BitScale(bool on) { scale_ = on ? ChannelScale::Bits24 : ChannelScale::Bits16; }
    void SetOversampling(int factor) { oversampling_ = factor; }  // of the fastest channel against the device

private:
    void OnBlock(const platform::SoundTimeInfo& time, int index) override;
    bool AllocBuffers(int maxFrames, int channels) override;
    void OnSampleRateChanged(double rate) override;
    void OnResetRequest() override;
    void OnResyncRequest() override;
    void OnResetNotice() override { callback_.OnResetNotice(); }
    void OnResyncNotice() override { callback_.OnResyncNotice(); }
    void OnDryRunBegin() override { callback_.OnDryRunBegin(GetDryRunSamples()); }
    void OnDryRunEnd() override { callback_.OnDryRunEnd(); }

    void ConvertInputs(int half, int frames);
    void ConvertOutputs(int half, int frames);

    CNfPbAudioASIO_EngineCallback& callback_;
    ChannelScale scale_ = ChannelScale::Bits16;
    int oversampling_ = 1;
    CMemoryBufferSet buffers_;
    std::vector<int32_t*> channels_;   // rows of buffers_
    std::vector<int32_t> rampStates_;  // output gain of each channel as it is now
    uint32_t ditherSeed_ = 1;
};
