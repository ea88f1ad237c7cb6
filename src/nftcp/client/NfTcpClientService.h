#pragma once

#include <memory>
#include <string>
#include <vector>

#include "nftcp/protocol/NfTcpLink.h"

class CNfParameter;
class CNfVis;
class CNfVisClient;
class CSerialize;
class CVirtualPreset_SectionContainer;

// The client's end of a stream service: monitoring audio, meters, graphs. It lives as long as its client, through any
// number of connections, and is offered every package once the tree is there. For each connection, on the receive
// thread and in this order: ReadSnapshotItem, OnTreeComplete, OnLinkMeasured, OnLinkClosed; a link may end anywhere.
class CNfTcpClientService : public CNfTcpPackageHandler {
public:
    // The reader stands on an item that it doesn't know. A service that does may read on from there, up to the last
    // item that belongs to it. False, with the text for the operator, fails the link.
    virtual bool ReadSnapshotItem(CSerialize& /*in*/, std::string& /*error*/) { return true; }
    virtual void OnTreeComplete() {}
    virtual void OnLinkMeasured() {}  // CNfTcpClient::GetLinkRate knows the result
    virtual void OnSilence() {}       // on a timer's thread: the engine answers no more, though the link may still live
    // The tree is about to be emptied or destroyed, and no thread of the link runs. Also comes when there is none.
    virtual void ReleaseTree() {}

    // On the threads of the GUI.
    virtual void LoadSettings(CVirtualPreset_SectionContainer&) {}
    virtual void OnVisWatched(CNfVis*, CNfVisClient*) {}
    virtual void OnVisUnwatched(CNfVis*, CNfVisClient*) {}

    // Answered by the one that brings monitoring audio, while it does.
    virtual CNfParameter* GetAudioBufferParameter() { return nullptr; }
    virtual std::string GetAudioFormat() { return {}; }
};

using CNfTcpClientServices = std::vector<std::unique_ptr<CNfTcpClientService>>;
