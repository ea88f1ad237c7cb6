#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfguilib/physical/WindowBench.h"
#include "support/TempFolder.h"

using namespace nfgui;

namespace {

const std::string kFreshRecord =
    "6C00000076757473640000003200000090010000FA0000000E0100009C00000000000018" + std::string(144, '0');

class WindowState : public CWindowBench {
protected:
    WindowState() {
        UseTwoMonitors();
        store.ConstructEmpty();
    }
    CVirtualPreset_item* Item() { return store.FindOrAddItem("User Interface", "MainWindowState"); }
    void Restart() {
        window.Destroy();
        Open(params);
    }

    CVirtualPreset_file store;
    CPhysicalWindowParams params = {.rect = {100, 50, 300, 200},
                                    .borderSizing = true,
                                    .dockable = true,
                                    .saveState = true,
                                    .stateStore = &store,
                                    .stateSection = "User Interface",
                                    .stateKey = "MainWindowState"};
    void TearDown() override { window.Destroy(); }  // before its store
};

TEST_F(WindowState, IsStoredInItsKnownForm) {
    Open(params);
    window.Destroy();
    EXPECT_EQ(CVirtualPreset_item::GetValueText(Item()), kFreshRecord);
}

TEST_F(WindowState, BringsEveryPlacementBack) {
    const Rect rect = {1400, 100, 500, 400};
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"normal", [&] { window.SetUserValue2(-7); }},
        {"topmost", [&] { window.SetTopmostLevel(TopmostLevel::KeptOnTop); }},
        {"no button", [&] { window.SetTaskbarButtonSaved(false); }},
        {"maximised", [&] { window.Maximize(); }},
        {"whole monitor", [&] { window.Maximize(MaximiseMode::WholeMonitor); }},
        {"minimised", [&] { window.Minimize(); }},
        {"docked", [&] { window.Dock(ScreenEdge::Bottom); }},
    };
    Open(params);
    for (const auto& [name, change] : changes) {
        window.SetRect(rect);
        change();
        const auto seen = [&] {
            const platform::CSimulatedWindow& shown = Shown(window);
            return std::tuple(window.BuildWindowState(), shown.GetRect(), shown.IsMinimised(), shown.isTopmost,
                              shown.hasTaskbarButton);
        };
        const auto before = seen();
        Restart();
        EXPECT_EQ(seen(), before) << name;
        window.Restore();
        EXPECT_EQ(window.GetWindowRect(), rect) << name;
    }
}

TEST_F(WindowState, IsFittedToTodaysMonitorsAndWindow) {
    Open(params);
    window.SetRect({1400, 100, 900, 700});
    desktop.SetMonitors({{{0, 0, 800, 600}, {0, 0, 800, 570}}});
    Restart();
    EXPECT_EQ(window.GetWindowRect(), (Rect{0, 0, 800, 570}));

    window.SetRect({20, 30, 500, 400});
    window.Dock(ScreenEdge::Left);
    params.borderSizing = params.dockable = false;
    Restart();
    EXPECT_EQ(window.GetWindowRect(), (Rect{20, 30, 300, 200}));
}

TEST_F(WindowState, IgnoresDamagedAndOversizeRecords) {
    desktop.SetMonitors({{{0, 0, 8000, 600}, {0, 0, 8000, 600}}});  // else they are cut to fit
    params.rect = {7, 7, 77, 77};
    const std::pair<size_t, const char*> damages[] = {
        {0, "6G"}, {8, "77"}, {32, "64000000"}, {32, "00000080"}, {32, "65100000"}};
    for (const auto& [position, digits] : damages) {
        CVirtualPreset_item::SetValue(Item(), std::string(kFreshRecord).replace(position, strlen(digits), digits));
        Open(params);
        EXPECT_EQ(window.GetWindowRect(), params.rect) << digits;
        window.Destroy();
    }
}

TEST_F(WindowState, IsSavedTenSecondsAfterTheLastChange) {
    params.saveStatePeriodically = true;
    Open(params);
    window.SetPosition({200, 200});
    Advance(9000);
    window.SetPosition({100, 50});
    Advance(10000);
    EXPECT_EQ(CVirtualPreset_item::GetValueText(Item()), "");
    Advance(500);
    EXPECT_EQ(CVirtualPreset_item::GetValueText(Item()), kFreshRecord);
}

using WindowStateFile = CTempFolderTest;

TEST_F(WindowStateFile, CarriesAChecksum) {
    const CPhysicalWindowParams params = {.stateFile = folder_ + "/gui.ini", .stateSection = "S", .stateKey = "K"};
    const PhysicalWindowState state = {
        .rect = {100, 50, 300, 200}, .dockedSize = {270, 156}, .topmostWhenDocked = true, .wantsTaskbarButton = true};
    state.Store(params);
    EXPECT_EQ(ReadProfileString(params.stateFile, "S", "K", ""), kFreshRecord + "22");
    EXPECT_EQ(PhysicalWindowState::Load(params), state);
    WriteProfileString(params.stateFile, "S", "K", (kFreshRecord + "23").c_str());
    EXPECT_FALSE(PhysicalWindowState::Load(params));
}

}  // namespace
