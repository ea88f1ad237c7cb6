#pragma once

#include <algorithm>
#include <array>
#include <iterator>
#include <memory>
#include <sstream>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

#include "corvex/input/SilenceRule.h"
#include "nfcommonlib/text/StringHelpers.h"

// A station whose sources fail and return while its settings change, played through the silence rule in tenths of a
// second. Its story is a text of events at full seconds, such as "backup in2, 10 in1 gone, 30 script music on": before
// the start the operator sets the backup; after 10 s the main input fails; after 30 s a script starts the music. With
// "engine restart" the engine ends and is there again at once.

enum SilenceSource : int {
    kIn1,
    kIn2,
    kIn3,
    kSecondary,
    kPrimary,
    kPlayer,
    kSender,
    kSourceCount,
    kEngine = kSourceCount
};

struct SilenceEvent {
    enum Condition : int {
        kGone,
        kMute,
        kSounds,
        kClicks,
        kStutters,
        kSilentTitle,
        kBeginsLate,  // each title, with three seconds of silence
        kConditionCount,
        kRestart = kConditionCount
    };
    enum Setting : int { kMain, kBackup, kLimit, kReturn, kAutoPlay, kPrimarySwitch, kMode, kMusic, kSettingCount };
    enum By : int { kItself, kHand, kScript };  // a script is any single setting that nobody changes by hand
    enum Value : int { kOff, kOn, kStandby };   // of a switch; inputs are sources or kNoInput, times seconds
    static constexpr int kNoInput = 3;

    static constexpr const char* kSources[] = {"in1",     "in2",   "in3",    "secondary",
                                               "primary", "music", "sender", "engine"};
    static constexpr const char* kConditions[] = {"gone",     "silent",       "sounds",      "clicks",
                                                  "stutters", "silent-title", "begins-late", "restart"};
    static constexpr const char* kSettings[] = {"main",      "backup",  "T",         "R",
                                                "auto-play", "primary", "secondary", "music"};
    static constexpr const char* kInputs[] = {"in1", "in2", "in3", "off"};
    static constexpr const char* kSwitch[] = {"off", "on", "standby"};

    static bool IsTime(int setting) { return setting == kLimit || setting == kReturn; }

    int atS = 0;
    By by = kItself;
    int what = 0;   // a source; or a setting, if somebody changes it
    int value = 0;  // a condition; or that of the setting
};
using SilenceStory = std::vector<SilenceEvent>;

inline std::string TellSilenceStory(const SilenceStory& story) {
    using E = SilenceEvent;
    std::string text;
    for (const E& event : story) {
        if (!text.empty()) text += ", ";
        if (event.atS > 0) text += std::to_string(event.atS) + " ";
        if (event.by == E::kItself) {
            text += std::string(E::kSources[event.what]) + " " + E::kConditions[event.value];
            continue;
        }
        if (event.by == E::kScript) text += "script ";
        text += std::string(E::kSettings[event.what]) + " ";
        text += E::IsTime(event.what)      ? std::to_string(event.value)
                : event.what <= E::kBackup ? E::kInputs[event.value]
                                           : E::kSwitch[event.value];
    }
    return text;
}

inline SilenceStory ReadSilenceStory(const std::string& text) {
    using E = SilenceEvent;
    const auto isIn = [](const auto& names, std::string_view name) {
        return std::ranges::find(names, name) != std::end(names);
    };
    const auto find = [&](const auto& names, std::string_view name) {
        EXPECT_TRUE(isIn(names, name)) << name << " in: " << text;
        return static_cast<int>(std::ranges::find(names, name) - std::begin(names)) % std::ssize(names);
    };
    SilenceStory story;
    std::istringstream events(text);
    for (std::string part; std::getline(events, part, ',');) {
        std::istringstream words(part);
        E event;
        std::string what, value;
        if (!(words >> event.atS)) words.clear();
        words >> what >> value;
        if (isIn(E::kConditions, value)) {
            event.what = find(E::kSources, what);
            event.value = find(E::kConditions, value);
        } else {
            event.by = what == "script" ? E::kScript : E::kHand;
            if (event.by == E::kScript) {
                what = value;
                words >> value;
            }
            event.what = find(E::kSettings, what);
            event.value = E::IsTime(event.what)      ? std::stoi(value)
                          : event.what <= E::kBackup ? find(E::kInputs, value)
                                                     : find(E::kSwitch, value);
        }
        story.push_back(event);
    }
    EXPECT_EQ(TellSilenceStory(story), text);
    return story;
}

