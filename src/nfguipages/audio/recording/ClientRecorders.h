#pragma once

#include "nfaudioout/recorder/NfAudioRec.h"
#include "nfguilib/messages/Watched.h"
#include "nfguipages/audio/local/VoDivLocalAudioSettings.h"
#include "nfguipages/base/GuiRelay.h"

namespace nfgui {

// The recorders of a window, which keep the engine's audio in files on this computer. GUI thread only.
class CClientRecorders : public CWatchable {
public:
    void Init(CNfBuilder& tree, const CVoDivLocalAudioSettings& settings);  // in the tree's current core
    void KeepForNextTime() { recorders_.KeepForNextTime(); }
    void Stop();  // returns when the files are complete

private:
    void Browse(CNfParameter& folder);

    CPhysicalWindow* window_ = nullptr;
    CNfAudioRec recorders_;
    CGuiRelay relay_;
};

}  // namespace nfgui
