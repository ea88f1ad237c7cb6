#pragma once

#include <array>
#include <functional>
#include <memory>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfguipages/audio/local/LocalAudioServers.h"
#include "nfguipages/audio/local/VoDivLocalAudioCore.h"
#include "nfguipages/audio/local/VoDivMicInput.h"
#include "nfguipages/audio/local/VoDivMpxOut.h"
#include "nfguipages/audio/local/VoDivPatchPoint.h"
#include "nfguipages/audio/recording/ClientRecorders.h"

namespace nfgui {

// The audio of this computer as a small tree of its own, which a window shows after the engine's: a core each for the
// output, the microphone, the MPX output, the recorders and the servers. GUI thread only.
//
// In this order: Init, AddSet for each of the engine's sets, FillPatchPoints, ..., Stop.
class CVoDivLocalAudio {
public:
    ~CVoDivLocalAudio() { Close(); }

    void Init(const CVoDivLocalAudioSettings& settings);
    void AddSet(CNfAudioSet& set);
    void FillPatchPoints();
    void SaveSettings() { tree_.SaveState(); }  // into the section
    void KeepRecordings() { recorders_.KeepForNextTime(); }
    void Stop();  // ends its threads; the parameters stay for the pages

    void ShowSet(const CNfAudioSet* set, ClientOutput output);

    CNfBuilder& GetTree() { return tree_; }
    CNfVisMeters& GetMeters() const { return *meters_; }
    const CLocalAudioServers& GetServers() const { return servers_; }
    CVoDivLocalAudioCore* GetCore(int index) const;  // null where there is none
    CGlInstProcFMCalMPX* GetMpxCalibration() const { return mpxOut_ ? &mpxOut_->GetCalibration() : nullptr; }

    // --- Idle: no program switches these on ---
    void ApplyPatchPoint() { patchPoint_.ApplyPatchPoint(); }

private:
    void DeclareInstruments();
    void EnterCore(const CNfTitle& title);
    void AddPresets(const CStringAbbr& title, const char* folder);
    void DeclareOutput();
    void DeclareMicrophone();
    void DeclareMpxOutput();
    void DeclareRecorders();
    void DeclareServers();
    void FinalizeTree();
    void Close();

    CVoDivLocalAudioSettings settings_;
    CNfBuilder tree_;  // Close empties it while the blocks below are still there
    CNfVisMeters* meters_ = nullptr;
    std::array<std::unique_ptr<CVoDivLocalAudioCore>, 2> cores_;
    CVoDivPatchPoint patchPoint_;
    CVoDivMicInput microphone_;
    std::unique_ptr<CVoDivMpxOut> mpxOut_;
    CClientRecorders recorders_;
    CLocalAudioServers servers_;
};

}  // namespace nfgui
