#include <fstream>
#include <stdexcept>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/presets/NfPresetProtection.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "platform/text/TextCodec.h"
#include "support/TempFolder.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

struct Settings {
    int16_t gain = 10, attack = 20;
    std::string tags = "Main,User";
};
constexpr NfRow kRows[] = {
    {.key = "presetname", .title = "Current Preset", .control = nftext, .type = nfstring, .set = NfFlag::xPreset},
    {.key = "gain", .title = "Gain: %.0f", .field = NfField<&Settings::gain>},
    {.key = "attack", .title = "Attack: %.0f", .field = NfField<&Settings::attack>},
    {.key = "preset_tags", .title = "Tags", .control = nfedit, .field = NfField<&Settings::tags>},
    {.key = "folder", .title = "Folder", .control = nfmultistring, .max = 100, .set = NfFlag::StoreByIdentifier},
    {.key = "ip", .title = "Address", .control = nfedit, .type = nfstring, .text = "10.0.0.1", .set = NfFlag::xPreset},
};

// One engine with one core and its presets in a folder.
class CEngine : public CNfPresetManagerCallback {
public:
    explicit CEngine(const std::string& folder, const char* password = nullptr, CVirtualPreset_file* file = nullptr) {
        builder.usesVisualisation = false;
        builder.primaryFile = file;
        CNfTableDeclarer(builder, nullptr, settings).Declare(kRows);
        if (password) protection.AddParameters(&builder);
        auto files = std::make_unique<CNfPresetFileManager>(MakeTitle("Core Presets"), "amx", "core", folder.c_str());
        manager = files.get();
        builder.AddPresetManager(std::move(files));
        manager->callbacks.AddCallback(this);
        builder.Finalize();
        builder.StopMaintenanceThread();
        core = builder.FindCoreDescriptor(0, 0);
        if (password && !file) Get("pp_password")->SetValueText(nullptr, password);
        manager->BackgroundStep();
        events.clear();
    }
    void OnPresetManagerEvent(CNfParameterCallback*, CNfPresetManager*, int event) override { events.push_back(event); }

    CNfParameter* Get(const char* key) { return builder.FindParameterByName(key); }
    std::string Name() { return Get("presetname")->GetValueText(); }
    void OfferFolders(const std::vector<const char*>& names) {
        std::vector<CNfParameterMultistringItem> items;
        for (const char* const name : names) items.emplace_back(MakeTitle(name), static_cast<int>(items.size()), name);
        Get("folder")->UpdateMultiStringListTo(&items, nullptr);
    }
    std::vector<std::string> Names() {
        std::vector<std::string> names;
        for (const CNfPresetEntry& entry : manager->GetEntries()) {
            names.push_back(entry.name + (entry.isFactory ? " F" : "") + (entry.isProtected ? " P" : "") +
                            (entry.accessDenied ? " X" : ""));
        }
        return names;
    }

    Settings settings;
    CNfPresetProtection protection;
    CNfBuilder builder;
    CNfPresetFileManager* manager = nullptr;
    CNfCoreDescriptor* core = nullptr;
    std::vector<int> events;
};

using Preset = CTempFolderTest;

TEST_F(Preset, SaveChangeLoadRecall) {
    CEngine engine(folder_ + "/presets");
    ASSERT_TRUE(engine.core->SavePresetWithFlag("Rock", false));
    EXPECT_THAT(engine.events, ElementsAre(0));
    engine.Get("gain")->SetValue(nullptr, 50, NF_CLIENT);
    EXPECT_EQ(engine.Name(), "Rock (M)");
    ASSERT_TRUE(engine.core->SavePresetWithFlag("Pop (M)", false));
    EXPECT_EQ(engine.Name(), "Pop");
    EXPECT_FALSE(engine.Get("gain")->IsModified());
    EXPECT_THAT(engine.Names(), ElementsAre("Pop", "Rock"));

    engine.events.clear();
    ASSERT_TRUE(engine.core->LoadPreset("rock"));
    EXPECT_THAT(engine.events, ElementsAre(2, 4));
    EXPECT_EQ(engine.settings.gain, 10);
    EXPECT_EQ(engine.Get("gain")->GetStoredValue(), 50);  // what was in use is the backup

    // The first change keeps the preset as it was, later ones do not.
    engine.Get("gain")->SetValue(nullptr, 70, NF_CLIENT);
    engine.Get("attack")->SetValue(nullptr, 5, NF_CLIENT);
    EXPECT_EQ(engine.Name(), "Rock (M)");
    for (int i = 0; i < 2; ++i) {
        engine.core->RecallBackup();
        EXPECT_EQ(engine.Name(), "Rock");
        EXPECT_EQ(engine.settings.gain, 10);
        EXPECT_EQ(engine.settings.attack, 20);
        EXPECT_FALSE(engine.Get("gain")->IsModified());
        engine.core->RecallBackup();
        EXPECT_EQ(engine.Name(), "Rock (M)");
        EXPECT_EQ(engine.settings.gain, 70);
        EXPECT_TRUE(engine.Get("gain")->IsModified());
        EXPECT_FALSE(engine.Get("preset_tags")->IsModified());
    }
    EXPECT_FALSE(engine.core->LoadPreset("Jazz"));
    EXPECT_EQ(engine.settings.gain, 70);
}

