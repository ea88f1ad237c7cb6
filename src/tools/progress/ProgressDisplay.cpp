#include "progress/ProgressDisplay.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string_view>

#include "nfcommonlib/data/numbers/LittleEndian.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace progress {
namespace {

constexpr size_t kMaxTextLength = 255;
constexpr int kBlockBytes = 1024;
constexpr int32_t kRecordBytes = 120;
constexpr size_t kSizeAt = 0, kStatusAt = 4;

struct TextField {
    size_t at, bytes;
    int decimals;
    const char* unit;
};
constexpr TextField kTextFields[kDescriptionCount] = {
    {8, 48, 2, "%"}, {56, 32, 2, "%"}, {88, 20, 1, "%"}, {108, 12, 0, ""}};

// Of a message such as "12000 bytes of 48000 remaining".
std::optional<double> ReadPercentDone(const std::string& message) {
    constexpr std::string_view kBetween = " bytes of ";
    const size_t at = message.find(kBetween);
    if (at == std::string::npos || message.find(" remaining", at + kBetween.size()) == std::string::npos) return {};
    const auto numberAt = [&](size_t start) { return static_cast<double>(std::strtoll(&message[start], nullptr, 10)); };
    const double left = numberAt(0), total = numberAt(at + kBetween.size());
    return total > 0 ? std::optional((total - left) * 100 / total) : std::nullopt;
}

}  // namespace

std::string CProgressDisplay::GetLine() const {
    return (descriptions_.front() + message_).substr(0, kMaxTextLength);
}

void CProgressDisplay::TakeText(const platform::WindowMessage& message) {
    std::string& text = message.lParam == kMessageText ? message_ : descriptions_[message.lParam - kFirstDescription];
    text = message.text.substr(0, kMaxTextLength);
}

void CNoteDisplay::OnMessage(const platform::WindowMessage& message) {
    if (message.message == kIgnoreMessages) ignoresMessages_ = message.lParam != 0;
    if (message.message != kText || ignoresMessages_) return;
    if (message.lParam == kMessageText || message.lParam == kFirstDescription) TakeText(message);
}

CShimDisplay::CShimDisplay(const char* blockName) : block_(kBlockBytes, SharedKind::Open, blockName) {}

void CShimDisplay::OnMessage(const platform::WindowMessage& message) {
    const bool isDescription =
        message.lParam >= kFirstDescription && message.lParam < kFirstDescription + kDescriptionCount;
    if (message.message == kIgnoreMessages) {
        ignoresMessages_ = message.lParam != 0;
    } else if (message.message == kStatus) {
        status_ = message.lParam;
        WriteRecord();
    } else if (message.message == kText && (isDescription || (message.lParam == kMessageText && !ignoresMessages_))) {
        TakeText(message);
        WriteRecord();
    }
}

void CShimDisplay::WriteRecord() {
    const std::string message = TrimmedCopy(message_);
    const std::optional<double> percent = ReadPercentDone(message);
    std::array<uint8_t, kRecordBytes> record = {};
    WriteLittleEndian(record, kSizeAt, kRecordBytes);
    WriteLittleEndian(record, kStatusAt, status_);
    for (int i = 0; i < kDescriptionCount; ++i) {
        const TextField& field = kTextFields[i];
        const std::string text =
            descriptions_[i] + (percent ? FormatString("%.*f%s", field.decimals, *percent, field.unit) : message);
        std::ranges::copy(text.substr(0, field.bytes - 1), record.begin() + field.at);
    }
    if (uint8_t* const data = block_.Lock()) {
        std::ranges::copy(record, data);
        block_.Unlock();
    }
}

}  // namespace progress
