#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/audio/rates/Averager.h"
#include "platform/threads/Clock.h"

class CReportConsole;

// Times the passes of a processing routine: a smoothed load, and the number of passes that took far longer than usual.
// Start, Checkpoint and Stop belong to the thread of the routine; the figures may be read from any thread.
class CBenchMark {
public:
    CBenchMark();
    virtual ~CBenchMark();

    float spikeFactor = 3.0f;  // times the average that a pass must take to count as a spike
    double smoothing = 0.02;   // weight of a new load
    double scale = 1.0;        // of the load

    void Start(int64_t nowNs = platform::MonotonicNs());
    void Stop(int64_t nowNs = platform::MonotonicNs());

    int64_t GetFrequency() const;  // ticks per second
    int64_t GetLastTicks() const { return lastTicks_; }
    double GetLoad() const { return load_; }  // of the last pass: seconds x 10000 x scale

    // The end of a stage inside the pass; ignored without SetUpStages. A literal.
    void Checkpoint(const char* stageName, int64_t nowNs = platform::MonotonicNs());

    // --- Idle: no program switches these on ---
    // Named stages inside a pass, set up before the first one.
    void SetUpStages(int stageCount, int passesKept);
    // What a spike among the kept passes was made of; empty when there was none. A report may mix two passes.
    std::string MakeSpikeReport() const;
    // Prints the reports on a debug console.
    void OpenReport(const std::string& consoleName, int intervalMs);
    void CloseReport();
    int64_t GetTotalTicks() const { return totalTicks_; }
    double GetSmoothedLoad() const { return smoothedLoad_; }
    int GetSpikeCount() const { return spikeCount_; }

private:
    struct Stage {
        std::atomic<const char*> name{nullptr};  // null when the last pass didn't get that far
        std::vector<std::atomic<int>> ticks;
        size_t next = 0;
        std::atomic<size_t> filled{0};

        void SetUp(int passesKept);
        void Store(const char* stageName, int64_t duration);
        bool IsFull() const { return !ticks.empty() && filled == ticks.size(); }
        int GetAverage() const;
        int GetMax() const;
        int GetMin() const;
    };

    bool started_ = false;
    int64_t startTicks_ = 0;
    int64_t lastCheckpointTicks_ = 0;
    std::atomic<int64_t> lastTicks_{0};
    std::atomic<int64_t> totalTicks_{0};
    std::atomic<double> load_{0.0};
    std::atomic<double> smoothedLoad_{0.0};
    std::atomic<int> spikeCount_{0};
    CAverager durationsUs_;
    Stage total_;
    std::vector<Stage> stages_;
    size_t checkpointIndex_ = 0;
    std::unique_ptr<CReportConsole> report_;  // the last member: its timer reads the others
};
