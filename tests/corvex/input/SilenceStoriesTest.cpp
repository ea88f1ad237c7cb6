#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include <gtest/gtest.h>

#include "corvex/input/SilenceStation.h"

// Random stories of sources that fail and return while somebody changes the settings. What is heard is judged without
// looking at the rule. SILENCE_STORIES=1000000 tries more of them. A story that it prints can go into the table of
// SilenceRuleTest.cpp as it is.

namespace {

using E = SilenceEvent;

constexpr int kStepsPerS = CSilenceStation::kStepsPerS, kStoryS = 160;
constexpr double kStepS = 1.0 / kStepsPerS;

// Knows what sounds, what is allowed and what is on the air.
class CSilenceJudge {
public:
    explicit CSilenceJudge(const CSilenceStation& station) : station_(station) {}

    void Notice(const SilenceEvent& event) {
        if (event.what == kEngine && event.by == E::kItself) {
            patienceStep_ = changedStep_ = station_.GetStep();
            deathSteps_.push_back(changedStep_);
            for (Heard& heard : heard_) heard = {};
            for (const int input : {kIn1, kIn2, kIn3}) heard_[input].silentSteps = 0;  // as their meters
            return;
        }
        if (event.by == E::kItself) return;
        const bool isByHand = event.by == E::kHand;
        const bool isEnd = event.what == E::kMusic && event.value == E::kOff && GetState() == CSilenceRule::kPlayback;
        isMusicRefused_ |= isByHand && isEnd;
        changedStep_ = station_.GetStep();
        const bool isMusicEnded = event.what == E::kMusic && event.value == E::kOff;
        if (event.what == E::kLimit || (isByHand && (event.what == E::kMain || isMusicEnded))) {
            patienceStep_ = changedStep_;
        }
        constexpr int kSwitched[] = {-1, -1, -1, -1, kPlayer, kPrimary, kSecondary, kPlayer};
        const int source = kSwitched[event.what];
        if (source < 0) return;
        deathSteps_.push_back(changedStep_);  // music that begins in silence covers what would sound
    }

    // After each step: what went wrong, if anything.
    std::string Judge() {
        Listen();
        for (int source = 0; source < kSourceCount; ++source) {
            const bool isBack = heard_[source].forSteps > 0 && heard_[source].spanSteps >= Steps(E::kReturn);
            isMusicRefused_ &= !IsProgramme(source) || !isBack;
        }
        if (!IsWatched()) patienceStep_ = station_.GetStep();
        std::string fault = JudgeChange();
        if (fault.empty() && IsWatched()) fault = JudgeSilence();
        if (fault.empty() && IsWatched()) fault = JudgeMusic();
        if (fault.empty() && IsWatched()) fault = JudgeProgramme();
        return fault;
    }

private:
    struct Heard {
        int forSteps = 0, silentSteps = 1000, allowedSteps = 0;
        int spanSteps = 0;  // with pauses below 1 s, since one above 2 s
        int absentSteps = 1000, lastAbsenceSteps = 1000;
        bool isNew = false;  // was away before, and has been heard from its first sound on
    };

    CSilenceRule::State GetState() const { return station_.GetDecision().state; }
    int Steps(E::Setting time) const { return station_.GetSetting(time) * kStepsPerS; }

    bool IsAllowed(int source) const {
        switch (source) {
            case kPlayer:
                return station_.GetSetting(E::kMusic) == E::kOn ||
                       (station_.GetSetting(E::kAutoPlay) == E::kOn && !isMusicRefused_);
            case kSecondary:
            case kPrimary:
            case kSender:
                return station_.IsPresent(source);
            default:
                return station_.GetSetting(E::kMain) == source || station_.GetSetting(E::kBackup) == source;
        }
    }
    bool IsProgramme(int source) const {
        if (source == kPlayer) return station_.GetSetting(E::kMusic) == E::kOn;
        return source == kSender || source == kPrimary || (source <= kIn3 && source == station_.GetSetting(E::kMain)) ||
               (source == kSecondary && station_.GetSetting(E::kMode) == E::kOn);
    }
    bool IsWatched() const {
        const bool hasProgramme = station_.GetSetting(E::kMain) <= kIn3 ||
                                  station_.GetSetting(E::kPrimarySwitch) == E::kOn ||
                                  station_.GetSetting(E::kMode) == E::kOn;
        return station_.GetSetting(E::kLimit) > 0 && hasProgramme;
    }

