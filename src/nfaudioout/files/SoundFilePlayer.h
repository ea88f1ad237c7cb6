#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "nfaudioout/files/readers/SoundFileReader.h"
#include "nfcommonlib/audio/resamplers/Resampler.h"

// Plays a sound file block by block at any sample rate. A file that has this rate already comes out bit for bit.
class CSoundFilePlayer {
public:
    // False when the file can't be read, or has another rate that the resampler can't convert with so many channels.
    [[nodiscard]] bool Open(std::string_view path, int sampleRate, bool loop);
    int GetChannelCount() const { return static_cast<int>(rows_.size()); }

    void Advance(int frames);  // fills the channels with the next block, with silence after the end
    const int32_t* GetChannel(int channel) const { return rows_[static_cast<size_t>(channel)].data(); }

private:
    void ReadFile(int frames);
    void Resample(int frames);

    std::unique_ptr<CSoundFileReader> reader_;
    std::unique_ptr<CResampler> resampler_;  // null when the rates are equal
    bool loop_ = false;
    std::vector<int32_t> interleaved_;
    std::vector<std::vector<int32_t>> rows_;
};