// Only a change makes a preset a modified one. The name has room for the mark, however long it is.
TEST_F(Preset, ModifiedMark) {
    CEngine engine(folder_ + "/presets");
    engine.Get("presetname")->maxTextLength = 20;
    const std::string start = platform::TextFromName("A \u0159ame of 20 let"), name = start + "ters";
    ASSERT_TRUE(engine.core->SavePresetWithFlag(name, false));
    engine.Get("gain")->SetValue(nullptr, 10, NF_CLIENT | NF_FORCE);
    EXPECT_EQ(engine.Name(), name);
    for (const int gain : {50, 60}) engine.Get("gain")->SetValue(nullptr, gain, NF_CLIENT);
    EXPECT_EQ(engine.Name(), start + " (M)");
    engine.core->RecallBackup();
    EXPECT_EQ(engine.Name(), name);
    EXPECT_EQ(engine.settings.gain, 10);
    engine.core->RecallBackup();
    EXPECT_EQ(engine.Name(), start + " (M)");
    EXPECT_TRUE(engine.Get("gain")->IsModified());
}

// Others go on working while somebody loads or saves a preset. What they change then is no part of it.
TEST_F(Preset, AChangeDuringALoadOrASaveMarksTheName) {
    struct CColleague : CNfParameterCallback {  // acts when the engine has come as far as the attack time
        void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {
            if (const auto once = std::exchange(act, nullptr)) std::thread(once).join();
        }
        std::function<void()> act;
    } colleague;
    struct CLoader : CNfParameterCallback {  // loads after a change, before the name has its mark
        void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int kind, void*) override {
            if (kind == NfKind::ClientChanged) std::thread([this] { core->LoadPreset("Pop"); }).join();
        }
        CNfCoreDescriptor* core = nullptr;
    } loader;
    CEngine engine(folder_ + "/presets");
    ASSERT_TRUE(engine.core->SavePresetWithFlag("Rock", false));
    engine.Get("attack")->SetValue(nullptr, 60, NF_CLIENT);
    engine.Get("attack")->AddCallback(&colleague);
    engine.Get("presetname")->AddCallback(&colleague);  // a save comes to it first, with the file written
    const auto change = [&] { engine.Get("gain")->SetValue(nullptr, engine.settings.gain + 1, NF_CLIENT); };
    colleague.act = change;
    ASSERT_TRUE(engine.core->SavePresetWithFlag("Pop", false));
    EXPECT_EQ(engine.Name(), "Pop (M)");
    colleague.act = change;
    ASSERT_TRUE(engine.core->LoadPreset("Rock"));
    EXPECT_EQ(engine.Name(), "Rock (M)");
    EXPECT_EQ(engine.settings.gain, 11);
    engine.core->RecallBackup();
    EXPECT_EQ(engine.Name(), "Pop (M)");
    EXPECT_EQ(engine.settings.attack, 60) << "nor does the backup mix two presets";
    ASSERT_TRUE(engine.core->LoadPreset("Rock"));
    EXPECT_EQ(engine.Name(), "Rock");
    colleague.act = change;
    ASSERT_TRUE(engine.core->LoadPreset("Pop"));
    engine.core->RecallBackup();
    EXPECT_EQ(engine.Name(), "Rock (M)") << "the change may have come before its setting's turn";

    loader.core = engine.core;
    engine.Get("gain")->AddCallback(&loader);
    change();
    EXPECT_EQ(engine.Name(), "Pop");
    engine.core->RecallBackup();
    EXPECT_EQ(engine.Name(), "Rock (M)");
}

