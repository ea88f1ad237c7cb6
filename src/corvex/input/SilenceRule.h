#pragma once

#include <array>

#include "corvex/input/InputSources.h"
#include "corvex/input/SourceMeter.h"

// Decides, once a second, what is on the air when sources fail: as long as anything that the operator has allowed has
// sound, the air is silent for the set time and a second at most.
//
// - The programme is what the operator has chosen: the main row, and the overlays that he has switched on.
// - When the air has been silent for the set time, the first source with sound is taken: programme, backup row, standby
//   stream, music. Music on the air goes on with its next title first. Nobody is waited for.
// - What stands in and has sound stays until the programme is back, or a source that comes before it in this order, and
//   has lasted. Settings that would no longer choose a stand-in don't end it, but the operator's own hand does.
//
// It has no thread, no clock and no parameters. Its owner tells it the facts, and carries the decision out.
class CSilenceRule {
public:
    // What stands in for the programme, and therefore is an alarm.
    enum State : int { kMain, kBackup, kStream, kPlayback, kSilent };

    struct Settings {
        InputRow main = kInput1, backup = kInputOff;
        int silenceLimitS = 15;  // 0: nothing new stands in
        int returnAfterS = 5;
        bool mayStartMusic = false;
        bool isPrimaryOn = false, isSecondaryOn = false;
        bool isStandby = false;  // the secondary stream connects only when it is called
        bool isMusicOn = false;  // on purpose, not as a stand-in
    };
    // What the operator himself has changed since the last second.
    struct Hands {
        bool main = false, standIn = false;             // the second: what may stand in
        std::array<bool, kInputLayerCount> overlays{};  // switched on or off
    };
    struct Facts {
        std::array<SourceSound, kInputRowCount> rows;
        std::array<SourceSound, kInputLayerCount> layers;  // the overlays; kRowLayer is not read
        SourceSound air;
        bool isPrimaryInTrouble = false;
    };

    enum Call : int { kNoCall, kGetReady, kHurry };
    struct Decision {
        State state;
        InputRow row;                                    // below the overlays
        std::array<bool, kInputLayerCount> isKeptOff{};  // overlays that play on unheard
        bool playsMusic;                                 // as a stand-in
        bool skipsTitle;
        bool isProgrammeBack;  // it has proved itself
        Call call;             // for the standby stream
        double silentS;        // what the operator is told
    };

    // In the middle of a silence, such as after a start: the time is over already.
    void GoOn(int silenceLimitS);
    Decision OnSecond(const Settings& set, const Hands& byHand, const Facts& facts);

private:
    void CountSilence();
    bool IsTimeOver() const;
    void Obey(const Hands& byHand);
    void ReturnToMain();
    void FollowLayers();

    bool IsProgramme(InputLayer layer) const;
    bool HasProgrammeReturned() const;

    bool IsCalled() const;
    bool IsKeptOff(InputLayer layer) const;
    bool IsThere(InputLayer layer) const;
    InputLayer GetLayerOnAir() const;
    bool IsReplaced() const;
    bool HasStandIn() const;

    void FindSound();
    bool TakeProgramme();
    bool TakeStandInBefore(State last, double forS);
    bool Take(InputLayer taken, State state);  // true
    bool MustProve(InputLayer layer) const;
    Call CallStream() const;

    // Of this second.
    Settings settings_;
    Facts facts_;

    State state_ = kMain;
    InputRow backupOnAir_ = kInputOff;  // in the state kBackup, whatever the settings say by now
    std::array<bool, kInputLayerCount> isKeptOff_{};
    bool isWatched_ = false;       // there is a programme, or there was until something else than the operator ended it
    bool isMusicRefused_ = false;  // the operator has ended it
    double airSilentS_ = 0, programmeSilentS_ = 0;
    double sinceChoiceS_ = 0;  // of the input, or of silence in place of music
    double sinceTitleS_ = 0;   // since the last skip
    double titleLimitS_ = 2;   // for so long the present title may be silent
    bool skipsTitle_ = false;
};
