#include "nfaudioout/recorder/writers/NfAudioRecMP3.h"

#include <lame/lame.h>

#include "glisseo/math/SampleConversion.h"

namespace {

constexpr int kMp3BlockFrames = 2304, kMp3DelayFrames = 5248;
constexpr int kAudibleLevel = 64;  // of CRmsDetector: -66 dBFS
constexpr int kHighestMonoKbps = 55;
constexpr int kQuality = 2;
constexpr int kEncodedBytes = 65536;  // for a block of the lowest rate at the highest bit rate
constexpr size_t kHeaderBytes = 4;

}  // namespace

CNfAudioRecMP3::CNfAudioRecMP3()
    : CNfAudioRecCommon({.extension = ".mp3",
                         .channelGroup = kNfAudioGroupListening,
                         .blockFrames = kMp3BlockFrames,
                         .delayFrames = kMp3DelayFrames}),
      encoder_(lame_init(), lame_close),
      encoded_(kEncodedBytes) {}

CNfAudioRecCommon::Fault CNfAudioRecMP3::Prepare() {
    const CNfAudioRecStartParams& params = GetParams();
    if (params.channels > 2) return Fault::Multichannel;
    detector_.samples24 = params.samples24;
    lame_t lame = encoder_.get();
    if (!lame) return Fault::Encoder;
    lame_set_brate(lame, params.mp3Kbps);
    lame_set_mode(lame, params.mp3Kbps > kHighestMonoKbps && params.channels == 2 ? JOINT_STEREO : MONO);
    lame_set_num_channels(lame, params.channels);
    lame_set_in_samplerate(lame, params.sampleRate);
    lame_set_quality(lame, kQuality);
    lame_set_bWriteVbrTag(lame, 0);  // its frame would be a gap at each split, and stay empty after a crash
    return lame_init_params(lame) < 0 ? Fault::Encoder : Fault::None;
}

CNfAudioRecCommon::Fault CNfAudioRecMP3::OpenFile(const std::string& fileName) {
    return file_.Open(fileName, platform::CFile::Mode::Write) ? Fault::None : Fault::CannotOpen;
}

bool CNfAudioRecMP3::IsAudible(const int32_t* const* block, int frames) {
    if (GetParams().channels == 2) {
        detector_.ProcessStereo(block[0], block[1], frames);
    } else {
        detector_.ProcessMono(block[0], frames);
    }
    return detector_.GetFirstLevel() > kAudibleLevel || detector_.GetSecondLevel() > kAudibleLevel;
}

CNfAudioRecCommon::Fault CNfAudioRecMP3::Write(const int32_t* const* channels, int frames) {
    const CNfAudioRecStartParams& params = GetParams();
    for (int c = 0; c < params.channels; ++c) {
        floats_[c].resize(frames);
        IntToFloat(channels[c], floats_[c].data(), frames, params.samples24 ? 1.0f / 256 : 1.0f);
    }
    return Store(lame_encode_buffer_float(encoder_.get(), floats_[0].data(), floats_[params.channels - 1].data(),
                                          frames, encoded_.data(), kEncodedBytes));
}

// Both flushes complete the last frame. The one without a gap also empties the bit reservoir, on which the next file
// would lean, and keeps the audio that is not encoded yet for that file.
CNfAudioRecCommon::Fault CNfAudioRecMP3::CloseFile(bool isLast) {
    Fault fault = Fault::None;
    if (file_.IsOpen() && GetFramesWritten() > 0) {
        const auto flush = isLast ? lame_encode_flush : lame_encode_flush_nogap;
        fault = Store(flush(encoder_.get(), encoded_.data(), kEncodedBytes));
    }
    file_.Close();
    return fault;
}

CNfAudioRecCommon::Fault CNfAudioRecMP3::Store(int encodedBytes) {
    if (encodedBytes < 0) return Fault::Write;
    unwritten_.insert(unwritten_.end(), encoded_.begin(), encoded_.begin() + encodedBytes);
    const size_t bytes = CountWholeFrameBytes();
    if (const uint64_t sizeBefore = file_.GetPosition(); !file_.Write(std::span(unwritten_).first(bytes))) {
        file_.Truncate(sizeBefore);
        file_.Close();
        return Fault::Write;
    }
    unwritten_.erase(unwritten_.begin(), unwritten_.begin() + static_cast<ptrdiff_t>(bytes));
    return Fault::None;
}

// The encoder stops in the middle of a frame whose rest the next one will fill. At a constant bit rate frames differ
// only by the byte of padding that their header tells of.
size_t CNfAudioRecMP3::CountWholeFrameBytes() const {
    lame_t lame = encoder_.get();
    const size_t frameBytes =
        lame_get_framesize(lame) / 8 * lame_get_brate(lame) * 1000 / lame_get_out_samplerate(lame);
    size_t whole = 0;
    while (whole + kHeaderBytes <= unwritten_.size()) {
        const size_t end = whole + frameBytes + (unwritten_[whole + 2] >> 1 & 1);
        if (end > unwritten_.size()) break;
        whole = end;
    }
    return whole;
}
