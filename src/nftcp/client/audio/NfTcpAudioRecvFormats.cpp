#include "nftcp/client/audio/NfTcpAudioRecvFormats.h"

#include <algorithm>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "nfcommonlib/net/packages/PackageReader.h"
#include "nftcp/protocol/NfTcpProtocol.h"
#include "nftcp/protocol/audio/NicamCodec.h"

using SimpleComm::CPackage;

// --- Lossless --------------------------------------------------------------------------------------------------------

CNfTcpAudioRecvNicam::CNfTcpAudioRecvNicam(const CNfAudioList& audioSets)
    : CNfTcpAudioRecv(audioSets, "NICAM", "CNfTcpAudioRecvNicamSet", 0) {}

bool CNfTcpAudioRecvNicam::HandleAudio(const CPackage& package, std::string& errorText) {
    if (package.type != eNfTcp_AudioNicam) return false;
    if (!DecodeChunk(package.GetPayload())) errorText = "Nicam Audio chunk parsing error";
    return true;
}

bool CNfTcpAudioRecvNicam::DecodeChunk(std::span<const uint8_t> payload) {
    uint16_t version = 0, setNumber = 0, frames = 0, blockCount = 0;
    if (!NfTakeRaw(payload, version, setNumber, frames, blockCount)) return false;
    CNfTcpAudioRecv_Set* const set = GetSet(setNumber);
    if (!set) return false;
    if (version != kNfTcpAudioVersion) return true;
    const size_t blockBytes = nicam::BlockBytes(frames);
    if (payload.size() < blockCount * blockBytes) return false;

    int32_t* const* const channels = set->BeginBlock(frames);
    for (size_t i = 0; i < blockCount; ++i) {
        const std::span<const uint8_t> block = payload.subspan(i * blockBytes, blockBytes);
        const int channel = nicam::ChannelOf(block);
        if (channel >= set->GetAudioSet().GetChannelCount()) return false;
        nicam::DecodeBlock(block, channels[channel]);
    }
    set->DeliverBlock();
    return true;
}

// --- Lossy -----------------------------------------------------------------------------------------------------------

CNfTcpAudioRecvVorbis::CNfTcpAudioRecvVorbis(const CNfAudioList& audioSets)
    : CNfTcpAudioRecv(audioSets, "VORBIS", "CNfTcpAudioRecvVorbisSet", kCodecDelayFrames),
      decoders_(audioSets.GetCount()) {}

bool CNfTcpAudioRecvVorbis::HandleAudio(const CPackage& package, std::string& errorText) {
    const bool isHeader = package.type == eNfTcp_AudioVorbisHeader;
    if (!isHeader && package.type != eNfTcp_AudioVorbisData) return false;
    SimpleComm::CPackageReader reader(package);
    CNfTcpAudioRecv_Set* const set = GetSet(reader.ReadU16());
    if (!set) {
        errorText = "Vorbis audio chunk parsing error";
    } else if (reader.ReadByte() == kNfTcpAudioVersion) {
        const bool isSound =
            isHeader ? ReadHeaders(*set, reader.GetCurrent()) : DecodePackets(*set, reader.GetCurrent());
        if (!isSound) errorText = "Vorbis audio chunk V1 parsing error";
    }
    return true;
}

bool CNfTcpAudioRecvVorbis::ReadHeaders(CNfTcpAudioRecv_Set& set, std::span<const uint8_t> packets) {
    const CNfAudioSet& audioSet = set.GetAudioSet();
    std::unique_ptr<CVorbisDecoder>& decoder = decoders_[audioSet.number];
    decoder.reset();
    set.DropQueued();
    VorbisHeaders headers;
    for (VorbisPacket& header : headers) {
        const auto packet = NfTcpTakePacket(packets);
        if (!packet) return false;
        header = *packet;
    }
    decoder = CVorbisDecoder::Create(headers, audioSet.GetChannelCount(), VorbisFullScale(audioSet));
    return decoder != nullptr;
}

bool CNfTcpAudioRecvVorbis::DecodePackets(CNfTcpAudioRecv_Set& set, std::span<const uint8_t> packets) {
    constexpr int kMaxPackageFrames = 131072;
    CVorbisDecoder* const decoder = decoders_[set.GetAudioSet().number].get();
    if (!decoder) return true;
    decoded_.resize(set.GetAudioSet().GetChannelCount());
    for (auto& channel : decoded_) channel.clear();
    while (!packets.empty()) {
        const auto packet = NfTcpTakePacket(packets);
        if (!packet) return false;
        decoder->Decode(*packet, decoded_, kMaxPackageFrames);
    }
    int32_t* const* const channels = set.BeginBlock(static_cast<int>(decoded_.front().size()));
    for (size_t i = 0; i < decoded_.size(); ++i) std::ranges::copy(decoded_[i], channels[i]);
    set.DeliverBlock();
    return true;
}
