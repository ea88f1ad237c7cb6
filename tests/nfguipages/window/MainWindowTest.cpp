#include <climits>

#include <gmock/gmock.h>

#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguipages/base/VoDivWindowHelp.h"
#include "nfguipages/fixture/MainWindowBench.h"
#include "nfguipages/window/tree/CombinedTree.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

template <size_t N>
std::function<void(CNfBuilder&)> Declaring(const NfRow (&rows)[N]) {
    return [&rows](CNfBuilder& builder) { CNfTableDeclarer(builder, nullptr).Declare(rows); };
}

class MainWindow : public CMainWindowBench {
protected:
    CVoDiv_corehandler& Core(int instance, int core) {
        return *Parts().tree.GetHandlers().GetInstance(instance)->GetCore(core);
    }

    std::string ListPages(int instance, int core, int level = 0) {
        std::string titles;
        for (const auto& page : Core(instance, core).levels.at(level).pages) titles += page->GetTitle().Get(0) + "|";
        return titles;
    }

    // What was drawn step by step is what a whole new picture shows.
    void ExpectNoRemains(const char* after) {
        MoveTo({300, 2});
        Advance(100);
        const Rect area = main->GetPhysicalWindow().GetWindowRect().Shrunk({.top = 35});  // below the title bar
        if (area.IsEmpty()) return;
        const CBitmapDC shown = TakeScreenshot(area);
        main->Redraw();
        Advance(20);
        const CBitmapDC fresh = TakeScreenshot(area);
        Rect different;
        for (int i = 0; i < shown.GetPixelCount(); ++i) {
            if (shown.GetBits()[i] != fresh.GetBits()[i])
                different = different.Union({i % area.width, i / area.width, 1, 1});
        }
        EXPECT_EQ(different, Rect{}) << after;
    }

    void Enter(const char* key, const std::string& text) {
        Click(CentreOf(key));
        Type(text);
    }
};

// --- Which pages there are -------------------------------------------------------------------------------------------

TEST_F(MainWindow, DescribesThePagesOfEachLevel) {
    Open();
    EXPECT_EQ(ListPages(0, 0), "Input|Station|Clipper|Notice|TCP Link Status|Display Settings|");
    EXPECT_EQ(ListPages(0, 1, 0), "Load Preset|Save Preset|Basic|About Preset|TCP Link Status|Display Settings|");
    EXPECT_EQ(ListPages(0, 1, 2), "Load Preset|Save Preset|Bands|About Preset|TCP Link Status|Display Settings|");
    ASSERT_EQ(Core(0, 1).levels.size(), 3U);
    EXPECT_EQ(Core(0, 1).levels[0].pages[3], Core(0, 1).levels[2].pages[3]) << "the level is chosen there";
    EXPECT_EQ(Core(1, 0).levels[0].pages[0]->GetKind(), PageKind::Password);

    std::vector<std::string> keys;
    for (const PageBuilderItem& entry : *Core(1, 0).levels[0].pages[1]) keys.push_back(entry.parameter->key);
    EXPECT_THAT(keys, testing::IsSupersetOf({"location", "gui_version", "current_user"}));
    EXPECT_THAT(keys, testing::Not(testing::Contains(testing::StartsWith("placeholder_"))));

    Open("all_levels");
    EXPECT_THAT(ListPages(0, 1, 0), testing::HasSubstr("Basic|Bands|"));
}

