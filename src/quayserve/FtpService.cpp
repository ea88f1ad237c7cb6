#include "quayserve/FtpService.h"

#include <algorithm>

#include "nfcommonlib/net/AddressTexts.h"
#include "platform/threads/Clock.h"

namespace quayserve {

void CFtpLog::Open(const std::string& path) {
    const std::lock_guard guard(lock_);
    static_cast<void>(file_.Open(path, platform::CFile::Mode::Append));
}

void CFtpLog::Close() {
    const std::lock_guard guard(lock_);
    file_.Close();
}

void CFtpLog::Write(const std::string& text) {
    const std::lock_guard guard(lock_);
    if (!file_.IsOpen()) return;
    const platform::SystemTime now = platform::LocalTimeNow();
    static_cast<void>(file_.Write(FormatString("[%04i-%02i-%02i %02i:%02i:%02i] %s\r\n", now.year, now.month, now.day,
                                               now.hour, now.minute, now.second, text.c_str())));
}

void CFtpService::AddCallback(CQuayserve_Callback* callback) {
    const CGrabSimpleMutex grab(&callbackLock_, "AddCallback");
    if (std::ranges::find(callbacks_, callback) == callbacks_.end()) callbacks_.push_back(callback);
}

bool CFtpService::Ask(FtpEvent question, const std::string& path, const std::string& secondPath) {
    const CGrabSimpleMutex grab(&callbackLock_, "Ask");
    return std::ranges::all_of(callbacks_, [&](auto* owner) { return owner->OnFtpEvent(question, path, secondPath); });
}

void CFtpService::Tell(FtpEvent news, const std::string& path, const std::string& secondPath) {
    const CGrabSimpleMutex grab(&callbackLock_, "Tell");
    for (CQuayserve_Callback* const owner : callbacks_) owner->OnFtpEvent(news, path, secondPath);
}

bool CFtpService::TakeLogin() {
    for (int count = logins_; settings.maxLogins < 0 || count < settings.maxLogins;) {
        if (logins_.compare_exchange_weak(count, count + 1)) return true;
    }
    return false;
}

void CFtpService::ReportWrongPassword(uint32_t address) {
    refusals_.Warn("FTP: %s refused, wrong user name or password", FormatIpAddress(address).c_str());
}

}  // namespace quayserve
