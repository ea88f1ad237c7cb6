#pragma once

#include <mutex>
#include <vector>

#include "nfcommonlib/audio/DitheredVolumeControl.h"

// Holds the mean power of the multiplex signal at a limit, as ITU-R BS.412 has it, by a slow gain on the programme
// before the stereo generator. Powers are in dBr: 0 is a sine that deviates the carrier by 19 of 75 kHz.
class CMpxPowerLimiter {
public:
    CMpxPowerLimiter();

    // On the thread that delivers composite; full modulation is 1.
    void AddComposite(double sumOfSquares, int samples);

    struct Settings {
        bool isOn = false;
        double limitDbr = 0;
        double pilot = 0, rds = 0;  // injection levels, as factors: the programme's gain does not change them
    };
    void OnSecond(const Settings& settings);  // the maintenance timer

    void Process(int32_t* const* programme, int frames);  // the thread that processes audio

    double GetPowerDbr() const;  // of the last minute
    double GetGain() const { return gain_; }

private:
    // The mean of the last minute, second by second.
    class CMinuteMean {
    public:
        void Add(double value);
        double Get() const;

    private:
        std::vector<double> values_;
        size_t next_ = 0;
    };

    std::mutex energyLock_;
    double sumOfSquares_ = 0;
    int64_t samples_ = 0;

    // Of the timer.
    CMinuteMean power_, programmePower_;  // the second as it would be without the gain
    double gain_ = 1;
    CDitheredVolumeControl volume_;
};
