#include "DemoProgramme.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <utility>
#include <vector>

#include "nfaudioout/files/writers/WavRecorder.h"

namespace {

constexpr int kRate = 48000;
constexpr double kBeatSeconds = 0.6;
constexpr int kBeatsInBar = 4;
constexpr double kPeak = 0.7;  // leaves room for the pre-emphasis of the highs

struct Chord {
    int bass;
    std::array<int, 4> notes;  // as MIDI counts them
};
constexpr Chord kBars[] = {
    {45, {57, 60, 64, 67}}, {41, {57, 60, 65, 69}}, {48, {55, 60, 64, 67}}, {43, {55, 59, 62, 67}},
    {45, {60, 64, 67, 72}}, {41, {60, 65, 69, 72}}, {38, {57, 62, 65, 69}}, {40, {56, 59, 64, 68}},
};
struct MelodyNote {
    double beat, beats;
    int note;
};
constexpr MelodyNote kMelody[] = {
    {0, 1.5, 76},    {1.5, 0.5, 74}, {2, 2, 72},  {4, 1.5, 72},  {5.5, 0.5, 74},  {6, 2, 77},    {8, 1, 79},
    {9, 1, 76},      {10, 2, 72},    {12, 3, 74}, {16, 1.5, 76}, {17.5, 0.5, 79}, {18, 2, 84},   {20, 1.5, 81},
    {21.5, 0.5, 79}, {22, 2, 77},    {24, 1, 74}, {25, 1, 77},   {26, 2, 81},     {28, 1.5, 80}, {29.5, 2, 76},
};

double HzOf(int note) {
    return 440 * std::exp2((note - 69) / 12.0);
}

class CMusic {
public:
    CMusic() : samples_(static_cast<size_t>(std::size(kBars) * kBeatsInBar * kBeatSeconds * kRate)) {}

    // wave (seconds since the start) from this beat on. Position -1 is left, 1 right. What sounds past the end goes on
    // at the beginning.
    void Add(double beat, double seconds, double position, const std::function<double(double)>& wave) {
        const double angle = (position + 1) * std::numbers::pi / 4;
        const double left = std::cos(angle), right = std::sin(angle);
        const auto start = static_cast<size_t>(beat * kBeatSeconds * kRate);
        for (size_t i = 0; i < static_cast<size_t>(seconds * kRate); ++i) {
            const double value = wave(static_cast<double>(i) / kRate);
            auto& sample = samples_[(start + i) % samples_.size()];
            sample[0] += left * value;
            sample[1] += right * value;
        }
    }

    // A string: higher partials fade sooner.
    void AddString(double beat, int note, double level, double seconds, double position) {
        Add(beat, seconds, position, [=](double t) {
            double value = 0;
            for (int partial = 1; partial <= 8; ++partial) {
                value += std::sin(2 * std::numbers::pi * HzOf(note) * partial * t) *
                         std::exp(-t * (1 + partial) * 1.5) / partial;
            }
            return level * value * std::min(1.0, t * 400) * std::min(1.0, (seconds - t) * 20);
        });
    }

    void AddFlute(const MelodyNote& melody) {
        const double seconds = melody.beats * kBeatSeconds;
        Add(melody.beat, seconds, 0.35, [=](double t) {
            const double phase = 2 * std::numbers::pi * HzOf(melody.note) * t + 0.1 * std::sin(34 * t);
            const double swell = std::min({1.0, t * 25, (seconds - t) * 15});
            return 0.3 * swell * (std::sin(phase) + 0.2 * std::sin(2 * phase) + 0.08 * std::sin(3 * phase));
        });
    }

    void AddDrums(double beat, bool isAccent) {
        Add(beat, 0.3, 0, [](double t) {
            return 0.8 * std::exp(-t * 12) * std::sin(2 * std::numbers::pi * (45 * t - 4 * std::exp(-t * 30)));
        });
        const auto noise = [this](double level, double decay) {
            return [=, this, last = 0.0](double t) mutable -> double {
                const double now = std::uniform_real_distribution(-1.0, 1.0)(random_);
                return level * std::exp(-t * decay) * (now - std::exchange(last, now));
            };
        };
        Add(beat + 0.5, 0.1, -0.5, noise(0.06, 60));
        if (isAccent) Add(beat, 0.25, 0.1, noise(0.12, 22));
    }

    bool Write(const std::string& path) const {
        double peak = 0;
        for (const auto& sample : samples_) peak = std::max({peak, std::abs(sample[0]), std::abs(sample[1])});
        std::array<std::vector<int32_t>, 2> rows;
        for (const auto& sample : samples_) {
            for (size_t i = 0; i < rows.size(); ++i) {
                rows[i].push_back(static_cast<int32_t>(sample[i] / peak * kPeak * 2147483647));
            }
        }
        const int32_t* const channels[] = {rows[0].data(), rows[1].data()};
        CWavRecorder file;
        return file.Open(path, 2, kRate) && file.Write(channels, static_cast<int>(samples_.size()));
    }

private:
    std::vector<std::array<double, 2>> samples_;
    std::minstd_rand random_;
};

}  // namespace

bool WriteDemoProgramme(const std::string& path) {
    CMusic music;
    double beat = 0;
    for (const Chord& bar : kBars) {
        for (int i = 0; i < kBeatsInBar; ++i, ++beat) {
            music.AddString(beat, bar.bass, 0.5, 0.7, 0);
            music.AddString(beat, bar.notes[static_cast<size_t>(i)], 0.2, 1.5, -0.8);
            music.AddString(beat + 0.5, bar.notes[static_cast<size_t>(3 - i)], 0.2, 1.5, 0.8);
            music.AddDrums(beat, i % 2 == 1);
        }
    }
    for (const MelodyNote& note : kMelody) music.AddFlute(note);
    return music.Write(path);
}
