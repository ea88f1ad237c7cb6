#pragma once

// What leaves the generator.
struct ModeSettings {
    bool mpxOn = false;        // stereo composite
    bool demodClipOn = false;  // clip what a receiver hears: pre-emphasis is on
    bool altMonoFlag = false;  // treat the output as a composite also without pilot and RDS
    bool eqSumOn = false;
    bool pilotOn = false;
    bool rdsOnPilot = false;  // RDS within the pilot's share
    bool rdsOn = false;
    bool compositeClipFlag = false;  // clip the composite, not only left and right
    float compositeTrim = 1;         // factor on the drive while the composite is clipped
    bool testMode = false;           // full composite clipping with RF mask
    float altLevel = 0.91f;          // clip level without composite
    bool bs412On = false;
    float rdsLevel = 4.5f;  // percent
    float pilotLevel = 9;   // percent
    bool hpfOn = false;     // 30 Hz high-pass
    int hpfSelect = 3;
    bool shapingOn = false;         // sideband shaping of the stereo difference
    int shapingMode = 3;            // 4 single sideband, else vestigial
    bool bandFlagB = false;         // short form of the RF mask
    bool compositeVariant = false;  // keep to the RF mask also when only left and right are clipped
    bool mono = false;              // programme is mono: no pilot
    bool inputFlag2 = false;        // a pilot is configured: keep the stereo paths
    bool altOutput = false;         // left and right instead of a composite
    bool altOutputB = false;        // unequal ceilings: one polarity may reach altHeadroom
    bool altFlag = false;           // which polarity gets the headroom
    float altHeadroom = 1.25f;
    float altGain = 0.5f;  // output gain that makes room for that
    // With left/right output: pre-emphasis with a shelf; leave it in the output; clip sum and difference too; shape
    // the stereo image first.
    bool altEqFlag = false, altKeepFlag = true, altMsFlag = true, altFlagC = true;

    void reset(bool full);  // not full: only mpxOn and altOutput
};
