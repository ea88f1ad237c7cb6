#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/knob/NfMenuBrennFP.h"

namespace nfgui {
namespace {

using platform::HookedButton;
using testing::ElementsAre;
using Kind = platform::HookedMouseEvent::Kind;

class Knob : public CGuiBench, public CNfMenuBrennFP_Callback {
protected:
    void Down(HookedButton button) { desktop.WorkHookedMouse({Kind::Down, button}); }
    void Up(HookedButton button) { desktop.WorkHookedMouse({Kind::Up, button}); }
    std::string Tick(int count = 1) {
        Advance(30 * count);
        return std::exchange(heard, "");
    }

    // The numbers of the detents that gave a turn.
    std::vector<int> Spin(int detents, uint32_t pauseMs) {
        std::vector<int> turning;
        for (int number = 1; number <= detents; ++number) {
            desktop.WorkHookedMouse({.kind = Kind::Wheel, .wheelDelta = -platform::kWheelNotch});
            if (!std::exchange(heard, "").empty()) turning.push_back(number);
            Advance(pauseMs);
        }
        Advance(1000);
        return turning;
    }

    void OnKnobLeft() override { heard += 'L'; }
    void OnKnobRight() override { heard += 'R'; }
    void OnKnobUp() override { heard += 'U'; }
    void OnKnobDown() override { heard += 'D'; }
    void OnKnobPress() override { heard += 'P'; }
    void OnKnobLeftReleased() override { heard += 'l'; }
    void OnKnobTurn(int steps, bool geared) override {
        heard += 'T';
        lastTurn = {steps, geared};
    }
    MenuWheelMode GetWheelMode() override { return wheelMode; }
    int GetRepeatInterval() override { return 2; }
    bool GetIndicatorState() override { return true; }

    std::string heard;
    std::pair<int, bool> lastTurn;
    MenuWheelMode wheelMode = MenuWheelMode::EveryDetent;
};

TEST_F(Knob, RepeatsAHeldPush) {
    CNfMenuBrennFP knob("");
    knob.Start(*this);
    Down(HookedButton::Left);
    EXPECT_EQ(Tick(), "L");
    EXPECT_EQ(Tick(8), "");
    EXPECT_EQ(Tick(), "L");
    EXPECT_EQ(Tick(6), "LL");
    Up(HookedButton::Left);
    EXPECT_EQ(Tick(20), "l");
}

TEST_F(Knob, HearsShortPushesAndOneOfTwoAtOnce) {
    for (const auto& [options, expected] : {std::pair{"", "UUDR"}, {"spin_message=1", "UUDRP"}}) {
        CNfMenuBrennFP knob(options);
        knob.Start(*this);
        std::string all;
        using enum HookedButton;
        for (const HookedButton button : {Middle, Middle, Right, Extra1, Extra2}) {
            Down(button);
            Up(button);
            all += Tick();
        }
        EXPECT_EQ(all, expected);

        Down(Left);
        Down(Right);
        EXPECT_EQ(Tick(), "L");
    }
}

TEST_F(Knob, PassesDetentsByTheWheelMode) {
    CNfMenuBrennFP knob("");
    knob.Start(*this);
    EXPECT_THAT(Spin(3, 500), ElementsAre(1, 2, 3));
    EXPECT_EQ(lastTurn, std::pair(1, true));
    wheelMode = MenuWheelMode::Accelerated;
    EXPECT_THAT(Spin(16, 20), ElementsAre(5, 8, 12, 15));
    EXPECT_THAT(Spin(16, 151), ElementsAre());
    wheelMode = MenuWheelMode::SlowAccelerated;
    EXPECT_THAT(Spin(30, 150), ElementsAre(8, 15, 21, 28));
    knob.Stop();

    CNfMenuBrennFP clicky("clicky_wheel");
    clicky.Start(*this);
    EXPECT_THAT(Spin(3, 500), ElementsAre(1, 2, 3));
    EXPECT_EQ(lastTurn, std::pair(1, false));
}

TEST_F(Knob, LightsTheLampOnceThePortOpens) {
    const CDllAccess port(PORT_LIBRARY);
    CNfMenuBrennFP knob("lpt_io_port=278", PORT_LIBRARY);
    knob.Start(*this);
    Tick();
    EXPECT_EQ(port.Call("GetWritten", 0x278), -1);
    Tick();
    EXPECT_EQ(port.Call("GetWritten", 0x278), 4);
    EXPECT_EQ(port.Call("GetWritten", 0x27A), 0);
    EXPECT_EQ(port.Call("Missing", 1), 0);
}

TEST(DllAccess, ResetLeavesTheLibraryLoaded) {
    CDllAccess port(PORT_LIBRARY);
    EXPECT_NE(port.GetModule(), nullptr);
    void* const getWritten = port.GetProc("GetWritten");
    EXPECT_EQ(port.CallC("GetWritten", 0x100), -1);
    port.Reset();
    EXPECT_EQ(port.CallC("GetWritten", 0x100), 0);
    EXPECT_EQ(CDllAccess::CallPointer(getWritten, 0x100), -1);
}

}  // namespace
}  // namespace nfgui
