#pragma once

#include <cstdint>

class CGlisseoNfSupport;
class CNfVisMeters;
struct GlisseoCoreEvent;
struct GlisseoMode;
struct GlisseoNfInit;
struct GlisseoSettings;
struct glisseoMeterDataTag;

// Places in the row of meters where a product may declare its own.
enum class GlisseoMeterPlace { Input, Limiters, AfterLimiters, Output, AfterOutput };

// Idle: no program adds to its processor, though it could: parameters between the core's, meters, and processing around
// it.
class CGlisseoNfCallback {
public:
    using Owner = CGlisseoNfSupport;
    using TreeHook = void (CGlisseoNfCallback::*)(Owner&);

    virtual ~CGlisseoNfCallback() = default;

    // --- While the tree is built, in this order ---
    virtual void HookInitRecord(Owner&, GlisseoNfInit&) {}
    virtual void HookSettingsDefaults(GlisseoSettings&, GlisseoMode&) {}
    virtual void HookAfterAboutPreset(Owner&) {}
    virtual void HookAfterWb1(Owner&) {}
    virtual void HookAfterMainPeq(Owner&) {}
    virtual void HookAfterStereoEnhancer(Owner&) {}
    virtual void HookAfterSpeechDetection(Owner&) {}
    virtual void HookBeforeBassClipper(Owner&) {}
    virtual void HookAfterVoiceOverMix(Owner&) {}
    virtual void HookBeforeFinalDrive(Owner&) {}
    virtual void HookAfterFinalDrive(Owner&) {}
    virtual void HookParametersBuilt(Owner&) {}
    virtual void HookBasicAfterNoiseReduction(Owner&) {}
    virtual void HookBasicAfterTone(Owner&) {}
    virtual void HookBasicAfterStereo(Owner&) {}
    virtual void HookBasicBeforeGainRiding(Owner&) {}
    virtual void HookBasicAfterGainRiding(Owner&) {}
    virtual void HookBasicBeforeFinal(Owner&) {}
    virtual void HookBasicAfterBassClipper(Owner&) {}
    virtual void HookBasicAfterFinalDrive(Owner&) {}
    virtual void HookBasicAfterLatency(Owner&) {}
    virtual void HookMetersReady(Owner&, CNfVisMeters&) {}
    // True when its meters take the place of the core's.
    virtual bool HookMeterQuery(Owner&, GlisseoMeterPlace, CNfVisMeters&) { return false; }

    // --- On the thread that applies settings; these must not set the core's parameters ---
    virtual void HookBeforeApply(Owner&) {}
    virtual void HookLatencyCode(Owner&, int /*code*/) {}  // differs whenever the latency may
    virtual void HookAfterApply(Owner&) {}

    // --- On the vis thread ---
    virtual void HookMeterNotice(Owner&, const glisseoMeterDataTag&) {}

    // --- On the audio thread ---
    virtual void HookCoreEvent(Owner&, const GlisseoCoreEvent&) {}
    virtual void HookPreProcess(Owner&, int32_t* const* /*in*/, int /*samples*/) {}
    virtual void HookPostCrossfade(Owner&, int32_t* const* /*out*/, int /*samples*/) {}
};
