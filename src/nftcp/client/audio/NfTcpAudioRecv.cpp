#include "nftcp/client/audio/NfTcpAudioRecv.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/wire/NfHoldingsForm.h"
#include "nfcommonlib/net/packages/PackageReader.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nftcp/client/audio/NfTcpAudioRecvFormats.h"
#include "nftcp/protocol/NfTcpProtocol.h"

using SimpleComm::CPackage;

// --- One set ---------------------------------------------------------------------------------------------------------

CNfTcpAudioRecv_Set::CNfTcpAudioRecv_Set(CNfAudioSet& audioSet, std::string name, int codecDelayFrames)
    : audioSet_(audioSet), name_(std::move(name)), codecDelayFrames_(codecDelayFrames) {}

CStreamBufferSettings CNfTcpAudioRecv_Set::PlayOutSettings(int sampleRate, int channels, int bufferMs,
                                                           int codecDelayFrames) {
    constexpr int kPlayOutFrames = 480;
    CStreamBufferSettings settings{
        .sampleRate = sampleRate, .channelCount = channels, .outputBlockSize = kPlayOutFrames};
    settings.target = std::max(static_cast<int>(int64_t{sampleRate} * bufferMs / 1000) - codecDelayFrames, 0);
    // What is kept must hold the target, also with ten seconds of a composite.
    while (settings.keepSpan < 2 * settings.target) settings.keepSpan *= 2;
    return settings;
}

bool CNfTcpAudioRecv_Set::SetInUse(bool isInUse) {
    const CGrabSimpleMutex guard(&lock_, "SetInUse");
    if (std::exchange(isInUse_, isInUse) == isInUse) return false;
    if (isInUse) {
        Configure();
    } else {
        audioSet_.StopOwnBuffer();
        buffer_.Stop();
        settings_ = {};
    }
    return true;
}

void CNfTcpAudioRecv_Set::SetBufferTime(int ms) {
    const CGrabSimpleMutex guard(&lock_, "SetBufferTime");
    if (std::exchange(bufferMs_, ms) != ms && isInUse_) Configure();
}

void CNfTcpAudioRecv_Set::SetSampleRate(int hz) {
    if (hz == audioSet_.GetSampleRate()) return;
    audioSet_.SetSampleRate(hz);
    const CGrabSimpleMutex guard(&lock_, "SetSampleRate");
    if (isInUse_) Configure();
}

void CNfTcpAudioRecv_Set::Configure() {
    CStreamBufferSettings settings =
        PlayOutSettings(audioSet_.GetSampleRate(), audioSet_.GetChannelCount(), bufferMs_, codecDelayFrames_);
    settings.name = name_;
    if (audioSet_.HasOwnStreamBuffer()) {
        audioSet_.ConfigureOwnBuffer(settings);
    } else if (settings.EqualsButForTarget(settings_)) {
        buffer_.SetTarget(settings.target);
    } else {
        buffer_.Configure(settings);
    }
    settings_ = settings;
}

int32_t* const* CNfTcpAudioRecv_Set::BeginBlock(int frames) {
    blockFrames_ = frames;
    if (audioSet_.HasOwnStreamBuffer()) {
        blockChannels_ = audioSet_.GetOwnChannelBuffers(frames);
        for (int i = 0; i < audioSet_.GetChannelCount(); ++i) std::fill_n(blockChannels_[i], frames, 0);
    } else {
        block_ = std::make_unique<CStreamBufferBlock>(frames, audioSet_.GetChannelCount());
        blockChannels_ = block_->GetChannels();
    }
    return blockChannels_;
}

void CNfTcpAudioRecv_Set::DeliverBlock() {
    if (blockFrames_ == 0) return;
    audioSet_.DeliverArrival(blockChannels_, blockFrames_);
    if (block_) buffer_.AddBlock(std::move(block_));
}

void CNfTcpAudioRecv_Set::OnStreamBlock(CStreamBuffer&, int32_t* const* channels, int frames, bool) {
    audioSet_.DeliverTimed(channels, frames);
}

// --- The receiver ----------------------------------------------------------------------------------------------------

std::unique_ptr<CNfTcpAudioRecv> CNfTcpAudioRecv::Create(int format, const CNfAudioList& audioSets) {
    if (format == kNfTcpNicam) return std::make_unique<CNfTcpAudioRecvNicam>(audioSets);
    return format == kNfTcpVorbis ? std::make_unique<CNfTcpAudioRecvVorbis>(audioSets) : nullptr;
}

CNfTcpAudioRecv::CNfTcpAudioRecv(const CNfAudioList& audioSets, const char* formatName, const char* setName,
                                 int codecDelayFrames)
    : formatName_(formatName) {
    for (int i = 0; i < audioSets.GetCount(); ++i) {
        CNfAudioSet& audioSet = *audioSets.GetAudioSet(i);
        sets_.push_back(
            std::make_unique<CNfTcpAudioRecv_Set>(audioSet, setName + (" " + audioSet.key), codecDelayFrames));
    }
}

void CNfTcpAudioRecv::SetUsage(const CNfAudioSet& audioSet, uint32_t channelMask) {
    CNfTcpAudioRecv_Set* const set = GetSet(static_cast<uint32_t>(audioSet.number));
    if (set && set->SetInUse(channelMask != 0)) {
        DebugPrintf("%s STREAMBUF %s SET %i\n", channelMask != 0 ? "INIT" : "UNINIT", formatName_, audioSet.number);
    }
    DebugPrintf("SetUsageFlags %i, %i\n", audioSet.number, static_cast<int>(channelMask));
}

void CNfTcpAudioRecv::SetBufferTime(int ms) {
    for (const auto& set : sets_) set->SetBufferTime(ms);
}

bool CNfTcpAudioRecv::HandlePackage(const CPackage& package, std::string& errorText) {
    if (package.type != eNfTcp_AudioMetadata && package.type != eNfTcp_AudioStatus) {
        return HandleAudio(package, errorText);
    }
    AudioSetMetadata(package, errorText);
    return true;
}

void CNfTcpAudioRecv::AudioSetMetadata(const CPackage& package, std::string& errorText) {
    SimpleComm::CPackageReader reader(package);
    CNfTcpAudioRecv_Set* const set = GetSet(reader.ReadU32());
    if (!set) {
        errorText = "AudioSetMetadata: iMasterSetListIdx invalid!";
    } else if (package.type == eNfTcp_AudioStatus) {
        const uint32_t rate = reader.ReadU32();
        if (rate > 0 && rate <= CNfAudioSet::kMaxRateHz) set->SetSampleRate(static_cast<int>(rate));
    } else if (std::vector<CNfAudioMetadata> list; NfRead(reader.GetCurrent().data(), reader.GetRemaining(), list)) {
        set->GetAudioSet().ReplaceMetadata(list);
    }
}