TEST_F(MainWindow, PlaceholdersFlagsAndAccessShapeThePages) {
    static constexpr NfRow kRows[] = {
        NfPresetName("A"),
        NfGroup("one", "Levels"),
        {.key = "a", .title = "A"},
        NfGroup("two", "LEVELS"),
        {.key = "b", .title = "B"},
        NfGroup("panel", "Panel"),
        {.key = "c", .title = "C", .set = NfFlag::FrontPanelOnly},
        NfGroup("secret", "Secret"),
        {.key = "d", .title = "D"},
        NfLabel("page_placeholder_noaudiopage", ""),
        NfLabel("page_placeholder_preset", ""),
    };
    Mirror([](CNfBuilder& builder) {
        builder.SetContext(
            {.instanceTitle = MakeTitle("System"), .coreTitle = MakeTitle("More"), .instance = 1, .core = 1});
        Declaring(kRows)(builder);
        builder.FindParameterByName("d")->userMask = 0;
        builder.SetContext(
            {.instanceTitle = MakeTitle("Empty"), .coreTitle = MakeTitle("Empty"), .instance = 2, .core = 0});
        CNfTableDeclarer(builder, nullptr).Declare({.key = "hidden", .clear = NfFlag::Visible});
    });
    Open();
    EXPECT_EQ(Parts().tree.GetHandlers().instances.size(), 2U);
    EXPECT_THAT(ListPages(1, 1), testing::StartsWith("Levels|Secret|Load Preset|Save Preset|"));

    params.accessLevel = 1;
    params.fakeFrontPanel = true;
    Open();
    EXPECT_THAT(ListPages(1, 1), testing::StartsWith("Levels|Panel|Load Preset|"));
    EXPECT_EQ(Parts().parameters.GetCurrentUser().GetTitle().first.Get(0), "Current User: Operator");
}

TEST(CombinedTree, LocalCoresJoinASingleInstanceAndElseFollowTheLast) {
    CSampleTree twoInstances, local;
    CNfBuilder oneInstance;
    oneInstance.usesVisualisation = false;
    oneInstance.SetContext({.instance = 0, .core = 0});
    CNfTableDeclarer(oneInstance, nullptr).Declare({.key = "a"});
    oneInstance.Finalize();

    CCombinedTree joined(oneInstance, &local.builder), followed(twoInstances.builder, &local.builder);
    EXPECT_EQ(joined.GetInstanceCount(), 1);
    EXPECT_EQ(joined.FindCoreDescriptor(0, 2), &local.GetProcessor());
    EXPECT_EQ(followed.GetInstanceCount(), 3);
    EXPECT_EQ(followed.FindCoreDescriptor(0, 1), &twoInstances.GetProcessor());
    EXPECT_EQ(followed.FindCoreDescriptor(2, 1), &local.GetProcessor());
    oneInstance.Stop();
}

// --- Navigation ------------------------------------------------------------------------------------------------------

TEST_F(MainWindow, TabsAndWheelOpenPagesWhichAreRemembered) {
    Open();
    EXPECT_EQ(GetOpenTitle(), "Input");
    ClickButton("Clipper");
    EXPECT_EQ(GetOpenTitle(), "Clipper");
    ClickButton("System");
    EXPECT_EQ(GetOpenTitle(), "Security");
    ExpectNoRemains("another instance");
    TurnWheel(-1);
    EXPECT_EQ(GetOpenTitle(), "Service");
    SavePicture("main-window");

    Open();
    EXPECT_EQ(GetOpenTitle(), "Service");
    ClickButton("Radio");
    EXPECT_EQ(GetOpenTitle(), "Clipper");
    ClickButton("Processor");
    ClickButton("Load Preset");
    MoveTo(Parts().context.regions.page.Centre() + Point{200, 50});
    TurnWheel(-1);
    EXPECT_EQ(GetOpenTitle(), "Load Preset") << "over a list the wheel scrolls that";
    EXPECT_THAT(events, IsEmpty()) << "a window that its owner deletes says nothing";

    CNfTitle title = MakeTitle("Client Output");
    title.second = MakeTitle("Remote Output");
    client.UpdateCoreTitle(0, 0, title);
    Advance(20);
    EXPECT_TRUE(FindButton("Remote Output")) << "the core is at the other end of the link";
}

TEST_F(MainWindow, TheWheelMovesTheBarUnderIt) {
    const int lines = desktop.settings.wheelLines;  // a notch
    const auto turnOver = [this](const char* key, int notches) {
        MoveTo(CentreOf(key));
        TurnWheel(notches);
        Advance(20);
        return Parameter(key).GetValue();
    };
    Open("all_levels wheel_adjust=" + std::to_string(lines));
    ClickButton("Processor");
    ClickButton("Bands");
    EXPECT_EQ(turnOver("band0", 2), 22);
    EXPECT_EQ(turnOver("tilt", -1), 0) << "a coupler springs back";
    EXPECT_EQ(std::pair(Parameter("band0").GetValue(), Parameter("band1").GetValue()), std::pair(21, 21));

    params.touchLayout = true;  // where a grey bar takes a press
    Open("wheel_adjust");
    for (const char* const tab : {"Input/Output", "Input"}) ClickButton(tab);
    EXPECT_NE(turnOver("gain", 1), 0);
    Parameter("gain").SetValue(nullptr, 0);
    Parameter("enable").SetValue(nullptr, 0);
    Advance(20);
    EXPECT_EQ(turnOver("gain", 1), 0);
}

