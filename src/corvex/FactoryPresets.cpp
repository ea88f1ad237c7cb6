#include "corvex/FactoryPresets.h"

#include "newframeworklib/NfLog.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "platform/files/File.h"

std::span<const platform::EmbeddedFile> GetFactoryProcessingPresets();
std::span<const platform::EmbeddedFile> GetFactorySpeakerPresets();

// None comes with the program: it would take the place of what the transmitter is lined up to.
const PresetKind kInputOutputPresets = {"Input/Output Preset|I/O Preset", "io_preset", "Corvex_io_preset",
                                        "io_presets/", [] { return std::span<const platform::EmbeddedFile>(); }};
const PresetKind kProcessingPresets = {"Processing Preset|Preset", "proc_preset", "Corvex_proc_preset", "presets/",
                                       GetFactoryProcessingPresets};
const PresetKind kSpeakerPresets = {"Speaker Preset", "speaker_preset", "Speakercomp_preset", "speaker_presets/",
                                    GetFactorySpeakerPresets};

CNfPresetManager& AddPresets(CNfBuilder& tree, const PresetKind& kind, const std::string& homeFolder) {
    const std::string folder = homeFolder + kind.folder;
    CNfPresetManager& manager = tree.AddPresetManager(
        std::make_unique<CNfPresetFileManager>(MakeTitle(kind.titles, kind.key), "amx", kind.section, folder.c_str()));
    for (const platform::EmbeddedFile& file : kind.getFactoryFiles()) {
        const std::string path = folder + std::string(file.name);
        if (!platform::FileExists(path) && !platform::WriteWholeFile(path, file.bytes))
            NfLog(kLogWarning, "Factory preset \"%s\" cannot be written", path.c_str());
    }
    return manager;
}

void DescribeFirstPreset(CNfBuilder& tree, CNfPresetManager& presets) {
    presets.Refresh();
    const std::string name = tree.FindParameterInCurrentCore("presetname")->GetValueText();
    for (const CNfPresetEntry& entry : presets.GetEntries()) {
        if (entry.name != name) continue;
        tree.FindParameterInCurrentCore("preset_author")->SetQuiet(entry.author);
        tree.FindParameterInCurrentCore("preset_description")->SetQuiet(entry.description);
    }
}
