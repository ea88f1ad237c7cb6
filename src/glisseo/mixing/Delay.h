#pragma once

#include <cstdint>
#include <vector>

// Delay lines for 32-bit samples, the same delay in every channel. What sizes it allocates; the rest is for the audio
// thread. In and out may be the same everywhere.
class CDelay {
public:
    virtual ~CDelay() = default;

    // Room for a power of two, at least 16 samples. Until SetDelay is called, the delay is the maximum.
    void SetSize(int maximum, int channels = 1);
    void SetDelay(int delay);                       // limited to the room less one sample
    void SetSizeAndDelay(int delay, int channels);  // the same, for this number of channels

    int GetDelay() const { return delay_; }
    int GetRingSize() const { return mask_ + 1; }
    void SetResetFlag() { reset_ = true; }     // the next processing starts with silence
    void SetBypass(bool on) { bypass_ = on; }  // copies, but stays ready

    void Process(const int32_t* in, int32_t* out, int count) { Process(in, out, 0, count); }
    void Process(const int32_t* in, int32_t* out, int channel, int count);
    void ProcessChannels(const int32_t* const* in, int32_t* const* out, int channels, int count);
    void ProcessAll(const int32_t* const* in, int32_t* const* out, int count);
    void ProcessInPlace(int32_t* buffer, int count) { Process(buffer, buffer, count); }
    void ProcessInPlace(int32_t* const* buffers, int count) { ProcessAll(buffers, buffers, count); }

    // --- Idle: no program switches these on ---
    void SetDelayGrowing(int delay);  // makes room when needed

private:
    struct Line {
        std::vector<int32_t> ring;
        int position = 0;
    };
    std::vector<Line> lines_;
    int mask_ = -1;
    int delay_ = 0;
    bool reset_ = false;
    bool bypass_ = false;
};
