#include "nfdraw/Resample.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

namespace nfdraw {
namespace {

constexpr double kLanczosLobes = 3;
constexpr double kLeastLanczosFactor = 0.75;

using Channels = std::array<float, 4>;  // alpha, red, green, blue

// The source pixels of one axis that make one new pixel.
struct Taps {
    int first = 0;
    std::vector<float> weights;
};

double Lanczos(double distance) {
    if (std::abs(distance) >= kLanczosLobes) return 0;
    const double angle = std::numbers::pi * distance;
    return angle == 0 ? 1 : kLanczosLobes * std::sin(angle) * std::sin(angle / kLanczosLobes) / (angle * angle);
}

std::vector<Taps> MakeTaps(int sourceLength, int newLength, bool lanczos) {
    const double step = static_cast<double>(sourceLength) / newLength;
    const double spread = std::max(step, 1.0);
    const double reach = lanczos ? kLanczosLobes * spread : step / 2;
    std::vector<Taps> axis;
    for (int i = 0; i < newLength; ++i) {
        const double centre = (i + 0.5) * step;
        Taps taps{std::max(static_cast<int>(centre - reach), 0), {}};
        const int end = std::min(static_cast<int>(std::ceil(centre + reach)), sourceLength);
        for (int at = taps.first; at < end; ++at) {
            const double covered = std::min(at + 1.0, centre + reach) - std::max<double>(at, centre - reach);
            taps.weights.push_back(static_cast<float>(lanczos ? Lanczos((at + 0.5 - centre) / spread) : covered));
        }
        const float sum = std::accumulate(taps.weights.begin(), taps.weights.end(), 0.0f);
        for (float& weight : taps.weights) weight /= sum;
        axis.push_back(std::move(taps));
    }
    return axis;
}

Channels Unpacked(Pixel pixel) {
    return {static_cast<float>(AlphaOf(pixel)), static_cast<float>(RedOf(pixel)), static_cast<float>(GreenOf(pixel)),
            static_cast<float>(BlueOf(pixel))};
}

Pixel Packed(const Channels& channels) {
    const auto rounded = [&](size_t i) { return static_cast<int>(channels[i] + 0.5f); };
    return MakePixel(rounded(0), rounded(1), rounded(2), rounded(3));
}

void AddWeighted(Channels& sum, const Channels& channels, float weight) {
    for (size_t i = 0; i < sum.size(); ++i) sum[i] += channels[i] * weight;
}

}  // namespace

CBitmapDC Resampled(const CBitmapDC& source, const Rect& from, Size size, ResampleFilter filter) {
    if (from.IsEmpty() || size.IsEmpty() || !source.GetRect().Contains(from)) return {};
    if (size == from.GetSize()) return source.Cropped(from);
    const bool shrinksLittle =
        size.width >= from.width * kLeastLanczosFactor || size.height >= from.height * kLeastLanczosFactor;
    const bool lanczos = filter == ResampleFilter::Lanczos || (filter == ResampleFilter::Automatic && shrinksLittle);
    const std::vector<Taps> columns = MakeTaps(from.width, size.width, lanczos);

    CBitmapDC result(size);
    Pixel* out = result.Row(0);
    std::vector<Channels> line(static_cast<size_t>(from.width));  // one new row, still at the source's width
    for (const Taps& rows : MakeTaps(from.height, size.height, lanczos)) {
        std::ranges::fill(line, Channels{});
        for (int y = from.y + rows.first; const float weight : rows.weights) {
            const Pixel* in = source.Row(y++) + from.x;
            for (Channels& sum : line) AddWeighted(sum, Unpacked(*in++), weight);
        }
        for (const Taps& taps : columns) {
            Channels sum{};
            for (auto in = line.begin() + taps.first; const float weight : taps.weights)
                AddWeighted(sum, *in++, weight);
            *out++ = Packed(sum);
        }
    }
    return result;
}

}  // namespace nfdraw
