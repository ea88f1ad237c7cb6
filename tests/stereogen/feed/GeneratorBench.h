#pragma once

#include <cmath>
#include <complex>
#include <functional>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/EngineSettings.h"
#include "stereogen/feed/StGenState.h"
#include "stereogen/rds/RdsInterface.h"
#include "support/Signals.h"

using StereoFrame = std::complex<float>;

// A generator as the engine sets it up, but with RDS, and a programme given by time. Full scale of the programme is 1.
class GeneratorBench {
public:
    using Programme = std::function<StereoFrame(double seconds)>;

    explicit GeneratorBench(int workers = 0, float inputRate = 48000, const StGenCreateInfo& info = {})
        : rate_(inputRate) {
        if (!StGen_CreateInstance(handle_, info)) throw std::runtime_error("no generator");
        Change([&](StGenSettings& settings) {
            settings.set_up({.worker_threads = workers});
            SetAsTheEngine(settings.chain);
        });
        // Nothing that depends on the time of day.
        StGen_SetPsText(State().rds, "TEST", true);
        StGen_SetClockTimeEnabled(State().rds, false);
    }

    StGenState& State() { return StGen_GetState(handle_); }

    template <class Edit>
    void Change(Edit&& edit) {
        State().EditSettings(edit);
    }

    // Composite (real) and pilot reference (imaginary) of the time.
    std::vector<StereoFrame> Run(double seconds, const Programme& programme = nullptr) {
        constexpr int kBlock = 1024;
        std::vector<StereoFrame> result;
        std::vector<StereoFrame> input(kBlock), output(16 * kBlock);
        for (const int64_t end = position_ + std::llround(seconds * rate_); position_ < end;) {
            for (StereoFrame& frame : input) {
                frame = programme ? programme(static_cast<double>(position_) / rate_) * 32768.0f : 0;
                ++position_;
            }
            result.insert(result.end(), output.begin(), output.begin() + Process(input, output));
        }
        return result;
    }

    int Process(const std::vector<StereoFrame>& input, std::vector<StereoFrame>& output) {
        StGenBlock block{
            .inputCount = static_cast<int>(input.size()), .inputRate = rate_, .input = input.data(), .output = output};
        Process(block);
        outputRate = block.outputRate;
        return block.outputCount;
    }

    void Process(StGenBlock& block) { StGen_ProcessBlock(handle_, block); }

    float outputRate = 0;

private:
    StGenHandle handle_;
    float rate_;
    int64_t position_ = 0;
};

inline GeneratorBench::Programme Tone(double hz, double left, double right) {
    return [=](double seconds) {
        const double value = std::sin(2 * std::numbers::pi * hz * seconds);
        return StereoFrame(static_cast<float>(left * value), static_cast<float>(right * value));
    };
}

// Amplitude and phase of a line in the last second of the composite, whose rate and frequencies are whole numbers.
inline std::complex<double> Line(const std::vector<StereoFrame>& output, int rate, double hz) {
    std::vector<float> composite;
    for (const StereoFrame& frame : std::span(output).last(rate)) composite.push_back(frame.real());
    return signals::Line(composite, hz, rate);
}