// Else nothing would be a change any more, and the sound would take none.
TEST_F(Preset, AFaultDuringALoadEndsTheAct) {
    struct : CNfCoreDescriptorCallback {
        void OnCoreDescriptorEvent(CNfParameterCallback*, CNfCoreDescriptor*, int) override {
            throw std::runtime_error("fault");
        }
    } faulty;
    CEngine engine(folder_ + "/presets");
    ASSERT_TRUE(engine.core->SavePresetWithFlag("Rock", false));
    engine.core->callbacks.AddCallback(&faulty);
    engine.events.clear();
    EXPECT_FALSE(engine.core->LoadPreset("Rock"));
    EXPECT_THAT(engine.events, ElementsAre(2, 4));
    engine.Get("gain")->SetValue(nullptr, 11, NF_CLIENT);
    EXPECT_EQ(engine.Name(), "Rock (M)");
    EXPECT_EQ(engine.Get("gain")->GetStoredValue(), 10);
}

// Folders are numbered anew whenever the disk has others, and are known only some time after the start.
TEST_F(Preset, BackupMeansTheSameFolderWhateverItsNumber) {
    CVirtualPreset_file file;
    CEngine before(folder_ + "/presets");
    before.OfferFolders({"jazz", "rock"});
    before.Get("presetname")->SetValueText(nullptr, "Night");
    before.Get("folder")->SetValueText(nullptr, "rock", NF_CLIENT);
    before.builder.primaryFile = &file;
    before.builder.SaveState();

    CEngine engine(folder_ + "/presets", nullptr, &file);
    EXPECT_EQ(engine.Name(), "Night (M)");
    engine.OfferFolders({"jazz", "rock"});
    engine.Get("folder")->SetValueText(nullptr, "jazz", NF_CLIENT);
    const struct {
        std::vector<const char*> folders;
        const char* recalled;
    } steps[] = {{{"jazz", "rock"}, "rock"},
                 {{"blues", "jazz", "rock"}, "jazz"},
                 {{"rock", "blues", "jazz"}, "rock"},
                 {{"blues"}, "jazz"}};
    for (const auto& [folders, recalled] : steps) {
        engine.OfferFolders(folders);
        engine.core->RecallBackup();
        EXPECT_EQ(engine.Get("folder")->GetValueText(), recalled);
    }
}

// The lock goes with the values.
TEST_F(Preset, BackupOfAProtectedPresetStaysLocked) {
    CEngine engine(folder_ + "/presets", "geheim");
    const auto save = [&](const char* name, int gain, bool isSecret) {
        engine.Get("pp_protected")->SetValue(nullptr, isSecret, NF_CLIENT);
        engine.Get("gain")->SetValue(nullptr, gain, NF_CLIENT);
        ASSERT_TRUE(engine.core->SavePresetWithFlag(name, false));
    };
    save("Secret 1", 41, true);
    save("Secret 2", 42, true);
    save("Open", 10, false);
    const struct {
        std::vector<const char*> loads;
        const char* name;
        int gain;
        bool isLocked;
    } cases[] = {
        {{"Open", "Secret 1"}, "Open", 10, false},
        {{"Open", "Secret 1", "Secret 2"}, "Secret 1", 41, true},
        {{"Secret 1", "Open"}, "Open", 10, false},
    };
    for (const auto& c : cases) {
        for (const char* const name : c.loads) ASSERT_TRUE(engine.core->LoadPreset(name));
        engine.core->RecallBackup();
        EXPECT_EQ(engine.Name(), c.name);
        EXPECT_EQ(engine.settings.gain, c.gain);
        EXPECT_EQ(engine.core->IsPresetLocked(), c.isLocked);
        EXPECT_EQ(engine.Get("gain")->GetPublishedStored(0), c.isLocked ? 0 : c.gain) << "hidden, or no backup";
    }
    save("Secret 3", 43, true);
    ASSERT_TRUE(engine.core->LoadPreset("Secret 3"));
    engine.core->RecallBackup();
    EXPECT_TRUE(engine.core->IsPresetLocked()) << "the backup is what it was saved from";
}

