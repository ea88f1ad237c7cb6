#include <gmock/gmock.h>

#include "newframeworklib/tree/NfParameterTable.h"
#include "nfguipages/fixture/MainWindowBench.h"
#include "nfguipages/services/power/VoDivMonitorPower.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class MonitorPower : public CMainWindowBench {
protected:
    MonitorPower() {
        Mirror([](CNfBuilder& builder) {
            static constexpr NfRow kRows[] = {
                {.key = "panel_monitor_power", .title = "Timeout", .value = 5},
                {.key = "panel_monitor_power_mute", .control = nftoggle, .clear = NfFlag::Visible},
                {.key = "panel_monitor_power_wake", .title = "Wake", .control = nfcommand, .type = nfnodata}};
            CNfTableDeclarer(builder, nullptr).Declare(kRows);
        });
    }
    bool IsDark() { return Parameter("panel_monitor_power_mute").GetValue() != 0; }
};

TEST_F(MonitorPower, StaysOffThroughAWrapOfTheTicks) {
    std::vector<bool> switches;
    CVoDivMonitorPower power({.idleTime = &Parameter("panel_monitor_power"), .switchScreen = [&](bool on) {
                                  switches.push_back(on);
                                  return false;
                              }});
    for (int quarter = 0; quarter < 6; ++quarter) {
        power.Check();
        Advance(1U << 30);
    }
    EXPECT_TRUE(power.IsMuted());
    EXPECT_FALSE(power.IsScreenOff()) << "it cannot be switched";
    Parameter("panel_monitor_power").SetRaw(0);
    power.Check();
    EXPECT_THAT(switches, ElementsAre(true, false, true));
}

TEST_F(MonitorPower, TheTouchThatWakesAPanelWorksNothing) {
    params.frontPanel = params.isRectGiven = true;
    Open();
    const std::string title = GetOpenTitle();
    Advance(4900);
    EXPECT_FALSE(IsDark());
    EXPECT_TRUE(Parts().displays.HasDisplays());
    Advance(1200);
    EXPECT_TRUE(IsDark());
    EXPECT_FALSE(Parts().displays.HasDisplays()) << "they would be painted for nobody";

    ClickButton("Station");
    Advance(3000);
    EXPECT_FALSE(IsDark());
    EXPECT_TRUE(Parts().displays.HasDisplays());
    EXPECT_EQ(GetOpenTitle(), title);
    ClickButton("Station");
    EXPECT_EQ(GetOpenTitle(), "Station");
}

TEST_F(MonitorPower, ADarkPanelLocksAndTheEngineWakesIt) {
    Parameter("security_password").SetText("admin");
    params.frontPanel = params.isRectGiven = params.startUnlocked = true;
    Open();
    Advance(6100);
    EXPECT_EQ(GetOpenTitle(), "Locked");
    Parameter("panel_monitor_power_wake").TriggerCommand(nullptr);
    Advance(600);
    EXPECT_FALSE(IsDark());

    CNfParameter& typed = *Parts().lock.GetPage().FindParameter("panel_password");
    typed.SetValueText(nullptr, "admin", NF_CLIENT);
    Advance(6100);
    EXPECT_EQ(typed.GetValueText(), "") << "the next one only had to press the button";
}

// Else the touch that wakes the panel could answer it, and so could anybody in front of the lock.
TEST_F(MonitorPower, ADarkPanelTakesItsQuestionsBack) {
    Parameter("security_password").SetText("admin");
    Parameter("restart").confirmMode = kNfConfirmAlways;
    params.frontPanel = params.isRectGiven = params.startUnlocked = true;
    Open();
    int restarts = 0;
    CGuiParameterWatch watch([&](CNfParameter&, int kind) { restarts += kind == NfKind::Command; });
    watch.Watch(&Parameter("restart"));
    desktop.After(7000, [this] {
        EXPECT_THAT(GetOtherWindowTitles(), IsEmpty());
        HitKey(kKeyReturn);
    });
    ClickButton("Restart");
    Advance(8000);
    EXPECT_EQ(restarts, 0);
    EXPECT_EQ(GetOpenTitle(), "Locked");

    Open();
    ClickButton("Menu");
    EXPECT_EQ(desktop.GetShownWindows().size(), 2U);
    Advance(8000);
    EXPECT_EQ(GetOpenTitle(), "Locked");
    EXPECT_EQ(desktop.GetShownWindows().size(), 1U) << "a font size would open the panel";
}

}  // namespace
}  // namespace nfgui
