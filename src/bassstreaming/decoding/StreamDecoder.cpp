#include "bassstreaming/decoding/StreamDecoder.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

#include "bassstreaming/decoding/StreamLibrary.h"
#include "bassstreaming/net/StreamTags.h"

namespace bassstreaming {
namespace {

constexpr char kNoCodec[] = "Codec unavailable", kBadContainer[] = "Unsupported file format",
               kBadSamples[] = "Unsupported sample format", kEnded[] = "No more data", kNoMemory[] = "Memory error",
               kIndexAtEnd[] = "The MP4 file has its index at the end, so it cannot be streamed";

constexpr std::string_view kMp4 = "mov,mp4,m4a,3gp,3g2,mj2";
constexpr std::string_view kContainers[] = {"mp3", "aac", "loas", "ogg", "flac", kMp4};
constexpr std::pair<AVCodecID, StreamCodec> kCodecs[] = {
    {AV_CODEC_ID_MP1, StreamCodec::Mp1},       {AV_CODEC_ID_MP2, StreamCodec::Mp2},
    {AV_CODEC_ID_MP3, StreamCodec::Mp3},       {AV_CODEC_ID_AAC, StreamCodec::Aac},
    {AV_CODEC_ID_AAC_LATM, StreamCodec::Aac},  {AV_CODEC_ID_FLAC, StreamCodec::Flac},
    {AV_CODEC_ID_VORBIS, StreamCodec::Vorbis}, {AV_CODEC_ID_OPUS, StreamCodec::Opus}};

constexpr size_t kFirstProbeBytes = 2048, kLastProbeBytes = 262144;
// What a few good frames in a row score. A listener joins a stream anywhere, so it seldom begins with one; noise
// gets 1.
constexpr int kConvincingScore = AVPROBE_SCORE_EXTENSION / 2;
constexpr int kInputBufferBytes = 4096;
constexpr size_t kTagHeaderBytes = 10;
// They limit what a server can make the demuxer keep: cover pictures and the like before the first sound, and in Ogg a
// packet without an end in each stream, which StreamLibrary.cpp limits to 16 MB. In MP4 each stream has an index, which
// takes up to 23 MB, however few bytes describe it.
constexpr size_t kMostBytesWithoutSound = 32 << 20;
constexpr int kMostOggStreams = 8;
constexpr int kMostMp4Streams = 5;      // such as audio, chapters and covers
constexpr uint8_t kMostCodebooks = 64;  // the usual Vorbis encoder writes 38 to 44
constexpr int kMostFaultsInRow = 25;    // packets
constexpr float kLargestSample = 8;

StreamCodec FindCodec(AVCodecID id) {
    const auto* const entry = std::ranges::find(kCodecs, id, &std::pair<AVCodecID, StreamCodec>::first);
    return entry == std::end(kCodecs) ? StreamCodec::None : entry->second;
}

// The length of the ID3 tag that begins with this header; 0 for anything else.
size_t TagBytes(std::span<const uint8_t, kTagHeaderBytes> header) {
    constexpr uint8_t kHasFooter = 0x10;
    if (!std::ranges::equal(header.first<3>(), std::string_view("ID3"))) return 0;
    size_t bytes = header[5] & kHasFooter ? 2 * kTagHeaderBytes : kTagHeaderBytes;
    for (int i = 0; i < 4; ++i) bytes += size_t{header[6 + i]} << 7 * (3 - i);
    return bytes;
}

// In a header of Vorbis. The decoder can take 1 MB for each of them, which a server describes in 20 bytes.
bool HasTooManyCodebooks(const uint8_t* data, int size) {
    constexpr std::string_view kSetupHeader = "\x05vorbis";
    const std::string_view bytes(reinterpret_cast<const char*>(data), static_cast<size_t>(size));
    for (size_t at = bytes.find(kSetupHeader); at != bytes.npos; at = bytes.find(kSetupHeader, at + 1)) {
        const size_t lastBook = at + kSetupHeader.size();  // its number, from 0
        if (lastBook < bytes.size() && static_cast<uint8_t>(bytes[lastBook]) >= kMostCodebooks) return true;
    }
    return false;
}

// A Vorbis comment block: the encoder's name, a count, and the comments, each text behind its length.
std::vector<std::string> ReadComments(std::string_view block) {
    const auto takeNumber = [&block] {
        size_t number = 0;
        for (int shift = 0; shift < 32 && !block.empty(); shift += 8, block.remove_prefix(1)) {
            number |= size_t{static_cast<uint8_t>(block.front())} << shift;
        }
        return number;
    };
    const auto takeText = [&] {
        const size_t length = takeNumber();
        const std::string_view text = block.substr(0, length);
        block.remove_prefix(text.size());
        return text;
    };
    takeText();
    std::vector<std::string> comments;
    for (size_t count = takeNumber(); count > 0 && !block.empty(); --count) comments.emplace_back(takeText());
    return comments;
}

template <class Sample>
void Interleave(const AVFrame& frame, bool isPacked, float scale, std::span<float> stereo) {
    const int channels = frame.ch_layout.nb_channels, stride = isPacked ? channels : 1;
    for (int side = 0; side < 2; ++side) {
        const int channel = std::min(side, channels - 1);
        const Sample* const samples =
            reinterpret_cast<const Sample*>(frame.extended_data[isPacked ? 0 : channel]) + (isPacked ? channel : 0);
        for (int i = 0; i < frame.nb_samples; ++i) {
            const float sample = static_cast<float>(samples[i * stride]) * scale;
            stereo[2 * i + side] = std::abs(sample) <= kLargestSample ? sample : 0;  // damaged data decodes to anything
        }
    }
}

}  // namespace

CStreamDecoder::CStreamDecoder(ByteSource source, TitleHandler onTitle)
    : source_(std::move(source)), onTitle_(std::move(onTitle)), av_(AcquireStreamLibrary()) {}

CStreamDecoder::~CStreamDecoder() {
    if (!av_) return;
    av_->av_frame_free(&frame_);
    av_->av_packet_free(&packet_);
    av_->avcodec_free_context(&codec_);
    av_->avformat_close_input(&demuxer_);
    if (input_) av_->av_free(input_->buffer);
    av_->avio_context_free(&input_);
}

bool CStreamDecoder::Fail(const char* error) {
    error_ = error;
    return false;
}

bool CStreamDecoder::Open() {
    if (!av_) return Fail(kNoCodec);
    const AVInputFormat* const container = ProbeContainer();
    if (!container) return Fail(kBadContainer);
    if (!OpenContainer(*container) || !ReceiveFrame()) return false;
    isFrameWaiting_ = true;
    format_.rateHz = frame_->sample_rate;
    format_.channels = frame_->ch_layout.nb_channels;
    return true;
}

bool CStreamDecoder::FillHead(size_t bytes) {
    size_t filled = head_.size();
    head_.resize(std::max(filled, bytes));
    while (filled < bytes) {
        const int count = source_(std::span(head_).subspan(filled));
        if (count == 0) return false;
        filled += count;
    }
    return true;
}

// Its cover picture may be longer than all that is probed. A text that begins with "ID3" would be a tag of 64 MB.
bool CStreamDecoder::SkipTags() {
    while (FillHead(kTagHeaderBytes)) {
        size_t left = TagBytes(std::span(head_).first<kTagHeaderBytes>());
        if (left == 0 || bytesSinceSound_ + left > kMostBytesWithoutSound) return true;
        bytesSinceSound_ += left;
        for (; left > 0; head_.clear()) {
            if (!FillHead(std::min(left, kFirstProbeBytes))) return false;
            left -= head_.size();
        }
    }
    return false;
}

// By the bytes alone: the content types that servers announce are often wrong.
const AVInputFormat* CStreamDecoder::ProbeContainer() {
    if (!SkipTags()) return nullptr;
    for (size_t wanted = kFirstProbeBytes; wanted <= kLastProbeBytes; wanted *= 2) {
        if (!FillHead(wanted)) return nullptr;
        head_.resize(wanted + AVPROBE_PADDING_SIZE);
        const AVProbeData data{
            .filename = "", .buf = head_.data(), .buf_size = static_cast<int>(wanted), .mime_type = nullptr};
        int score = 0;
        const AVInputFormat* const container = av_->av_probe_input_format3(&data, 1, &score);
        head_.resize(wanted);
        if (container && score >= kConvincingScore && std::ranges::count(kContainers, container->name) > 0)
            return container;
    }
    return nullptr;
}

// Whether an MP4 file has its index behind the audio. Nothing plays without that index, and a stream cannot go back.
bool CStreamDecoder::HasIndexAtEnd() {
    constexpr size_t kBoxHeaderBytes = 8;
    for (size_t at = 0; at < kLastProbeBytes && FillHead(at + kBoxHeaderBytes);) {
        const std::string_view type(reinterpret_cast<const char*>(&head_[at + 4]), 4);
        if (type == "moov" || type == "mdat") return type == "mdat";
        size_t bytes = 0;
        for (size_t i = 0; i < 4; ++i) bytes = bytes << 8 | head_[at + i];
        at += std::max(bytes, kBoxHeaderBytes);
    }
    return false;
}

int CStreamDecoder::ReadBytes(std::span<uint8_t> buffer) {
    if (head_.empty()) return source_(buffer);
    const auto count = static_cast<int>(std::min(buffer.size(), head_.size()));
    std::copy_n(head_.begin(), count, buffer.begin());
    head_.erase(head_.begin(), head_.begin() + count);
    return count;
}

bool CStreamDecoder::OpenContainer(const AVInputFormat& container) {
    const bool isMp4 = container.name == kMp4;
    if (isMp4 && HasIndexAtEnd()) return Fail(kIndexAtEnd);
    const auto read = [](void* self, uint8_t* buffer, int size) {
        CStreamDecoder& decoder = *static_cast<CStreamDecoder*>(self);
        if (decoder.bytesSinceSound_ >= kMostBytesWithoutSound) return AVERROR_EOF;
        const int count = decoder.ReadBytes({buffer, static_cast<size_t>(size)});
        decoder.bytesSinceSound_ += count;
        return count > 0 ? count : AVERROR_EOF;
    };
    auto* const buffer = static_cast<uint8_t*>(av_->av_malloc(kInputBufferBytes));
    input_ = av_->avio_alloc_context(buffer, kInputBufferBytes, 0, this, read, nullptr, nullptr);
    packet_ = av_->av_packet_alloc();
    frame_ = av_->av_frame_alloc();
    demuxer_ = av_->avformat_alloc_context();
    if (!buffer || !input_ || !packet_ || !frame_ || !demuxer_) return Fail(kNoMemory);
    demuxer_->pb = input_;
    demuxer_->flags |= AVFMT_FLAG_CUSTOM_IO;
    demuxer_->max_index_size = kInputBufferBytes;  // nobody seeks, and it plays for months
    if (isMp4) demuxer_->max_streams = kMostMp4Streams;
    if (std::string_view(container.name) == "ogg") demuxer_->max_streams = kMostOggStreams;
    // The edit lists of MP4 cut some milliseconds off the beginning, and could keep the demuxer busy for hours.
    AVDictionary* options = nullptr;
    av_->av_dict_set(&options, "ignore_editlist", "1", 0);
    const bool isOpen = av_->avformat_open_input(&demuxer_, "", &container, &options) >= 0;
    av_->av_dict_free(&options);
    return isOpen || Fail(kBadContainer);
}

// The first packet of a known codec chooses the track. Only then has the demuxer seen which MPEG layer it is.
bool CStreamDecoder::ReadPacket() {
    for (;;) {
        av_->av_packet_unref(packet_);
        if (const int result = av_->av_read_frame(demuxer_, packet_); result < 0) {
            // Liquidsoap may end each title of an Opus stream with an empty packet, which the demuxer refuses.
            if (result == AVERROR_INVALIDDATA && ++faultsInRow_ <= kMostFaultsInRow) continue;
            const bool hasEnded = input_->eof_reached && bytesSinceSound_ < kMostBytesWithoutSound;
            return Fail(hasEnded ? kEnded : kBadContainer);
        }
        if (packet_->stream_index == track_) return true;
        const AVCodecParameters& parameters = *demuxer_->streams[packet_->stream_index]->codecpar;
        if (track_ < 0 && parameters.codec_type == AVMEDIA_TYPE_AUDIO) return OpenCodec();
    }
}

bool CStreamDecoder::OpenCodec() {
    track_ = packet_->stream_index;
    const AVCodecParameters& parameters = *demuxer_->streams[track_]->codecpar;
    format_.codec = FindCodec(parameters.codec_id);
    const AVCodec* const decoder = av_->avcodec_find_decoder(parameters.codec_id);
    if (format_.codec == StreamCodec::None || !decoder) return Fail(kNoCodec);
    if (HasTooManyCodebooks(parameters.extradata, parameters.extradata_size)) return Fail(kBadContainer);
    codec_ = av_->avcodec_alloc_context3(decoder);
    if (!codec_ || av_->avcodec_parameters_to_context(codec_, &parameters) < 0) return Fail(kNoMemory);
    return av_->avcodec_open2(codec_, decoder, nullptr) >= 0 || Fail(kNoCodec);
}

// An Ogg stream begins anew for each title. The demuxer would append the new comments to the old ones for ever.
void CStreamDecoder::TakeComments() {
    DropOtherComments();
    AVDictionary*& metadata = demuxer_->streams[track_]->metadata;
    if (!metadata) return;
    std::vector<std::string> comments;
    for (const std::string key : {"artist", "title"}) {
        const auto* const entry = av_->av_dict_get(metadata, key.c_str(), nullptr, 0);
        if (entry) comments.push_back(key + "=" + entry->value);
    }
    av_->av_dict_free(&metadata);
    if (const auto title = TitleFromComments(comments)) onTitle_(*title);
}

// Those of other streams, of chapters and of the whole would grow likewise, and nobody reads them.
void CStreamDecoder::DropOtherComments() const {
    av_->av_dict_free(&demuxer_->metadata);
    for (unsigned i = 0; i < demuxer_->nb_chapters; ++i) av_->av_dict_free(&demuxer_->chapters[i]->metadata);
    for (int i = 0; i < static_cast<int>(demuxer_->nb_streams); ++i) {
        if (i != track_) av_->av_dict_free(&demuxer_->streams[i]->metadata);
    }
}

// Also FLAC in Ogg begins anew for each title. The demuxer reads the header blocks of the first stream, but hands over
// those of the next ones as if they were audio. True when the packet is such a block.
bool CStreamDecoder::TakeFlacHeader() {
    constexpr int kComments = 4, kLastBlockFlag = 0x80, kFrameSync = 0xFF, kBlockHeaderBytes = 4;
    if (format_.codec != StreamCodec::Flac || packet_->size < kBlockHeaderBytes) return false;
    if ((packet_->data[0] & ~kLastBlockFlag) == kComments) {
        const std::string_view block(reinterpret_cast<const char*>(packet_->data), packet_->size);
        if (const auto title = TitleFromComments(ReadComments(block.substr(kBlockHeaderBytes)))) onTitle_(*title);
    }
    return packet_->data[0] != kFrameSync;
}

bool CStreamDecoder::ReceiveFrame() {
    while (!codec_ || av_->avcodec_receive_frame(codec_, frame_) < 0) {
        if (++faultsInRow_ > kMostFaultsInRow) return Fail(kBadSamples);
        if (!ReadPacket()) return false;
        TakeComments();
        if (HasTooManyCodebooks(packet_->data, packet_->size)) return Fail(kBadContainer);  // of the next title
        if (!TakeFlacHeader() && packet_->size > 0) av_->avcodec_send_packet(codec_, packet_);
    }
    return true;
}

std::span<const float> CStreamDecoder::Decode() {
    while (std::exchange(isFrameWaiting_, false) || ReceiveFrame()) {
        if (!ConvertFrame()) continue;
        faultsInRow_ = 0;
        bytesSinceSound_ = 0;
        return samples_;
    }
    return {};
}

bool CStreamDecoder::ConvertFrame() {
    const int channels = frame_->ch_layout.nb_channels;
    if (channels < 1 || channels > 2 || frame_->nb_samples < 1) return false;
    const bool isRepeated = std::exchange(claimedRateHz_, frame_->sample_rate) == frame_->sample_rate;
    if (frame_->sample_rate != format_.rateHz) {
        if (!isRepeated || !IsUsableRate(frame_->sample_rate)) return false;  // a damaged frame may claim any rate
        format_.rateHz = frame_->sample_rate;
    }
    samples_.resize(2 * static_cast<size_t>(frame_->nb_samples));
    const AVSampleFormat packed = av_->av_get_packed_sample_fmt(static_cast<AVSampleFormat>(frame_->format));
    const bool isPacked = packed == frame_->format;
    switch (packed) {
        case AV_SAMPLE_FMT_FLT:
            Interleave<float>(*frame_, isPacked, 1, samples_);
            return true;
        case AV_SAMPLE_FMT_S16:
            Interleave<int16_t>(*frame_, isPacked, 0x1p-15F, samples_);
            return true;
        case AV_SAMPLE_FMT_S32:
            Interleave<int32_t>(*frame_, isPacked, 0x1p-31F, samples_);
            return true;
        default:
            return false;
    }
}

}  // namespace bassstreaming
