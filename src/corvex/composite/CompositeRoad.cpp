#include "corvex/composite/CompositeRoad.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "platform/threads/Thread.h"

namespace {

constexpr char kStationText[] = "Corvex - www.corvex.example";
constexpr char kOwnAddress[] = "http://127.0.0.1:", kSampleTitles[] = "/nowplaying_generator?stream=1";
constexpr int kClipMeterDelayMs = 210;

constexpr int kThreadPriority = 15;  // in real time, as the generator that it feeds
constexpr int kThreadFreezeMs = 20000;
constexpr uint32_t kThreadWaitMs = 250;
constexpr uint32_t kLongestDeviceWaitMs = 1000;

constexpr int kDelayWithoutGenerator = 2048;  // frames; the other stages of the road still need their time

constexpr size_t kLateWindowSeconds = 10;
constexpr int kLateBlocksToAct = 3;

std::string SampleTitlesAddress(int webPort) {
    return kOwnAddress + std::to_string(webPort) + kSampleTitles;
}

}  // namespace

CCompositeRoad::~CCompositeRoad() {
    RequestStop();
    Stop();
}

// --- Tree ---

void CCompositeRoad::SetUp(int sampleRate, bool pinsThreads) {
    sampleRate_ = sampleRate;
    log_.SetLogMgr(GetLogMgr(), "Event");
    Corvex_Trevo_Setup setup{
        .sampleRate = sampleRate, .meterDelayMs = kClipMeterDelayMs, .workerThreads = 2, .outputCallback = this};
    // Pin the generator's workers to cores 2 and 3 and its other threads to 0; core 1 is the audio driver's.
    if (pinsThreads) {
        setup.cpuList = {2, 3};
        setup.affinityOn = true;
        setup.affinityMask = 1;
    }
    hasGenerator_ = generator_.Setup(setup);
    feed_.Init(sampleRate);
}

void CCompositeRoad::DeclareGenerator(CNfBuilder& tree) {
    auto meters = std::make_unique<CNfVisMeters>(MakeTitle("Stereo Generator|FM", "stereo_generator"));
    meters->categoryTitle = MakeTitle("Meters", "meters");
    generator_.DefineClipMeters(*meters);
    tree.AddVis(std::move(meters));
    generatorParams_.Declare(tree);
}

void CCompositeRoad::DeclareRds(CNfBuilder& tree, int webPort, CRdsMonitor& externalDecoder) {
    Corvex_Trevo_RDS_Setup setup;
    setup.builder = &tree;
    setup.defaultPs = "CORVEX";
    setup.defaultRt = kStationText;
    setup.monoLevel = setup.externalInputs = true;
    setup.externalDecoder = &externalDecoder;
    // Until a playout system is connected, the engine's own sample titles show what the text can do.
    setup.rtReader.defaultLocation = SampleTitlesAddress(webPort);
    setup.rtReader.defaultTemplate = std::string("20s:Now Playing\\: %title%/10s:") + kStationText;
    setup.rtReader.sourceOnByDefault = webPort != 0;
    generator_.DefineRdsParameters(setup);
    titlesLocation_ = tree.FindParameterInCurrentCore("read_md_url_rt");
}

void CCompositeRoad::SetWebPort(int port) {
    const std::string location = titlesLocation_->GetValueText();
    if (location.starts_with(kOwnAddress) && location.ends_with(kSampleTitles)) {
        titlesLocation_->SetValueText(nullptr, SampleTitlesAddress(port));
    }
}

// --- Audio thread ---

void CCompositeRoad::CommitInput() {
    ring_.CommitInput();
    if (ring_.IsGeneratorDue()) thread_.Wake();
}

void CCompositeRoad::AwaitNextBlock() {
    if (hasGenerator_) (void)ring_.AwaitNextBlock(kLongestDeviceWaitMs);
}

// --- Latency ---

void CCompositeRoad::Restart(int blockFrames) {
    if (!ring_.Restart(blockFrames, hasGenerator_ ? generator_.GetDelay() : kDelayWithoutGenerator)) {
        log_.Log(kLogError, "No audio: blocks of %i frames", blockFrames);
    }
    TellGeneratorLatency();
}

// The device plays a block while the next one is made.
int CCompositeRoad::GetLatencyFrames() const {
    const int waiting = ring_.GetLatency();
    return waiting == 0 ? 0 : waiting + feed_.GetDelay() + ring_.GetBlockFrames();
}

// RDS sends the clock time this much early.
void CCompositeRoad::TellGeneratorLatency() {
    constexpr int kRdsFilterMs = 53;  // 8192 samples at 153.6 kHz, in StereoEncoder
    generator_.SetOutputLatency(1000 * GetLatencyFrames() / sampleRate_ + kRdsFilterMs);
}

// A machine that is late again and again gets more time.
void CCompositeRoad::WatchLateness() {
    lateCounts_.push_back(ring_.GetLateCount());
    if (lateCounts_.size() > kLateWindowSeconds + 1) lateCounts_.pop_front();
    if (lateCounts_.back() - lateCounts_.front() < kLateBlocksToAct) return;
    lateCounts_.clear();
    if (!ring_.RaiseLatency()) return;
    TellGeneratorLatency();
    log_.Log(kLogWarning, "Composite latency raised to %i", ring_.GetLatency());
}

// --- Processing thread and generator ---

void CCompositeRoad::Start() {
    thread_.SetPriority(kThreadPriority);
    thread_.SetFreezeLimits(kThreadFreezeMs, 0);
    thread_.Start();
}

void CCompositeRoad::ThreadProc(CSimpleThread& thread) {
    platform::SetFlushToZero();
    const auto process = [this](int32_t* const* rows, int frames, bool isForGenerator) {
        feed_.Process(rows, rows + COutputRing::kExternal1, frames, isForGenerator);
    };
    while (thread.WaitForStop(kThreadWaitMs)) {
        while (thread.IsRunning() && ring_.ProcessNext(process)) {
        }
    }
}

void CCompositeRoad::OnComposite(CCorvex_Trevo*, const std::complex<float>* frames, const float* pilotReference, float,
                                 int frameCount) {
    ring_.AddComposite(frames, pilotReference, frameCount);
    feed_.GetPowerLimiter().AddComposite(frames, frameCount);
    compositeSamples_ += frameCount;
}

// --- Maintenance timers ---

void CCompositeRoad::UpdateStatus(bool localProcessorInUse, platform::TickMs now) {
    feed_.SetLocalProcessorInUse(localProcessorInUse);
    generatorParams_.UpdateStatus(localProcessorInUse, now);
}

void CCompositeRoad::OnSecond() {
    if (hasGenerator_) WatchLateness();
}

// --- The end ---

void CCompositeRoad::RequestStop() {
    generator_.Stop();
    thread_.RequestStop();
}

void CCompositeRoad::Stop() {
    thread_.Stop();
    generator_.Close();
}