    void Listen() {
        silentSteps_ = station_.IsAirHeard() ? 0 : silentSteps_ + 1;
        if (station_.IsNextTitleSilent()) deathSteps_.push_back(station_.GetStep());
        for (int source = 0; source < kSourceCount; ++source) {
            const bool isReady = source == kPlayer && station_.IsPlayerReady();
            const bool isHeard = (isReady || station_.IsPresent(source)) && station_.IsSounding(source);
            Heard& heard = heard_[source];
            if (!isHeard && heard.forSteps > 0) deathSteps_.push_back(station_.GetStep());
            if (!isHeard && heard.silentSteps == 1) heard.isNew = false;  // it comes on the air a step late
            if (isHeard) heard.spanSteps += 1 + (heard.silentSteps < kStepsPerS ? heard.silentSteps : 0);
            heard.forSteps = isHeard ? heard.forSteps + 1 : 0;
            heard.silentSteps = isHeard ? 0 : heard.silentSteps + 1;
            if (heard.silentSteps > 2 * kStepsPerS) heard.spanSteps = 0;
            heard.allowedSteps = IsAllowed(source) ? heard.allowedSteps + 1 : 0;
            if (heard.absentSteps >= 2 * kStepsPerS) heard.isNew = true;
            if (heard.absentSteps > 0) heard.lastAbsenceSteps = heard.absentSteps;
            heard.absentSteps = station_.IsPresent(source) ? 0 : heard.absentSteps + 1;
        }
    }

    // A source that dies in the very second in which it could be taken costs one more.
    std::string JudgeSilence() const {
        const int waited = std::min(silentSteps_, station_.GetStep() - patienceStep_) - Steps(E::kLimit);
        if (waited <= kStepsPerS) return "";
        const int since = station_.GetStep() - waited - kStepsPerS;
        const auto deaths = std::ranges::count_if(deathSteps_, [&](int step) { return step >= since; });
        const int slack = (1 + static_cast<int>(deaths)) * kStepsPerS + 2;
        for (int source = 0; source < kSourceCount; ++source) {
            if (waited > slack && std::min(heard_[source].forSteps, heard_[source].allowedSteps) > slack) {
                return FormatString("%.1f s of silence, while %s sounds", silentSteps_ * kStepS, E::kSources[source]);
            }
        }
        return "";
    }

    // Each title may need its time, and the first one that of a whole silence before.
    std::string JudgeMusic() {
        constexpr int kLongestSteps = 22 * kStepsPerS;
        const int source = station_.GetSourceOnAir();
        const bool isBeginning = source == kPlayer && station_.BeginsLate(source) && !station_.IsAirHeard();
        beginningSteps_ = isBeginning ? beginningSteps_ + 1 : 0;
        return beginningSteps_ > Steps(E::kLimit) + kLongestSteps ? "music is never heard" : "";
    }

    // Nothing displaces what sounds, but for the operator, a show, and what has proved itself.
    std::string JudgeChange() {
        const int before = std::exchange(onAir_, station_.GetSourceOnAir()), step = station_.GetStep();
        Heard nobody;
        Heard& heard = onAir_ < 0 ? nobody : heard_[onAir_];
        const bool isShow = onAir_ == kSender && heard.isNew;
        if (heard.forSteps > 0) heard.isNew = false;
        const int heardSteps = step - std::exchange(onAirStep_, onAir_ == before ? onAirStep_ : step);
        if (onAir_ == before || before < 0 || heard_[before].forSteps < kStepsPerS || !IsAllowed(before)) return "";
        // When nothing stands in, or T is off, covers are heard as they come.
        if (GetState() == CSilenceRule::kSilent || station_.GetSetting(E::kLimit) == 0) return "";
        if (isShow || std::min(heardSteps, step - changedStep_) <= 2 * kStepsPerS + 1) return "";
        const bool wasStandIn = !IsProgramme(before), isStandIn = onAir_ < 0 || !IsProgramme(onAir_);
        const bool stepsIn = onAir_ == kSecondary && station_.GetSetting(E::kPrimarySwitch) == E::kOn;
        const bool hasProof = heard.spanSteps >= Steps(E::kReturn);
        const bool hasDied = std::ranges::any_of(deathSteps_, [&](int death) { return death >= step - kStepsPerS; });
        if (wasStandIn ? hasProof || hasDied : (!isStandIn || stepsIn)) return "";
        return FormatString("%s gives way to %s, which has sounded for %.1f s", E::kSources[before],
                            onAir_ < 0 ? "nothing" : E::kSources[onAir_], heard.spanSteps * kStepS);
    }

    // A show is heard from its first sound, the studio at once after it, and the alarm tells the truth.
    std::string JudgeProgramme() {
        const int main = station_.GetSetting(E::kMain);
        // The rule sees within a second that a silent one has gone.
        const bool isSurelyNew = heard_[kSender].isNew && heard_[kSender].lastAbsenceSteps > 3 * kStepsPerS;
        const bool isShow = isSurelyNew && heard_[kSender].forSteps > 2;
        if (isShow && onAir_ != kSender) return "a show is not heard";
        bool isCovered = false, isHeard = false;
        for (const int source : {kSender, kPlayer, kPrimary, kSecondary}) {
            isCovered |= station_.IsPresent(source) && (source != kPlayer || IsProgramme(source));
        }
        const int alarmSteps = Steps(E::kLimit) + 3 * kStepsPerS + 2;  // one that stutters isn't away at once
        for (int source = 0; source < kSourceCount; ++source) {
            isHeard |= IsProgramme(source) && heard_[source].silentSteps <= alarmSteps;
        }
        const int settled = station_.GetStep() - changedStep_;
        const bool isMain = GetState() == CSilenceRule::kMain;
        const bool isStandIn = onAir_ >= 0 && !IsProgramme(onAir_) && station_.IsAirHeard();
        unnamedSteps_ = isStandIn && GetState() == CSilenceRule::kSilent ? unnamedSteps_ + 1 : 0;
        if (unnamedSteps_ > 3 * kStepsPerS + 1) return "the state is Silence while something stands in";
        if (main <= kIn3 && !isHeard && settled > alarmSteps && isMain) return "no alarm";
        if (main > kIn3 || std::min(heard_[main].forSteps, settled) < Steps(E::kReturn) + kStepsPerS + 2) return "";
        if (!isMain) return "a false alarm";
        return isCovered || onAir_ == main ? "" : "the studio is back, but not heard";
    }

