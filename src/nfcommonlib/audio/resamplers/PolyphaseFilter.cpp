#include "nfcommonlib/audio/resamplers/PolyphaseFilter.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <numbers>
#include <numeric>

#include "platform/signal/TargetClones.h"

namespace {

// Between two samples the impulse response is a chain of cubic pieces. With 32 of them the error is below -150 dB of
// the signal, so 32-bit floats set the noise, and the table of a short filter stays in the first-level cache. An exact
// ratio meets the same few places again and again and has the weights themselves in its table.
constexpr int kCubicPieces = 32;
constexpr int kCubicPowers = 4;
constexpr int kMaxExactPlaces = 1280;

constexpr int kLanes = 8;
typedef float Lanes __attribute__((vector_size(kLanes * sizeof(float)), aligned(sizeof(float)), may_alias));

struct alignas(64) CacheLine {
    float values[16];
};

constexpr int kBatch = 8;

// Below this change of the output rate the old coefficients still fit: the pass band moves by that part only.
constexpr double kStretchTolerance = 0.03;

double BesselI0(double x) {
    double term = 1.0, sum = 1.0;
    for (int k = 1; term > sum * 1e-17; ++k) {
        term *= (x / (2.0 * k)) * (x / (2.0 * k));
        sum += term;
    }
    return sum;
}

double Sinc(double x) {
    const double angle = std::numbers::pi * x;
    return std::abs(angle) < 1e-9 ? 1.0 : std::sin(angle) / angle;
}

}  // namespace

struct CPolyphaseFilter::Bank {
    struct Key {
        Design design;
        int maxHalfWidth = 0;
        double stretch = 1.0;  // 1, or output rate / input rate when that is lower
        int exactPlaces = 0;   // places between two samples that are ever read; 0: any
        bool operator==(const Key&) const = default;
    };

    const Key key;
    int taps = 0;
    std::vector<CacheLine> coefficients;  // [piece][power][tap], or [place][tap]

    explicit Bank(const Key& wanted);

private:
    double Response(double samples) const;
    void PutCubic(int piece, int tap, double* result) const;

    const double halfWidth_;
};

CPolyphaseFilter::Bank::Bank(const Key& wanted)
    : key(wanted),
      halfWidth_(
          std::min(wanted.design.windowSamples / 2.0 / wanted.stretch, static_cast<double>(wanted.maxHalfWidth))) {
    taps = (2 * static_cast<int>(std::ceil(halfWidth_)) + kLanes - 1) / kLanes * kLanes;
    const int rows = key.exactPlaces > 0 ? key.exactPlaces : kCubicPieces * kCubicPowers;
    std::vector<double> values(static_cast<size_t>(rows) * taps);
    for (int tap = 0; tap < taps; ++tap) {
        for (int place = 0; place < key.exactPlaces; ++place) {
            values[static_cast<size_t>(place) * taps + tap] =
                Response(tap - taps / 2 + 1 - static_cast<double>(place) / key.exactPlaces);
        }
        for (int piece = 0; piece < kCubicPieces && key.exactPlaces == 0; ++piece) {
            PutCubic(piece, tap, &values[static_cast<size_t>(piece) * kCubicPowers * taps + tap]);
        }
    }
    // The weights at a whole sample add up to the gain for a constant signal, which is the same everywhere but for the
    // stop band.
    const double gain = std::accumulate(values.begin(), values.begin() + taps, 0.0);
    coefficients.resize((values.size() * sizeof(float) + sizeof(CacheLine) - 1) / sizeof(CacheLine));
    std::transform(values.begin(), values.end(), coefficients.front().values,
                   [gain](double value) { return static_cast<float>(value / gain); });
}

double CPolyphaseFilter::Bank::Response(double samples) const {
    const double position = samples / halfWidth_;
    if (std::abs(position) >= 1.0) return 0.0;
    return Sinc(samples * key.stretch * key.design.rollOff) *
           BesselI0(key.design.kaiserAlpha * std::sqrt(1.0 - position * position));
}

