#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "corvex/CorvexAudioSets.h"
#include "corvex/CorvexAutomation.h"
#include "corvex/CorvexChannels.h"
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
#include "corvex/composite/NarrowOutput.h"
#include "corvex/composite/ScaPassThrough.h"
#include "corvex/input/CorvexInput.h"
#include "corvex/input/CorvexInternalPlayback.h"
#include "corvex/input/CorvexStreams.h"
#include "corvex/input/MpxInput.h"
#include "corvex/input/network/NetworkInputs.h"
#include "nfprocbase/NfPbProcInst.h"
#include "nfprocbase/audio/NfPbMpxOut.h"

class CNfBuilder;
class CNfParameter;
class CNfPbAudioList;

// The engine's processing: programme in, processed programme and FM composite out.
//
//     input selection -> local processor -> output level -> composite road -+-> level, SCA         -> MPX outputs
//          ^                                                      ^         +-> listeners' limiter -> processed output
//          +- MPX inputs -----------------------------------------+         +-> any of these stages -> monitor outputs
//
// Nothing clamps the programme before the generator: the final clipper needs its peaks as they are.
class CCorvexInst : public CNfPbProcInst {
public:
    struct Setup {
        int sampleRate = 48000;    // of the programme, Hz
        int webPort = 0;           // of this engine's own pages
        bool pinsThreads = false;  // the generator gets cores 2 and 3
        bool hasConsole = false;   // somebody reads what the engine prints
        bool hasSoundCard = true;  // false: the simulated device stands in, since none was found
        std::string homeFolder;    // ends with a separator
        CCorvexInternalPlayback::Setup playback;
        bool hasAudioOverIp = false;
        bool hasNetworkInputs = false;
        std::function<void()> saveSettings;  // at once; from any thread
    };

    // --- Its life, in this order -------------------------------------------------------------------------------------
    void SetChannels(CNfPbAudioList& list);
    void OnInitFramework(CNfBuilder& tree, const Setup& setup);
    void StartThreads();  // once the settings are loaded
    void SetWebPort(int port) {
        road_.SetWebPort(port);
        sonaplex_.SetWebPort(port);
    }
    void RequestStop();  // outputs are silent from now on; waits for nothing
    void OnShutdown();   // audio has stopped

    // --- Audio thread ------------------------------------------------------------------------------------------------
    void ProcessBlock(int32_t* const* rows, int frames) override;
    void OnBlockEnd();                         // when the block is done
    void OnDeviceRestart(CNfPbAudio& device);  // while that thread rests

    // --- Maintenance timers ------------------------------------------------------------------------------------------
    void UpdateStatus(bool isAudioExpected);  // every 250 ms
    void UpdateLeds();                        // every 500 ms
    void OnSecond();
    // The sound card has moved between the 48 and 44.1 kHz families; the composite is silent until the engine restarts.
    bool NeedsRestart() const;

    // --- For the application -----------------------------------------------------------------------------------------
    std::string GetInstName() const override { return "Corvex"; }
    int GetRate() const override { return sampleRate_; }
    std::vector<CNfParameter*> GetMainStatusItems() const;
    CCorvexSonaplex& GetSonaplex() { return sonaplex_; }
    CCorvexInternalPlayback& GetPlayback() { return playback_; }
    CMonitorOutputs& GetMonitors() { return monitors_; }
    CCorvexStatus& GetStatus() { return status_; }
    CCorvexMonitoring& GetMonitoring() { return monitoring_; }
    CCorvexAutomation& GetAutomation() { return automation_; }
    CFrontLeds& GetLeds() { return leds_; }

private:
    // --- The parts that a block passes, in this order ----------------------------------------------------------------
    CCorvexSonaplex sonaplex_;  // audio over IP, into the engine and out of it
    std::array<CMpxInput, 2> mpxInputs_{CMpxInput(0), CMpxInput(1)};
    CCorvexInput input_;                        // chooses the programme, and what plays when that is silent:
    CCorvexStreams streams_;                    // internet streams,
    CCorvexInternalPlayback playback_{input_};  // music from the disk,
    CNetworkInputs networkInputs_;              // another engine
    CLocalProcessor processor_;                 // gain riding and multiband compression
    CCorvexOutput output_;                      // levels of programme and composite
    CCompositeRoad road_;                       // the stereo generator, and the way there and back
    CGapEdges gapEdges_;                        // keep a composite that breaks off from clicking
    CScaPassThrough sca_;                       // adds the subcarriers of a composite input
    CNarrowOutput narrowOutput_;                // minds the peaks of what a slow device leaves of it
    CNfPbMpxOut mpxOut_;                        // sends a composite input instead, if the operator wants that
    CListenerLimiter processedLimiter_;
    CMonitorOutputs monitors_;  // headphones, speaker and aux

    // --- The parts that show and steer it ----------------------------------------------------------------------------
    CCorvexAudioSets audioSets_;  // what can be listened to
    CCorvexLoudness loudness_;
    CCorvexStatus status_;
    CCorvexMonitoring monitoring_{input_};     // SNMP and the list of alarms
    CCorvexAutomation automation_{sonaplex_};  // contacts, dayparts and task scripts
    CFrontLeds leds_;

    // --- Between them ------------------------------------------------------------------------------------------------
    void DeclareInputOutput(CNfBuilder& tree, const Setup& setup);
    void DeclareOutputPage(CNfBuilder& tree);
    void DeclareNetworkInputs(CNfBuilder& tree);
    void DeclareLocalProcessor(CNfBuilder& tree, const Setup& setup);
    // The ring's rows are by COutputRing::Row, the others the device's.
    void TakeInput(int32_t* const* rows, int32_t* const* ring, int frames);
    void SendOutputs(int32_t* const* ring, int32_t* const* rows, int frames);
    void FollowClock(int deviceRateHz, platform::TickMs now);
    void FollowSettings(platform::TickMs now);
    double GetLatencyMs() const;

    CNfPbAudio* device_ = nullptr;                // the master
    const CNfParameter* silenceLimit_ = nullptr;  // of the tree
    bool hasSoundCard_ = true;                    // at the start
    int leftRateHz_ = 0;                          // the device's, when it was last restarted for a wrong clock
    platform::TickMs wrongClockTime_ = 0;
    CCorvexRows rowOf_;
    std::atomic<int> sampleRate_{48000};
    std::atomic<int> foreignRate_{0};  // of the programme that the device gives, while that is not ours
    std::atomic<bool> isStopping_{false};
    std::atomic<bool> deviceWaits_{false};  // it has no clock and takes its blocks when they are complete
    std::atomic<int64_t> frames_{0};
};
