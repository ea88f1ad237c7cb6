#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "corvex/CorvexAudioSets.h"
#include "corvex/CorvexAutomation.h"
#include "corvex/CorvexLoudness.h"
#include "corvex/CorvexMonitoring.h"
#include "corvex/CorvexOutput.h"
#include "corvex/CorvexSonaplex.h"
#include "corvex/CorvexStatus.h"
#include "corvex/ListenerLimiter.h"
#include "corvex/LocalProcessor.h"
#include "corvex/MonitorOutputs.h"
#include "corvex/appliance/FrontLeds.h"
#include "corvex/composite/CompositeRoad.h"
#include "corvex/composite/GapEdges.h"
#include "corvex/composite/ScaPassThrough.h"
#include "corvex/input/CorvexInput.h"
#include "corvex/input/CorvexInternalPlayback.h"
#include "corvex/input/CorvexStreams.h"
#include "corvex/input/Corvex_Kwl.h"
#include "corvex/input/MpxInput.h"
#include "nfprocbase/NfPbProcInst.h"
#include "nfprocbase/audio/NfPbMpxOut.h"

class CNfBuilder;
class CNfParameter;
class CNfPbAudioList;

// The engine's processing: programme in, processed programme and FM composite out.
//
//     input selection -> local processor -> output level -> composite's road -> composite level, SCA -> MPX outputs
//          ^                                                     ^           -> listeners' limiter   -> processed
//          output
//     MPX inputs ------------------------------------------------+           any of these stages     -> monitor outputs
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
        CCorvexInternalPlayback::Setup playback;
        bool hasAudioOverIp = false;
        bool hasNetworkInputs = false;
        std::function<void()> saveSettings;  // at once; from any thread
    };
    void OnInitFramework(CNfBuilder& tree, const Setup& setup);
    CMonitorOutputs& GetMonitors() { return monitors_; }
    CCorvexInternalPlayback& GetPlayback() { return playback_; }
    CCorvexSonaplex& GetSonaplex() { return sonaplex_; }
    CCorvexAutomation& GetAutomation() { return automation_; }
    CCorvexMonitoring& GetMonitoring() { return monitoring_; }
    void StartThreads();  // once the settings are loaded
    void SetWebPort(int port) {
        road_.SetWebPort(port);
        sonaplex_.SetWebPort(port);
    }

    std::string GetInstName() const override { return "Corvex"; }
    int GetRate() const override { return sampleRate_; }
    void ProcessBlock(int32_t* const* rows, int frames) override;
    void OnBlockEnd();                         // on the same thread, when the block is done
    void OnDeviceRestart(CNfPbAudio& device);  // while it rests

    // Maintenance timers.
    void UpdateStatus(bool isAudioExpected);  // every 250 ms
    void UpdateLeds();                        // every 500 ms
    void OnSecond();
    CFrontLeds& GetLeds() { return leds_; }
    CCorvexStatus& GetStatus() { return status_; }
    std::vector<CNfParameter*> GetMainStatusItems() const;
    // The sound card has moved between the 48 and 44.1 kHz families; the composite is silent until the engine restarts.
    bool NeedsRestart() const;

    void RequestStop();  // outputs are silent from now on; waits for nothing
    void OnShutdown();   // audio has stopped

private:
    struct Output {
        int row, rateShift;
    };
    // Where a block of the device has the first channel of each set.
    struct DeviceRows {
        int input1, input2, mpxInputs;
        int processed, composite, pilot;
        std::array<int, CMonitorOutputs::kCount> monitors;
    };

    void DeclareInputOutput(CNfBuilder& tree, const Setup& setup);
    void DeclareOutputPage(CNfBuilder& tree);
    void DeclareNetworkInputs(CNfBuilder& tree);
    void DeclareLocalProcessor(CNfBuilder& tree, const Setup& setup);
    // The ring's rows are by COutputRing::Row, the others the device's.
    void TakeInput(int32_t* const* rows, int32_t* const* ring, int frames);
    void SendOutputs(int32_t* const* ring, int32_t* const* rows, int frames);
    void SilenceOutputs(int32_t* const* rows, int frames) const;
    void FollowSettings(platform::TickMs now);
    double GetLatencyMs() const;

    DeviceRows rowOf_{};
    std::vector<Output> outputs_;
    const CNfPbAudio* device_ = nullptr;  // the master
    std::atomic<int> sampleRate_{48000};
    std::atomic<int> foreignRate_{0};  // of the programme that the device gives, while that is not ours
    std::atomic<bool> isStopping_{false};

    CCorvexInput input_;
    CCorvexStreams streams_;
    CCorvexInternalPlayback playback_{input_};
    std::array<CMpxInput, 2> mpxInputs_{CMpxInput(0), CMpxInput(1)};
    CCorvex_Kwl networkInputs_;
    CLocalProcessor processor_;
    CGapEdges gapEdges_;
    CCorvexOutput output_;
    CCompositeRoad road_;
    CScaPassThrough sca_;
    CNfPbMpxOut mpxOut_;
    CListenerLimiter processedLimiter_;
    CMonitorOutputs monitors_;
    CCorvexAudioSets audioSets_;
    CCorvexSonaplex sonaplex_;
    CCorvexLoudness loudness_;
    CCorvexStatus status_;
    CFrontLeds leds_;
    CCorvexAutomation automation_{sonaplex_};
    CCorvexMonitoring monitoring_{input_};

    std::atomic<bool> deviceWaits_{false};  // it has no clock and takes its blocks when they are complete
    std::atomic<int64_t> frames_{0};
};
