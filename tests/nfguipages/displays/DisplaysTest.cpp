#include <numeric>

#include <gmock/gmock.h>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/vis/NfVisInstruments.h"
#include "newframeworklib/vis/graph/NfVisGraph.h"
#include "newframeworklib/vis/graph/NfVisGraphMgr.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfguipages/displays/VoDivDisplayArea.h"
#include "nfguipages/displays/memories/VoDivDisplay.h"
#include "nfguipages/displays/memories/VoDivDisplayMgr.h"
#include "nfguipages/displays/memories/VoDivDisplaySettings.h"
#include "nfguipages/displays/settings_page/VoDivPage_Display.h"
#include "nfguipages/displays/sources/VoDivAudioSetHelper.h"
#include "nfguipages/displays/sources/VoDivAudioSetHelperState.h"
#include "nfguipages/displays/views/MeterCells.h"
#include "nfguipages/fixture/PageBench.h"
#include "nfguivis/controls/FlexMeterControl.h"
#include "support/Signals.h"
#include "support/WaitUntil.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using Action = CVoDivDispObjectNotify::Action;

constexpr Rect kDisplayArea = {8, 8, 884, 240};

void DeclareInstruments(CNfBuilder& builder) {
    builder.NeedLists(0, MakeTitle("Radio", "radio"));
    const auto addSet = [&](const char* title, const char* key, const char* group, int type, int rate, uint32_t flags) {
        builder.GetAudioList(0)->CreateAudioSet(
            {MakeTitle(title), MakeTitle(group, group), key, type, rate, -1, 1, flags});
    };
    addSet("Input", "input", "program", eNfAudioSet_Stereo, 48000, 0);
    addSet("Processed", "processed", "program", eNfAudioSet_Stereo, 48000, kNfAudioDefaultSource);
    addSet("Wide", "wide", "other", eNfAudioSet_Mono, 96000, kNfAudioNoScope);

    const auto addVis = [&](std::unique_ptr<CNfVis> vis, const char* category) {
        vis->categoryTitle = MakeTitle(category, category);
        return builder.AddVis(std::move(vis), 0, 0, 0);
    };
    addVis(std::make_unique<CNfVisMeters>(MakeTitle("Levels", "levels")), "meters");
    CNfVis* const scope = addVis(std::make_unique<CNfVisOscilloscope>(MakeTitle("Scope", "scope")), "analysers");
    addVis(std::make_unique<CNfVisRTA>(MakeTitle("RTA", "rta")), "analysers")->frontPanel = false;
    auto graph = std::make_unique<CNfVisGraph>(MakeTitle("Power", "power"));
    graph->SetTimeBase(builder.GetVisGraphMgr().AddTimeBase(1000)->GetIndex());
    graph->SetRanges(0, 1000, 0, 65535);  // codes are the values
    graph->SetGradient({{}, {{0x00FF00, 0}}});
    graph->AddTrace("power", MakeTitle("Power"), nullptr);
    addVis(std::move(graph), "history");
    builder.usesVisualisation = false;  // the tests feed the instruments

    CNfVisList& list = *builder.GetVisList(0);
    list.AddDefaultConfig(
        {&list, scope, 0, 0, {{"scope_gain", "6.0"}, {"ppcat_program", "input"}, {"pp_input_Ch0", "R"}}});
}

// Writes down the audio that it gets.
class CListeningDisplay : public CVoDivDispObject {
public:
    int GetKind() const override { return eNfVis_Oscilloscope; }
    void Redraw(bool) override {}
    void OnAudioBlockMono(std::span<const int32_t> block) override {
        samples.insert(samples.end(), block.begin(), block.end());
    }

    std::vector<int32_t> samples;
};

class Displays : public CPageBench, public CVoDivDisplayAreaHost {
protected:
    Displays() {
        file.ConstructEmpty();
        Resize({900, 560});
        pageRect = {8, 256, 884, 296};
    }
    ~Displays() override { page.reset(); }

