#include "tamberlink2/kwl/KWLaudio.h"

#include <algorithm>
#include <bit>

#include "nfcommonlib/data/numbers/LittleEndian.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace tamberlink2 {
namespace {

static_assert(std::endian::native == std::endian::little, "samples pass the FIFO as they came");

constexpr int kLongestFrameBytes = CKWLaudio::kMaxChannels * sizeof(int16_t);
constexpr int kStereoFrameBytes = 2 * sizeof(int16_t);  // the unit of the report interval, in every channel mode
constexpr size_t kNameBytes = 256;
constexpr int kFillAverageBlocks = 200;
constexpr platform::TickMs kKeepAliveMs = 5000, kStatisticsMs = 500, kAudioThreadGoneMs = 1000;

}  // namespace

CKWLaudio::CKWLaudio(Connection& connection, const KwlDescription& host, int fifoBytes)
    : connection_(connection),
      bufferLimits_(host.input),
      inputChannels_(host.inputChannels),
      fifo_(fifoBytes - fifoBytes % kLongestFrameBytes) {
    fifo_.SetName("KWL Recv");
    fillPercent_.SetLength(kFillAverageBlocks, 0);
    multichannel_.SetSize(inputChannels_, bufferLimits_.usual);
}

// --- The receive thread ---

void CKWLaudio::InitializeBuffers_TimeCriticalApp() {
    DebugPrintf("CKWLaudio::InitializeBuffers_TimeCriticalApp()\n");
    isTimeCritical_ = true;
    multichannel_.Prepare();
}

void CKWLaudio::OnAudio(std::span<const uint8_t> payload) {
    if (payload.size() <= sizeof(int32_t)) return;
    const std::span<const uint8_t> data = payload.subspan(sizeof(int32_t));
    const int bytes = std::min(ReadLittleEndian<int32_t>(payload, 0), static_cast<int32_t>(data.size()));
    if (bytes <= 0) return;
    isStreamActive_ = true;
    if (AwaitRoom(bytes))
        putEnd_ += fifo_.Put(data.data(), bytes);
    else
        ++droppedMessages_;
}

// Waiting is of use only while the FIFO is being played. The order that ends a pause stands behind this message.
bool CKWLaudio::AwaitRoom(int bytes) {
    while (fifo_.GetFree() < bytes) {
        const platform::TickMs askedAt = askedAt_;
        const bool willDrain = !isPaused_ || clearedEnd_ > takenEnd_;
        if (!willDrain || platform::TickCount() - askedAt > kAudioThreadGoneMs || !connection_.WaitForRoom())
            return false;
    }
    return true;
}

void CKWLaudio::OnName(std::span<const uint8_t> payload) {
    if (payload.size() == kNameBytes) name_.assign(payload.begin(), std::ranges::find(payload, 0));
}

void CKWLaudio::OnMultichannelBlock(std::span<const uint8_t> payload) {
    if (multichannel_.OnBlock(payload) == CKwlMultichannel::Result::NoRoom) ++rejectedBlocks_;
}

void CKWLaudio::HandleControl(const KwlControl& control) {
    switch (control.kind) {
        case KwlControl::kReportInterval:
            reportIntervalFrames_ = control.a;
            return SendFifoStatus();
        case KwlControl::kBufferSize:
            if (control.a < bufferLimits_.minimum || control.a > bufferLimits_.maximum) return;
            multichannel_.SetSize(inputChannels_, control.a);
            if (isTimeCritical_) multichannel_.Prepare();
            return;
        case KwlControl::kCommand:
            return RunCommand(control.a, control.b, control.c);
        default:
            return;
    }
}

void CKWLaudio::RunCommand(int32_t command, int32_t first, int32_t second) {
    const auto toGain = [](int32_t value) { return value == kUnityGain - 1 ? kUnityGain : value; };
    switch (command) {
        case KwlControl::kClear:
            flushEnd_ = 0;
            countedFrom_ = clearedEnd_ = putEnd_.load();
            return SendFifoStatus();
        case KwlControl::kSetGains:
            gains_[0] = toGain(first);
            gains_[1] = toGain(second);
            return;
        case KwlControl::kPause:
            isPaused_ = first != 0;
            return;
        case KwlControl::kResetBlockCounts:
            rejectedBlocks_ = 0;
            return;
        case KwlControl::kResetFifoCounts:
            underruns_ = droppedMessages_ = 0;
            return;
        case KwlControl::kSetChannelMode:
            if (first == 1 || first == 2 || first == kMaxChannels) channelMode_ = first;
            return;
        case KwlControl::kFlush:
            flushEnd_ = putEnd_ > std::max<uint64_t>(takenEnd_, clearedEnd_) ? putEnd_.load() : 0;
            return;
        default:
            return;
    }
}

