#include "nfaudioout/files/SoundFilePlayer.h"

#include <algorithm>

namespace {

constexpr int kReadFrames = 512;       // at the file's rate
constexpr int kLowestFileRate = 4000;  // Hz; below it the header is wrong, and resampling would take ages
constexpr int kMaxBlockFrames = 8192;
constexpr int kUnusedBits = 8;  // of 32-bit samples, while they are resampled

int32_t FullScaleOf24(int32_t sample) {
    return std::clamp(sample, -(1 << 23), (1 << 23) - 1) * (1 << kUnusedBits);
}

}  // namespace

bool CSoundFilePlayer::Open(std::string_view path, int sampleRate, bool loop) {
    reader_ = OpenSoundFile(path);
    loop_ = loop;
    resampler_.reset();
    if (!reader_) return false;
    rows_.resize(static_cast<size_t>(reader_->GetChannelCount()));
    const int fileRate = reader_->GetSampleRate();
    if (fileRate == sampleRate) return true;
    if (fileRate < kLowestFileRate || GetChannelCount() > CResampler::kMaxChannels) return false;
    resampler_ = std::make_unique<CResampler>();
    const auto resampledBlock = static_cast<int>(int64_t{kReadFrames} * sampleRate / fileRate);
    resampler_->Configure({.channels = GetChannelCount(),
                           .inputRate = fileRate,
                           .outputRate = sampleRate,
                           .fifoSamples = kMaxBlockFrames + 2 * resampledBlock + CResampler::kHistorySamples,
                           .blockSize = kReadFrames,
                           .fixedRatio = true});
    return true;
}

void CSoundFilePlayer::Advance(int frames) {
    if (resampler_) {
        Resample(frames);
    } else {
        ReadFile(frames);
    }
}

void CSoundFilePlayer::ReadFile(int frames) {
    const size_t channels = rows_.size();
    interleaved_.assign(static_cast<size_t>(frames) * channels, 0);
    int done = 0;
    bool rewound = false;
    while (done < frames) {
        const int got = reader_->Read(interleaved_.data() + static_cast<size_t>(done) * channels, frames - done);
        done += got;
        if (done == frames) break;
        // A file that gives nothing from its start on is empty or gone.
        if (!loop_ || (got == 0 && rewound) || !reader_->Rewind()) break;
        rewound = true;
    }
    for (size_t c = 0; c < channels; ++c) {
        rows_[c].resize(static_cast<size_t>(frames));
        for (size_t i = 0; i < rows_[c].size(); ++i) rows_[c][i] = interleaved_[i * channels + c];
    }
}

void CSoundFilePlayer::Resample(int frames) {
    std::vector<int32_t*> table;
    while (resampler_->GetBufferedSamples() < frames) {
        ReadFile(kReadFrames);
        table.clear();
        for (auto& row : rows_) {
            for (int32_t& sample : row) sample >>= kUnusedBits;
            table.push_back(row.data());
        }
        resampler_->Put(table.data(), kReadFrames);
    }
    table.clear();
    for (auto& row : rows_) {
        row.resize(static_cast<size_t>(frames));
        table.push_back(row.data());
    }
    resampler_->Get(table.data(), frames);
    for (auto& row : rows_) std::transform(row.begin(), row.end(), row.begin(), FullScaleOf24);
}
