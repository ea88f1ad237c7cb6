#include "audiointerface/DetectBufSize.h"

#include <algorithm>

#include "nfcommonlib/audio/rates/MeasureSampleRate.h"
#include "nfcommonlib/data/buffers/SharedMemory.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/system/Process.h"
#include "platform/system/ServiceLink.h"
#include "platform/threads/Clock.h"

namespace audiointerface {
namespace {

constexpr int kSizes[] = {48, 64, 96, 128, 192, 240, 256, 384, 441, 480, 512, 882, 960, 1024, 1764, 1920, 2048};
constexpr int kLargestUsualSize = 1024;  // larger ones are tried only when none of these is steady
constexpr float kSteadyPeak = 30, kOverloadJitter = 100, kLeastJitter = 0.001F;

// A rate that is refused, and one to try in its place.
constexpr std::pair<int, int> kOtherRates[] = {{44100, 48000},   {48000, 44100},   {88200, 96000},   {96000, 88200},
                                               {128000, 176400}, {128000, 192000}, {176400, 192000}, {192000, 176400},
                                               {352800, 384000}, {384000, 352800}};

constexpr uint32_t kPauseMs = 20, kRateTrialMs = 300, kPollMs = 10;
constexpr uint32_t kUsualLimitMs = 1750, kLargeLimitMs = 2500, kStallMs = 750;
constexpr int kSettlingCallbacks = 4, kEnoughValues = 30;
constexpr uint32_t kProbePollMs = 50, kProbeLimitMs = 30000;

int GetShift(int rateHz) {
    return std::max(GetSampleRateShift(rateHz), 0);
}

// The first byte says that the test is done. It goes last, for a watcher that polls it without the lock.
void Publish(const DetectBufSizeResult& result, CSharedMemory& block) {
    const auto bytes = result.ToBytes();
    auto* const record = block.Lock();
    std::copy(bytes.begin() + 1, bytes.end(), record + 1);
    std::atomic_ref(record[0]).store(bytes[0], std::memory_order_release);
    block.Unlock();
}

}  // namespace

// One size while it runs. The device's thread writes it.
struct CDetectBufSize::Run {
    CAsyncResampler_Measurement jitter;
    float peak = 0, sum = 0;
    std::atomic<int> callbacks{0}, values{0};
    std::atomic<bool> isOverloaded{false};
};

CDetectBufSize::CDetectBufSize() = default;

CDetectBufSize::~CDetectBufSize() {
    thread_.Stop();
}

void CDetectBufSize::Start(const DetectBufSizeSettings& settings) {
    thread_.Stop();
    settings_ = settings;
    result_ = {.sampleRate = settings.sampleRate};
    isDone_ = false;
    thread_.Start();
}

void CDetectBufSize::ThreadProc(CSimpleThread& thread) {
    device_.SetCallback(this);
    device_.Create(settings_.isCapture, settings_.kind);
    if (!thread.WaitForStop(kPauseMs) || FindRate()) {
        ChooseBufSizes(MeasureSizes(), result_);
    } else {
        result_.verdict = DetectBufSizeResult::kNoRate;
        result_.sampleRate = 0;
    }
    device_.Destroy();
    result_.isDone = true;
    Report(result_.status);
    isDone_ = true;
}

bool CDetectBufSize::FindRate() {
    std::vector<int> rates = {settings_.sampleRate};
    for (const auto& [refused, other] : kOtherRates) {
        if (refused == settings_.sampleRate) rates.push_back(other);
    }
    return std::ranges::any_of(rates, [this](int rate) {
        result_.sampleRate = rate;
        Report(FormatString("Testing %i hz", rate));
        if (!Open(kLargestUsualSize, 8)) return false;
        thread_.WaitForStop(kRateTrialMs);
        device_.Close();
        return true;
    });
}

std::vector<BufSizeMeasurement> CDetectBufSize::MeasureSizes() {
    const bool is44kFamily = result_.sampleRate >> GetShift(result_.sampleRate) == 44100;
    const auto isSteady = [](const BufSizeMeasurement& each) { return each.isValid && each.peakJitter < kSteadyPeak; };
    std::vector<BufSizeMeasurement> measurements;
    for (const int size : kSizes) {
        const bool isLarge = size > kLargestUsualSize;
        if (!thread_.WaitForStop(kPauseMs) || (isLarge && std::ranges::any_of(measurements, isSteady))) break;
        if (44100 % size == 0 && !is44kFamily) continue;
        if (const auto measured = Measure(size, isLarge ? kLargeLimitMs : kUsualLimitMs)) {
            measurements.push_back(*measured);
            DebugPrintf("Tested %i hz, bs %i - jtr %.01f  jitter samples %.0f\n", result_.sampleRate, size,
                        measured->meanJitter, measured->GetJitterSamples());
        }
    }
    return measurements;
}

std::optional<BufSizeMeasurement> CDetectBufSize::Measure(int size, uint32_t limitMs) {
    run_ = std::make_unique<Run>();
    run_->jitter.Configure(result_.sampleRate, false, result_.sampleRate, 0);
    Report(FormatString("Analyzing BS %i", size << GetShift(result_.sampleRate)));
    if (!Open(size, 3)) return std::nullopt;

    bool isValid = true;
    for (const uint32_t start = platform::TickCount(); isValid && thread_.WaitForStop(kPollMs);) {
        const uint32_t elapsedMs = platform::TickCount() - start;
        isValid = !run_->isOverloaded && (elapsedMs <= kStallMs || run_->callbacks >= kSettlingCallbacks);
        if (elapsedMs > limitMs || run_->values > kEnoughValues) break;
    }
    device_.Close();
    const std::unique_ptr<Run> run = std::move(run_);
    return BufSizeMeasurement{size, isValid, run->peak, run->sum / static_cast<float>(std::max(run->values.load(), 1))};
}

bool CDetectBufSize::Open(int size, int bufferCount) {
    return device_.Open({.device = settings_.device,
                         .sampleRate = result_.sampleRate,
                         .channels = settings_.channels,
                         .bufferFrames = size << GetShift(result_.sampleRate),
                         .bufferCount = bufferCount,
                         .rawMode = true}) == kOpened;
}

void CDetectBufSize::Report(std::string status) {
    result_.status = std::move(status);
    if (settings_.onProgress) settings_.onProgress(result_);
}

// --- The device's thread ---

void CDetectBufSize::OnRawInput(CAudioInterface& /*device*/, std::span<const uint8_t> data) {
    if (!run_ || ++run_->callbacks <= kSettlingCallbacks) return;
    run_->jitter.AddBlock(static_cast<int>(data.size() / sizeof(int16_t)) / settings_.channels,
                          platform::MonotonicUs());
    const auto jitter = static_cast<float>(run_->jitter.GetJitterMax());
    run_->peak = std::max(run_->peak, jitter);
    if (jitter > kOverloadJitter) run_->isOverloaded = true;
    if (jitter <= kLeastJitter) return;
    run_->sum += jitter;
    ++run_->values;
}

void CDetectBufSize::OnRawOutput(CAudioInterface& device, std::span<uint8_t> data) {
    OnRawInput(device, data);
    std::ranges::fill(data, 0);
}

// --- The probe ---

bool RunBufferSizeProbe(const std::string& commandLine) {
    if (!HasOption(commandLine, "NfPbAudioAI_DBS")) return false;
    const std::string name = GetOptionString(commandLine, "ipc");
    if (name.empty()) return true;
    CSharedMemory block(DetectBufSizeResult::kBytes, SharedKind::Open, name.c_str());
    if (!block.IsValid()) return true;

    static_cast<void>(platform::MakeRealtimeProcess());  // refused, it measures what an ordinary program gets
    CDetectBufSize test;
    test.Start({.isCapture = HasOption(commandLine, "capture"),
                .kind = GetOptionInt(commandLine, "aitype", 0),
                .device = GetOptionString(commandLine, "device"),
                .sampleRate = GetOptionInt(commandLine, "sr", 0),
                .channels = GetOptionInt(commandLine, "nc", 0),
                .onProgress = [&block](const DetectBufSizeResult& result) { Publish(result, block); }});
    for (const uint32_t start = platform::TickCount(); !test.IsDone(); platform::SleepMs(kProbePollMs)) {
        if (platform::TickCount() - start > kProbeLimitMs) platform::EndProcess(1);
    }
    return true;
}

}  // namespace audiointerface
