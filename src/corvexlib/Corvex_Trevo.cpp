#include "corvexlib/Corvex_Trevo.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/ThreadSnapshot.h"
#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/StGenLastError.h"
#include "stereogen/rds/RdsInterface.h"

namespace {

constexpr float kInputScale = 1.0F / 256;  // the generator counts in 16 bits
constexpr int kCompositeFactor = 4;        // composite samples to a frame of programme, at most
constexpr size_t kUsualFrames = 5120;
constexpr int kTimerMs = 1000;
constexpr int kStatsBlocks = 32;
constexpr int kLongestLogText = 255;

// For kinds from 2 on; 0 and 1 are not for the log.
constexpr LogLevel kLogLevels[] = {kLogInfo, kLogWarning, kLogError, kLogCritical};

}  // namespace

int32_t CompositeToInt24(float value) {
    constexpr float kHighest = 8388607, kLowest = -8388608;
    if (std::isnan(value)) return 0;
    return static_cast<int32_t>(std::lrint(std::clamp(value * kFullModulation, kLowest, kHighest)));
}

CCorvex_Trevo::CCorvex_Trevo() {
    averager_.SetLength(kStatsBlocks, 0);
}
CCorvex_Trevo::~CCorvex_Trevo() {
    Close();
}

bool CCorvex_Trevo::Setup(const Corvex_Trevo_Setup& setup) {
    setup_ = setup;
    log_.SetLogMgr(GetLogMgr(), "Pellux");
    failedChecksLog_.SetLogMgr(GetLogMgr(), kFailedChecksLog);
    meters_.SetDelay(setup.meterDelayMs);

    StGenSetup generator{.worker_threads = setup.workerThreads,
                         .mode = setup.mode,
                         .lower_chain_rate = setup.bandLimitOn,
                         .short_rf_frames = setup.clipVariant};
    if (setup.affinityOn) generator.affinity.all = setup.affinityMask;
    for (size_t i = 0; i < std::min(setup.cpuList.size(), generator.affinity.workers.size()); ++i) {
        generator.affinity.workers[i] = uint64_t{1} << (setup.cpuList[i] & 63);
    }

    ThreadSnapshotBegin(("Trevo " + setup.name).c_str());
    bool isReady = StGen_CreateInstance(
        handle_, {.callbacks = this, .link = setup.codecOn && setup.mode == 0, .linkAffinity = generator.affinity.all});
    if (isReady) {
        state_ = &StGen_GetState(handle_);
        EditSettings([&](StGenSettings& settings) { settings.set_up(generator); });
        isReady = state_->Configure(static_cast<float>(setup.sampleRate), setup.workerThreads == 0);
    }
    ThreadSnapshotEnd();
    MakeRoom(kUsualFrames);
    timer_.SetName("CCorvex_Trevo::timer");
    timer_.Start(this, kTimerMs);
    if (!isReady) {
        log_.Log(kLogError, "Stereo generator not started, there is no composite");
        DestroyGenerator();
    }
    return isReady;
}

void CCorvex_Trevo::DefineRdsParameters(const Corvex_Trevo_RDS_Setup& setup) {
    if (state_) rds_.SetGenerator(&state_->rds, &state_->uecp);
    rds_.Setup(setup);
}

void CCorvex_Trevo::DefineClipMeters(CNfVisMeters& meters) {
    meters_.Define(meters);
}

// Blocks.

// For blocks of any usual length there is enough from the start.
void CCorvex_Trevo::MakeRoom(size_t frames) {
    if (input_.size() >= frames) return;
    input_.resize(frames);
    external_.resize(kCompositeFactor * frames);
    if (setup_.workerThreads == 0) output_.resize(kCompositeFactor * frames);
}

void CCorvex_Trevo::SetInputFlags(bool stereo, bool pilotConfigured) {
    stereo_ = stereo;
    pilotConfigured_ = pilotConfigured;
}

