#include <gmock/gmock.h>

#include "newframeworklib/presets/NfPresetManager.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"
#include "nfguilib/controls/list/ListControl.h"
#include "nfguipages/fixture/PageBench.h"
#include "nfguipages/pages/VoDivControlPage.h"
#include "platform/files/File.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class PresetPages : public CPageBench {
protected:
    CListControl& List() const { return *Named("preset_list").GetListControl(); }
    Point RowOf(const char* name) const {
        return List().GetRect().Origin() + List().GetCellRect(List().FindItemByText(name)).Centre();
    }
    std::vector<std::string> Listed() const {
        std::vector<std::string> names;
        for (int i = 0; i < List().GetItemCount(); ++i) names.push_back(List().GetItem(i)->GetColumnText(0).Get(0));
        return names;
    }
    std::vector<std::string> Stored() {
        std::vector<std::string> names;
        for (const CNfPresetEntry& entry : tree.GetProcessor().GetPresetList()) names.push_back(entry.name);
        return names;
    }
    void Enter(const std::string& name) {
        Named("preset_name").GetEditBox()->FocusAndSelectAll();
        HitKey(kKeyDelete);
        Type(name);
    }
    CVoDivPageBuilder& DescribeWholeCore() {
        CVoDivPageBuilder& builder = Describe({.core = &tree.GetProcessor(), .headed = true});
        for (const char* key : {"loudness", "band0", "band1"}) builder.AddParameter(&tree[key]);
        return builder;
    }
};

TEST_F(PresetPages, LoadChangeCompareAndRecall) {
    Open(Describe(PageKind::Load));
    EXPECT_EQ(List().GetSelectedIndex(), 1);
    Click(RowOf("Jazz"));
    EXPECT_EQ(Named("load_preset").GetTextString(), "Load: Jazz");
    EXPECT_EQ(tree["loudness"].GetValue(), 50);
    ClickOn("preset_description");
    EXPECT_EQ(popupText,
              "Factory Preset: Jazz\r\n\r\nTags: Music\r\n\r\nAuthor: Unavailable\r\n\r\nNo description available.");
    ClickOn("load_preset");
    EXPECT_EQ(tree["loudness"].GetValue(), 30);
    EXPECT_EQ(Named("recall_preset").GetTextString(), "Recall Backup: Rock");

    ClickOn("diff_preset");
    EXPECT_TRUE(tree["loudness"].IsModified());
    EXPECT_EQ(Named("current_preset").GetTextString(), "Current Preset: Jazz (M)");
    SavePicture("load");
    MoveTo({0, 0});
    Advance(500);  // the tooltip goes
    ClickOn("recall_preset");
    EXPECT_EQ(tree["loudness"].GetValue(), 50);
    DoubleClick(RowOf("Jazz"));
    EXPECT_EQ(Named("current_preset").GetTextString(), "Current Preset: Jazz");

    tree["presetname"].SetForcedGray(true);
    desktop.RunPending();
    ClickOn("recall_preset");
    EXPECT_EQ(tree["loudness"].GetValue(), 30);
}

TEST_F(PresetPages, PresetsThatHoldMoreThanASoundAskFirst) {
    tree["presetname"].confirmMode = kNfConfirmAlways;
    Open(Describe(PageKind::Load));
    Click(RowOf("Jazz"));
    for (const bool agree : {false, true}) {
        AnswerBox(agree);
        ClickOn("load_preset");
        EXPECT_EQ(tree["loudness"].GetValue(), agree ? 30 : 50);
    }
    AnswerBox(false);
    ClickOn("recall_preset");
    EXPECT_EQ(tree["loudness"].GetValue(), 30);
}

TEST_F(PresetPages, TheListFollowsTheFilterAndOnlyOwnPresetsAreDeleted) {
    Open(Describe(PageKind::Load));
    Click(RowOf("Rock"));
    tree.GetProcessor().SavePresetWithFlag("Mine", false);
    desktop.RunPending();
    EXPECT_THAT(Listed(), ElementsAre("Jazz", "Mine", "Rock"));
    EXPECT_EQ(List().GetSelectedIndex(), 2);  // what somebody has chosen stays, also the preset that was in use
    for (const auto& [name, agree] : {std::pair{"Jazz", true}, {"Mine", false}}) {
        Click(RowOf(name));
        AnswerBox(agree);
        ClickOn("delete_preset");
    }
    tree.GetProcessor().tagFilter->SetValueText(nullptr, "user");
    desktop.RunPending();
    EXPECT_THAT(Listed(), ElementsAre("Mine"));
    AnswerBox(true, [this] { page.reset(); });
    ClickOn("delete_preset");
    EXPECT_THAT(Stored(), ElementsAre("Jazz", "Mine", "Rock"));

    Open(Describe(PageKind::Load));
    AnswerBox(true);
    ClickOn("delete_preset");
    EXPECT_THAT(Listed(), IsEmpty());
    EXPECT_THAT(questions, ElementsAre("Factory Preset", "Confirm Delete", "Confirm Delete", "Confirm Delete"));
}

