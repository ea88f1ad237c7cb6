#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// A sound device as the engine sees it: two buffers for each channel in use, and a thread of the driver's own that
// calls back once for each block. In every call the driver hands over inputs in buffer half `index` and takes outputs
// from the same half, when it is told that they are ready or at the latest when the call has returned.
namespace platform {

// Samples of this machine's byte order. Int32With24 holds 24 bits in the lower part of the word; the upper bits count
// for nothing.
enum class SoundSampleType { Int16, Int32, Int32With24 };

struct SoundTimeInfo {
    int64_t samplePosition = 0;
    int64_t systemTimeNs = 0;  // monotonic clock at the block's start
    double sampleRate = 0;
};

// Called by the driver. OnBufferSwitch runs on the driver's audio thread; the notices may come on that one too or on
// any other, and the owner answers them by restarting the device later, never from inside the call.
class ISoundDriverCallback {
public:
    virtual ~ISoundDriverCallback() = default;
    virtual void OnBufferSwitch(int index, const SoundTimeInfo& time) = 0;
    virtual void OnSampleRateChanged(double rate) = 0;
    virtual void OnResetRequest() = 0;   // the device gives no more blocks until it was restarted
    virtual void OnResyncRequest() = 0;  // blocks were lost; the device goes on by itself
    virtual void OnLatenciesChanged() = 0;
};

struct SoundBufferSizes {
    int minimum = 0, maximum = 0, preferred = 0;  // frames
    int granularity = 0;                          // step between sizes; -1: powers of two only
};

struct SoundChannelInfo {
    std::string name;
    SoundSampleType type = SoundSampleType::Int32;
};

// One channel that takes part; the driver fills in its type and the two halves.
struct SoundBuffer {
    bool isInput = false;
    int channel = 0;
    SoundSampleType type = SoundSampleType::Int32;
    void* halves[2] = {nullptr, nullptr};
};

struct SoundClockSource {
    std::string name;
    bool isCurrent = false;
};

// Every operation but OutputReady runs on the owner's control thread, in this order: Init, queries and settings,
// CreateBuffers, Start, Stop, DisposeBuffers. False leaves a text in GetErrorText.
class ISoundDriver {
public:
    virtual ~ISoundDriver() = default;

    [[nodiscard]] virtual bool Init() = 0;
    virtual std::string GetName() const = 0;
    virtual int GetVersion() const = 0;
    virtual std::string GetErrorText() const = 0;

    virtual int GetInputCount() const = 0;
    virtual int GetOutputCount() const = 0;
    virtual SoundChannelInfo GetChannelInfo(bool isInput, int channel) const = 0;
    virtual SoundBufferSizes GetBufferSizes() const = 0;
    virtual double GetSampleRate() const = 0;

    // While there are buffers, the new rate holds from the next CreateBuffers on, and OnSampleRateChanged asks for it.
    [[nodiscard]] virtual bool SetSampleRate(double rate) = 0;

    virtual std::vector<SoundClockSource> GetClockSources() const = 0;
    [[nodiscard]] virtual bool SetClockSource(int index) = 0;

    // All buffers start silent.
    [[nodiscard]] virtual bool CreateBuffers(std::span<SoundBuffer> buffers, int frames,
                                             ISoundDriverCallback& callback) = 0;
    virtual void DisposeBuffers() = 0;
    [[nodiscard]] virtual bool Start() = 0;
    virtual void Stop() = 0;  // no callback runs after it has returned

    // Inside OnBufferSwitch: all outputs of this block are in their buffers, the device may have them while the caller
    // goes on computing.
    virtual void OutputReady() = 0;

    // Blocks follow each other as fast as they are processed, without a clock: a callback may take any time.
    virtual bool IsFreeRunning() const { return false; }

    virtual int GetInputLatency() const = 0;  // frames, valid after CreateBuffers
    virtual int GetOutputLatency() const = 0;
};

// Names of the drivers that can be opened now: real cards first, "Simulated Audio" always last. A card's name ends with
// its ALSA device in brackets, and any name of that form can be opened, so "Studio (plug:jack)" reaches a device that
// the operator has set up himself.
std::vector<std::string> ListSoundDrivers();
std::unique_ptr<ISoundDriver> CreateSoundDriver(const std::string& name);  // null for an unknown name

}  // namespace platform
