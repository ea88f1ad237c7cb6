#include "nfguipages/audio/recording/ClientRecorders.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfguilib/dialogs/FilePicker.h"
#include "platform/files/KnownFolders.h"

namespace nfgui {

void CClientRecorders::Init(CNfBuilder& tree, const CVoDivLocalAudioSettings& settings) {
    window_ = settings.window;
    CNfAudioRecSettings setup;
    setup.settings = settings.section;
    setup.builder = &tree;
    setup.audioList = settings.client->GetMasterAudioList();
    setup.severalSets = settings.client->GetAudioListCount() > 1;
    setup.instanceCount = settings.fileRecorderCount;
    setup.folderChoice = true;
    setup.folder = platform::GetKnownFolders().desktop + "/Farview Recordings/";
    setup.titles = MakeTitlePair("",
                                 "Client File Recorder %i|Client File\nRecorder %i|Client File\nRec %i|Client Rec "
                                 "%i|Clnt Rec %i|Clnt\nRec %i|Rec %i",
                                 "Remote File Recorder %i|Remote File\nRecorder %i|Remote File\nRec %i|Remote Rec "
                                 "%i|Rmt Rec %i|Rmt\nRec %i|Rec %i");
    setup.browseForFolder = [this](CNfParameter& folder) { relay_.PostTask([this, &folder] { Browse(folder); }); };
    recorders_.Init(setup);
}

void CClientRecorders::Stop() {
    recorders_.PrepareShutdown();
    recorders_.Shutdown();
}

void CClientRecorders::Browse(CNfParameter& folder) {
    const Watched self(this);
    const std::string chosen = CFilePicker{.mode = CFilePicker::Mode::Folder,
                                           .title = "Destination",
                                           .initialPath = folder.GetValueText(),
                                           .owner = window_}
                                   .Pick();
    if (self && !chosen.empty()) folder.SetValueText(nullptr, chosen, NF_CLIENT);
}

}  // namespace nfgui