    void Start(int memoryCount = 3, bool frontPanel = false) {
        page.reset();
        area.Init({.client = &engine.builder,
                   .host = this,
                   .window = &manager,
                   .settings = &file,
                   .displayCount = 3,
                   .memoryCount = memoryCount,
                   .frontPanelOnly = frontPanel});
        area.Layout(kDisplayArea, 8, true);
    }
    CVoDivDisplay& Display(int index) { return *area.GetCurrentDisplayMgr()->GetDisplay(index); }
    CNfParameter& Setting(int display, const char* key) {
        return *Display(display).GetCurrentSettings()->GetParameters().FindByName(key);
    }
    CNfAudioSet& Set(const char* key) { return *engine.builder.GetMasterAudioList()->FindAudioSet(key); }

    // What the three displays show in the current memory, with the sources of analysers.
    std::string Shown() {
        std::string text;
        for (int i = 0; i < 3; ++i) {
            CVoDivDisplaySettings* const chosen = Display(i).GetCurrentSettings();
            text += (i > 0 ? " " : "") + (chosen ? chosen->GetVis().GetIdentifier() : "-");
            if (!chosen || !chosen->GetSelectedSet()) continue;
            text += ":" + chosen->GetSelectedSet()->key + "." + std::to_string(chosen->GetSelectedChannel(0));
        }
        return text;
    }

    // In the selector that stands in that place from the left, as the operator's click does.
    void Choose(size_t selector, int index) {
        std::vector<CSelector*> selectors = FindWindows<CSelector>();
        std::ranges::sort(selectors, {}, [](const CSelector* each) { return each->GetRect().x; });
        selectors.at(selector)->SetSelection(index, true);
        desktop.RunPending();
    }
    template <class Window>
    std::vector<Window*> FindWindows() {
        std::vector<Window*> found;
        for (const auto& each : manager.GetTopWindows().GetWindows()) {
            if (auto* wanted = dynamic_cast<Window*>(each.Get())) found.push_back(wanted);
        }
        return found;
    }

    void SendMeterFrame(int ageMs, uint16_t level, int barCount = 1) {
        CNfMeterData frame{.time = engine.builder.GetSyncedTickCount() - static_cast<uint32_t>(ageMs)};
        for (uint16_t i = 0; i < barCount; ++i) {
            CNfMeterSource& bar = frame.sources.emplace_back();
            bar.type = kNfMeterBar;
            bar.items.emplace_back().kind = kNfMeterLevel;
            bar.items.back().value = level;
            frame.order.push_back(i);
        }
        dynamic_cast<CNfVisMeters&>(*engine.builder.GetVis(0)).AppendFrame(frame);
    }
    int ReadBarPercent() {  // from the screen
        area.Tick();
        desktop.RunPending();
        CFlexMeterControl& control = *FindWindows<CFlexMeterControl>().at(0);
        const Rect bar = control.GetMeters().GetObject(0)->GetRect().Moved(control.GetOffset());
        int lit = 0;
        for (int y = bar.y; y < bar.Bottom(); ++y) lit += GetShownColour({bar.Centre().x, y}) != 0;
        return (lit * 100 + bar.height / 2) / bar.height;
    }

    std::unique_ptr<CVoDivPage> MakePage(PageKind) override { return std::make_unique<CVoDivPage_Display>(area); }
    bool CanDrawNow() override { return true; }
    bool IsMonitorPlaybackActive() override { return isListening; }
    int GetMonitorLatency() override { return 1; }
    void OnDispObjectNotify(const CVoDivDispObjectNotify& notify) override {
        actions.push_back(notify.action);
        if (notify.action != Action::kOpen) return;
        area.SetOnlySlot(notify.display->GetPlacement().index);
        area.RebuildDisplays();
    }

    CSampleTree engine{DeclareInstruments};
    CVirtualPreset_file file;
    CVoDivDisplayArea area;
    bool isListening = false;
    std::vector<Action> actions;
};

