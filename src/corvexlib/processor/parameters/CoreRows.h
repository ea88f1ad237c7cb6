#pragma once

#include "corvexlib/processor/parameters/CoreDeclarer.h"

// Kinds of rows that several of the core's pages have.

struct SliderRange {
    int min = 0, max = 100;
};
inline constexpr SliderRange kGateRange{-90, 0};

constexpr NfRow Slider(const char* key, const char* id, const char* title, NfFieldRef field, int curve = NfCurve::None,
                       CNfFlagSet flags = {}, SliderRange range = {}, NfGrayRow gray = {}) {
    return {.key = key,
            .shortId = id,
            .title = title,
            .min = range.min,
            .max = range.max,
            .curve = curve,
            .field = field,
            .set = flags,
            .gray = {gray}};
}

constexpr NfRow Toggle(const char* key, const char* id, const char* title, NfFieldRef field, CNfFlagSet flags = {}) {
    return {.key = key, .shortId = id, .title = title, .control = nftoggle, .max = 1, .field = field, .set = flags};
}

constexpr NfRow Choice(const char* key, const char* id, const char* title, NfFieldRef field,
                       std::span<const NfChoiceRow> choices, CNfFlagSet flags = kChoiceDisplay) {
    return {.key = key,
            .shortId = id,
            .title = title,
            .control = nfmultistring,
            .max = 0,
            .field = field,
            .choices = choices,
            .set = flags};
}

constexpr NfRow PerBand(NfRow row) {
    row.repeat = true;
    return row;
}

constexpr NfRow WithHelp(const char* helpId, NfRow row) {
    row.helpId = helpId;
    return row;
}

constexpr NfGrayRow WhileOff(const char* key) {
    return {NfGray::Equal, key, 0};
}

inline constexpr NfRow kMainSection = NfSection("basic", "Main|Mn");

inline constexpr const char* kAttackCoupled = "Attack (coupled): %+.0f|Attack: %+.0f";
inline constexpr const char* kReleaseCoupled = "Release (coupled): %+.0f|Release: %+.0f";
inline constexpr const char* kSpeedCoupled = "Speed (coupled): %+.0f|Speed: %+.0f";
inline constexpr const char* kPeakSenseCoupled = "Peak Sense (coupled): %+.0f|Peak Sense: %+.0f";
inline constexpr const char* kTargetCoupled = "Target (coupled): %+.0f|Target: %+.0f";
inline constexpr const char* kGateThreshold = "Gate Threshold: %.0f dBFS|Gate Thresh: %.0f dBFS|Gate: %.0f dBFS";
inline constexpr const char* kRatio = "Ratio: %s";

// Equaliser sections: the type decides which of the other controls mean something.
inline constexpr NfChoiceRow kEqKinds[] = {{"Parametric EQ|PEQ", kEqPeaking},     {"Low Pass Filter|LPF", kEqLowPass},
                                           {"High Pass Filter|HPF", kEqHighPass}, {"Band Pass Filter|BPF", kEqBandPass},
                                           {"Notch Filter|Notch", kEqNotch},      {"Low Shelf|LSH", kEqLowShelf},
                                           {"High Shelf|HSH", kEqHighShelf}};

constexpr NfGrayRow ForShelves(const char* kindKey) {
    return {NfGray::AtLeast, kindKey, kEqLowShelf};
}
constexpr NfGrayRow ForPassFilters(const char* kindKey) {
    return {NfGray::Less, kindKey, kEqPeaking};
}
