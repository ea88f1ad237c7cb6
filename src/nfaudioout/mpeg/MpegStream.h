#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include <mad.h>

#include "platform/files/File.h"

// The frames of an MPEG audio file (layers I to III). Tags are skipped, and so is what only looks like a frame: all
// must have the layer and the sample rate with which the file begins.
class CMpegStream {
public:
    // What an encoder of variable bit rates says in its first frame; 0 where it does not.
    struct Xing {
        uint32_t frames = 0, bytes = 0;
    };

    CMpegStream();
    ~CMpegStream();
    CMpegStream(const CMpegStream&) = delete;
    CMpegStream& operator=(const CMpegStream&) = delete;

    // Once. False when there is no MPEG audio.
    [[nodiscard]] bool Open(std::string_view path);
    [[nodiscard]] bool Open(std::span<const uint8_t> memory);  // which the caller keeps

    uint64_t GetSize() const { return size_; }
    const mad_header& GetFirstHeader() const { return *first_; }  // of a frame with audio
    int GetChannels() const { return MAD_NCHANNELS(first_); }
    int GetSampleRate() const { return static_cast<int>(first_->samplerate); }
    Xing GetXing() const { return xing_; }

    // Null at the end. The samples are those of GetChannels, whatever the frame has.
    const mad_header* NextHeader();
    const mad_pcm* NextFrame();
    void Seek(uint64_t byte);

private:
    bool Probe();
    std::optional<uint64_t> FindFrames();
    bool Recover();
    bool Refill();
    uint64_t PositionOf(const uint8_t* byte) const {
        return bufferStart_ + static_cast<uint64_t>(byte - stream_.buffer);
    }

    platform::CFile file_;
    std::span<const uint8_t> memory_;
    uint64_t size_ = 0;
    uint64_t audioStart_ = 0;
    uint64_t tagBytes_ = 0;  // skipped so far
    std::optional<mad_header> first_;
    Xing xing_;

    std::vector<uint8_t> buffer_;
    uint64_t bufferStart_ = 0, readPosition_ = 0;  // in the source
    bool isAtEnd_ = false;
    bool hadCrcError_ = false;
    mad_stream stream_;
    mad_frame frame_;
    mad_synth synth_;
};