// --- The audio thread ---

bool CKWLaudio::ReadAudio(std::span<int16_t> samples, int channelMode) {
    askedAt_ = platform::TickCount();
    if (!isStreamActive_ || samples.empty()) return false;
    if (const uint64_t clearedEnd = clearedEnd_; clearedEnd > takenEnd_) {
        takenEnd_ += fifo_.Get(nullptr, static_cast<int>(clearedEnd - takenEnd_));
    }
    const int fill = fifo_.GetUsed(), wanted = static_cast<int>(samples.size_bytes());
    fillPercent_.Add(static_cast<int>(int64_t{fill - wanted} * 100 / std::max(fifo_.GetSize() - wanted, 1)));
    isStarted_ |= fill > startThresholdBytes_;
    if (!isStarted_ || isPaused_) return false;
    Play(samples, channelMode * static_cast<int>(sizeof(int16_t)));
    return true;
}

void CKWLaudio::Play(std::span<int16_t> samples, int frameBytes) {
    // A message may end inside a frame. Taking that part would make the channels change places.
    const int wanted = static_cast<int>(samples.size_bytes());
    const int taken = fifo_.Get(samples.data(), std::min(wanted, fifo_.GetUsed() / frameBytes * frameBytes));
    std::ranges::fill(samples.subspan(taken / sizeof(int16_t)), 0);
    const uint64_t start = takenEnd_.fetch_add(taken);

    bool isStatusDue = false;
    if (uint64_t flushEnd = flushEnd_; flushEnd != 0 && start + taken >= flushEnd) {
        flushEnd_.compare_exchange_strong(flushEnd, 0);
        countedFrom_ = start;
        isStatusDue = true;
    }
    if (taken < wanted) {
        ++underruns_;
        isStarted_ = false;
        isStatusDue = true;
    }
    const int interval = reportIntervalFrames_;
    if (interval == 0) return;
    framesSinceReport_ += wanted / kStereoFrameBytes;
    if (framesSinceReport_ >= interval) {
        framesSinceReport_ = 0;
        isStatusDue = true;
    }
    if (isStatusDue) isStatusDue_ = true;
}

// --- Reports ---

void CKWLaudio::SendDueFifoStatus() {
    if (isStatusDue_.exchange(false)) SendFifoStatus();
}

// It invites the sender to keep the FIFO a quarter full, and playing then starts at an eighth.
void CKWLaudio::SendFifoStatus() {
    if (reportIntervalFrames_ == 0) return;
    const int size = fifo_.GetSize();
    startThresholdBytes_ = size / 8;
    const uint64_t countedFrom = countedFrom_, playedEnd = std::max<uint64_t>(takenEnd_, clearedEnd_);
    const uint64_t played = playedEnd - countedFrom;
    const auto fill = static_cast<int32_t>(std::max<uint64_t>(putEnd_, playedEnd) - playedEnd);
    connection_.Report(KwlControl{KwlControl::kFifoStatus, std::max(0, size / 4 - fill), static_cast<int32_t>(played),
                                  static_cast<int32_t>(played >> 32), fill}
                           .ToPackage());
}

void CKWLaudio::OnTimer() {
    const platform::TickMs now = platform::TickCount();
    if (now - keptAliveAt_ > kKeepAliveMs) {
        keptAliveAt_ = now;
        connection_.Report(KwlControl{KwlControl::kKeepAlive}.ToPackage());
    }
    const KwlStatistics statistics{rejectedBlocks_, underruns_, droppedMessages_, fillPercent_.GetAverage()};
    if (now - reportedAt_ <= kStatisticsMs || statistics == reported_) return;
    reportedAt_ = now;
    reported_ = statistics;
    connection_.Report(statistics.ToPackage());
}

}  // namespace tamberlink2
