#pragma once

#include "corvex/input/InputSources.h"

// Decides, once a second, what stands in for a main input that has fallen silent, and when it has come back. It starts
// and stops the standby stream and the internal playback itself; the backup row is faded in by whoever reads the state.
class CSilenceRule {
public:
    // In the order in which they are tried.
    enum State : int { kMain, kBackup, kStream, kPlayback, kSilent };

    static constexpr int kUsualLimitS = 15;
    // While an input proves itself, a breath between two sentences does not make it begin anew.
    static constexpr int kLongestPauseS = 2;

    struct Facts {
        bool isMainWatched = true;  // false: no source is chosen, or a new one that has not been heard yet
        // As they are set.
        int silenceLimitS = 0;  // 0: off
        int returnAfterS = 0;
        bool mayStartPlayback = false;

        double mainSilentS = 0;    // the main input, and whatever covers it on purpose
        double backupSilentS = 0;  // endless when there is no backup
        bool isStandbyHeard = false;
    };

    explicit CSilenceRule(const InputOverlays& overlays) : overlays_(overlays) {}

    State OnSecond(const Facts& facts);

private:
    bool HasReturned(const Facts& facts);
    bool IsBackupFit(const Facts& facts) const;
    State ChooseStandIn(const Facts& facts);
    bool CallStream(const Facts& facts);
    void Enter(State state);

    const InputOverlays& overlays_;
    State state_ = kMain;
    int aliveS_ = 0, backupAliveS_ = 0;  // seconds with sound since the last pause
    int streamAwaitedS_ = 0;
    bool isPlaybackRefused_ = false;  // the operator has stopped what the rule had started
};
