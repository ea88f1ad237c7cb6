#include "stereogen/feed/StGenState.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "stereogen/base/StGenAssert.h"
#include "stereogen/feed/StGenPlan.h"
#include "stereogen/rds/RdsInterface.h"

namespace {

constexpr float kLowestRate = 8000, kHighestRate = 250000;
constexpr int kAuxFactor = 4;

// On air until the owner sets texts of his own.
constexpr std::string_view kDefaultPs =
    "2s:CORVEX/2s:FM/<1=1.5s,2..-2=2t,-1=1.5s:www.corvex.example/1s:\\T2h\\:\\T02m\\:\\T02s/1s:\\T2h\\.\\T02m\\:\\T02s/"
    "1s:\\T2h\\:\\T02m\\:\\T02s";
constexpr std::string_view kDefaultRt =
    "60s:Corvex broadcast audio processor - www.corvex.example/30s:Corvex - www.corvex.example";

StGenRoad MakeRoad(RdsGenerator& rds, QuillonExternalCallbacks* callbacks) {
    auto chain = std::make_unique<ProcessingChain>();
    auto framework = std::make_unique<Framework>(*chain, rds, callbacks);
    return {std::move(chain), std::move(framework)};
}

}  // namespace

StGenState::StGenState(const StGenCreateInfo& info)
    : callbacks_(info.callbacks),
      link_(info.link ? StGen_MakeLink(info.callbacks, info.linkAffinity) : nullptr),
      road_(MakeRoad(rds, info.callbacks)) {
    StGen_SetPsText(rds, kDefaultPs, true);
    StGen_SetRtText(rds, kDefaultRt, true);
}

StGenState::~StGenState() = default;

bool StGenState::Configure(float inputRate, bool outputWanted) {
    const bool possible = inputRate >= kLowestRate && inputRate <= kHighestRate;
    StGenAssert(possible, "impossible sample rate");
    if (!possible) return false;
    try {
        const auto take_over = [&](const StGenSettings& settings) { TakeOver(settings, inputRate, outputWanted); };
        if (!TryEditSettings(take_over) && inputRate != inputRate_)
            EditSettings(take_over);  // else the next block will
        road_.framework->SetRunSettings(run_);
        inputRate_ = inputRate;
        return true;
    } catch (const std::exception&) {
        StGenAssert(false, "no memory or threads for the stereo generator");
        return false;
    }
}

void StGenState::TakeOver(const StGenSettings& settings, float inputRate, bool outputWanted) {
    run_.workers = std::clamp(settings.worker_threads, 0, Framework::kMaxWorkers);
    run_.geometry = StGen_PlanRates(inputRate, StGen_CompositeFactor(inputRate));
    const IdleWishes wishes{
        .input_rate = inputRate, .output_wanted = outputWanted || run_.workers > 0, .link = link_.get()};
    const bool isIdle = StGen_AsksForIdle(settings, wishes, run_.geometry);
    ChooseRoad(isIdle);
    BlockSettings& next = road_.framework->next_settings;
    StGen_TransferSettings(settings, next);
    if (isIdle) StGen_PlanIdle(settings, wishes, run_.geometry, next);
    next.output_to_ring = outputWanted;
    StGen_SetRdsOutputEnabled(rds, next.encoder.rds_enabled);
}

void StGenState::ChooseRoad(bool isIdle) {
    if (isIdle == isRoadIdle_) return;
    road_.framework->Stop();  // its last blocks are still delivered from here
    road_ = isIdle ? StGen_MakeIdleRoad(rds, callbacks_, link_.get()) : MakeRoad(rds, callbacks_);
    isRoadIdle_ = isIdle;
}

// The encoder takes the carriers of a whole block at once, and its ring must never run dry: the pilot's phase would
// jump. So it begins with a reserve for the blocks under way, the one that is being filled, and the synchroniser's
// piece.
void StGenState::FeedAuxSamples(const float* composite, int inputFrames, float inputRate) {
    const bool isFirst = !std::exchange(auxFeedStarted_, composite != nullptr);
    if (!composite) return;
    const FrameworkGeometry::Frame frame = run_.geometry.composite();
    rdsSync_.Feed({composite, static_cast<size_t>(kAuxFactor * inputFrames)},
                  {.rate = kAuxFactor * inputRate,
                   .modulator_rate = frame.rate,
                   .reserve = isFirst ? (run_.workers + 2) * (frame.length - frame.overlap) : 0,
                   .affinity = road_.framework->next_settings.affinity.all});
    if (isFirst) rdsSync_.WaitUntilDone();
}
