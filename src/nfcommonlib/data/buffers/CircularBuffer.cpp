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
    const int channels = settings.ringChannels + settings.idle.blockChannels;
    return settings.processBlock > 0 && settings.deviceBlock > 0 && settings.idle.latency > 0 &&
           settings.ringChannels >= 0 && settings.idle.blockChannels >= 0 &&
           (settings.multipliers.empty() || settings.multipliers.size() == static_cast<size_t>(channels)) &&
           std::ranges::all_of(settings.multipliers, isMultiplier);
}

}  // namespace

// --- Creation ---

bool CCircularBuffer::Create(const CCircularBufferSettings& settings) {
    Close();
    if (!IsValid(settings)) return false;
    processBlock_ = settings.processBlock;
    deviceBlock_ = settings.deviceBlock;
    ringChannels_ = settings.ringChannels;
    multipliers_ = settings.multipliers;
    multipliers_.resize(static_cast<size_t>(ringChannels_ + settings.idle.blockChannels), 1);
    latency_ = settings.idle.latency;
    errorHoldoff_ = settings.idle.errorHoldoff;

    const CommonMultiple ring = FindCommonMultipleFrom(
        processBlock_, deviceBlock_, settings.wantedLength / processBlock_, settings.wantedLength / deviceBlock_);
    if (latency_ >= ring.length) return false;
    if (settings.idle.checkSlots) PlanSlots(ring.countA, ring.countB);
    const int64_t totalBytes = CountBytes(ring.length);
    if (totalBytes > INT32_MAX) return false;
    ringLength_ = static_cast<int>(ring.length);

    void* const block =
        settings.idle.shared ? AllocateShared(settings.idle.name, totalBytes) : AllocateOnHeap(totalBytes);
    if (!block) return false;
    header_ = new (block) CCircularBufferHeader{};
    WriteHeader(totalBytes, settings.idle.description);
    LayOutChannels();
    Clear();
    return true;
}

int64_t CCircularBuffer::CountBytes(int64_t ringLength) const {
    const auto ringChannels = static_cast<size_t>(ringChannels_);
    int64_t bytes = sizeof(CCircularBufferHeader) + 2 * slots_;
    for (size_t i = 0; i < multipliers_.size(); i++) {
        bytes += 4 + 4 * multipliers_[i] * (i < ringChannels ? ringLength : processBlock_);
    }
    return bytes;
}

void* CCircularBuffer::AllocateOnHeap(int64_t bytes) {
    heap_.resize(static_cast<size_t>(bytes + 3) / 4);
    return heap_.data();
}

void CCircularBuffer::WriteHeader(int64_t totalBytes, const std::string& description) {
    header_->totalBytes = static_cast<int32_t>(totalBytes);
    header_->processBlock = processBlock_;
    header_->deviceBlock = deviceBlock_;
    header_->latency = latency_;
    header_->nextFill = -1;
    header_->ringLength = ringLength_;
    header_->slots = static_cast<int32_t>(slots_);
    header_->slotsPerDeviceBlock = slotsPerDeviceBlock_;
    header_->slotsPerProcessBlock = slotsPerProcessBlock_;
    header_->ringChannels = ringChannels_;
    header_->blockChannels = static_cast<int32_t>(multipliers_.size()) - ringChannels_;
    header_->ringUnitBytes = ringLength_ * 4;
    header_->blockUnitBytes = processBlock_ * 4;
    description.copy(header_->description, sizeof(header_->description) - 1);
}

void CCircularBuffer::LayOutChannels() {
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
    const int outputPos = FindOutput();
    header_->outputPos = outputPos;
    // The first blocks taken out were never filled; they count as processed.
    std::fill(processFlags_ + outputPos / deviceBlock_ * slotsPerDeviceBlock_, processFlags_ + slots_, uint8_t{1});
}

int32_t* CCircularBuffer::GetRingFrame(int channel, int frame) const {
    return channels_[channel] + frame * multipliers_[channel];
}

// --- Audio routine ---

