#pragma once

#include <atomic>
#include <memory>
#include <optional>

#include "corvexlib/processor/GlisseoNfMeters.h"
#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/presets/NfPresetProtection.h"
#include "newframeworklib/tree/NfBoundRecord.h"
#include "nfcommonlib/timers/UtilityTimer.h"

class CGlisseoNfAdjLevels;
class CGlisseoNfTaps;
class CSpeechDetector;

// A processor as a product has it: one core or two, with their parameters, adjustment levels, meters and audio sets.
// Changes of parameters reach the core together, a moment later; those of a preset when all of it has been read.
class CGlisseoNfSupport : private CNfParameterCallback,
                          private IGlisseoCoreCallback,
                          private CGlisseoNfMeters_Callback,
                          private CNfPresetManagerCallback,
                          private CUtilityTimerCallback {
public:
    CGlisseoNfSupport();
    ~CGlisseoNfSupport() override;

    void Init(const GlisseoNfInit& init);  // once, while the tree is built
    const GlisseoNfInit& GetInit() const { return init_; }

    void Process(int32_t* const* in, int32_t* const* out, int samples);  // the audio thread; in and out may be the same

    // Any thread.
    int GetLatency(int blockSamples) const { return cores_ ? cores_->GetLatency(blockSamples) : 0; }
    void SetMeterDelayBlocks(int blocks);  // from the core's output to the listener

protected:
    // --- Idle: no program derives from it. Called in this order during Init ---
    virtual void OnSettingsPrepared(GlisseoSettings&, GlisseoMode&) {}
    virtual void OnSettingsRegistered(GlisseoSettings&, GlisseoMode&) {}
    virtual void OnParametersBuilt() {}

private:
    void TakeInit(const GlisseoNfInit& init);
    void BuildCores();
    void PrepareControls();
    void DeclarePresetItems();
    void DeclareParameters();
    void DeclareMeters();
    void ApplySettings(const GlisseoControls& controls);
    void Mark(const char* label) const;

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    void OnPresetManagerEvent(CNfParameterCallback* source, CNfPresetManager* manager, int event) override;
    void OnTimer(CUtilityTimer* timer) override;
    void OnCoreEvent(const GlisseoCoreEvent& event, void* userData) override;
    bool AddCustomMeters(CGlisseoNfMeters& set, GlisseoMeterPlace place, CNfVisMeters& meters) override;
    void ReadMeters(CGlisseoNfMeters& set, glisseoMeterDataTag& record, int delayBlocks) override;
    std::string GetPresetName() const override;

    GlisseoNfInit init_;
    CGlisseoNfCallback noHooks_;
    CGlisseoNfCallback* hooks_ = &noHooks_;

    CNfBoundRecord<GlisseoControls> controls_;
    CNfParameterList adjustable_;
    CNfParameter* presetName_ = nullptr;
    CNfParameterCallback* descriptor_ = nullptr;  // of this core: the source of its presets' events
    std::atomic<bool> isStarted_{false}, isLoadingPreset_{false};
    std::optional<int> latencyCode_;  // under the lock of the controls
    CNfPresetProtection protection_;
    std::unique_ptr<CGlisseoNfAdjLevels> levels_;

    std::unique_ptr<CGlisseoNfTaps> taps_;
    std::unique_ptr<CCoreSwitch> cores_;
    std::unique_ptr<CSpeechDetector> detector_;
    std::atomic<bool> isResting_{false};
    CGlisseoNfMeters meters_, metersB_;
    CUtilityTimer timerSeamless_;
};
