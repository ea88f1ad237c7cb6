#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// A sound device as the engine sees it: two buffers for each channel in use, and a thread of the driver's own that calls
// back once for each block. In block i the driver hands over inputs in buffer half `index` and takes outputs from the
// same half when the callback has returned.
namespace platform {

enum class SoundSampleType { Int16, Int24, Int32, Int32With24, Float32 };  // little-endian; Int32With24 is right-aligned

struct SoundTimeInfo {
    int64_t samplePosition = 0;
    int64_t systemTimeNs = 0;  // monotonic clock at the block's start
    double sampleRate = 0;
};

// Called by the driver. OnBufferSwitch runs on the driver's audio thread; the notices may come on any thread, and the
// owner answers them by restarting the device later, never from inside the call.
class ISoundDriverCallback {
public:
    virtual ~ISoundDriverCallback() = default;
    virtual void OnBufferSwitch(int index, const SoundTimeInfo& time) = 0;
    virtual void OnSampleRateChanged(double rate) = 0;
    virtual void OnResetRequest() = 0;
    virtual void OnResyncRequest() = 0;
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

// One channel that takes part; the driver fills the two buffer halves.
struct SoundBuffer {
    bool isInput = false;
    int channel = 0;
    void* halves[2] = {nullptr, nullptr};
};

struct SoundClockSource {
    std::string name;
    bool isCurrent = false;
};

// Every operation but the callbacks runs on the owner's control thread, in this order: Init, queries and settings,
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
    [[nodiscard]] virtual bool SetSampleRate(double rate) = 0;
    virtual std::vector<SoundClockSource> GetClockSources() const = 0;
    [[nodiscard]] virtual bool SetClockSource(int index) = 0;

    // All buffers start silent.
    [[nodiscard]] virtual bool CreateBuffers(std::span<SoundBuffer> buffers, int frames,
                                             ISoundDriverCallback& callback) = 0;
    virtual void DisposeBuffers() = 0;
    [[nodiscard]] virtual bool Start() = 0;
    virtual void Stop() = 0;  // no callback runs after it has returned

    virtual int GetInputLatency() const = 0;  // frames, valid after CreateBuffers
    virtual int GetOutputLatency() const = 0;
};

// Names of the drivers that can be opened now: real cards first, "Simulated Audio" always last.
std::vector<std::string> ListSoundDrivers();
std::unique_ptr<ISoundDriver> CreateSoundDriver(const std::string& name);  // null for an unknown name

}  // namespace platform
