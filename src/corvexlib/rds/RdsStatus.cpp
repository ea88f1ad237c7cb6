#include "corvexlib/rds/RdsStatus.h"

#include <algorithm>
#include <cmath>

#include "corvexlib/rds/RdsGuiHelpers.h"
#include "corvexlib/rds/RdsParameterSet.h"
#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/net/OwnPorts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "stereogen/rds/RdsInterface.h"
#include "stereogen/rds/text/RdsCharset.h"
#include "stereogen/rds/uecp/UecpLinkState.h"

namespace {

constexpr platform::TickMs kAgeIntervalMs = 900;
constexpr uint32_t kOverdueColour = 0xFF8080;
constexpr int kOff = 0, kInternal = 1, kLastExternal = 3;  // values of rds_enable

struct StateTitle {
    int state;
    const char* title;  // {q}: quality of the signal
};
constexpr StateTitle kExternalStates[] = {
    {kRdsExternalOk, "OK - Input Quality {q} %|OK - Input Q {q} %|OK - Q {q} %"},
    {kRdsExternalSyncing, "Synchronizing - Quality {q} %|Synchronizing - Q {q} %|Syncing - Q {q} %"},
    {kRdsExternalNoSignal, "No RDS signal or input level too low|No or low signal|No signal"},
    {kRdsExternalLow, "Low level - Quality {q} %|Low level - Q {q} %"},
    {kRdsExternalLowInput, "Low input level|Low level|Low"},
    {-1, "NOT SET"},
};

CStringAbbr TitleOfExternalState(int state, float errorRatio) {
    const float quality = std::min(100.0F, 103 * std::clamp(1 - errorRatio, 0.0F, 1.0F));
    const auto* const found = std::ranges::find(kExternalStates, state, &StateTitle::state);
    CStringAbbr title = MakeTitle(found == std::end(kExternalStates) ? "PROGRAM ERROR" : found->title);
    title.SearchReplace("{q}", FormatString("%.0f", static_cast<double>(quality)).c_str());
    return title;
}

int TenthsOf(float percent) {
    return static_cast<int>(std::lround(10 * percent));
}

std::string TextOrNone(const std::string& text) {
    return text.empty() ? "N/A" : text;
}

}  // namespace

void CRdsStatus::Update(RdsGenerator& rds, const UecpLinkState& link, float injectionLevel, platform::TickMs now) {
    UpdateMessageAge(now);
    UpdateServers(link);
    const int mode = parameters_.Value("rds_enable");
    if (mode == kOff) {
        ShowOff();
    } else if (mode == kInternal) {
        ShowInternal(rds, injectionLevel);
    } else if (mode <= kLastExternal) {
        ShowExternal(rds, injectionLevel);
    }
}

void CRdsStatus::UpdateMessageAge(platform::TickMs now) {
    const bool isOff = parameters_.Value("rds_enable") == kOff;
    if (isOff || parameters_.IsAnyUecpOn()) {
        parameters_.ShowTitle("rds_msg_age", MakeTitle(isOff ? "RDS disabled" : "UECP enabled"));
        parameters_.ShowValue("rds_msg_age", 1);
        return;
    }
    if (now - lastAgeUpdate_ < kAgeIntervalMs) return;
    lastAgeUpdate_ = now;
    const std::string defaultPs = parameters_.Text("rds_default_ps"), defaultRt = parameters_.Text("rds_default_rt");
    const int seconds =
        messageAge_.Update(parameters_.Text("rds_ps"), parameters_.Text("rds_rt"), defaultPs, defaultRt, now);

    const int timeout = parameters_.Value("rds_msg_timeout");
    const bool isOverdue = timeout != 0 && seconds >= timeout;
    if (isOverdue) {
        // As if typed, so that they go on air.
        if (!defaultPs.empty()) parameters_.Find("rds_ps")->SetText(defaultPs);
        if (!defaultRt.empty()) parameters_.Find("rds_rt")->SetText(defaultRt);
    }
    const std::string age = FormatString("%02i:%02i", seconds / 60, seconds % 60);
    const std::string title = seconds < 3600 ? "Message Age: " + age + "|Msg Age: " + age
                                             : "Message Age: > 1 hour|Message Age: > 1 hr|Msg Age: > 1 hr";
    parameters_.ShowTitle("rds_msg_age", MakeTitle(title.c_str()), isOverdue ? kOverdueColour : kNfNoColour);
    parameters_.ShowValue("rds_msg_age", 0);
}

