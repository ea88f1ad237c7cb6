#include "newframeworklib/appliance/NfRackmount.h"

#include <optional>

#include "newframeworklib/params/NfParameter.h"

namespace {

using namespace WatchdogMessage;
using Command = CNfRackmount::Command;

// A watchdog that is busy for longer finds the message afterwards, also when this program has ended by then.
constexpr uint32_t kSendLimitMs = 2000;

std::optional<platform::WindowMessage> MakeMessage(Command command, int recoveryNumber) {
    switch (command) {
        case Command::EndNotice:
            return {{kEnd, kFirst, -kFirst}};
        case Command::RunUpdater:
            return {{kRunAfter, kFirst, -kFirst}};
        case Command::RunRemoteUpdater:
            return {{kRunAfter, kSecond, -kSecond}};
        case Command::RunRecovery:
            return {{kRunAfter, kRecovery, recoveryNumber}};
        case Command::StopSupervising:
            return {{kEnd, kSecond, -kSecond}};
        case Command::ResumeSupervising:
            return {{kEnd, kThird, -kThird}};
        default:
            return std::nullopt;
    }
}

}  // namespace

CNfRackmount::~CNfRackmount() {
    for (CNfParameter* const parameter : {updaterParameter_.load(), stopParameter_.load()}) {
        if (parameter) parameter->RemoveCallback(this);
    }
}

void CNfRackmount::Connect(CNfRackmount_Callback* owner, const std::string& shellTitle) {
    owner_ = owner;
    watchdog_ = platform::FindWindowByTitle(shellTitle);
    isFound_ = watchdog_ != 0;
    if (isFound_) window_.Create(kClientTitle);
    hasSentCommand_ = false;
}

bool CNfRackmount::SendWatchdogCommand(Command command, int recoveryNumber) {
    if (watchdog_ == 0 || hasSentCommand_.exchange(true)) return false;
    if (const auto message = MakeMessage(command, recoveryNumber)) {
        platform::SendWindowMessage(watchdog_, *message, kSendLimitMs);
    }
    if (owner_ && (command == Command::RunRemoteUpdater || command == Command::RunRecovery)) owner_->OnWatchdogClose();
    return true;
}

void CNfRackmount::AttachUpdaterParameter(CNfParameter& parameter) {
    Attach(updaterParameter_, parameter);
}

void CNfRackmount::AttachStopParameter(CNfParameter& parameter) {
    Attach(stopParameter_, parameter);
}

void CNfRackmount::Attach(std::atomic<CNfParameter*>& role, CNfParameter& parameter) {
    CNfParameter* none = nullptr;
    if (role.compare_exchange_strong(none, &parameter)) parameter.AddCallback(this);
}

bool CNfRackmount::HandleWindowMessage(WindowHandle /*window*/, uint32_t message, int32_t wParam, int32_t lParam,
                                       int32_t& result) {
    if (message == kHello && wParam == kFirst) {
        watchdog_ = static_cast<WindowHandle>(lParam);
        isSupervised_ = true;
    }
    if (message != kHeartbeat) return false;
    isSupervised_ = true;  // a program that has replaced itself by a new run may not be greeted again
    result = wParam ^ lParam;
    return true;
}

void CNfRackmount::NfParameterCallback(CNfParameterCallback* /*source*/, CNfParameter* parameter, int kind,
                                       void* /*data*/) {
    if (!parameter || (kind != NfKind::Changed && kind != NfKind::ClientChanged)) return;
    const int value = parameter->GetValue();
    if (parameter == updaterParameter_ && value != 0) {
        SendWatchdogCommand(value == 1 ? Command::RunRemoteUpdater : Command::RunRecovery, value);
    }
    if (parameter == stopParameter_ && value == 1) hasSentStop_ = SendWatchdogCommand(Command::StopSupervising);
    if (parameter == stopParameter_ && value == 0 && hasSentStop_.exchange(false)) {
        hasSentCommand_ = false;
        SendWatchdogCommand(Command::ResumeSupervising);
        hasSentCommand_ = false;  // all is as before
    }
}