// A preset from another place is a preset like any other: whoever converts old settings has to hear of it.
TEST_F(Preset, LoadedFromAnywhere) {
    struct CWatcher : CNfCoreDescriptorCallback {
        void OnCoreDescriptorEvent(CNfParameterCallback*, CNfCoreDescriptor*, int kind) override {
            kinds.push_back(kind);
        }
        std::vector<int> kinds;
    } watcher;
    CEngine engine(folder_ + "/presets");
    engine.core->callbacks.AddCallback(&watcher);
    const std::string path = folder_ + "/Old one.amx";
    std::string error;
    ASSERT_TRUE(platform::WriteWholeFile(path, "[core]\r\nattack=33\r\n"));
    ASSERT_TRUE(engine.core->LoadPresetFile(path.c_str(), error)) << error;
    EXPECT_THAT(watcher.kinds, ElementsAre(CNfCoreDescriptorCallback::PresetApplied));
    EXPECT_EQ(engine.Name(), "Old one");
    EXPECT_EQ(engine.settings.attack, 33);
}

TEST_F(Preset, FilesAndNames) {
    const std::string folder = folder_ + "/presets/";
    CVirtualPreset_file settings;
    CEngine engine(folder);
    ASSERT_TRUE(engine.core->SavePresetWithFlag("A/B", true));
    EXPECT_FALSE(engine.core->SavePresetWithFlag("a-b", false));  // the same file, and a factory preset
    EXPECT_EQ(engine.Name(), "ERROR - Preset not saved");
    engine.builder.primaryFile = &settings;
    engine.builder.SaveState();
    EXPECT_EQ(CVirtualPreset_item::GetValueText(settings.FindItem(": ", "presetname")), "A/B");
    for (const char* const bad : {"", " ", ".."}) EXPECT_FALSE(engine.core->SavePresetWithFlag(bad, false)) << bad;
    engine.Get("gain")->SetValue(nullptr, 98, NF_CLIENT);
    EXPECT_EQ(engine.Name(), "A/B (M)");
    EXPECT_FALSE(engine.core->SavePresetWithFlag("a-b", false));
    engine.core->RecallBackup();
    EXPECT_EQ(engine.Name(), "A/B");
    EXPECT_EQ(engine.Get("presetname")->GetStoredValueText(), "A/B (M)");
    EXPECT_FALSE(engine.core->SavePresetWithFlag(std::string(300, 'x'), false));
    engine.Get("presetname")->SetValueText(nullptr, "ERROR - Preset not saved (M)", NF_CLIENT);  // "Diff Preset"
    engine.Get("gain")->SetValue(nullptr, 97, NF_CLIENT);
    EXPECT_EQ(engine.Get("gain")->GetStoredValue(), 98) << "what it is compared with stays";
    EXPECT_FALSE(engine.core->DeletePreset("A/B", false));
    EXPECT_THAT(engine.Names(), ElementsAre("A/B F"));

    // A file dropped into the folder, from an older version: what it does not name has its default.
    engine.Get("gain")->SetValue(nullptr, 99);
    ASSERT_TRUE(platform::WriteWholeFile(folder + "old.amx", "[core]\r\nattack=33\r\ngone=1\r\ngain=?\r\n"));
    ASSERT_TRUE(platform::WriteWholeFile(folder + "damaged.amx", "[core\r\nattack=33\r\n"));
    ASSERT_TRUE(platform::WriteWholeFile(folder + "other.amx", "[speakers]\r\nattack=33\r\n"));
    engine.events.clear();
    engine.manager->BackgroundStep();
    EXPECT_THAT(engine.events, ElementsAre(3, 0));
    EXPECT_THAT(engine.Names(), ElementsAre("A/B F", "old"));
    EXPECT_TRUE(engine.core->LoadPreset("old"));
    EXPECT_EQ(engine.settings.attack, 33);
    EXPECT_EQ(engine.settings.gain, 10);
    EXPECT_EQ(engine.Get("ip")->GetValueText(), "10.0.0.1");
    EXPECT_FALSE(engine.core->LoadPreset("other"));
    std::ofstream(folder + "OLD.amx") << "[core]\r\nattack=34\r\n";  // another one, on this disk
    engine.manager->BackgroundStep();
    EXPECT_TRUE(engine.core->DeletePreset("OLD", false));
    EXPECT_THAT(engine.Names(), ElementsAre("A/B F", "old"));
    EXPECT_TRUE(engine.core->DeletePreset("old", false));
    EXPECT_THAT(engine.Names(), ElementsAre("A/B F"));
    EXPECT_TRUE(platform::FileExists(folder + "damaged.amx"));
}

