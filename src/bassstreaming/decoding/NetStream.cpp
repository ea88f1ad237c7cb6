#include "bassstreaming/decoding/NetStream.h"

#include <algorithm>
#include <utility>

#include "bassstreaming/decoding/StreamDecoder.h"
#include "platform/threads/Clock.h"

namespace bassstreaming {
namespace {

constexpr int kFrameBytes = 2 * sizeof(float);
constexpr int kBufferFrames = 3 * 48000;
constexpr uint32_t kRoomWaitMs = 20;

}  // namespace

CNetStream::CNetStream(StreamRequest request) : request_(std::move(request)), decoded_(kBufferFrames * kFrameBytes) {
    if (thread_.Start() != 0) state_ = State::Failed;
}

int CNetStream::GetData(std::span<float> stereo) {
    const bool hasEnded = hasEnded_ || thread_.HasFaulted();
    const int nextRateHz = putRateHz_;
    const int frames = std::min(decoded_.GetUsed() / kFrameBytes, static_cast<int>(stereo.size() / 2));
    if (frames == 0) {
        takenRateHz_ = nextRateHz;
        return hasEnded ? -1 : 0;
    }
    decoded_.Get(stereo.data(), frames * kFrameBytes);
    return frames;
}

std::string CNetStream::GetTitle() const {
    const std::lock_guard guard(textMutex_);
    return title_;
}

std::string CNetStream::GetError() const {
    const std::lock_guard guard(textMutex_);
    return error_;
}

void CNetStream::SetText(std::string& text, const std::string& value) {
    const std::lock_guard guard(textMutex_);
    text = value;
}

void CNetStream::ThreadProc(CSimpleThread& /*thread*/) {
    SetText(error_, Receive());
    hasEnded_ = true;
    if (state_ != State::Open) state_ = State::Failed;
}

void CNetStream::SetState(State state) {
    stateStart_ = platform::TickCount();
    state_ = state;
}

std::string CNetStream::Receive() {
    const auto onTitle = [this](const std::string& title) { SetText(title_, title); };
    CStreamDownload download(thread_, request_, onTitle);
    if (!download.FindServer()) return download.GetError();
    SetState(State::Connecting);
    if (!download.Open()) return download.GetError();
    headers_ = download.GetHeaders();
    SetState(State::Probing);

    const auto read = [&](std::span<uint8_t> buffer) {
        const int count = download.Read(buffer);
        downloadedBytes_ += count;
        return count;
    };
    CStreamDecoder decoder(read, onTitle);
    if (decoder.Open()) {
        format_ = decoder.GetFormat();
        putRateHz_ = takenRateHz_ = format_.rateHz;
        state_ = State::Open;
        std::span<const float> stereo;
        do {
            stereo = decoder.Decode();
        } while (Put(stereo, decoder.GetFormat().rateHz));
    }
    return download.GetError().empty() ? decoder.GetError() : download.GetError();
}

// What has another sample rate waits until all before it was taken.
// Sleeps rather than waiting for the thread's event, which the socket keeps ready meanwhile.
bool CNetStream::Put(std::span<const float> stereo, int rateHz) {
    const auto bytes = static_cast<int>(stereo.size_bytes());
    putRateHz_ = rateHz;
    while ((takenRateHz_ != rateHz || decoded_.GetFree() < bytes) && thread_.IsRunning())
        platform::SleepMs(kRoomWaitMs);
    return bytes > 0 && thread_.IsRunning() && decoded_.Put(stereo.data(), bytes) == bytes;
}

}  // namespace bassstreaming
