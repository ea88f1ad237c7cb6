#include "nfguilib/bench/GuiBench.h"
#include "nfguivis/controls/FlexMeterControl.h"

namespace nfgui {
namespace {

// Two full bars, red until the pointer is over them.
class FlexMeterControl : public CGuiBench {
protected:
    FlexMeterControl() {
        OpenWindow();
        owner.onNotify = [this](CControlNotify& notify) {
            if (notify.kind != CN_FLEXMETER) return false;
            const auto event = static_cast<FlexMeterEvent>(notify.value);
            if (event == FlexMeterEvent::BuildObjects) AddBars();
            if (event == FlexMeterEvent::Pressed) pressed = notify.data.As<CFlexMeters_Object>();
            updates += event == FlexMeterEvent::UpdateValues;
            return false;
        };
        auto params = MakeParams<CFlexMeterControlParams>({20, 20, 120, 200});
        params.highlightsHover = true;
        control->Create(params);
    }

    void AddBars() {
        for (int i = 0; i < 2; ++i) {
            CFlexMeters_BarObject& bar = control->GetMeters().AddBar();
            bar.levels[0].value = bar.kFullScale;
            bar.normal.gradients[0].SetColours(CNfGradient{{.stripeFactor = 1}, {{0xFF0000, 0}}});
            bar.highlight.gradients[0].SetColours(CNfGradient{{.stripeFactor = 1}, {{0x0000FF, 0}}});
        }
    }
    Point CentreOf(int bar) const {
        return control->GetMeters().GetObject(bar)->GetRect().Centre() + control->GetOffset();
    }
    Pixel ColourOf(int bar) {
        control->UpdateValues();
        control->PresentChanges();
        desktop.RunPending();
        return GetShownColour(CentreOf(bar));
    }

    const std::unique_ptr<CFlexMeterControl> control = std::make_unique<CFlexMeterControl>();
    const CFlexMeters_Object* pressed = nullptr;
    int updates = 0;
};

TEST_F(FlexMeterControl, KnowsTheBarUnderThePointer) {
    MoveTo(CentreOf(0));
    EXPECT_EQ(ColourOf(0), 0x0000FFu);
    Click(CentreOf(1));
    EXPECT_EQ(pressed, control->GetMeters().GetObject(1));
    EXPECT_EQ(ColourOf(0), 0xFF0000u);
    MoveTo({300, 250});
    EXPECT_EQ(ColourOf(1), 0xFF0000u);
}

TEST_F(FlexMeterControl, RestsWhileItIsTooSmallAndDrawsEverythingAgainAfterwards) {
    control->MoveTo({20, 20, 1, 1});
    updates = 0;
    control->UpdateValues();
    EXPECT_EQ(updates, 0);
    control->MoveTo({200, 20, 120, 200});
    EXPECT_EQ(ColourOf(1), 0xFF0000u);
}

}  // namespace
}  // namespace nfgui
