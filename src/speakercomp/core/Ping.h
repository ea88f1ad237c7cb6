#pragma once

#include <atomic>
#include <cstdint>

namespace speakercomp {

// A 400 Hz tone that dies away, by which an installer finds a zone's loudspeakers and which wakes amplifiers that wait
// for a signal.
class CPing {
public:
    // Any thread.
    void Start(float levelDb);
    bool IsActive() const { return wanted_ > 0 || isSounding_; }

    // Audio thread.
    void AddTo(int32_t* const* channels, int channelCount, int count, int sampleRate, int32_t fullScale);

private:
    std::atomic<float> wanted_{0};  // amplitude of a ping that has not begun yet
    std::atomic<bool> isSounding_{false};
    float amplitude_ = 0;
    double phase_ = 0;
};

}  // namespace speakercomp