// The cubic through the four Chebyshev nodes of the piece, which spreads the error evenly, from Newton's form to plain
// powers.
void CPolyphaseFilter::Bank::PutCubic(int piece, int tap, double* result) const {
    double nodes[kCubicPowers], differences[kCubicPowers];
    for (int n = 0; n < kCubicPowers; ++n) {
        nodes[n] = 0.5 - 0.5 * std::cos(std::numbers::pi * (2 * n + 1) / (2 * kCubicPowers));
        differences[n] = Response(tap - taps / 2 + 1 - (piece + nodes[n]) / kCubicPieces);
    }
    for (int order = 1; order < kCubicPowers; ++order) {
        for (int n = kCubicPowers - 1; n >= order; --n) {
            differences[n] = (differences[n] - differences[n - 1]) / (nodes[n] - nodes[n - order]);
        }
    }
    double powers[kCubicPowers] = {differences[kCubicPowers - 1]};
    for (int n = kCubicPowers - 2; n >= 0; --n) {
        for (int p = kCubicPowers - 1; p > 0; --p) powers[p] = powers[p - 1] - nodes[n] * powers[p];
        powers[0] = differences[n] - nodes[n] * powers[0];
    }
    for (int p = 0; p < kCubicPowers; ++p) result[static_cast<size_t>(p) * taps] = powers[p];
}

namespace {

// Adds up the lanes of eight vectors at once.
inline __attribute__((always_inline)) void SumLanes(const Lanes* sums, float* result) {
    Lanes pairs[4], quads[2];
    for (int i = 0; i < 4; ++i) {
        const Lanes a = sums[2 * i], b = sums[2 * i + 1];
        pairs[i] = __builtin_shufflevector(a, b, 0, 8, 2, 10, 4, 12, 6, 14) +
                   __builtin_shufflevector(a, b, 1, 9, 3, 11, 5, 13, 7, 15);
    }
    for (int i = 0; i < 2; ++i) {
        const Lanes a = pairs[2 * i], b = pairs[2 * i + 1];
        quads[i] = __builtin_shufflevector(a, b, 0, 1, 8, 9, 4, 5, 12, 13) +
                   __builtin_shufflevector(a, b, 2, 3, 10, 11, 6, 7, 14, 15);
    }
    const Lanes sum = __builtin_shufflevector(quads[0], quads[1], 0, 1, 2, 3, 8, 9, 10, 11) +
                      __builtin_shufflevector(quads[0], quads[1], 4, 5, 6, 7, 12, 13, 14, 15);
    *reinterpret_cast<Lanes*>(result) = sum;
}

struct Job {
    const Lanes* coefficients;
    int taps;
    int exactPlaces;
    const float* const* input;
    float* const* output;
    int channels;
    double time;
    double step;
    int count;
};

// Where eight output samples lie: the first input sample under the filter, and what its weights come from.
struct Places {
    int starts[kBatch];
    const Lanes* rows[kBatch];
    float offsets[kBatch];  // into the cubic piece
};

template <bool kExact>
inline __attribute__((always_inline)) void FindPlaces(const Job& job, int vectors, int first, int wanted,
                                                      Places& places) {
    const int pieces = kExact ? job.exactPlaces : kCubicPieces;
    const int rowLength = kExact ? vectors : kCubicPowers * vectors;
    const double rounding = kExact ? 0.5 / pieces : 0.0;
    for (int i = 0; i < kBatch; ++i) {
        // Samples past the end repeat the last one and aren't stored.
        const double time = job.time + rounding + (first + std::min(i, wanted - 1)) * job.step;
        const int whole = static_cast<int>(time);
        const double place = (time - whole) * pieces;
        const int piece = static_cast<int>(place);
        places.starts[i] = whole - vectors * kLanes / 2 + 1;
        places.rows[i] = job.coefficients + piece * rowLength;
        places.offsets[i] = static_cast<float>(place - piece);
    }
}

// Eight output samples of one or two channels, which share the work on the weights.
template <int kVectors, bool kExact, int kChannels>
inline __attribute__((always_inline)) void InterpolateBatch(const Job& job, const Places& places, int vectors,
                                                            int channel, int first, int wanted) {
    if (kVectors > 0) vectors = kVectors;
    Lanes sums[kChannels][kBatch];
    for (int i = 0; i < kBatch; ++i) {
        const Lanes* row = places.rows[i];
        const float x = places.offsets[i];
        const Lanes* samples[kChannels];
        for (int c = 0; c < kChannels; ++c) {
            samples[c] = reinterpret_cast<const Lanes*>(job.input[channel + c] + places.starts[i]);
        }
        Lanes sum[kChannels] = {};
#pragma GCC unroll 8
        for (int v = 0; v < vectors; ++v) {
            Lanes weights = row[v];
            if (!kExact) weights += ((row[3 * vectors + v] * x + row[2 * vectors + v]) * x + row[vectors + v]) * x;
            for (int c = 0; c < kChannels; ++c) sum[c] += samples[c][v] * weights;
        }
        for (int c = 0; c < kChannels; ++c) sums[c][i] = sum[c];
    }
    for (int c = 0; c < kChannels; ++c) {
        float* output = job.output[channel + c] + first;
        if (wanted == kBatch) {
            SumLanes(sums[c], output);
        } else {
            float result[kBatch];
            SumLanes(sums[c], result);
            for (int i = 0; i < wanted; ++i) output[i] = result[i];
        }
    }
}

template <int kVectors, bool kExact>
inline __attribute__((always_inline)) void InterpolateAll(const Job& job) {
    const int vectors = kVectors > 0 ? kVectors : job.taps / kLanes;
    for (int first = 0; first < job.count; first += kBatch) {
        const int wanted = std::min(kBatch, job.count - first);
        Places places;
        FindPlaces<kExact>(job, vectors, first, wanted, places);
        int channel = 0;
        for (; channel + 1 < job.channels; channel += 2) {
            InterpolateBatch<kVectors, kExact, 2>(job, places, vectors, channel, first, wanted);
        }
        if (channel < job.channels) {
            InterpolateBatch<kVectors, kExact, 1>(job, places, vectors, channel, first, wanted);
        }
    }
}

// The usual filter lengths have loops of their own, in which the compiler knows the length.
template <bool kExact>
inline __attribute__((always_inline)) void InterpolateAnyLength(const Job& job) {
    switch (job.taps / kLanes) {
        case 2:
            return InterpolateAll<2, kExact>(job);
        case 3:
            return InterpolateAll<3, kExact>(job);
        case 4:
            return InterpolateAll<4, kExact>(job);
        case 8:
            return InterpolateAll<8, kExact>(job);
        default:
            return InterpolateAll<0, kExact>(job);
    }
}

CORVEX_TARGET_CLONES __attribute__((optimize("O3"))) void Interpolate(const Job& job) {
    if (job.exactPlaces > 0) {
        InterpolateAnyLength<true>(job);
    } else {
        InterpolateAnyLength<false>(job);
    }
}

// Banks live as long as a filter uses them.
std::shared_ptr<const CPolyphaseFilter::Bank> GetBank(const CPolyphaseFilter::Bank::Key& key) {
    static std::mutex mutex;
    static std::vector<std::weak_ptr<const CPolyphaseFilter::Bank>> banks;
    const std::lock_guard lock(mutex);
    std::erase_if(banks, [](const auto& bank) { return bank.expired(); });
    for (const auto& known : banks) {
        if (auto bank = known.lock(); bank && bank->key == key) return bank;
    }
    auto bank = std::make_shared<const CPolyphaseFilter::Bank>(key);
    banks.push_back(bank);
    return bank;
}

}  // namespace

