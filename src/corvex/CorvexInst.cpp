#include "corvex/CorvexInst.h"

#include <algorithm>

#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/vis/NfVisMeters.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "platform/threads/Thread.h"

namespace {

constexpr char kStationText[] = "Corvex - www.corvex.example";
constexpr char kOwnAddress[] = "http://127.0.0.1:", kSampleTitles[] = "/nowplaying_generator?stream=1";
constexpr int kFirstMeterId = 544601;
constexpr bool kHasFinalClipper = false;  // its modules still pass the programme through
constexpr int kClipMeterDelayMs = 210;

constexpr int kMainThreadPriority = 2;  // above normal
constexpr int kMainThreadFreezeMs = 20000;
constexpr uint32_t kMainThreadWaitMs = 250;
constexpr uint32_t kLongestDeviceWaitMs = 1000;

constexpr size_t kLateWindowSeconds = 10;
constexpr int kLateBlocksToAct = 3;

struct Connection {
    const char* output;
    int source;
};
constexpr Connection kConnections[] = {
    {"pgm_out_l", COutputRing::kLeft},
    {"pgm_out_r", COutputRing::kRight},
    {"mpx_out_1", COutputRing::kComposite},
    {"mpx_out_2", COutputRing::kPilot},
};

int FindSource(const std::string& outputKey) {
    const auto* const found = std::find_if(std::begin(kConnections), std::end(kConnections),
                                           [&](const Connection& row) { return row.output == outputKey; });
    return found == std::end(kConnections) ? -1 : found->source;
}

std::string SampleTitlesAddress(int webPort) {
    return kOwnAddress + std::to_string(webPort) + kSampleTitles;
}

// The following parameters and objects belong to a new core of the instance.
void EnterCore(CNfBuilder& tree, const CStringAbbr& title) {
    CNfBuilderContext context = tree.GetContext();
    context.core++;
    context.coreTitle = title;
    tree.SetContext(context);
}

}  // namespace

CCorvexInst::~CCorvexInst() {
    RequestStop();
    OnShutdown();
}

void CCorvexInst::SetChannels(const CNfPbAudioList& list) {
    outputs_.clear();
    for (int i = 0; i < list.GetChannelCount(); ++i) {
        const CNfPbAudioCh& channel = *list.GetChannel(i);
        const auto row = static_cast<size_t>(i);
        if (channel.key == "in_1_l") inputRows_[0] = row;
        if (channel.key == "in_1_r") inputRows_[1] = row;
        if (!channel.isInput) outputs_.push_back({row, channel.rateShift, FindSource(channel.key)});
    }
}

// --- Tree ---

bool CCorvexInst::OnInitFramework(CNfBuilder& tree, const Setup& setup, std::string& errorText) {
    sampleRate_ = setup.sampleRate;
    log_.SetLogMgr(GetLogMgr(), "Event");
    if (!SetUpGenerator(errorText)) return false;

    CNfBuilderContext context = tree.GetContext();
    context.instance++;
    context.core = -1;
    context.instanceTitle = MakeTitle("Corvex", "CVX");
    tree.SetContext(context);
    EnterCore(tree, MakeTitle("Input/Output|I/O", "io"));
    DeclareInputOutput(tree);
    EnterCore(tree, MakeTitle("RDS", "rds"));
    DeclareRds(tree, setup.webPort);
    return true;
}

bool CCorvexInst::SetUpGenerator(std::string& errorText) {
    Corvex_Trevo_Setup setup{.sampleRate = sampleRate_,
                             .meterDelayMs = kClipMeterDelayMs,
                             .workerThreads = 2,
                             .clipVariant = true,
                             .outputCallback = this};
    // On four processors everybody has his own; the sound card has the second.
    if (platform::ProcessorCount() == 4) {
        setup.cpuList = {2, 3};
        setup.affinityOn = true;
        setup.affinityMask = 1;
    }
    feed_.Init(sampleRate_);
    if (generator_.Setup(setup)) return true;
    errorText = "Stereo generator: no memory or no threads for it";
    return false;
}

void CCorvexInst::DeclareInputOutput(CNfBuilder& tree) {
    input_.Declare(tree);
    auto meters = std::make_unique<CNfVisMeters>(MakeTitle("Stereo Generator|FM"));
    generator_.DefineClipMeters(*meters, kFirstMeterId);
    tree.AddVis(std::move(meters));
    generatorParams_.Declare(tree, kHasFinalClipper);
    output_.Declare(tree);
    status_.Declare(tree);
}

void CCorvexInst::DeclareRds(CNfBuilder& tree, int webPort) {
    Corvex_Trevo_RDS_Setup setup;
    setup.builder = &tree;
    setup.defaultPs = "CORVEX";
    setup.defaultRt = kStationText;
    setup.monoLevel = true;
    // Until a playout system is connected, the engine's own sample titles show what the text can do.
    setup.rtReader.defaultLocation = SampleTitlesAddress(webPort);
    setup.rtReader.defaultTemplate = std::string("20s:Now Playing\\: %title%/10s:") + kStationText;
    setup.rtReader.sourceOnByDefault = webPort != 0;
    generator_.DefineRdsParameters(setup);
    titlesLocation_ = tree.FindParameterInCurrentCore("read_md_url_rt");
}

