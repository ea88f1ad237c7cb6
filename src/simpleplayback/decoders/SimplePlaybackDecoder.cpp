#include "simpleplayback/decoders/SimplePlaybackDecoder.h"

#include <algorithm>
#include <atomic>
#include <vector>

#include "glisseo/mixing/ChannelRows.h"
#include "nfaudioout/files/PlanarSamples.h"
#include "nfaudioout/files/readers/FlacReader.h"
#include "nfaudioout/files/readers/WavReader.h"
#include "nfaudioout/mpeg/MP3Decoder.h"
#include "nfcommonlib/data/buffers/MultiFifo.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace {

constexpr int kLowestRate = 4000, kHighestRate = 384000;  // Hz; beyond them the header is wrong
constexpr int kSampleBytes = sizeof(int32_t);
constexpr int kAheadSeconds = 12;  // a silent end is cut only as far as it is seen coming

class CSPDecodeMP3 final : public CSimplePlaybackDecoder {
public:
    bool IsDecoding() const override { return decoder_->IsDecoding(); }
    int GetAvailable() const override { return channels_ > 0 ? decoder_->GetBytesAvailable() / (2 * channels_) : 0; }

private:
    static constexpr int kFifoBytes = kAheadSeconds * 48000 * 2 * 2;

    bool OpenFile() override {
        decoder_->SetAffinityMask(request_.affinityMask);
        if (request_.trimSilence) decoder_->SetSilenceCheck(&silenceCheck_);
        if (!decoder_->Open(request_.path)) return false;
        channels_ = decoder_->GetChannels();
        sampleRate_ = decoder_->GetSampleRate();
        return IsFormatPlayable();
    }
    void CloseFile() override { decoder_->Stop(); }
    void Take(int32_t* const* planes, int frames) override {
        bytes_.resize(2 * static_cast<size_t>(channels_ * frames));
        decoder_->Read(bytes_);
        Int16ToPlanar(bytes_.data(), planes, channels_, channels_, frames, request_.wideSamples ? 24 : 16);
    }

    const std::unique_ptr<IMP3Decoder> decoder_ = CreateMP3Decoder(kFifoBytes);
    std::vector<uint8_t> bytes_;
};

std::unique_ptr<CSoundFileReader> OpenFlac(const std::string& path) {
    auto reader = std::make_unique<CFlacReader>();
    if (!reader->Open(path)) return nullptr;
    return reader;
}

std::unique_ptr<CSoundFileReader> OpenWave(const std::string& path) {
    constexpr int kLowestWaveRate = 32000;
    auto reader = std::make_unique<CWavReader>();
    if (!reader->Open(path) || reader->GetSampleRate() < kLowestWaveRate) return nullptr;
    return reader;
}

// Runs a reader ahead. Final, since its thread may still call it when it ends.
class CSPDecodeReader final : public CSimplePlaybackDecoder, private CSimpleThreadHandler {
public:
    using OpenReader = std::unique_ptr<CSoundFileReader>(const std::string& path);

    explicit CSPDecodeReader(OpenReader& openReader) : openReader_(openReader) {
        thread_.SetFreezeLimits(0, kFreezeOnlyReported);
    }
    ~CSPDecodeReader() override { thread_.Stop(); }
    bool IsDecoding() const override { return isDecoding_; }
    int GetAvailable() const override { return fifo_.GetFill() / kSampleBytes; }

private:
    static constexpr int kPieceFrames = 2048;
    static constexpr uint32_t kRoomWaitMs = 100;

    bool OpenFile() override {
        reader_ = openReader_(request_.path);
        if (!reader_) return false;
        channels_ = reader_->GetChannelCount();
        sampleRate_ = reader_->GetSampleRate();
        if (!IsFormatPlayable()) return false;
        fifo_.Create(channels_, sampleRate_ * kAheadSeconds * kSampleBytes, "CSimplePlaybackDecoder::fifo");
        thread_.SetAffinityMask(request_.affinityMask);
        isDecoding_ = true;
        return thread_.Start() == 0;
    }
    void CloseFile() override {
        thread_.Stop();
        isDecoding_ = false;
        reader_.reset();
        fifo_.Destroy();
    }

    void Take(int32_t* const* planes, int frames) override {
        fifo_.GetSamples(planes, frames * kSampleBytes, false);
        silenceCheck_.AddPlayed(frames);
        if (request_.trimSilence && silenceCheck_.IsAtSoundEnd()) fifo_.Skip(fifo_.GetFill());
    }

    void ThreadProc(CSimpleThread& thread) override {
        std::vector<int32_t> interleaved(static_cast<size_t>(kPieceFrames * channels_));
        const CChannelRows rows(channels_, kPieceFrames);
        for (int frames = kPieceFrames; frames == kPieceFrames && thread.IsRunning();) {
            if (fifo_.GetFreeSpace() < kPieceFrames * kSampleBytes) {
                thread.WaitForStop(kRoomWaitMs);
                continue;
            }
            frames = reader_->Read(interleaved.data(), kPieceFrames);
            Int32ToPlanar(reinterpret_cast<const uint8_t*>(interleaved.data()), rows.Get(), channels_, channels_,
                          frames, request_.wideSamples ? 24 : 16);
            silenceCheck_.Analyse(rows.Get(), channels_, frames, request_.wideSamples);
            fifo_.PutSamples(rows.Get(), frames * kSampleBytes, false);
        }
        silenceCheck_.SetComplete();
        isDecoding_ = false;
    }

    OpenReader& openReader_;
    std::unique_ptr<CSoundFileReader> reader_;
    CMultiFifo fifo_;
    std::atomic<bool> isDecoding_{false};
    CSimpleThread thread_{"CSimplePlaybackDecoder::thread", this};
};

}  // namespace

bool CSimplePlaybackDecoder::Open(const PlaybackDecodeRequest& request) {
    request_ = request;
    silenceCheck_.Init();
    isOpen_ = OpenFile();
    if (!isOpen_) Close();
    return isOpen_;
}

void CSimplePlaybackDecoder::Close() {
    isOpen_ = false;
    CloseFile();
}

bool CSimplePlaybackDecoder::IsFormatPlayable() const {
    return channels_ <= request_.channelLimit && sampleRate_ >= kLowestRate && sampleRate_ <= kHighestRate;
}

bool CSimplePlaybackDecoder::IsLookingAhead() const {
    return request_.trimSilence && IsDecoding() && !silenceCheck_.HasSoundAhead(kMaxReadFrames) &&
           GetAvailable() < (kAheadSeconds - 1) * sampleRate_;
}

void CSimplePlaybackDecoder::Read(int32_t* const* planes, int frames) {
    Take(planes, frames);
    if (request_.trimSilence && silenceCheck_.IsAtSoundEnd()) FadePlanar(planes, channels_, frames, true);
}

std::unique_ptr<CSimplePlaybackDecoder> CreateDecoderFor(const PlaybackDecodeRequest& request) {
    const std::string extension = ToLowerString(GetExtensionPart(request.path, 1));
    if (extension == "mp3" || extension == "mp2") return std::make_unique<CSPDecodeMP3>();
    if (extension == "fla" || extension == "flac") return std::make_unique<CSPDecodeReader>(OpenFlac);
    if (extension == "wav" || extension == "wave") return std::make_unique<CSPDecodeReader>(OpenWave);
    return nullptr;
}
