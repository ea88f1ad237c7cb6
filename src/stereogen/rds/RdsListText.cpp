#include "stereogen/rds/RdsListText.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "stereogen/rds/RdsInterface.h"
#include "stereogen/rds/groups/AfList.h"

namespace {

constexpr int kSlash = -1;
constexpr int kMaxNumber = 100'000;
constexpr size_t kEonListMax = 25;

// Group codes and, when allowed, slashes.
int ReadGroupCodes(std::string_view text, size_t maxEntries, bool allowSlash, std::vector<int>& entries) {
    int type = -1;
    for (size_t i = 0; i <= text.size(); ++i) {
        const int error = -static_cast<int>(i) - 1;
        const char c = i < text.size() ? text[i] : ' ';
        const bool isVersion = c == 'A' || c == 'a' || c == 'B' || c == 'b';
        if (IsDigit(c)) {
            type = std::min(std::max(type, 0) * 10 + (c - '0'), kMaxNumber);
            continue;
        }
        if (isVersion != (type >= 0)) return error;
        if (isVersion) {
            const int code = RdsGroupCode(type, c == 'B' || c == 'b');
            if (code >= kRdsGroupCodes || entries.size() == maxEntries) return error;
            entries.push_back(code);
            type = -1;
        } else if (c == '/' && allowSlash) {
            if (entries.size() == maxEntries) return error;
            entries.push_back(kSlash);
        } else if (c != ' ' && c != ',' && c != ':') {
            return error;
        }
    }
    return static_cast<int>(entries.size());
}

}  // namespace

int ParseGroupSequence(std::string_view text, RdsGroupSequence& sequence) {
    std::vector<int> codes;
    const int result = ReadGroupCodes(text, RdsGroupSequence::kMaxCodes, false, codes);
    sequence.count = std::max(result, 0);
    std::copy_n(codes.begin(), sequence.count, sequence.codes.begin());
    return result;
}

int ParseGroupSubstitutes(std::string_view text, RdsGroupSequence& sequence) {
    std::vector<int> entries;
    const int result = ReadGroupCodes(text, RdsGroupSequence::kMaxSubstitutes, true, entries);
    sequence.substituteCounts.fill(0);
    if (result < 0) return result;
    int head = kSlash;
    for (int entry : entries) {
        if (entry == kSlash || head == kSlash) {
            head = entry;
            if (head != kSlash) sequence.substituteCounts[head] = 0;
        } else {
            sequence.substitutes[head][sequence.substituteCounts[head]++] = static_cast<uint8_t>(entry);
        }
    }
    return result;
}

int ParseTenths(std::string_view text, int maxCount, std::vector<int>& tenths) {
    tenths.clear();
    int value = -1;
    int decimals = -1;  // none yet without a point
    for (size_t i = 0; i <= text.size(); ++i) {
        const int error = -static_cast<int>(i) - 1;
        const char c = i < text.size() ? text[i] : ' ';
        if (IsDigit(c) && decimals < 1) {
            if (value < 0 && static_cast<int>(tenths.size()) == maxCount) return error;
            value = std::min(std::max(value, 0) * 10 + (c - '0'), kMaxNumber);
            if (decimals == 0) decimals = 1;
        } else if (c == '.' && value >= 0 && decimals < 0) {
            decimals = 0;
        } else if (c == ' ' || c == ',' || c == ':' || c == ';') {
            if (value >= 0) tenths.push_back(decimals == 1 ? value : value * 10);
            value = -1;
            decimals = -1;
        } else {
            return error;
        }
    }
    return static_cast<int>(tenths.size());
}

int AfCodeOfTenths(int tenthsOfMHz) {
    const int code = tenthsOfMHz - 875;
    return code >= 1 && code < RdsService::kAfCodes ? code : 0;
}

int BuildEonAfItems(const std::vector<int>& tenths, std::vector<EonAfItem>& items) {
    const auto add = [&](int variant, int first, int second) {
        items.push_back({static_cast<uint8_t>(variant), static_cast<uint8_t>(first), static_cast<uint8_t>(second)});
    };
    for (size_t i = 0; i < tenths.size();) {
        const int method = tenths[i] / 10;
        if (tenths[i] % 10 != 0 || method < 4 || method > 9) return kEonAfBadMethod;
        ++i;
        if (method == 4) {
            std::vector<int> codes;
            while (i < tenths.size() && AfCodeOfTenths(tenths[i])) codes.push_back(AfCodeOfTenths(tenths[i++]));
            const size_t count = codes.size();
            if (count > kEonListMax) return kEonAfBadMethod;
            codes.resize(count + 2, kAfFiller);
            add(method, kAfCountBase + static_cast<int>(count), codes[0]);
            for (size_t k = 1; k < count; k += 2) add(method, codes[k], codes[k + 1]);
        } else {
            if (tenths.size() - i < 2) return kEonAfIncomplete;
            const int tuning = AfCodeOfTenths(tenths[i]);
            const int mapped = AfCodeOfTenths(tenths[i + 1]);
            if (!tuning || !mapped) return kEonAfBadFrequency;
            add(method, tuning, mapped);
            i += 2;
        }
    }
    return 0;
}
