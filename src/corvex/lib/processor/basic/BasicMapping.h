#pragma once

#include "corvexlib/processor/GlisseoNfInit.h"
#include "corvexlib/processor/basic/GlisseoNfAdjCmn.h"

// The controls that act together; the callback ids of their parameters.
enum BasicGroup : int {
    kBasicNoiseReduction = 4320935,
    kBasicGainRiding,
    kBasicMultiband,
    kBasicDeepBass,
    kBasicWarmth,
    kBasicPresence,
    kBasicBrilliance,
    kBasicStereoAmount,
    kBasicBassCompression,
};

// The arithmetic between the Basic controls and the core's parameters, in both directions.
class CBasicMapping {
public:
    CBasicMapping(const GlisseoNfInit& init, const CGlisseoNfAdjCmn& values) : init_(init), values_(values) {}

    // Sets the parameters of a group to the base preset plus the way that its controls have been moved.
    void Apply(int group) const;
    // Sets all controls to where the core's parameters are. A tone control may take over a flat equaliser section.
    void Derive() const;

private:
    struct Tone;

    void ApplyToBands(const char* key, int delta) const;
    void ApplyGainRiding() const;
    void ApplyMultiband() const;
    void ApplyTone(const Tone& tone) const;
    void ApplyStereoAmount() const;

    int MeanOfBands(const char* key) const;
    void DeriveDynamics() const;
    unsigned DeriveTone(const Tone& tone, unsigned claimedSections) const;
    unsigned FindSections(const Tone& tone, unsigned claimedSections) const;
    void DeriveStereoAmount() const;
    void DeriveBassCompression() const;

    static const Tone kTones[];

    const GlisseoNfInit& init_;
    const CGlisseoNfAdjCmn& values_;
};
