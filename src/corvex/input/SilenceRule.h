#pragma once

#include "corvex/input/InputSources.h"

// Decides, once a second, what stands in for a main input that has fallen silent, and when it has come back. It starts
// and stops the standby stream and the internal playback itself; the backup row is faded in by whoever reads the state.
class CSilenceRule {
public:
    // In the order in which they are tried.
    enum State : int { kMain, kBackup, kStream, kPlayback, kSilent };

    struct Facts {
        int silenceLimitS = 0;  // 0: the rule rests
        int returnAfterS = 0;
        bool mayStartPlayback = false;
        double mainSilentS = 0;
        double backupSilentS = 0;  // endless when there is no backup
        bool isNetworkOnAir = false;
    };

    explicit CSilenceRule(const InputOverlays& overlays) : overlays_(overlays) {}

    State OnSecond(const Facts& facts);

private:
    bool IsCoveredOnPurpose(const Facts& facts) const;
    bool HasReturned(const Facts& facts);
    bool IsBackupFit(const Facts& facts) const;
    State ChooseStandIn(const Facts& facts);
    bool CallStream();
    void Enter(State state);

    const InputOverlays& overlays_;
    State state_ = kMain;
    int aliveS_ = 0, backupAliveS_ = 0;  // seconds with sound since the last pause
    int streamAwaitedS_ = 0;
    bool isPlaybackRefused_ = false;  // the operator has stopped what the rule had started
};
