#include <algorithm>
#include <array>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "corvex/input/SilenceRule.h"
#include "nfcommonlib/text/StringHelpers.h"

// Random stories of sources that fail and return while the operator, presets and dayparts change the settings, played
// through the silence rule in tenths of a second. What is heard is judged without looking at the rule.
// SILENCE_STORIES=1000000 tries more of them.

namespace {

constexpr int kStepsPerS = 10;
constexpr double kStepS = 1.0 / kStepsPerS;

enum Who : int { kIn1, kIn2, kIn3, kSecondary, kPrimary, kPlayer, kSender, kWhoCount };
constexpr const char* kNames[] = {"input 1", "input 2", "input 3", "secondary", "primary", "music", "sender"};

enum Condition : int { kGone, kMute, kSounds, kClicks, kStutters, kSilentTitle, kConditionCount };
constexpr const char* kConditions[] = {"gone", "silent", "sounds", "clicks", "stutters", "silent inside its title"};

enum Setting : int {
    kMainIs,
    kBackupIs,
    kLimitIs,
    kReturnIs,
    kAutoPlay,
    kPrimarySwitch,
    kMode,
    kMusicSwitch,
    kSettings
};
constexpr const char* kSettingNames[] = {"main",      "backup",  "silence time",   "return after",
                                         "auto play", "primary", "secondary mode", "music"};
constexpr int kOff = 0, kOn = 1, kStandby = 2;

struct Event {
    int atS = 0;
    int who = 0;  // of Who; or a setting, behind them
    int value = 0;
    bool byHand = true;  // or by a preset or daypart
};
using Story = std::vector<Event>;

std::string Tell(const Story& story) {
    std::string text;
    for (const Event& event : story) {
        if (event.who < kWhoCount) {
            text += FormatString("  %i s: %s %s\n", event.atS, kNames[event.who], kConditions[event.value]);
        } else {
            text += FormatString("  %i s: %s sets %s to %i\n", event.atS, event.byHand ? "the operator" : "a preset",
                                 kSettingNames[event.who - kWhoCount], event.value);
        }
    }
    return text;
}

class CStation {
public:
    explicit CStation(int tickStep) : tickStep_(tickStep) {
        for (CSourceMeter& meter : meters_) meter.Init(kStepsPerS);
        for (const int row : {kIn1, kIn2, kIn3}) meters_[row].BeginAnew();
        air_.BeginAnew();
        air_.Init(kStepsPerS);
    }

    // What went wrong, if anything.
    std::string Play(const Story& story, int lengthS) {
        size_t next = 0;
        for (step_ = 0; step_ < lengthS * kStepsPerS; ++step_) {
            for (; next < story.size() && story[next].atS * kStepsPerS <= step_; ++next) Happen(story[next]);
            Sound();
            if (step_ % kStepsPerS == tickStep_) Tick();
            const std::string fault = Judge();
            if (!fault.empty()) return FormatString("%.1f s: %s", step_ * kStepS, fault.c_str());
        }
        return "";
    }

private:
    struct Heard {
        int forSteps = 0, silentSteps = 1000, allowedSteps = 0;
        int spanSteps = 0;  // since a pause above 2 s
        int absentSteps = 1000;
        bool isNew = false;      // was away before, and has been heard from its first sound on
        bool isAwaited = false;  // the operator has just switched it on
    };

