#include "glisseo/core/stages/CoreChain.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace {

constexpr int kLongestLatency = 4096;  // samples; the phase-linear crossover has half of it
constexpr int kSettlingSamples = 512;  // of filters that start from rest

// The settings that restart a filter, change a delay or put a stage in or out of the signal.
auto GetRoute(const GlisseoSettings& settings, const GlisseoMode& mode) {
    const auto routeOf = [](const WidebandCompSettings& wb) {
        return std::tuple(wb.enable, wb.bypass, wb.sidechainListen, std::min<int>(wb.sidechainDelay, 0));
    };
    return std::tuple(mode.bypass, mode.bypass && mode.noBypassProcessing, mode.bandListen, mode.latencyMode,
                      mode.monoMixBass, mode.multibandLimiters, mode.bassEnhancement, mode.finalLimiters,
                      settings.numBands, settings.ngRange != 0, settings.peqBypass, settings.peqMode,
                      settings.stereoEnhancerEnable, settings.mbcompEnable, settings.bassClipperEnable,
                      settings.bassClipperSlope, settings.loudnessLimiterEnable, routeOf(settings.wb[0]),
                      routeOf(settings.wb[1]), routeOf(settings.wb[2]));
}

}  // namespace

CCoreChain::CCoreChain(const GlisseoCoreInit& init, CGlisseoCore& core)
    : context_(init, core),
      wideband_{{{context_, 0}, {context_, 1}, {context_, 2}}},
      input_(context_, wideband_[0], wideband_[1]),
      equaliser_(context_),
      splitter_(context_, equaliser_),
      multiband_(context_),
      mix_(context_, wideband_[1], wideband_[2]),
      final_(context_),
      cover_(context_.init.channels, init.maxBlock),
      meters_(context_),
      block_(std::make_unique<CoreBlock>(context_.init)) {
    dryDelay_.SetSize(init.latencyOffset + kLongestLatency, context_.init.channels);
    if (!init.threadedStage2) return;
    olderBlock_ = std::make_unique<CoreBlock>(context_.init);
    olderOutput_ = std::make_unique<CChannelRows>(context_.init.channels, init.maxBlock);
    thread_ = std::make_unique<CStage2Thread>([this] { Stage2(*olderBlock_, olderOutput_->Get()); });
}

CTwoBandLimiter& CCoreChain::GetLimiter() {
    WaitForStage2();
    return final_.GetLimiter();
}

void CCoreChain::SetFormat(const GlisseoCoreFormat& format) {
    WaitForStage2();
    context_.SetFormat(format);
    splitter_.SetFormat();
    multiband_.SetFormat();
    final_.SetFormat();
}

void CCoreChain::Prepare(const GlisseoSettings& settings, const GlisseoMode& mode) {
    equaliser_.Prepare(settings, mode);
    meters_.GetRing().SetDefaultDelay(mode.meterDelay);
}

int CCoreChain::GetLatency(const GlisseoSettings& settings, const GlisseoMode& mode) const {
    return context_.init.latencyOffset + splitter_.GetLatency(mode.latencyMode) + GetStageLatency(settings, mode);
}

int CCoreChain::GetStageLatency(const GlisseoSettings& settings, const GlisseoMode& mode) const {
    return multiband_.GetLatency(mode) + final_.GetLatency(settings, mode);
}

bool CCoreChain::TryConfigure(const GlisseoSettings& settings, const GlisseoMode& mode, int blockLength) {
    if (!running_) {
        Restart(settings, mode);
        return true;
    }
    const bool tears = GetRoute(settings, mode) != GetRoute(context_.settings, context_.mode);
    if (tears && !cover_.IsUp()) {
        cover_.Raise();
        return false;
    }
    const bool wasResting = context_.IsResting();
    Configure(settings, mode);
    if (wasResting && !context_.IsResting()) ClearHistories();
    cover_.LowerAfter(tears ? GetLatency(settings, mode) + (thread_ ? blockLength : 0) + kSettlingSamples : 0);
    return true;
}

void CCoreChain::Configure(const GlisseoSettings& settings, const GlisseoMode& mode) {
    WaitForStage2();
    context_.settings = settings;
    context_.mode = mode;
    for (CWidebandStage& compressor : wideband_) compressor.Configure();
    input_.Configure();
    equaliser_.Configure();
    splitter_.Configure();
    multiband_.Configure(splitter_.GetCrossover());
    mix_.Configure();
    final_.Configure();
    dryDelay_.SetDelay(GetLatency(settings, mode) - final_.GetBypassLatency());
}

void CCoreChain::ClearHistories() {
    splitter_.Reset();
    multiband_.ResetLimiters();
    mix_.Reset();
    final_.Reset();
}

