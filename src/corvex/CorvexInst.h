#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "corvex/CorvexInput.h"
#include "corvex/CorvexOutput.h"
#include "corvex/CorvexStatus.h"
#include "corvex/composite/GeneratorFeed.h"
#include "corvex/composite/OutputRing.h"
#include "corvexlib/Corvex_Trevo.h"
#include "corvexlib/TrevoParamsNf.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfprocbase/NfPbProcInst.h"

class CNfBuilder;
class CNfParameter;
class CNfPbAudioList;

// The engine's processing: programme in, processed programme and FM composite out.
//
//     audio thread        input stage -> output level -> ring ...              ... ring -> outputs
//     processing thread                                  ring -> feed -> generator
//     generator's threads                                                generator -> ring
class CCorvexInst : public CNfPbProcInst, private CCorvex_TrevoClipCallback, private CSimpleThreadHandler {
public:
    ~CCorvexInst() override;

    void SetChannels(const CNfPbAudioList& list);  // before audio runs
    struct Setup {
        int sampleRate = 48000;  // of the programme, Hz
        int webPort = 0;         // of this engine's own pages
    };
    bool OnInitFramework(CNfBuilder& tree, const Setup& setup, std::string& errorText);
    void StartThreads();  // once the settings are loaded

    std::string GetInstName() const override { return "Corvex"; }
    int GetRate() const override { return sampleRate_; }
    void ProcessBlock(int32_t* const* rows, int frames) override;
    void OnBlockEnd();                         // on the same thread, when the block is done
    void OnDeviceRestart(CNfPbAudio& device);  // while it rests

    // Maintenance timers.
    void UpdateStatus();  // every 250 ms
    void OnSecond();
    std::vector<CNfParameter*> GetStatusItems() const { return status_.GetMainItems(); }

    void RequestStop();  // outputs are silent from now on; waits for nothing
    void OnShutdown();   // audio has stopped

private:
    struct Output {
        size_t row;
        int rateShift;
        int source;  // a COutputRing::Row; -1: silence
    };

    void ThreadProc(CSimpleThread& thread) override;
    void OnComposite(CCorvex_Trevo* source, const std::complex<float>* frames, const float* pilot, float sampleRate,
                     int frameCount) override;

    bool SetUpGenerator(std::string& errorText);
    void DeclareInputOutput(CNfBuilder& tree);
    void DeclareRds(CNfBuilder& tree, int webPort);
    double GetLatencyMs() const;
    void WatchLateness();

    std::array<size_t, 2> inputRows_{};
    std::vector<Output> outputs_;
    std::atomic<int> sampleRate_{48000};
    std::atomic<bool> isStopping_{false};

    CLogMgrClient log_;
    CCorvexInput input_;
    CCorvexOutput output_;
    CCorvex_Trevo generator_;
    CTrevoParamsNf generatorParams_{generator_};
    CGeneratorFeed feed_{generator_, generatorParams_.GetProgramme()};
    COutputRing ring_;
    CCorvexStatus status_;
    CSimpleThread mainThread_{"CCorvexInst::threadMainProc", this};

    std::atomic<CNfPbAudio*> device_{nullptr};
    std::atomic<bool> deviceWaits_{false};  // it has no clock and takes its blocks when they are complete
    std::atomic<int64_t> frames_{0}, compositeSamples_{0};

    // Of the maintenance timers.
    std::atomic<int> extraLatency_{0};
    std::deque<int> lateCounts_;  // second by second
};
