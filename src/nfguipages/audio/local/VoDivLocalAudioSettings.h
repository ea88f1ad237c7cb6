#pragma once

#include <functional>
#include <string>

#include "newframeworklib/texts/NfTitle.h"

class CNfAudioSet;
class CNfObjectServer;
class CVirtualPreset_section;

namespace nfgui {

class CPhysicalWindow;

enum ClientOutput : int { kProgrammeOutput = 0, kMpxOutput = 1 };

// For what is "Client ..." here and "Remote ..." at the other end of a link.
inline CNfTitle MakeTitlePair(const char* identifier, const char* titlesHere, const char* titlesThere) {
    CNfTitle title = MakeTitle(titlesHere, identifier);
    title.second = MakeTitle(titlesThere);
    return title;
}

// What a window tells its local audio. All that it points at outlives that.
struct CVoDivLocalAudioSettings {
    bool allowsOutput = false, allowsMicrophone = false, hasMpxMonitor = false;
    int fileRecorderCount = 3;
    bool has51 = false, has71 = false;  // the engine has such sets, and they may be played as they are

    CNfObjectServer* client = nullptr;  // the engine's tree
    CPhysicalWindow* window = nullptr;  // for dialogs
    CVirtualPreset_section* section = nullptr;
    std::string folder;  // the presets' folders lie below it; empty: there are no presets
    // On the GUI thread: somebody has chosen that set for that output in the local tree.
    std::function<void(ClientOutput output, CNfAudioSet& set)> playSet;

    std::string programVersion;
    int serverPort = 7400, webPort = 7480;  // the first ones tried; 0: the system chooses
    int outboundConnectionCount = 3;

    CStringAbbr meterCaption = MakeTitle(
        "Client Audio Meters|Client Audio\nMeters|Client Meters|Client\nMeters|Client Mtrs|Client\nMtrs|Client|"
        "Clnt\nMtrs|Clnt",
        "client_meters");
    CStringAbbr microphoneCaption = MakeTitle("Microphone Input|Mic Input|Mic");
    CStringAbbr monitorCaption = MakeTitle("Monitor Output|Mon Out|Mon");
    CStringAbbr remoteAudioTitle;  // of the page on which the other end of a link finds the patch point
    CNfTitle title = MakeTitle("Client Audio|Client\nAudio|Cl Aud|Cl\nAud|Cl Au|ClA", "client_audio");
    CNfTitle microphoneTitle = MakeTitlePair(
        "client_mic", "Client Microphone Input|Client Mic Input|Client\nMic Input|Mic Input|Mic\nInput|Mic In|Mic",
        "Remote Microphone Input|Remote Mic Input|Remote\nMic Input|Rem\nMic In|Rem\nMic|R Mic Input|R Mic\nInput|"
        "R Mic In|R Mic|Mic");
    CNfTitle outputTitle = MakeTitlePair(
        "client_output",
        "Client Audio Output|Client\nAudio Output|Client Audio Out|Client\nAudio Out|Cl Aud Out|Cl Aud|Cl\nAud|Cl "
        "Au|ClA",
        "Remote Output EQ|Remote\nOutput EQ|Remote Out EQ|Remote\nOut EQ|Rem Out EQ|Rem\nOut\nEQ|Rem\nO EQ|R Out EQ");
};

}  // namespace nfgui
