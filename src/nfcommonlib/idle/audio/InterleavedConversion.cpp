#include "nfcommonlib/idle/audio/InterleavedConversion.h"

#include <algorithm>

#include "nfcommonlib/data/numbers/BlockSplit.h"

void CInterleavedConversion::Setup(const Configuration& configuration, IProcessBlockCallback* callback) {
    configuration_ = configuration;
    if (configuration_.writeBackType == SampleType::None) configuration_.writeBackType = configuration_.processingType;
    callback_ = callback;
    const int sampleBytes =
        std::max(GetSampleSize(configuration_.processingType), GetSampleSize(configuration_.writeBackType));
    const int samples = std::max(0, configuration_.maxBlockLength + configuration_.extraLength);
    const int channels = std::clamp(configuration_.channelCount, 0, kMaxChannels);
    buffers_.assign(channels, std::vector<std::byte>(static_cast<size_t>(samples) * sampleBytes));
    channels_.clear();
    for (auto& buffer : buffers_) channels_.push_back(buffer.data());
}

void CInterleavedConversion::ProcessInterleaved(void* buffer, int channelCount, SampleType type, int frames,
                                                int userValue) {
    blocksProcessed_ = 0;
    const int available = static_cast<int>(channels_.size());
    if (!callback_ || channelCount < 1 || channelCount > available) return;
    CBlockSplit blocks;
    blocks.Init(frames, configuration_.maxBlockLength, configuration_.fixedBlockLength);
    while (blocks.Next()) {
        for (int c = 0; c < channelCount; ++c) {
            Convert(GetSamplePointer(buffer, type, channelCount, blocks.offset, c), channelCount, type, channels_[c], 1,
                    configuration_.processingType, false, blocks.length);
        }
        bool skipWriteBack = false;
        int channelsLeft = channelCount;  // the callback may leave fewer
        callback_->OnBlock(channels_.data(), blocks.length, channelsLeft, userValue, skipWriteBack);
        callback_->OnBlockDone(*this, channels_.data(), blocks.length, channelsLeft, userValue, skipWriteBack);
        if (!writeBackDisabled_ && !skipWriteBack) {
            for (int c = 0; c < std::min(channelsLeft, channelCount); ++c) {
                Convert(channels_[c], 1, configuration_.writeBackType,
                        GetSamplePointer(buffer, type, channelCount, blocks.offset, c), channelCount, type,
                        configuration_.clip, blocks.length);
            }
        }
        ++blocksProcessed_;
    }
}
