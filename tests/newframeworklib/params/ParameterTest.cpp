#include <atomic>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "newframeworklib/TestTools.h"
#include "newframeworklib/groups/NfProxyParameter.h"
#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfScriptAccess.h"
#include "platform/text/TextCodec.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

using Texts = std::vector<std::string>;

std::string TitleOf(const CNfParameter& parameter) {
    CStringAbbr title;
    parameter.GetTitleWithValue(title);
    return title.Get(0);
}

TEST(Parameter, TellsOwnerThenWatchersButNotWhoeverMadeTheChange) {
    CRecorder owner, first, second;
    CNfParameter p(&owner);
    p.key = "gain";
    p.minValue = 100;
    p.maxValue = -33;  // turned round
    p.Finalize();
    p.AddCallback(&first);
    p.AddCallback(&second);
    p.AddCallback(&second);

    EXPECT_TRUE(p.SetValue(&first, 200, NF_CLIENT));
    EXPECT_EQ(p.GetValue(), 100);
    EXPECT_THAT(owner.Take(), ElementsAre("1:gain", "3:gain"));
    EXPECT_THAT(first.Take(), IsEmpty());
    EXPECT_THAT(second.Take(), ElementsAre("1:gain", "3:gain"));

    EXPECT_FALSE(p.SetValue(nullptr, 100));
    EXPECT_THAT(owner.Take(), IsEmpty());
    EXPECT_FALSE(p.SetValue(nullptr, 100, NF_FORCE));
    EXPECT_THAT(owner.Take(), ElementsAre("0:gain", "2:gain"));
    EXPECT_TRUE(p.IsModified());
    p.SetValue(nullptr, 100, NF_CLEAR_MODIFIED);
    EXPECT_THAT(owner.Take(), ElementsAre("5:gain"));
}

// The owner's variable is the store, in its own width, and every value text reads back to the same raw value.
TEST(Parameter, BoundVariablesOfEveryType) {
    int8_t i8 = 0;
    uint8_t u8 = 0;
    int16_t i16 = 0;
    uint16_t u16 = 0;
    int32_t i32 = 0;
    float f = 0;
    std::string text;
    char name[6] = "";
    struct {
        std::function<void(CNfParameter&)> bind;
        const char* set;
        const char* expected;
        std::function<bool()> holds;
    } const kCases[] = {
        {[&](CNfParameter& p) { p.Bind(&i8); }, "-100", "-100", [&] { return i8 == -100; }},
        {[&](CNfParameter& p) { p.Bind(&u8); }, "200", "200", [&] { return u8 == 200; }},
        {[&](CNfParameter& p) { p.Bind(&i16); }, " -3000 dB", "-3000", [&] { return i16 == -3000; }},
        {[&](CNfParameter& p) { p.Bind(&u16); }, "60000", "60000", [&] { return u16 == 60000; }},
        {[&](CNfParameter& p) { p.Bind(&i32); }, "99999999999", "2147483647", [&] { return i32 == 2147483647; }},
        {[&](CNfParameter& p) {
             p.Bind(&f);
             p.scale = 100;
         },
         "0.89", "0.89", [&] { return f == 0.89F; }},
        {[&](CNfParameter& p) { p.Bind(&text); }, "a=b, c", "a=b, c", [&] { return text == "a=b, c"; }},
        {[&](CNfParameter& p) { p.Bind(name, sizeof name); }, "too long", "too l",
         [&] { return std::string(name) == "too l"; }},
    };
    for (const auto& c : kCases) {
        CNfParameter p(nullptr);
        p.minValue = std::numeric_limits<int32_t>::min();
        p.maxValue = std::numeric_limits<int32_t>::max();
        c.bind(p);
        p.Finalize();
        EXPECT_TRUE(p.SetValueText(nullptr, c.set)) << c.set;
        EXPECT_TRUE(c.holds()) << c.set;
        EXPECT_EQ(p.GetValueText(), c.expected);
        EXPECT_FALSE(p.SetValueText(nullptr, p.GetValueText())) << "reads back as another value: " << c.expected;
    }
}

