#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "corvex/CorvexNotices.h"
#include "corvex/input/ChannelImbalanceAlarm.h"
#include "corvex/input/InputConditioner.h"
#include "corvex/input/InputMeter.h"
#include "corvex/input/InputRowFader.h"
#include "corvex/input/InputSources.h"
#include "corvex/input/OverlayGate.h"
#include "corvex/input/SilenceRule.h"

// Chooses the programme, sees to it that something else plays when it falls silent, and conditions the result.
// InputSources.h says how a source joins. Silence is measured in each source as it arrives (CSourceMeter); the status's
// loudness and the imbalance of the channels behind "Channel Mode" and the input gain (CInputMeter).
class CCorvexInput : private CNfParameterCallback {
public:
    // --- While the tree is built ---
    void Declare(CNfBuilder& tree, int sampleRate, bool hasConsole);  // begins the page "Input"; others may add to it
    void DeclareStatus(CNfBuilder& tree);                             // the last column of that page
    void DeclareAutoPlay(CNfBuilder& tree);                           // a switch on the page of the internal playback
    // Their owner keeps them for as long as blocks and timers run, and stops them.
    void JoinNetwork(CInputOverlay& sender) { overlays_.network = &sender; }
    void JoinPlayback(CPlaybackOverlay& playback);
    void JoinStreams(CStreamOverlay& primary, CStreamOverlay& secondary);

    // With the settings loaded, before the first block. When something stood in for the programme as they were saved,
    // nobody waits for the set time again.
    void Start();

    CNfParameter* GetStatusItem() const { return onAirStatus_; }
    // Alarms with more than two states, which whoever collects alarms does not find by himself.
    std::vector<CNfParameter*> GetStateAlarms() const { return {imbalanceAlarm_, stateAlarm_}; }
    std::vector<CNfParameter*> GetToldAlarms() const { return {silenceAlarm_, stateAlarm_}; }  // in the log "Event"

    // --- Audio thread; left and right ---
    bool Uses(InputRow row) const;  // others need not be filled
    void Select(const InputRows& rows, int32_t* const* programme, int frames);
    void InputStage(int32_t* const* programme, int frames, bool willBeProcessed);

    // --- Maintenance timers ---
    void UpdateStatus();  // every 250 ms
    void OnSecond();
    bool IsMain() const { return state_ == CSilenceRule::kMain; }
    bool PlaysMusic() const { return layerOnAir_ == kMusic; }  // from the disk, as a stand-in or on purpose
    // What channel 0 or 1 receives, for the list of sources.
    void SetSonaplexText(int channel, const std::string& text);

private:
    struct Values {
        int32_t source = kInput1, backup = kInputOff;
        int32_t silenceS = 15, thresholdDb = -60, returnS = 5;
        int32_t autoPlay = 0;
    };
    void Apply(const Values& values);
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    void WatchSwitch(CNfParameter* parameter, InputLayer layer);
    void LogSource();  // the operator's choice, or a script's
    void PlayOverlays(const ChannelMix& mix, int32_t* const* programme, int frames);
    CSilenceRule::Settings GetSettings() const;
    CSilenceRule::Facts GetFacts() const;
    void WatchSilence();
    void CarryOut(const CSilenceRule::Decision& decision);
    bool Announce(CSilenceRule::State state, int silentS);
    std::vector<CNfParameterMultistringItem> ListSources() const;

    CNfBoundRecord<Values> values_{"CCorvexInput", [this](const Values& values) { Apply(values); }};
    int sampleRate_ = 48000;
    InputOverlays overlays_;
    CInputConditioner conditioner_;
    CInputMeter meter_;

    // Between the threads.
    static constexpr InputRow kMainRow = kInputRowCount;  // whichever the operator has chosen
    std::atomic<InputRow> source_{kInput1}, backupSource_{kInputOff}, rowOnAir_{kMainRow};
    std::atomic<int32_t> threshold_{0};
    std::atomic<bool> hasRun_{false};  // since the last second
    std::atomic<CSilenceRule::State> state_{CSilenceRule::kMain};
    std::atomic<InputLayer> layerOnAir_{kRowLayer};
    std::array<CSourceMeter, kInputRowCount> rowMeters_;
    CSourceMeter airMeter_;
    std::array<COverlayGate, kInputLayerCount> gates_{COverlayGate(), COverlayGate(), COverlayGate(),
                                                      COverlayGate(true), COverlayGate()};

    CInputRowFader rowFader_;  // of the audio thread

    // Of whoever changes parameters, and of the timers.
    std::mutex handsLock_;
    CSilenceRule::Hands hands_;
    std::array<CNfParameter*, kInputLayerCount> switches_{};
    std::atomic<InputRow> loggedSource_{kInput1};

    // Of the timers.
    CSilenceRule rule_;
    CChannelImbalanceAlarm imbalance_;
    CCorvexNotices notices_;
    std::optional<CSilenceRule::State> toldState_ = CSilenceRule::kMain;  // none: the end of what was told is not sure
    std::array<std::string, 2> sonaplexTexts_;

    // Owned by the tree.
    CNfParameter *sourceList_ = nullptr, *backupList_ = nullptr, *silenceTime_ = nullptr, *autoPlay_ = nullptr;
    CNfParameter *onAirStatus_ = nullptr, *loudnessStatus_ = nullptr;
    CNfParameter *stateAlarm_ = nullptr, *silenceAlarm_ = nullptr, *imbalanceAlarm_ = nullptr;
};
