#include "nfcommonlib/audio/streams/RtpBuffer.h"

#include <algorithm>
#include <new>
#include <numeric>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace {

constexpr int kFillOffset = 10'000'000;  // peak holds keep this less a fill, so that their peak is the lowest fill
constexpr int kFillWindows = 4;
constexpr int kFillWindowSamples = 96000;

}  // namespace

CRtpBuffer::CRtpBuffer() {
    callback = this;
}

void CRtpBuffer::ResetStatistics() {
    CRtpBufferLogic::ResetStatistics();
    for (auto* count : {&counts_.rejected, &counts_.lateRefused, &counts_.lateUsed, &counts_.missing, &counts_.excess,
                        &counts_.underruns}) {
        *count = 0;
    }
}

// The ring holds whole packets and whole blocks, so that neither ever wraps inside.
bool CRtpBuffer::ChooseLength() {
    length_ = 0;
    if (samplesPerPacket < 1 || blockSize < 1 || channelCount < 1) return false;
    const int64_t common = std::lcm(int64_t{samplesPerPacket}, int64_t{blockSize});
    const auto roundTo = [](int64_t value, int64_t unit) {
        return std::max((value + unit / 2) / unit, int64_t{1}) * unit;
    };
    const auto choose = [&](int64_t wanted) {
        const int64_t least = std::max(roundTo(wanted, samplesPerPacket), roundTo(wanted, blockSize));
        return (least + common - 1) / common * common;
    };
    // The packets that the reader trails by must fit in beside the block that is read.
    int64_t wanted = std::max<int64_t>(ringLength, int64_t{depth + 2} * samplesPerPacket + blockSize);
    int64_t length = choose(wanted);
    if (fixedStorage.ringLength > 0) {
        while (length > fixedStorage.ringLength && wanted > 1) {
            wanted /= 2;
            extraLatency /= 2;
            length = choose(wanted);
        }
        if (length > fixedStorage.ringLength || length / samplesPerPacket > fixedStorage.slots) return false;
    }
    if (length * channelCount > INT32_MAX / 4) return false;
    length_ = static_cast<int>(length);
    return depth < length_ / samplesPerPacket;
}

bool CRtpBuffer::Start() {
    ResetStatistics();
    Reset();
    const bool hasLength = ChooseLength();
    try {
        const int slots = hasLength ? length_ / samplesPerPacket : 0;
        if (static_cast<int>(writes_.size()) != slots) writes_ = std::vector<std::atomic<uint8_t>>(slots);
        if (fixedStorage.ringLength > 0) ring_.reserve(static_cast<size_t>(fixedStorage.ringLength) * channelCount);
        ring_.assign(static_cast<size_t>(length_) * channelCount, 0);
        silence_.assign(priming ? blockSize : 0, 0);
        writePointers_.assign(channelCount, nullptr);
        readPointers_.assign(channelCount, silence_.data());
    } catch (const std::bad_alloc&) {
        length_ = 0;
    }
    if (!hasLength || length_ == 0) {
        DebugPrintf("Rtpbuffer allocate %i bytes FAILED\n", length_ * channelCount * 4);
        length_ = 0;
        return false;
    }
    SetSlots(length_ / samplesPerPacket);
    ResetReader();
    return true;
}

void CRtpBuffer::ResetReader() {
    ResetRing();
    readPosition_ = 0;
    primed_ = false;
    for (auto& writes : writes_) writes = 0;
    readFill_.Init(kFillWindows, kFillWindowSamples);
    readFillPeak_ = 0;
    writeFillReset_ = true;
}

// ---- Network thread ----

void CRtpBuffer::OnPacketEvent(const RtpPacketEvent& event) {
    hasNewData_ = false;
    if (!event.accepted) {
        ++counts_.rejected;
        if (owner) owner->OnPacketRejected(event);
        return;
    }
    if (length_ == 0) return;
    auto& writes = writes_[event.slot];
    const bool isEmpty = writes == 0;
    hasNewData_ = !event.late || isEmpty;
    if (event.late && isEmpty) ++(owner && owner->OnLatePacket(event.data) ? counts_.lateUsed : counts_.lateRefused);

    if (priming) {
        if (writeFillReset_.exchange(false)) writeFill_.Init(kFillWindows, kFillWindowSamples);
        writeFill_.Update(kFillOffset - std::max(0, 2 * extraLatency - GetAvailable(0)), samplesPerPacket);
        writeFillPeak_ = writeFill_.max;
    }
    for (int c = 0; c < channelCount; ++c) {
        writePointers_[c] = ring_.data() + int64_t{c} * length_ + event.slot * samplesPerPacket;
    }
    if (owner) owner->OnCopySamples(event, writePointers_.data());
    if (writes < 255) ++writes;  // last: the reader takes the samples as complete
}