TEST_F(PresetPages, SavingAsksOnlyWhereSomethingWouldBeLost) {
    const struct {
        const char* typed;
        bool isFactoryMode;
        const char* question;
        bool agree;
        const char* savedAs;
    } cases[] = {{" Late/Night (M) ", false, nullptr, true, "Late/Night"},
                 {"late:night", false, "Confirm Save", false, nullptr},
                 {"Late/Night", false, "Confirm Save", true, "Late/Night"},
                 {"JAZZ", false, "Factory Preset", true, nullptr},
                 {"Jazz", true, "Confirm Save", true, "Jazz"},
                 {"  ", false, "Save Preset", true, nullptr}};
    Open(Describe(PageKind::Save));
    for (const auto& each : cases) {
        SCOPED_TRACE(each.typed);
        factoryMode = each.isFactoryMode;
        tree["loudness"].SetValue(nullptr, tree["loudness"].GetValue() + 1, NF_CLIENT);
        desktop.RunPending();
        EXPECT_THAT(Named("preset_name").GetTextString(), testing::Not(testing::EndsWith("(M)")));
        Enter(each.typed);
        if (each.question) AnswerBox(each.agree);
        ClickOn("save_preset");
        const auto listOf = [](const char* text) {
            return text ? std::vector<std::string>{text} : std::vector<std::string>();
        };
        EXPECT_EQ(std::exchange(questions, {}), listOf(each.question));
        EXPECT_EQ(std::exchange(localCopies, {}), listOf(each.savedAs));
        EXPECT_EQ(PresetNameHasModifiedMark(tree["presetname"].GetValueText()), !each.savedAs);
    }
    SavePicture("save");
    EXPECT_THAT(Stored(), ElementsAre("Jazz", "Late/Night", "Rock"));
}

TEST_F(PresetPages, WhatSomebodyTypesStaysWhileOthersWork) {
    Open(Describe(PageKind::Save));
    const auto work = [&] {
        tree["loudness"].SetValue(nullptr, 33, NF_CLIENT);
        desktop.RunPending();
        tree.GetProcessor().LoadPreset(tree["presetname"].GetValueText() == "Jazz (M)" ? "Rock" : "Jazz");
        desktop.RunPending();
        return Named("preset_name").GetTextString();
    };
    EXPECT_EQ(work(), "Jazz");
    Enter("Late Ni");
    EXPECT_EQ(work(), "Late Ni");
}

TEST_F(PresetPages, ARequestThatTheEngineIgnoresIsTold) {
    struct : CNfPresetManager {
        bool SavePreset(const std::string&, bool, CNfParameterList&) override { return true; }
    } deaf;
    CNfPresetManager* const real = std::exchange(tree.GetProcessor().manager, &deaf);
    settings.toolTips = false;
    Open(Describe(PageKind::Save));
    Enter("Mine");
    HitKey(kKeyReturn);
    Advance(2500);
    EXPECT_FALSE(IsPopupShown());
    Advance(1000);
    EXPECT_TRUE(IsPopupShown());
    tree.GetProcessor().manager = real;
}

TEST_F(PresetPages, APresetTravelsThroughAFileOfThisComputer) {
    const std::string path = tree.GetFolder() + "pc/Copy";
    ASSERT_TRUE(platform::MakeFolders(tree.GetFolder() + "pc"));
    for (const auto& [kind, button] : {std::pair{PageKind::Save, "save_as"}, {PageKind::Load, "load_from"}}) {
        Open(Describe(kind));
        tree["loudness"].SetValue(nullptr, kind == PageKind::Save ? 77 : 1);
        AnswerBox(true, [&] {
            HitKey('A', kControlBit);
            Type(path);
        });
        ClickOn(button);
    }
    EXPECT_EQ(tree["loudness"].GetValue(), 77);
    EXPECT_EQ(tree["presetname"].GetValueText(), "Copy");

    CNfParameterList list;
    tree.GetProcessor().GatherPresetParameters(list);
    for (CNfParameter* const parameter : list) parameter->SetRestricted(true);
    EXPECT_FALSE(IsPopupShown());
    ClickOn("load_from");
    EXPECT_TRUE(IsPopupShown()) << "it is told, and no file is asked for";
}

