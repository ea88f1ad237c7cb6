#include <climits>
#include <thread>

#include <gmock/gmock.h>

#include "nfmenuguilib/fixture/MenuBench.h"
#include "nfmenuguilib/items/parameters/NfMenuItemCommand.h"
#include "nfmenuguilib/items/parameters/NfMenuItemCoupler.h"
#include "nfmenuguilib/items/parameters/NfMenuItemMultistring.h"
#include "nfmenuguilib/items/parameters/NfMenuItemSlider.h"

namespace nfgui {
namespace {

using testing::HasSubstr;

constexpr NfChoiceRow kModes[] = {{"Off", 0}, {"Soft", 10}, {"Hard", 20}, {"Wild", 30}};
constexpr NfRow kModeRow = {.key = "mode", .title = "Mode", .control = nfmultistring, .choices = kModes};
constexpr NfRow kResetRow = {.key = "reset", .title = "Reset", .control = nfcommand};

class ParameterItems : public CMenuBench, protected CNfParameterCallback {
protected:
    template <class Item>
    CNfParameter& Show(const NfRow& row) {
        menu.Enter(root);
        root.ClearPages();
        CNfParameter& parameter = Declare(row);
        root.Add<Item>(parameter);
        parameter.AddCallback(this);
        Start();
        return parameter;
    }

    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int kind, void*) override {
        commands += kind == NfKind::Command;
        changes += IsValueChange(kind);
    }

