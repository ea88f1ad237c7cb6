#include "nfguivis/meters/objects/FlexMetersGradient.h"

#include <algorithm>

namespace nfgui {
namespace {

constexpr Pixel kWithoutStops = 0xB0B0B0;

}  // namespace

void CFlexMeters_Gradient::SetColours(const NfGradientRecord& record) {
    NfGradientLook::operator=(record);
    stops.assign(record.stops.begin(), record.stops.begin() + std::clamp(record.stopCount, 0, record.kMaxStops));
}

void CFlexMeters_Gradient::Build(int count) {
    if (count == kSameCount) count = GetCount();
    if (count < 1) return;
    pixels_.resize(static_cast<size_t>(count));
    const float unit = finePositions ? 100000 : 1000;
    size_t segmentEnd = 1;
    for (int i = 0; i < count; ++i) {
        Pixel& pixel = pixels_[static_cast<size_t>(reversed != horizontal ? i : count - 1 - i)];
        const bool isStripe = i % 2 == 0;
        if (stops.size() < 2) {
            const Pixel colour = stops.empty() ? kWithoutStops : stops[0].colour;
            pixel = Finish(colour, colour, 0, isStripe, 1);
            continue;
        }
        // One stop for each pixel at most, so that a band thinner than a pixel still shows.
        const float position = unit * static_cast<float>(i) / static_cast<float>(std::max(count - 1, 1));
        if (position > static_cast<float>(stops[segmentEnd].position) && segmentEnd + 1 < stops.size()) ++segmentEnd;
        const GradientStop &from = stops[segmentEnd - 1], &to = stops[segmentEnd];
        const float width = static_cast<float>(to.position) - static_cast<float>(from.position);
        const float share = width == 0 ? 0 : (position - static_cast<float>(from.position)) / width;
        pixel = Finish(from.colour, to.colour, std::clamp(share, 0.0f, 1.0f), isStripe, brightness);
    }
}

Pixel CFlexMeters_Gradient::Finish(Pixel from, Pixel to, float share, bool isStripe, float gain) const {
    Pixel pixel = nfdraw::kAlphaMask;
    for (const int shift : {0, 8, 16}) {
        const auto start = static_cast<float>(from >> shift & 0xFF), end = static_cast<float>(to >> shift & 0xFF);
        const float mixed = (start + (end - start) * share) * (isStripe ? stripeFactor : 1) * gain;
        int channel = static_cast<int>(std::clamp(mixed, 0.0f, 255.0f));
        if (quantisationLevels >= 2) channel = channel * quantisationLevels / 256 * 256 / (quantisationLevels - 1);
        pixel |= nfdraw::SaturatedByte(channel) << shift;
    }
    return pixel;
}

void CFlexMeters_Gradient::BuildOrCopy(int count, const CFlexMeters_Gradient* other) {
    if (other && other->GetCount() == count && IsEqual(*other)) {
        pixels_ = other->pixels_;
    } else {
        Build(count);
    }
}

bool CFlexMeters_Gradient::IsEqual(const CFlexMeters_Gradient& other) const {
    return CFlexMeters_Gradient_ColourInfo::operator==(other) && horizontal == other.horizontal;
}

}  // namespace nfgui
