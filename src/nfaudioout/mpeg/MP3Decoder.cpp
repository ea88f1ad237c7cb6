#include "nfaudioout/mpeg/MP3Decoder.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <optional>

#include "nfaudioout/files/SilenceCheck.h"
#include "nfaudioout/mpeg/MpegStream.h"
#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/data/numbers/NextRandom.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace {

constexpr int kMaxFrameSamples = 1152, kSampleBytes = 2;
constexpr uint32_t kRoomWaitMs = 20;
constexpr int kLowestPriority = -2;
constexpr int kScanFreezeLimitMs = 30000;

// From the decoder's fixed point to 16 bits, with triangular dither and noise shaping.
class CDither {
public:
    int32_t operator()(mad_fixed_t input) {
        constexpr int kDroppedBits = MAD_F_FRACBITS + 1 - 16;
        constexpr int64_t kMask = (1 << kDroppedBits) - 1, kMin = -MAD_F_ONE, kMax = MAD_F_ONE - 1;
        int64_t sample = input + errors_[0] - errors_[1] + errors_[2];
        errors_[2] = errors_[1];
        errors_[1] = errors_[0] / 2;
        const uint32_t random = NextRandom(random_);
        int64_t out = sample + (1 << (kDroppedBits - 1)) + (random & kMask) - (random_ & kMask);
        random_ = random;
        if (out > kMax) sample = std::min(sample, kMax);
        if (out < kMin) sample = std::max(sample, kMin);
        out = std::clamp(out, kMin, kMax) & ~kMask;
        errors_[0] = sample - out;
        return static_cast<int32_t>(out >> kDroppedBits);
    }

private:
    std::array<int64_t, 3> errors_{};
    uint32_t random_ = 0;
};

int64_t DurationMs(const mad_header& header, int64_t frames) {
    return frames * 32 * MAD_NSBSAMPLES(&header) * 1000 / header.samplerate;
}

class CMP3Decoder final : public IMP3Decoder, private CSimpleThreadHandler {
public:
    explicit CMP3Decoder(int fifoBytes) : fifo_(fifoBytes) {
        fifo_.CreateLock();  // both sides empty it
        lengthThread_.SetPriority(kLowestPriority);
        lengthThread_.SetFreezeLimits(kScanFreezeLimitMs, kFreezeOnlyReported);
        decodeThread_.SetFreezeLimits(0, kFreezeOnlyReported);
    }
    ~CMP3Decoder() override { Stop(); }

    void SetAffinityMask(uint64_t mask) override { decodeThread_.SetAffinityMask(mask); }
    void SetSilenceCheck(CSilenceCheck* check) override { silenceCheck_ = check; }

    bool Open(const std::string& path) override {
        Stop();
        path_ = path;
        if (path.starts_with("http://") || path.starts_with("ftp://") || !Start(std::string_view(path))) return false;
        lengthThread_.Start();
        return true;
    }
    bool OpenMemory(std::span<const uint8_t> memory) override {
        Stop();
        return Start(memory);
    }

    int GetChannels() const override { return channels_; }
    int GetSampleRate() const override { return sampleRate_; }
    uint64_t GetSourceSize() const override { return sourceSize_; }
    int64_t GetDurationMs() const override { return exactMs_ > 0 ? exactMs_.load() : estimatedMs_; }
    int GetBitrateKbps() const override { return bitrateKbps_; }

    bool IsDecoding() const override { return isDecoding_; }
    uint64_t GetBytesDecoded() const override { return bytesDecoded_; }
    int GetBytesAvailable() const override { return fifo_.GetUsed(); }
    int Read(std::span<uint8_t> buffer) override;
    void Seek(int64_t ms) override;

    void Pause() override { isPaused_ = true; }
    void Resume() override { isPaused_ = false; }
    bool IsPaused() const override { return isPaused_; }

    void SignalStop() override {
        decodeThread_.RequestStop();
        lengthThread_.RequestStop();
    }
    void Stop() override {
        SignalStop();
        decodeThread_.Stop();
        lengthThread_.Stop();
        isDecoding_ = false;
        stream_.reset();
        fifo_.Reset();
    }

private:
    static constexpr double kNoSeek = -1;

    template <class Source>
    bool Start(Source source);
    void ThreadProc(CSimpleThread& thread) override { &thread == &decodeThread_ ? Decode() : ScanLength(); }
    void ScanLength();
    void Decode();
    bool IsSeekReady() const { return seekShare_ != kNoSeek && exactMs_ > 0; }
    void CarryOutSeek();
    void Put(const mad_pcm& pcm);

    CFifo fifo_;
    CSilenceCheck* silenceCheck_ = nullptr;
    std::string path_;
    std::optional<CMpegStream> stream_;  // of the decode thread, while it runs
    std::array<CDither, 2> dithers_;
    int channels_ = 0, sampleRate_ = 0;
    uint64_t sourceSize_ = 0;
    int64_t estimatedMs_ = 0;
    bool isPaused_ = false;