void CCorvexInst::SetWebPort(int port) {
    const std::string location = titlesLocation_->GetValueText();
    if (location.starts_with(kOwnAddress) && location.ends_with(kSampleTitles)) {
        titlesLocation_->SetValueText(nullptr, SampleTitlesAddress(port));
    }
}

// --- Audio thread ---

void CCorvexInst::ProcessBlock(int32_t* const* rows, int frames) {
    const bool runs = !isStopping_ && ring_.BeginBlock(frames);
    if (runs) {
        int32_t* const* const programme = ring_.GetInput();
        for (size_t i = 0; i < inputRows_.size(); ++i) std::copy_n(rows[inputRows_[i]], frames, programme[i]);
        input_.InputStage(programme, frames);
        output_.ProcessProgramme(programme, frames);
        ring_.CommitInput();
        mainThread_.Wake();
        output_.ProcessComposite(ring_.GetOutput()[COutputRing::kComposite], frames * COutputRing::kCompositeFactor);
    }
    for (const Output& output : outputs_) {
        const int samples = frames << output.rateShift;
        if (runs && output.source >= 0) {
            std::copy_n(ring_.GetOutput()[output.source], samples, rows[output.row]);
        } else {
            std::fill_n(rows[output.row], samples, 0);
        }
    }
    if (runs) ring_.EndBlock();
    frames_ += frames;
}

void CCorvexInst::OnBlockEnd() {
    if (deviceWaits_ && !isStopping_) (void)ring_.AwaitNextBlock(kLongestDeviceWaitMs);
}

// --- Latency ---

void CCorvexInst::OnDeviceRestart(CNfPbAudio& device) {
    if (!device.IsMaster()) return;
    deviceWaits_ = device.IsFreeRunning();
    if (deviceWaits_) device.tuning.dryRunSamples = 0;  // how far it gets is chance, and such runs repeat exactly
    const int blockFrames = device.GetBufferSize() >> device.GetRateShift();
    if (!ring_.Restart(blockFrames, generator_.GetDelay())) {
        log_.Log(kLogError, "No audio: blocks of %i frames", blockFrames);
    }
    generator_.SetOutputLatency(static_cast<int>(GetLatencyMs()));
    if (device.GetOwnerRate() != sampleRate_) {
        log_.Log(kLogError, "The sound card has changed from %i to %i Hz: pilot and RDS are wrong until a restart",
                 sampleRate_.load(), device.GetOwnerRate());
    }
}

// The device plays a block while the next one is made.
double CCorvexInst::GetLatencyMs() const {
    return 1000.0 * (ring_.GetLatency() + ring_.GetBlockFrames()) / sampleRate_;
}

// A machine that is late again and again gets more time.
void CCorvexInst::WatchLateness() {
    lateCounts_.push_back(ring_.GetLateCount());
    if (lateCounts_.size() > kLateWindowSeconds + 1) lateCounts_.pop_front();
    if (lateCounts_.back() - lateCounts_.front() < kLateBlocksToAct) return;
    lateCounts_.clear();
    if (!ring_.RaiseLatency()) return;
    generator_.SetOutputLatency(static_cast<int>(GetLatencyMs()));
    log_.Log(kLogWarning, "Composite latency raised to %i", ring_.GetLatency());
}

// --- Processing thread and generator ---

void CCorvexInst::StartThreads() {
    mainThread_.SetPriority(kMainThreadPriority);
    mainThread_.SetFreezeLimits(kMainThreadFreezeMs, 0);
    mainThread_.Start();
}

void CCorvexInst::ThreadProc(CSimpleThread& thread) {
    platform::SetFlushToZero();
    const auto process = [this](int32_t* const* programme, int frames) { feed_.Process(programme, frames); };
    while (thread.WaitForStop(kMainThreadWaitMs)) {
        while (thread.IsRunning() && ring_.ProcessNext(process)) {
        }
    }
}

void CCorvexInst::OnComposite(CCorvex_Trevo*, const std::complex<float>* frames, const float* pilot, float,
                              int frameCount) {
    ring_.AddComposite(frames, pilot, frameCount);
    double sumOfSquares = 0;
    for (int i = 0; i < frameCount; ++i) sumOfSquares += double{frames[i].real()} * frames[i].real();
    feed_.GetPowerLimiter().AddComposite(sumOfSquares, frameCount);
    compositeSamples_ += frameCount;
}

// --- Maintenance timers ---

void CCorvexInst::UpdateStatus() {
    const platform::TickMs now = platform::TickCount();
    generatorParams_.UpdateStatus(false, now);
    status_.Update({.frames = frames_,
                    .compositeSamples = compositeSamples_,
                    .lateBlocks = ring_.GetLateCount(),
                    .latencyMs = GetLatencyMs(),
                    .powerDbr = feed_.GetPowerLimiter().GetPowerDbr()},
                   now);
}

void CCorvexInst::OnSecond() {
    feed_.OnSecond();
    WatchLateness();
}

// --- The end ---

void CCorvexInst::RequestStop() {
    isStopping_ = true;
    generator_.Stop();
    mainThread_.RequestStop();
}

void CCorvexInst::OnShutdown() {
    mainThread_.Stop();
    generator_.Close();
}
