#include "newframeworklib/audio/decoding/NfDecodedAudioSet.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/audio/samples/SampleScale.h"

std::unique_ptr<CNfAudioSet> CNfDecodedAudioSet::CreateForKind(CNfObjectServer* tree,
                                                               const CNfAudioSetDescription& description) {
    const bool isPlain = description.linkedTo || (description.flags & kNfAudioPlainClass) != 0;
    switch (isPlain ? eNfAudioSet_Unknown : description.type) {
        case eNfAudioSet_MPX:
            return std::make_unique<CNfAudioSetMPX>(tree, description);
        case eNfAudioSet_PreEmph:
            return std::make_unique<CNfAudioSetPreEmph>(tree, description);
        case eNfAudioSet_NRSC:
        case eNfAudioSet_NRSC_Stereo:
            return std::make_unique<CNfAudioSetNRSC>(tree, description);
        default:
            return std::make_unique<CNfAudioSet>(tree, description);
    }
}

void CNfDecodedAudioSet::CreateDecodedChannels() {
    if (decoded_ || GetChannelCount() == 0) return;
    const std::vector<CStringAbbr> titles = PrepareDecoder();
    decoded_ = std::make_unique<CStreamBufferBlock>(kMaxBlockFrames, static_cast<int>(titles.size()));
    for (const CStringAbbr& title : titles) AddDecodedChannel(title);
}

int CNfDecodedAudioSet::GetPreEmphasis(int whenAbsent) const {
    int value = whenAbsent;
    LookupStreamMapping(kNfAudioPreEmphasis, &value);
    return value;
}

int CNfDecodedAudioSet::ProvideDecoded(Feed feed, std::span<const int32_t*> table, int frames) {
    const std::span<const int32_t*> decoded = table.subspan(static_cast<size_t>(GetChannelCount()));
    if (feed == Feed::Timed && playing_) {
        std::copy_n(playing_ + GetChannelCount(), decoded.size(), decoded.begin());
        return frames >> -bufferSettings_.channelShifts.back();
    }
    int decodedFrames = frames >> GetDecodedShift();
    if (feed == Feed::Timed) return decodedFrames;
    if (HasDecodedListeners()) {
        if (std::exchange(hasSkipped_, false)) ResetDecoder();
        decodedFrames = Decode(table.data(), frames, decoded_->GetChannels());
        std::copy_n(decoded_->GetChannels(), decoded.size(), decoded.begin());
    } else {
        hasSkipped_ = true;
    }
    if (feed == Feed::Arrival) QueueForPlayOut(table, frames, decodedFrames);
    return decodedFrames;
}

// --- The stream buffer of the remote client --------------------------------------------------------------------------

void CNfDecodedAudioSet::ConfigureOwnBuffer(const CStreamBufferSettings& settings) {
    if (!decoded_) return;
    CStreamBufferSettings widened = settings;
    widened.channelCount = GetChannelCount() + decoded_->GetChannelCount();
    widened.channelShifts.assign(static_cast<size_t>(GetChannelCount()), 0);
    widened.channelShifts.resize(static_cast<size_t>(widened.channelCount), -GetDecodedShift());

    const CGrabSimpleMutex guard(&bufferLock_, "ConfigureOwnBuffer");
    if (isBufferRunning_ && widened.EqualsButForTarget(bufferSettings_)) return buffer_.SetTarget(widened.target);
    buffer_.Stop();
    bufferSettings_ = widened;
    isBufferRunning_ = buffer_.Configure(widened);
}

void CNfDecodedAudioSet::StopOwnBuffer() {
    const CGrabSimpleMutex guard(&bufferLock_, "StopOwnBuffer");
    isBufferRunning_ = false;
    buffer_.Stop();
}

int32_t* const* CNfDecodedAudioSet::GetOwnChannelBuffers(int frames) {
    if (!arriving_ || arriving_->GetFrames() < frames) {
        arriving_ = std::make_unique<CStreamBufferBlock>(frames, GetChannelCount());
    }
    return arriving_->GetChannels();
}

void CNfDecodedAudioSet::QueueForPlayOut(std::span<const int32_t*> table, int frames, int decodedFrames) {
    const CGrabSimpleMutex guard(&bufferLock_, "QueueForPlayOut");
    if (!isBufferRunning_) return;
    const std::vector<int>& shifts = bufferSettings_.channelShifts;
    auto block = std::make_unique<CStreamBufferBlock>(frames, bufferSettings_.channelCount, shifts);
    for (int i = 0; i < block->GetChannelCount(); ++i) {
        const int count = i < GetChannelCount() ? frames : std::min(decodedFrames, frames >> -shifts[i]);
        std::copy_n(table[i], count, block->GetChannel(i));
    }
    buffer_.AddBlock(std::move(block));
}

void CNfDecodedAudioSet::OnStreamBlock(CStreamBuffer&, int32_t* const* channels, int frames, bool) {
    playing_ = channels;
    DeliverTimed(channels, frames);
    playing_ = nullptr;
}

// --- The kinds -------------------------------------------------------------------------------------------------------

int CNfAudioSetMPX::GetDecodedShift() const {
    static_assert(CMpxDecoder::kDecimation == 1 << 2);
    return GetSampleRate() >= CMpxDecoder::kLowestRate ? 2 : 0;
}

std::vector<CStringAbbr> CNfAudioSetMPX::PrepareDecoder() {
    return {AudioChannelTitle(eNfAudioChannel_Left), AudioChannelTitle(eNfAudioChannel_Right)};
}

int CNfAudioSetMPX::Decode(const int32_t* const* own, int frames, int32_t* const* decoded) {
    const int rate = GetSampleRate();
    if (rate < CMpxDecoder::kLowestRate) {
        std::copy_n(own[0], frames, decoded[0]);
        std::copy_n(own[0], frames, decoded[1]);
        return frames;
    }
    if (rate != decoder_.GetCompositeRate()) decoder_.Reset(rate, Is24Bit());
    decoder_.SetDeEmphasis(GetPreEmphasis(CDeEmphasis::kNone));
    return decoder_.Process(own[0], frames, decoded[0], decoded[1]);
}

std::vector<CStringAbbr> CNfAudioSetPreEmph::PrepareDecoder() {
    filters_.resize(static_cast<size_t>(GetChannelCount()));
    std::vector<CStringAbbr> titles;
    for (int i = 0; i < GetChannelCount(); ++i) titles.push_back(GetChannel(kNfAudioGroupAll, i)->GetTitle());
    return titles;
}

int CNfAudioSetPreEmph::Decode(const int32_t* const* own, int frames, int32_t* const* decoded) {
    const int preEmphasis = GetPreEmphasis(GetUsualPreEmphasis());
    for (int channel = 0; channel < GetChannelCount(); ++channel) {
        CDeEmphasis& filter = filters_[channel];
        filter.Set(preEmphasis, GetSampleRate());
        std::transform(own[channel], own[channel] + frames, decoded[channel], [&filter](int32_t sample) {
            return SaturateToSample(filter.Process(static_cast<float>(sample)));
        });
    }
    return frames;
}
