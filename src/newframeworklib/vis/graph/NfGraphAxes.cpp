#include "newframeworklib/vis/graph/NfGraphAxes.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "newframeworklib/texts/NfValueFormat.h"
#include "newframeworklib/vis/graph/NfGraphHistory.h"
#include "platform/text/Format.h"
#include "platform/threads/Clock.h"

namespace {

constexpr double kCodeSpan = 65535;
constexpr double kMaxLabelsInRow = 4096;
constexpr int64_t kMinuteMs = 60'000, kHourMs = 60 * kMinuteMs, kDayMs = 24 * kHourMs, kFileTimePerMs = 10'000;

template <class Integer>
Integer RoundWithin(double value, Integer low = std::numeric_limits<Integer>::min()) {
    if (std::isnan(value)) return low;
    return static_cast<Integer>(std::lround(std::clamp<double>(value, low, std::numeric_limits<Integer>::max())));
}

std::string FormatLabel(const std::string& format, double value) {
    const std::optional<NfPlaceholder> place = FindPlaceholder(format);
    if (!place || place->type == 's') return WithoutEscapes(format);
    const std::string number =
        place->isBare && place->type == 'f'
            ? ShortNumber(value, 0)
            : platform::FormatValue(format.substr(place->begin, place->end - place->begin), value);
    return WithoutEscapes(format.substr(0, place->begin)) + number + WithoutEscapes(format.substr(place->end));
}

int64_t FloorDivide(int64_t value, int64_t divisor) {
    return value / divisor - (value % divisor < 0 ? 1 : 0);
}

std::string RelativeTimeText(int64_t timeMs, int64_t stepMs) {
    const int64_t size = std::abs(timeMs);
    std::string text = timeMs < 0 ? "-" : "";
    if (size >= kDayMs) text += platform::FormatText("%id ", static_cast<int>(size / kDayMs));
    if (stepMs < kDayMs) {
        text += platform::FormatText("%i:%.02i", static_cast<int>(size / kHourMs % 24),
                                     static_cast<int>(size / kMinuteMs % 60));
    }
    return text;
}

std::string CalendarTimeText(int64_t timeMs, int64_t stepMs, int64_t midnights) {
    constexpr const char* kWeekdays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    const platform::SystemTime time = platform::FileTimeToSystemTime(std::max<int64_t>(timeMs, 0) * kFileTimePerMs);
    std::string text = stepMs < kDayMs ? platform::FormatText("%02i:%02i\n", time.hour, time.minute) : "";
    if (midnights >= std::ssize(kWeekdays)) return text + platform::FormatText("%02i-%02i\n", time.month, time.day);
    return midnights > 0 ? text + kWeekdays[time.dayOfWeek] + "\n" : text;
}

}  // namespace

uint16_t NfGraphScales::ToCode(double value) const {
    const double code = (value - lo) * kCodeSpan / (static_cast<double>(hi) - lo);
    return std::isnan(code) ? uint16_t{kNfGraphNoValue}
                            : std::min<uint16_t>(RoundWithin<uint16_t>(code), kNfGraphMaxValue);
}

double CNfGraphValueAxis::GetRow(double value) const {
    const double share = (value - scales_.min) / (static_cast<double>(scales_.max) - scales_.min);
    return (view_.center - share) * view_.plotHeight * view_.zoom + view_.plotHeight / 2.0;
}

int16_t CNfGraphValueAxis::GetRowOfCode(uint16_t code) const {
    const double value = scales_.lo + code * (static_cast<double>(scales_.hi) - scales_.lo) / kCodeSpan;
    return RoundWithin<int16_t>(GetRow(value), GraphRenderRequest::kTopmostRow);
}

std::vector<NfGraphLabel> CNfGraphValueAxis::MakeLabels() const {
    const auto row = std::ranges::find_if(scales_.labelRows, [this](const NfGraphLabelRow& candidate) {
        return std::abs(GetRow(candidate.step) - GetRow(0)) >= view_.rowSpacing;
    });
    std::vector<NfGraphLabel> labels;
    if (row == scales_.labelRows.end()) return labels;
    constexpr double kSlack = 1e-3;  // ten steps of 0.1 reach 1
    const double steps = std::min((static_cast<double>(row->end) - row->start) / row->step, kMaxLabelsInRow);
    for (int i = 0; i <= steps + kSlack; ++i) {
        const double value = row->start + static_cast<double>(row->step) * i, y = GetRow(value);
        if (y > -kSlack && y < view_.plotHeight + kSlack) {
            labels.push_back({RoundWithin<int16_t>(y), FormatLabel(row->format, value)});
        }
    }
    return labels;
}

NfGradientRecord CNfGraphValueAxis::PlaceGradient(const CNfGradient& gradient) const {
    NfGradientRecord record;
    CopyGradientForDrawing(gradient, record);
    const double whole = gradient.finePositions ? 100'000 : 1000;
    for (int i = 0; i < record.stopCount; ++i) {
        int32_t& position = record.stops[static_cast<size_t>(i)].position;
        position = RoundWithin<int32_t>((position - view_.center * whole) * view_.zoom + whole / 2);
    }
    return record;
}

std::vector<NfGraphLabel> NfMakeGraphTimeLabels(const NfGraphScales& scales, const GraphRenderRequest& view,
                                                int64_t rightEdgeMs, int64_t spanMs) {
    std::vector<NfGraphLabel> labels;
    if (view.maxTimeLabels <= 0 || spanMs <= 0 || scales.timeStepsMs.empty()) return labels;
    const int64_t stepMs = *std::find_if(scales.timeStepsMs.begin(), scales.timeStepsMs.end() - 1,
                                         [&](int32_t step) { return spanMs / step <= view.maxTimeLabels; });
    const int64_t midnights = FloorDivide(rightEdgeMs, kDayMs) - FloorDivide(rightEdgeMs - spanMs, kDayMs);
    for (int64_t time = FloorDivide(rightEdgeMs, stepMs) * stepMs; std::ssize(labels) < view.plotWidth;
         time -= stepMs) {
        const double fromRight = static_cast<double>(rightEdgeMs - time) / static_cast<double>(spanMs);
        const auto column = RoundWithin<int16_t>(view.plotWidth * (1 - fromRight));
        if (column <= 0) break;
        labels.push_back({column, view.timeMode == kNfGraphRelativeTime ? RelativeTimeText(time, stepMs)
                                                                        : CalendarTimeText(time, stepMs, midnights)});
    }
    return labels;
}
