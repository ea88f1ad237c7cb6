#pragma once

#include <atomic>
#include <cstdint>

// For how long a source has been silent, or has been back. A visit begins with the first sound of a source that was
// absent, and ends when it has delivered nothing for the longest pause.
struct SourceSound {
    static constexpr double kHeardS = 1;         // whoever has sounded within this time counts as sounding
    static constexpr double kLongestPauseS = 2;  // a longer one makes a return begin anew

    bool IsHeard() const { return silentS < kHeardS; }
    bool HasLasted(double seconds) const { return IsHeard() && backS >= seconds; }

    double silentS = 1e6;
    double backS = 0;
    bool isVisiting = false;
    bool isPresent = false;  // delivers at this moment, be it silence
};

// Measures one source of programme, or the programme itself, on its own samples as they arrive, whether or not it is on
// the air. All sources are judged by this alone.
class CSourceMeter {
public:
    void Init(int sampleRate) { sampleRate_ = sampleRate; }
    void BeginAnew() { silentFrames_ = 0; }  // of one that is always there: its silence counts from now on

    // The audio thread, every block. One that delivers digital silence is present.
    void Process(bool isPresent, bool isHeard, int frames);

    SourceSound Get() const;  // any thread

private:
    static constexpr int32_t kForEver = 0x40000000;

    int sampleRate_ = 48000;
    std::atomic<int32_t> silentFrames_{kForEver}, backFrames_{0};
    std::atomic<bool> isVisiting_{false}, isPresent_{false};
    int32_t absentFrames_ = kForEver;  // of the audio thread
};
