#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/sound/SoundThread.h"

// Sound as a desktop program needs it: one direction of one device, in the format that the program asks for, mostly
// through the desktop's sound server. The engine, which takes a whole card as it is, has SoundDriver.h.
namespace platform {

inline constexpr char kDefaultSoundStream[] = "default";  // wherever the desktop sends sound

enum class SoundAccess {
    Shared,  // the system may mix and resample
    Direct   // the samples reach the card unchanged, or the start fails
};

struct SoundStreamDevice {
    std::string title;
    std::string id;  // stays the same when other devices come and go
};

// Without the default one. "Simulated Audio" is last, while it has a setup (SimulatedSound.h).
std::vector<SoundStreamDevice> ListSoundStreamDevices(bool isInput, SoundAccess access);

struct SoundStreamFormat {
    bool isInput = false;
    SoundAccess access = SoundAccess::Shared;
    int rateHz = 48000;
    int channels = 2;     // interleaved; surround in the order L, R, C, LFE, Ls, Rs, Lb, Rb
    int sampleBytes = 2;  // 2, 3 or 4: signed, little-endian
    int bufferFrames = 960;
    int bufferCount = 4;    // how many the device holds
    int filledBuffers = 0;  // so many of those that playback starts with come from the callback; the others are silent
    int priority = kTimeCriticalLevel;

    int GetBufferBytes() const { return bufferFrames * channels * sampleBytes; }
};

class ISoundStreamCallback {
public:
    // One whole buffer, recorded or to be filled. On the stream's thread, and for `filledBuffers` inside Start.
    virtual void OnStreamBuffer(std::span<uint8_t> buffer) = 0;

protected:
    ~ISoundStreamCallback() = default;
};

// Starts once, and runs until it is destroyed or its device goes away. Lost buffers do not end it.
class CSoundStream {
public:
    static std::unique_ptr<CSoundStream> Create(const std::string& deviceId);  // whether it is there shows in Start
    virtual ~CSoundStream() = default;                                         // no callback runs after it

    [[nodiscard]] virtual bool Start(const SoundStreamFormat& format, ISoundStreamCallback& callback) = 0;
    const std::string& GetErrorText() const { return errorText_; }  // of a failed start
    virtual bool IsMapped() const { return false; }                 // it writes into the card's own memory

    // Any thread.
    virtual void RequestStop() { thread_.RequestStop(); }
    virtual bool HasFailed() const { return hasFailed_; }
    virtual bool IsOpening() const { return false; }  // its start has not ended, since the sound server does not answer
    virtual int GetDelayFrames() const { return delayFrames_; }  // from the callback to the loudspeaker, last measured

protected:
    // The subclass stops the thread in its own destructor. The stream has failed when the body answers false.
    [[nodiscard]] bool StartThread(int priority, std::function<bool()> body);

    CSoundThread thread_;
    std::string errorText_;
    std::atomic<int> delayFrames_{0};

private:
    std::atomic<bool> hasFailed_{false};
};

}  // namespace platform
