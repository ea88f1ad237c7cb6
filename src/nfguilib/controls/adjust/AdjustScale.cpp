#include "nfguilib/controls/adjust/AdjustScale.h"

#include <algorithm>
#include <cmath>

namespace nfgui {

float AdjustScale::FractionAt(int position) const {
    return (static_cast<float>(position) + static_cast<float>(halfRange)) / (2 * static_cast<float>(halfRange));
}

float AdjustScale::ValueAt(int position) const {
    const float value = FractionAt(position) * (maximum - minimum) + minimum;
    if (steps == 0) return value;
    const auto perUnit = static_cast<float>(steps);
    return std::round(perUnit * value) / perUnit + 0.0f;  // the sum turns -0 into 0, which is shown without a sign
}

int AdjustScale::PositionOf(float value) const {
    const float fraction = (value - minimum) / (maximum - minimum);
    if (maximum == minimum || std::isnan(fraction)) return -halfRange;
    const int position = Clamp(double{std::trunc(fraction * 2 * static_cast<float>(halfRange))} - halfRange);
    // Where there are nearly as many values as positions, cutting off can land on the value below.
    const bool isOneShort = position < halfRange && ValueAt(position) != value && ValueAt(position + 1) == value;
    return isOneShort ? position + 1 : position;
}

int AdjustScale::Clamp(double position) const {
    return static_cast<int>(std::clamp<double>(position, -halfRange, halfRange));
}

}  // namespace nfgui