void CRtpBuffer::OnGapEvent(const RtpGapEvent& gap) {
    // A gap that laps a slow reader must not leave it old samples to play.
    const int count = std::min(static_cast<uint16_t>(gap.lastMissing - gap.firstMissing) + 1, length_ ? GetSlots() : 0);
    for (int i = 1; i <= count; ++i) writes_[Mod(int64_t{GetNewestSlot()} + i, GetSlots())] = 0;
    if (owner) owner->OnGap(gap);
}

void CRtpBuffer::OnResync() {
    if (owner) owner->OnResync();
}

// ---- Reader ----

// The oldest slot that may still change.
int CRtpBuffer::GetLatencySlot(int offset) const {
    return Mod(int64_t{GetNewestSlot()} - depth + 1 + offset, GetSlots());
}

bool CRtpBuffer::HasBlock(int offset) const {
    if (length_ == 0 || IsFilling()) return false;
    const int limit = GetLatencySlot(offset) * samplesPerPacket;
    const int position = readPosition_;
    return position >= limit + samplesPerPacket || position + blockSize <= limit;
}

int CRtpBuffer::GetAvailable(int offset) const {
    if (!HasBlock(offset)) return 0;
    return Mod(int64_t{GetLatencySlot(offset)} * samplesPerPacket - readPosition_, length_) / blockSize * blockSize;
}

void CRtpBuffer::TakeSlot(int slot) {
    const int writes = writes_[slot].exchange(0);
    if (writes > 2 || (writes == 2 && !toleratesDoubleWrite)) ++counts_.excess;
    if (writes > 0) return;
    ++counts_.missing;
    const Newest newest = GetNewest();
    const int age = Mod(int64_t{newest.slot} - slot, GetSlots());
    if (owner) owner->OnPacketMissing(static_cast<uint16_t>(newest.sequence - age));
    for (int c = 0; c < channelCount; ++c) {
        std::fill_n(ring_.data() + int64_t{c} * length_ + slot * samplesPerPacket, samplesPerPacket, 0);
    }
}

bool CRtpBuffer::ReadBlock() {
    if (length_ == 0) return false;
    if (resetRequested_.exchange(false)) ResetReader();
    if (!HasBlock(0)) return false;
    const int position = readPosition_;
    for (int c = 0; c < channelCount; ++c) readPointers_[c] = ring_.data() + int64_t{c} * length_ + position;
    // A slot is judged with its first sample, since a block may end inside it.
    const auto firstSlotFrom = [&](int sample) { return (sample + samplesPerPacket - 1) / samplesPerPacket; };
    for (int slot = firstSlotFrom(position); slot < firstSlotFrom(position + blockSize); ++slot) TakeSlot(slot);
    readPosition_ = (position + blockSize) % length_;
    return true;
}

// --- Idle: no program switches these on ---

void CRtpBuffer::SkipTo(int position) {
    if (position == readPosition_) return;
    for (int at = readPosition_; at != position; at = (at + 1) % length_) {
        if (at % samplesPerPacket == 0) writes_[at / samplesPerPacket] = 0;
    }
    readPosition_ = position;
    ++counts_.excess;
}

bool CRtpBuffer::ReadBlockPrimed() {
    if (length_ == 0) return false;
    if (resetRequested_.exchange(false)) ResetReader();
    const int available = GetAvailable(0);
    if (available >= blockSize / 2 + extraLatency) primed_ = true;
    if (available >= blockSize + 2 * extraLatency) {
        // Whole blocks only, and at least one must be left.
        const int kept = std::max(extraLatency, blockSize);
        const int position = Mod(int64_t{GetLatencySlot(0)} * samplesPerPacket - kept, length_);
        SkipTo(position / blockSize * blockSize);
    }
    if (!primed_) {
        ShowSilence();
        return false;
    }
    const bool hasRead = ReadBlock();
    if (!hasRead) {
        ShowSilence();
        ++counts_.underruns;
        primed_ = false;
    }
    readFill_.Update(kFillOffset - GetAvailable(0), blockSize);
    readFillPeak_ = readFill_.max;
    return hasRead;
}

void CRtpBuffer::ShowSilence() {
    std::fill(readPointers_.begin(), readPointers_.end(), silence_.data());
}

int CRtpBuffer::GetWriteMinFill() const {
    const int peak = writeFillPeak_;
    return peak == 0 ? 0 : kFillOffset - peak;
}

int CRtpBuffer::GetReadMinFill() const {
    const int peak = readFillPeak_;
    return peak == 0 ? 0 : kFillOffset - peak;
}
