#include "stereogen/feed/StGenSettings.h"

void StGenSettings::reset(bool full) {
    StGenSettings fresh;
    fresh.workerThreads = workerThreads;
    fresh.affinity = affinity;
    fresh.bandLimitOn = bandLimitOn;
    fresh.autoBandwidth = autoBandwidth;
    fresh.fixedBandwidth = fixedBandwidth;
    fresh.multiCoreOk = multiCoreOk;
    fresh.gateB = gateB;
    if (!full) {
        fresh.shapeOn = shapeOn;
        fresh.shapeFlag = shapeFlag;
        fresh.shapeValue = shapeValue;
        fresh.scaOn1 = scaOn1;
        fresh.scaOn2 = scaOn2;
        fresh.scaLevel1 = scaLevel1;
        fresh.scaLevel2 = scaLevel2;
        fresh.scaSourceMode = scaSourceMode;
    }
    chain.reset(full);
    fresh.chain = chain;
    *this = fresh;
}

void StGenSettings::set_up(const StGenSetup& setup) {
    reset(true);
    workerThreads = setup.workerThreads;
    affinity = setup.affinity;
    multiCoreOk = false;  // whole blocks on several threads use the processors better
    bandLimitOn = setup.bandLimitOn;
    autoBandwidth = false;
    fixedBandwidth = 19200;

    compositeGate = true;
    chain.composite.on = true;
    chain.lowpass.alt1_hz = 16400;
    chain.clip.short_mask = setup.clipVariant;
    chain.clip.fine_frames = !setup.clipVariant;

    ModeSettings& mode = chain.mode;
    mode.testMode = true;
    mode.mpxOn = setup.mode != 2;
    mode.pilotOn = mode.rdsOn = mode.compositeClipFlag = setup.mode == 0;
    mode.altMonoFlag = setup.mode == 1;
    if (setup.mode == 2) {
        mode.altOutput = mode.altOutputB = true;
        mode.altKeepFlag = mode.altMsFlag = false;
    }
}
