#include "nfprocbase/audio/device/DeviceChannelItems.h"

#include <algorithm>
#include <span>

#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

using Items = std::span<CNfParameterMultistringItem>;

// In this order: later ones shorten what earlier ones have left.
constexpr struct {
    const char* text;
    const char* shorter;
} kAbbreviations[] = {{"High Definition", "HD"},
                      {"Not Connected", "N/C"},
                      {"Glisseo", "GL"},
                      {"Pipeline", "Pipe"},
                      {"Virtual Audio Cable", "VAC"},
                      {"Virtual Cable", "VAC"},
                      {"HD Audio", "HD"},
                      {"Input", "In"},
                      {"Output", "Out"},
                      {"Analog", "Anlg"},
                      {"Digital", "Dig"},
                      {"SPDIF", "S/P"},
                      {"S/PDIF", "S/P"},
                      {"Optical", "Opt"},
                      {"Coaxial", "Coax"},
                      {"Anlg", "A"},
                      {"Dig", "D"},
                      {"S/P", "SP"}};

// Between two digits.
bool IsInsideNumber(const std::string& text, size_t position) {
    const auto isDigit = [&](size_t i) { return i < text.size() && text[i] >= '0' && text[i] <= '9'; };
    return position > 0 && isDigit(position - 1) && isDigit(position);
}

// Characters that all texts have in common, as far as something is left of each and no number is cut: "Out 11" and
// "Out 12" share "Out ".
size_t CommonLength(Items items, bool atEnd) {
    const std::string first = items.front().GetLongestText();
    size_t length = first.size();
    for (const CNfParameterMultistringItem& item : items) {
        const std::string text = item.GetLongestText();
        const auto end = atEnd ? std::mismatch(first.rbegin(), first.rend(), text.rbegin(), text.rend()).first.base()
                               : std::mismatch(first.begin(), first.end(), text.begin(), text.end()).first;
        const auto common = static_cast<size_t>(atEnd ? first.end() - end : end - first.begin());
        length = std::min({length, common, text.empty() ? 0 : text.size() - 1});
    }
    const auto cutsNumber = [&](const CNfParameterMultistringItem& item) {
        const std::string text = item.GetLongestText();
        return IsInsideNumber(text, atEnd ? text.size() - length : length);
    };
    while (length > 0 && std::ranges::any_of(items, cutsNumber)) --length;
    return length;
}

// A to Z, then AA, AB and so on.
std::string LettersOf(int index) {
    constexpr int kLetters = 26;
    const std::string last(1, static_cast<char>('A' + index % kLetters));
    return index < kLetters ? last : LettersOf(index / kLetters - 1) + last;
}

void ShortenTitles(Items items) {
    if (items.size() > 1) {
        if (const size_t length = CommonLength(items, true)) {
            for (auto& item : items) item.Add(item.GetLongestText().substr(0, item.GetLongestText().size() - length));
        }
        if (const size_t length = CommonLength(items, false)) {
            for (auto& item : items) item.Add(item.GetLongestText().substr(length));
        }
    }
    for (auto& item : items) {
        std::string text = item.GetShortest();
        for (const auto& abbreviation : kAbbreviations) {
            item.AddIfReplaced(text, abbreviation.text, abbreviation.shorter, -1, 0);
        }
    }
}

}  // namespace

std::vector<CNfParameterMultistringItem> MakeDeviceChannelItems(const std::vector<std::string>& names) {
    std::vector<CNfParameterMultistringItem> items{{MakeTitle("Off"), -1, "Off"}};
    const auto isSame = [&names](size_t a, size_t b) { return b < names.size() && EqualNoCase(names[a], names[b]); };
    int repetition = 0;
    for (size_t i = 0; i < names.size(); ++i) {
        std::string title = names[i];
        SearchReplace(title, "_", " ");
        const bool repeats = i > 0 && isSame(i, i - 1);
        repetition = repeats ? repetition + 1 : 0;
        if (repeats || isSame(i, i + 1)) title += " " + LettersOf(repetition);
        CStringAbbr titles;
        titles.Add(title);
        items.emplace_back(titles, static_cast<int>(i), names[i].c_str());
    }
    ShortenTitles(Items(items).subspan(1));
    return items;
}
