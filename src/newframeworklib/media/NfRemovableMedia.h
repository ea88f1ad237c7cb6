#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "platform/files/Disks.h"

class CNfBuilder;

struct CNfRemovableMediaFilter {
    CStringAbbr title;              // begins the status text; may be empty
    CNfBuilder* builder = nullptr;  // shows the parameters; may be absent
    std::string path;               // where the medium is mounted
    int fullBelowKiB = 102400;
    bool polls = true;  // else the owner calls Poll
    bool hasStatusLabel = false;
    int index = 0;
    std::string keySuffix;
    std::function<std::optional<uint64_t>(const std::string& path)> getFreeBytes = platform::GetFreeBytesOfMedium;
};

// Looks every two seconds whether a USB stick or the like is there and has room. Must outlive the builder's use.
class CNfRemovableMedia final : private CUtilityTimerCallback, private CNfParameterCallback {
public:
    ~CNfRemovableMedia() override { Stop(); }

    void Init(const CNfRemovableMediaFilter& filter);
    void Stop();

    // Any thread, after Init. Until the first poll there is no medium.
    void Poll();
    void SetPath(const std::string& path);  // polls
    bool HasPolled() const { return hasPolled_; }
    uint64_t GetFreeBytes() const { return freeBytes_; }
    bool IsMediaPresent() const { return noMedia_->GetValue() == 0; }
    bool IsMediaFull() const { return mediaFull_->GetValue() != 0; }

    // For the owner's commands: they hold while there is no medium or no room.
    const CNfParameterAutoGrayList& GetGrayConditions() const { return grayConditions_; }

private:
    void OnTimer(CUtilityTimer*) override { Poll(); }
    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}
    const char* GetCallbackName() override { return "CNfRemovableMedia"; }

    std::unique_ptr<CNfParameter> Declare(const char* key, const char* title, std::optional<int> state);

    CNfRemovableMediaFilter filter_;
    std::unique_ptr<CNfParameter> noMedia_, status_, mediaFull_;
    CNfParameterAutoGrayList grayConditions_;
    std::atomic<uint64_t> freeBytes_{0};
    std::atomic<bool> hasPolled_{false};
    CLogMgrClient log_;
    CSimpleMutex lock_{"CNfRemovableMedia::mutexTimer"};
    CUtilityTimer timer_;
};
