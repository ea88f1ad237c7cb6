#include "corvex/input/SilenceRule.h"

#include <algorithm>
#include <utility>

namespace {

constexpr double kSwitchS = 0.2;  // what a cross-fade or the start of a title takes of the last second
constexpr double kProofS = 2;     // a stand-in that sounds for a moment only gives no new patience
constexpr double kTitleS = 16;    // of silence; hardly any music begins with more
constexpr double kHurryS = 2;     // before the time is over, a standby stream starts with what it has

constexpr std::array kOverlays{kNetwork, kMusic, kPrimaryStream, kSecondaryStream};  // from the top down

}  // namespace

void CSilenceRule::GoOn(const Settings& set) {
    settings_ = set;
    Enter(kSilent);
    airSilentS_ = set.silenceLimitS;
}

CSilenceRule::Decision CSilenceRule::OnSecond(const Settings& set, const Hands& byHand, const Facts& facts) {
    facts_ = facts;
    CountSilence();
    Obey(set, byHand);
    FollowOverlays(byHand);

    skipsTitle_ = false;
    if (state_ != kMain && HasProgrammeReturned()) {
        Enter(kMain);
        KeepSilentOff();
    }
    const bool isOn = settings_.silenceLimitS > 0;
    if (!IsReplaced() && !(isOn && isWatched_)) {
        Enter(kMain);
        airSilentS_ = sinceChoiceS_ = 0;
    } else if (isOn && IsTimeOver()) {
        FindSound();
    } else if (isOn && !IsProgramme(GetLayerOnAir()) &&
               (state_ == kPlayback || (state_ == kStream && !settings_.isPrimaryOn))) {
        TakeStandInBefore(state_, [this](const SourceSound& sound) { return HasReturned(sound); });
    }
    const double programmeSilentS = GetProgrammeSilentS();
    if (state_ == kMain && settings_.silenceLimitS > 0 && programmeSilentS >= settings_.silenceLimitS) {
        state_ = kSilent;
    }
    if (state_ == kSilent && HasStandIn()) state_ = kStream;  // it has stepped in for the primary one

    Decision decision{.state = state_,
                      .row = row_,
                      .playsMusic = state_ == kPlayback,
                      .skipsTitle = skipsTitle_,
                      .isProgrammeBack = state_ == kMain && HasProgrammeReturned(),
                      .call = CallStream(),
                      .silentS = std::max(programmeSilentS, airSilentS_)};
    for (const InputLayer layer : kOverlays) decision.isKeptOff[layer] = IsKeptOff(layer);
    return decision;
}

// --- Silence on the air ---

void CSilenceRule::CountSilence() {
    const bool isTrusted = state_ == kMain && !HasStandIn();
    const bool isSound = facts_.air.IsHeard() && (isTrusted || facts_.air.backS >= kProofS);
    airSilentS_ = isSound ? facts_.air.silentS : airSilentS_ + 1;
    sinceProgrammeS_ = isTrusted && facts_.air.IsHeard() ? facts_.air.silentS : sinceProgrammeS_ + 1;
    sinceChoiceS_ += 1;
    sinceTitleS_ += 1;
    if (isSound) titleLimitS_ = kProofS;
}

// For how long the source that is on the air has been silent, there or before.
double CSilenceRule::GetOwnSilentS() const {
    const InputLayer layer = GetLayerOnAir();
    if (layer == kRowLayer && row_ == kInputOff) return airSilentS_;
    const SourceSound& sound = layer == kRowLayer ? facts_.rows[row_] : facts_.overlays[layer];
    return std::min(sound.silentS, sinceChoiceS_);
}

bool CSilenceRule::IsTimeOver() const {
    const double ownS = GetOwnSilentS();
    return std::max(ownS, airSilentS_) + kSwitchS >= settings_.silenceLimitS &&
           std::max(ownS, facts_.air.silentS) >= SourceSound::kHeardS;
}

// --- What is wanted ---

