#include "simpleplayback/PlaybackConverter.h"

#include <algorithm>

CPlaybackConverter::CPlaybackConverter(int fileChannels, int fileRate, int channels, int rate)
    : fileChannels_(fileChannels),
      channels_(channels),
      isResampling_(fileRate != rate),
      mostFrames_(2 * kBlockFrames * (rate / fileRate + 1)),
      input_(fileChannels, kBlockFrames),
      output_(channels, mostFrames_) {
    if (!isResampling_) return;
    resampler_.Configure({.channels = fileChannels,
                          .inputRate = fileRate,
                          .outputRate = rate,
                          .fifoSamples = mostFrames_,
                          .blockSize = kBlockFrames,
                          .fixedRatio = true});
}

int CPlaybackConverter::Convert(int frames) {
    if (isResampling_) {
        resampler_.Put(input_.Get(), frames);
        frames = std::min(resampler_.GetBufferedSamples(), mostFrames_);
        resampler_.Get(output_.Get(), frames);
    } else {
        CopyRows(input_.Get(), output_.Get(), fileChannels_, frames);
    }
    if (fileChannels_ == 1 && channels_ > 1) std::copy_n(output_[0], frames, output_[1]);
    return frames;
}

int CPlaybackConverter::Finish() {
    if (!isResampling_) return 0;
    resampler_.ZeroChannels(input_.Get(), resampler_.GetDelay());
    return Convert(resampler_.GetDelay());
}