TEST(Parameter, ALetterThatWindows1252LacksCountsOnce) {
    CNfParameter p(nullptr);
    p.dataType = nfstring;
    p.maxTextLength = 3;
    p.SetValueText(nullptr, platform::TextFromName("\u0159\u0159\u0159\u0159"));
    EXPECT_EQ(p.GetValueText(), platform::TextFromName("\u0159\u0159\u0159"));
}

CNfParameter& MakeChoice(CNfParameter& p) {
    p.key = "source";
    p.title = MakeTitle("Source|Src");
    p.controlType = nfmultistring;
    p.AddMultistringItem(MakeTitle("1|one"), 7, "first");
    p.AddMultistringItem(MakeTitle("Offline"), 8, "off");
    p.AddMultistringItem(MakeTitle("On air"), 150, "on");
    return p;
}

TEST(Parameter, ChoicesReadFromTexts) {
    CNfParameter p(nullptr);
    MakeChoice(p).Finalize();
    const std::pair<const char*, int> kCases[] = {
        {"8", 8}, {"FIRST", 7}, {"1", 7}, {"33", 33}, {"on", 150}, {"offl", 8}, {"one", 7}, {"nothing", 7}, {"", 7},
    };
    for (const auto& [text, value] : kCases) {
        p.SetValueText(nullptr, text);
        EXPECT_EQ(p.GetValue(), value) << text;
    }
    EXPECT_EQ(TitleOf(p), "Source: one");
    p.SetValue(nullptr, 9);
    EXPECT_EQ(TitleOf(p), "Source: INVALID");
}

// The operator's device stays chosen while it is unplugged and comes back under another number.
TEST(Parameter, ChoiceByIdentifierOutlivesItsList) {
    CRecorder owner;
    CNfParameter p(&owner);
    MakeChoice(p).Set(NfFlag::StoreByIdentifier);
    p.Finalize();
    EXPECT_TRUE(p.SetValueText(nullptr, "card 2"));
    EXPECT_EQ(p.GetValueText(), "card 2");
    owner.Take();

    const std::vector<CNfParameterMultistringItem> other = {{MakeTitle("Card 1"), 1, "card 1"},
                                                            {MakeTitle("Card 2"), 9, "card 2"}};
    p.UpdateMultiStringListTo(&other, nullptr);
    EXPECT_EQ(p.GetValue(), 9);
    EXPECT_THAT(owner.Take(), ElementsAre("6:source", "2:source"));

    const std::vector<CNfParameterMultistringItem> none;
    p.UpdateMultiStringListTo(&none, nullptr);
    EXPECT_EQ(p.GetValueText(), "card 2");
    p.UpdateMultiStringListTo(&other, nullptr);
    EXPECT_EQ(p.GetValue(), 9);
    p.SetValue(nullptr, 1);
    EXPECT_EQ(p.GetValueText(), "card 1");

    EXPECT_TRUE(p.Accepts("card 2") && p.Accepts("1"));
    EXPECT_FALSE(p.Accepts("card")) << "there are two";

    EXPECT_TRUE(p.SetValueText(nullptr, "card 3", NF_KEEP_OLD));
    EXPECT_EQ(p.GetStoredValueText(), "card 1");
    p.SetFromFile(nullptr, "card");
    EXPECT_EQ(p.GetValueText(), "card") << "another one that begins alike is no substitute";
}

// A page draws the choice while the engine replaces the list by a shorter one.
TEST(Parameter, ChoicesMayVanishWhileTheyAreShown) {
    CNfParameter p(nullptr);
    p.controlType = nfmultistring;
    for (int i = 0; i < 50; ++i) p.AddMultistringItem(MakeTitle("Card"), i);
    p.SetQuiet(49);
    p.Finalize();
    const CNfMultistringList all = p.GetMultistringList();
    const auto first = std::make_shared<const std::vector<CNfParameterMultistringItem>>(1, all->front());

    std::atomic<bool> isOver{false};
    std::thread engine([&] {
        while (!isOver) {
            p.SetMultistringList(first);
            p.SetMultistringList(all);
        }
    });
    for (int i = 0; i < 200000; ++i) {
        const std::string shown = p.GetDisplayText().Get(0);
        EXPECT_TRUE(shown == "Card" || shown == "N/A") << shown;
    }
    isOver = true;
    engine.join();
}

