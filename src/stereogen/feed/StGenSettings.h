#pragma once

#include "stereogen/base/StGenAffinity.h"
#include "stereogen/settings/ChainSettings.h"

// Decided once, when the engine starts.
struct StGenSetup {
    int workerThreads = 2;    // up to 7; 0 processes blocks on the calling thread
    int mode = 0;             // 0 composite, 1 composite without pilot and RDS, 2 left and right
    bool bandLimitOn = true;  // the chain runs at the rate that the bandwidth needs, not at the input's
    bool clipVariant = true;  // the cheaper forms of the clipper's measurements
    StGenAffinity affinity;
};

// All that the owner can set. Fields marked idle have no operator setting.
struct StGenSettings {
    // Kept by resets.
    int workerThreads = 1;
    StGenAffinity affinity;
    bool bandLimitOn = false;
    bool autoBandwidth = true;  // follows the low-pass, else fixedBandwidth
    float fixedBandwidth = 19000;
    bool multiCoreOk = true;  // the channels of a block may be clipped on two threads
    bool gateB = false;       // idle: unequal peak ceilings for the composite

    int frameOrder = 12;         // frames of 2^n samples
    bool compositeGate = false;  // switches the final clipper on
    float gainA = 1;             // gain at the chain's input
    float gainB = 1;             // gain of the frames that the feed gets back
    float gainD = 1;             // gain at the final clipper's input
    float compositeScale = 1;    // before the peak limiter when the composite is not clipped; on above 1.01
    float levelTrim = 0;         // relative drive into the clipper
    float trimFactor = 1;        // on top of it
    bool levelLock = false, levelLockB = false;  // idle: less effort in the clipper, and none for the RF mask
    bool levelOn = false;                        // idle: own emphasis of an output without composite
    float levelValue = 15;                       // us
    bool levelAuxOn = false;                     // idle: emphasis inside the clipper only
    float levelAuxValue = 0;                     // us
    bool stageOnA = true, stageFlagB = true;     // choose the slope of the 30 Hz high-pass
    bool stageFlagA = true;                      // second low-pass allowed
    int stageMode = 0;       // keep the incoming copy for a low-pass: 0 with long frames, 1 always, else never
    bool lowpassOn = false;  // idle: main low-pass in place of an alternative
    bool preFilterWithLowpass = true;
    bool flagX = false, flagY = false;  // idle: the clipper limits DC too; X always, Y with left/right output
    bool flagZ = true;                  // clip and limit peaks oversampled, also without a composite
    bool switchP = true;                // the phase rotator runs before the dynamics; false: behind them
    bool shapeOn = false;               // idle: test signals and response correction at the output
    bool shapeFlag = false;             // idle: emphasis at the output, with shapeValue
    float shapeValue = 0;               // us

    // Subcarriers: only their share of the composite is kept free.
    bool scaOn1 = false, scaOn2 = false;
    float scaLevel1 = 10, scaLevel2 = 10;  // percent
    int scaSourceMode = 0;                 // the subcarriers are on only with 4

    ChainSettings chain;  // the modules' settings, among them all that the operator sets

    void reset(bool full);                 // not full: subcarriers and output shaping stay too
    void set_up(const StGenSetup& setup);  // a full reset, then what the engine starts with
};
