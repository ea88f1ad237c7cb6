#include "platform/sound/HangProofSoundStream.h"

#include <algorithm>
#include <mutex>

#include "platform/threads/Clock.h"

namespace platform {
namespace {

constexpr TickMs kHangMs = 4000;  // without a buffer; a stream whose thread goes on gives up earlier

}  // namespace

struct CHangProofSoundStream::Work : ISoundStreamCallback {
    enum class State { Opening, Refused, Started };

    void Run(const SoundStreamFormat& format);
    void OnStreamBuffer(std::span<uint8_t> buffer) override;

    std::unique_ptr<CSoundStream> stream;  // deleted by the thread, once the owner has gone
    std::atomic<State> state{State::Opening};
    std::atomic<TickMs> lastBufferTick{0};
    CEvent answered{ResetMode::Manual}, ownerGone{ResetMode::Manual}, closed{ResetMode::Manual};

    std::mutex lock;  // guards the callback; the audio thread only tries it
    ISoundStreamCallback* callback = nullptr;
    bool isInput = false;
};

void CHangProofSoundStream::Work::Run(const SoundStreamFormat& format) {
    const bool hasStarted = stream->Start(format, *this);
    lastBufferTick = TickCount();
    state = hasStarted ? State::Started : State::Refused;
    answered.Set();
    ownerGone.Wait();
    stream.reset();
    closed.Set();
}

void CHangProofSoundStream::Work::OnStreamBuffer(std::span<uint8_t> buffer) {
    lastBufferTick = TickCount();
    const std::unique_lock guard(lock, std::try_to_lock);
    if (guard && callback) {
        callback->OnStreamBuffer(buffer);
    } else if (!isInput) {
        std::ranges::fill(buffer, 0);
    }
}

CHangProofSoundStream::CHangProofSoundStream(std::unique_ptr<CSoundStream> stream, uint32_t patienceMs)
    : patienceMs_(patienceMs), work_(std::make_shared<Work>()) {
    work_->stream = std::move(stream);
}

CHangProofSoundStream::~CHangProofSoundStream() {
    if (!work_->callback) return;
    {
        const std::lock_guard guard(work_->lock);
        work_->callback = nullptr;
    }
    work_->ownerGone.Set();
    work_->closed.Wait(patienceMs_);  // or the next one would find the device in use
}

bool CHangProofSoundStream::Start(const SoundStreamFormat& format, ISoundStreamCallback& callback) {
    work_->callback = &callback;
    work_->isInput = format.isInput;
    CThread thread;
    if (!thread.Start("Sound device", [work = work_, format] { work->Run(format); })) {
        work_->callback = nullptr;
        errorText_ = "No thread for the device";
        return false;
    }
    thread.Detach();
    work_->answered.Wait(patienceMs_);
    if (work_->state == Work::State::Refused) errorText_ = work_->stream->GetErrorText();
    return work_->state != Work::State::Refused;
}

bool CHangProofSoundStream::IsMapped() const {
    return work_->state == Work::State::Started && work_->stream->IsMapped();
}

void CHangProofSoundStream::RequestStop() {
    if (work_->state == Work::State::Started) work_->stream->RequestStop();
}

// The stream cannot tell that its own thread hangs. PulseAudio's library does that to a recording whose server ends.
bool CHangProofSoundStream::HasFailed() const {
    if (work_->state != Work::State::Started) return work_->state == Work::State::Refused;
    const TickMs lastBufferTick = work_->lastBufferTick;  // read before the clock, or it could be later
    return work_->stream->HasFailed() || TickCount() - lastBufferTick > kHangMs;
}

bool CHangProofSoundStream::IsOpening() const {
    return work_->state == Work::State::Opening;
}

int CHangProofSoundStream::GetDelayFrames() const {
    return work_->state == Work::State::Started ? work_->stream->GetDelayFrames() : 0;
}

}  // namespace platform
