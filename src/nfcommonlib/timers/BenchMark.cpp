#include "nfcommonlib/timers/BenchMark.h"

#include <algorithm>
#include <numeric>

#include "nfcommonlib/net/ReportConsole.h"
#include "platform/text/Format.h"

namespace {

constexpr int64_t kTicksPerSecond = 1'000'000'000;
constexpr int64_t kTicksPerUs = 1000;

}  // namespace

CBenchMark::CBenchMark() {
    durationsUs_.SetLength(50, 2);
}

CBenchMark::~CBenchMark() = default;

int64_t CBenchMark::GetFrequency() const {
    return kTicksPerSecond;
}

void CBenchMark::Start(int64_t nowNs) {
    startTicks_ = lastCheckpointTicks_ = nowNs;
    started_ = true;
    checkpointIndex_ = 0;
}

void CBenchMark::Stop(int64_t nowNs) {
    if (!started_) return;
    const int64_t ticks = nowNs - startTicks_;
    lastTicks_ = ticks;
    totalTicks_ += ticks;
    total_.Store("Total", ticks);

    const double load = static_cast<double>(ticks) / kTicksPerSecond * 10000.0 * scale;
    load_ = load;
    const double before = smoothedLoad_ == 0.0 ? load : smoothedLoad_.load();
    smoothedLoad_ = before + (load - before) * smoothing;

    const float durationUs = static_cast<float>(ticks) / kTicksPerUs;
    const int averageUs = durationsUs_.Add(static_cast<int>(std::min(durationUs, 2e9f)));
    if (averageUs != 0 && durationUs > averageUs * spikeFactor) ++spikeCount_;
    for (size_t i = checkpointIndex_; i < stages_.size(); ++i) stages_[i].name = nullptr;
}

void CBenchMark::Checkpoint(const char* stageName, int64_t nowNs) {
    if (checkpointIndex_ >= stages_.size()) return;
    stages_[checkpointIndex_++].Store(stageName, nowNs - lastCheckpointTicks_);
    lastCheckpointTicks_ = nowNs;
}

void CBenchMark::Stage::SetUp(int passesKept) {
    ticks = std::vector<std::atomic<int>>(static_cast<size_t>(passesKept));
    next = filled = 0;
}

void CBenchMark::Stage::Store(const char* stageName, int64_t duration) {
    if (ticks.empty()) return;
    name = stageName;
    ticks[next] = static_cast<int>(std::min<int64_t>(duration, INT32_MAX));
    next = (next + 1) % ticks.size();
    filled = std::min(filled + 1, ticks.size());
}

int CBenchMark::Stage::GetAverage() const {
    return static_cast<int>(std::accumulate(ticks.begin(), ticks.end(), int64_t{0}) /
                            static_cast<int64_t>(ticks.size()));
}

int CBenchMark::Stage::GetMax() const {
    return *std::max_element(ticks.begin(), ticks.end());
}

int CBenchMark::Stage::GetMin() const {
    return *std::min_element(ticks.begin(), ticks.end());
}

// --- Idle: no program switches these on ---

void CBenchMark::SetUpStages(int stageCount, int passesKept) {
    total_.SetUp(passesKept);
    stages_ = std::vector<Stage>(static_cast<size_t>(stageCount));
    for (Stage& stage : stages_) stage.SetUp(passesKept);
}

std::string CBenchMark::MakeSpikeReport() const {
    if (!total_.IsFull() || total_.GetMax() <= total_.GetAverage() * 1.5) return "";
    std::string report =
        platform::FormatText("Total spike: %i/%i/%i...", total_.GetMin(), total_.GetAverage(), total_.GetMax());
    for (const Stage& stage : stages_) {
        const char* const name = stage.name;
        if (!name || !stage.IsFull()) continue;
        const int average = stage.GetAverage(), max = stage.GetMax();
        if (average > 2 && max > 2 * int64_t{average}) {
            report += platform::FormatText("*%s: %i/%i ", name, average, max);
        }
    }
    return report + "\n";
}

void CBenchMark::OpenReport(const std::string& consoleName, int intervalMs) {
    report_ = std::make_unique<CReportConsole>(consoleName, intervalMs, [this] { return MakeSpikeReport(); });
}

void CBenchMark::CloseReport() {
    report_.reset();
}
