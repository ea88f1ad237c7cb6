#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "corvex/CorvexAudioSets.h"
#include "corvex/CorvexOutput.h"
#include "corvex/CorvexStatus.h"
#include "corvex/ListenerLimiter.h"
#include "corvex/LocalProcessor.h"
#include "corvex/composite/CompositeRoad.h"
#include "corvex/input/CorvexInput.h"
#include "nfprocbase/NfPbProcInst.h"

class CNfBuilder;
class CNfParameter;
class CNfPbAudioList;

// The engine's processing: programme in, processed programme and FM composite out.
//
//     input       -> local processor -> output level -> composite's road -> composite level    -> MPX outputs
//                                                                        -> listeners' limiter -> processed output
//
// Nothing clamps the programme before the generator: the final clipper needs its peaks as they are.
class CCorvexInst : public CNfPbProcInst {
public:
    void SetChannels(CNfPbAudioList& list);  // before audio runs
    struct Setup {
        int sampleRate = 48000;    // of the programme, Hz
        int webPort = 0;           // of this engine's own pages
        bool pinsThreads = false;  // the generator gets cores 2 and 3
        bool hasConsole = false;   // somebody reads what the engine prints
        std::string homeFolder;    // ends with a separator
    };
    bool OnInitFramework(CNfBuilder& tree, const Setup& setup, std::string& errorText);
    void StartThreads();  // once the settings are loaded
    void SetWebPort(int port) { road_.SetWebPort(port); }

    std::string GetInstName() const override { return "Corvex"; }
    int GetRate() const override { return sampleRate_; }
    void ProcessBlock(int32_t* const* rows, int frames) override;
    void OnBlockEnd();                         // on the same thread, when the block is done
    void OnDeviceRestart(CNfPbAudio& device);  // while it rests

    // Maintenance timers.
    void UpdateStatus(bool isAudioExpected);  // every 250 ms
    void OnSecond();
    CCorvexStatus& GetStatus() { return status_; }
    std::vector<CNfParameter*> GetMainStatusItems() const;
    // The sound card has moved between the 48 and 44.1 kHz families; the composite is silent until the engine restarts.
    bool NeedsRestart() const;

    void RequestStop();  // outputs are silent from now on; waits for nothing
    void OnShutdown();   // audio has stopped

private:
    struct Output {
        size_t row;
        int rateShift;
        int source;  // a COutputRing::Row; -1: silence
    };

    void DeclareInputOutput(CNfBuilder& tree, const Setup& setup);
    void DeclareLocalProcessor(CNfBuilder& tree, const Setup& setup);
    void TakeInput(int32_t* const* rows, int32_t* const* programme, int frames);
    void FollowSettings(platform::TickMs now);
    void WriteOutputs(int32_t* const* rows, const int32_t* const* sources, int frames) const;
    double GetLatencyMs() const;

    // Rows of the device's blocks: the first channel of each set.
    struct {
        size_t input1 = 0, input2 = 0;
    } rowOf_;
    std::vector<Output> outputs_;
    const CNfPbAudio* device_ = nullptr;  // the master
    std::atomic<int> sampleRate_{48000};
    std::atomic<int> foreignRate_{0};  // of the programme that the device gives, while that is not ours
    std::atomic<bool> isStopping_{false};

    CCorvexInput input_;
    CLocalProcessor processor_;
    CCorvexOutput output_;
    CCompositeRoad road_;
    CListenerLimiter processedLimiter_;
    CCorvexAudioSets audioSets_;
    CCorvexStatus status_;

    std::atomic<bool> deviceWaits_{false};  // it has no clock and takes its blocks when they are complete
    std::atomic<int64_t> frames_{0};
};
