#include "nfguivis/analysers/AnalyserFeed.h"

#include <algorithm>
#include <array>
#include <utility>

#include "glisseo/math/SampleConversion.h"

namespace nfgui {

void CSampleQueue::Put(std::span<const int32_t> samples, bool is24Bit) {
    const int count = static_cast<int>(samples.size());
    if (fifo_.GetFree() < count * kSampleBytes) return;
    const int64_t gain = is24Bit ? 1 : 256;
    std::array<int32_t, kPieceSamples> piece;
    for (int done = 0; done < count; done += kPieceSamples) {
        const int length = std::min(count - done, kPieceSamples);
        for (int i = 0; i < length; ++i) piece[i] = ClampToInt32(samples[done + i] * gain);
        fifo_.Put(piece.data(), length * kSampleBytes);
    }
}

void CSampleQueue::Drain(const Consumer& consumer) {
    std::array<int32_t, kPieceSamples> piece;
    for (int left = GetCount(); left > 0; left -= kPieceSamples) {
        const int length = std::min(left, kPieceSamples);
        fifo_.Get(piece.data(), length * kSampleBytes);
        consumer(std::span(piece).first(length));
    }
}

CAnalyserFeed::CAnalyserFeed(const char* threadName, CSampleQueue::Consumer consumer)
    : consumer_(std::move(consumer)), thread_(threadName, this) {
    thread_.Start();
}

void CAnalyserFeed::SetSampleRate(int hz) {
    constexpr int kWakesPerSecond = 60;  // displays show fewer pictures than that
    worthWakingFor_ = hz / kWakesPerSecond;
}

void CAnalyserFeed::AddSamples(std::span<const int32_t> samples, bool is24Bit) {
    queue_.Put(samples, is24Bit);
    if (queue_.GetCount() >= worthWakingFor_) thread_.Wake();
}

void CAnalyserFeed::ThreadProc(CSimpleThread& thread) {
    platform::SetFlushToZero();
    while (thread.WaitForStop(1000)) queue_.Drain(consumer_);
}

}  // namespace nfgui
