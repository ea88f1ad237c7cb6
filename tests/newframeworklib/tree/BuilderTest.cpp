#include <stdexcept>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "newframeworklib/TestTools.h"
#include "newframeworklib/groups/NfCopyPaste.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "support/TempFolder.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

using Builder = CTempFolderTest;

std::unique_ptr<CNfParameter> Make(CNfParameterCallback* owner, const std::string& key, int control = nfslider) {
    auto parameter = CNfParameter::Create(owner);
    parameter->key = key;
    parameter->title = MakeTitle(key.c_str());
    parameter->controlType = control;
    return parameter;
}

void SetPlace(CNfBuilder& builder, const char* instance, const char* core, int instanceNumber, int coreNumber) {
    CNfBuilderContext context = builder.GetContext();
    context.instanceTitle.first = instance;
    context.coreTitle.first = core;
    context.instance = instanceNumber;
    context.core = coreNumber;
    builder.SetContext(context);
}

TEST_F(Builder, PlacesTitlesAndBreaks) {
    CNfBuilder builder;
    builder.usesVisualisation = false;
    SetPlace(builder, "Inst/1", "Settings", 0, 3);
    EXPECT_EQ(builder.GetContext().core, 0);  // a new instance starts at its first core
    builder.SetParameterFlagBit(0, 0);
    builder.SetGroupTitle(MakeTitle("General|Gen"), "general");
    builder.SetSectionTitle(MakeTitle("Main"), "main");
    auto invisible = Make(nullptr, "hidden");
    invisible->Set(NfFlag::Visible, false);
    CNfParameter* const hidden = builder.AddParameter(std::move(invisible));
    CNfParameter* const shown = builder.AddParameter(Make(nullptr, "Shown"));
    CNfParameter* const next = builder.AddParameter(Make(nullptr, "next"));
    EXPECT_FALSE(builder.AddParameter(*shown));
    EXPECT_FALSE(hidden->Has(NfFlag::GroupBreak));
    EXPECT_TRUE(shown->Has(NfFlag::GroupBreak));
    EXPECT_FALSE(next->Has(NfFlag::GroupBreak));
    EXPECT_FALSE(shown->ShownAtLevel(0));

    SetPlace(builder, "Inst 2", "Settings", 1, 0);
    CNfParameter* const other = builder.AddParameter(Make(nullptr, "shown"));
    builder.Finalize();
    EXPECT_EQ(builder.FindParameterByName("SHOWN"), shown);
    EXPECT_EQ(builder.FindParameterByPath("/I1/c0/shown"), other);
    EXPECT_EQ(builder.FindParameterByPath("shown"), shown);
    EXPECT_EQ(builder.FindParameterByLookupName("/inst-1/settings/shown"), shown);
    EXPECT_EQ(builder.FindParameterBySecondKey("/i1/c0/shown"), other);
    EXPECT_EQ(builder.FindParameter(0, 9, "shown"), nullptr);
    EXPECT_EQ(shown->GetPath(), "/i0/c0/Shown");
    EXPECT_EQ(builder.GetMenuLocation(shown), "General - Main");
    EXPECT_EQ(builder.GetParameterFullTitle(shown, true).GetIdentifier(), "Inst/1-Settings-Shown");
    CNfParameter late(nullptr);
    EXPECT_FALSE(builder.AddParameter(late));
}

// Blocks apply their settings in the notices without a parameter: each owner gets one when all are loaded, and one for
// all changes of a moment.
TEST_F(Builder, OwnersHearOnceForAllTheirParameters) {
    CRecorder block, watcher;
    struct CClient : CNfObjectClient {
        void NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) override {
            notes.push_back(std::to_string(kind) + parameter->key);
        }
        std::vector<std::string> notes;
    } client;
    CNfBuilder builder;
    builder.usesVisualisation = false;
    CNfParameter* const a = builder.AddParameter(Make(&block, "a"));
    CNfParameter* const b = builder.AddParameter(Make(&block, "b"));
    CNfParameter* const readout = builder.AddParameter(Make(&block, "level", nftext));
    b->AddCallback(&watcher);
    a->SetValue(nullptr, 1);
    block.Take();
    builder.Finalize();
    builder.StopMaintenanceThread();
    EXPECT_THAT(block.Take(), ElementsAre("15:", "9:a", "9:b", "9:level", "9:"));
    EXPECT_THAT(watcher.Take(), ElementsAre("9:b", "9:"));

    builder.RegisterClient(&client);
    a->SetValue(nullptr, 5);
    b->SetValue(&client, 6);
    a->SetValue(nullptr, 7, NF_CLIENT);
    b->SetValue(&block, 8);  // the owner knows
    readout->SetValue(nullptr, 9);
    EXPECT_THAT(client.notes, ElementsAre("0a", "2a", "1a", "3a", "0b", "2b", "0level", "2level"));
    block.Take();
    builder.ForceParameterUpdate();
    EXPECT_THAT(block.Take(), ElementsAre("2:", "3:"));
    builder.ForceParameterUpdate();
    EXPECT_THAT(block.Take(), IsEmpty());
    a->SetValue(nullptr, 10);
    builder.RemoveNotices(&block);
    block.Take();
    builder.ForceParameterUpdate();
    EXPECT_THAT(block.Take(), IsEmpty());
    builder.UnregisterClient(&client);
}

