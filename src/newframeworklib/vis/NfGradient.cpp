#include "newframeworklib/vis/NfGradient.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "newframeworklib/wire/NfTags.h"

namespace {

namespace Tag = NfGradientTag;

constexpr size_t kMaxStopsRead = 256;
constexpr int kMaxQuantisationLevels = 256;  // all that a colour channel has
constexpr float kMaxFactor = 256;            // takes the darkest colour to white

void AddFactor(CSerialize& out, int id, float factor) {
    CSerialize field;
    NfAppendRaw(field, factor);
    out.AddSerialize(id, field);
}

bool ReadFactor(std::span<const uint8_t> bytes, float& factor) {
    float read = 0;
    if (!NfTakeRaw(bytes, read) || std::isnan(read)) return false;
    factor = std::clamp(read, 0.0F, kMaxFactor);
    return true;
}

bool ReadStop(std::span<const uint8_t> form, NfGradientStop& stop) {
    return NfForEachItem(form, [&stop](const CSerialize& in) {
        NfTakeItem(in, Tag::StopColour, stop.colour);
        NfTakeItem(in, Tag::StopPosition, stop.position);
        return true;
    });
}

}  // namespace

void CopyGradientForDrawing(const CNfGradient& gradient, NfGradientRecord& record) {
    record = {gradient};
    record.stopCount = std::min(static_cast<int>(gradient.stops.size()), NfGradientRecord::kMaxStops);
    std::copy_n(gradient.stops.begin(), record.stopCount, record.stops.begin());
}

void NfWrite(CSerialize& out, const CNfGradient& gradient) {
    out.Clear();
    AddFactor(out, Tag::Brightness, gradient.brightness);
    AddFactor(out, Tag::StripeFactor, gradient.stripeFactor);
    out.AddInt32(Tag::QuantisationLevels, gradient.quantisationLevels);
    out.AddInteger(Tag::FinePositions, kSerializeInt8, gradient.finePositions);
    out.AddInteger(Tag::Reversed, kSerializeInt8, gradient.reversed);
    for (const NfGradientStop& stop : gradient.stops) {
        CSerialize form;
        form.AddInt32(Tag::StopColour, static_cast<int>(stop.colour));
        form.AddInt32(Tag::StopPosition, stop.position);
        out.AddSerialize(Tag::Stop, form);
    }
}

bool NfRead(const void* bytes, int size, CNfGradient& gradient) {
    gradient = {};
    const bool isSound = NfForEachItem(bytes, size, [&gradient](const CSerialize& in) {
        NfTakeItem(in, Tag::QuantisationLevels, gradient.quantisationLevels);
        NfTakeItem(in, Tag::FinePositions, gradient.finePositions);
        NfTakeItem(in, Tag::Reversed, gradient.reversed);
        if (IsBlob(in, Tag::Brightness)) return ReadFactor(in.GetBlob(), gradient.brightness);
        if (IsBlob(in, Tag::StripeFactor)) return ReadFactor(in.GetBlob(), gradient.stripeFactor);
        if (!IsBlob(in, Tag::Stop)) return true;
        return gradient.stops.size() < kMaxStopsRead && ReadStop(in.GetBlob(), gradient.stops.emplace_back());
    });
    gradient.quantisationLevels = std::clamp(gradient.quantisationLevels, 0, kMaxQuantisationLevels);
    return isSound;
}
