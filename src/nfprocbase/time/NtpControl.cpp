#include "nfprocbase/time/NtpControl.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/system/SystemControl.h"
#include "platform/system/TimeService.h"
#include "platform/text/ErrorNumbers.h"

namespace {

constexpr int kFreezeLimitMs = 60000;
constexpr uint32_t kIdleMs = 1000;
constexpr int kPoolNames = 4;  // 0 to 3 exist

}  // namespace

CNfParameter& CNtpControl::DeclareSwitch(CNfBuilder& tree) {
    auto toggle = NfMakeParameter(
        {.key = "pbtime_ntp_enable", .title = "NTP Synchronization|NTP Sync|NTP", .control = nftoggle}, this);
    toggle->userMask = 0;
    toggle->confirmMode = kNfConfirmOff;  // also stops a service that ran before it was ever switched on here
    toggle->confirmText = "The computer's time service ends, and its clock begins to drift.";
    switch_ = tree.AddParameter(std::move(toggle));
    return *switch_;
}

void CNtpControl::DeclareServers(CNfBuilder& tree, int count) {
    CNfTableDeclarer(tree, nullptr)
        .Repeat(count)
        .BeforeAdd([this](CNfParameter& server, const NfRow&, int i) {
            if (i < kPoolNames) server.SetQuiet(FormatString("%i.pool.ntp.org", i));
            server.Set(NfFlag::BreakBefore, i == 0);
            server.userMask = 0;
            servers_.push_back(&server);
        })
        .Declare(
            {.key = "pbtime_ntp_server_{i}",
             .title = "Server {i}|Srv {i}|{i}",
             .control = nfedit,
             .type = nfstring,
             .repeat = true,
             .set = NfFlag::DigitsFirst,
             .gray = {{NfGray::NotEqual, "pbtime_ntp_enable", 0}},
             .helpId = "pbtime_ntp_server",
             .isValidText = [](std::string_view text) { return text.empty() || platform::IsTimeServerName(text); }});
}

void CNtpControl::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    const bool isOn = switch_ && switch_->GetValue() != 0;
    if (!parameter && kind == NfKind::Loaded && !isLoaded_.exchange(true)) {
        isPassWanted_ = isOn;  // the system may have forgotten
        thread_.SetFreezeLimits(kFreezeLimitMs, kFreezeLimitMs);
        thread_.Start();
    } else if (parameter && isLoaded_ && (kind == NfKind::Changed || kind == NfKind::ClientChanged)) {
        if (kind == NfKind::ClientChanged) {
            log_.Log(kLogNotice, "NfPbTimeDate: USER %s NTP Service", isOn ? "enabled" : "disabled");
        }
        isPassWanted_ = true;
        thread_.Wake();
    }
}

void CNtpControl::ThreadProc(CSimpleThread& thread) {
    bool hasBeenOn = false;
    do {
        if (!isPassWanted_.exchange(false)) continue;
        const bool isOn = switch_->GetValue() != 0;
        hasBeenOn = hasBeenOn || isOn;
        isWorking_ = hasBeenOn;
        if (hasBeenOn) NtpServiceControl(isOn);
        isWorking_ = false;
    } while (thread.WaitForStop(kIdleMs));
}

void CNtpControl::NtpServiceControl(bool on) {
    std::vector<std::string> names;
    for (const CNfParameter* const server : servers_) {
        const std::string name = TrimmedCopy(server->GetValueText());
        if (platform::IsTimeServerName(name)) {
            names.push_back(name);
        } else if (!name.empty()) {
            log_.Log(kLogWarning, "NfPbTimeDate: %s is no host name and is left out", server->key.c_str());
        }
    }
    if (platform::SetTimeService(on, names)) {
        log_.Log(kLogInfo, "NfPbTimeDate: NTP service %s", on ? "started" : "stopped");
    } else {
        log_.Log(kLogError, "NfPbTimeDate: NTP service not %s: %s", on ? "started" : "stopped",
                 platform::ErrorText(platform::LastError()).c_str());
    }
}
