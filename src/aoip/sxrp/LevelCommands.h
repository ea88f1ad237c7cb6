#pragma once

#include "aoip/sxrp/SxRP_CmdBase.h"
#include "nfcommonlib/data/buffers/StateHold.h"

// Meters and level alarms. Every channel has them under SRC or DST; a stereo one also as a port, under ICH or OCH.
// Levels are in centibels below full scale.

namespace aoip {

struct LevelFamily {
    const char* word;
    bool isPort;
};

// Is never sent unasked. Each reply holds the peaks since the one before.
class CSxRP_CmdMTR final : public CSxRP_CmdBase {
public:
    CSxRP_CmdMTR(SxRPClient& client, int number, CSxChBase& channel, LevelFamily family);

    void Sample();
    std::string Print() override;

private:
    void Clear();

    CSxChBase& channel_;
    const LevelFamily family_;
    std::vector<int> peaks_;
    bool hasSample_ = false;
    std::optional<TickMs> printTick_;
};

// Holds for a while that a level has reached its threshold.
struct CSxRP_CmdLVL_Alarm {
    bool Update(int level, TickMs now) { return hold.UpdateChanged(level >= threshold, now); }  // true: changed
    bool IsRaised() const { return hold.IsSet() != isInverted; }

    const char* word;
    int threshold;
    bool isInverted;
    CStateHold hold;
};

struct CSxRP_CmdLVL_Channel {
    std::string Describe(const CSxRP_CmdLVL_Alarm& alarm) const;

    std::string prefix;  // "LVL ICH 1.L"
    CSxRP_CmdLVL_Alarm clip{"CLIP", 0, false, CStateHold(3000)};
    CSxRP_CmdLVL_Alarm low{"LOW", -600, true, CStateHold(10000)};
};

// Thresholds and times are the session's own, so anybody may set them.
class CSxRP_CmdLVL final : public CSxRP_CmdBase {
public:
    CSxRP_CmdLVL(SxRPClient& client, int number, CSxChBase& channel, LevelFamily family);

private:
    bool NeedsLogin() const override { return false; }
    bool HandleWhole(const Tokens& tokens) override;
    bool SetValue(const Attribute& attribute) override;
    void Poll() override;

    CSxChBase& channel_;
    const std::string name_;  // "LVL ICH 1"
    std::vector<CSxRP_CmdLVL_Channel> channels_;
};

}  // namespace aoip
