#include "nftcp/server/audio/NfTcpAudioSrv.h"

#include <algorithm>

#include "newframeworklib/audio/NfAudioList.h"
#include "nftcp/server/audio/NfTcpAudioXmit.h"

void CNfTcpAudioSrv::Init(const CNfAudioList& audioSets) {
    for (int i = 0; i < audioSets.GetCount(); ++i) {
        CNfAudioSet& audioSet = *audioSets.GetAudioSet(i);
        sets_.push_back(audioSet.linkedTo || audioSet.GetChannelCount() == 0 ? nullptr : CreateSet(audioSet));
    }
}

void CNfTcpAudioSrv::AddXmit(CNfTcpAudioXmit* transmitter) {
    const CGrabSimpleCritSec guard(&lock_, "AddXmit");
    transmitters_.push_back(transmitter);
}

void CNfTcpAudioSrv::RemoveXmit(CNfTcpAudioXmit* transmitter) {
    const CGrabSimpleCritSec guard(&lock_, "RemoveXmit");
    std::erase(transmitters_, transmitter);
}

template <class Call>
void CNfTcpAudioSrv::ForEachXmit(Call&& call) {
    const CGrabSimpleCritSec guard(&lock_, "ForEachXmit");
    for (CNfTcpAudioXmit* const transmitter : transmitters_) call(*transmitter);
}

void CNfTcpAudioSrv::OnMetadataChanged(const CNfAudioSet& audioSet) {
    ForEachXmit([&](CNfTcpAudioXmit& transmitter) { transmitter.OnMetadataChanged(audioSet.number); });
}

void CNfTcpAudioSrv::OnStatusChanged(const CNfAudioSet& audioSet) {
    ForEachXmit([&](CNfTcpAudioXmit& transmitter) { transmitter.OnStatusChanged(audioSet.number); });
}

bool CNfTcpAudioSrv::HasUsers() const {
    return std::ranges::any_of(sets_, [](const auto& set) { return set && set->HasUsers(); });
}

bool CNfTcpAudioSrv::PollSets() {
    bool hadBlock = false;
    for (const auto& set : sets_) {
        const auto deliver = [&] { ForEachXmit([&](CNfTcpAudioXmit& transmitter) { transmitter.Deliver(*set); }); };
        if (set && set->PullBlock(deliver)) hadBlock = true;
    }
    return hadBlock;
}

void CNfTcpAudioSrv::SendPending() {
    ForEachXmit([](CNfTcpAudioXmit& transmitter) { transmitter.SendPending(); });
}

void CNfTcpAudioSrv::LogOverruns(CLogMgrClient& log) {
    for (const auto& set : sets_) {
        if (!set || !set->TakeOverrun()) continue;
        log.LogThrottled(overrunThrottle_, kLogWarning, "TcpAudioServSet %s buffer overrun",
                         set->GetAudioSet().key.c_str());
    }
}
