#pragma once

#include <cstdint>

#include "glisseo/mixing/ChannelRows.h"
#include "nfcommonlib/audio/resamplers/Resampler.h"
#include "simpleplayback/decoders/SimplePlaybackDecoder.h"

// Brings the blocks of one file to the rate and the channels of the output. At the same rate they stay bit for bit.
// One channel is heard on the first two; channels that the file does not have are silent.
class CPlaybackConverter {
public:
    static constexpr int kBlockFrames = CSimplePlaybackDecoder::kMaxReadFrames;

    CPlaybackConverter(int fileChannels, int fileRate, int channels, int rate);

    int32_t* const* GetInput() const { return input_.Get(); }
    // Both return the frames that now stand in the output.
    int Convert(int frames);
    int Finish();
    const int32_t* const* GetOutput() const { return output_.Get(); }

private:
    const int fileChannels_, channels_;
    const bool isResampling_;
    const int mostFrames_;
    CChannelRows input_, output_;
    CResampler resampler_;
};