void CRdsStatus::UpdateServers(const UecpLinkState& link) const {
    constexpr int kTransportMask = 0xFF, kTcp = 1, kUdp = 2;
    for (int slot = 0; slot < kUecpSlots; ++slot) {
        const UecpLinkState::Slot& state = link.slots[static_cast<size_t>(slot)];
        const int setting = parameters_.Value("uecp_on_" + std::to_string(slot));
        const std::string owner =
            FindPortOwner(RdsNumberOf(parameters_.Text("uecp_port_dec_" + std::to_string(slot)), 10));
        const std::string count = std::to_string(state.messageCount);
        std::string title;
        if (setting == 0 || parameters_.Value("rds_enable") == kOff) {
            title = "Disabled";
        } else if (!owner.empty()) {
            title = "This port belongs to " + owner + "|Port taken";
        } else if ((setting & kTransportMask) == kUdp) {
            title = count + " messages|" + count + " msgs";
        } else if ((setting & kTransportMask) == kTcp) {
            title = state.connected
                        ? "Connected: " + count + " messages|Conn: " + count + " messages|Conn: " + count + " msgs"
                        : "Not Connected";
        }
        parameters_.ShowTitle("uecp_status_" + std::to_string(slot), MakeTitle(title.c_str()));
    }
}

void CRdsStatus::ShowOff() const {
    parameters_.ShowTitle("rds_ext_status", MakeTitle("RDS Disabled"));
    ShowOnAir("", "", "RDS OFF");
    parameters_.ShowText("rds_cur_ct", "N/A");
    parameters_.ShowValue("rds_status_inj_level", 0);
}

void CRdsStatus::ShowInternal(RdsGenerator& rds, float injectionLevel) const {
    parameters_.ShowTitle("rds_ext_status", MakeTitle("RDS Encoder Active|RDS Active"));
    parameters_.ShowValue("rds_status_inj_level", TenthsOf(injectionLevel));

    std::string ps, rt = "Off", time = "Off";
    bool isNew = false;
    (void)StGen_GetCurrentPsText(rds, ps, isNew);
    if (parameters_.Value("rds_rt_enable") != 0 && StGen_GetCurrentRtText(rds, rt, isNew)) {
        rt = RdsTextToLatin(rt);
        TrimRight(rt, "\r");
        TrimSpaces(rt);
    }
    ShowOnAir(RdsTextToLatin(ps), rt);
    if (StGen_GetClockTimeEnabled(rds) && !StGen_GetCurrentCtText(rds, time, isNew)) time = "Wait";
    parameters_.ShowText("rds_cur_ct", time);
}

void CRdsStatus::ShowExternal(const RdsGenerator& rds, float injectionLevel) const {
    const int state = StGen_GetExtRdsState(rds), level = TenthsOf(injectionLevel);
    parameters_.ShowTitle("rds_ext_status", TitleOfExternalState(state, StGen_GetExtRdsQuality(rds)));
    parameters_.ShowValue("rds_status_inj_level", state == kRdsExternalOk    ? level
                                                  : state == kRdsExternalLow ? level / 2
                                                                             : 0);
    std::string ps, rt;
    char text[64] = "N/A";
    if (monitor_) {
        ps = RdsTextToLatin(monitor_->GetPs());
        rt = RdsTextToLatin(monitor_->GetRt());
        TrimSpaces(rt);
        platform::SystemTime time;
        if (monitor_->GetClockTime(time)) FormatSystemTime(text, sizeof(text), time);
    }
    ShowOnAir(TextOrNone(ps), TextOrNone(rt));
    parameters_.ShowText("rds_cur_ct", text);
}

void CRdsStatus::ShowOnAir(const std::string& ps, const std::string& rt, const char* alarmText) const {
    for (const char* key : {"rds_cur_ps", "rds_cur_ps_only"}) parameters_.ShowText(key, ps);
    for (const char* key : {"rds_cur_rt", "rds_cur_rt_only"}) parameters_.ShowText(key, rt);
    parameters_.ShowText("rds_status_cur_ps", alarmText ? alarmText : ps);
    parameters_.ShowText("rds_status_cur_rt", alarmText ? alarmText : rt);
}