    std::atomic<int64_t> exactMs_{0};
    std::atomic<int> bitrateKbps_{0};
    std::atomic<double> seekShare_{kNoSeek};  // of the whole length, so that it outlasts the estimate
    std::atomic<bool> isDecoding_{false};
    std::atomic<uint64_t> bytesDecoded_{0};
    CSimpleThread lengthThread_{"CMP3Decoder::length_thread", this};
    CSimpleThread decodeThread_{"CMP3Decoder::decode_thread", this};
};

template <class Source>
bool CMP3Decoder::Start(Source source) {
    channels_ = sampleRate_ = bitrateKbps_ = 0;
    bytesDecoded_ = sourceSize_ = 0;
    exactMs_ = estimatedMs_ = 0;
    seekShare_ = kNoSeek;
    isPaused_ = false;
    if (!stream_.emplace().Open(source)) {
        stream_.reset();
        return false;
    }
    channels_ = stream_->GetChannels();
    sampleRate_ = stream_->GetSampleRate();
    sourceSize_ = stream_->GetSize();
    fifo_.SetFrameBytes(channels_ * kSampleBytes);

    const mad_header& header = stream_->GetFirstHeader();
    if (const uint64_t kbps = header.bitrate / 1000) estimatedMs_ = static_cast<int64_t>(sourceSize_ * 8 / kbps);
    exactMs_ = DurationMs(header, stream_->GetXing().frames);
    if (exactMs_ > 0) bitrateKbps_ = static_cast<int>(int64_t{stream_->GetXing().bytes} * 8 / exactMs_);

    isDecoding_ = true;
    if (decodeThread_.Start() == 0) return true;
    Stop();
    return false;
}

int CMP3Decoder::Read(std::span<uint8_t> buffer) {
    const int bytes = fifo_.Get(buffer.data(), std::min(static_cast<int>(buffer.size()), fifo_.GetUsed()));
    if (silenceCheck_ && bytes > 0) {
        silenceCheck_->AddPlayed(bytes / (channels_ * kSampleBytes));
        if (silenceCheck_->IsAtSoundEnd()) fifo_.Reset();
    }
    return bytes;
}

void CMP3Decoder::Seek(int64_t ms) {
    const int64_t duration = GetDurationMs();
    if (duration > 0) seekShare_ = std::clamp(static_cast<double>(ms) / static_cast<double>(duration), 0.0, 1.0);
    decodeThread_.Wake();
}

void CMP3Decoder::ScanLength() {
    constexpr int kChangeWeight = 128, kMostVariable = 512;
    CMpegStream stream;
    if (!stream.Open(path_)) return;
    int64_t frames = 0, sum = 0;
    int kbps = 0, variability = 0;  // a constant rate wins over the mean, once it has lasted
    while (const mad_header* const header = stream.NextHeader()) {
        if (!lengthThread_.IsRunning()) return;
        const auto rate = static_cast<int>(header->bitrate / 1000);
        variability = std::clamp(variability + (kbps != 0 && kbps != rate ? kChangeWeight : -1), 0, kMostVariable);
        kbps = rate;
        sum += rate;
        ++frames;
    }
    if (frames == 0) return;
    bitrateKbps_ = variability == 0 ? kbps : static_cast<int>((2 * sum / frames + 1) / 2);
    exactMs_ = DurationMs(stream.GetFirstHeader(), frames);
}

void CMP3Decoder::Decode() {
    while (decodeThread_.IsRunning()) {
        if (IsSeekReady()) CarryOutSeek();
        if (fifo_.GetFree() < kMaxFrameSamples * channels_ * kSampleBytes) {
            decodeThread_.WaitForStop(kRoomWaitMs);
            continue;
        }
        const mad_pcm* const pcm = stream_->NextFrame();
        if (!pcm) break;
        Put(*pcm);
    }
    if (silenceCheck_) silenceCheck_->SetComplete();
    isDecoding_ = false;
}

void CMP3Decoder::CarryOutSeek() {
    const double share = seekShare_.exchange(kNoSeek);
    stream_->Seek(static_cast<uint64_t>(static_cast<double>(sourceSize_) * share));
    for (int primed = 0; share > 0 && primed < 2; ++primed) stream_->NextFrame();  // a frame rests on those before it
    fifo_.Reset();
}

void CMP3Decoder::Put(const mad_pcm& pcm) {
    int32_t rows[2][kMaxFrameSamples];
    uint8_t bytes[2 * kMaxFrameSamples * kSampleBytes];
    int count = 0;
    for (int i = 0; i < pcm.length; ++i) {
        for (int c = 0; c < channels_; ++c) {
            rows[c][i] = dithers_[c](pcm.samples[c][i]);
            bytes[count++] = static_cast<uint8_t>(rows[c][i]);
            bytes[count++] = static_cast<uint8_t>(rows[c][i] >> 8);
        }
    }
    const int32_t* const planes[] = {rows[0], rows[1]};
    if (silenceCheck_) silenceCheck_->Analyse(planes, channels_, pcm.length, false);
    bytesDecoded_ += static_cast<uint64_t>(fifo_.Put(bytes, count));
}

}  // namespace

std::unique_ptr<IMP3Decoder> CreateMP3Decoder(int fifoBytes) {
    return std::make_unique<CMP3Decoder>(fifoBytes);
}
