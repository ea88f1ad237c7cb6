#include "stereogen/idle/modules/TestSignalGenerator.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <numbers>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/windows/WindowMasks.h"

namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kFullScale = 32767;
constexpr double kSubcarrierHz = 38000;

constexpr std::array kFixedTonesHz = {400.0, 5023.11, 6360.78, 8665.62, 13587.0, 31189.4};

constexpr std::array kCalibrationHz = {0.0,     20.0,    40.0,    80.0,    160.0,   320.0,   640.0,
                                       1280.0,  2560.0,  5120.0,  10240.0, 19000.0, 23000.0, 28000.0,
                                       33000.0, 38000.0, 43000.0, 48000.0, 53000.0, 57000.0, 192000.0};
constexpr int kCalibrationPoints = kCalibrationHz.size();

// +-1 with edges that are a quarter of a fast sine.
double soft_square(double phase) {
    constexpr double kEdge = 0.025;
    if (phase < kEdge) return std::sin(20 * kPi * phase);
    if (std::abs(phase - 0.5) < kEdge) return std::sin(20 * kPi * (0.5 - phase));
    if (phase > 1 - kEdge) return std::sin(20 * kPi * (phase - 1));
    return phase < 0.5 ? 1 : -1;
}

// The flat parts need no harmonics, so those are only added up near the edges.
double limited_square(double phase, double cycles_per_sample) {
    constexpr double kSlowestWithHarmonics = 5.6689343e-5;
    double value = std::sin(2 * kPi * phase);
    if (cycles_per_sample < kSlowestWithHarmonics) return value < 0 ? -1 : 1;
    const int harmonics = static_cast<int>(std::min(10000.0, 1 / cycles_per_sample)) / 2;
    const double flat_from = std::clamp(2 * (1 - 0.1 * std::log2(harmonics)), 0.025, 1.0);
    if (std::abs(value) > flat_from) return value < 0 ? -1 : 1;
    if (harmonics > 3) {
        for (int q = 1; q <= (harmonics - 2) / 2; ++q) {
            double weight = 1 - 2.0 * q / harmonics;
            if (harmonics <= 50) weight *= weight;
            value += weight * std::sin((2 * q + 1) * 2 * kPi * phase) / (2 * q + 1);
        }
    }
    return std::clamp(4 / kPi * value, -1.0, 1.0);
}

}  // namespace

void TestSignalGenerator::Reset() {
    oscillator_.sweep_hz = 400;
    oscillator_.sweep_ratio = 1;
    tone_phase_ = 0;
    tone_attenuation = 0;
}

// Exponential in the frequency plus an offset, by a factor e^0.5 a second.
double TestSignalGenerator::next_sweep_hz(double rate) {
    const bool wide = settings_.waveform == kWideSweep;
    const double offset = wide ? 64 : 512, lowest = wide ? 10 : 30, highest = wide ? 80000 : 60000;
    double& hz = oscillator_.sweep_hz;
    double& ratio = oscillator_.sweep_ratio;
    hz = hz * ratio + offset * (ratio - 1);
    if (hz < lowest || ratio == 1) {
        ratio = 1 + 0.5 / rate;
    } else if (hz > highest) {
        ratio = 1 / (1 + 0.5 / rate);
    }
    return hz;
}

double TestSignalGenerator::ramp(double phase) const {
    constexpr double kTurn = 30;  // the turns take 1 / kTurn of a cycle on each side
    const double high = ramp_high, low = ramp_low;
    const bool equal = settings_.waveform == kEqualRamp;
    const double length = equal ? 2 * std::max(low, high) : low + high;
    const double top = equal ? 0.5 : high / length;
    double r = std::max(0.0, (phase - 0.1) / 0.9);
    if (r > top) r -= 1;
    double end = top;
    double depth = 1 - kTurn * (top - r);
    if (depth <= 0) {
        end = top - 1;
        depth = kTurn * (end + 1 / kTurn - r);
    }
    if (depth > 0) {
        const double u = depth * depth;
        r = r * (1 - u) + end * std::cos(u * kPi / 2) * u;
    }
    return std::clamp(1.0280299 * r * length, -low, high);
}

float TestSignalGenerator::oscillator_sample(float rate) {
    const int waveform = settings_.waveform;
    double hz = settings_.osc_freq;
    if (waveform == kSweep || waveform == kWideSweep) hz = next_sweep_hz(rate);
    if (waveform >= kFirstFixedTone && waveform <= kLastFixedTone) hz = kFixedTonesHz[waveform - kFirstFixedTone];

    const double cycles = hz / rate;
    double& phase = oscillator_.phase;
    phase += cycles;
    phase -= std::floor(phase);

    double value;
    if (waveform == kSoftSquare && cycles < 0.002) {
        value = soft_square(phase);
    } else if ((waveform == kSoftSquare || waveform == kSquare) && cycles < 0.025) {
        value = limited_square(phase, cycles);
    } else if (waveform == kUnequalRamp || waveform == kEqualRamp) {
        value = ramp(phase);
    } else {
        value = std::sin(2 * kPi * phase);
    }
    return static_cast<float>(value * kFullScale);
}