TEST_F(Displays, StartWithTheEnginesDefaultsWhateverTheNumberOfMemories) {
    for (const int memoryCount : {1, 3}) {
        file.RemoveAll();
        Start(memoryCount);
        EXPECT_EQ(Shown(), "scope:input.1 scope:processed.0 -");
        EXPECT_EQ(Setting(0, "scope_gain").GetDisplayValue(), 6);
    }
    area.RecallMemory(1);
    EXPECT_EQ(Shown(), "levels scope:processed.0 -");
}

TEST_F(Displays, KeepWhatTheOperatorChoosesForEachMemoryOverARestart) {
    Start();
    Open(Describe(PageKind::Display));
    Choose(0, 2);  // display 3
    Choose(1, 1);  // analysers
    EXPECT_EQ(area.GetDisplayList().GetShownCount(), 3);
    Choose(4, 0);  // input
    Choose(5, 1);  // right
    EXPECT_EQ(area.GetDisplayList().GetObjects().GetAt(2)->GetChannel(), Set("input").GetChannel(kNfAudioGroupAll, 1));
    Setting(1, "scope_gain").SetValueFloat(nullptr, 3, NF_CLIENT);
    Setting(1, "meter_delay").SetValue(nullptr, 20, NF_CLIENT);
    SavePicture("display-page");

    for (int run = 0; run < 2; ++run) {
        area.RecallMemory(1);
        EXPECT_EQ(Shown(), "levels scope:processed.0 -");
        EXPECT_EQ(Setting(1, "scope_gain").GetDisplayValue(), 0);
        area.RecallMemory(0);
        EXPECT_EQ(Shown(), "scope:input.1 scope:processed.0 scope:input.1");
        EXPECT_EQ(Setting(1, "scope_gain").GetDisplayValue(), 3);
        EXPECT_EQ(Setting(1, "meter_delay").GetValue(), 20);
        Start();
    }
}

TEST_F(Displays, ReadSettingsOfOlderVersions) {
    const std::string text =
        "[radio][display0]\nVis_mem0=RTA\nVis_mem1=off\n"
        "[radio][display1]\nVisCat_mem0=gone\nVisCat_gone_mem0=rta\nVisCat_mem1=nonsense\n";
    ASSERT_TRUE(file.LoadFromMemory(text.data(), static_cast<int>(text.size())));
    Start();
    EXPECT_EQ(Shown(), "rta:processed.0 rta:processed.0 -");
    area.RecallMemory(1);
    EXPECT_EQ(Shown(), "- scope:processed.0 -");
    EXPECT_THAT(file.GetText(), Not(HasSubstr("Vis_mem")));
}

TEST_F(Displays, OfferOnlyWhatSuitsTheInstrumentAndThePanel) {
    Start();
    CVoDivDisplay& display = Display(1);
    EXPECT_FALSE(display.GetCurrentSettings()->GetAudioSelection().SelectSet(Set("wide").number));
    ASSERT_TRUE(display.GetVisSet().SelectByKey("rta"));
    ASSERT_TRUE(display.GetCurrentSettings()->GetAudioSelection().SelectSet(Set("wide").number));
    EXPECT_THAT(display.GetCurrentSettings()->GetChannelSet(0)->items, IsEmpty());  // at 96 kHz
    area.RebuildDisplays();
    EXPECT_EQ(area.GetDisplayList().GetObjects().GetAt(1)->GetAudioSet(), nullptr);

    Start(3, true);
    EXPECT_FALSE(Display(1).GetVisSet().SelectByKey("rta"));
}

TEST_F(Displays, GetTheirAudioAsLateAsItIsHeardAndNoneOnceDetached) {
    Start();
    area.Layout({}, 0, false);
    CListeningDisplay display;
    display.Attach({.settings = Display(0).GetCurrentSettings(), .displayCallback = &area, .client = &engine.builder});
    const auto delayOfRamp = [&] {
        display.Tick(false);
        display.samples.clear();
        std::vector<int32_t> left(2000), right(2000);
        std::iota(right.begin(), right.end(), 1);
        const int32_t* const buffers[] = {left.data(), right.data()};
        Set("input").ApplyDelay(buffers, 2000);
        return display.samples.size() == 2000 ? 2000 - display.samples.back() : -1;
    };
    EXPECT_EQ(delayOfRamp(), 0);
    Setting(0, "meter_delay").SetValue(nullptr, 2, NF_CLIENT);
    EXPECT_EQ(delayOfRamp(), 960);
    isListening = true;
    EXPECT_EQ(delayOfRamp(), 1008);
    display.Detach();
    EXPECT_EQ(delayOfRamp(), -1);
    EXPECT_FALSE(Set("input").IsInUse());
}

