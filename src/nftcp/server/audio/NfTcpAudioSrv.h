#pragma once

#include <memory>
#include <vector>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/logs/LogThrottle.h"
#include "nftcp/server/audio/NfTcpAudioSrvSet.h"

class CNfAudioList;
class CNfTcpAudioXmit;

// The stream server of one format: a set for each audio set, and the transmitters of the connections that chose it.
// The lock of a set is taken before that of the transmitters.
class CNfTcpAudioSrv {
public:
    virtual ~CNfTcpAudioSrv() = default;

    void Init(const CNfAudioList& audioSets);
    int GetSetCount() const { return static_cast<int>(sets_.size()); }
    CNfTcpAudioSrv_Set* GetSet(int number) const { return sets_[number].get(); }  // null where there is nothing to send

    // --- Any thread but an audio thread ----------------------------------------------------------------------------
    void AddXmit(CNfTcpAudioXmit* transmitter);
    void RemoveXmit(CNfTcpAudioXmit* transmitter);  // returns when nothing is being delivered to it
    void OnMetadataChanged(const CNfAudioSet& audioSet);
    void OnStatusChanged(const CNfAudioSet& audioSet);
    bool HasUsers() const;

    // --- The encoding thread ---------------------------------------------------------------------------------------
    bool PollSets();  // one block of each set; false when none had one
    void SendPending();
    void LogOverruns(CLogMgrClient& log);

private:
    virtual std::unique_ptr<CNfTcpAudioSrv_Set> CreateSet(CNfAudioSet& audioSet) = 0;
    template <class Call>
    void ForEachXmit(Call&& call);

    std::vector<std::unique_ptr<CNfTcpAudioSrv_Set>> sets_;
    CLogThrottle overrunThrottle_{"TcpAudioServSet buffer overrun", 5, 60000};

    CSimpleCritSec lock_{"CNfTcpAudioSrv mutexClientList"};
    std::vector<CNfTcpAudioXmit*> transmitters_;
};
