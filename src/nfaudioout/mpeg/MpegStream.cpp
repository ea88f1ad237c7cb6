#include "nfaudioout/mpeg/MpegStream.h"

#include <algorithm>

#include <id3tag.h>

namespace {

constexpr size_t kReadBytes = 32768;
constexpr int kFramesOfProof = 4;             // in a row: fewer are found in any file
constexpr uint64_t kLongestSearch = 1 << 20;  // bytes before the first frame, without tags

bool IsSameKind(const mad_header& a, const mad_header& b) {
    return a.layer == b.layer && a.samplerate == b.samplerate;
}

std::optional<CMpegStream::Xing> ParseXing(mad_bitptr bits, unsigned bitCount) {
    constexpr unsigned long kMagic = 0x58696E67, kHasFrames = 1, kHasBytes = 2, kHasContents = 4, kHasScale = 8;
    if (bitCount < 64 || mad_bit_read(&bits, 32) != kMagic) return std::nullopt;
    const unsigned long flags = mad_bit_read(&bits, 32);
    const unsigned needed = 64 + (flags & kHasFrames ? 32 : 0) + (flags & kHasBytes ? 32 : 0) +
                            (flags & kHasContents ? 800 : 0) + (flags & kHasScale ? 32 : 0);
    if (bitCount < needed) return std::nullopt;
    CMpegStream::Xing xing;
    if (flags & kHasFrames) xing.frames = static_cast<uint32_t>(mad_bit_read(&bits, 32));
    if (flags & kHasBytes) xing.bytes = static_cast<uint32_t>(mad_bit_read(&bits, 32));
    return xing;
}

}  // namespace

CMpegStream::CMpegStream() {
    mad_stream_init(&stream_);
    mad_frame_init(&frame_);
    mad_synth_init(&synth_);
}

CMpegStream::~CMpegStream() {
    mad_frame_finish(&frame_);
    mad_stream_finish(&stream_);
}

bool CMpegStream::Open(std::string_view path) {
    if (!file_.Open(path, platform::CFile::Mode::Read)) return false;
    size_ = file_.GetSize();
    return Probe();
}

bool CMpegStream::Open(std::span<const uint8_t> memory) {
    memory_ = memory;
    size_ = memory.size();
    return Probe();
}

bool CMpegStream::Probe() {
    const auto start = FindFrames();
    if (!start) return false;
    audioStart_ = *start;
    first_ = frame_.header;
    Seek(0);
    if (!NextFrame()) return false;
    const auto xing = ParseXing(stream_.anc_ptr, stream_.anc_bitlen);
    if (xing && !NextFrame()) return false;
    xing_ = xing.value_or(Xing{});
    first_ = frame_.header;
    Seek(0);
    return true;
}

std::optional<uint64_t> CMpegStream::FindFrames() {
    mad_header previous{};
    uint64_t start = 0, expected = 0;
    int inRow = 0;
    while (const mad_header* const header = NextHeader()) {
        const uint64_t position = PositionOf(stream_.this_frame);
        inRow = position == expected && IsSameKind(*header, previous) ? inRow + 1 : 1;
        if (inRow == 1) start = position;
        if (inRow == kFramesOfProof) return start;
        previous = *header;
        expected = PositionOf(stream_.next_frame);
    }
    return std::nullopt;
}

void CMpegStream::Seek(uint64_t byte) {
    bufferStart_ = readPosition_ = std::clamp(byte, audioStart_, size_);
    buffer_.clear();
    isAtEnd_ = hadCrcError_ = false;
    mad_stream_finish(&stream_);
    mad_stream_init(&stream_);
    mad_header_init(&frame_.header);
    mad_frame_mute(&frame_);
    mad_synth_mute(&synth_);
}

const mad_header* CMpegStream::NextHeader() {
    while (true) {
        if (mad_header_decode(&frame_.header, &stream_) != 0) {
            if (!Recover()) return nullptr;
        } else if (!first_ || IsSameKind(frame_.header, *first_)) {
            return &frame_.header;
        }
    }
}

const mad_pcm* CMpegStream::NextFrame() {
    while (NextHeader()) {
        const bool isGood = mad_frame_decode(&frame_, &stream_) == 0;
        const bool hasCrcError = !isGood && stream_.error == MAD_ERROR_BADCRC;
        if (!isGood && !hasCrcError) continue;
        if (hasCrcError && hadCrcError_) mad_frame_mute(&frame_);  // once, the frame before it stands in
        hadCrcError_ = hasCrcError;
        mad_synth_frame(&synth_, &frame_);
        mad_pcm& pcm = synth_.pcm;
        if (pcm.channels < GetChannels()) std::copy_n(pcm.samples[0], pcm.length, pcm.samples[1]);
        return &pcm;
    }
    return nullptr;
}

bool CMpegStream::Recover() {
    if (stream_.error == MAD_ERROR_BUFLEN || stream_.error == MAD_ERROR_BUFPTR) return Refill();
    if (stream_.error == MAD_ERROR_LOSTSYNC) {
        const auto left = static_cast<id3_length_t>(stream_.bufend - stream_.this_frame);
        if (const long size = id3_tag_query(stream_.this_frame, left); size > 0) {
            mad_stream_skip(&stream_, static_cast<unsigned long>(size));
            tagBytes_ += static_cast<uint64_t>(size);
        }
    }
    return MAD_RECOVERABLE(stream_.error);
}

bool CMpegStream::Refill() {
    if (isAtEnd_ || (!first_ && bufferStart_ > tagBytes_ + kLongestSearch)) return false;
    // No frame is as long as a read; keeping more would only let a file of nonsense fill the memory.
    const size_t unread = stream_.buffer ? static_cast<size_t>(stream_.bufend - stream_.next_frame) : 0;
    const size_t kept = std::min(unread, kReadBytes);
    buffer_.erase(buffer_.begin(), buffer_.end() - static_cast<ptrdiff_t>(kept));
    bufferStart_ = readPosition_ - kept;

    buffer_.resize(kept + kReadBytes);
    const std::span room = std::span(buffer_).subspan(kept);
    size_t got = 0;
    if (file_.IsOpen()) {
        got = static_cast<size_t>(std::max<int64_t>(file_.Seek(readPosition_) ? file_.Read(room) : 0, 0));
    } else {
        got = std::min<uint64_t>(room.size(), size_ - readPosition_);
        std::ranges::copy(memory_.subspan(readPosition_, got), room.begin());
    }
    readPosition_ += got;
    isAtEnd_ = got == 0;
    buffer_.resize(kept + (isAtEnd_ ? MAD_BUFFER_GUARD : got));  // the last frame is decoded only with zeros behind it
    mad_stream_buffer(&stream_, buffer_.data(), buffer_.size());
    return true;
}