TEST_F(Displays, AnalysersShowTheirSourceAndFollowTheirSettings) {
    Start();
    const std::vector<int32_t> tone = signals::ToInt(signals::Sine(4800, 1000, 48000, 1 << 20));  // -18 dB
    // How far up the brightest green reaches in the right half, where there is no title.
    const auto percentOfHeight = [&] {
        const int32_t* const buffers[] = {tone.data(), tone.data()};
        Display(0).GetCurrentSettings()->GetSelectedSet()->ApplyDelay(buffers, 4800);
        for (int tick = 0; tick < 2; ++tick) area.Tick();
        desktop.RunPending();
        const Rect rect = area.GetDisplayList().GetObjects().GetAt(0)->GetPlacement().rect.Shrunk(Insets::All(4));
        for (int y = rect.y; y < rect.Bottom(); ++y) {
            for (int x = rect.Centre().x; x < rect.Right(); ++x) {
                if (nfdraw::GreenOf(GetShownColour({x, y})) > 0xC8) return 100 * (rect.Bottom() - y) / rect.height;
            }
        }
        return -1;
    };
    const auto reaches = [&](int percent) {
        return WaitUntil([&] { return std::abs(percentOfHeight() - percent) <= 2; }, 2000);
    };
    EXPECT_TRUE(reaches(50 + 43 / 4)) << percentOfHeight();  // the oscilloscope, with 6 dB of gain
    Setting(0, "scope_gain").SetValueFloat(nullptr, 12, NF_CLIENT);
    EXPECT_TRUE(reaches(50 + 43 / 2)) << percentOfHeight();

    ASSERT_TRUE(Display(0).GetVisSet().SelectByKey("rta"));
    area.RebuildDisplays();
    EXPECT_TRUE(reaches(69)) << percentOfHeight();  // -21 of 66 dB
}

TEST_F(Displays, MetersShowTheFrameOfTheDelayAndFollowTheirSources) {
    Advance(5000);
    Start();
    area.RecallMemory(1);
    Setting(0, "meter_delay").SetValue(nullptr, 100, NF_CLIENT);
    area.RebuildDisplays();
    SendMeterFrame(1500, 32000);
    SendMeterFrame(500, 64000);
    SendMeterFrame(400, 0);
    EXPECT_EQ(ReadBarPercent(), 50);
    Advance(1000);
    EXPECT_EQ(ReadBarPercent(), 100);  // the peak of the frames that have passed
    SendMeterFrame(1000, 0);
    EXPECT_EQ(ReadBarPercent(), 0);

    Advance(20);
    SendMeterFrame(1000, 16000, 4);
    EXPECT_EQ(ReadBarPercent(), 25);
    EXPECT_EQ(FindWindows<CFlexMeterControl>().at(0)->GetMeters().GetObjectCount(), 4);
}

TEST_F(Displays, AGraphDrawsItsValuesWithTheNewestAtTheRightAndGapsAsGaps) {
    Start();
    ASSERT_TRUE(Display(0).GetCategorySet().SelectByKey("history"));
    area.RebuildDisplays();
    auto& graph = dynamic_cast<CNfVisGraph&>(*Display(0).GetCurrentVis());
    for (int tick = 1; tick <= 120; ++tick) {
        const uint16_t code = tick <= 40 ? 250 : 750;
        graph.GetTimeBase()->SetStamps(tick, 0, 0);
        graph.StoreTick(tick > 40 && tick <= 80 ? nullptr : &code, graph.GetTimeBase());
    }
    area.Tick();
    area.Tick();
    desktop.RunPending();
    const Rect plot = area.GetDisplayList().GetObjects().GetAt(0)->GetPlacement().rect;
    const auto percentAt = [&](int secondsAgo) {
        for (int y = 0; y < plot.height; ++y) {
            const Pixel colour = GetShownColour({plot.Right() - secondsAgo, plot.y + y});
            if (colour != 0 && (colour & 0xFF00FF) == 0) return 100 - 100 * y / plot.height;
        }
        return -1;
    };
    EXPECT_NEAR(percentAt(20), 75, 2);
    EXPECT_EQ(percentAt(60), -1);
    EXPECT_NEAR(percentAt(100), 25, 2);
    EXPECT_EQ(percentAt(140), -1);
}