int CCorvex_Trevo::ProcessBlock(const int32_t* const external[2], const int32_t* const programme[2],
                                int32_t* const composite[2], int frames) {
    if (!state_ || frames <= 0) return 0;
    const auto count = static_cast<size_t>(frames);
    MakeRoom(count);
    for (size_t i = 0; i < count; ++i) {
        const auto left = static_cast<float>(programme[0][i]), right = static_cast<float>(programme[1][i]);
        const float middle = (left + right) / 2;
        input_[i] = (stereo_ ? std::complex<float>(left, right) : std::complex<float>(middle, middle)) * kInputScale;
    }

    StGenBlock block;
    StGen_InitBlock(block);
    block.inputCount = frames;
    block.inputRate = static_cast<float>(setup_.sampleRate);
    block.input = input_.data();
    block.auxiliaryInput = ConvertExternal(external, frames);
    const bool isInline = setup_.workerThreads == 0;
    if (isInline) block.output = std::span(output_).first(kCompositeFactor * count);

    StGenState& state = *state_;
    // When somebody is changing settings at this moment, the next block does.
    (void)state.TryEditSettings([&](StGenSettings& settings) {
        ModeSettings& mode = settings.chain.mode;
        mode.rds_on = StGen_GetRdsEnabled(state.rds) > 0;
        mode.rds_level = rds_.GetInjectionLevel();
        mode.mono = !stereo_;
        mode.keep_subcarrier = pilotConfigured_;
    });

    if (!isInline) {
        StGen_ProcessBlock(handle_, block);
        return 0;
    }
    bench_.Start();
    StGen_ProcessBlock(handle_, block);
    bench_.Stop();
    UpdateStats(frames);
    meters_.Store(state.TakeClipLevels());
    for (int i = 0; i < block.outputCount; ++i) {
        if (composite[0]) composite[0][i] = CompositeToInt24(output_[static_cast<size_t>(i)].real());
        if (composite[1]) composite[1][i] = CompositeToInt24(output_[static_cast<size_t>(i)].imag());
    }
    return block.outputCount;
}

// The inputs that carry the RDS signal, or null when the generator makes its own.
const float* CCorvex_Trevo::ConvertExternal(const int32_t* const external[2], int frames) {
    const RdsGenerator& rds = state_->rds;
    const int source = StGen_GetRdsEnabled(rds) > 0 ? StGen_GetRdsSource(rds) : 0;  // a bit for each input
    if (source < 1 || source > 3 || !external) return nullptr;
    const auto count = static_cast<size_t>(kCompositeFactor * frames);
    std::fill_n(external_.begin(), count, 0.0F);
    for (int input = 0; input < 2; ++input) {
        if (!(source >> input & 1) || !external[input]) continue;
        for (size_t i = 0; i < count; ++i) external_[i] += static_cast<float>(external[input][i]) * kInputScale;
    }
    return external_.data();
}

void CCorvex_Trevo::OnOutputBlock(const std::complex<float>* frames, const float* pilotReference, float sampleRate,
                                  int frameCount) {
    if (setup_.outputCallback) setup_.outputCallback->OnComposite(this, frames, pilotReference, sampleRate, frameCount);
    meters_.Store(state_->TakeClipLevels());
}

// Settings.

void CCorvex_Trevo::SetQuadratureShare(float share) {
    EditSettings([=](StGenSettings& settings) { settings.chain.clip.allow_quadrature = share; });
}

void CCorvex_Trevo::SetPhaseCorrection(float largestDelay) {
    constexpr float kSmallest = 20;
    EditSettings([=](StGenSettings& settings) {
        settings.chain.phase_correction.on = largestDelay >= kSmallest;
        settings.chain.phase_correction.largest_delay = largestDelay;
    });
}

void CCorvex_Trevo::SetRfBandwidthControl(bool on) {
    EditSettings([=](StGenSettings& settings) { settings.chain.clip.rf_bandwidth_control = on; });
}

void CCorvex_Trevo::SetLevelB(float pilotPercent) {
    EditSettings([=](StGenSettings& settings) { settings.chain.mode.pilot_level = pilotPercent; });
}

