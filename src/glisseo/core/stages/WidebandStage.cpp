#include "glisseo/core/stages/WidebandStage.h"

#include <algorithm>

CWidebandStage::CWidebandStage(const CCoreContext& context, int index) : context_(context), index_(index) {
    const bool isFirst = index == 0;
    Init(context.init.channels * (isFirst ? 1 : 2), context.init.maxBlock);
    SetListener(this);
    SetSamples24(context.init.samples24);
    // With half the scale, WB1 acts 6 dB lower than WB2 and WB3 do at the same setting. Presets are made for that.
    SetLevelScale(static_cast<float>(isFirst ? context.sampleScale / 2 : context.sampleScale));
}

void CWidebandStage::Configure() {
    SetSampleRate(context_.format.sampleRate);
    ApplySettings(context_.settings.wb[index_]);
}

bool CWidebandStage::IsAt(int position) const {
    return !context_.init.voiceOver && GetSettings().enable == position;
}

void CWidebandStage::Compress(int32_t* const* first, int32_t* const* second, int32_t* const* key,
                              const CoreBlock& block) {
    const int channels = context_.GetChannels(), groups = second ? 2 : 1;
    std::array<int32_t*, kMaxChannels> audio{};
    std::copy_n(first, channels, audio.begin());
    if (second) std::copy_n(second, channels, audio.begin() + channels);
    Process(audio.data(), key, block.count, channels, groups * channels, block.inputPeak, context_.GetGateHoldLength());
    context_.Raise({.code = GlisseoCoreEvent::kWidebandOutput,
                    .a = first,
                    .b = second,
                    .samples = block.count,
                    .index = index_,
                    .bands = groups});
}

void CWidebandStage::OnWidebandComp(CWidebandComp&, const WidebandCompSignal& signal) {
    const bool isPreview = signal.kind == WidebandCompSignal::kPreview;
    context_.Raise({.code = isPreview ? GlisseoCoreEvent::kWidebandPreview : GlisseoCoreEvent::kWidebandSideChain,
                    .a = signal.channels,
                    .samples = signal.count,
                    .index = index_,
                    .channels = signal.channelCount});
}