TEST_F(Displays, ADoubleClickMayRearrangeThemAll) {
    for (const int slot : {0, 1}) {
        Start();
        area.SetOnlySlot(CVoDivDispListMgr::kAllSlots);
        area.RecallMemory(1);
        area.RebuildDisplays();
        actions.clear();
        DoubleClick(area.GetDisplayList().GetObjects().GetAt(slot)->GetPlacement().rect.Centre());
        std::erase(actions, Action::kReleased);
        EXPECT_THAT(actions, ElementsAre(Action::kSelect, Action::kOpen));
        EXPECT_EQ(area.GetDisplayList().GetObjects().GetAt(slot)->GetPlacement().rect, kDisplayArea);
        EXPECT_EQ(area.GetDisplayList().GetObjects().GetAt(1 - slot), nullptr);
        Advance(1000);
    }
}

TEST_F(Displays, SelectorsOfAnAudioSetAndTheirParameterFollowEachOther) {
    CNfParameter source(nullptr);
    source.controlType = nfmultistring;
    for (const char* key : {"input", "processed", "wide"}) source.AddMultistringItem(MakeTitle(key), Set(key).number);
    source.Finalize();
    CVoDivAudioSetHelperState state(engine.builder, source, &file);
    state.Rebuild();
    CVoDivAudioSetHelper selectors(state, manager, settings, nullptr);
    selectors.Layout(pageRect, true, 5);
    EXPECT_EQ(FindWindows<CSelector>().size(), 2u);  // none for the only list

    Choose(1, 1);
    EXPECT_EQ(source.GetValue(), Set("processed").number);
    Choose(0, 1);
    EXPECT_EQ(source.GetValue(), Set("wide").number);
    source.SetValue(nullptr, Set("input").number);
    Set("input").SetTitle(MakeTitle("Studio"));
    desktop.RunPending();
    EXPECT_EQ(state.GetCurrentList()->GetSelectedSetItem()->text.Get(0), "Studio");

    source.AddMultistringItem(MakeTitle("unknown"), 99);
    state.Rebuild();
    EXPECT_EQ(state.GetCurrentList()->GetSelectedSet(), &Set("input"));
}

TEST(MeterCells, LeaveOutWhatIsEmptyAndKeepTheGridsAspect) {
    CNfMeterData data{.sources = std::vector<CNfMeterSource>(3), .order = {2, 1, 0}};
    for (int i = 0; i < 3; ++i) data.sources[static_cast<size_t>(i)].groupId = i;
    CNfMeterLayoutGrid grid{.fitMaxRatio = 2};
    grid.AddCell({.left = 1, .top = 0, .right = 3, .bottom = 3, .ranges = {{0, 0}}});
    grid.AddCell({.left = 1, .top = 3, .right = 3, .bottom = 5, .ranges = {{7, 9}}});
    grid.AddCell({.left = 2, .top = 5, .right = 3, .bottom = 7, .inverted = 1, .ranges = {{0, 0}}});

    const std::vector<MeterCell> cells = ArrangeMeterCells(data, &grid, {0, 0, 400, 100});
    ASSERT_EQ(cells.size(), 2u);
    EXPECT_EQ(cells[0].rect, Rect(100, 0, 200, 60));
    EXPECT_EQ(cells[1].rect, Rect(200, 60, 100, 40));
    EXPECT_THAT(cells[1].sources, ElementsAre(&data.sources[2], &data.sources[1]));
}

}  // namespace
}  // namespace nfgui
