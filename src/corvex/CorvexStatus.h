#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "corvex/CorvexNotices.h"
#include "corvex/CorvexOutput.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "nfprocbase/audio/NfPbAudioReport.h"
#include "platform/threads/Clock.h"

class CNfBuilder;
class CNfParameter;
struct NfRow;

// Whether the programme reaches the transmitter and, if not, why: the one text that all screens show. Updated on the
// thread of the maintenance timers.
class CCorvexStatus : private CNfParameterCallback {
public:
    explicit CCorvexStatus(CCorvexNotices::Clock clock = platform::MonotonicUs)
        : compositeNotices_(clock), deviceNotices_(clock) {}

    struct Figures {
        bool isAudioExpected = true;   // a device is chosen, and the computer does not sleep
        CNfPbAudioReport device;       // the master device, which drives the processing
        bool hasSoundCard = true;      // false: none was found, and the simulated device stands in
        bool lacksPriority = false;    // the system has refused it to threads, so others may hold up the audio
        bool hasGenerator = true;      // it could be made at the start
        bool isRateWrong = false;      // the device's rate is not the one that the generator was set up for
        int programmeRateHz = 48000;   // by the device's clock; 0 when it has none
        int64_t frames = 0;            // of programme that went through
        int64_t compositeSamples = 0;  // that the generator has delivered
        int lateBlocks = 0;
        double latencyMs = 0;        // from the input to the outputs
        double powerDbr = 0;         // of the composite
        bool hasOtherWays = false;   // out of the engine than the sound device
        std::string otherSource;     // that is sent in place of the composite; empty when none is
        bool isOtherSilent = false;  // not even a pilot comes from it
        // Of the programme in the composite.
        CCorvexOutput::Levels levels{};
        float loudnessLufs = 0;  // of the last 3 s, as listeners get them
        int silenceLimitS = 0;   // after which the operator wants something else to play; 0: never
    };

    // Each declares into the builder's current core. Call all of them before the first Update.
    void Declare(CNfBuilder& tree, bool hasConsole);  // a group of its own
    void DeclareSystemInfo(CNfBuilder& tree);
    void DeclareIoStatus(CNfBuilder& tree);

    void Update(const Figures& figures, platform::TickMs now);
    bool IsClockWrong() const { return isClockWrong_; }  // the device has another rate than it had at its start
    bool HasProgramme() const { return hasProgramme_; }  // blocks have come within the last second
    std::string GetOffAirText() const;                   // empty while the programme reaches the transmitter
    std::vector<CNfParameter*> GetMainItems() const { return {device_, latency_, composite_, power_}; }
    std::string Describe() const;  // in a line, for the administrator of the computer

private:
    enum class Composite {
        Whole,
        Resting,
        Test,
        NoGenerator,
        NoSoundCard,
        NoAudio,
        GeneratorStopped,
        WrongRate,
        WrongClock,
        MonoOnly,
        NoOutput,
        MissingOutput,
        OtherSource,
        OtherIsSilent,
        Muted,
        TurnedDown,
        Silent
    };
    struct Moment {
        int64_t frames;
        platform::TickMs time;
    };

    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}
    const char* GetCallbackName() override { return "CCorvexStatus"; }
    CNfParameter* DeclareReadout(CNfBuilder& tree, const NfRow& row);
    Composite Judge(const Figures& figures, double measuredRateHz, platform::TickMs now);
    Composite FindLoss(const Figures& figures, platform::TickMs now);
    void ShowComposite(Composite state, const Figures& figures);
    void ShowDevice(const CNfPbAudioReport& device, bool lacksPriority);
    double MeasureRate(int64_t frames, platform::TickMs now);

    // Owned by the tree.
    CNfParameter *device_ = nullptr, *latency_ = nullptr, *composite_ = nullptr, *power_ = nullptr, *rate_ = nullptr;
    CNfParameter* alarm_ = nullptr;

    bool isFirstUpdate_ = true, hasProgramme_ = false;
    bool wasSent_ = false;  // the composite, to an output of a real sound device
    int64_t frames_ = 0, compositeSamples_ = 0;
    platform::TickMs blockTime_ = 0, returnTime_ = 0;  // of the last block, and of the first one after a break
    // When programme last lasted, when the composite last advanced, or no audio was expected.
    platform::TickMs programmeTime_ = 0, compositeTime_ = 0;
    bool isDead_ = false;                                  // no programme has lasted for a while
    platform::TickMs soundTime_ = 0, otherSoundTime_ = 0;  // when programme and other source were last heard
    int dropouts_ = 0, deviceRateHz_ = 0;
    bool isClockWrong_ = false;       // longer than lost blocks explain
    platform::TickMs clockTime_ = 0;  // when the measured rate was last right, or blocks were lost
    std::deque<Moment> moments_;      // of the last 10 s

    CCorvexNotices compositeNotices_, deviceNotices_;
    Composite toldState_ = Composite::Whole;
    std::string toldDevice_;
};
