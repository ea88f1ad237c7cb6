#include "newframeworklib/vis/meters/NfMeterSource.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/texts/NfTitle.h"

void CNfMeterDataItemSource::SetScaling(float offset, float factor, float base) {
    isScaled_ = true;
    scaling_ = {offset, factor, base};
}

void CNfMeterDataItemSource::ReadValue() {
    const uint16_t before = value;
    const auto oldExt = ShareExt();
    std::visit([this](const auto& variable) { Take(variable); }, variable_);
    changed = value != before || ShareExt() != oldExt;
}

void CNfMeterDataItemSource::SetGrey(bool isOn) {
    if (kind < kNfMeterGradient || kind >= kNfMeterPeakGradient) return;
    value = static_cast<uint16_t>(isOn ? value | kNfMeterGrey : value & ~kNfMeterGrey);
}

void CNfMeterDataItemSource::Take(const CStringAbbr* text) {
    const auto* const shown = dynamic_cast<const CNfMeterDataItemExt_StringAbbr*>(GetExt());
    if (shown && SameText(shown->text, *text)) return;
    if (auto* const next = dynamic_cast<CNfMeterDataItemExt_StringAbbr*>(GetOrCreateExt())) next->text = *text;
}

template <class Number>
void CNfMeterDataItemSource::Take(const Number* number) {
    const bool isSigned = std::is_signed_v<Number> && !isScaled_;
    double next = *number;
    if (isScaled_) next = (next + scaling_.offset) * scaling_.factor + scaling_.base;
    if (std::isnan(next)) next = 0;
    next = isSigned ? std::clamp(next, -32768.0, 32767.0) : std::clamp(next, 0.0, 65535.0);
    if (decay > 0) {
        const double old = isSigned ? static_cast<int16_t>(value) : value;
        next = std::max(next, std::trunc(old * static_cast<double>(decay)));
    }
    value = static_cast<uint16_t>(static_cast<int32_t>(next));
}

CNfMeterDataItemSource* CNfMeterSourceDesc::AddDataItemSource(int32_t code) {
    CNfMeterDataItemSource& item = items_.emplace_back();
    item.kind = static_cast<uint16_t>(code >> 16);
    item.value = static_cast<uint16_t>(code & 0xFFFF);
    return &item;
}

CNfMeterDataItemSource* CNfMeterSourceDesc::AddDataItemSource(int kind, CNfMeterDataItemSource::Variable variable) {
    CNfMeterDataItemSource& item = items_.emplace_back();
    item.kind = static_cast<uint16_t>(kind);
    item.variable_ = variable;
    return &item;
}
