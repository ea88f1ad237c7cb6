#pragma once

#include "nftcp/client/audio/NfTcpAudioRecv.h"
#include "nftcp/protocol/audio/NfTcpAudioProtocol.h"
#include "nftcp/protocol/audio/VorbisCodec.h"

// "Lossless": channels that a chunk leaves out are silent.
class CNfTcpAudioRecvNicam : public CNfTcpAudioRecv {
public:
    explicit CNfTcpAudioRecvNicam(const CNfAudioList& audioSets);
    int GetKind() const override { return kNfTcpNicam; }

private:
    bool HandleAudio(const SimpleComm::CPackage& package, std::string& errorText) override;
    bool DecodeChunk(std::span<const uint8_t> payload);
};

// "Lossy": a header package starts the decoder of a set anew; data before it is dropped. What is decoded is played at
// the set's rate, whatever the header says.
class CNfTcpAudioRecvVorbis : public CNfTcpAudioRecv {
public:
    static constexpr int kCodecDelayFrames = 2500;

    explicit CNfTcpAudioRecvVorbis(const CNfAudioList& audioSets);
    int GetKind() const override { return kNfTcpVorbis; }

private:
    bool HandleAudio(const SimpleComm::CPackage& package, std::string& errorText) override;
    bool ReadHeaders(CNfTcpAudioRecv_Set& set, std::span<const uint8_t> packets);
    bool DecodePackets(CNfTcpAudioRecv_Set& set, std::span<const uint8_t> packets);

    std::vector<std::unique_ptr<CVorbisDecoder>> decoders_;  // by the number of the set
    CVorbisDecoder::Samples decoded_;                        // of one package
};
