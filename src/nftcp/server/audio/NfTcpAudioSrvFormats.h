#pragma once

#include "nftcp/server/audio/NfTcpAudioSrv.h"

// Encodes the channels that somebody listens to, and sends each listener its own.
class CNfTcpAudioSrvNicam : public CNfTcpAudioSrv {
    std::unique_ptr<CNfTcpAudioSrv_Set> CreateSet(CNfAudioSet& audioSet) override;
};

// Encodes whole sets. One who joins later gets the headers, and then the same packets as the others.
class CNfTcpAudioSrvVorbis : public CNfTcpAudioSrv {
    std::unique_ptr<CNfTcpAudioSrv_Set> CreateSet(CNfAudioSet& audioSet) override;
};