    void Happen(const Event& event) {
        if (event.who < kWhoCount) {
            conditions_[event.who] = static_cast<Condition>(event.value);
            return;
        }
        const int setting = event.who - kWhoCount;
        const bool isForeign = !event.byHand;
        if (setting == kMusicSwitch && isForeign && isStandIn_) {  // as CCorvexInternalPlayback has it
            if (event.value == kOn) isStandIn_ = false;
            return;
        }
        if (set_[setting] == event.value) return;
        const bool isStream = setting == kPrimarySwitch || setting == kMode;
        if (isStream) {  // as CCorvexInput has it
            const bool isOnAir = onAir_ == (setting == kMode ? kSecondary : kPrimary);
            const bool mustStay = isForeign && event.value == kOff && isOnAir;
            kept_[setting] = mustStay && decision_.state != CSilenceRule::kMain ? GetMode(setting) : -1;
        }
        if (setting == kMusicSwitch) isStandIn_ = false;
        if (setting == kMusicSwitch) isRefused_ = event.byHand && event.value == kOff;
        set_[setting] = event.value;
        changedStep_ = step_;
        if (setting == kLimitIs || (setting == kMainIs && event.byHand)) patienceStep_ = step_;
        bool nobody = false;
        bool* const hands[] = {&hands_.main,
                               &hands_.backup,
                               &hands_.silenceLimit,
                               &nobody,
                               &hands_.mayStartMusic,
                               &hands_.overlays[kPrimaryStream],
                               &hands_.overlays[kSecondaryStream],
                               &hands_.overlays[kMusic]};
        *hands[setting] = event.byHand;
        if (!event.byHand) return;
        if (setting == kMainIs) row_ = -1;
        constexpr int kSwitched[] = {-1, -1, -1, -1, -1, kPrimary, kSecondary, kPlayer};
        if (kSwitched[setting] >= 0) heard_[kSwitched[setting]].isAwaited = event.value == kOn;
    }

    int GetMode(int setting) const { return kept_[setting] >= 0 ? kept_[setting] : set_[setting]; }

    bool IsConnecting(int who) const {
        const int mode = GetMode(who == kPrimary ? kPrimarySwitch : kMode);
        return conditions_[who] != kGone &&
               (mode == kOn || (mode == kStandby && step_ - calledStep_ < 10 * kStepsPerS));
    }
    bool IsPresent(int who) const {
        if (who == kPrimary || who == kSecondary) return connectingSteps_[who] > 15;
        return conditions_[who] != kGone && (who != kPlayer || set_[kMusicSwitch] == kOn);
    }
    bool IsSounding(int who) const {
        switch (conditions_[who]) {
            case kSounds:
                return who != kPlayer || step_ >= loadedStep_;
            case kClicks:
                return step_ % 37 < 2;
            case kStutters:
                return step_ % 26 < 13;
            default:
                return false;
        }
    }
    bool IsPlayerReady() const { return conditions_[kPlayer] != kGone && step_ >= loadedStep_; }

    // One step of the audio thread.
    void Sound() {
        for (const int who : {kPrimary, kSecondary}) {
            connectingSteps_[who] = IsConnecting(who) ? connectingSteps_[who] + 1 : 0;
        }
        for (int who = 0; who < kWhoCount; ++who) {
            const bool isPresent = IsPresent(who), isHeard = isPresent && IsSounding(who);
            const SourceSound sound = meters_[who].Get();
            isOpen_[who] = who <= kIn3 || ((who == kPlayer || sound.isVisiting) &&
                                           sound.GetNextVisit() > decision_.visitsKeptOff[who - kIn3]);
            meters_[who].Process(isPresent, isHeard || (who == kPlayer && !isPresent && IsPlayerReady()), 1);
        }
        const int row = row_ < 0 ? set_[kMainIs] : row_;
        before_ = onAir_;
        onAir_ = row <= kIn3 ? row : -1;
        for (int who = kSecondary; who < kWhoCount; ++who) {
            if (IsPresent(who) && isOpen_[who]) onAir_ = who;
        }
        isAirHeard_ = onAir_ >= 0 && IsPresent(onAir_) && IsSounding(onAir_);
        air_.Process(true, isAirHeard_, 1);
    }

    static InputRow ToRow(int who) { return who <= kIn3 ? static_cast<InputRow>(who) : kInputOff; }