// Operators copy and rename preset files. Neither takes a preset off its name.
TEST_F(Preset, CopiesOfFilesGoByTheirFileNames) {
    const std::string folder = folder_ + "/presets/";
    CEngine engine(folder);
    engine.Get("gain")->SetValue(nullptr, 30);
    ASSERT_TRUE(engine.core->SavePresetWithFlag("My/Summer", false));
    const std::string text = *platform::ReadWholeFile(folder + "My-Summer.amx");
    for (const char* const copy : {"Copy of My-Summer", "My-Summer - Copy"}) {
        ASSERT_TRUE(platform::WriteWholeFile(folder + copy + ".amx", text));
    }
    ASSERT_TRUE(platform::WriteWholeFile(folder + "Winter.amx", "[core]\r\npresetname=Autumn\r\ngain=44\r\n"));
    engine.manager->BackgroundStep();
    EXPECT_THAT(engine.Names(), ElementsAre("Autumn", "Copy of My-Summer", "My-Summer - Copy", "My/Summer"));

    engine.Get("gain")->SetValue(nullptr, 50);
    ASSERT_TRUE(engine.core->SavePresetWithFlag("my-summer", false));  // the same preset
    ASSERT_TRUE(engine.core->SavePresetWithFlag("Winter", false));     // another than the one in that file
    const std::pair<const char*, int> gains[] = {
        {"Autumn", 44}, {"Copy of My-Summer", 30}, {"My-Summer - Copy", 30}, {"My/Summer", 50}, {"Winter", 50}};
    for (const auto& [name, gain] : gains) {
        ASSERT_TRUE(engine.core->LoadPreset(name)) << name;
        EXPECT_EQ(engine.settings.gain, gain) << name;
    }

    // Now a copy has the file name that the new preset would have had.
    ASSERT_TRUE(platform::WriteWholeFile(folder + "Autumn.amx", "[core]\r\npresetname=Autumn\r\n"));
    engine.manager->BackgroundStep();
    ASSERT_TRUE(engine.core->DeletePreset("My/Summer", false));
    EXPECT_THAT(engine.Names(), ElementsAre("Autumn", "Copy of My-Summer", "My-Summer - Copy", "Winter", "Winter.amx"));
}

TEST_F(Preset, UploadsAreWrittenAnew) {
    CEngine engine(folder_ + "/presets");
    const std::string text = "[core]\r\ngain=44\r\nFactoryPreset=1\r\n[evil]\r\nx=1\r\n";
    CVirtualPreset_file file;
    ASSERT_TRUE(file.LoadFromMemory(text.data(), static_cast<int>(text.size())));
    bool wasNew = false;
    EXPECT_EQ(engine.manager->StoreUploadedPreset(file, "../New one", false, wasNew), CNfPresetFileManager::Stored);
    EXPECT_TRUE(wasNew);
    ASSERT_EQ(engine.manager->GetEntries().size(), 1U);
    const CNfPresetEntry entry = engine.manager->GetEntries()[0];
    EXPECT_FALSE(entry.isFactory);
    EXPECT_THAT(*platform::ReadWholeFile(folder_ + "/presets/" + entry.fileName + ".amx"), Not(HasSubstr("evil")));
    ASSERT_TRUE(engine.core->SavePresetWithFlag("Base", true));
    EXPECT_EQ(engine.manager->StoreUploadedPreset(file, "Base", false, wasNew), CNfPresetFileManager::IsFactory);
    EXPECT_EQ(engine.manager->StoreUploadedPreset(file, "", false, wasNew), CNfPresetFileManager::Failed);
}