void CCorvex_Trevo::SetDemodClip(int emphasisUs) {
    if (emphasisUs != 0 && emphasisUs != 50 && emphasisUs != 75) return;
    EditSettings([=](StGenSettings& settings) {
        settings.chain.pre_emphasis.mode = emphasisUs == 0    ? EmphasisSettings::kNone
                                           : emphasisUs == 50 ? EmphasisSettings::k50us
                                                              : EmphasisSettings::k75us;
    });
}

void CCorvex_Trevo::SetHighPass(int selection) {
    EditSettings([=](StGenSettings& settings) { settings.chain.mode.high_pass_filter = selection > 0; });
}

void CCorvex_Trevo::SetTestMode(bool keepsRfMask) {
    EditSettings([=](StGenSettings& settings) { settings.chain.mode.full_clipper = keepsRfMask; });
}

void CCorvex_Trevo::EditSettings(const std::function<void(StGenSettings&)>& change) {
    if (!state_) return;
    state_->EditSettings([&](StGenSettings& settings) {
        change(settings);
        meters_.SetBassProtection(settings.chain.clip.bass_protection_on);
    });
}

void CCorvex_Trevo::SetOutputLatency(int milliseconds) {
    if (state_) StGen_SetClockTimeLead(state_->rds, milliseconds);
}

// Log and statistics.

void CCorvex_Trevo::OnLogMessage(uint32_t kind, const char* text) {
    if (kind < 2) return;
    const size_t index = kind - 2;
    std::string line = text;
    std::erase(line, '\r');
    log_.Log(index < std::size(kLogLevels) ? kLogLevels[index] : kLogDebug, "%.*s", kLongestLogText, line.c_str());
}

// Failed checks are counted, of other errors the latest is known. It may be the text of a failed check.
void CCorvex_Trevo::LogErrors() {
    const std::string error = StGenLastError();
    bool isNew = std::exchange(loggedError_, error) != error;
    StGenTakeFailedAsserts([&](const std::string& line) {
        isNew = isNew && line.find(error) == line.npos;
        failedChecksLog_.Log(kLogWarning, "%s", line.c_str());
    });
    if (isNew) log_.Log(kLogError, "%s", error.c_str());
}

void CCorvex_Trevo::UpdateStats(int frames) {
    averager_.Add(static_cast<int>(bench_.GetLastTicks()));
    const double percentOfTick = 100.0 * setup_.sampleRate / frames / static_cast<double>(bench_.GetFrequency());
    statsMin_ = static_cast<float>(averager_.GetMin() * percentOfTick);
    statsAverage_ = static_cast<float>(averager_.GetAverage() * percentOfTick);
    statsMax_ = static_cast<float>(averager_.GetMax() * percentOfTick);
}

void CCorvex_Trevo::OnTimer(CUtilityTimer*) {
    LogErrors();
    CNfParameter* const shown = statsParameter_;
    if (!shown) return;
    const double low = statsMin_, average = statsAverage_, high = statsMax_;
    CStringAbbr title;
    title.sprintf("Minimum: %.01f %%, Average: %.01f %%, Maximum: %.01f %%", low, average, high);
    title.sprintf_add("Min: %.01f %%, Avg: %.01f %%, Max: %.01f %%", low, average, high);
    title.sprintf_add("%.01f%%, %.01f%%, %.01f%%", low, average, high);
    title.sprintf_add("%.01f/%.01f/%.01f", low, average, high);
    shown->SetTitle(nullptr, title);
}

// The end.

void CCorvex_Trevo::Stop() {
    rds_.SignalStop();
    timer_.Suspend();
}

void CCorvex_Trevo::Close() {
    rds_.Stop();
    timer_.Stop();
    statsParameter_ = nullptr;
    DestroyGenerator();
}

// The last blocks are still delivered meanwhile.
void CCorvex_Trevo::DestroyGenerator() {
    StGen_DestroyInstance(handle_);
    state_ = nullptr;
}
