#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

class CNfAudioSet;

// The "Lossy" monitoring format: bare Vorbis packets, without Ogg pages.

using VorbisPacket = std::span<const uint8_t>;
using VorbisHeaders = std::array<VorbisPacket, 3>;  // identification, comment, setup

// The value of a set's samples that is 1.0 for the codec.
float VorbisFullScale(const CNfAudioSet& set);

class CVorbisEncoder {
public:
    struct Settings {
        int channels = 2;
        int sampleRate = 48000;  // what the encoder is told; nothing is resampled
        float quality = 0.4f;
        double lowPassKhz = 0;  // 0: as the quality has it
        float fullScale = 32768;
        std::string comment;
    };

    // Null when the library has no mode for the settings.
    static std::unique_ptr<CVorbisEncoder> Create(const Settings& settings);
    CVorbisEncoder();  // for Create
    ~CVorbisEncoder();

    VorbisHeaders GetHeaders() const { return {headers_[0], headers_[1], headers_[2]}; }
    void Encode(const int32_t* const* channels, int frames, const std::function<void(VorbisPacket)>& onPacket);

private:
    struct State;
    std::unique_ptr<State> state_;
    float toFloat_ = 1;
    std::array<std::vector<uint8_t>, 3> headers_;
};

class CVorbisDecoder {
public:
    using Samples = std::vector<std::vector<int32_t>>;  // by channel

    // Null for headers that are damaged, or that have another number of channels.
    static std::unique_ptr<CVorbisDecoder> Create(const VorbisHeaders& headers, int channels, float fullScale);
    CVorbisDecoder();  // for Create
    ~CVorbisDecoder();

    // Appends to the samples, up to the limit. A damaged packet gives none.
    void Decode(VorbisPacket packet, Samples& samples, int maxFrames);

private:
    struct State;
    std::unique_ptr<State> state_;
    float fullScale_ = 1;
};