TEST_F(MainWindow, AnotherLevelKeepsThePageWhereItHasIt) {
    Open();
    const auto setLevel = [this](int level) {
        Parameter("preset_adjustment_level").SetValue(nullptr, level);
        Advance(20);
    };
    ClickButton("Processor");
    ClickButton("Basic");
    setLevel(1);
    EXPECT_EQ(GetOpenTitle(), "About Preset");
    ClickButton("Bands");
    setLevel(2);
    EXPECT_EQ(GetOpenTitle(), "Bands");

    AnswerBox(kKeyReturn, [&] {
        setLevel(0);
        EXPECT_EQ(GetOpenTitle(), "Bands") << "its handler may be the one that asks";
    });
    GlMessageBox("Sure?", "Question", kBoxOk, &main->GetPhysicalWindow());
    Advance(200);
    EXPECT_EQ(GetOpenTitle(), "About Preset");
    ExpectNoRemains("another level");
}

TEST_F(MainWindow, TreeNavigationStartsAtItsRootAndAdjustsOnAPageOfItsOwn) {
    params.touchLayout = params.touchSimulation = true;
    Open();
    EXPECT_EQ(GetOpenTitle(), "Select Instance");
    ClickButton("Radio");
    ClickButton("Input/Output");
    ClickButton("Input");
    Parts().host.OnItemAdjust(&Parameter("gain"));
    Advance(20);
    EXPECT_TRUE(Parts().pages.IsOpen(PageKind::Adjust));
    main->GetPhysicalWindow().SetRect({0, 0, 640, 480});
    EXPECT_TRUE(Parts().pages.IsOpen(PageKind::Adjust));
    SavePicture("main-window-touch");
    ClickButton("Input");  // in the path bar
    EXPECT_EQ(GetOpenTitle(), "Input");
    ClickButton("Home");
    ExpectNoRemains("the way home");

    main->ToggleExpertMode();
    Advance(20);
    EXPECT_EQ(GetOpenTitle(), "Input") << "tabs always show a page";
    Open();
    EXPECT_TRUE(Parts().navigation.IsExpertMode());
}

TEST_F(MainWindow, EachMemoryKeepsItsSplits) {
    Mirror([](CNfBuilder& builder) { builder.AddUserInterfaceSetting("CurSplitFraction_mem1", "100000"); });
    Open();
    const WindowRegions before = Parts().context.regions;
    const Point grip = before.displayGrip.Centre();
    Drag(grip, grip + Point{0, 60});
    Advance(50);
    EXPECT_EQ(Parts().context.regions.displays.height, before.displays.height + 60);
    EXPECT_EQ(Parts().context.regions.menu.height, before.menu.height);

    ClickButton("View Memory 2");
    EXPECT_EQ(Parts().context.regions.displays.height, 54) << "the engine's default";
    Open();
    EXPECT_EQ(Parts().displays.GetArea().GetCurrentMemory(), 1);
    ClickButton("View Memory 1");
    EXPECT_EQ(Parts().context.regions.displays.height, before.displays.height + 60);
}

TEST_F(MainWindow, ADisplayLeadsToItsSettingsAndCanFillTheWindow) {
    Open();
    const Point display = Parts().context.regions.displays.Origin() + Point{40, 40};
    Click(display);
    EXPECT_EQ(GetOpenTitle(), "Display Settings");
    Advance(1000);
    DoubleClick(display);
    EXPECT_EQ(Parts().context.viewMode, ViewMode::OneDisplay);
    EXPECT_EQ(GetOpenTitle(), "");
    EXPECT_FALSE(FindButton("Menu") || FindButton("Radio"));
    Advance(1000);
    DoubleClick(display);
    EXPECT_EQ(GetOpenTitle(), "Display Settings");
    EXPECT_TRUE(FindButton("Menu"));

    main->GetPhysicalWindow().Minimize();
    Advance(200);
    EXPECT_FALSE(Parts().displays.HasDisplays());
    Shown(main->GetPhysicalWindow()).RestoreFromOutside();
    Advance(200);
    EXPECT_TRUE(Parts().displays.HasDisplays());
}

