#include "newframeworklib/audio/NfAudioKinds.h"

#include <array>

#include "newframeworklib/texts/NfTitle.h"

namespace {

constexpr int kMono[] = {eNfAudioChannel_Mono};
constexpr int kStereo[] = {eNfAudioChannel_Left, eNfAudioChannel_Right};
constexpr int kQuad[] = {eNfAudioChannel_LF, eNfAudioChannel_RF, eNfAudioChannel_LS, eNfAudioChannel_RS};
constexpr int k7_1[] = {eNfAudioChannel_LF, eNfAudioChannel_RF, eNfAudioChannel_CC, eNfAudioChannel_SW,
                        eNfAudioChannel_LS, eNfAudioChannel_RS, eNfAudioChannel_LB, eNfAudioChannel_RB};
constexpr std::span<const int> k5_1 = std::span(k7_1).first<6>();
constexpr int kComposite[] = {eNfAudioChannel_MPX};
constexpr int kRadio[] = {eNfAudioChannel_Radio};

struct Kind {
    const char* name;
    const char* description;
    std::span<const int> roles;
};
constexpr Kind kKinds[] = {
    {"eNfAudioSet_Unknown", "Unknown", {}},
    {"eNfAudioSet_Mono", "Mono Audio", kMono},
    {"eNfAudioSet_Stereo", "Stereo Audio", kStereo},
    {"eNfAudioSet_Quad", "Quad Surround Audio", kQuad},
    {"eNfAudioSet_5_1", "5.1 Surround Audio", k5_1},
    {"eNfAudioSet_7_1", "7.1 Surround Audio", k7_1},
    {"eNfAudioSet_MPX", "MPX (Composite)", kComposite},
    {"eNfAudioSet_Custom", "Custom", {}},
    {"eNfAudioSet_PreEmph", "Pre-Emphasized Audio", kStereo},
    {"eNfAudioSet_NRSC", "Pre-Emphasized Audio", kMono},
    {"eNfAudioSet_RF", "UNKNOWN", kRadio},
    {"eNfAudioSet_NRSC_Stereo", "Pre-Emphasized Audio", kStereo},
};
constexpr Kind kUndefined = {"UNDEFINED", "UNKNOWN", {}};

const Kind& KindOf(int kind) {
    return kind >= 0 && kind < static_cast<int>(std::size(kKinds)) ? kKinds[kind] : kUndefined;
}

constexpr const char* kChannelTitles[] = {"",
                                          "Mono|M",
                                          "Left|L",
                                          "Right|R",
                                          "Left Front|LF",
                                          "Right Front|RF",
                                          "Center|C",
                                          "Subwoofer|SW",
                                          "Left Surround|LS",
                                          "Right Surround|RS",
                                          "MPX",
                                          "Left Back|LB",
                                          "Right Back|RB",
                                          "RF"};

}  // namespace

const char* AudioSetKindName(int kind) {
    return KindOf(kind).name;
}
const char* DescribeAudioSetType(int kind) {
    return KindOf(kind).description;
}
std::span<const int> AudioSetRoles(int kind) {
    return KindOf(kind).roles;
}

CStringAbbr AudioChannelTitle(int role) {
    const bool isKnown = role >= 0 && role < static_cast<int>(std::size(kChannelTitles));
    return MakeTitle(isKnown ? kChannelTitles[role] : "", "", role);
}
