#include "nfaudioout/files/readers/FlacReader.h"

#include <algorithm>

#include <FLAC/stream_decoder.h>

#include "platform/files/File.h"

struct CFlacReader::Decoder {
    FLAC__StreamDecoder* stream = FLAC__stream_decoder_new();
    CFlacReader* reader = nullptr;

    ~Decoder() {
        if (stream) FLAC__stream_decoder_delete(stream);
    }

    // Once: who has opened the file counts on its channels, and somebody may write a new one in its place.
    static void OnMetadata(const FLAC__StreamDecoder*, const FLAC__StreamMetadata* metadata, void* decoder) {
        CFlacReader& reader = *static_cast<Decoder*>(decoder)->reader;
        if (metadata->type != FLAC__METADATA_TYPE_STREAMINFO || reader.channels_ > 0) return;
        const FLAC__StreamMetadata_StreamInfo& info = metadata->data.stream_info;
        reader.channels_ = static_cast<int>(info.channels);
        reader.sampleRate_ = static_cast<int>(info.sample_rate);
        reader.waiting_.reserve(size_t{FLAC__MAX_BLOCK_SIZE} * info.channels);
    }

    // A file whose channels change on the way is damaged.
    static FLAC__StreamDecoderWriteStatus OnBlock(const FLAC__StreamDecoder*, const FLAC__Frame* block,
                                                  const FLAC__int32* const samples[], void* decoder) {
        CFlacReader& reader = *static_cast<Decoder*>(decoder)->reader;
        const auto channels = static_cast<size_t>(reader.channels_);
        if (block->header.channels != channels) return FLAC__STREAM_DECODER_WRITE_STATUS_ABORT;
        const unsigned shift = 32 - block->header.bits_per_sample;
        reader.waiting_.resize(block->header.blocksize * channels);
        reader.taken_ = 0;
        for (size_t c = 0; c < channels; ++c) {
            for (size_t i = 0; i < block->header.blocksize; ++i) {
                reader.waiting_[i * channels + c] = static_cast<int32_t>(static_cast<uint32_t>(samples[c][i]) << shift);
            }
        }
        return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
    }

    // The decoder goes on with the next good block.
    static void OnError(const FLAC__StreamDecoder*, FLAC__StreamDecoderErrorStatus, void*) {}
};

CFlacReader::CFlacReader() : decoder_(std::make_unique<Decoder>()) {
    decoder_->reader = this;
}

CFlacReader::~CFlacReader() = default;

bool CFlacReader::Open(std::string_view path) {
    return decoder_->stream &&
           FLAC__stream_decoder_init_file(decoder_->stream, platform::NativePath(path).c_str(), Decoder::OnBlock,
                                          Decoder::OnMetadata, Decoder::OnError,
                                          decoder_.get()) == FLAC__STREAM_DECODER_INIT_STATUS_OK &&
           FLAC__stream_decoder_process_until_end_of_metadata(decoder_->stream) && channels_ > 0 && sampleRate_ > 0;
}

int CFlacReader::Read(int32_t* samples, int frames) {
    const auto wanted = static_cast<size_t>(frames * channels_);
    size_t done = 0;
    while (done < wanted) {
        if (taken_ == waiting_.size()) {
            waiting_.clear();
            taken_ = 0;
            // A decoder that a read error or a refused block has stopped reports success, with nothing new.
            if (!FLAC__stream_decoder_process_single(decoder_->stream) ||
                FLAC__stream_decoder_get_state(decoder_->stream) >= FLAC__STREAM_DECODER_END_OF_STREAM) {
                break;
            }
        }
        const size_t count = std::min(wanted - done, waiting_.size() - taken_);
        std::copy_n(waiting_.data() + taken_, count, samples + done);
        taken_ += count;
        done += count;
    }
    return static_cast<int>(done) / channels_;
}

bool CFlacReader::Rewind() {
    waiting_.clear();
    taken_ = 0;
    return FLAC__stream_decoder_reset(decoder_->stream) &&
           FLAC__stream_decoder_process_until_end_of_metadata(decoder_->stream);
}