void CSilenceRule::Obey(const Settings& set, const Hands& byHand) {
    const Settings before = std::exchange(settings_, set);
    if (set.backup == set.main) settings_.backup = kInputOff;
    const InputRow main = settings_.main;
    if (byHand.main) {
        ChooseMain();
    } else if (state_ == kMain) {
        if (main != before.main) sinceChoiceS_ = 0;
        row_ = main;
    } else if (state_ != kBackup) {
        row_ = main;
    }

    const bool isAllowed = state_ == kBackup ? row_ == settings_.backup : state_ != kPlayback || set.mayStartMusic;
    const bool isMusicEnded = state_ == kPlayback && byHand.overlays[kMusic] && !set.isMusicOn;
    isMusicRefused_ = (isMusicRefused_ || isMusicEnded) && !HasProgrammeReturned();
    if (isMusicEnded || (byHand.standIn && !(isAllowed && set.silenceLimitS > 0))) {
        GoOn(settings_);
    } else if (byHand.overlays[kMusic] && !set.isMusicOn) {
        airSilentS_ = sinceChoiceS_ = 0;  // he may be about to begin
    }
}

// The operator wants to hear it now, and not what covers it in silence.
void CSilenceRule::ChooseMain() {
    Enter(kMain);
    airSilentS_ = sinceChoiceS_ = 0;
    KeepSilentOff();
}

void CSilenceRule::KeepSilentOff() {
    for (const InputLayer layer : kOverlays) {
        const SourceSound& sound = facts_.overlays[layer];
        if (sound.isVisiting && sound.silentS > SourceSound::kLongestPauseS) isKeptOff_[layer] = true;
    }
}

void CSilenceRule::FollowOverlays(const Hands& byHand) {
    const bool isByHand = byHand.main || std::ranges::count(byHand.overlays, true) > 0;
    isWatched_ = HasProgramme() || (isWatched_ && !isByHand);
    for (const InputLayer layer : kOverlays) {
        const SourceSound& sound = facts_.overlays[layer];
        if (!IsThere(layer)) {
            isKeptOff_[layer] = MustProve(layer);
        } else if (HasReturned(sound)) {
            isKeptOff_[layer] = false;
        }
    }
}

// --- The programme ---

bool CSilenceRule::IsProgramme(int layer) const {
    switch (layer) {
        case kNetwork:
            return true;
        case kMusic:
            return settings_.isMusicOn;
        case kPrimaryStream:
            return settings_.isPrimaryOn;
        default:
            return settings_.isSecondaryOn;
    }
}

bool CSilenceRule::HasProgramme() const {
    return settings_.main != kInputOff || std::ranges::any_of(kOverlays, [this](InputLayer layer) {
               return IsProgramme(layer) && (layer != kNetwork || facts_.overlays[layer].isVisiting);
           });
}

double CSilenceRule::GetProgrammeSilentS() const {
    double silentS = std::min(sinceChoiceS_, sinceProgrammeS_);
    if (settings_.main != kInputOff) silentS = std::min(silentS, facts_.rows[settings_.main].silentS);
    for (const InputLayer layer : kOverlays) {
        if (IsProgramme(layer)) silentS = std::min(silentS, facts_.overlays[layer].silentS);
    }
    return silentS;
}

bool CSilenceRule::HasReturned(const SourceSound& sound) const {
    return sound.IsHeard() && sound.backS >= settings_.returnAfterS;
}

bool CSilenceRule::HasProgrammeReturned() const {
    return (settings_.main != kInputOff && HasReturned(facts_.rows[settings_.main])) ||
           std::ranges::any_of(kOverlays, [this](InputLayer layer) {
               return IsProgramme(layer) && HasReturned(facts_.overlays[layer]);
           });
}

// --- What is on the air ---

// For the rows it waits until it is called. For the primary stream it steps in by itself.
bool CSilenceRule::IsCalled() const {
    return state_ == kStream || (settings_.isPrimaryOn && (state_ == kMain || state_ == kSilent));
}

bool CSilenceRule::IsKeptOff(int layer) const {
    return isKeptOff_[layer] || (layer == kSecondaryStream && settings_.isStandby && !IsCalled());
}

bool CSilenceRule::IsThere(InputLayer layer) const {
    const SourceSound& sound = facts_.overlays[layer];
    return layer == kMusic ? sound.isPresent : sound.isVisiting;  // a sender may stutter
}