bool CCircularBuffer::BeginFill(int frames) {
    if (!header_ || frames != deviceBlock_) return false;
    (void)Shared(header_->processPos).load(std::memory_order_acquire);  // with the samples that EndProcess has left
    const bool advances =
        Shared(header_->startThreshold) == 0 ? Shared(header_->processingStarted) != 0 : HasReachedThreshold();
    Shared(header_->nextFill) = advances ? (fillPos_ + frames) % ringLength_ : fillPos_;
    for (int channel = 0; channel < ringChannels_; channel++) {
        fillPointers_[channel] = GetRingFrame(channel, fillPos_);
    }
    if (advances && slots_ > 0) CheckSlots();
    return true;
}

void CCircularBuffer::CommitFill() {
    if (!header_) return;
    const int32_t nextFill = Shared(header_->nextFill).exchange(-1);
    if (nextFill < 0 || nextFill >= ringLength_) return;
    fillPos_ = nextFill;
    Shared(header_->fillPos).store(nextFill, std::memory_order_release);
}

// --- Processing thread ---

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
    if (slots_ > 0) MarkProcessed();
    // Hands the processed samples to BeginFill.
    Shared(header_->processPos).store(processPos_, std::memory_order_release);
}

// --- Idle: no program switches these on ---

void* CCircularBuffer::AllocateShared(const std::string& name, int64_t bytes) {
    const std::string sectionName = "CCircularBuffer_SharedMemory_" + name;
    shared_ = std::make_unique<CSharedMemory>(static_cast<int>(bytes), SharedKind::Create, sectionName.c_str());
    void* const block = shared_->Lock();
    shared_->Unlock();
    if (block && event_.Create("CircularBuffer::Event_" + name)) return block;
    Close();
    return nullptr;
}

bool CCircularBuffer::HasReachedThreshold() const {
    return Shared(header_->startCounter) >= Shared(header_->startThreshold);
}

int CCircularBuffer::FindOutput() const {
    return (fillPos_ - RoundUp(latency_, deviceBlock_) + ringLength_) % ringLength_;
}

int32_t* const* CCircularBuffer::GetOutputPointers() {
    const int outputPos = FindOutput();
    Shared(header_->outputPos) = outputPos;
    for (int channel = 0; channel < ringChannels_; channel++) {
        outputPointers_[channel] = GetRingFrame(channel, outputPos);
    }
    return outputPointers_.data();
}

// A slot is the longest piece of which both kinds of block are whole multiples.
void CCircularBuffer::PlanSlots(int64_t processBlocks, int64_t deviceBlocks) {
    const int64_t common = std::gcd(processBlocks, deviceBlocks);
    slotsPerDeviceBlock_ = static_cast<int>(processBlocks / common);
    slotsPerProcessBlock_ = static_cast<int>(deviceBlocks / common);
    // An even number keeps the samples after the flags aligned.
    slots_ = (processBlocks * slotsPerProcessBlock_ + 1) / 2 * 2;
}

void CCircularBuffer::CheckSlots() {
    const bool fillError = CountSlots(fillPos_ / deviceBlock_ * slotsPerDeviceBlock_, fillFlags_, true);
    const bool outputError = CountSlots(FindOutput() / deviceBlock_ * slotsPerDeviceBlock_, processFlags_, false);
    if (fillError) Shared(header_->fillErrors)++;
    if (outputError) Shared(header_->outputErrors)++;
    holdoff_ = std::max(0, holdoff_ - deviceBlock_);
    if ((fillError || outputError) && holdoff_ == 0) {
        Shared(header_->errorEvents)++;
        holdoff_ = errorHoldoff_;
    }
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

void CCircularBuffer::MarkProcessed() {
    const int firstSlot = lastProcessPos_ / processBlock_ * slotsPerProcessBlock_;
    for (int slot = firstSlot; slot < firstSlot + slotsPerProcessBlock_; slot++) {
        std::atomic_ref(fillFlags_[slot]).store(0);
        std::atomic_ref(processFlags_[slot]).fetch_add(1);
    }
}