    int commands = 0;
    int changes = 0;
};

TEST_F(ParameterItems, EachRowOfASliderHasItsStep) {
    const struct {
        int min, max, start;
        const char* keys;
        int value;
    } cases[] = {
        {0, 100, 50, "++-+", 52},
        {0, 100, 99, "+++", 100},
        {100, 0, 50, "+", 49},
        {0, 100, 50, ">>>", 52},      // the strict gear keeps the first detent
        {0, 20, 10, ">>>>>>>>", 11},  // and a short range takes four for a step
        {0, 1000, 500, "RU+", 510},
        {0, 200000, 5000, "RUU+D+D+", 7021},
        {0, 100, 50, "RD+++++++++", 51},
        {0, 100, 50, "RD++++-++++UD++++", 50},  // a change of direction or of the row starts anew
        {INT_MIN, INT_MAX, INT_MAX - 5, "RUU+", INT_MAX},
        {INT_MIN, INT_MAX, 0, "RUU-", -42949672},
    };
    for (const auto& each : cases) {
        const CNfParameter& parameter = Show<CNfMenuItemSlider>(
            {.key = "gain", .title = "Gain: %.0f", .min = each.min, .max = each.max, .value = each.start});
        Keys(each.keys);
        EXPECT_EQ(parameter.GetValue(), each.value) << each.min << " to " << each.max << ": " << each.keys;
    }
}

TEST_F(ParameterItems, TheSliderPageFillsTheLinesThatThereAre) {
    CNfParameter& gain = Show<CNfMenuItemSlider>({.key = "gain", .title = "Gain: %.0f dB", .value = 40});
    gain.SetStoredValue(40);
    menu.SetDirectWheel(false);
    Keys("+R");
    EXPECT_EQ(screen.Read(), "Gain||Current: 40 dB||>Normal: 40 dB|Fine: 40 dB");
    Keys("+");
    EXPECT_EQ(screen.Read(), "Gain||Current: 41 dB||>Normal: 41 dB|Fine: 41 dB|Backup: 40 dB");
    Keys("P");
    EXPECT_EQ(screen.Read(), "Root|>Gain: 41 dB");
    EXPECT_TRUE(screen.GetFocused().modified);
    EXPECT_FLOAT_EQ(screen.GetFocused().barValue, 0.41f);
    EXPECT_FLOAT_EQ(screen.GetFocused().barReference, 0.4f);

    screen.lineCount = 4;
    Keys("R");
    EXPECT_EQ(screen.Read(), "Gain|>Normal: 41 dB|Fine: 41 dB|Backup: 40 dB");
    gain.SetProtected(true);
    Keys("+");
    EXPECT_EQ(screen.Read(), "Gain|>Normal: |Fine: |Protected");
    EXPECT_EQ(screen.GetFocused().barValue, 0);
    EXPECT_EQ(gain.GetValue(), 41);
}

TEST_F(ParameterItems, AChangeOnAnotherThreadIsPaintedOnTheGuiThreadWhileTheLineIsShown) {
    CNfParameter& level = Show<CNfMenuItemText>({.key = "level", .title = "Level: %.0f", .control = nftext});
    root.Add<CNfSubMenu>(MakeTitle("More"));
    std::thread([&] { level.SetValue(nullptr, 7); }).join();
    EXPECT_EQ(screen.Read(), "Root|>Level: 0");
    Advance(1);
    EXPECT_EQ(screen.Read(), "Root|>Level: 7");
    Keys("R");
    EXPECT_EQ(screen.hint, "Level: 7");
    EXPECT_EQ(level.GetClientCount(), 1);

    level.SetValue(nullptr, 8);
    menu.Enter(*root.GetChild(1));
    Advance(1);
    EXPECT_EQ(screen.Read(), "More");
    EXPECT_EQ(level.GetClientCount(), 0);
}

TEST_F(ParameterItems, NoKeyChangesAnInactiveOrReadOnlyParameter) {
    const auto check = [this](CNfParameter& parameter) {
        parameter.SetRestricted(true);
        Keys("+P>>>>>R");
        parameter.SetRestricted(false);
        parameter.SetForcedGray(true);
        Keys("+P>>>>>R");
        EXPECT_EQ(changes + commands, 0) << parameter.key;
        EXPECT_EQ(menu.GetCurrentMenu(), &root) << parameter.key;
        EXPECT_TRUE(screen.GetFocused().inactive) << parameter.key;
        EXPECT_THAT(screen.hint, HasSubstr("\n\nGrayed out because:")) << parameter.key;
        parameter.SetProtected(true);
        Keys("R");
        EXPECT_THAT(screen.hint, testing::EndsWith(":\nProtected")) << parameter.key;
    };
    check(Show<CNfMenuItemSlider>({.key = "gain", .title = "Gain: %.0f"}));
    check(Show<CNfMenuItemToggle>({.key = "mute", .title = "Mute", .control = nftoggle, .max = 1}));
    check(Show<CNfMenuItemMultistring>(kModeRow));
    check(Show<CNfMenuItemCommand>(kResetRow));
    check(Show<CNfMenuItemCoupler>({.key = "tilt", .title = "Tilt", .control = nfcoupler}));
}

TEST_F(ParameterItems, AToggleFlips) {
    const CNfParameter& mute = Show<CNfMenuItemToggle>({.key = "mute", .title = "Mute", .control = nftoggle, .max = 1});
    Keys("R");
    EXPECT_EQ(screen.Read(), "Root|>*Mute");
    Keys("+P");
    EXPECT_EQ(mute.GetValue(), 0);
}

TEST_F(ParameterItems, ChoicesAreSteppedThroughPastTheGreyOnes) {
    CNfParameter& mode = Show<CNfMenuItemMultistring>(kModeRow);
    mode.GetMultistringItem(1)->grayed = true;
    Keys("-+");
    EXPECT_EQ(mode.GetValue(), 20);
    Keys("R++");
    EXPECT_EQ(screen.Read(), "Mode|Off|Soft|Hard|>*Wild");
    Keys("UUR");
    EXPECT_EQ(mode.GetValue(), 30);
    EXPECT_THAT(screen.hint, HasSubstr("Soft\n\nGrayed out because:"));
    Keys("UP");
    EXPECT_EQ(screen.Read(), "Mode|>*Off|Soft|Hard|Wild");

    mode.SetQuiet(10);
    Keys("L>");  // the gear's first result is no step at all
    EXPECT_EQ(mode.GetValue(), 10);
    EXPECT_TRUE(screen.GetFocused().invalid);
    mode.SetQuiet(5);
    Keys("-");
    EXPECT_EQ(mode.GetValue(), 30) << "from no choice, backwards leads to the last";

    Keys("R");
    const std::vector<CNfParameterMultistringItem> fewer = {{MakeTitle("Wild"), 30}};
    mode.UpdateMultiStringListTo(&fewer, nullptr);
    Advance(1);
    EXPECT_EQ(screen.Read(), "Mode|>*Wild");
}

TEST_F(ParameterItems, ACommandAsksFirstAndLeadsBackOutOfASharedMenu) {
    CNfParameter& reset = Show<CNfMenuItemCommand>(kResetRow);
    Keys("R");
    EXPECT_EQ(commands, 1);

    reset.confirmMode = kNfConfirmAlways;
    reset.confirmText = "All is lost.\n\n  Really. ";
    CNfSubMenu& shortcuts = root.Add<CNfSubMenu>(MakeTitle("Shortcuts"));
    shortcuts.SetShared();
    shortcuts.Add<CNfMenuItemCommand>(reset);
    Keys("DRR");
    EXPECT_EQ(screen.Read(), "Confirm|>All is lost.|Really.||Are you sure?|No|Yes");
    Keys("RDDDR");
    EXPECT_EQ(commands, 1);
    Keys("PDDDDP");
    EXPECT_EQ(commands, 2);
    EXPECT_EQ(screen.Read(), "Shortcuts|>Reset");
    Keys("L");
    EXPECT_EQ(screen.Read(), "Root|Reset|>Shortcuts");
}

TEST_F(ParameterItems, ThePageThatMadeACommandStaysWhileItAsks) {
    struct Page : CNfMenuPage {
        explicit Page(CNfParameter& parameter) : command(parameter) {}
        bool IsSubMenu() override { return true; }
        void OnEnter() override { Add<CNfMenuItemCommand>(command); }
        CNfParameter& command;
    };
    CNfParameter& reset = Show<CNfMenuItemCommand>(kResetRow);
    reset.confirmMode = kNfConfirmAlways;
    root.Add<Page>(reset);
    Keys("DRRDDR");
    EXPECT_EQ(commands, 1);
    EXPECT_EQ(screen.Read(), "|>Reset");
}

TEST_F(ParameterItems, ACouplerMovesItsGroupsFromWhereTheFocusFoundThem) {
    CNfParameter& highs = Declare({.key = "highs", .value = 98});
    CNfParameter& lows = Declare({.key = "lows", .value = 50});
    CNfParameter& closed = Declare({.key = "closed", .value = 50});
    CNfParameter& tilt = Declare({.key = "tilt", .title = "Tilt: %.0f", .control = nfcoupler, .min = -4, .max = 4});
    tilt.members = {&highs};
    tilt.members2 = {&lows, &closed};
    root.Add<CNfMenuItemCoupler>(tilt, [&](const CNfParameter& member) { return &member != &closed; });
    root.Add<CNfSubMenu>(MakeTitle("More"));
    Start();
    Keys("++++++");
    EXPECT_EQ(std::pair(highs.GetValue(), lows.GetValue()), std::pair(100, 46));
    EXPECT_EQ(closed.GetValue(), 50);
    EXPECT_FLOAT_EQ(screen.GetFocused().barValue, 1);
    Keys("---");
    EXPECT_EQ(std::pair(highs.GetValue(), lows.GetValue()), std::pair(99, 49));
    Keys("DU");
    EXPECT_FLOAT_EQ(screen.GetFocused().barValue, 0.5f);
    Keys("-");
    menu.SetDirectWheel(false);
    Keys("-");
    EXPECT_EQ(std::pair(highs.GetValue(), lows.GetValue()), std::pair(98, 50));
}

}  // namespace
}  // namespace nfgui
