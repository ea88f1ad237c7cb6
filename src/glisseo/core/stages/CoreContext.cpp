#include "glisseo/core/stages/CoreContext.h"

#include <algorithm>
#include <cmath>
#include <thread>

#include "nfcommonlib/timers/BenchMark.h"

namespace {

GlisseoCoreInit WithinLimits(GlisseoCoreInit init) {
    init.channels = std::clamp(init.channels, 1, kCoreChannels);
    return init;
}

}  // namespace

CCoreContext::CCoreContext(const GlisseoCoreInit& coreInit, CGlisseoCore& core)
    : init(WithinLimits(coreInit)), sampleScale(init.samples24 ? 256 : 1), core_(core) {
    format.channels = init.channels;
}

void CCoreContext::SetFormat(const GlisseoCoreFormat& newFormat) {
    format = newFormat;
    format.channels = std::clamp(format.channels, 1, init.channels);
    rateFactor = 44100.0f / static_cast<float>(format.sampleRate);
}

// From 5 to 500 ms.
int CCoreContext::GetGateHoldLength() const {
    return TruncateToInt32(std::pow(100.0, settings.gatingPersistence / 100.0) * format.sampleRate / 200);
}

void CCoreContext::Raise(GlisseoCoreEvent event) const {
    if (!init.coreCallback) return;
    event.core = &core_;
    event.sampleRate = format.sampleRate;
    if (event.channels == 0) event.channels = GetChannels();
    if (event.bands == 0) event.bands = GetBands();
    init.coreCallback->OnCoreEvent(event, init.coreCallbackData);
}

void CCoreContext::Mark(const char* label) const {
    if (init.benchmark) init.benchmark->Checkpoint(label);
    Yield();
}

void CCoreContext::MarkStage2(const char* label) const {
    if (init.threadedStage2)
        Yield();
    else
        Mark(label);
}

void CCoreContext::Yield() const {
    if (init.yieldBetweenStages) std::this_thread::yield();
}

CoreBlock::CoreBlock(const GlisseoCoreInit& init) : dry(init.channels, init.maxBlock) {
    for (int band = 0; band < kCoreBands; ++band) bands.emplace_back(init.channels, init.maxBlock);
}

std::array<int32_t*, kCoreBands> CoreBlock::GetBandsOf(int channel) const {
    std::array<int32_t*, kCoreBands> rows;
    for (int band = 0; band < kCoreBands; ++band) rows[band] = bands[band][channel];
    return rows;
}