class CSilenceStation {
public:
    using E = SilenceEvent;
    static constexpr int kStepsPerS = 10;

    // The rule is asked at this tenth of each second.
    explicit CSilenceStation(int tickStep) : tickStep_(tickStep) {}

    // False when it changes nothing.
    bool Happen(const SilenceEvent& event) {
        if (event.by != E::kItself) return Change(event);
        if (event.what == kEngine) return Restart();
        conditions_[event.what] = static_cast<E::Condition>(event.value);
        return true;
    }

    void PlayStep() {
        ++step_;
        Sound();
        if (step_ % kStepsPerS == tickStep_) Tick();
    }

    int GetStep() const { return step_; }
    int GetSetting(int setting) const {  // by somebody's wish
        return setting == E::kMusic && isStandIn_ ? E::kOff : set_[setting];
    }
    bool IsPresent(int source) const {
        if (source == kPrimary || source == kSecondary) return flowsIn_[source] == 0;
        return conditions_[source] != E::kGone && (source != kPlayer || set_[E::kMusic] == E::kOn || isStandIn_);
    }
    bool IsPlayerReady() const { return conditions_[kPlayer] != E::kGone && step_ >= loadedStep_; }
    bool IsSounding(int source) const {  // if it is there
        switch (conditions_[source]) {
            case E::kSounds:
                return source != kPlayer || step_ >= loadedStep_;
            case E::kClicks:
                return step_ % 37 < 2;
            case E::kStutters:
                return step_ % 26 < 13;
            case E::kBeginsLate:
                return source == kPlayer && step_ >= loadedStep_ + 3 * kStepsPerS;
            default:
                return false;
        }
    }
    bool BeginsLate(int source) const { return conditions_[source] == E::kBeginsLate; }
    bool IsNextTitleSilent() const { return step_ == loadedStep_ && conditions_[kPlayer] != E::kSounds; }

    int GetSourceOnAir() const { return onAir_; }  // -1: none
    bool IsAirHeard() const { return isAirHeard_; }
    const CSilenceRule::Decision& GetDecision() const { return engine_->decision; }

private:
    // What a restart forgets.
    struct Engine {
        Engine() {
            for (CSourceMeter& meter : meters) meter.Init(kStepsPerS);
            air.Init(kStepsPerS);
            for (CSourceMeter* const meter : {&meters[kIn1], &meters[kIn2], &meters[kIn3], &air}) meter->BeginAnew();
        }
        CSilenceRule rule;
        CSilenceRule::Hands hands;
        CSilenceRule::Decision decision{};
        std::array<CSourceMeter, kSourceCount> meters;
        CSourceMeter air;
        int row = -1;  // -1: the chosen one
        int calledStep = -1000, hurriedStep = -1000;
    };

    // As CCorvexInput and the sources have it.
    bool Restart() {
        const bool isFallenBack = GetDecision().state != CSilenceRule::kMain;
        engine_ = std::make_unique<Engine>();
        if (std::exchange(isStandIn_, false)) set_[E::kMusic] = E::kOff;
        flowsIn_ = kFlowsAtStart;
        loadedStep_ = step_ + kStepsPerS * 3;
        if (isFallenBack) engine_->rule.GoOn(GetSettings().silenceLimitS);
        return true;
    }

    bool Change(const SilenceEvent& event) {
        const int setting = event.what;
        const bool isByHand = event.by == E::kHand;
        if (std::exchange(set_[setting], event.value) == event.value) return false;
        if (setting == E::kMusic && event.value == E::kOn) isStandIn_ = false;
        CSilenceRule::Hands& hands = engine_->hands;
        bool nobody = false;
        bool* const of[] = {&hands.main,
                            &hands.standIn,
                            &hands.standIn,
                            &nobody,
                            &hands.standIn,
                            &hands.overlays[kPrimaryStream],
                            &hands.overlays[kSecondaryStream],
                            &hands.overlays[::kMusic]};
        *of[setting] = isByHand;
        if (setting == E::kMain && isByHand) engine_->row = -1;
        return true;
    }

    // A stream needs 2.5 s to connect. One that stands by proves itself for longer, unless it is hurried.
    void Connect(int source) {
        constexpr int kConnectSteps = 25, kProofSteps = 60, kCallSteps = 100, kHurrySteps = 50;
        const int mode = set_[source == kPrimary ? E::kPrimarySwitch : E::kMode];
        const bool isCalled = mode == E::kStandby && step_ - engine_->calledStep < kCallSteps;
        const bool isWanted = conditions_[source] != E::kGone && (mode == E::kOn || isCalled);
        const bool isHurried = mode != E::kStandby || step_ - engine_->hurriedStep < kHurrySteps;
        int& left = flowsIn_[source];
        if (!isWanted) left = kConnectSteps + kProofSteps;
        if (isWanted && left > 0) left = isHurried && left <= kProofSteps ? 0 : left - 1;
    }