TEST_F(MainWindow, FindsItsWayBackFromAnySize) {
    Mirror([](CNfBuilder& builder) {
        for (const char* const key : {"gain", "state", "mode", "enable"})
            builder.FindParameterByName(key)->priority = 1000;
    });
    params.showBattery = true;
    Open();
    for (const Size size : {Size{900, 790}, {610, 790}, {400, 400}, {1280, 200}, {244, 68}, {1, 1}, {1000, 700}}) {
        main->GetPhysicalWindow().SetRect(Rect::Of(size));
        ExpectNoRemains(std::to_string(size.width).c_str());
        for (int mode = 0; mode < 2; ++mode) {
            main->ToggleExpertMode();
            Advance(20);
        }
    }
    EXPECT_EQ(GetOpenTitle(), "Input");
    ClickButton("Station");
    EXPECT_EQ(GetOpenTitle(), "Station");
}

TEST_F(MainWindow, ADraggedBorderShowsTheSizeAndStopsAtTheLeast) {
    Open();
    Press({998, 698});
    for (const Point corner : {Point{700, 600}, Point{200, 500}}) {
        MoveTo(corner);
        Advance(100);
    }
    EXPECT_EQ(main->GetPhysicalWindow().GetWindowRect().width, 400);
    EXPECT_EQ(desktop.GetShownWindows().size(), 2U);
    Release();
    Advance(100);
    EXPECT_EQ(desktop.GetShownWindows().size(), 1U);
}

// --- The header ------------------------------------------------------------------------------------------------------

TEST_F(MainWindow, HeaderShowsLocationStatusLogoAndTheChosenShortcut) {
    static constexpr NfRow kRows[] = {
        {.key = "placeholder_system_location_string", .control = nftext, .type = nfstring, .text = "100%d Hall"},
        {.key = "status_brenn_logo_link", .max = 9, .clear = NfFlag::Visible},
    };
    Mirror([](CNfBuilder& builder) {
        Declaring(kRows)(builder);
        for (const char* const key : {"gain", "state"}) builder.FindParameterByName(key)->priority = 1000;
    });
    params.prioritySelectorCount = 2;
    Open();
    EXPECT_EQ(main->GetPlace(), "100%d Hall");
    Parameter("placeholder_system_location_string").SetText("Roof");
    Advance(20);
    CStringAbbr shown;
    Parts().parameters.GetLocationText()->GetTitleWithValue(shown);
    EXPECT_EQ(shown.Get(0), "Location: Roof");

    Parts().menus.Execute(CWindowMenus::kFirstPriorityCommand + 0x10000 + 2);
    Open();
    EXPECT_EQ(Parts().header.GetPriorityRow().GetSelector(1)->GetItem()->GetParameter()->key, "state");

    const auto isLogoAnimated = [this] {
        const Rect logo = Rect::At(Parts().context.regions.header.Origin(), {25, 39});
        Advance(20);
        const CBitmapDC first = TakeScreenshot(logo);
        Advance(110);
        return !std::ranges::equal(first.GetBits(), TakeScreenshot(logo).GetBits());
    };
    EXPECT_FALSE(isLogoAnimated());
    Parameter("status_brenn_logo_link").SetRaw(2);
    EXPECT_TRUE(isLogoAnimated());
}

