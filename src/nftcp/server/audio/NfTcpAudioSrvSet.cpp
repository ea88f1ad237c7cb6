#include "nftcp/server/audio/NfTcpAudioSrvSet.h"

#include <algorithm>

#include "nftcp/protocol/audio/NfTcpAudioProtocol.h"

namespace {

constexpr int kSampleBytes = sizeof(int32_t);

int Bit(uint32_t mask, int channel) {
    return channel < kNfTcpMaskChannels ? static_cast<int>(mask >> channel & 1) : 0;
}

}  // namespace

CNfTcpAudioSrv_Set::CNfTcpAudioSrv_Set(CNfAudioSet& audioSet, int blockFrames)
    : audioSet_(audioSet),
      arriving_(audioSet.GetChannelCount()),
      channelUsers_(audioSet.GetChannelCount()),
      block_(blockFrames, audioSet.GetChannelCount()) {
    const int capacityFrames = std::max(audioSet.GetSampleRate() / 4, 4 * blockFrames);
    const std::string name = "TcpAudioSrvSet Fifo " + audioSet.GetTitle().first.GetShortest();
    fifo_.Create(audioSet.GetChannelCount(), capacityFrames * kSampleBytes, name.c_str());
}

CNfTcpAudioSrv_Set::~CNfTcpAudioSrv_Set() {
    if (HasUsers()) audioSet_.UnregisterCallback(this);
}

void CNfTcpAudioSrv_Set::ChangeUse(uint32_t oldMask, uint32_t newMask) {
    const CGrabSimpleMutex guard(&lock_, "ChangeUse");
    for (int i = 0; i < block_.GetChannelCount(); ++i) {
        const int change = Bit(GetChannelsFor(newMask), i) - Bit(GetChannelsFor(oldMask), i);
        channelUsers_[i] += change;
        CNfAudioChannel& channel = *audioSet_.GetChannel(kNfAudioGroupAll, i);
        if (change > 0) channel.AddClientRef();
        if (change < 0) channel.DropClientRef();
    }
    if (oldMask == 0 && newMask != 0 && users_++ == 0) {
        OnStart();
        audioSet_.RegisterCallback(this);
    }
    if (oldMask != 0 && newMask == 0 && --users_ == 0) {
        audioSet_.UnregisterCallback(this);
        fifo_.Clear();  // the next listener starts with fresh audio
        OnStop();
    }
}

void CNfTcpAudioSrv_Set::OnAudioBlock(CNfAudioSet*, int group, int frames, NfAudioPath path) {
    if (group != kNfAudioGroupAll) return;
    if (fifo_.GetFreeSpace() < frames * kSampleBytes) {
        hasOverrun_ = true;
        return;
    }
    for (int i = 0; i < std::ssize(arriving_); ++i) arriving_[i] = audioSet_.GetChannel(group, i)->GetBuffer(path);
    fifo_.PutSamples(arriving_.data(), frames * kSampleBytes, false);
}

bool CNfTcpAudioSrv_Set::PullBlock(const std::function<void()>& deliver) {
    if (!HasUsers()) return false;
    const CGrabSimpleMutex guard(&lock_, "PullBlock");
    const int blockBytes = block_.GetFrames() * kSampleBytes;
    if (fifo_.GetFill() < blockBytes) return false;
    fifo_.GetSamples(block_.GetChannels(), blockBytes, false);
    Encode(block_.GetChannels(), block_.GetFrames());
    deliver();
    return true;
}
