#include "corvex/input/SilenceRule.h"

#include <algorithm>

namespace {

constexpr int kStreamPatienceS = 15;

void CountSound(int& aliveS, double silentS, int enoughS) {
    if (silentS < 1) aliveS = std::min(aliveS + 1, enoughS);
    if (silentS >= CSilenceRule::kLongestPauseS) aliveS = 0;
}

}  // namespace

CSilenceRule::State CSilenceRule::OnSecond(const Facts& facts) {
    if (state_ == kPlayback && !overlays_.playback->IsStandIn()) Enter(kMain);  // a daypart has made it the programme
    if (state_ == kPlayback && !overlays_.playback->IsEnabled()) isPlaybackRefused_ = true;
    CountSound(backupAliveS_, facts.backupSilentS, facts.returnAfterS);

    if (!facts.isMainWatched || facts.silenceLimitS == 0) {
        Enter(kMain);
    } else if (state_ != kMain) {
        Enter(HasReturned(facts) ? kMain : ChooseStandIn(facts));
    } else {
        CStreamOverlay* const standby = overlays_.secondaryStream;
        if (standby && 2 * facts.mainSilentS >= facts.silenceLimitS) standby->GetReady(false);
        if (facts.mainSilentS >= facts.silenceLimitS) Enter(ChooseStandIn(facts));
    }
    return state_;
}

bool CSilenceRule::HasReturned(const Facts& facts) {
    CountSound(aliveS_, facts.mainSilentS, facts.returnAfterS);
    return aliveS_ >= facts.returnAfterS;
}

// Any sound on the backup is better than silence. To displace a stand-in that plays it must last, as on the main
// input: a click on a dead line would otherwise cost the whole silence time.
bool CSilenceRule::IsBackupFit(const Facts& facts) const {
    const bool isStandInHeard = state_ == kPlayback || (state_ == kStream && facts.isStandbyHeard);
    return facts.backupSilentS < facts.silenceLimitS && (!isStandInHeard || backupAliveS_ >= facts.returnAfterS);
}

CSilenceRule::State CSilenceRule::ChooseStandIn(const Facts& facts) {
    if (IsBackupFit(facts)) return kBackup;
    if (CallStream(facts)) return kStream;
    if (facts.isStandbyHeard) return kSilent;  // a secondary stream that is simply on; music would cover it
    const CPlaybackOverlay* const playback = overlays_.playback;
    if (!playback || !facts.mayStartPlayback || isPlaybackRefused_ || !playback->HasFolders()) return kSilent;
    return state_ == kPlayback || !playback->IsEnabled() ? kPlayback : kSilent;  // never take over the operator's own
}

// True while the standby stream plays or is still waited for. It is called on after that, and takes over when it comes.
bool CSilenceRule::CallStream(const Facts& facts) {
    CStreamOverlay* const standby = overlays_.secondaryStream;
    if (!standby || !standby->IsStandbyMode()) return false;
    standby->GetReady(true);
    if (facts.isStandbyHeard) streamAwaitedS_ = 0;
    if (standby->IsPlaying() && !facts.isStandbyHeard) return false;  // connected, but silent
    if (streamAwaitedS_ >= kStreamPatienceS) return false;
    ++streamAwaitedS_;
    return true;
}

void CSilenceRule::Enter(State state) {
    if ((state == kPlayback) != (state_ == kPlayback)) overlays_.playback->SetEnabled(state == kPlayback);
    if (state == kMain || state == kBackup) streamAwaitedS_ = 0;
    if (state == kMain) {
        aliveS_ = 0;
        isPlaybackRefused_ = false;
    }
    state_ = state;
}
