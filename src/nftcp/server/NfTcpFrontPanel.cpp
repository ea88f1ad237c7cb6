#include "nftcp/server/NfTcpFrontPanel.h"

#include <chrono>

bool CNfTcpFrontPanel::AskAndWait(NfTcpFrontPanelCode code, uint32_t timeoutMs) {
    std::unique_lock guard(lock_);
    isAnswered_[code] = false;
    guard.unlock();
    if (!ask_(code)) return false;
    guard.lock();
    return answered_.wait_for(guard, std::chrono::milliseconds(timeoutMs), [&] { return isAnswered_[code]; });
}

bool CNfTcpFrontPanel::GetSettings(uint32_t timeoutMs, std::vector<std::string>& settings) {
    if (!AskAndWait(kNfTcpSendSettings, timeoutMs)) return false;
    const std::lock_guard guard(lock_);
    settings = settings_;
    return true;
}

void CNfTcpFrontPanel::OnFrontPanelSettings(std::vector<std::string> settings) {
    const std::lock_guard guard(lock_);
    settings_ = std::move(settings);
    isAnswered_[kNfTcpSendSettings] = true;
    answered_.notify_all();
}

void CNfTcpFrontPanel::OnFrontPanelReloaded() {
    const std::lock_guard guard(lock_);
    isAnswered_[kNfTcpReloadSettings] = true;
    answered_.notify_all();
}
