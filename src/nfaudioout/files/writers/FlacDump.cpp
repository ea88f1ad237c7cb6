#include "nfaudioout/files/writers/FlacDump.h"

#include <algorithm>

#include <FLAC/stream_encoder.h>

#include "platform/files/File.h"

namespace {

constexpr int kCompositeRateHz = 128000;  // and above
constexpr int kCompositeCompression = 4;

}  // namespace

// libFLAC and the file that it writes through us.
struct CFlacDump::Encoder {
    explicit Encoder(CFlacDump& owner) : dump(owner) {}
    ~Encoder() {
        if (!flac) return;
        FLAC__stream_encoder_finish(flac);
        FLAC__stream_encoder_delete(flac);
    }

    bool Store(std::span<const uint8_t> bytes, uint32_t frames) {
        if (!file.Write(bytes)) {
            file.Truncate(dump.fileBytes_);
            return false;
        }
        dump.fileBytes_ = std::max(dump.fileBytes_, static_cast<int64_t>(file.GetPosition()));
        dump.fileFrames_ += frames;
        return true;
    }

    static FLAC__StreamEncoderWriteStatus OnWrite(const FLAC__StreamEncoder*, const FLAC__byte* bytes, size_t count,
                                                  uint32_t frames, uint32_t, void* self) {
        return static_cast<Encoder*>(self)->Store({bytes, count}, frames)
                   ? FLAC__STREAM_ENCODER_WRITE_STATUS_OK
                   : FLAC__STREAM_ENCODER_WRITE_STATUS_FATAL_ERROR;
    }
    static FLAC__StreamEncoderSeekStatus OnSeek(const FLAC__StreamEncoder*, FLAC__uint64 position, void* self) {
        return static_cast<Encoder*>(self)->file.Seek(position) ? FLAC__STREAM_ENCODER_SEEK_STATUS_OK
                                                                : FLAC__STREAM_ENCODER_SEEK_STATUS_ERROR;
    }
    static FLAC__StreamEncoderTellStatus OnTell(const FLAC__StreamEncoder*, FLAC__uint64* position, void* self) {
        *position = static_cast<Encoder*>(self)->file.GetPosition();
        return FLAC__STREAM_ENCODER_TELL_STATUS_OK;
    }

    CFlacDump& dump;
    platform::CFile file;
    FLAC__StreamEncoder* const flac = FLAC__stream_encoder_new();
};

CFlacDump::CFlacDump() = default;

CFlacDump::~CFlacDump() {
    CloseDump();
}

int CFlacDump::Open(const std::string& fileName, int channels, int sampleRate) {
    Close();
    fileFrames_ = fileBytes_ = 0;
    auto encoder = std::make_unique<Encoder>(*this);
    FLAC__StreamEncoder* const flac = encoder->flac;
    if (!flac || !encoder->file.Open(fileName, platform::CFile::Mode::Write)) return 1;
    FLAC__stream_encoder_set_channels(flac, channels);
    FLAC__stream_encoder_set_sample_rate(flac, sampleRate);
    FLAC__stream_encoder_set_bits_per_sample(flac, samples24 ? 24 : 16);
    FLAC__stream_encoder_set_streamable_subset(flac, false);
    if (channels == 1 && sampleRate >= kCompositeRateHz) {
        FLAC__stream_encoder_set_compression_level(flac, kCompositeCompression);
    }
    if (FLAC__stream_encoder_init_stream(flac, Encoder::OnWrite, Encoder::OnSeek, Encoder::OnTell, nullptr,
                                         encoder.get()) != FLAC__STREAM_ENCODER_INIT_STATUS_OK) {
        return 1;
    }
    encoder_ = std::move(encoder);
    return 0;
}

int CFlacDump::Write(const void* data, int bytes) {
    if (!encoder_) return -1;
    if (!HasRoom()) {
        SetLimitReached();
        return 1;
    }
    const uint32_t frames = bytes / sizeof(int32_t) / FLAC__stream_encoder_get_channels(encoder_->flac);
    return FLAC__stream_encoder_process_interleaved(encoder_->flac, static_cast<const int32_t*>(data), frames) ? 0 : -1;
}

void CFlacDump::Close() {
    encoder_.reset();
}
