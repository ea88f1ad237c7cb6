#include "corvex/input/SilenceRule.h"

#include <algorithm>

namespace {

constexpr double kSwitchS = 0.2;  // what a cross-fade or the start of a title takes of the last second
constexpr double kProofS = 2;     // a stand-in that sounds for a moment only gives no new patience
constexpr double kTitleS = 16;    // of silence; hardly any music begins with more
constexpr double kHurryS = 2;     // before the time is over, a standby stream starts with what it has

constexpr std::array kLayers{kNetwork, kMusic, kPrimaryStream, kSecondaryStream, kRowLayer};  // from the top down

}  // namespace

void CSilenceRule::GoOn(int silenceLimitS) {
    state_ = kSilent;
    airSilentS_ = silenceLimitS;
}

CSilenceRule::Decision CSilenceRule::OnSecond(const Settings& set, const Hands& byHand, const Facts& facts) {
    if (set.main != settings_.main && state_ == kMain) sinceChoiceS_ = 0;
    settings_ = set;
    if (set.backup == set.main) settings_.backup = kInputOff;
    facts_ = facts;
    facts_.layers[kRowLayer] = facts.rows[set.main];
    CountSilence();
    Obey(byHand);
    FollowLayers();

    if (state_ != kMain && HasProgrammeReturned()) ReturnToMain();
    skipsTitle_ = false;
    const bool isOn = set.silenceLimitS > 0;
    if (!IsReplaced() && !(isOn && isWatched_)) {
        state_ = kMain;
        airSilentS_ = programmeSilentS_ = sinceChoiceS_ = 0;
    } else if (isOn && IsTimeOver()) {
        FindSound();
    } else if (isOn && !IsProgramme(GetLayerOnAir()) &&
               (state_ == kPlayback || (state_ == kStream && !settings_.isPrimaryOn))) {
        (void)TakeStandInBefore(state_, settings_.returnAfterS);
    }
    if (state_ == kMain && isOn && programmeSilentS_ >= set.silenceLimitS) state_ = kSilent;
    if (state_ == kSilent && HasStandIn()) state_ = kStream;  // it has stepped in for the primary one

    Decision decision{.state = state_,
                      .row = state_ == kBackup ? backupOnAir_ : set.main,
                      .playsMusic = state_ == kPlayback,
                      .skipsTitle = skipsTitle_,
                      .isProgrammeBack = state_ == kMain && HasProgrammeReturned(),
                      .call = CallStream(),
                      .silentS = std::max(programmeSilentS_, airSilentS_)};
    for (const InputLayer layer : kLayers) decision.isKeptOff[layer] = IsKeptOff(layer);
    return decision;
}

// --- Silence ---

void CSilenceRule::CountSilence() {
    sinceChoiceS_ += 1;
    const bool isTrusted = state_ == kMain && !HasStandIn();
    const bool isSound = facts_.air.IsHeard() && (isTrusted || facts_.air.backS >= kProofS);
    // An input that has been silent below a show gets no more time when that ends.
    const bool isInputOnAir = GetLayerOnAir() == kRowLayer && state_ != kBackup && settings_.main != kInputOff;
    const double inputSilentS = isInputOnAir ? std::min(facts_.layers[kRowLayer].silentS, sinceChoiceS_) : 0;
    airSilentS_ = isSound ? facts_.air.silentS : std::max(airSilentS_ + 1, inputSilentS);
    programmeSilentS_ = isTrusted && facts_.air.IsHeard() ? facts_.air.silentS : programmeSilentS_ + 1;
    for (const InputLayer layer : kLayers) {
        if (IsProgramme(layer)) programmeSilentS_ = std::min(programmeSilentS_, facts_.layers[layer].silentS);
    }
    sinceTitleS_ += 1;
    if (isSound) titleLimitS_ = kProofS;
}

bool CSilenceRule::IsTimeOver() const {
    return airSilentS_ + kSwitchS >= settings_.silenceLimitS && (state_ == kSilent || !facts_.air.IsHeard());
}

// --- What is wanted ---

void CSilenceRule::Obey(const Hands& byHand) {
    const bool isByHand = byHand.main || std::ranges::count(byHand.overlays, true) > 0;
    isWatched_ = std::ranges::any_of(kLayers, [this](InputLayer layer) { return IsProgramme(layer); }) ||
                 (isWatched_ && !isByHand);
    if (byHand.main) {
        ReturnToMain();
        airSilentS_ = programmeSilentS_ = sinceChoiceS_ = 0;
    }
    if (byHand.overlays[kMusic] && !settings_.isMusicOn) airSilentS_ = sinceChoiceS_ = 0;  // he may be about to begin
    const bool isAllowed = state_ == kBackup     ? backupOnAir_ == settings_.backup
                           : state_ == kPlayback ? settings_.mayStartMusic
                                                 : true;
    const bool isMusicEnded = state_ == kPlayback && byHand.overlays[kMusic] && !settings_.isMusicOn;
    isMusicRefused_ = (isMusicRefused_ || isMusicEnded) && !HasProgrammeReturned();
    if (isMusicEnded || (byHand.standIn && !(isAllowed && settings_.silenceLimitS > 0))) {
        GoOn(settings_.silenceLimitS);
    }
}

