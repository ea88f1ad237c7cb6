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

// What the monitor outputs can do besides, and no program switches on. The code reads these defaults.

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

struct CVoDivAudioIdleSettings {
    // Audio.
    int channelCount = 2;         // 2, 6 or 8
    int channelGroups = 1;        // the device passes this many times the channels; the first group is played
    int resamplerLatency = 4096;  // frames

    // Sources. Above the maximum every set is offered.
    CNfAudioList* sourceList = nullptr;  // null: all sets of the tree
    bool mpxSourcesOnly = false;
    int maxSetValue = std::numeric_limits<int>::max();
    std::string selectorKey = "fwk_audio_sel";
    CStringAbbr patchPointTitle = MakeTitle("Patch Point|Patch\nPoint|Patch Pnt|Patch|Pp", "patch_point");
    bool isSelectorShown = true;

    // Parameters.
    CStringAbbr volumeTitle = MakeTitle("Fwk Vol: %.02f");
    bool followsVolume = true;  // tells remote displays so
    bool hasEnableParameter = false, startsDisabled = false;
    bool hasNoAudioPlaceholder = true;
    bool hasStatusItem5 = true;

    // Sets that show the audio before and behind the loudspeaker management.
    bool hasMonitorSets = true, hasMonitorSetsInAllLists = true;
    int monitorSetValue = -10;
    CStringAbbr postCrossoverTitle;  // empty: from the output's

    // Loudspeaker management.
    bool hasLocalProcessing = true;
    int eqBandCount = 12;  // of each channel
    CNfAudioOutExternalSpeakers* externalSpeakers = nullptr;

    CNfAudioOutOwnerHook* ownerHook = nullptr;
    CNfAudioOutProcessingHook* processingHook = nullptr;
    speakercomp::CSpeakerCompNfCallback* speakerHook = nullptr;
};
