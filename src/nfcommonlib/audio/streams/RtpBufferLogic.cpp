#include "nfcommonlib/audio/streams/RtpBufferLogic.h"

#include <algorithm>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace {
constexpr int kDefaultSlots = 200;
constexpr int kDefaultLossWindow = 50;
}  // namespace

const char* CRtpBufferLogic::VerdictName(Verdict verdict) {
    switch (verdict) {
        case Verdict::Valid:
            return "Valid";
        case Verdict::TimeTooOld:
            return "TimeTooOld";
        case Verdict::TimeTooNew:
            return "TimeTooNew";
        case Verdict::SeqTooOld:
            return "SeqTooOld";
        case Verdict::SeqTooNew:
            return "SeqTooNew";
    }
    return "";
}

CRtpBufferLogic::CRtpBufferLogic() {
    SetSlots(kDefaultSlots);
    SetLossWindow(kDefaultLossWindow);
}

void CRtpBufferLogic::Reset() {
    expectedSequence_ = 0;
    expectedTimestamp_ = 0;
    lastSequence_ = 0;
    resyncs_ = -1;
    statisticsResetRequested_ = false;
    resync_ = true;
    filling_ = true;
}

void CRtpBufferLogic::ResetStatistics() {
    statisticsResetRequested_ = true;
    resyncs_ = 0;
    rejected_ = 0;
}

void CRtpBufferLogic::SetSlots(int count) {
    slots_ = count;
    writeSlot_ = count - 1;
    newest_ = Newest{count - 1, static_cast<uint16_t>(expectedSequence_ - 1)};
    filling_ = true;
}

void CRtpBufferLogic::SetLossWindow(int packets) {
    lossWindow_.assign(std::max(packets, 1), 1);
    goodPackets_ = static_cast<int>(lossWindow_.size());
    lossIndex_ = 0;
}

CRtpBufferLogic::Verdict CRtpBufferLogic::Judge(int sequenceStep, int32_t timeStep) const {
    if (sequenceStep < -depth) return Verdict::SeqTooOld;
    if (sequenceStep > newPacketTolerance) return Verdict::SeqTooNew;
    if (!checkTimestamps) return Verdict::Valid;
    if (timeStep < -int64_t{depth} * samplesPerPacket) return Verdict::TimeTooOld;
    if (timeStep > int64_t{newPacketTolerance} * samplesPerPacket) return Verdict::TimeTooNew;
    return Verdict::Valid;
}

void CRtpBufferLogic::CountLoss(bool good) {
    goodPackets_ += good - lossWindow_[lossIndex_];
    lossWindow_[lossIndex_] = good;
    const int length = static_cast<int>(lossWindow_.size());
    lossIndex_ = (lossIndex_ + 1) % length;
    if (static_cast<float>(length - goodPackets_) <= static_cast<float>(length) * resyncFraction) return;
    std::fill(lossWindow_.begin(), lossWindow_.end(), 1);
    goodPackets_ = length;
    resync_ = true;
}

bool CRtpBufferLogic::Reject(RtpPacketEvent event, Verdict verdict) {
    static constexpr const char* kTexts[] = {"", "TIME OLD", "TIME PRE", "SEQN OLD", "SEQN PRE"};
    if (verbose) DebugPrintf("%s\n", kTexts[static_cast<int>(verdict)]);
    ++rejected_;
    lastVerdict_ = verdict;
    if (callback) callback->OnPacketEvent(event);
    return false;
}

void CRtpBufferLogic::MoveNewest() {
    newest_ = Newest{writeSlot_, static_cast<uint16_t>(expectedSequence_ - 1)};
    if (writeSlot_ >= depth) filling_ = false;
}

bool CRtpBufferLogic::CheckPacket(uint16_t sequence, uint32_t timestamp, const void* data) {
    int sequenceStep = static_cast<int16_t>(sequence - expectedSequence_);
    int32_t timeStep = static_cast<int32_t>(timestamp - expectedTimestamp_);
    if (verbose) {
        DebugPrintf("%8u  %10u %8u %8i %10i  ", unsigned{sequence}, timestamp, unsigned{expectedSequence_},
                    sequenceStep, timeStep);
    }
    const Verdict verdict = Judge(sequenceStep, timeStep);
    CountLoss(verdict == Verdict::Valid);
    if (statisticsResetRequested_.exchange(false)) resyncs_ = resync_ ? -1 : 0;

    RtpPacketEvent event{.sequence = sequence, .timestamp = timestamp, .data = data};
    resyncedNow_ = resync_.exchange(false);
    if (resyncedNow_) {
        ++resyncs_;
        OnResync();
        lastSequence_ = sequence - 1;
        sequenceStep = 0;
        timeStep = 0;
    } else if (verdict != Verdict::Valid) {
        return Reject(event, verdict);
    }
    lastVerdict_ = Verdict::Valid;

    const int distance = static_cast<int16_t>(sequence - lastSequence_);
    const uint16_t firstMissing = expectedSequence_;
    if (sequenceStep >= 0) expectedSequence_ = sequence + 1;
    if (sequenceStep > 0 && callback) {
        callback->OnGapEvent({firstMissing, static_cast<uint16_t>(sequence - 1), data});
    }
    if (checkTimestamps && timeStep >= 0) expectedTimestamp_ = timestamp + samplesPerPacket;
    writeSlot_ = Mod(writeSlot_ + distance, slots_);
    lastSequence_ = sequence;

    event.accepted = true;
    event.late = sequenceStep < 0;
    event.outOfOrder = sequenceStep != 0;
    event.ahead = sequenceStep > 0;
    event.slot = writeSlot_;
    if (callback) callback->OnPacketEvent(event);
    if (sequenceStep >= 0) MoveNewest();
    if (verbose) DebugPrintf("cb: %i   cn: %i \n", writeSlot_.load(), GetNewestSlot());
    return true;
}

void CRtpBufferLogic::InsertNext(const void* data) {
    writeSlot_ = Mod(writeSlot_ + 1, slots_);
    RtpPacketEvent event{.kind = RtpPacketEvent::Kind::Inserted, .data = data, .accepted = true, .slot = writeSlot_};
    if (callback) callback->OnPacketEvent(event);
    MoveNewest();
}
