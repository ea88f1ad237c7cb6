#include <gmock/gmock.h>

#include "newframeworklib/tree/NfParameterTable.h"
#include "nfguilib/controls/list/ListControl.h"
#include "nfguipages/fixture/MainWindowBench.h"
#include "nfguipages/services/picker/SxChPicker.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr uint32_t kChannel0 = 0xEFC00000;

// The input "rx" has channel 50 entered; the even channels from 2 to 600 are advertised.
class ChannelPicker : public CMainWindowBench, private CNfParameterCallback {
protected:
    ChannelPicker() {
        Mirror([](CNfBuilder& builder) {
            static constexpr NfRow kRows[] = {
                NfGroup("rx", "Receiver"),
                {.key = "rx_ch_edit",
                 .title = "Channel",
                 .control = nfedit,
                 .type = nfstring,
                 .text = "50 - Old, name"},
                {.key = "rx_take", .title = "Take", .control = nfcommand, .type = nfnodata},
                NfLabel("sxchpicker_rx", ""),
                NfLabel("sxchpicker_gone", "")};
            builder.GetSxSrcList(CNfSxSrcList::Standard);
            CNfTableDeclarer(builder, nullptr)
                .BeforeAdd([](CNfParameter& parameter, const NfRow&, int) {
                    parameter.optionText = parameter.key == "sxchpicker_rx" ? R"(id="rx")" : R"(id="gone")";
                })
                .Declare(kRows);
        });
        for (int number = 2; number <= 600; number += 2) Advertise(kChannel0 + number, "ch-" + std::to_string(number));
        Parameter("rx_take").AddCallback(this);
    }
    ~ChannelPicker() override { Parameter("rx_take").RemoveCallback(this); }

    CNfSxSrcList& Sources() { return *client.GetSxSrcList(CNfSxSrcList::Standard); }
    void Advertise(uint32_t channel, const std::string& name) {
        Sources().Update({{.channel = channel, .name = name, .device = "Studio A"}});
    }

    void OpenPicker() {
        Open();
        for (const char* const button : {"System", "Receiver", "Channel List"}) {
            ClickButton(button);
            Advance(50);
        }
        ASSERT_TRUE(Parts().services.GetChannelPicker());
        WorkIn(Picker().GetPhysicalWindow());
    }
    CSxChPicker& Picker() { return *Parts().services.GetChannelPicker(); }
    void ClickOn(const char* name) {
        Click(Picker().FindItem(name)->GetRect().Centre());
        Advance(20);
    }
    void Search(const std::string& text) {
        HitKey('A', kControlBit);
        Type(text);
        Advance(100);
    }
    uint32_t NumberAt(int index) { return Picker().GetRows().GetChannel(index) & 0xFFFF; }
    uint32_t GetSelected() { return NumberAt(Picker().GetList().GetSelectedIndex()); }
    int GetSelectedRow() { return Picker().GetList().GetSelectedIndex() - Picker().GetList().GetFirstVisible(); }

    std::vector<std::string> takes;

private:
    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int kind, void* data) override {
        if (kind == NfKind::Command) takes.emplace_back(static_cast<const char*>(data));
    }
    const char* GetCallbackName() override { return "ChannelPicker"; }
};

TEST_F(ChannelPicker, OpensOnTheEnteredChannelAndEntersTheOneThatIsFound) {
    OpenPicker();
    EXPECT_EQ(GetSelected(), 50U);
    EXPECT_EQ(GetSelectedRow(), (Picker().GetList().GetVisibleCount() - 1) / 2);
    SavePicture("channel-picker");

    Search("studio");
    EXPECT_EQ(Picker().GetList().GetItemCount(), 201);
    EXPECT_EQ(Picker().GetList().GetSourceItem(200)->GetColumnText(1).Get(0), "Too many results.");
    Search("CH 124");
    EXPECT_EQ(Picker().GetList().GetItemCount(), 1);
    HitKey(kKeyReturn);
    Advance(20);
    EXPECT_FALSE(Picker().IsCreated() || main->GetPhysicalWindow().IsMouseBlocked());
    EXPECT_EQ(Parameter("rx_ch_edit").GetValueText(), "124 - ch-124 @ Studio A");
    EXPECT_THAT(takes, IsEmpty());
}

TEST_F(ChannelPicker, AGroupOfAnotherStreamTypeIsEnteredByItsAddress) {
    Advertise(0xEFC40007, "Odd one");
    OpenPicker();
    Search("odd");
    ClickOn("plmain_ok");
    EXPECT_EQ(Parameter("rx_ch_edit").GetValueText(), "239.196.0.7 - Odd one @ Studio A");
    OpenPicker();
    EXPECT_EQ(GetSelected(), 7U);
}

TEST_F(ChannelPicker, TheListStandsStillWhenTheFocusLeavesTheSearch) {
    OpenPicker();
    const int row = GetSelectedRow();
    ClickOn("plmain_immediately");
    Advance(500);
    EXPECT_EQ(GetSelectedRow(), row);
}

TEST_F(ChannelPicker, KeepsTheOperatorsPlaceWhileSourcesComeAndGo) {
    OpenPicker();
    HitKey(kKeyDown);
    const int row = GetSelectedRow();
    for (const uint32_t number : {3, 5, 51}) Advertise(kChannel0 + number, "New");
    Advance(300);
    EXPECT_EQ(Picker().GetList().GetItemCount(), 303);
    EXPECT_EQ(GetSelected(), 52U);
    EXPECT_EQ(GetSelectedRow(), row);

    Picker().GetList().SetSelectionAndFirst(Picker().GetList().GetSelectedIndex(), 200, false);
    const uint32_t top = NumberAt(200);
    Sources().Remove({kChannel0 + 2, kChannel0 + 3});
    Advance(300);
    EXPECT_EQ(NumberAt(Picker().GetList().GetFirstVisible()), top);
    EXPECT_EQ(GetSelected(), 52U);
}

TEST_F(ChannelPicker, TakesAtOnceOnlyWhatTheOperatorSelects) {
    OpenPicker();
    ClickOn("plmain_immediately");
    desktop.PressKey(kKeyDown);
    Advance(1000);
    EXPECT_THAT(takes, IsEmpty()) << "the key is still held";
    desktop.ReleaseKey(kKeyDown);
    Advance(200);
    EXPECT_THAT(takes, ElementsAre("ch=52"));

    Sources().Remove({kChannel0 + 52});
    Advance(1000);
    Type("3");
    Advance(1000);
    EXPECT_EQ(GetSelected(), 30U);
    EXPECT_THAT(takes, ElementsAre("ch=52"));
}

TEST_F(ChannelPicker, OnATouchScreenTheKeyboardComesWithTheSearch) {
    params.touchSimulation = params.touchLayout = true;
    settings.FindOrAddSection("User Interface")->FindOrAddItemWith("ExpertMode", "1");
    OpenPicker();
    const CUiControlBase& keyboard = *Picker().FindItem("plmain_osk")->GetControl();
    EXPECT_FALSE(keyboard.IsVisible());
    SavePicture("channel-picker-touch");
    ClickOn("plmain_edit_search");
    EXPECT_TRUE(keyboard.IsVisible());
    ClickOn("plmain_osk");
    Advance(100);
    EXPECT_TRUE(Picker().GetRows().IsFiltered());
    SavePicture("channel-picker-keyboard");
}

}  // namespace
}  // namespace nfgui