TEST_F(MainWindow, EveryViewTellsThatTheStationIsOffTheAirOrSilent) {
    static constexpr NfRow kRows[] = {{.key = "status_system_error", .title = "Composite: Muted", .max = 2}};
    Mirror(Declaring(kRows));
    Open();
    const auto hasBar = [this] {
        Advance(200);
        const CBitmapDC top = TakeScreenshot(Rect{20, 20, 100, 60});
        return std::ranges::any_of(top.GetBits(), [](Pixel pixel) { return (pixel & 0xFFFFFF) == 0xC01818; });
    };
    CNfParameter& noAnswer = *client.GetLocalParameterList()->FindByName("no_answer");
    for (const ViewMode mode : {ViewMode::Pages, ViewMode::DisplaysOnly}) {
        Parts().context.SetViewMode(mode);
        for (const int error : {NfSystemError::OffAir, NfSystemError::Fault}) {  // a fault does not stop the programme
            Parameter("status_system_error").SetRaw(error);
            EXPECT_EQ(hasBar(), error == NfSystemError::OffAir);
        }
        noAnswer.SetText("No answer from tx1");
        EXPECT_TRUE(hasBar());
        COnlineHelpContent help;
        Parts().helpMode.Ask({60, 45}, help);
        EXPECT_EQ(help.title.Get(0), "Composite");
        noAnswer.SetText("");
        EXPECT_FALSE(hasBar());
    }
}

// Knows items and pages.
class CTestHelp : public CVoDivWindowHelp {
    static bool Answer(const std::string& title, COnlineHelpContent& answer) {
        answer.title = title;
        return answer.answered = true;
    }
    bool GetItemHelp(const CVoDivItem& item, COnlineHelpContent& answer) override {
        return Answer(item.GetParameter()->key, answer);
    }
    bool GetCategoryHelp(const CStringAbbr&, CNfCoreDescriptor&, const CStringAbbr& page,
                         COnlineHelpContent& answer) override {
        return Answer(page.Get(0), answer);
    }
    bool GetPageHelp(CVoDivPage&, const CControlNotify&, COnlineHelpContent&) override { return false; }
    bool GetCrumbHelp(Crumb, COnlineHelpContent&) override { return false; }
    bool GetInstanceHelp(const CStringAbbr&, COnlineHelpContent&) override { return false; }
    bool GetCoreHelp(const CStringAbbr&, CNfCoreDescriptor&, COnlineHelpContent&) override { return false; }
    bool GetMemoryHelp(int, COnlineHelpContent&) override { return false; }
    bool GetDragHandleHelp(bool, COnlineHelpContent&) override { return false; }
    bool GetMenuButtonHelp(COnlineHelpContent&) override { return false; }
    bool GetPrioritySelectorHelp(const CVoDivItem*, COnlineHelpContent&) override { return false; }
};

TEST_F(MainWindow, InHelpModeAClickAsksInsteadOfOperating) {
    static CTestHelp help;
    Open();
    Parts().context.help = &help;
    const Rect header = Parts().context.regions.header;
    const Point helpButton = {header.Right() - 20, header.Centre().y};
    const auto closeAnswer = [this] { HitKey(kKeyEscape); };

    Click(helpButton);
    ClickButton("System");
    EXPECT_TRUE(Parts().helpMode.IsOn()) << "no answer";
    Click(CentreOf("enable"));
    EXPECT_THAT(GetOtherWindowTitles(), ElementsAre("enable"));
    EXPECT_EQ(Parameter("enable").GetValue(), 1);
    EXPECT_FALSE(Parts().helpMode.IsOn());
    closeAnswer();

    Press(helpButton);
    Advance(600);
    Release();
    ClickButton("Station");
    EXPECT_THAT(GetOtherWindowTitles(), ElementsAre("Station"));
    closeAnswer();
    Click(Parts().context.regions.page.Origin() + Point{3, 3});
    EXPECT_THAT(GetOtherWindowTitles(), ElementsAre("Input"));
    closeAnswer();
    Click(helpButton);
    Click(CentreOf("enable"));
    EXPECT_EQ(Parameter("enable").GetValue(), 0);
}

// --- Passwords -------------------------------------------------------------------------------------------------------