// Without what covers it in silence.
void CSilenceRule::ReturnToMain() {
    state_ = kMain;
    for (const InputLayer layer : kLayers) {
        const SourceSound& sound = facts_.layers[layer];
        if (sound.isVisiting && sound.silentS > SourceSound::kLongestPauseS) isKeptOff_[layer] = true;
    }
}

void CSilenceRule::FollowLayers() {
    for (const InputLayer layer : kLayers) {
        if (!IsThere(layer)) {
            isKeptOff_[layer] = MustProve(layer);
        } else if (facts_.layers[layer].HasLasted(settings_.returnAfterS)) {
            isKeptOff_[layer] = false;
        }
    }
}

// --- The programme ---

bool CSilenceRule::IsProgramme(InputLayer layer) const {
    switch (layer) {
        case kNetwork:
            return facts_.layers[kNetwork].isVisiting;
        case kMusic:
            return settings_.isMusicOn;
        case kPrimaryStream:
            return settings_.isPrimaryOn;
        case kSecondaryStream:
            return settings_.isSecondaryOn;
        default:
            return settings_.main != kInputOff;
    }
}

bool CSilenceRule::HasProgrammeReturned() const {
    return std::ranges::any_of(kLayers, [this](InputLayer layer) {
        return IsProgramme(layer) && facts_.layers[layer].HasLasted(settings_.returnAfterS);
    });
}

// --- What is on the air ---

// A standby stream covers the rows only when the rule has called it. For the primary stream it steps in by itself.
bool CSilenceRule::IsCalled() const {
    return state_ == kStream || (settings_.isPrimaryOn && (state_ == kMain || state_ == kSilent));
}

bool CSilenceRule::IsKeptOff(InputLayer layer) const {
    return isKeptOff_[layer] || (layer == kSecondaryStream && settings_.isStandby && !IsCalled());
}

bool CSilenceRule::IsThere(InputLayer layer) const {
    const SourceSound& sound = facts_.layers[layer];
    return layer == kMusic ? sound.isPresent : sound.isVisiting;  // a sender may stutter
}

InputLayer CSilenceRule::GetLayerOnAir() const {
    return *std::ranges::find_if(
        kLayers, [this](InputLayer layer) { return layer == kRowLayer || (IsThere(layer) && !IsKeptOff(layer)); });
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
    const double titleSilentS = std::min(facts_.layers[kMusic].silentS, sinceTitleS_);
    skipsTitle_ = isMusicOnAir && titleSilentS + kSwitchS >= titleLimitS_;
    if (skipsTitle_) {  // the next one may only begin with a longer silence
        sinceTitleS_ = 0;
        titleLimitS_ = std::min(2 * titleLimitS_, kTitleS);
    }
    if (skipsTitle_ || TakeProgramme() || TakeStandInBefore(kSilent, 0)) return;
    if (!isMusicOnAir) state_ = kSilent;  // else one of its next titles may have sound
}

bool CSilenceRule::TakeProgramme() {
    for (const InputLayer layer : kLayers) {
        const SourceSound& sound = facts_.layers[layer];
        if (IsProgramme(layer) && sound.isPresent && sound.IsHeard()) {
            return Take(layer, state_ == kMain ? kMain : kSilent);
        }
    }
    return false;
}

// The first that has sounded for so long, of those that rank higher than this one.
bool CSilenceRule::TakeStandInBefore(State last, double forS) {
    if (facts_.rows[settings_.backup].HasLasted(forS)) {
        backupOnAir_ = settings_.backup;
        return Take(kRowLayer, kBackup);
    }
    const SourceSound& stream = facts_.layers[kSecondaryStream];
    if (last > kStream && settings_.isStandby && stream.isPresent && stream.HasLasted(forS)) {
        return Take(kSecondaryStream, kStream);
    }
    const bool mayPlay = settings_.mayStartMusic && !isMusicRefused_ && !settings_.isMusicOn;
    return last > kPlayback && mayPlay && facts_.layers[kMusic].HasLasted(forS) && Take(kMusic, kPlayback);
}

bool CSilenceRule::Take(InputLayer taken, State state) {
    state_ = state;
    for (const InputLayer layer : kLayers) {
        isKeptOff_[layer] = layer != taken && (IsThere(layer) || MustProve(layer));
    }
    return true;
}

// Whether one that is away has to sound for a while before it displaces a stand-in. A network show is heard at once.
bool CSilenceRule::MustProve(InputLayer layer) const {
    const bool mayPlay = IsProgramme(layer) || (layer == kSecondaryStream && settings_.isStandby);
    return mayPlay && layer != kNetwork && HasStandIn();
}

CSilenceRule::Call CSilenceRule::CallStream() const {
    if (!settings_.isStandby) return kNoCall;
    const bool lacksPrimary =
        settings_.isPrimaryOn && (!facts_.layers[kPrimaryStream].isPresent || IsKeptOff(kPrimaryStream));
    if (lacksPrimary || (state_ != kMain && state_ != kBackup)) return kHurry;
    const double silentS = airSilentS_ + kSwitchS, limitS = settings_.silenceLimitS;
    if (limitS > 0 && silentS + kHurryS >= limitS) return kHurry;
    // In the second nearest to half the time, since a stream that fills its buffer at once needs up to 3 s, and the
    // shortest time is 5 s.
    return (limitS > 0 && 2 * silentS + 1 >= limitS) || facts_.isPrimaryInTrouble ? kGetReady : kNoCall;
}
