#include "nfaudioout/mpeg/MpegReader.h"

#include <algorithm>

#include "nfaudioout/mpeg/MpegStream.h"

CMpegReader::CMpegReader() : stream_(std::make_unique<CMpegStream>()) {}

CMpegReader::~CMpegReader() = default;

bool CMpegReader::Open(std::string_view path) {
    if (!stream_->Open(path)) return false;
    channels_ = stream_->GetChannels();
    sampleRate_ = stream_->GetSampleRate();
    return true;
}

int CMpegReader::Read(int32_t* samples, int frames) {
    for (int i = 0; i < frames; ++i, ++taken_) {
        if (!frame_ || taken_ == frame_->length) {
            frame_ = stream_->NextFrame();
            taken_ = 0;
            if (!frame_) return i;
        }
        for (int c = 0; c < channels_; ++c) {
            const mad_fixed_t limited = std::clamp<mad_fixed_t>(frame_->samples[c][taken_], -MAD_F_ONE, MAD_F_ONE - 1);
            *samples++ = limited << (31 - MAD_F_FRACBITS);
        }
    }
    return frames;
}

bool CMpegReader::Rewind() {
    frame_ = nullptr;
    stream_->Seek(0);
    return true;
}
