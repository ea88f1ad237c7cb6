#include <algorithm>
#include <bit>

#include "newframeworklib/wire/NfRawFields.h"
#include "nftcp/protocol/NfTcpProtocol.h"
#include "nftcp/protocol/audio/NfTcpAudioProtocol.h"
#include "nftcp/protocol/audio/NicamCodec.h"
#include "nftcp/server/audio/NfTcpAudioSrvFormats.h"

namespace {

constexpr uint16_t kNicamFrames = 256;

class CNfTcpAudioSrvNicam_Set : public CNfTcpAudioSrv_Set {
public:
    explicit CNfTcpAudioSrvNicam_Set(CNfAudioSet& audioSet)
        : CNfTcpAudioSrv_Set(audioSet, kNicamFrames),
          blocks_(std::min(audioSet.GetChannelCount(), kNfTcpMaskChannels)) {}

    std::optional<SimpleComm::CPackage> BuildPackage(uint32_t mask) const override {
        mask &= encoded_;
        if (mask == 0) return std::nullopt;
        const auto count = static_cast<uint16_t>(std::popcount(mask));
        CSerialize header;
        NfAppendRaw(header, uint16_t{kNfTcpAudioVersion}, static_cast<uint16_t>(GetAudioSet().number), kNicamFrames,
                    count);
        const size_t bytes = header.GetWritten().size() + count * nicam::BlockBytes(kNicamFrames);
        SimpleComm::CPackage package(eNfTcp_AudioNicam, static_cast<int>(bytes));
        package.Append(header.GetWritten());
        for (size_t i = 0; i < blocks_.size(); ++i) {
            if (mask >> i & 1) package.Append(blocks_[i]);
        }
        return package;
    }

private:
    void Encode(const int32_t* const* channels, int frames) override {
        encoded_ = 0;
        for (int i = 0; i < std::ssize(blocks_); ++i) {
            if (GetChannelUsers(i) == 0) continue;
            nicam::EncodeBlock(i, {channels[i], static_cast<size_t>(frames)}, blocks_[i]);
            encoded_ |= 1U << i;
        }
    }

    std::vector<std::vector<uint8_t>> blocks_;  // by channel
    uint32_t encoded_ = 0;                      // mask of those that are up to date
};

}  // namespace

std::unique_ptr<CNfTcpAudioSrv_Set> CNfTcpAudioSrvNicam::CreateSet(CNfAudioSet& audioSet) {
    return std::make_unique<CNfTcpAudioSrvNicam_Set>(audioSet);
}
