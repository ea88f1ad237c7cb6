#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

// A sound file as a stream of frames, decoded when they are asked for: WAV, AIFF, FLAC or MPEG audio.
class CSoundFileReader {
public:
    virtual ~CSoundFileReader() = default;

    int GetChannelCount() const { return channels_; }
    int GetSampleRate() const { return sampleRate_; }

    // Interleaved samples, full scale 2^31. Fewer frames than asked for only at the end.
    virtual int Read(int32_t* samples, int frames) = 0;
    [[nodiscard]] virtual bool Rewind() = 0;

protected:
    int channels_ = 0;
    int sampleRate_ = 0;
};

// Null when the file can't be read or has another format. Its name does not count.
std::unique_ptr<CSoundFileReader> OpenSoundFile(std::string_view path);