void TestSignalGenerator::add_oscillator(const ChainBlockRecord& block, float* buffers, int channels, int count,
                                         int overlap, float weight) {
    if (!settings_.osc_on) return;
    const float* const window = block.window_masks->window;
    const float level = osc_scaled ? 0.5f * osc_scale * weight : weight;
    Oscillator next_block;
    for (int i = 0; i < count; ++i) {
        if (i == count - overlap) next_block = oscillator_;
        const float sample = window[i] * level * oscillator_sample(block.sample_rate);
        for (int c = 0; c < channels; ++c) buffers[c * kOutsideRowFloats + i] = sample;
    }
    oscillator_ = next_block;
}

bool TestSignalGenerator::add_calibration_tone(const ChainBlockRecord& block, float* buffers, int channels,
                                               float ratio) {
    const int routing = settings_.routing;
    const int count = block.block_total;
    if (routing == kOff) return false;
    if (routing == kMuteSecondOnly) {
        if (channels > 1) std::fill_n(buffers + kOutsideRowFloats, count, 0.0f);
        return false;
    }
    if (count <= 0 || channels <= 0) return false;

    const int index = settings_.tone_index;
    double hz = index >= 0 && index < kCalibrationPoints ? kCalibrationHz[index] : kCalibrationHz.back();
    if (routing != kSame && hz >= 23000 && hz <= 53000) hz = std::abs(kSubcarrierHz - hz);

    const float* const window = block.window_masks->window;
    const double level = (1 - tone_attenuation) * ratio * kFullScale;
    const double step = 2 * kPi * hz / block.sample_rate;
    const float second = routing == kSame ? 1.0f : routing == kInverted ? -1.0f : 0.0f;
    double next_block = 0;
    for (int i = 0; i < count; ++i) {
        if (i == block.hop) next_block = tone_phase_;
        // What the rate can't carry becomes a constant, which calibrates the DC path.
        tone_phase_ = step < kPi ? std::fmod(tone_phase_ + step, 2 * kPi) : 0.707;
        const auto sample = static_cast<float>(window[i] * level * std::sin(tone_phase_));
        buffers[i] = sample;
        if (routing > kUpper || routing < kOff) continue;
        for (int c = 1; c < channels; ++c) buffers[c * kOutsideRowFloats + i] = second * sample;
    }
    tone_phase_ = next_block;
    return true;
}

void TestSignalGenerator::correct_response(int order, float rate, const float* in, float* out) {
    set_fft_order(order);
    sample_rate = rate;

    // At the calibration frequencies; the ends repeat their neighbours.
    std::array<float, kCalibrationPoints> gain, phase;
    for (int i = 0; i < kCalibrationPoints; ++i) {
        const int point = std::clamp(i - 1, 0, 18);
        gain[i] = settings_.cal_gain[point];
        phase[i] = settings_.cal_phase[point];
    }
    constexpr int k19kHz = 11, k23kHz = 12, k33kHz = 14, k43kHz = 16, k48kHz = 17, k53kHz = 18;
    const int routing = settings_.routing;
    if (routing == kInverted) {
        phase[k19kHz] += 0.25f;
        std::fill(&phase[k33kHz], &phase[k48kHz] + 1, 0.0f);
    }
    const auto only_sideband = [&](int kept_from, int kept_to, int muted_from, int muted_to) {
        for (int i = kept_from; i <= kept_to; ++i) gain[i] *= 2;
        for (int i = muted_from; i <= muted_to; ++i) gain[i] = 0;
    };
    const int test = routing == kMuteSecondOnly ? settings_.tone_index : 0;
    if (routing == kLower || test == -2) only_sideband(k23kHz, k33kHz, k43kHz, k53kHz);
    if (routing == kUpper || test == -3) only_sideband(k43kHz, k53kHz, k23kHz, k33kHz);

    ForwardFft(in, out, order);
    auto* const bins = reinterpret_cast<std::complex<float>*>(out);
    const auto bin_of = [&](int point) {
        return static_cast<int>(std::min<double>(half_size, kCalibrationHz[point] * fft_size / rate));
    };
    for (int point = 0; point + 1 < kCalibrationPoints; ++point) {
        const int first = bin_of(point), last = bin_of(point + 1);
        for (int k = first; k < last; ++k) {
            const float t = static_cast<float>(k - first) / static_cast<float>(last - first);
            const float bin_gain = std::lerp(gain[point], gain[point + 1], t);
            const float angle = std::numbers::pi_v<float> * std::lerp(phase[point], phase[point + 1], t);
            bins[k] *= std::polar(1.0f, -angle) * bin_gain;
        }
    }
    bins[half_size] = 0;
    InverseFftInPlace(out, order);
}