    void Tick() {
        CSilenceRule::Facts facts;
        for (int who = 0; who < kWhoCount; ++who) {
            (who <= kIn3 ? facts.rows[who] : facts.overlays[who - kIn3]) = meters_[who].Get();
        }
        facts.air = air_.Get();
        facts.isMusicReady = IsPlayerReady();
        const bool isOn = set_[kMusicSwitch] == kOn;
        decision_ = rule_.OnSecond({.main = ToRow(set_[kMainIs]),
                                    .backup = ToRow(set_[kBackupIs]),
                                    .silenceLimitS = set_[kLimitIs],
                                    .returnAfterS = set_[kReturnIs],
                                    .mayStartMusic = set_[kAutoPlay] == kOn,
                                    .isPrimaryOn = set_[kPrimarySwitch] == kOn,
                                    .isSecondaryOn = set_[kMode] == kOn,
                                    .isStandby = GetMode(kMode) == kStandby,
                                    .isMusicOn = isOn,
                                    .isMusicStandIn = isOn && isStandIn_},
                                   std::exchange(hands_, {}), facts);
        row_ = decision_.state == CSilenceRule::kMain ? -1 : decision_.row;
        if (decision_.state == CSilenceRule::kMain || onAir_ != kPrimary) kept_[kPrimarySwitch] = -1;
        if (decision_.state == CSilenceRule::kMain || onAir_ != kSecondary) kept_[kMode] = -1;
        if (isStandIn_ != decision_.playsMusic) set_[kMusicSwitch] = decision_.playsMusic ? kOn : kOff;
        isStandIn_ = decision_.playsMusic;
        if (decision_.call != CSilenceRule::kNoCall) calledStep_ = step_;
        if (decision_.skipsTitle) {
            if (conditions_[kPlayer] == kSilentTitle) conditions_[kPlayer] = kSounds;
            loadedStep_ = step_ + 3;
            if (conditions_[kPlayer] != kSounds) deathSteps_.push_back(step_ + 3);  // the next title is as silent
        }
    }

    // --- The judge: knows what sounds, what is allowed and what is on the air, and nothing of the rule ---

    bool IsAllowed(int who) const {
        switch (who) {
            case kPlayer:
                return set_[kMusicSwitch] == kOn || (set_[kAutoPlay] == kOn && !isRefused_);
            case kSecondary:
            case kPrimary:
            case kSender:
                return IsPresent(who);
            default:
                return set_[kMainIs] == who || set_[kBackupIs] == who;
        }
    }
    bool IsProgramme(int who) const {
        if (who == kPlayer) return set_[kMusicSwitch] == kOn && !isStandIn_;
        return who == kSender || who == kPrimary || who == set_[kMainIs] ||
               (who == kSecondary && GetMode(kMode) == kOn);
    }

    void Listen() {
        silentSteps_ = isAirHeard_ ? 0 : silentSteps_ + 1;
        for (int who = 0; who < kWhoCount; ++who) {
            const bool isReady = who == kPlayer && IsPlayerReady();
            const bool isHeard = (isReady || IsPresent(who)) && IsSounding(who);
            Heard& heard = heard_[who];
            if (!isHeard && heard.forSteps > 0) deathSteps_.push_back(step_);
            if (!isHeard && heard.silentSteps == 1) heard.isNew = false;  // it comes on the air a step late
            if (isHeard) heard.spanSteps += 1 + (heard.silentSteps <= 2 * kStepsPerS ? heard.silentSteps : 0);
            heard.forSteps = isHeard ? heard.forSteps + 1 : 0;
            heard.silentSteps = isHeard ? 0 : heard.silentSteps + 1;
            if (heard.silentSteps > 2 * kStepsPerS) heard.spanSteps = 0;
            heard.allowedSteps = IsAllowed(who) ? heard.allowedSteps + 1 : 0;
            if (heard.absentSteps >= 2 * kStepsPerS) heard.isNew = true;
            heard.absentSteps = IsPresent(who) ? 0 : heard.absentSteps + 1;
        }
    }

