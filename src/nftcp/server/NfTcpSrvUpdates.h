#pragma once

#include <map>
#include <optional>
#include <set>
#include <vector>

#include "newframeworklib/holdings/NfSxSrcList.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/tree/base/NfObjectClient.h"
#include "nftcp/protocol/NfTcpParamUpdate.h"
#include "nftcp/protocol/NfTcpProtocol.h"
#include "nftcp/protocol/NfTcpUpdateThread.h"
#include "platform/threads/Clock.h"

class CNfObjectServer;
class CNfTcpSrvConn;

// From the engine's tree to one client: follows the tree and keeps the client's copy up to date. Whoever changes
// something only leaves a note here; a thread of the connection makes the packages. What the client itself sets bears
// this object as its sender, and so is not sent back.
class CNfTcpSrvUpdates : public CNfObjectClient, private CNfPresetManagerCallback, private CNfSxSrcListClient {
public:
    // Follows from now on. Made before the snapshot is written and started after it is queued, so that nothing that
    // changes in between is lost, and nothing overtakes the snapshot.
    CNfTcpSrvUpdates(CNfTcpSrvConn& connection, CNfObjectServer& tree);
    ~CNfTcpSrvUpdates() override;
    [[nodiscard]] bool Start();
    const CNfTcpSrvConn& GetConnection() const { return connection_; }

    // Titles and aux bytes, which change many times a second in readouts, are sent only while the client shows the
    // parameter.
    void SetWatched(CNfParameter& parameter, bool isWatched);
    // The client's copy of the value is wrong.
    void SendValue(CNfParameter& parameter);
    // Of the receive thread: the values of a preset that the client applies itself, until it says that they are
    // complete; then what came through of them.
    std::vector<SimpleComm::CPackage> presetValues;
    std::set<const CNfParameter*> ofPreset;
    bool isPresetCut = false;  // another value of it was refused
    // The client has set it. A value that was on its way to the client meanwhile has overwritten the client's copy, so
    // where there may have been one, the value is sent once the client has let go of the parameter.
    void NoteSetByClient(const CNfParameter& parameter);

    void SendTitle(NfTcpTitleOwner owner, int index, std::optional<int> subIndex, const CNfTitle& title);

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfTcpSrvConn"; }
    void OnInstanceTitleChanged(int instance, const CNfTitle& title) override;
    void OnCoreTitleChanged(int instance, int core, const CNfTitle& title) override;
    void OnVisListTitleChanged(int list, const CNfTitle& title) override;
    void OnVisGraphDataListTitleChanged(CNfVis* vis, int list) override;
    void OnAudioListTitleChanged(int list, const CNfTitle& title) override;
    void OnAudioSetTitleChanged(CNfAudioSet* set) override;

private:
    struct CNfTcpSrvConnParam {
        bool isWatched = false;
        bool isTitlePending = false, areBytesPending = false;
        std::optional<platform::TickMs> valueSent;
    };

    void OnPresetManagerEvent(CNfParameterCallback* source, CNfPresetManager* manager, int event) override;
    void OnSxSrcListChanged(const CNfSxSrcNotification& notification) override;

    CNfTcpSrvConnParam& EntryOf(const CNfParameter& parameter);
    bool HoldBack(const CNfParameter& parameter, int kind);
    void Queue(CNfParameter& parameter, int kind, const char* text = nullptr);
    void QueueNotice(SimpleComm::CPackage package);

    // On the update thread.
    bool SendBatch();
    void QueueDueCorrections();
    void SendChange(const CNfTcpChange& change);
    void SendPresetList(const CNfPresetManager& manager);

    CNfTcpSrvConn& connection_;
    CNfObjectServer& tree_;
    CNfTcpParamUpdate changes_;

    CSimpleCritSec lock_{"CNfTcpSrvUpdates::mutex"};  // of the next four
    std::vector<CNfTcpSrvConnParam> parameters_;      // by index
    std::map<int, platform::TickMs> corrections_;     // by index: when the client last set it
    std::set<const CNfPresetManager*> changedPresetLists_;
    std::vector<SimpleComm::CPackage> notices_;

    CNfTcpUpdateThread thread_{"CNfTcpSrvConn::updatethread", [this] { return SendBatch(); }};
};
