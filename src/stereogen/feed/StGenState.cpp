#include "stereogen/feed/StGenState.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/StGenCpuFlags.h"
#include "stereogen/feed/StGenPlan.h"
#include "stereogen/framework/StGenFeatureRecord.h"
#include "stereogen/link/PelluxLink.h"
#include "stereogen/link/plain/PlainPellux.h"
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

std::unique_ptr<PelluxLink> MakeLink(const StGenCreateInfo& info) {
    if (!info.link) return nullptr;
    return std::make_unique<PelluxLink>(std::make_unique<PlainPellux>(info.callbacks, info.linkAffinity));
}

}  // namespace

StGenState::StGenState(const StGenCreateInfo& info)
    : link_(MakeLink(info)), framework_(chain_, rds, info.callbacks, link_.get()) {
    RdsSystemTime();  // the first call reads the time zone's file, which is nothing for an audio thread
    StGen_SetPsText(rds, kDefaultPs, true);
    StGen_SetRtText(rds, kDefaultRt, true);

    ModeSettings& mode = settings_.chain.mode;
    mode.mpxOn = mode.demodClipOn = mode.pilotOn = mode.rdsOn = mode.compositeClipFlag = true;
    settings_.compositeGate = settings_.chain.composite.on = true;
    settings_.multiCoreOk = StGenDetectCpu().logical_processors != 1;
}

StGenState::~StGenState() = default;

StGenFeatureRecord& StGenState::GetFeatures() {
    if (!features_) features_ = std::make_unique<StGenFeatureRecord>(active_.chain.rotator);
    return *features_;
}

// The power limiter is large. It is made here, before a block can ask for it, and not on an audio thread.
void StGenState::AllocateForSettings() {
    bool& wanted = settings_.chain.mode.bs412On;
    if (wanted && !chain_.AllocatePowerLimiter()) wanted = false;
}

void StGenState::TuneTimeConstants(float inputRate) {
    for (TimeConstantModule& module : std::span(timeConstants).first(2)) {
        module.sample_rate = inputRate;
        module.UpdateCoefficients();
    }
}

bool StGenState::Configure(float inputRate, bool outputWanted) {
    const bool possible = inputRate >= kLowestRate && inputRate <= kHighestRate;
    StGenAssert(possible, "impossible sample rate");
    if (!possible) return false;

    const auto take_over = [this](const StGenSettings& settings) { active_ = settings; };
    if (!TryEditSettings(take_over) && outputRate_ < 0) EditSettings(take_over);  // later on the next block will do

    const int workers = std::clamp(active_.workerThreads, 0, Framework::kMaxWorkers);
    TuneTimeConstants(inputRate);
    const StGenFlags flags =
        StGen_DeriveFlags(active_, inputRate, outputWanted || workers > 0, link_ && link_->IsWanted());
    const FrameworkGeometry geometry = StGen_PlanRates(active_, flags, inputRate);
    StGen_TransferSettings(active_, flags, geometry, framework_.next_settings);
    framework_.next_settings.output_to_ring = outputWanted;
    StGen_SetRdsOutputEnabled(rds, flags.rdsActive);
    outputRate_ = flags.outputRate;
    modulatorRate_ = geometry.chain.rate * static_cast<float>(geometry.output_factor);
    auxReserve_ = (workers + 2) * (geometry.chain.length - geometry.chain.overlap) * geometry.output_factor;
    try {
        framework_.SetRunSettings({workers, geometry, framework_.next_settings.switches.clip_multicore_on});
        return true;
    } catch (const std::exception&) {
        StGenAssert(false, "no memory or threads for the stereo generator");
        return false;
    }
}

// The encoder takes the carriers of a whole block at once, and its ring must never run dry: the pilot's phase would
// jump. So it begins with a reserve for the blocks under way, the one that is being filled, and the synchroniser's
// piece.
void StGenState::FeedAuxSamples(const float* composite, int inputFrames, float inputRate) {
    const bool isFirst = !std::exchange(auxFeedStarted_, composite != nullptr);
    if (!composite) return;
    rdsSync_.Feed({composite, static_cast<size_t>(kAuxFactor * inputFrames)}, {.rate = kAuxFactor * inputRate,
                                                                               .modulator_rate = modulatorRate_,
                                                                               .reserve = isFirst ? auxReserve_ : 0,
                                                                               .affinity = active_.affinity.all});
    if (isFirst) rdsSync_.WaitUntilDone();
}