TEST_F(PresetPages, OnATouchScreenTheNameIsTypedOnAnotherPage) {
    UseTouch();
    Open(Describe(PageKind::Save));
    ClickOn("edit_name");
    SavePicture("name-entry");
    EXPECT_EQ(Named("label").GetTextString(), "Save As:");
    Type(" 2");
    HitKey(kKeyReturn);
    ASSERT_EQ(page->GetKind(), PageKind::Save);
    EXPECT_EQ(tree["presetname"].GetValueText(), "Rock");
    ClickOn("save_preset");
    EXPECT_THAT(Stored(), ElementsAre("Jazz", "Rock", "Rock 2"));
}

TEST_F(PresetPages, TheWholeCorePageWorksByTheNameInItsBox) {
    Resize({1100, 600});
    Open(DescribeWholeCore());
    EXPECT_EQ(page->GetItemCount(), 5) << "two headings";
    Click(RowOf("Jazz"));
    EXPECT_EQ(Named("preset_name").GetTextString(), "Jazz");
    ClickOn("load_preset");
    EXPECT_EQ(tree["loudness"].GetValue(), 30);
    SavePicture("presets");
    for (const char* name : {"jazz", "Mine"}) {
        for (const char* button : {"save_preset", "delete_preset"}) {
            Enter(name);
            AnswerBox(true);
            ClickOn(button);
        }
    }
    EXPECT_THAT(questions, ElementsAre("Factory Preset", "Factory Preset", "Confirm Save", "Confirm Delete"));
    EXPECT_THAT(Listed(), ElementsAre("Jazz", "Rock"));
}

TEST_F(PresetPages, EveryArrangementKeepsItsControlsApartAndInside) {
    Resize({1200, 700});
    adjusted = &tree["delay"];
    for (CVoDivPageBuilder* builder : {&Describe(PageKind::Load), &Describe(PageKind::Save), &DescribeWholeCore(),
                                       &Describe("about_preset"), &Describe(PageKind::Adjust)}) {
        Open(*builder);
        for (const Size size : {Size{1180, 290}, {1180, 110}, {1180, 70}, {520, 400}, {400, 480}, {500, 680}}) {
            const Rect area = Rect::At({8, 8}, size);
            manager.PresentFrom(nullptr, pageRect);
            page->Move(area);
            manager.PresentAll();
            SavePicture(testing::PrintToString(int(builder->GetKind())) + "-" + std::to_string(size.width) + "x" +
                        std::to_string(size.height));
            std::vector<Rect> faces;
            for (int i = 0; i < page->GetItemCount(); ++i) faces.push_back(page->GetItem(i)->GetRect());
            const auto* const named = dynamic_cast<CVoDivControlPage*>(page.get());
            for (const char* name :
                 {"current_preset", "current_preset_name", "recall_preset", "load_preset", "load_from", "save_preset",
                  "save_as", "diff_preset", "delete_preset", "preset_name", "preset_list", "preset_description",
                  "button_done", "adjust_fine_plus", "adjust_normal_minus"}) {
                const CPageLayoutItem* const control = named ? named->FindControl(name) : nullptr;
                if (control) faces.push_back(control->GetRect().Shrunk(Insets::All(4)));  // without its outline
            }
            std::erase_if(faces, [](const Rect& face) { return face.IsEmpty(); });
            for (size_t i = 0; i < faces.size(); ++i) {
                SCOPED_TRACE(testing::Message()
                             << int(builder->GetKind()) << " in " << testing::PrintToString(area) << ": " << i);
                EXPECT_TRUE(area.Contains(faces[i]));
                for (size_t j = 0; j < i; ++j) EXPECT_TRUE(faces[i].Intersection(faces[j]).IsEmpty()) << j;
            }
        }
        page->Move({});
    }
}

}  // namespace
}  // namespace nfgui