    std::string Judge() {
        Listen();
        for (int who = 0; who < kWhoCount; ++who) {
            isRefused_ &= !IsProgramme(who) || heard_[who].spanSteps < set_[kReturnIs] * kStepsPerS;
        }
        if (!IsWatched()) patienceStep_ = step_;
        std::string fault = JudgeChange();
        if (fault.empty() && IsWatched()) fault = JudgeSilence();
        if (fault.empty() && IsWatched()) fault = JudgeProgramme();
        return fault;
    }

    bool IsWatched() const {
        const bool hasProgramme = set_[kMainIs] <= kIn3 || set_[kPrimarySwitch] == kOn || set_[kMode] == kOn;
        return set_[kLimitIs] > 0 && hasProgramme;
    }

    std::string JudgeSilence() const {
        const int waited = std::min(silentSteps_, step_ - patienceStep_) - set_[kLimitIs] * kStepsPerS;
        if (waited <= kStepsPerS) return "";
        for (int who = 0; who < kWhoCount; ++who) {
            const int available = std::min(heard_[who].forSteps, heard_[who].allowedSteps);
            const int since = step_ - std::max(available, kStepsPerS);
            const auto deaths = std::ranges::count_if(deathSteps_, [&](int step) { return step >= since; });
            const int slack = (1 + static_cast<int>(deaths)) * kStepsPerS + 2;
            if (waited > slack && available > slack) {
                return FormatString("%.1f s of silence, while %s sounds", silentSteps_ * kStepS, kNames[who]);
            }
        }
        return "";
    }

    // Nothing displaces what sounds, but for the operator, a show, and what has proved itself.
    std::string JudgeChange() {
        Heard nobody;
        Heard& heard = onAir_ < 0 ? nobody : heard_[onAir_];
        const bool isShow = onAir_ == kSender && heard.isNew, isAwaited = heard.isAwaited;
        if (heard.forSteps > 0) heard.isNew = heard.isAwaited = false;
        const int heardSteps = step_ - std::exchange(onAirStep_, onAir_ == before_ ? onAirStep_ : step_);
        if (onAir_ == before_ || before_ < 0 || heard_[before_].forSteps < 2 || !IsAllowed(before_)) return "";
        if (isShow || isAwaited || std::min(heardSteps, step_ - changedStep_) <= kStepsPerS + 1) return "";
        const bool wasStandIn = !IsProgramme(before_), isStandIn = onAir_ < 0 || !IsProgramme(onAir_);
        const bool stepsIn = onAir_ == kSecondary && GetMode(kPrimarySwitch) == kOn;
        const bool hasProof = heard.spanSteps >= set_[kReturnIs] * kStepsPerS;
        if (wasStandIn ? hasProof : (!isStandIn || stepsIn)) return "";
        return FormatString("%s gives way to %s, which has sounded for %.1f s", kNames[before_],
                            onAir_ < 0 ? "nothing" : kNames[onAir_], heard.spanSteps * kStepS);
    }

    // A show is heard from its first sound, the studio at once after it, and the alarm tells the truth.
    std::string JudgeProgramme() const {
        const int main = set_[kMainIs];
        const bool isShow = heard_[kSender].isNew && heard_[kSender].forSteps > 2;
        if (isShow && onAir_ != kSender) return "a show is not heard";
        bool isCovered = false, isHeard = false;
        for (const int who : {kSender, kPlayer, kPrimary, kSecondary})
            isCovered |= IsPresent(who) && !(who == kPlayer && isStandIn_);
        for (int who = 0; who < kWhoCount; ++who) {
            isHeard |= IsProgramme(who) && heard_[who].silentSteps <= (set_[kLimitIs] + 1) * kStepsPerS + 2;
        }
        const int settled = step_ - changedStep_;
        if (main <= kIn3 && !isHeard && settled > (set_[kLimitIs] + 1) * kStepsPerS + 2 &&
            decision_.state == CSilenceRule::kMain) {
            return "no alarm";
        }
        const int provenSteps = (set_[kReturnIs] + 1) * kStepsPerS + 2;
        if (main > kIn3 || std::min({heard_[main].forSteps, settled}) < provenSteps) return "";
        if (decision_.state != CSilenceRule::kMain) return "a false alarm";
        return isCovered || onAir_ == main ? "" : "the studio is back, but not heard";
    }

