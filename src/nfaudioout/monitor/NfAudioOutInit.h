#pragma once

#include "nfaudioout/monitor/NfAudioOutIdle.h"

class CVirtualPreset_file;

// How a monitor output is set up. Whatever it points to outlives the output.
struct CVoDivAudioInitStruct : CVoDivAudioIdleSettings {
    CNfBuilder* tree = nullptr;  // its open group gives the output its title
    CVirtualPreset_file* settingsFile = nullptr;
    std::string outputKey;  // names the status items and the settings section: "headphone_out"

    // Audio. Samples have 24 bits.
    int rate = 48000;  // Hz, of the device
    int maxBlockFrames = 2048;
    bool fifoAcrossThreads = false;  // sources on other threads have the device's clock

    // Sources. A routable set is offered from the minimum set value on.
    std::string defaultSourceName;  // key of a set
    int minSetValue = std::numeric_limits<int>::min();
    CStringAbbr selectorTitle = MakeTitle("Audio sel");

    CNfParameter* volume = nullptr;  // declared before; null: the loudspeaker management makes "volume"
    // Of the sets that show the audio before and behind the loudspeaker management. Empty ones come from the output's.
    CStringAbbr sourceTitle, outputTitle;
    speakercomp::SpeakerCompInit speakers;  // tree, format, volume and callback are the output's to fill in
};
