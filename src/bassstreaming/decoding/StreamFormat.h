#pragma once

namespace bassstreaming {

enum class StreamCodec { None, Vorbis, Mp1, Mp2, Mp3, Flac, Aac, Opus };

constexpr const char* CodecName(StreamCodec codec) {
    constexpr const char* kNames[] = {"N/A", "Vorbis", "MP1", "MP2", "MP3", "FLAC", "AAC", "OPUS"};
    return kNames[static_cast<int>(codec)];
}

constexpr bool IsUsableRate(int rateHz) {
    return rateHz >= 7350 && rateHz <= 384000;
}

struct StreamFormat {
    StreamCodec codec = StreamCodec::None;
    int rateHz = 0;
    int channels = 0;
};

}  // namespace bassstreaming