void CCoreChain::Restart(const GlisseoSettings& settings, const GlisseoMode& mode) {
    Configure(settings, mode);
    equaliser_.Settle();
    ClearHistories();
    dryDelay_.SetResetFlag();
    for (CWidebandStage& compressor : wideband_) compressor.ResetState();
    if (context_.init.gainResetOption) {
        input_.ResetGains();
        multiband_.ResetGains();
    }
    cover_.Reset();
    meters_.GetRing().ResetRecords();
    if (olderBlock_) olderBlock_->count = 0;
    running_ = false;
}

void CCoreChain::CopyGainStates(CCoreChain& other) {
    WaitForStage2();
    other.WaitForStage2();
    input_.CopyGainStates(other.input_);
    multiband_.CopyGainStates(other.multiband_);
}

void CCoreChain::Process(const int32_t* const* in, int32_t* const* out, int count, bool speech) {
    running_ = true;
    block_->count = count;
    block_->speech = speech_ = speech;
    context_.Mark("Core PreStage1");
    Stage1(in, *block_);
    context_.Mark("Core PreStage2");
    if (thread_) {
        SwapWithThread(out);
    } else {
        Stage2(*block_, out);
        cover_.Process(out, block_->dry.Get(), context_.GetChannels(), count, final_.GetCeiling());
    }
    context_.Mark("Core PostStage2");
}

void CCoreChain::Stage1(const int32_t* const* in, CoreBlock& block) {
    context_.Mark("Core Stage1 Start");
    block.inputPeak = meters_.MeasureInput(in, block.count);
    dryDelay_.ProcessChannels(in, block.dry.Get(), context_.GetChannels(), block.count);
    context_.Mark("Core Stage1 GetPeakInput");
    block.route = context_.IsResting() ? CoreBlock::kRest : CoreBlock::kProcess;
    if (block.route != CoreBlock::kProcess) return;

    int32_t* const* const levelled = input_.Process(in, block);
    if (block.route != CoreBlock::kProcess) return;
    context_.Raise({.code = GlisseoCoreEvent::kAgcOutput, .a = levelled, .samples = block.count});
    context_.Mark("Core Stage1 PreXO");
    splitter_.Process(levelled, block);
    context_.Mark("Core Stage1 Done");
}

void CCoreChain::Stage2(const CoreBlock& block, int32_t* const* out) {
    context_.MarkStage2("Core Stage2 Start");
    switch (block.route) {
        case CoreBlock::kProcess:
            multiband_.Process(block);
            mix_.Process(block);
            return final_.Process(block, mix_.GetLowParts(), mix_.GetHighParts(), out);
        case CoreBlock::kRest:
            return final_.Bypass(block, out);
        case CoreBlock::kSideChain:
            return CopyRows(block.dry.Get(), out, context_.GetChannels(), block.count);
    }
}

// Puts out the block before this one. The first block of a new length has none before it, and is near silence.
void CCoreChain::SwapWithThread(int32_t* const* out) {
    WaitForStage2();
    const int channels = context_.GetChannels(), count = block_->count;
    if (olderBlock_->count == count) {
        CopyRows(olderOutput_->Get(), out, channels, count);
        cover_.Process(out, olderBlock_->dry.Get(), channels, count, final_.GetCeiling());
    } else {
        for (int c = 0; c < channels; ++c) {
            std::fill_n(out[c], count, 1);
            dither_.AddNoiseInPlace(out[c], 2, count);
        }
    }
    std::swap(block_, olderBlock_);
}

void CCoreChain::WaitForStage2() {
    if (thread_) thread_->Wait();
}

void CCoreChain::CollectMeters(int latencyBlocks) {
    WaitForStage2();
    glisseoMeterDataTag record{};
    record.blocks = context_.format.blocksPerMeterRecord;
    record.bandCount = static_cast<uint8_t>(context_.GetBands());
    record.channelCount = static_cast<uint8_t>(context_.GetChannels());
    record.bypassed = context_.mode.bypass != 0;
    record.speech = speech_;
    for (int i = 0; i < kWidebandStages; ++i) record.wb[i] = wideband_[i].GetStatus();
    if (context_.IsResting()) {
        record.inputRange = record.bandRange = kNoRangeWord;
        for (WidebandCompStatus& status : record.wb) {
            status.reductionWord = 0;
            status.maximumGainWord = kNoRangeWord;
        }
    } else {
        input_.FillMeters(record);
        multiband_.FillMeters(record);
    }
    splitter_.FillMeters(record);
    final_.FillMeters(record);
    meters_.Push(record, latencyBlocks);
}

void CCoreChain::FinishBlock(int count) {
    equaliser_.FinishBlock(count);
    for (int i = 0; i < kWidebandStages; ++i) {
        wideband_[i].preview = widebandPreviews_[i];
        wideband_[i].RunPreview(count);
    }
    if (thread_) thread_->Begin();
}
