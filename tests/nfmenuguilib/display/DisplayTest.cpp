#include <algorithm>

#include "nfguilib/skins/Skins.h"
#include "nfmenuguilib/fixture/DisplayBench.h"

namespace nfgui {
namespace {

struct CFixedLine : CNfMenuBase {
    explicit CFixedLine(CNfMenuLineContent given) : content(std::move(given)) {}
    void Paint() override { PaintLine(content); }
    CNfMenuLineContent content;
};

bool AreEqual(const CBitmapDC& a, const CBitmapDC& b) {
    return std::ranges::equal(a.GetBits(), b.GetBits());
}

class MenuDisplay : public CDisplayBench {
protected:
    CFixedLine& AddLine(const char* text, CNfMenuLineContent content) {
        content.text = MakeTitle(text);
        return root.Add<CFixedLine>(content);
    }
};

class MenuDisplayInSkin : public MenuDisplay, public testing::WithParamInterface<std::string> {
protected:
    void OpenInSkin() {
        if (GetParam() == "metal") skin = CreateGlisseoSkin(GlisseoVariant::Green);
        if (GetParam() == "mono") skin = CreateMonoSkin();
        GetParam() == "mono" ? Open({244, 68}, 6) : Open({640, 480}, 12);
    }
};

INSTANTIATE_TEST_SUITE_P(All, MenuDisplayInSkin, testing::Values("default", "metal", "mono"));

TEST_P(MenuDisplayInSkin, EveryKindAndStateLooksDifferentAndLeavesNoTrace) {
    using enum MenuLineKind;
    const std::pair<const char*, CNfMenuLineContent> lines[] = {
        {"Input/Output", {.kind = SubMenu}},
        {"Input Gain: -3.5 dB", {.kind = Bar, .barValue = 0.4f}},
        {"Clipper Drive: 2.0 dB", {.kind = Bar, .barValue = 0.7f, .barReference = 0.2f, .modified = true}},
        {"Pre-emphasis: 50 us", {.kind = Selector}},
        {"Stereo", {.kind = Check, .ticked = true}},
        {"Bypass", {.kind = Check}},
        {"Reset Peaks", {.kind = Action, .styleIndex = 2}},
        {"Station Name", {.kind = Edit}},
        {"Version: 3.30 (gjpqy)", {}},
        {"Release: 120 ms", {.kind = Bar, .barValue = 0.4f, .inactive = true}},
        {"Source: Missing", {.kind = Selector, .invalid = true}},
        {"Pilot", {.kind = Check, .ticked = true, .inactive = true}},
        {"Status: grey", {.inactive = true}},
        {"A text that is far too long for any line of this small display", {.kind = Framed}},
    };
    for (const auto& [text, content] : lines) AddLine(text, content);
    OpenInSkin();
    const CBitmapDC atFirst = TakeScreenshot();
    for (size_t step = 0; step < std::size(lines); ++step, Keys("D")) {
        SavePicture("menu-" + GetParam() + "-" + std::to_string(step));
    }
    Keys(std::string(std::size(lines), 'U'));
    EXPECT_TRUE(AreEqual(TakeScreenshot(), atFirst));

    std::vector<CBitmapDC> seen;
    for (auto [text, content] : lines) {
        for (const bool focused : {false, true}) {
            content.text = "Same";
            content.focused = focused;
            if (content.invalid && display.IsMono()) continue;  // it has no colours
            menu.Redraw();
            display.GetLine(3)->SetContent(content);
            const CBitmapDC picture = PictureOfLine(3);
            EXPECT_TRUE(std::ranges::none_of(seen, [&](const CBitmapDC& other) { return AreEqual(picture, other); }) ||
                        (display.IsMono() && content.kind == Framed))
                << text << (focused ? ", focused" : "");
            seen.push_back(picture);
        }
    }
}

TEST_P(MenuDisplayInSkin, ABarIsFilledUpToItsValue) {
    CFixedLine& bar = AddLine("", {.kind = MenuLineKind::Bar});
    OpenInSkin();
    const CBitmapDC empty = PictureOfLine(1);
    for (const float value : {0.25f, 0.5f, 0.9f}) {
        bar.content.barValue = value;
        bar.Refresh();
        const CBitmapDC filled = PictureOfLine(1);
        const int row = filled.GetHeight() / 2;
        int edge = filled.GetWidth() - 1;
        while (edge > 0 && filled.GetPixel(edge, row) == empty.GetPixel(edge, row)) --edge;
        EXPECT_NEAR(edge, value * static_cast<float>(filled.GetWidth()), 6);
    }
}

TEST_P(MenuDisplayInSkin, AHintShowsWhatDidNotFit) {
    const std::string longText =
        "This line is much too long to be read without some help from a hint, even in the smallest type";
    AddLine("Short", {.hintWhenCut = true, .hintLevel = 0});
    AddLine(longText.c_str(), {});
    AddLine(longText.c_str(), {.hintWhenCut = true});
    AddLine((longText + "|Short").c_str(), {.hintLevel = 0});
    AddLine("Short", {.alwaysHint = true, .hintText = "Release: 120 ms\n\nGrayed out because:\nBypass = On"});
    OpenInSkin();
    for (const bool expected : {false, false, true, true, true}) {
        if (expected) SavePicture("menu-hint-" + GetParam() + std::to_string(root.GetFocusIndex()));
        const CBitmapDC before = TakeScreenshot();
        menu.DismissHint();
        EXPECT_EQ(!AreEqual(before, TakeScreenshot()), expected) << root.GetFocusIndex();
        Keys("D");
    }
}

TEST_F(MenuDisplay, LinesKeepTheirLeastHeightAndNothingIsDrawnInFullScreen) {
    for (int i = 0; i < 12; ++i) AddLine("Line", {.kind = MenuLineKind::Action, .styleIndex = 99});
    Open({300, 146}, 8);
    EXPECT_EQ(display.GetSetup().listRect.height, 100);
    EXPECT_EQ(display.GetLineCount(), 6);
    EXPECT_EQ(display.GetLine(6), nullptr);

    menu.SetDrawingEnabled(false);
    menu.Redraw();
    const CBitmapDC before = TakeScreenshot();
    Keys("DDDDDDD");
    EXPECT_TRUE(AreEqual(TakeScreenshot(), before));
}

}  // namespace
}  // namespace nfgui
