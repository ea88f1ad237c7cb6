#pragma once

#include <array>
#include <atomic>
#include <memory>

#include "glisseo/core/stages/BandMix.h"
#include "glisseo/core/stages/BandSplitter.h"
#include "glisseo/core/stages/CoreMeters.h"
#include "glisseo/core/stages/DryCover.h"
#include "glisseo/core/stages/FinalSection.h"
#include "glisseo/core/stages/InputSection.h"
#include "glisseo/core/stages/Multiband.h"
#include "glisseo/core/stages/Stage2Thread.h"

// The stages of a core, wired together. Operations have the threads of their namesakes in CGlisseoCore.
class CCoreChain {
public:
    CCoreChain(const GlisseoCoreInit& init, CGlisseoCore& core);

    const CCoreContext& GetContext() const { return context_; }
    CCoreMeters& GetMeters() { return meters_; }
    CTwoBandLimiter& GetLimiter();

    void SetFormat(const GlisseoCoreFormat& format);
    // What settings need done off the audio thread, before they are handed over.
    void Prepare(const GlisseoSettings& settings, const GlisseoMode& mode);
    int GetLatency(const GlisseoSettings& settings, const GlisseoMode& mode) const;
    int GetStageLatency(const GlisseoSettings& settings, const GlisseoMode& mode) const;

    void SetPeqPreview(bool on) { equaliser_.SetPreview(on); }
    void SetAgcPreview(bool on) { input_.SetPreview(on); }
    void SetWidebandPreview(int compressor, bool on) { widebandPreviews_[compressor] = on; }

    // False while the change has to wait for the dry cover: ask again before the next block.
    [[nodiscard]] bool TryConfigure(const GlisseoSettings& settings, const GlisseoMode& mode, int blockLength);
    void Restart(const GlisseoSettings& settings, const GlisseoMode& mode);
    void CopyGainStates(CCoreChain& other);

    // A block is these in this order; the meters may also be collected after it.
    void Process(const int32_t* const* in, int32_t* const* out, int count, bool speech);
    void CollectMeters(int latencyBlocks);
    void FinishBlock(int count);
    void WaitForStage2();  // the block's second half may still be at work on a thread of its own

private:
    void Configure(const GlisseoSettings& settings, const GlisseoMode& mode);
    void ClearHistories();
    void Stage1(const int32_t* const* in, CoreBlock& block);
    void Stage2(const CoreBlock& block, int32_t* const* out);
    void SwapWithThread(int32_t* const* out);

    CCoreContext context_;
    std::array<CWidebandStage, kWidebandStages> wideband_;
    std::array<std::atomic<bool>, kWidebandStages> widebandPreviews_{};
    CDelay dryDelay_;
    CInputSection input_;
    CMainEqualiser equaliser_;
    CBandSplitter splitter_;
    CMultiband multiband_;
    CBandMix mix_;
    CFinalSection final_;
    CDryCover cover_;
    CCoreMeters meters_;
    bool running_ = false;  // audio has passed since the restart
    bool speech_ = false;
    std::unique_ptr<CoreBlock> block_;

    // Only with a threaded Stage 2.
    std::unique_ptr<CoreBlock> olderBlock_;
    std::unique_ptr<CChannelRows> olderOutput_;
    CNoiseMaker dither_;
    std::unique_ptr<CStage2Thread> thread_;  // the last member: it uses the others
};