TEST(Parameter, TitlesWithValues) {
    const struct {
        const char* title;
        int raw, curve;
        const char* expected;
    } kCases[] = {
        {"Gain: %.02f dB", 51, 1, "Gain: 0.25 dB"}, {"Level: %+.0f%%", 30, 0, "Level: +30%"},
        {"Ratio: %s", 50, 900001, "Ratio: 2.0:1"},  {"Ratio: %s", 100, 900001, "Ratio: Inf:1"},
        {"Freq: %f Hz", 50, 45, "Freq: 664 Hz"},    {"Old code: %I64d", 7, 0, "Old code: 7"},
        {"Ratio: %f", 0, 47, "Ratio: 0.05"},        {"Ratio: %f", 10, 47, "Ratio: 0.0615"},
        {"%n%s%s%s %n", 5, 0, "%n5%s%s %n"},  // a title from outside is no format text
        {"Wide: %99999d", 5, 0, "Wide: %99999d"},   {"100% sure", 5, 0, "100% sure"},
    };
    for (const auto& c : kCases) {
        CNfParameter p(nullptr);
        p.title = MakeTitle(c.title);
        p.curve = c.curve;
        p.SetQuiet(c.raw);
        p.Finalize();
        EXPECT_EQ(TitleOf(p), c.expected) << c.title;
    }
    CNfParameter name(nullptr), label(nullptr);
    name.title = MakeTitle("Name");
    name.controlType = nfedit;
    name.dataType = nfstring;
    name.Finalize();
    EXPECT_EQ(TitleOf(name), "Name: ");
    label.InitAsLabel("version");
    label.title = MakeTitle("Version: %s");
    label.optionText = "2.0";
    EXPECT_EQ(TitleOf(label), "Version: 2.0");

    CNfParameter p(nullptr);
    p.title = MakeTitle("Depth @ %.1f dB");
    p.AddValueTitle(0, MakeTitle("Depth: Off"));
    p.Finalize();
    CStringAbbr plain;
    p.GetTitleWithoutValue(plain);
    EXPECT_EQ(plain.Get(0), "Depth");
    EXPECT_EQ(TitleOf(p), "Depth: Off");
    EXPECT_EQ(p.GetDisplayText().Get(0), "Off");
    p.SetValue(nullptr, 3);
    EXPECT_EQ(p.GetDisplayText().Get(0), "3.0 dB");
}

// RemoteView.EveryShownValueCanBeSent has the whole engine's. These are typed by people.
TEST(Parameter, AUnitMakesAValueUnmistakable) {
    constexpr int kRefused = 7;
    const struct {
        const char* title;
        int curve;
        const char* typed;
        int raw;
    } kCases[] = {
        {"Freq: %.0f Hz", 45, "664 Hz", 50},      {"Freq: %.0f Hz", 45, "660hz", 50},
        {"Freq: %.0f Hz", 45, "50", 50},          {"Freq: %.0f Hz", 45, "50 kHz", kRefused},
        {"Target: %.1f dBFS", 27, "-12 dB", 50},  {"Target: %.1f dBFS", 27, "+50 dB", 100},
        {"Ratio: %s", 900001, "2:1", 50},         {"Ratio: %s", 900001, "inf:1", 100},
        {"Time: %s", 900008, "1:30", 90},         {"Time: %s", 900008, "24:00", kRefused},
        {"Gain: %.1f dB", 0, "8,5 dB", kRefused}, {"Strength: %.0f", 0, "40 %", 40},
        {"Gain: %.1f dB", 0, "mute", 0},          {"Gain: %.1f dB", 0, "0 dB", 0},
        {"Time: %s", 900008, "22.30", kRefused},  {"Gain: %.1f dB", 0, "1.5", kRefused},
        {"Gain: %.1f dB", 0, "45.0", 45},
    };
    for (const auto& c : kCases) {
        CNfParameter p(nullptr);
        p.title = MakeTitle(c.title);
        p.curve = c.curve;
        p.AddValueTitle(0, MakeTitle("Gain: Mute"));
        p.SetQuiet(kRefused);
        p.Finalize();
        const bool isTaken = NfSetByScript(p, c.typed) == NfOrderResult::Done;
        EXPECT_EQ(isTaken, c.raw != kRefused) << c.title << ", " << c.typed;
        EXPECT_EQ(p.GetValue(), c.raw) << c.title << ", " << c.typed;
    }
}