    const CSilenceStation& station_;
    std::array<Heard, kSourceCount> heard_;
    std::vector<int> deathSteps_;
    int silentSteps_ = 0, patienceStep_ = 0, changedStep_ = 0;
    int onAir_ = kIn1, onAirStep_ = 0, unnamedSteps_ = 0, beginningSteps_ = 0;
    bool isMusicRefused_ = false;
};

SilenceStory Invent(std::mt19937& random) {
    const auto pick = [&](int count) { return static_cast<int>(random() % count); };
    constexpr int kLimits[] = {5, 5, 10, 15, 30, 0}, kReturns[] = {1, 2, 5, 10, 30};
    SilenceStory story;
    const auto change = [&](int atS, E::By by, int setting) {
        const int value = setting <= E::kBackup   ? pick(4)
                          : setting == E::kLimit  ? kLimits[pick(std::size(kLimits))]
                          : setting == E::kReturn ? kReturns[pick(std::size(kReturns))]
                          : setting == E::kMode   ? pick(3)
                                                  : pick(2);
        story.push_back({atS, by, setting, value});
    };
    const auto add = [&](int atS) {
        if (atS > 0 && pick(12) == 0) return story.push_back({atS, E::kItself, kEngine, E::kRestart});
        if (pick(3) > 0) {
            const int source = pick(kSourceCount), condition = pick(E::kConditionCount);
            const bool isSteady = condition != E::kClicks && condition != E::kStutters;  // as music is
            return story.push_back({atS, E::kItself, source, source != kPlayer || isSteady ? condition : E::kSounds});
        }
        if (pick(4) > 0) return change(atS, pick(2) == 0 ? E::kHand : E::kScript, pick(E::kSettingCount));
        for (int setting = 0; setting < E::kSettingCount; ++setting) change(atS, E::kScript, setting);  // a preset
    };
    static const SilenceStory kRescue = ReadSilenceStory("backup in2, auto-play on, secondary standby, 10 in1 gone");
    std::ranges::copy_if(kRescue, std::back_inserter(story), [&](const SilenceEvent&) { return pick(2) == 0; });
    for (int i = pick(6); i > 0; --i) add(0);
    for (int i = 1 + pick(10); i > 0; --i) add(1 + pick(100));
    std::ranges::stable_sort(story, {}, &E::atS);
    return story;
}

// What went wrong, if anything.
std::string PlayStory(const SilenceStory& story, int tickStep) {
    CSilenceStation station(tickStep);
    CSilenceJudge judge(station);
    auto next = story.begin();
    for (int step = 0; step < kStoryS * kStepsPerS; ++step) {
        for (; next != story.end() && next->atS * kStepsPerS <= step; ++next) {
            if (station.Happen(*next)) judge.Notice(*next);
        }
        station.PlayStep();
        const std::string fault = judge.Judge();
        if (!fault.empty()) return FormatString("%.1f s: %s", step * kStepS, fault.c_str());
    }
    return "";
}

// Without whatever doesn't matter.
SilenceStory Shorten(SilenceStory story, int tickStep) {
    for (size_t i = 0; i < story.size();) {
        SilenceStory shorter = story;
        shorter.erase(shorter.begin() + static_cast<std::ptrdiff_t>(i));
        if (PlayStory(shorter, tickStep).empty()) {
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
    SilenceStory shortest;
    int faults = 0, shortestTickStep = 0;
    for (int i = 0; i < count && faults < 200; ++i) {
        const SilenceStory story = Invent(random);
        const int tickStep = i % kStepsPerS;
        if (PlayStory(story, tickStep).empty()) continue;
        ++faults;
        const SilenceStory shorter = Shorten(story, tickStep);
        if (!shortest.empty() && shorter.size() >= shortest.size()) continue;
        shortest = shorter;
        shortestTickStep = tickStep;
    }
    EXPECT_EQ(faults, 0) << PlayStory(shortest, shortestTickStep) << "\n"
                         << TellSilenceStory(shortest) << "\nThe rule is asked at x." << shortestTickStep << " s";
}
