#include "nfprocbase/software/NfPbFirmwareUpdater.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr int kBlockBytes = 1024;
constexpr size_t kStateAt = 4, kStateBytes = 4, kRecordBytes = 120;
constexpr std::pair<size_t, size_t> kTextFields[] = {{8, 48}, {56, 32}, {88, 20}, {108, 12}};
enum State : char { kNothingNew = 0, kDone = 2, kFailed = 3 };
constexpr uint32_t kDoneColour = 0xA0FFA0, kFailedColour = 0xFFA0A0;
constexpr uint32_t kReadingTimeMs = 7000;

CStringAbbr ReadTitles(const std::string& record) {
    CStringAbbr titles;
    for (const auto& [at, bytes] : kTextFields) {
        std::string text = CutAtChar(record.substr(at, bytes), '\0');
        SearchReplace(text, "%", "%%");
        if (!text.empty()) titles.Add(text);
    }
    return titles;
}

}  // namespace

CNfPbRemoteUpdater_Firmware::CNfPbRemoteUpdater_Firmware(CNfParameter& status, const std::string& blockName)
    : status_(status), blockName_(blockName), block_(kBlockBytes, SharedKind::Create, blockName.c_str()) {
    if (uint8_t* const data = block_.Lock()) {
        std::fill_n(data, kRecordBytes, 0);
        block_.Unlock();
    }
}

bool CNfPbRemoteUpdater_Firmware::Start(const std::string& checkedProgram) {
    return block_.IsValid() &&
           process_.Start({.arguments = {checkedProgram, "/RUN=" + blockName_}, .newSession = true});
}

bool CNfPbRemoteUpdater_Firmware::Poll() {
    std::string record(kRecordBytes, '\0');
    if (uint8_t* const data = block_.Lock()) {
        std::copy_n(data, kRecordBytes, record.begin());
        std::fill_n(data + kStateAt, kStateBytes, 0);
        block_.Unlock();
    }
    const char state = record[kStateAt];
    if (state != kNothingNew) {
        status_.SetTitle(nullptr, ReadTitles(record));
        status_.SetColour(nullptr, state == kDone ? kDoneColour : state == kFailed ? kFailedColour : kNfNoColour);
    }
    // One that has crashed reports nothing, and must not keep the station off the air.
    if (!endedAt_ && (state == kDone || state == kFailed || !process_.IsRunning())) endedAt_ = platform::TickCount();
    return endedAt_ && platform::TickCount() - *endedAt_ >= kReadingTimeMs;
}