InputLayer CSilenceRule::GetLayerOnAir() const {
    for (const InputLayer layer : kOverlays) {
        if (IsThere(layer) && !IsKeptOff(layer)) return layer;
    }
    return kRowLayer;
}

bool CSilenceRule::IsReplaced() const {
    return state_ != kMain && state_ != kSilent;
}

// A standby stream steps in for the primary one before there is an alarm.
bool CSilenceRule::HasStandIn() const {
    return IsReplaced() || (settings_.isStandby && GetLayerOnAir() == kSecondaryStream);
}

// Called each second until the air sounds.
void CSilenceRule::FindSound() {
    const bool isMusicOnAir = GetLayerOnAir() == kMusic;
    const double titleSilentS = std::min(facts_.overlays[kMusic].silentS, sinceTitleS_);
    skipsTitle_ = isMusicOnAir && titleSilentS + kSwitchS >= titleLimitS_;
    if (skipsTitle_) {  // the next one may only begin with a longer silence
        sinceTitleS_ = 0;
        titleLimitS_ = std::min(2 * titleLimitS_, kTitleS);
    }
    if (skipsTitle_ || TakeProgramme()) return;
    if (TakeStandInBefore(kSilent, [](const SourceSound& sound) { return sound.IsHeard(); })) return;
    if (isMusicOnAir) return;  // one of its next titles may have sound
    Enter(kSilent);
}

bool CSilenceRule::TakeProgramme() {
    const State state = state_ == kMain ? kMain : kSilent;
    for (const InputLayer layer : kOverlays) {
        const SourceSound& sound = facts_.overlays[layer];
        if (IsProgramme(layer) && sound.isPresent && sound.IsHeard()) return Take(layer, state, settings_.main);
    }
    return facts_.rows[settings_.main].IsHeard() && Take(kRowLayer, state, settings_.main);
}

// The first that fits, of those that rank higher than this one.
template <class Fits>
bool CSilenceRule::TakeStandInBefore(State last, const Fits& fits) {
    if (fits(facts_.rows[settings_.backup])) return Take(kRowLayer, kBackup, settings_.backup);
    const SourceSound &stream = facts_.overlays[kSecondaryStream], &music = facts_.overlays[kMusic];
    if (last > kStream && settings_.isStandby && stream.isPresent && fits(stream)) {
        return Take(kSecondaryStream, kStream, settings_.main);
    }
    const bool mayPlay = settings_.mayStartMusic && !isMusicRefused_ && !IsProgramme(kMusic);
    return last > kPlayback && mayPlay && fits(music) && Take(kMusic, kPlayback, settings_.main);
}

bool CSilenceRule::Take(InputLayer layer, State state, InputRow row) {
    state_ = state;
    row_ = row;
    for (const InputLayer other : kOverlays) {
        isKeptOff_[other] = other != layer && (IsThere(other) || MustProve(other));
    }
    return true;
}

// Whether one that is away has to sound for a while before it displaces a stand-in. A network show is heard at once.
bool CSilenceRule::MustProve(InputLayer layer) const {
    const bool mayPlay = IsProgramme(layer) || (layer == kSecondaryStream && settings_.isStandby);
    return mayPlay && layer != kNetwork && HasStandIn();
}

void CSilenceRule::Enter(State state) {
    state_ = state;
    row_ = settings_.main;
}

CSilenceRule::Call CSilenceRule::CallStream() const {
    if (!settings_.isStandby) return kNoCall;
    const bool lacksPrimary =
        settings_.isPrimaryOn && (!facts_.overlays[kPrimaryStream].isPresent || IsKeptOff(kPrimaryStream));
    if (lacksPrimary || (state_ != kMain && state_ != kBackup)) return kHurry;
    const double silentS = std::max(GetOwnSilentS(), airSilentS_) + kSwitchS, limitS = settings_.silenceLimitS;
    if (limitS > 0 && silentS + kHurryS >= limitS) return kHurry;
    // In the second nearest to half the time: a stream that fills its buffer at once needs up to 3 s of the shortest.
    return (limitS > 0 && 2 * silentS + 1 >= limitS) || facts_.isPrimaryInTrouble ? kGetReady : kNoCall;
}
