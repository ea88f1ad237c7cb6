#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "nfaudioout/files/SilenceCheck.h"

struct PlaybackDecodeRequest {
    std::string path;
    bool wideSamples = false;  // a full scale of 24 bits, not 16
    bool trimSilence = true;
    int channelLimit = 2;
    uint64_t affinityMask = 0;  // idle: no program sets it
};

// Decodes one file, seconds ahead of its reader and on a thread of its own. One thread at a time calls it.
class CSimplePlaybackDecoder {
public:
    static constexpr int kMaxReadFrames = 512;

    virtual ~CSimplePlaybackDecoder() = default;

    [[nodiscard]] bool Open(const PlaybackDecodeRequest& request);  // once
    void Close();                                                   // lets go of the file, and of what was decoded
    bool IsOpen() const { return isOpen_; }
    const std::string& GetPath() const { return request_.path; }
    int GetChannels() const { return channels_; }
    int GetSampleRate() const { return sampleRate_; }

    virtual bool IsDecoding() const = 0;
    virtual int GetAvailable() const = 0;  // frames
    // Silence follows, and the decoder has not yet seen as far as it can whether that is the end. Do not read.
    bool IsLookingAhead() const;
    // No more than are available. With trimming the file ends, faded out, in the block of its last sound.
    void Read(int32_t* const* planes, int frames);
    bool IsPastLeadIn() const { return !request_.trimSilence || silenceCheck_.HasSoundBegun(); }

protected:
    virtual bool OpenFile() = 0;  // and sets channels and rate
    virtual void CloseFile() = 0;
    virtual void Take(int32_t* const* planes, int frames) = 0;
    bool IsFormatPlayable() const;

    PlaybackDecodeRequest request_;
    CSilenceCheck silenceCheck_;
    int channels_ = 0, sampleRate_ = 0;

private:
    bool isOpen_ = false;
};

// By the extension; null for one that has none.
std::unique_ptr<CSimplePlaybackDecoder> CreateDecoderFor(const PlaybackDecodeRequest& request);