TEST_F(MainWindow, PasswordPageSetsAndClearsAndForgetsWhatWasTyped) {
    Open();
    ClickButton("System");
    const CVoDivPageBuilder& page = Parts().pages.GetOpenPage()->GetBuilder();
    const CNfParameter& set = *page.FindParameter("set_password");
    EXPECT_TRUE(set.IsGrayed());

    Enter("enter_password", "abcde");
    Enter("repeat_password", "abcd");
    Advance(1000);
    EXPECT_EQ(set.GetTitle().first.Get(0), "Passwords do not match");
    EXPECT_TRUE(set.IsGrayed());
    Type("e");
    Advance(1000);
    AnswerBox(kKeyReturn);
    ClickButton("Set Security");
    EXPECT_EQ(Parameter("security_password").GetValueText(), "abcde");
    EXPECT_EQ(page.FindParameter("current_password")->GetValueText(), "*****");
    EXPECT_EQ(page.FindParameter("repeat_password")->GetValueText(), "");

    Enter("enter_password", "half");
    ClickButton("Service");
    EXPECT_EQ(page.FindParameter("enter_password")->GetValueText(), "");
    ClickButton("Security");
    AnswerBox(kKeyReturn, [&] {
        HitKey(kKeyTab);  // from "No"
        AnswerBox(kKeyReturn);
    });
    ClickButton("Clear Security");
    EXPECT_EQ(Parameter("security_password").GetValueText(), "");
    EXPECT_THAT(questions, ElementsAre("Radio", "Confirmation Required", "Radio"));
}

TEST_F(MainWindow, ALockedPanelOpensOnlyToAPassword) {
    static constexpr NfRow kRows[] = {
        {.key = "security_password_a", .control = nfedit, .type = nfstring, .editStyle = kNfEditPassword},
        {.key = "security_password_b",
         .control = nfedit,
         .type = nfstring,
         .text = "guest",
         .editStyle = kNfEditPassword},
    };
    Mirror(Declaring(kRows));
    params.frontPanel = params.isRectGiven = true;
    Open();
    EXPECT_FALSE(Parts().context.isLocked) << "nobody could unlock it";

    Parameter("security_password").SetText("admin");
    Open();
    EXPECT_EQ(GetOpenTitle(), "Locked");
    EXPECT_FALSE(FindButton("Radio") || FindButton("View Memory 1"));
    SavePicture("main-window-locked");
    for (const char* const wrong : {"", "Admin"}) {
        Enter("panel_password", wrong);
        AnswerBox(kKeyReturn);
        ClickButton("Unlock");
    }
    EXPECT_THAT(questions, ElementsAre("Unlock", "Unlock"));

    Enter("panel_password", "guest");
    ClickButton("Unlock");
    EXPECT_THAT(events, ElementsAre(Event::UserChosen));
    EXPECT_EQ(lastEventValue, 2);
    EXPECT_EQ(GetOpenTitle(), "Locked");

    Enter("panel_password", "admin");
    ClickButton("Unlock");
    EXPECT_EQ(GetOpenTitle(), "Input");

    Parts().host.OnItemAdjust(&Parameter("gain"));
    Parts().menus.Execute(CWindowMenus::kLockFrontPanel);
    Advance(20);
    EXPECT_EQ(GetOpenTitle(), "Locked");
}

// --- The end ---------------------------------------------------------------------------------------------------------

TEST_F(MainWindow, ALostLinkIsOneQuestion) {
    const auto loseLink = [this] {
        events.clear();
        client.NotifyConnectionLost();
        client.NotifyConnectionLost();
        Advance(1000);
    };
    Open();
    AnswerBox(kKeyReturn);
    loseLink();
    EXPECT_THAT(events, ElementsAre(Event::Reconnect));

    Open();
    AnswerBox(kKeyEscape);
    loseLink();
    EXPECT_THAT(events, ElementsAre(Event::CloseRequested));
    EXPECT_FALSE(main->IsCreated());
    main->SaveGuiSettings();
    main->ToggleExpertMode();
    EXPECT_THAT(questions, ElementsAre("Radio Connection Lost", "Radio Connection Lost"));

    Open();
    desktop.After(300, [this] { main.reset(); });  // another window has answered
    loseLink();
    EXPECT_THAT(events, IsEmpty());

    Open();
    main->DisableReconnectQuestion();
    loseLink();
    EXPECT_THAT(events, ElementsAre(Event::ConnectionLost));
}

