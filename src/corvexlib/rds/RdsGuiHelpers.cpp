#include "corvexlib/rds/RdsGuiHelpers.h"

#include <cstdlib>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"

void FillPtyItems(CNfParameter& parameter, const std::array<std::string_view, 32>& names) {
    constexpr const char* kShortForms[][2] = {
        {"Information", "Info"}, {"Children's", "Kids"}, {"Programs", "Pgms"}, {"Documentary", "Docu"}};
    std::vector<CNfParameterMultistringItem> items;
    for (const std::string_view name : names) {
        std::string text(name);
        CStringAbbr titles;
        titles.Add(text);
        for (const auto& [longForm, shortForm] : kShortForms) titles.AddIfReplaced(text, longForm, shortForm, -1, 0);
        items.emplace_back(titles, static_cast<int>(items.size()));
    }
    parameter.UpdateMultiStringListTo(&items, nullptr);
}

int RdsNumberOf(const std::string& text, int base) {
    return static_cast<int>(std::strtol(text.c_str(), nullptr, base));
}
int RdsCodeOrNone(const std::string& text) {
    return TrimmedCopy(text).empty() ? -1 : RdsCodeOf(text);
}

int AfCodeFromFrequency(double frequency) {
    constexpr int kFirstLongWave = 205, kFirstMediumWave = 220, kChannelKhz = 9;
    if (frequency >= 87.51 && frequency <= 107.94) return static_cast<int>((frequency - 87.49) * 10);
    if (frequency >= 153 && frequency <= 279) return static_cast<int>(frequency - 153) / kChannelKhz + kFirstLongWave;
    if (frequency >= 531 && frequency <= 1602)
        return static_cast<int>(frequency - 531) / kChannelKhz + kFirstMediumWave;
    return 0;
}

std::vector<CNfParameterMultistringItem> BuildAfItems() {
    constexpr int kLowestTenths = 876, kHighestTenths = 1079;
    std::vector<CNfParameterMultistringItem> items;
    items.emplace_back(MakeTitle("Off"), 0);
    for (int tenths = kLowestTenths; tenths <= kHighestTenths; ++tenths) {
        const double mhz = tenths / 10.0;
        items.emplace_back(MakeTitle(FormatString("%.01f MHz|%.01f", mhz, mhz).c_str()), AfCodeFromFrequency(mhz));
    }
    return items;
}