TEST(Parameter, TextsThatAreNoValue) {
    CNfParameter number(nullptr), level(nullptr), toggle(nullptr);
    level.dataType = nffloat;
    toggle.controlType = nftoggle;
    for (CNfParameter* p : {&number, &level, &toggle}) {
        p->SetQuiet(1);
        p->Finalize();
        for (const char* const text : {"", " ", "dB", "info", "Infinity", "nan", "- 5"}) {
            EXPECT_FALSE(p->SetValueText(nullptr, text)) << text;
            EXPECT_EQ(p->GetValue(), 1) << text;
        }
    }
}

// A condition on a link looks at the master; toggles may be compared with -1 for off.
TEST(Parameter, GreyConditions) {
    CRecorder owner;
    CNfParameter bands(nullptr), on(nullptr), threshold(&owner);
    bands.key = "num_bands";
    bands.title = MakeTitle("Bands: %.0f");
    bands.SetQuiet(3);
    on.controlType = nftoggle;
    on.title = MakeTitle("Expander");
    on.SetQuiet(1);
    const std::unique_ptr<CNfParameter> link(CNfParameter::ConstructLinked(nullptr, &bands));
    threshold.key = "threshold";
    threshold.AddAutoGrayCondition(NfGray::Less, link.get(), 4);
    threshold.AddAutoGrayCondition(NfGray::Equal, &on, -1);
    for (CNfParameter* p : {&bands, &on, link.get(), &threshold}) p->Finalize();

    EXPECT_TRUE(threshold.IsGrayed());
    EXPECT_EQ(threshold.GetGrayExplanation(), "\nBands: 3");
    bands.SetValue(nullptr, 5);
    EXPECT_FALSE(threshold.IsGrayed());
    EXPECT_THAT(owner.Take(), ElementsAre("4:threshold"));
    on.SetValue(nullptr, 0);
    EXPECT_EQ(threshold.GetGrayExplanation(), "\nExpander: Off");

    // A source may go before those who look at it.
    CNfParameter mode(nullptr);
    {
        CNfParameter source(nullptr);
        source.SetQuiet(1);
        CNfParameterMultistringItem choice(MakeTitle("Wide"), 0);
        choice.grayList.AddCondition(NfGray::Equal, &source, 1);
        mode.AddMultistringItem(choice);
        mode.AddAutoGrayCondition(NfGray::Equal, &source, 1);
        mode.Finalize();
        EXPECT_TRUE(mode.IsGrayed());
        EXPECT_TRUE(mode.GetMultistringItem(0)->grayed);
    }
    mode.Finalize();
    EXPECT_FALSE(mode.IsGrayed());
    EXPECT_FALSE(mode.GetMultistringItem(0)->grayed);

    CNfParameter byExpression(nullptr);
    byExpression.grayList.AddCondition(NfGray::LuaArgument, &bands, 0, "a[1] > 2 and a[2] == 0");
    byExpression.grayList.AddCondition(NfGray::LuaArgument, &on, 0);
    byExpression.Finalize();
    EXPECT_TRUE(byExpression.IsGrayed());
    on.SetValue(nullptr, 1);
    EXPECT_FALSE(byExpression.IsGrayed());
    byExpression.translation = "x .. ' of ' .. a[1]";
    EXPECT_EQ(byExpression.GetDisplayText().Get(0), "0 of 5");
    for (const char* const bad :
         {"while true do end", "(function() while true do end end)()", "os.exit(1)", "a[1", "('x'):rep(1e9)"}) {
        CNfParameter p(nullptr);
        p.grayList.AddCondition(NfGray::LuaArgument, &bands, 0, bad);
        p.Finalize();
        EXPECT_FALSE(p.IsGrayed()) << bad;
    }
}

