#include "nfcommonlib/data/buffers/CircularBuffer.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <new>
#include <numeric>

#include "nfcommonlib/data/numbers/CommonMultiple.h"

namespace {

constexpr int kMaxMultiplier = 64;

std::atomic_ref<int32_t> Shared(int32_t& word) {
    return std::atomic_ref<int32_t>(word);
}

bool IsValid(const CCircularBufferSettings& settings) {
    const auto isMultiplier = [](int value) { return value >= 1 && value <= kMaxMultiplier; };
    const int channels = settings.ringChannels + settings.blockChannels;
    return settings.processBlock > 0 && settings.deviceBlock > 0 && settings.latency > 0 &&
           settings.ringChannels >= 0 && settings.blockChannels >= 0 &&
           (settings.multipliers.empty() || settings.multipliers.size() == static_cast<size_t>(channels)) &&
           std::ranges::all_of(settings.multipliers, isMultiplier);
}

}  // namespace

bool CCircularBuffer::Create(const CCircularBufferSettings& settings) {
    Close();
    if (!IsValid(settings)) return false;
    processBlock_ = settings.processBlock;
    deviceBlock_ = settings.deviceBlock;
    latency_ = settings.latency;
    errorHoldoff_ = settings.errorHoldoff;
    const CommonMultiple ring = FindCommonMultipleFrom(
        processBlock_, deviceBlock_, settings.wantedLength / processBlock_, settings.wantedLength / deviceBlock_);
    if (latency_ >= ring.length) return false;

    int64_t slots = 0;
    if (settings.checkSlots) {
        const int64_t common = std::gcd(ring.countA, ring.countB);
        slotsPerDeviceBlock_ = static_cast<int>(ring.countA / common);
        slotsPerProcessBlock_ = static_cast<int>(ring.countB / common);
        // An even number keeps the samples after the flags aligned.
        slots = (ring.countA * slotsPerProcessBlock_ + 1) / 2 * 2;
    }
    const int channels = settings.ringChannels + settings.blockChannels;
    multipliers_ = settings.multipliers;
    multipliers_.resize(static_cast<size_t>(channels), 1);
    int64_t totalBytes = sizeof(CCircularBufferHeader) + 2 * slots + int64_t{channels} * 4;
    for (int i = 0; i < channels; i++)
        totalBytes += multipliers_[i] * (i < settings.ringChannels ? ring.length : processBlock_) * 4;
    if (totalBytes > INT32_MAX) return false;

    ringLength_ = static_cast<int>(ring.length);
    slots_ = static_cast<int>(slots);
    ringChannels_ = settings.ringChannels;
    void* block = nullptr;
    if (settings.shared) {
        const std::string sectionName = "CCircularBuffer_SharedMemory_" + settings.name;
        shared_ =
            std::make_unique<CSharedMemory>(static_cast<int>(totalBytes), SharedKind::Create, sectionName.c_str());
        block = shared_->Lock();
        shared_->Unlock();
        if (!block || !event_.Create("CircularBuffer::Event_" + settings.name)) {
            Close();
            return false;
        }
    } else {
        heap_.resize(static_cast<size_t>(totalBytes + 3) / 4);
        block = heap_.data();
    }
    header_ = new (block) CCircularBufferHeader{};
    header_->totalBytes = static_cast<int32_t>(totalBytes);
    LayOut(settings);
    Clear();
    return true;
}

void CCircularBuffer::LayOut(const CCircularBufferSettings& settings) {
    header_->processBlock = processBlock_;
    header_->deviceBlock = deviceBlock_;
    header_->latency = latency_;
    header_->nextFill = -1;
    header_->ringLength = ringLength_;
    header_->slots = slots_;
    header_->slotsPerDeviceBlock = slotsPerDeviceBlock_;
    header_->slotsPerProcessBlock = slotsPerProcessBlock_;
    header_->ringChannels = settings.ringChannels;
    header_->blockChannels = settings.blockChannels;
    header_->ringUnitBytes = ringLength_ * 4;
    header_->blockUnitBytes = processBlock_ * 4;
    settings.description.copy(header_->description, sizeof(header_->description) - 1);

    void* next = header_ + 1;
    auto* words = static_cast<int32_t*>(next);
    words = std::ranges::copy(multipliers_, words).out;
    next = words;
    fillFlags_ = static_cast<uint8_t*>(next);
    processFlags_ = fillFlags_ + slots_;
    next = processFlags_ + slots_;
    words = static_cast<int32_t*>(next);
    for (size_t i = 0; i < multipliers_.size(); i++) {
        channels_.push_back(words);
        words += multipliers_[i] * (i < static_cast<size_t>(ringChannels_) ? ringLength_ : processBlock_);
    }
    fillPointers_ = outputPointers_ = processPointers_ = channels_;
}

