#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "bassstreaming/decoding/StreamFormat.h"

struct AVCodecContext;
struct AVFormatContext;
struct AVFrame;
struct AVIOContext;
struct AVInputFormat;
struct AVPacket;

namespace bassstreaming {

struct StreamLibrary;

// Turns the bytes of an MPEG, AAC, MP4, Ogg or FLAC stream into audio. FFmpeg gets these bytes and nothing else: no
// address, and none of its demuxers that would open one. For one thread.
class CStreamDecoder {
public:
    using ByteSource = std::function<int(std::span<uint8_t>)>;  // waits for at least one byte; 0 at the end
    using TitleHandler = std::function<void(const std::string&)>;
    CStreamDecoder(ByteSource source, TitleHandler onTitle);
    ~CStreamDecoder();
    CStreamDecoder(const CStreamDecoder&) = delete;
    CStreamDecoder& operator=(const CStreamDecoder&) = delete;

    // Reads up to the first audio, which is kept for Decode.
    [[nodiscard]] bool Open();
    const StreamFormat& GetFormat() const { return format_; }

    // The next frames as left and right in turn, full scale 1; mono goes to both. Empty at the end. The sample rate may
    // have changed, as for a jingle that a station sends as it is.
    std::span<const float> Decode();

    const char* GetError() const { return error_; }

private:
    bool FillHead(size_t bytes);
    bool SkipTags();
    const AVInputFormat* ProbeContainer();
    bool HasIndexAtEnd();
    bool OpenContainer(const AVInputFormat& container);
    bool OpenCodec();
    int ReadBytes(std::span<uint8_t> buffer);
    bool ReadPacket();
    void TakeComments();
    void DropOtherComments() const;
    bool TakeFlacHeader();
    bool ReceiveFrame();
    bool ConvertFrame();
    bool Fail(const char* error);

    const ByteSource source_;
    const TitleHandler onTitle_;
    const StreamLibrary* const av_;
    std::vector<uint8_t> head_;  // read for probing, and not yet by the demuxer
    AVIOContext* input_ = nullptr;
    AVFormatContext* demuxer_ = nullptr;
    AVCodecContext* codec_ = nullptr;
    AVPacket* packet_ = nullptr;
    AVFrame* frame_ = nullptr;
    int track_ = -1;
    size_t bytesSinceSound_ = 0;
    bool isFrameWaiting_ = false;
    int faultsInRow_ = 0;
    int claimedRateHz_ = 0;  // by the latest frame
    StreamFormat format_;
    std::vector<float> samples_;
    const char* error_ = "";
};

}  // namespace bassstreaming
