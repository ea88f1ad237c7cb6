#pragma once

// What leaves the generator.
struct ModeSettings {
    bool mpxOn = false;        // stereo composite
    bool demodClipOn = false;  // clip what a receiver hears: pre-emphasis is on
    bool altMonoFlag = false;
    bool eqSumOn = false;
    bool pilotOn = false;
    bool rdsOnPilot = false;  // RDS within the pilot's share
    bool rdsOn = false;
    bool compositeClipFlag = false;  // clip the composite, not only left and right
    float compositeTrim = 1;
    bool testMode = false;   // full composite clipping with RF mask
    float altLevel = 0.91f;  // clip level without composite
    bool bs412On = false;
    float rdsLevel = 4.5f;  // percent
    float pilotLevel = 9;   // percent
    bool hpfOn = false;     // 30 Hz high-pass
    int hpfSelect = 3;
    bool shapingOn = false;  // sideband shaping of the stereo difference
    int shapingMode = 3;     // 4 single sideband, else vestigial
    bool bandFlagB = false;  // short form of the RF mask
    bool compositeVariant = false;
    bool mono = false;        // programme is mono: no pilot
    bool inputFlag2 = false;  // a pilot is configured: keep the stereo paths
    bool altOutput = false;   // left and right instead of a composite
    bool altOutputB = false;
    bool altFlag = false;  // which polarity gets the headroom
    float altHeadroom = 1.25f;
    float altGain = 0.5f;
    bool altEqFlag = false, altKeepFlag = true, altMsFlag = true, altFlagC = true;

    void reset(bool full);  // not full: only mpxOn and altOutput
};