void CCircularBuffer::Close() {
    header_ = nullptr;
    channels_.clear();
    fillPointers_.clear();
    outputPointers_.clear();
    processPointers_.clear();
    slots_ = slotsPerDeviceBlock_ = slotsPerProcessBlock_ = 0;
    fillPos_ = processPos_ = lastProcessPos_ = holdoff_ = 0;
    event_.Close();
    shared_.reset();
    heap_.clear();
}

void CCircularBuffer::Clear() {
    if (!header_) return;
    const auto* begin = static_cast<const uint8_t*>(static_cast<void*>(header_));
    memset(fillFlags_, 0, static_cast<size_t>(begin + header_->totalBytes - fillFlags_));
    const int outputPos = (ringLength_ + fillPos_ - RoundUp(latency_, deviceBlock_)) % ringLength_;
    header_->outputPos = outputPos;
    // The first blocks taken out were never filled; they count as processed.
    std::fill(processFlags_ + outputPos / deviceBlock_ * slotsPerDeviceBlock_, processFlags_ + slots_, uint8_t{1});
}

int32_t* CCircularBuffer::GetRingFrame(int channel, int frame) const {
    return channels_[channel] + frame * multipliers_[channel];
}

// Marks the slots of a device block as filled, or as taken out; true when one of them wasn't in the state it should be.
bool CCircularBuffer::CountSlots(int firstSlot, uint8_t* flags, bool isFill) {
    bool hasError = false;
    for (int slot = firstSlot; slot < firstSlot + slotsPerDeviceBlock_; slot++) {
        std::atomic_ref<uint8_t> flag(flags[slot]);
        const uint8_t before = isFill ? flag.fetch_add(1) : flag.exchange(0);
        hasError |= before != (isFill ? 0 : 1);
    }
    return hasError;
}

bool CCircularBuffer::BeginFill(int frames) {
    if (!header_ || frames != deviceBlock_) return false;
    (void)Shared(header_->processPos).load(std::memory_order_acquire);
    const int outputPos = (fillPos_ - RoundUp(latency_, frames) + ringLength_) % ringLength_;
    Shared(header_->outputPos) = outputPos;
    const int32_t threshold = Shared(header_->startThreshold);
    const bool advances =
        threshold == 0 ? Shared(header_->processingStarted) != 0 : Shared(header_->startCounter) >= threshold;
    Shared(header_->nextFill) = advances ? (fillPos_ + frames) % ringLength_ : fillPos_;
    for (int channel = 0; channel < ringChannels_; channel++) {
        fillPointers_[channel] = GetRingFrame(channel, fillPos_);
        outputPointers_[channel] = GetRingFrame(channel, outputPos);
    }
    if (!advances) return true;

    const bool fillError = CountSlots(fillPos_ / frames * slotsPerDeviceBlock_, fillFlags_, true);
    const bool outputError = CountSlots(outputPos / frames * slotsPerDeviceBlock_, processFlags_, false);
    if (fillError) Shared(header_->fillErrors)++;
    if (outputError) Shared(header_->outputErrors)++;
    holdoff_ = std::max(0, holdoff_ - frames);
    if ((fillError || outputError) && holdoff_ == 0) {
        Shared(header_->errorEvents)++;
        holdoff_ = errorHoldoff_;
    }
    return true;
}

void CCircularBuffer::CommitFill() {
    if (!header_) return;
    const int32_t nextFill = Shared(header_->nextFill).exchange(-1);
    if (nextFill < 0 || nextFill >= ringLength_) return;
    fillPos_ = nextFill;
    Shared(header_->fillPos).store(nextFill, std::memory_order_release);
}

bool CCircularBuffer::BeginProcess() {
    if (!header_) return false;
    Shared(header_->processingStarted) = 1;
    const int fillBegin = Shared(header_->fillPos).load(std::memory_order_acquire);
    const int fillEnd = fillBegin + deviceBlock_;
    const int processEnd = processPos_ + processBlock_;
    const bool overlaps =
        (processPos_ < fillEnd && fillEnd <= processEnd) || (fillBegin < processEnd && processEnd <= fillEnd);
    if (overlaps) return false;

    lastProcessPos_ = processPos_;
    Shared(header_->lastProcessPos) = lastProcessPos_;
    for (int channel = 0; channel < ringChannels_; channel++)
        processPointers_[channel] = GetRingFrame(channel, processPos_);
    processPos_ = processEnd % ringLength_;
    Shared(header_->processPos).store(processPos_, std::memory_order_release);
    return true;
}

void CCircularBuffer::EndProcess() {
    if (!header_) return;
    const int firstSlot = lastProcessPos_ / processBlock_ * slotsPerProcessBlock_;
    for (int slot = firstSlot; slot < firstSlot + slotsPerProcessBlock_; slot++) {
        std::atomic_ref(fillFlags_[slot]).store(0);
        std::atomic_ref(processFlags_[slot]).fetch_add(1);
    }
    // Hands the processed samples to BeginFill.
    Shared(header_->processPos).store(processPos_, std::memory_order_release);
}