    const int tickStep_;
    int step_ = 0;
    std::array<Condition, kWhoCount> conditions_{kSounds, kSounds, kSounds, kSounds, kSounds, kSounds, kGone};
    std::array<int, kSettings> set_{kIn1, kSender, 15, 5, kOff, kOff, kOff, kOff};  // a backup that is no row: none
    std::array<int, kSettings> kept_{-1, -1, -1, -1, -1, -1, -1, -1};
    CSilenceRule::Hands hands_;
    CSilenceRule rule_;
    CSilenceRule::Decision decision_{};
    std::array<CSourceMeter, kWhoCount> meters_;
    CSourceMeter air_;
    std::array<bool, kWhoCount> isOpen_{};
    std::array<int, kWhoCount> connectingSteps_{};
    bool isStandIn_ = false, isAirHeard_ = false;
    int row_ = -1, onAir_ = 0, before_ = 0;
    int calledStep_ = -1000, loadedStep_ = 0;

    std::array<Heard, kWhoCount> heard_;
    std::vector<int> deathSteps_;
    int silentSteps_ = 0, patienceStep_ = 0, onAirStep_ = 0, changedStep_ = 0;
    bool isRefused_ = false;
};

Story Invent(std::mt19937& random) {
    const auto pick = [&](int count) { return static_cast<int>(random() % count); };
    constexpr int kLimits[] = {5, 5, 10, 15, 30, 0}, kReturns[] = {1, 2, 5, 10, 30};
    Story story;
    const auto add = [&](int atS) {
        const int who = pick(kWhoCount), condition = pick(kConditionCount);
        const bool isSteady = condition != kClicks && condition != kStutters;  // as music is
        if (pick(3) > 0) return story.push_back({atS, who, who != kPlayer || isSteady ? condition : int{kSounds}});
        const int setting = pick(kSettings);
        const int value = setting <= kBackupIs   ? pick(4)
                          : setting == kLimitIs  ? kLimits[pick(std::size(kLimits))]
                          : setting == kReturnIs ? kReturns[pick(std::size(kReturns))]
                          : setting == kMode     ? pick(3)
                                                 : pick(2);
        story.push_back({atS, kWhoCount + setting, value, pick(2) == 0});
    };
    for (int i = pick(6); i > 0; --i) add(0);
    for (int i = 1 + pick(10); i > 0; --i) add(1 + pick(100));
    std::ranges::stable_sort(story, {}, &Event::atS);
    return story;
}

std::string PlayStory(const Story& story) {
    return CStation(story.size() % kStepsPerS).Play(story, 160);
}

// Without whatever doesn't matter.
Story Shorten(Story story) {
    for (size_t i = 0; i < story.size();) {
        Story shorter = story;
        shorter.erase(shorter.begin() + i);
        if (PlayStory(shorter).empty()) {
            ++i;
        } else {
            story = shorter;
            i = 0;
        }
    }
    return story;
}

}  // namespace

TEST(SilenceStories, AsLongAsAnythingSoundsTheAirIsSilentForTheSetTimeAtMost) {
    const char* const wish = std::getenv("SILENCE_STORIES");
    const int count = wish ? std::atoi(wish) : 500;
    std::mt19937 random(wish ? std::random_device()() : 1);
    Story shortest;
    int faults = 0;
    for (int i = 0; i < count && faults < 200; ++i) {
        const Story story = Invent(random);
        if (PlayStory(story).empty()) continue;
        ++faults;
        const Story shorter = Shorten(story);
        if (shortest.empty() || shorter.size() < shortest.size()) shortest = shorter;
    }
    EXPECT_EQ(faults, 0) << PlayStory(shortest) << "\n" << Tell(shortest);
}
