#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <vector>

#include "nfcommonlib/logs/EventWarnings.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/files/File.h"
#include "quayserve/QuayserveCallback.h"
#include "quayserve/QuayserveConfig.h"

namespace quayserve {

// Lines with date and time. Without a file they go nowhere. Any thread.
class CFtpLog {
public:
    void Open(const std::string& path);
    void Close();
    void Write(const std::string& text);

private:
    std::mutex lock_;
    platform::CFile file_;
};

// What the connections of a server share. Any thread; the two records do not change while there are connections.
class CFtpService {
public:
    void AddCallback(CQuayserve_Callback* callback);
    [[nodiscard]] bool Ask(FtpEvent question, const std::string& path, const std::string& secondPath = "");
    void Tell(FtpEvent news, const std::string& path, const std::string& secondPath = "");

    [[nodiscard]] bool TakeLogin();  // false at the limit
    void GiveBackLogin() { --logins_; }
    int GetLoginCount() const { return logins_; }
    void ReportWrongPassword(uint32_t address);  // to the operator, in the log "Event", which guesses cannot fill

    CQuayserveConfig config;
    FtpSettings settings;
    CFtpLog log;

private:
    CSimpleMutex callbackLock_{"CFtpService::callbacks"};  // also while they run
    std::vector<CQuayserve_Callback*> callbacks_;
    std::atomic<int> logins_{0};
    CEventWarnings refusals_;
};

}  // namespace quayserve