TEST_F(Builder, TheFaultOfOneOwnerLeavesTheNoticesOfTheOthers) {
    struct CFaulty : CNfParameterCallback {
        void NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) override {
            if (!parameter && kind == NfKind::Changed) throw std::runtime_error("no thread for this setting");
        }
    } faulty;
    CRecorder block;
    CNfBuilder builder;
    builder.usesVisualisation = false;
    CNfParameter* const bad = builder.AddParameter(Make(&faulty, "bad"));
    CNfParameter* const good = builder.AddParameter(Make(&block, "good"));
    builder.Finalize();
    builder.StopMaintenanceThread();
    block.Take();
    bad->SetValue(nullptr, 1);
    good->SetValue(nullptr, 1);
    builder.ForceParameterUpdate();
    EXPECT_THAT(block.Take(), Contains("2:"));
    std::thread([&] { builder.RemoveNotices(&faulty); }).join();  // waits for a notice that is still running
}

// Every kind of parameter, thousands of them, through a settings file and back.
TEST_F(Builder, SettingsOfALargeTreeComeBack) {
    constexpr int kCount = 5000;
    const std::string path = folder_ + "/main.txt";
    struct Record {
        std::vector<int16_t> i16 = std::vector<int16_t>(kCount);
        std::vector<uint8_t> u8 = std::vector<uint8_t>(kCount);
        std::vector<float> f = std::vector<float>(kCount);
        std::vector<std::string> s = std::vector<std::string>(kCount);
    };
    const auto declare = [](CNfBuilder& builder, Record& record) {
        builder.usesVisualisation = false;
        for (int i = 0; i < kCount; ++i) {
            if (i % 1000 == 0) SetPlace(builder, "Inst 1", ("Core " + std::to_string(i / 1000)).c_str(), 0, i / 1000);
            const int control = std::vector<int>{nfslider, nftoggle, nfmultistring, nfedit,
                                                 nfslider, nfslider, nfmultistring, nfcommand}[i % 8];
            auto p = Make(nullptr, "p[" + std::to_string(i) + "]", control);
            const auto n = static_cast<size_t>(i);
            p->minValue = -1000;
            p->maxValue = 1000;
            if (i % 8 == 0) p->Bind(&record.i16[n]);
            if (i % 8 == 1) p->Bind(&record.u8[n]);
            if (i % 8 == 3) p->Bind(&record.s[n]);
            if (i % 8 == 4) {
                p->Bind(&record.f[n]);
                p->scale = 100;
            }
            if (control == nfmultistring) {
                for (int c = 0; c < 5; ++c)
                    p->AddMultistringItem(MakeTitle(("T" + std::to_string(c)).c_str()), c,
                                          ("id" + std::to_string(c)).c_str());
                if (i % 8 == 6) p->Set(NfFlag::StoreByIdentifier);
            }
            builder.AddParameter(std::move(p));
        }
    };
    CVirtualPreset_file file;
    file.ConstructFromPath(path.c_str());
    Record record;
    CNfBuilder builder;
    builder.primaryFile = &file;
    declare(builder, record);
    builder.Finalize();
    EXPECT_EQ(builder.GetChangeTime(), 0U);
    for (int i = 0; i < kCount; ++i) {
        CNfParameter* const p = builder.GetParameter(i);
        if (p->HoldsText()) p->SetValueText(nullptr, "text = " + std::to_string(i) + "\nline 2 ");
        p->SetValue(nullptr, p->controlType == nfmultistring ? i / 8 % 5 : i % 2001 - 1000);
    }
    EXPECT_NE(builder.GetChangeTime(), 0U);
    builder.SaveState();
    ASSERT_TRUE(file.Save());
    builder.UpdateCoreTitle(0, 1, MakeTitle("Renamed"));  // its settings stay where they are
    builder.SaveState();
    EXPECT_FALSE(file.IsDirty());

    CVirtualPreset_file again;
    again.ConstructFromPath(path.c_str());
    ASSERT_TRUE(again.Load());
    Record otherRecord;
    CNfBuilder other;
    other.primaryFile = &again;
    declare(other, otherRecord);
    other.Finalize();
    int differences = 0;
    for (int i = 0; i < kCount; ++i) {
        const bool isCommand = i % 8 == 7;
        const bool isSame = other.GetParameter(i)->GetValueText() == builder.GetParameter(i)->GetValueText();
        if (!isSame && !isCommand) ++differences;
    }
    EXPECT_EQ(differences, 0);
    EXPECT_EQ(otherRecord.s[3], "text = 3\nline 2 ");
    EXPECT_EQ(otherRecord.f, record.f);
    EXPECT_EQ(otherRecord.i16, record.i16);
}

