#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include "platform/sound/SoundDriver.h"

// The far side of the sound driver "Simulated Audio": a device with a clock and a thread of its own that runs on any
// machine. What it hears and where its outputs go is the business of a higher library; without one it hears silence.
namespace platform {

inline constexpr char kSimulatedSoundName[] = "Simulated Audio";

struct SimulatedSoundSettings {
    double sampleRate = 192000;  // Hz
    int bufferFrames = 1024;
    int inputCount = 10, outputCount = 10;
    SoundSampleType sampleType = SoundSampleType::Int32;
    bool freeRunning = false;  // blocks follow each other without a clock

    // Trouble that the device makes by itself.
    double clockErrorPpm = 0;                             // above 0: it runs fast
    int jitterUs = 0;                                     // every block comes up to this much too late
    double stallEverySeconds = 0, resetEverySeconds = 0;  // of audio since the start; 0: never
    int stallMs = 500;
};

// What is plugged into the device, from one start to the next stop. Runs on the driver's thread: for every block first
// ReadInputs, then, when the engine has given its outputs, WriteOutputs. One row of full-scale 32-bit samples a
// channel.
class ISimulatedSoundSignals {
public:
    virtual ~ISimulatedSoundSignals() = default;
    virtual void ReadInputs(int32_t* const* inputs, int frames) = 0;
    virtual void WriteOutputs(const int32_t* const* outputs, int frames) = 0;
};

class ISimulatedSoundSetup {
public:
    virtual ~ISimulatedSoundSetup() = default;
    virtual SimulatedSoundSettings ReadSettings() = 0;  // when a driver is initialised

    // When it starts; the settings are those in force. Null with an error text fails the start.
    virtual std::unique_ptr<ISimulatedSoundSignals> Connect(const SimulatedSoundSettings& settings,
                                                            std::string& errorText) = 0;
};

// For all simulated devices that are made from now on; must outlive them. Null: default settings and silence.
void SetSimulatedSoundSetup(ISimulatedSoundSetup* setup);
ISimulatedSoundSetup* GetSimulatedSoundSetup();

// Trouble on demand, for tests and demonstrations. Acts on all simulated devices of the process, from any thread.
struct SimulatedSoundTrouble {
    std::atomic<double> clockErrorPpm{0};   // above 0: the device runs fast
    std::atomic<int> jitterUs{0};           // every block comes up to this much too late
    std::atomic<int> stallMs{0};            // once: no blocks for this time; negative: until the next start
    std::atomic<bool> resetRequest{false};  // once
};
SimulatedSoundTrouble& GetSimulatedSoundTrouble();

}  // namespace platform