TEST(Parameter, LinksAreTheirMasterInAnotherPlace) {
    struct CWidget : CRecorder {
        bool CountsAsClient() override { return true; }
    } widget;
    CRecorder masterOwner, linkOwner;
    auto master = CNfParameter::Create(&masterOwner);
    master->key = "freeze";
    master->title = MakeTitle("Freeze: %.0f");
    const std::unique_ptr<CNfParameter> link(CNfParameter::ConstructLinked(&linkOwner, master.get()));
    const std::unique_ptr<CNfParameter> second(CNfParameter::ConstructLinked(nullptr, master.get()));
    EXPECT_EQ(link->key, "freeze_link");
    EXPECT_EQ(second->key, "freeze_link2");
    link->Finalize();  // finalises the master first
    second->Finalize();

    link->AddCallback(&widget);
    EXPECT_EQ(master->GetClientCount(), 1);
    masterOwner.Take();
    linkOwner.Take();
    EXPECT_TRUE(link->SetValue(&widget, 12, NF_CLIENT));
    EXPECT_EQ(master->GetValue(), 12);
    EXPECT_EQ(TitleOf(*second), "Freeze: 12");
    EXPECT_THAT(masterOwner.Take(), ElementsAre("1:freeze", "3:freeze"));
    EXPECT_THAT(linkOwner.Take(), ElementsAre("1:freeze_link", "3:freeze_link"));
    EXPECT_THAT(widget.Take(), IsEmpty());

    master->SetTitle(nullptr, MakeTitle("Hold: %.0f"));
    EXPECT_EQ(TitleOf(*link), "Hold: 12");
    master->SetProtected(true);
    EXPECT_TRUE(link->IsProtected());
    master->SetTitle(nullptr, MakeTitle("Freeze: %.0f"));
    master->SetProtected(false);
    EXPECT_FALSE(link->IsProtected());
    link->RemoveCallback(&widget);
    EXPECT_EQ(master->GetClientCount(), 0);
    master.reset();
    EXPECT_EQ(link->GetValue(), 12);
    EXPECT_TRUE(link->SetValue(nullptr, 13));
}

TEST(Parameter, ProxyFollowsInBothDirections) {
    CRecorder proxyOwner;
    CNfParameter source(nullptr);
    source.key = "drive";
    source.Finalize();
    CNfProxyParameter proxy(&proxyOwner, &source);
    proxy.Finalize();
    source.SetValue(nullptr, 40, NF_CLIENT);
    EXPECT_EQ(proxy.GetValue(), 40);
    EXPECT_THAT(proxyOwner.Take(), ElementsAre("1:drive_proxy", "3:drive_proxy"));
    proxy.SetValue(nullptr, 60);
    EXPECT_EQ(source.GetValue(), 60);
    EXPECT_THAT(proxyOwner.Take(), ElementsAre("0:drive_proxy", "2:drive_proxy"));
    source.SetProtected(true);
    EXPECT_EQ(proxy.GetPublishedValue(0), 0);
    EXPECT_FALSE(proxy.SetValue(nullptr, 5, NF_CLIENT));
    source.SetProtected(false);
    EXPECT_EQ(proxy.GetPublishedValue(0), 60);
}