    // One step of the audio thread.
    void Sound() {
        for (const int source : {kPrimary, kSecondary}) Connect(source);
        std::array<bool, kSourceCount> isOpen{};
        for (int source = 0; source < kSourceCount; ++source) {
            CSourceMeter& meter = engine_->meters[source];
            const bool isPresent = IsPresent(source), isHeard = isPresent && IsSounding(source);
            const SourceSound sound = meter.Get();
            isOpen[source] =
                source > kIn3 && (source == kPlayer || sound.isVisiting) && !GetDecision().isKeptOff[source - kIn3];
            meter.Process(isPresent, isHeard || (source == kPlayer && !isPresent && IsPlayerReady()), 1);
        }
        const int row = engine_->row < 0 ? set_[E::kMain] : engine_->row;
        onAir_ = row <= kIn3 ? row : -1;
        for (int source = kSecondary; source < kSourceCount; ++source) {
            if (IsPresent(source) && isOpen[source]) onAir_ = source;
        }
        isAirHeard_ = onAir_ >= 0 && IsPresent(onAir_) && IsSounding(onAir_);
        engine_->air.Process(true, isAirHeard_, 1);
    }

    CSilenceRule::Settings GetSettings() const {
        const auto toRow = [](int input) { return input <= kIn3 ? static_cast<InputRow>(input) : kInputOff; };
        return {.main = toRow(set_[E::kMain]),
                .backup = toRow(set_[E::kBackup]),
                .silenceLimitS = set_[E::kLimit],
                .returnAfterS = set_[E::kReturn],
                .mayStartMusic = set_[E::kAutoPlay] == E::kOn,
                .isPrimaryOn = set_[E::kPrimarySwitch] == E::kOn,
                .isSecondaryOn = set_[E::kMode] == E::kOn,
                .isStandby = set_[E::kMode] == E::kStandby,
                .isMusicOn = GetSetting(E::kMusic) == E::kOn};
    }

    void Tick() {
        CSilenceRule::Facts facts;
        for (int source = 0; source < kSourceCount; ++source) {
            (source <= kIn3 ? facts.rows[source] : facts.layers[source - kIn3]) = engine_->meters[source].Get();
        }
        facts.air = engine_->air.Get();
        const CSilenceRule::Decision decision =
            engine_->rule.OnSecond(GetSettings(), std::exchange(engine_->hands, {}), facts);
        engine_->decision = decision;
        const bool isMain = decision.state == CSilenceRule::kMain;
        engine_->row = isMain ? -1 : decision.row;
        if (!IsPresent(kPlayer) && decision.playsMusic) loadedStep_ = step_;
        if (decision.playsMusic ? GetSetting(E::kMusic) == E::kOff : isStandIn_) {  // as CSimplePlaybackNf has it
            isStandIn_ = decision.playsMusic;
            set_[E::kMusic] = isStandIn_ ? E::kOn : E::kOff;
        }
        if (decision.call != CSilenceRule::kNoCall) engine_->calledStep = step_;
        if (decision.call == CSilenceRule::kHurry) engine_->hurriedStep = step_;
        if (!decision.skipsTitle) return;
        if (conditions_[kPlayer] == E::kSilentTitle) conditions_[kPlayer] = E::kSounds;
        loadedStep_ = step_ + 3;
    }

    const int tickStep_;
    int step_ = -1;
    std::array<E::Condition, kSourceCount> conditions_{E::kSounds, E::kSounds, E::kSounds, E::kSounds,
                                                       E::kSounds, E::kSounds, E::kGone};
    std::array<int, E::kSettingCount> set_{kIn1, E::kNoInput, 10, 5, E::kOff, E::kOff, E::kOff, E::kOff};
    std::unique_ptr<Engine> engine_ = std::make_unique<Engine>();
    static constexpr std::array<int, kSourceCount> kFlowsAtStart{0, 0, 0, 85, 85, 0, 0};  // in steps
    std::array<int, kSourceCount> flowsIn_ = kFlowsAtStart;
    int loadedStep_ = 0;
    int onAir_ = kIn1;
    bool isStandIn_ = false, isAirHeard_ = false;
};
