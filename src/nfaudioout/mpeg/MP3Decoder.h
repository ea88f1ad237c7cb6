#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

class CSilenceCheck;

// Decodes MPEG audio to dithered 16-bit samples on a thread of its own, as far ahead as its FIFO holds. A second thread
// finds the exact length of a file meanwhile. One thread at a time calls it.
class IMP3Decoder {
public:
    virtual ~IMP3Decoder() = default;

    // Before opening.
    virtual void SetAffinityMask(uint64_t mask) = 0;
    virtual void SetSilenceCheck(CSilenceCheck* check) = 0;  // the audio then ends where its sound does

    // Decoding begins at once. False when there is no MPEG audio; addresses on the network are no paths.
    [[nodiscard]] virtual bool Open(const std::string& path) = 0;
    [[nodiscard]] virtual bool OpenMemory(std::span<const uint8_t> memory) = 0;  // which the caller keeps

    virtual int GetChannels() const = 0;
    virtual int GetSampleRate() const = 0;
    virtual uint64_t GetSourceSize() const = 0;
    virtual int64_t GetDurationMs() const = 0;  // an estimate at first, unless the encoder has noted it
    virtual int GetBitrateKbps() const = 0;     // the mean; 0 until it is known

    virtual bool IsDecoding() const = 0;
    virtual uint64_t GetBytesDecoded() const = 0;
    virtual int GetBytesAvailable() const = 0;
    virtual int Read(std::span<uint8_t> buffer) = 0;  // interleaved, little-endian; returns the bytes taken

    virtual void Seek(int64_t ms) = 0;  // done once the exact length is known

    // A note for the owner; decoding rests anyway when nobody reads.
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    virtual bool IsPaused() const = 0;

    virtual void SignalStop() = 0;  // does not wait
    virtual void Stop() = 0;        // closes the file and empties the FIFO
};

std::unique_ptr<IMP3Decoder> CreateMP3Decoder(int fifoBytes);
