#include "nfprocbase/recovery/NfPbStartTimes.h"

#include <algorithm>
#include <vector>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "platform/files/File.h"

namespace {

constexpr char kForceText[] = "force_recovery";
constexpr size_t kLinesKept = 20, kLongestFile = 8190, kLongestLine = 255;
constexpr int64_t kSecond = 10'000'000;

std::vector<std::string> ReadLines(const std::string& path) {
    std::string text = platform::ReadWholeFile(path, kLongestFile).value_or("");
    std::erase(text, '\r');
    std::vector<std::string> lines = SplitString(text, '\n');
    if (std::ranges::any_of(lines, [](const std::string& line) { return line.size() > kLongestLine; })) lines.clear();
    return lines;
}

}  // namespace

std::string CNfPbStartTimes::GetPath() const {
    return process_.GetFilePath("start_times.log");
}

CNfPbStartTimes::Verdict CNfPbStartTimes::NoteStart(int64_t fileTimeNow) {
    isOnTrial_ = true;
    std::vector<std::string> lines = ReadLines(GetPath());
    char now[32];
    FormatSystemTime(now, sizeof now, platform::FileTimeToSystemTime(fileTimeNow));
    lines.emplace_back(now);
    const bool isForced = EqualNoCase(lines.front(), kForceText);
    if (lines.size() > kLinesKept) lines.erase(lines.begin(), lines.end() - kLinesKept);
    std::string text;
    for (const std::string& line : lines) text += line + "\r\n";
    (void)platform::WriteWholeFile(GetPath(), text);
    if (isForced) return Verdict::Forced;

    const auto earlierStarts = static_cast<size_t>(process_.setup->recoveryStarts);
    if (lines.size() <= earlierStarts) return Verdict::Normal;
    const int64_t first = ParseDateTimeToFileTime(lines[lines.size() - 1 - earlierStarts]);
    const int64_t seconds = (ParseDateTimeToFileTime(now) - first) / kSecond;
    return seconds > 0 && seconds < process_.setup->recoverySeconds ? Verdict::TooRapid : Verdict::Normal;
}

// The calendar could not tell which starts are long past: a computer without a battery begins at the same time after
// each power failure.
void CNfPbStartTimes::EndTrial() {
    if (isOnTrial_.exchange(false)) Forget();
}

void CNfPbStartTimes::ForceRecovery() {
    isOnTrial_ = false;  // whose end would take the mark away
    (void)platform::WriteWholeFile(GetPath(), kForceText);
}

void CNfPbStartTimes::Forget() const {
    (void)platform::DeleteFile(GetPath());
}
