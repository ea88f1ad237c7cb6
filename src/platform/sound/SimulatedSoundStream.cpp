#include "platform/sound/SimulatedSoundStream.h"

#include <algorithm>
#include <cstring>
#include <random>

#include "platform/sound/SimulatedSound.h"
#include "platform/threads/Clock.h"

namespace platform {
namespace {

class CSimulatedSoundStream : public CSoundStream {
public:
    ~CSimulatedSoundStream() override { thread_.Stop(); }

    bool Start(const SoundStreamFormat& format, ISoundStreamCallback& callback) override;

private:
    bool Run();
    void MoveBuffer();
    // copy(the sample in the buffer, the upper bytes of its word in the rows)
    template <class Copy>
    void ForEachSample(Copy copy);

    SoundStreamFormat format_;
    ISoundStreamCallback* callback_ = nullptr;
    SimulatedSoundSettings settings_;
    std::unique_ptr<ISimulatedSoundSignals> signals_;
    std::vector<uint8_t> buffer_;
    std::vector<int32_t> samples_;
    std::vector<int32_t*> rows_;
};

bool CSimulatedSoundStream::Start(const SoundStreamFormat& format, ISoundStreamCallback& callback) {
    ISimulatedSoundSetup* const setup = GetSimulatedSoundSetup();
    if (setup) settings_ = setup->ReadSettings();
    const int channels = format.isInput ? settings_.inputCount : settings_.outputCount;
    if (!setup || format.channels > channels) {
        errorText_ = "Not so many channels";
        return false;
    }
    settings_.sampleRate = format.rateHz;
    settings_.bufferFrames = format.bufferFrames;
    (format.isInput ? settings_.outputCount : settings_.inputCount) = 0;
    signals_ = setup->Connect(settings_, errorText_);
    if (!signals_) return false;

    format_ = format;
    callback_ = &callback;
    buffer_.resize(static_cast<size_t>(format.GetBufferBytes()));
    samples_.resize(static_cast<size_t>(channels) * format.bufferFrames);
    for (int c = 0; c < channels; ++c) rows_.push_back(&samples_[static_cast<size_t>(c) * format.bufferFrames]);
    for (int i = 0; !format.isInput && i < format.filledBuffers; ++i) MoveBuffer();
    return StartThread(settings_.freeRunning ? 0 : format.priority, [this] { return Run(); });
}

// A thread that is late by less than the device's buffers makes up for it.
bool CSimulatedSoundStream::Run() {
    SimulatedSoundTrouble& trouble = GetSimulatedSoundTrouble();
    std::minstd_rand random;
    const int64_t startNs = MonotonicNs();
    for (double dueNs = 0; !thread_.IsStopping(); MoveBuffer()) {
        if (trouble.resetRequest.exchange(false)) return false;
        if (settings_.freeRunning) continue;
        const double speed = 1 + (settings_.clockErrorPpm + trouble.clockErrorPpm) * 1e-6;
        const double bufferNs = format_.bufferFrames * 1e9 / (format_.rateHz * speed);
        const auto nowNs = static_cast<double>(MonotonicNs() - startNs);
        dueNs = std::max(dueNs + bufferNs, nowNs - bufferNs * format_.bufferCount);
        const int64_t jitterNs = std::max(settings_.jitterUs + trouble.jitterUs, 0) * int64_t{1000};
        SleepUntilNs(startNs + static_cast<int64_t>(dueNs) +
                     std::uniform_int_distribution<int64_t>(0, jitterNs)(random));
    }
    return true;
}

template <class Copy>
void CSimulatedSoundStream::ForEachSample(Copy copy) {
    uint8_t* sample = buffer_.data();
    for (int frame = 0; frame < format_.bufferFrames; ++frame) {
        for (int c = 0; c < format_.channels; ++c, sample += format_.sampleBytes) {
            copy(sample, reinterpret_cast<uint8_t*>(rows_[static_cast<size_t>(c)] + frame + 1) - format_.sampleBytes);
        }
    }
}

void CSimulatedSoundStream::MoveBuffer() {
    const auto bytes = static_cast<size_t>(format_.sampleBytes);
    if (format_.isInput) {
        signals_->ReadInputs(rows_.data(), format_.bufferFrames);
        ForEachSample([bytes](uint8_t* sample, const uint8_t* word) { memcpy(sample, word, bytes); });
        callback_->OnStreamBuffer(buffer_);
    } else {
        callback_->OnStreamBuffer(buffer_);
        ForEachSample([bytes](const uint8_t* sample, uint8_t* word) { memcpy(word, sample, bytes); });
        signals_->WriteOutputs(rows_.data(), format_.bufferFrames);
    }
}

}  // namespace

std::unique_ptr<CSoundStream> CreateSimulatedSoundStream() {
    return std::make_unique<CSimulatedSoundStream>();
}

}  // namespace platform