// By the level that asks. Level 1 may change the parameter, level 2 may not.
TEST(Parameter, ShowsItsSecretsToThoseWhoMayChangeIt) {
    constexpr const char* kAddress = "http://me:s3cret@host/";
    const struct {
        NfSecret secret;
        const char *administrator, *level1, *level2, *noLogin;
    } cases[] = {{NfSecret::None, kAddress, kAddress, kAddress, kAddress},
                 {NfSecret::Login, kAddress, kAddress, "http://***@host/", kAddress},
                 {NfSecret::Word, kAddress, kAddress, "***", kAddress}};
    const auto check = [](const CNfParameter& shown, const auto& expected) {
        const std::pair<int, const char*> views[] = {
            {0, expected.administrator}, {1, expected.level1}, {2, expected.level2}, {kNfNoLogin, expected.noLogin}};
        for (const auto& [level, view] : views) {
            EXPECT_EQ(shown.GetPublishedText(level), view) << level;
            EXPECT_EQ(shown.GetPublishedStoredText(level), view) << level;
        }
    };
    for (const auto& c : cases) {
        CNfParameter text(nullptr);
        text.controlType = nfedit;
        text.dataType = nfstring;
        text.SetQuiet(std::string(kAddress));
        text.userMask = 1;
        NfMarkSecret(text, c.secret);
        text.Finalize();
        const std::unique_ptr<CNfParameter> link = CNfParameter::ConstructLinked(nullptr, &text);
        link->Finalize();
        check(text, c);
        check(*link, c);

        // A password's owner is the level that it opens, and the others only see that there is one.
        text.editStyle = kNfEditPassword;
        text.callbackIndex = 2;
        for (const int level : {0, 2}) EXPECT_EQ(link->GetPublishedText(level), kAddress);
        for (const int level : {1, kNfNoLogin}) {
            EXPECT_THAT(link->GetPublishedText(level), AllOf(Not(HasSubstr("s3cret")), Not("")));
        }
    }
}

TEST(Parameter, WhatIsClosedIsClosedThroughItsTwinsToo) {
    CNfParameter source(nullptr);
    source.key = "bypass";
    source.Finalize();
    CNfProxyParameter proxy(nullptr, &source);
    proxy.Finalize();
    const std::unique_ptr<CNfParameter> link = CNfParameter::ConstructLinked(nullptr, &proxy);
    link->Finalize();
    source.userMask = 2;
    source.accessBits = 4;
    for (CNfParameter* const twin : {link.get(), static_cast<CNfParameter*>(&proxy)}) {
        NfNarrowToSource(*twin);
        EXPECT_TRUE(twin->MayChange(0) && twin->MayChange(2) && twin->MatchesLevelMask(4));
        EXPECT_FALSE(twin->MayChange(1) || twin->MatchesLevelMask(0));
    }
    NfDemandLogin(proxy, true);
    EXPECT_FALSE(link->MayChange(kNfNoLogin));
    // What is closed in one place only stays so when its master changes.
    link->userMask = 0;
    proxy.SetTitle(nullptr, MakeTitle("Through"));
    EXPECT_FALSE(link->MayChange(2));
}

// A listener can be destroyed right after it was removed, whatever other threads are doing.
TEST(Parameter, RemovingACallbackWaitsForOtherThreadsInIt) {
    struct CSlow : CNfParameterCallback {
        void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {
            isInside = true;
            while (!mayLeave) std::this_thread::yield();
            isInside = false;
        }
        std::atomic<bool> isInside{false}, mayLeave{false};
    } slow;
    struct CSelfRemover : CNfParameterCallback {
        void NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int, void*) override {
            parameter->RemoveCallback(this);
            parameter->RemoveCallback(next);
            ++calls;
        }
        CNfParameterCallback* next = nullptr;
        int calls = 0;
    } remover;
    CRecorder removedMeanwhile;
    remover.next = &removedMeanwhile;

    CNfParameter p(nullptr);
    p.Finalize();
    p.AddCallback(&remover);
    p.AddCallback(&removedMeanwhile);
    p.SetValue(nullptr, 1);
    EXPECT_EQ(remover.calls, 1);
    EXPECT_THAT(removedMeanwhile.Take(), IsEmpty());

    p.AddCallback(&slow);
    std::thread changes([&] { p.SetValue(nullptr, 2); });
    while (!slow.isInside) std::this_thread::yield();
    std::thread releases([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        slow.mayLeave = true;
    });
    p.RemoveCallback(&slow);
    EXPECT_FALSE(slow.isInside);
    changes.join();
    releases.join();
}

}  // namespace
