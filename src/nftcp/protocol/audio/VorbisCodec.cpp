#include "nftcp/protocol/audio/VorbisCodec.h"

#include <algorithm>

#include <vorbis/vorbisenc.h>

#include "newframeworklib/audio/NfAudioSet.h"
#include "nfcommonlib/audio/samples/SampleScale.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace {

// What the library keeps for one stream, in either direction. All of it may be cleared while it is still zero.
struct VorbisState {
    VorbisState() {
        vorbis_info_init(&info);
        vorbis_comment_init(&comment);
    }
    ~VorbisState() {
        vorbis_block_clear(&block);
        vorbis_dsp_clear(&dsp);
        vorbis_comment_clear(&comment);
        vorbis_info_clear(&info);
    }
    VorbisState(const VorbisState&) = delete;
    VorbisState& operator=(const VorbisState&) = delete;

    vorbis_info info{};
    vorbis_comment comment{};
    vorbis_dsp_state dsp{};
    vorbis_block block{};
};

}  // namespace

float VorbisFullScale(const CNfAudioSet& set) {
    constexpr float kRadioGain = 256;  // a radio signal is far below full scale
    return SampleFullScale(set.Is24Bit()) / (set.type == eNfAudioSet_RF ? kRadioGain : 1);
}

// --- Encoder ---------------------------------------------------------------------------------------------------------

struct CVorbisEncoder::State : VorbisState {
    int SetUp(const Settings& settings) {
        int result = vorbis_encode_setup_vbr(&info, settings.channels, settings.sampleRate, settings.quality);
        double lowPassKhz = settings.lowPassKhz;
        if (result == 0 && lowPassKhz > 0) result = vorbis_encode_ctl(&info, OV_ECTL_LOWPASS_SET, &lowPassKhz);
        return result == 0 ? vorbis_encode_setup_init(&info) : result;
    }
};

CVorbisEncoder::CVorbisEncoder() : state_(std::make_unique<State>()) {}
CVorbisEncoder::~CVorbisEncoder() = default;

std::unique_ptr<CVorbisEncoder> CVorbisEncoder::Create(const Settings& settings) {
    auto encoder = std::make_unique<CVorbisEncoder>();
    State& state = *encoder->state_;
    const int result = state.SetUp(settings);
    DebugPrintf("vorbis_encode_init returned %i\n", result);
    if (result != 0 || vorbis_analysis_init(&state.dsp, &state.info) != 0) return nullptr;
    vorbis_block_init(&state.dsp, &state.block);
    vorbis_comment_add(&state.comment, settings.comment.c_str());

    // Listeners who join later need them too, and the library frees its own with the first audio.
    std::array<ogg_packet, 3> headers;
    if (vorbis_analysis_headerout(&state.dsp, &state.comment, &headers[0], &headers[1], &headers[2]) != 0)
        return nullptr;
    for (size_t i = 0; i < headers.size(); ++i) {
        encoder->headers_[i].assign(headers[i].packet, headers[i].packet + headers[i].bytes);
    }
    encoder->toFloat_ = 1 / settings.fullScale;
    return encoder;
}

void CVorbisEncoder::Encode(const int32_t* const* channels, int frames,
                            const std::function<void(VorbisPacket)>& onPacket) {
    float* const* const room = vorbis_analysis_buffer(&state_->dsp, frames);
    for (int channel = 0; channel < state_->info.channels; ++channel) {
        std::transform(channels[channel], channels[channel] + frames, room[channel],
                       [scale = toFloat_](int32_t sample) { return static_cast<float>(sample) * scale; });
    }
    vorbis_analysis_wrote(&state_->dsp, frames);
    while (vorbis_analysis_blockout(&state_->dsp, &state_->block) == 1) {
        vorbis_analysis(&state_->block, nullptr);
        vorbis_bitrate_addblock(&state_->block);
        for (ogg_packet packet; vorbis_bitrate_flushpacket(&state_->dsp, &packet) == 1;) {
            onPacket({packet.packet, static_cast<size_t>(packet.bytes)});
        }
    }
}

// --- Decoder ---------------------------------------------------------------------------------------------------------

struct CVorbisDecoder::State : VorbisState {
    // The library only reads the bytes.
    ogg_packet Number(VorbisPacket bytes) {
        const int64_t number = packetCount++;
        return {.packet = const_cast<uint8_t*>(bytes.data()),
                .bytes = static_cast<long>(bytes.size()),
                .b_o_s = number == 0,
                .granulepos = -1,
                .packetno = number};
    }

    int64_t packetCount = 0;
};

CVorbisDecoder::CVorbisDecoder() : state_(std::make_unique<State>()) {}
CVorbisDecoder::~CVorbisDecoder() = default;

std::unique_ptr<CVorbisDecoder> CVorbisDecoder::Create(const VorbisHeaders& headers, int channels, float fullScale) {
    auto decoder = std::make_unique<CVorbisDecoder>();
    State& state = *decoder->state_;
    for (const VorbisPacket header : headers) {
        ogg_packet packet = state.Number(header);
        if (vorbis_synthesis_headerin(&state.info, &state.comment, &packet) >= 0) continue;
        DebugPrintf("This Ogg bitstream does not contain Vorbis audio data.\n");
        return nullptr;
    }
    for (int i = 0; i < state.comment.comments; ++i)
        DebugPrintf("vorbis comment: %s\n", state.comment.user_comments[i]);
    DebugPrintf("\nBitstream is %d channel, %dHz\n", state.info.channels, static_cast<int>(state.info.rate));
    DebugPrintf("Encoded by: %s\n\n", state.comment.vendor);

    if (state.info.channels != channels || vorbis_synthesis_init(&state.dsp, &state.info) != 0) return nullptr;
    vorbis_block_init(&state.dsp, &state.block);
    decoder->fullScale_ = fullScale;
    return decoder;
}

void CVorbisDecoder::Decode(VorbisPacket bytes, Samples& samples, int maxFrames) {
    ogg_packet packet = state_->Number(bytes);
    if (vorbis_synthesis(&state_->block, &packet) == 0) vorbis_synthesis_blockin(&state_->dsp, &state_->block);

    float** decoded = nullptr;
    while (const int frames = vorbis_synthesis_pcmout(&state_->dsp, &decoded)) {
        for (size_t channel = 0; channel < samples.size(); ++channel) {
            std::vector<int32_t>& output = samples[channel];
            const int had = static_cast<int>(output.size()), taken = std::min(frames, maxFrames - had);
            output.resize(had + taken);
            std::transform(decoded[channel], decoded[channel] + taken, output.begin() + had,
                           [scale = fullScale_](float sample) { return SaturateToSample(sample * scale); });
        }
        vorbis_synthesis_read(&state_->dsp, frames);
    }
}
