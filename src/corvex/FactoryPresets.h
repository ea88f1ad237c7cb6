#pragma once

#include <span>
#include <string>

#include "platform/files/EmbeddedFile.h"

class CNfBuilder;
class CNfPresetManager;

// One kind of presets, with those that come with the program (data/presets).
struct PresetKind {
    const char* titles;
    const char* key;
    const char* section;  // of the files
    const char* folder;   // in the home folder
    std::span<const platform::EmbeddedFile> (*getFactoryFiles)();
};

extern const PresetKind kInputOutputPresets, kProcessingPresets, kSpeakerPresets;

// Gives the builder's current core its presets. Factory presets that the folder lacks are written to it; a file that is
// there is never touched.
CNfPresetManager& AddPresets(CNfBuilder& tree, const PresetKind& kind, const std::string& homeFolder);

// A first start has the name and the settings of a preset without loading it. Gives the current core also what that
// preset tells about itself.
void DescribeFirstPreset(CNfBuilder& tree, CNfPresetManager& presets);
