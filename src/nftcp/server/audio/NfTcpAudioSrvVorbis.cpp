#include "nfcommonlib/threads/DebugPrintf.h"
#include "nftcp/protocol/NfTcpProtocol.h"
#include "nftcp/protocol/audio/NfTcpAudioProtocol.h"
#include "nftcp/protocol/audio/VorbisCodec.h"
#include "nftcp/server/audio/NfTcpAudioSrvFormats.h"

using SimpleComm::CPackage;

namespace {

constexpr int kVorbisFrames = 1024;

// Composite and radio signals are passed off as audio of a lower rate, sample for sample. That moves pilot and
// subcarriers down to where the encoder takes care of them; the receiver plays them at the set's own rate again.
CVorbisEncoder::Settings ChooseSettings(const CNfAudioSet& set) {
    constexpr int kHighestAudioRate = 48000, kCommentTitleLength = 20;
    CVorbisEncoder::Settings settings{.channels = set.GetChannelCount(),
                                      .sampleRate = set.GetSampleRate(),
                                      .fullScale = VorbisFullScale(set),
                                      .comment = "NfVorbis " + set.GetTitle().first.GetByLength(kCommentTitleLength)};
    switch (set.type) {
        case eNfAudioSet_MPX:
            while (settings.sampleRate > kHighestAudioRate) settings.sampleRate /= 2;
            [[fallthrough]];
        case eNfAudioSet_PreEmph:
        case eNfAudioSet_NRSC:
        case eNfAudioSet_NRSC_Stereo:
            settings.quality = 1.0f;
            break;
        case eNfAudioSet_RF:
            settings.sampleRate = kHighestAudioRate;
            settings.quality = 0.1f;
            settings.lowPassKhz = 99;
            break;
        default:
            break;
    }
    return settings;
}

class CNfTcpAudioSrvVorbis_Set : public CNfTcpAudioSrv_Set {
public:
    explicit CNfTcpAudioSrvVorbis_Set(CNfAudioSet& audioSet) : CNfTcpAudioSrv_Set(audioSet, kVorbisFrames) {}

    std::optional<CPackage> BuildHeaders() const override {
        if (!encoder_) return std::nullopt;
        CPackage package = BeginPackage(eNfTcp_AudioVorbisHeader);
        for (const VorbisPacket header : encoder_->GetHeaders()) NfTcpAppendPacket(package, header);
        return package;
    }
    std::optional<CPackage> BuildPackage(uint32_t /*mask*/) const override { return packets_; }

private:
    uint32_t GetChannelsFor(uint32_t mask) const override { return mask != 0 ? ~0U : 0; }

    void OnStart() override {
        DebugPrintf("CNfTcpAudioSrvVorbis_Set %i::OnStart()\n", GetAudioSet().number);
        encoder_ = CVorbisEncoder::Create(ChooseSettings(GetAudioSet()));
    }
    void OnStop() override {
        DebugPrintf("CNfTcpAudioSrvVorbis_Set %i::OnStop()\n", GetAudioSet().number);
        encoder_.reset();
    }

    void Encode(const int32_t* const* channels, int frames) override {
        packets_.reset();
        if (!encoder_) return;
        encoder_->Encode(channels, frames, [this](VorbisPacket packet) {
            if (!packets_) packets_.emplace(BeginPackage(eNfTcp_AudioVorbisData));
            NfTcpAppendPacket(*packets_, packet);
        });
    }

    CPackage BeginPackage(int type) const {
        CPackage package(type);
        package.AppendU16(static_cast<uint16_t>(GetAudioSet().number));
        package.AppendByte(kNfTcpAudioVersion);
        return package;
    }

    std::unique_ptr<CVorbisEncoder> encoder_;  // null too where Vorbis has no mode for the set, which then stays silent
    std::optional<CPackage> packets_;          // that the last block has completed
};

}  // namespace

std::unique_ptr<CNfTcpAudioSrv_Set> CNfTcpAudioSrvVorbis::CreateSet(CNfAudioSet& audioSet) {
    return std::make_unique<CNfTcpAudioSrvVorbis_Set>(audioSet);
}