TEST_F(Builder, PasswordsAndTheSecondFile) {
    CVirtualPreset_file first, second;
    const std::string old = "[Sys: Config]\r\nname=old\r\npassword=clear\r\n";
    ASSERT_TRUE(first.LoadFromMemory(old.data(), static_cast<int>(old.size())));
    CVirtualPreset_item::SetValue(second.FindOrAddItem("sys: config", "name"), "local");
    const auto declare = [&](CNfBuilder& builder) {
        builder.usesVisualisation = false;
        builder.primaryFile = &first;
        builder.secondaryFile = &second;
        SetPlace(builder, "Sys", "Config", 0, 0);
        for (const char* const key : {"name", "password"}) {
            auto p = Make(nullptr, key, nfedit);
            p->dataType = nfstring;
            if (p->key == "password") p->editStyle = kNfEditPassword;
            builder.AddParameter(std::move(p));
        }
        builder.Finalize();
    };
    CNfBuilder builder;
    declare(builder);
    CNfParameter* const password = builder.FindParameterByName("password");
    EXPECT_EQ(password->GetValueText(), "clear");  // of an older version
    EXPECT_EQ(builder.FindParameterByName("name")->GetValueText(), "local");
    builder.FindParameterByName("name")->SetValueText(nullptr, "new");
    password->SetValueText(nullptr, "s3cret");
    builder.SaveState();
    EXPECT_THAT(first.GetText(), AllOf(HasSubstr("name=old"), HasSubstr("password={p1}"), Not(HasSubstr("s3cret"))));
    EXPECT_EQ(second.GetText(), "[sys: config]\r\nname=new\r\n");
    const std::string text = first.GetText();
    builder.SaveState();
    EXPECT_EQ(first.GetText(), text);
    CNfBuilder again;
    declare(again);
    EXPECT_EQ(again.FindParameterByName("password")->GetValueText(), "s3cret");
}

// Parameters may be members of something that lives longer than the tree, or shorter.
TEST_F(Builder, ParametersOfOthers) {
    CNfParameter outlives(nullptr);
    outlives.key = "outlives";
    {
        CNfBuilder builder;
        builder.usesVisualisation = false;
        {
            CNfParameter early(nullptr);
            early.key = "early";
            builder.AddParameter(early);
            builder.AddParameter(outlives);
        }
        builder.AddParameter(Make(nullptr, "own"));
        builder.Finalize();
        EXPECT_EQ(builder.FindParameterByName("early"), nullptr);
        EXPECT_EQ(builder.GetParameter(1), &outlives);
        builder.SaveState();
    }
    EXPECT_TRUE(outlives.SetValue(nullptr, 5));
}

TEST_F(Builder, CopyAndPasteBetweenGroups) {
    CNfBuilder builder;
    builder.usesVisualisation = false;
    CNfParameterCopyPasteMgr* const copyPaste = builder.CreateCopyPasteMgr(MakeTitle("PEQ"), "peq");
    std::vector<std::unique_ptr<CNfParameter>> buttons;
    for (int pass = 0; pass < 2; ++pass) {
        copyPaste->BeginGroup(pass == 0);
        for (const char* const key : {"freq", "gain"}) {
            auto p = Make(nullptr, key + std::to_string(pass));
            p->SetQuiet(pass * 10 + (key[0] == 'f'));
            copyPaste->AddParameter(p.get());
            builder.AddParameter(std::move(p));
        }
        buttons.push_back(copyPaste->CreateCopyButton());
        buttons.push_back(copyPaste->CreatePasteButton());
    }
    for (auto& button : buttons) builder.AddParameter(std::move(button));
    builder.Finalize();
    builder.FindParameterByName("paste_button_peq_1")->TriggerCommand(nullptr);  // nothing copied yet
    EXPECT_EQ(builder.FindParameterByName("freq1")->GetValue(), 11);
    builder.FindParameterByName("copy_button_peq_0")->TriggerCommand(nullptr);
    builder.FindParameterByName("paste_button_peq_1")->TriggerCommand(nullptr);
    EXPECT_EQ(builder.FindParameterByName("freq1")->GetValue(), 1);
    EXPECT_EQ(builder.FindParameterByName("gain1")->GetValue(), 0);
    EXPECT_TRUE(builder.FindParameterByName("freq1")->IsModified());
}

}  // namespace