TEST_F(MainWindow, OfTwoWindowsEitherCanAnswerForALostLink) {
    Open();
    CVoDivWindow second;
    ASSERT_NE(second.Create(params), 0U);
    std::vector<Event> eventsWhileOtherAsks;
    desktop.After(300, [&] {
        for (const platform::CSimulatedWindow* const shown : desktop.GetShownWindows()) {
            if (shown->title != "Radio Connection Lost") continue;
            questions.push_back(shown->title);
            if (questions.size() == 1) CPhysicalWindow::FromHwnd(shown->GetId())->PostClose();
        }
    });
    desktop.After(600, [&] {
        eventsWhileOtherAsks = events;
        main->Destroy();
        second.Destroy();
    });
    client.NotifyConnectionLost();
    Advance(1000);
    EXPECT_EQ(questions.size(), 2U);
    EXPECT_THAT(eventsWhileOtherAsks, ElementsAre(Event::CloseRequested));
}

TEST_F(MainWindow, TheHeaderOffersNoControlThatItsUserMayNotChange) {
    Mirror([](CNfBuilder& builder) {
        for (const char* const key : {"gain", "state"}) {
            builder.FindParameterByName(key)->priority = 1000;
            builder.FindParameterByName(key)->userMask = 0;
        }
    });
    params.accessLevel = 1;
    Open();
    const CNfParameterList& offered = Parts().header.GetPriorityRow().GetParameters();
    ASSERT_EQ(offered.GetCount(), 1);
    EXPECT_EQ(offered.GetItem(0)->key, "state");
}

// The least number of displays that the engine asks for.
class StrangeTree : public MainWindow, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(, StrangeTree, testing::Values(INT_MIN, INT_MAX));

TEST_P(StrangeTree, CanBeWorkedToTheEnd) {
    static constexpr NfChoiceRow kTwins[] = {{"One", 1}, {"Also one", 1}};
    static constexpr NfRow kRows[] = {
        NfGroup("odd", "Odd"),
        {.key = "twins", .title = "Twins", .control = nfmultistring, .value = 1, .choices = kTwins},
        {.key = "no_choice", .title = "No choice", .control = nfmultistring},
        {.key = "no_range", .title = "%s%n%s", .min = 0, .max = 0},
        {.key = "any_range", .min = INT_MIN, .max = INT_MAX},
        {.key = "no_members", .title = "No members", .control = nfcoupler},
        {.key = "no_type", .title = "No type", .control = 99},
        {.key = "no_room", .title = "No room", .control = nfedit, .type = nfstring, .maxText = 0},
    };
    Mirror([](CNfBuilder& builder) {
        CNfProductInfo product = builder.GetProductInfo();
        product.maxRemoteDisplays = product.minRemoteDisplays = GetParam();
        product.maxLocalDisplays = product.minLocalDisplays = GetParam();
        builder.SetProductInfo(product);
        builder.SetContext({.instance = 2, .core = 0});
        Declaring(kRows)(builder);
    });

    for (const bool isTouch : {false, true}) {
        params.touchLayout = isTouch;
        Open();
        SetSelection(Parts().tree.GetHandlers().instanceList, 2);
        for (const NfRow& row : std::span(kRows).subspan(1)) {
            Parts().tree.SelectFirstWhereNone();
            Parts().navigation.OnNavigated();
            Advance(600);
            ASSERT_EQ(GetOpenTitle(), "Odd") << row.key;
            const Point centre = CentreOf(row.key);
            Drag(centre, centre + Point{30, 0});
            HitKey(kKeyEscape);
            Parts().host.OnItemAdjust(&Parameter(row.key));
            Advance(20);
            EXPECT_EQ(GetOpenTitle(), "Adjust") << row.key;
            if (FindButton("+")) ClickButton("+");
        }
    }

    params.accessLevel = 99;  // who may see nothing at all
    Open();
    for (int mode = 0; mode < 2; ++mode) {
        Click(Parts().context.regions.page.Centre());
        Click(Parts().context.regions.displays.Centre());
        TurnWheel(-1);
        main->ToggleExpertMode();
        Advance(600);
    }
    EXPECT_THAT(Parts().tree.GetHandlers().instances, IsEmpty());
    EXPECT_THAT(events, IsEmpty());
}

}  // namespace
}  // namespace nfgui