// Who has the password can use a protected preset, and still not see it.
TEST_F(Preset, ProtectedPresets) {
    const std::string folder = folder_ + "/presets/";
    CEngine maker(folder, "geheim");
    maker.Get("pp_protected")->SetValue(nullptr, 1, NF_CLIENT);
    maker.Get("gain")->SetValue(nullptr, 42, NF_CLIENT);
    ASSERT_TRUE(maker.core->SavePresetWithFlag("Secret", false));
    EXPECT_THAT(maker.Names(), ElementsAre("Secret P"));
    EXPECT_THAT(*platform::ReadWholeFile(folder + "Secret.amx"), Not(HasSubstr("gain")));

    CEngine stranger(folder, "other");
    EXPECT_THAT(stranger.Names(), ElementsAre("Secret X"));
    EXPECT_FALSE(stranger.core->LoadPreset("Secret"));
    EXPECT_EQ(stranger.settings.gain, 10);
    stranger.Get("pp_password")->SetValueText(nullptr, "");
    stranger.Get("presetname")->SetValueText(nullptr, "Rock");
    stranger.Get("pp_protected")->SetValue(nullptr, 1, NF_CLIENT);
    EXPECT_EQ(stranger.Get("pp_protected")->GetValue(), 0);
    EXPECT_EQ(stranger.Name(), "Rock");

    CEngine user(folder, "geheim");
    ASSERT_TRUE(user.core->LoadPreset("Secret"));
    EXPECT_EQ(user.settings.gain, 42);
    EXPECT_TRUE(user.core->IsPresetLocked());
    EXPECT_EQ(user.Get("gain")->GetPublishedValue(0), 0);
    user.Get("pp_locked")->SetValue(nullptr, 0, NF_CLIENT);  // no way round
    EXPECT_FALSE(user.Get("gain")->SetValue(nullptr, 1, NF_CLIENT));
    std::string error;
    EXPECT_FALSE(user.core->WritePresetFile((folder_ + "/out.amx").c_str(), error));
    ASSERT_TRUE(user.core->SavePresetWithFlag("Copy", false));
    EXPECT_THAT(*platform::ReadWholeFile(folder + "Copy.amx"), Not(HasSubstr("gain")));
    user.Get("pp_password")->SetValueText(nullptr, "mine", NF_CLIENT);  // not before it is unlocked
    EXPECT_EQ(user.Get("pp_password")->GetValueText(), "geheim");
    user.Get("pp_unlock")->SetValueText(nullptr, "geheim", NF_CLIENT);
    EXPECT_FALSE(user.core->IsPresetLocked());
    EXPECT_EQ(user.Get("gain")->GetPublishedValue(0), 42);
    EXPECT_EQ(user.Get("pp_unlock")->GetValueText(), "");

    // Nor does the way through a file, or the next preset.
    std::string forged = *platform::ReadWholeFile(folder + "Secret.amx");
    forged.replace(forged.find("pp_protected=1"), 14, "pp_protected=0");
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/forged.amx", forged));
    ASSERT_TRUE(user.core->LoadPresetFile((folder_ + "/forged.amx").c_str(), error)) << error;
    EXPECT_TRUE(user.core->IsPresetLocked());
    EXPECT_EQ(user.Get("pp_protected")->GetValue(), 1);
    ASSERT_TRUE(platform::WriteWholeFile(folder + "Plain.amx", "[core]\r\ngain=7\r\n"));
    user.manager->BackgroundStep();
    ASSERT_TRUE(user.core->LoadPreset("Plain"));
    EXPECT_EQ(user.Get("gain")->GetPublishedValue(0), 7);
    EXPECT_EQ(user.Get("gain")->GetPublishedStored(0), 7);
    user.core->RecallBackup();
    EXPECT_EQ(user.settings.gain, 7);
    ASSERT_TRUE(user.core->DeletePreset("Plain", false));

    std::string text = *platform::ReadWholeFile(folder + "Secret.amx");
    const size_t digit = text.find("Data=") + 40;
    text[digit] = text[digit] == '0' ? '1' : '0';
    ASSERT_TRUE(platform::WriteWholeFile(folder + "Secret.amx", text));
    EXPECT_FALSE(user.core->LoadPreset("Secret"));
}

TEST_F(Preset, ARestartOpensNothing) {
    const std::string folder = folder_ + "/presets/";
    CVirtualPreset_file file;
    const auto restart = [&](CEngine& engine) {
        engine.builder.primaryFile = &file;
        engine.builder.SaveState();
        return std::make_unique<CEngine>(folder, "", &file);
    };
    CEngine maker(folder, "geheim");
    maker.Get("pp_protected")->SetValue(nullptr, 1, NF_CLIENT);
    maker.Get("gain")->SetValue(nullptr, 42, NF_CLIENT);
    auto engine = restart(maker);
    EXPECT_EQ(engine->Get("pp_protected")->GetValue(), 1);
    ASSERT_TRUE(engine->core->SavePresetWithFlag("Secret", false));
    EXPECT_THAT(engine->Names(), ElementsAre("Secret P"));

    ASSERT_TRUE(engine->core->LoadPreset("Secret"));
    engine = restart(*engine);
    EXPECT_EQ(engine->settings.gain, 42);
    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(engine->core->IsPresetLocked());
        EXPECT_EQ(engine->Get("gain")->GetPublishedValue(0), 0);
        engine->core->RecallBackup();
        EXPECT_TRUE(engine->core->IsPresetLocked());
        ASSERT_TRUE(engine->core->LoadPreset("Secret"));
        engine->core->RecallBackup();
    }
}

}  // namespace
