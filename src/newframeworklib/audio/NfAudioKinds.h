#pragma once

#include <cstdint>
#include <span>

#include "nfcommonlib/text/StringAbbr.h"

// What audio sets there are and which channels they have. The numbers are stored and sent.

enum : int {
    eNfAudioSet_Unknown,
    eNfAudioSet_Mono,
    eNfAudioSet_Stereo,
    eNfAudioSet_Quad,
    eNfAudioSet_5_1,
    eNfAudioSet_7_1,
    eNfAudioSet_MPX,
    eNfAudioSet_Custom,
    eNfAudioSet_PreEmph,
    eNfAudioSet_NRSC,
    eNfAudioSet_RF,
    eNfAudioSet_NRSC_Stereo
};

// The role of a channel in its set.
enum : int {
    eNfAudioChannel_Unknown,
    eNfAudioChannel_Mono,
    eNfAudioChannel_Left,
    eNfAudioChannel_Right,
    eNfAudioChannel_LF,
    eNfAudioChannel_RF,
    eNfAudioChannel_CC,
    eNfAudioChannel_SW,
    eNfAudioChannel_LS,
    eNfAudioChannel_RS,
    eNfAudioChannel_MPX,
    eNfAudioChannel_LB,
    eNfAudioChannel_RB,
    eNfAudioChannel_Radio
};

// Which channels of a set a client wants. They differ only where a set has decoded channels besides its own.
enum NfAudioGroup : int {
    kNfAudioGroupListening = 2,  // to be heard: decoded and de-emphasised
    kNfAudioGroupAnalysis = 3,   // its own, then the decoded ones
    kNfAudioGroupAll = 4,        // its own; any other number means the same
    kNfAudioGroupComposite = 5
};

enum NfAudioFlag : uint32_t {
    kNfAudioRoutable = 1U << 0,  // offered for listening
    kNfAudio24Bit = 1U << 1,     // samples carry 24-bit values, else 16-bit ones
    kNfAudioDefaultSource = 1U << 2,
    kNfAudioNoScope = 1U << 3,
    kNfAudioNoRta = 1U << 4,
    kNfAudioNoSpectrum = 1U << 5,
    kNfAudioFixedLevel = 1U << 6,  // loudspeaker management plays it at unity
    kNfAudioTimeCode = 1U << 7,
    kNfAudioPlainClass = 1U << 8,  // never decoded, whatever its kind
    kNfAudioMpxListening = 1U << 9,
    kNfAudioNoListTitle = 1U << 10,
    kNfAudioDeviceSet = 1U << 11
};

const char* AudioSetKindName(int kind);        // "eNfAudioSet_Stereo"; "UNDEFINED" for other numbers
std::span<const int> AudioSetRoles(int kind);  // of its own channels, in their order
inline int GetAudioSetChannelCount(int kind) {
    return static_cast<int>(AudioSetRoles(kind).size());
}
CStringAbbr AudioChannelTitle(int role);  // the role is its Value1

// --- Idle: no program switches these on ---

const char* DescribeAudioSetType(int kind);  // "Stereo Audio"
