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
    // Sets all controls to where the core's parameters are, and changes none of those. A tone control with no equaliser
    // section in its range counts on a flat one, which goes there when the control is first moved.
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
    void DeriveTone(const Tone& tone, unsigned sections) const;
    unsigned FindSections(const Tone& tone, unsigned claimedSections) const;
    bool IsServedBy(const Tone& tone, int section) const;
    bool IsFlat(int section) const;
    void MoveSection(int section, const Tone& tone) const;
    void DeriveStereoAmount() const;
    void DeriveBassCompression() const;

    static const Tone kTones[];

    const GlisseoNfInit& init_;
    const CGlisseoNfAdjCmn& values_;
};
