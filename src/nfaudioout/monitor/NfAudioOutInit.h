#pragma once

#include <atomic>
#include <cstdint>
#include <limits>
#include <string>

#include "newframeworklib/texts/NfTitle.h"
#include "speakercomp/SpeakerCompInit.h"

class CNfAudioList;
class CNfAudioOut;
class CNfAudioSet;
class CVirtualPreset_file;

// Lets the owner of a monitor output take part while it is declared.
class CNfAudioOutOwnerHook {
public:
    virtual void OnBeforeSpeakerPages(CNfAudioOut&) {}  // it may add parameters here
    virtual void AdjustSpeakerInit(CNfAudioOut&, speakercomp::SpeakerCompInit&) {}
    virtual int VoteOnSource(const CNfAudioSet&) { return 0; }  // above 0 offers it, below 0 withholds it

protected:
    ~CNfAudioOutOwnerHook() = default;
};

class CNfAudioOutProcessingHook {
public:
    virtual void OnSelectionApplied(CNfAudioOut&) {}
    // On the device's thread, around the loudspeaker management.
    virtual void OnBeforeSpeakers(CNfAudioOut&, int32_t* const* /*buffers*/, int /*frames*/) {}
    virtual void OnAfterSpeakers(CNfAudioOut&, int32_t* const* /*buffers*/, int /*frames*/) {}

protected:
    ~CNfAudioOutProcessingHook() = default;
};

// For loudspeakers that other equipment manages.
struct CNfAudioOutExternalSpeakers : speakercomp::SpeakerCompExternal {
    std::string sourceName;               // key of the set that is listened to; under the lock
    std::atomic<bool> hasChanged{false};  // the equipment's side clears it
};

// How a monitor output is set up. Whatever it points to outlives the output.
struct CVoDivAudioInitStruct {
    CNfBuilder* tree = nullptr;  // its open group gives the output its title
    CVirtualPreset_file* settingsFile = nullptr;
    std::string outputKey;  // names the status items and the settings section: "headphone_out"

    // Audio. Samples have 24 bits.
    int rate = 48000;       // Hz, of the device
    int channelCount = 2;   // 2, 6 or 8
    int channelGroups = 1;  // the device passes this many times the channels; the first group is played
    int maxBlockFrames = 2048;
    int resamplerLatency = 4096;     // frames
    bool fifoAcrossThreads = false;  // sources on other threads have the device's clock

    // Sources. A routable set is offered from the minimum set value on; above the maximum every set is.
    CNfAudioList* sourceList = nullptr;  // null: all sets of the tree
    std::string defaultSourceName;       // key of a set
    bool mpxSourcesOnly = false;
    int minSetValue = std::numeric_limits<int>::min(), maxSetValue = std::numeric_limits<int>::max();
    std::string selectorKey = "fwk_audio_sel";
    CStringAbbr selectorTitle = MakeTitle("Audio sel");
    CStringAbbr patchPointTitle = MakeTitle("Patch Point|Patch\nPoint|Patch Pnt|Patch|Pp", "patch_point");
    bool isSelectorShown = true;

    // Parameters.
    CNfParameter* volume = nullptr;  // declared before; null: the loudspeaker management makes "volume"
    CStringAbbr volumeTitle = MakeTitle("Fwk Vol: %.02f");
    bool followsVolume = true;  // tells remote displays so
    bool hasEnableParameter = false, startsDisabled = false;
    bool hasNoAudioPlaceholder = true;
    bool hasStatusItem5 = true;

    // Sets that show the audio before and behind the loudspeaker management. Empty titles come from the output's.
    bool hasMonitorSets = true, hasMonitorSetsInAllLists = true;
    int monitorSetValue = -10;
    CStringAbbr sourceTitle, postCrossoverTitle, outputTitle;

    // Loudspeaker management.
    bool hasLocalProcessing = true;
    speakercomp::SpeakerCompInit speakers;  // tree, format, volume and callback are the output's to fill in
    int eqBandCount = 12;                   // of each channel
    CNfAudioOutExternalSpeakers* externalSpeakers = nullptr;

    CNfAudioOutOwnerHook* ownerHook = nullptr;
    CNfAudioOutProcessingHook* processingHook = nullptr;
    speakercomp::CSpeakerCompNfCallback* speakerHook = nullptr;
};