CPolyphaseFilter::CPolyphaseFilter(const Design& design, int maxHalfWidth)
    : design_(design), maxHalfWidth_(std::min(maxHalfWidth, kMaxHalfWidth)) {
    SetRatio(1.0);
}

void CPolyphaseFilter::SetRatio(double ratio) {
    if (!(ratio > 0.0)) return;
    ratio_ = ratio;
    const double stretch = std::min(1.0, ratio);
    if (bank_ && bank_->key.exactPlaces == 0 && std::abs(stretch / bank_->key.stretch - 1.0) <= kStretchTolerance)
        return;
    bank_ = GetBank({design_, maxHalfWidth_, stretch, 0});
}

void CPolyphaseFilter::SetExactRatio(int outputRate, int inputRate) {
    if (outputRate <= 0 || inputRate <= 0) return;
    const int places = outputRate / std::gcd(outputRate, inputRate);
    const double ratio = static_cast<double>(outputRate) / inputRate;
    if (places > kMaxExactPlaces) return SetRatio(ratio);
    ratio_ = ratio;
    bank_ = GetBank({design_, maxHalfWidth_, std::min(1.0, ratio), places});
}

int CPolyphaseFilter::Process(const float* const* input, float* const* output, int channels, double& time,
                              double endTime, int maxOutput) const {
    if (!(time < endTime) || maxOutput <= 0) return 0;
    const double step = 1.0 / ratio_;
    int count = std::max(1, static_cast<int>(std::min((endTime - time) * ratio_, static_cast<double>(maxOutput))));
    while (count < maxOutput && time + count * step < endTime) ++count;
    while (count > 1 && time + (count - 1) * step >= endTime) --count;

    const int places = bank_->key.exactPlaces;
    Interpolate({reinterpret_cast<const Lanes*>(bank_->coefficients.data()), bank_->taps, places, input, output,
                 channels, time, step, count});
    time += count * step;
    if (places > 0) time = std::round(time * places) / places;
    return count;
}
