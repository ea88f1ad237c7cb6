#pragma once

#include <array>
#include <functional>
#include <mutex>

#include "newframeworklib/texts/NfTitle.h"
#include "platform/system/VolumeKeys.h"
#include "speakercomp/core/SpeakerCompCore.h"

class CNfBuilder;
class CNfParameter;
class CNfVisMeters;

namespace speakercomp {

class CSpeakerCompNf;

enum class SpeakerNotice : int {
    // While the pages are declared: the creator may add parameters of its own here.
    AfterMuteAndSolo = 5895446,
    BetweenHighAndLowPass = 5895454,
    AfterCoupling = 5895451,
    AfterZoneControl = 5895455,
    AfterLoudness = 5895452,
    AfterAllPages = 5895453,

    VolumeChanged = 5895447,    // or muted
    SettingsChanged = 5895448,  // also once when they have been loaded
    ChannelTestChanged = 5895449,
    ProcessingHook = 5895457,  // on the audio thread; the only one with a hook record
};

class CSpeakerCompNfCallback {
public:
    virtual void OnSpeakerCompNotice(CSpeakerCompNf& block, SpeakerNotice notice, SpeakerCompHook* hook) = 0;

protected:
    ~CSpeakerCompNfCallback() = default;
};

// For loudspeakers whose processing is done by other equipment: the block then has no core. It starts from these
// records, keeps them up to date, and shows the meters that the creator puts here.
struct SpeakerCompExternal {
    std::mutex lock;
    SpeakerCompSettings settings;
    SpeakerCompLive live;
    speakercompMeterData meters;
};

// Which parameters and meters there are.
struct SpeakerCompOptions {
    bool inputMeters = true, limiterMeters = true;
    bool delays = true;  // and the coupling of pairs
    bool loudness = true;
    bool volumeHighPass = true;    // needs loudness and filters
    bool signalGenerator = false;  // needs four channels
    bool channelTest = true;       // likewise
    bool masterMute = false;
    bool eq = false;

    // --- Idle: no program sets these, so their defaults hold ---
    bool ownVolume = true;  // and channel levels
    bool filters = true;
    bool perChannelFilters = true;  // else only the first channel has filter parameters
    bool bassRedirection = true;    // needs six channels and per-channel filters
    bool protection = true;
    bool phase = true;
    bool muteAndSolo = true;
    bool stereoMutes = true;  // fewer than four channels have either mutes or solos
    bool outputMeters = true;
    bool alwaysShowLimiters = false, neverShowLimiters = false;  // with neither, the operator chooses
    bool coupleCenterSubEq = false;                              // at first
    bool linkVolume = false;  // shows a link of the creator's volume and leaves that as it is
    bool lock = false;
    bool volumeLimits = false;
    bool autoMute = false;
    bool ping = false;
    bool stereoWidth = false;  // needs exactly two channels
    bool startupVolume = false;
    bool keyboardVolume = false;
};

struct SpeakerCompInit : SpeakerCoreInit {
    // "Left" and "Right", for an output that has nothing else.
    void UseStereoNames();
    int GetChannelCount() const;

    CNfBuilder* tree = nullptr;      // the parameters go into its current core
    CNfVisMeters* meters = nullptr;  // may be null
    CSpeakerCompNfCallback* callback = nullptr;
    CNfParameter* volume = nullptr;  // the creator's, declared before; null: the block makes "volume"

    int sampleRate = 0;  // 0: told later, with SetFormat
    PerChannel<int> eqBandCounts = ForAllChannels(kEqBands);
    SpeakerCompOptions options;
    CStringAbbr outputTitle = MakeTitle("Speaker Output|Spkr Out|Spkr");
    int outputMeterGroup = 0;  // another one for each block with the same `meters`, since one group has one title

    // --- Idle: no program sets these, so their defaults hold ---
    SpeakerCompExternal* external = nullptr;
    int startVolume = kFullVolume;  // of the one that the block makes
    // In place of the system's keyboards.
    std::function<platform::VolumeKeyState()> readVolumeKeys;

    int activeChannelCount = 0;  // 0: all
    int inputCount = 0;          // 0: as many as channels
    int routingInputCount = 0;   // 0: no routing page
    int maxDelaySamples = 7680;
    int loudnessBandCount = kLoudnessBands;
    int allPassCount = 0;  // only of use to external equipment

    PerChannel<CStringAbbr> channelNames{MakeTitle("Left Front|L Front|L Frnt|LF"),
                                         MakeTitle("Right Front|R Front|R Frnt|RF"),
                                         MakeTitle("Center|Cntr|Ctr|C"),
                                         MakeTitle("Subwoofer|Subwfr|Sub|SW"),
                                         MakeTitle("Left Surround|Left Srnd|L Srnd|L Sur|LS"),
                                         MakeTitle("Right Surround|Right Srnd|Rght Srnd|R Srnd|R Sur|RS"),
                                         MakeTitle("Left Back|L Back|L Bk|LB"),
                                         MakeTitle("Right Back|R Back|R Bk|RB")};
    std::array<CStringAbbr, kMaxPairs> pairNames{MakeTitle("Front|Frnt"), MakeTitle("Center/Sub|C/Sub|C/S"),
                                                 MakeTitle("Surround|Srnd"), MakeTitle("Back")};
    CStringAbbr volumeTitle =
        MakeTitle("Volume: %.01f dB|Volume:\n%.01f dB|Vol: %.02f dB|Vol: %.01f dB|Vol:\n%.01f dB|Vol: %.01f");
    CStringAbbr inputTitle = MakeTitle("Input|In");
    CStringAbbr protectionTitle = MakeTitle("Protection Limiters|Protection Lim|Prot Lim|Prot");
    CStringAbbr bassLimiterTitle = MakeTitle("Bass Limiters|Bass Lim|Bass");
    CStringAbbr levelsTitle = MakeTitle("Speaker Levels|Speaker\nLevels|Levels|Lvl");  // for the creator's meter object
};

}  // namespace speakercomp
