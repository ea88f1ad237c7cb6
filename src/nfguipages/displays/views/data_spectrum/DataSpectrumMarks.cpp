#include "nfguipages/displays/views/data_spectrum/DataSpectrumMarks.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/vis/data/NfSpectrumDescription.h"
#include "newframeworklib/vis/data/NfVisDataMetadata.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "nfcommonlib/data/numbers/MathHelpers.h"

namespace nfgui {
namespace {

namespace Id = NfSpectrumMetadata;

bool IsInList(uint16_t id, uint16_t firstId) {
    return id >= firstId && id - firstId < Id::ListLength;
}

void ReadRecord(uint16_t id, std::span<const uint8_t> bytes, DataSpectrumMarks& marks) {
    uint8_t unused = 0, scheme = 0;
    uint16_t padding = 0;
    float from = 0, to = 0;
    Pixel colour = 0;
    if (IsInList(id, Id::FirstRegion) && NfTakeRaw(bytes, unused, scheme, padding, from, to)) {
        if (std::isfinite(from) && std::isfinite(to)) marks.regions.push_back({scheme, from, to});
    } else if (IsInList(id, Id::FirstIndicator) && NfTakeRaw(bytes, from, colour)) {
        if (std::isfinite(from)) marks.indicators.push_back({from, colour});
    }
}

}  // namespace

DataSpectrumMarks DataSpectrumMarks::Read(const CNfVisDataMetadataMgr& metadata, int significantDigits) {
    constexpr int kMostDigits = 9;  // of a float
    // They travel as floats, in which 87.6 MHz is a few hertz off.
    const auto number = [&](uint16_t id) {
        const float value = metadata.GetFloat(id);
        return std::isfinite(value) ? RoundSignificant(value, std::clamp(significantDigits, 1, kMostDigits)) : 0.0;
    };
    DataSpectrumMarks marks{.offset = number(Id::FrequencyOffset),
                            .labels = {number(Id::FirstLabel), number(Id::LabelStep)},
                            .lines = {number(Id::FirstLine), number(Id::LineStep)}};
    for (int i = 0; const CNfMeterDataItem* const item = metadata.GetItem(i); ++i) {
        if (item->kind == Id::ColourSchemeBase) marks.schemeBase = static_cast<int16_t>(item->value);
        if (const auto* const record = dynamic_cast<const CNfMeterDataItemExt_Data*>(item->GetExt())) {
            ReadRecord(item->kind, record->bytes, marks);
        }
        if (const auto* const label = dynamic_cast<const CNfMeterDataItemExt_StringAbbr*>(item->GetExt())) {
            if (item->kind == Id::SourceLabel) marks.title = label->text;
            if (IsInList(item->kind, Id::FirstChannelBox)) marks.channelBoxes.push_back(label->text);
        }
    }
    std::ranges::stable_sort(marks.regions, {}, &Region::scheme);
    return marks;
}

}  // namespace nfgui
