#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <string>

#include "corvex/composite/GeneratorFeed.h"
#include "corvex/composite/OutputRing.h"
#include "corvexlib/Corvex_Trevo.h"
#include "corvexlib/TrevoParamsNf.h"
#include "nfcommonlib/threads/SimpleThread.h"

class CNfBuilder;
class CNfParameter;
class CRdsMonitor;

// Everything between the finished programme and its FM composite. The audio thread puts programme in and, a fixed
// latency later, takes it out again together with the composite that was made of it.
//
//     audio thread          programme -> ring ...           ... ring -> programme, composite, pilot
//     processing thread                  ring -> feed -> generator
//     generator's threads                                generator -> ring
//
// Latency from an input to the composite at 48 kHz, with the blocks that a sound card is asked for:
//
//      185 frames   local processor: crossover, limiters, bass clipper
//       77          bass clipper of the feed
//     5120          generator: a frame waits until its block and the next one are together, two steps of 2560
//     2048          time for the generator's work (OutputRing.cpp)
//      256          device: it plays a block while the next one is made
//     7686 frames = 160 ms
//
// Longer device blocks add their own length, and up to as much again when the generator's step is no multiple of them.
// The RDS takes no time of its own. The status also counts the blocks that the device keeps ahead, 16 ms at first.
class CCompositeRoad : private CCorvex_TrevoClipCallback, private CSimpleThreadHandler {
public:
    ~CCompositeRoad() override;

    // --- While the tree is built, in this order; each Declare fills the builder's current core ---
    void SetUp(int sampleRate, bool pinsThreads);
    void DeclareGenerator(CNfBuilder& tree);  // meters, the group "FM" and the first clipper set
    void DeclareLocalClipper(CNfBuilder& tree) { generatorParams_.DeclareLocal(tree); }  // the second set
    void DeclareRds(CNfBuilder& tree, int webPort, CRdsMonitor& externalDecoder);
    void Start();  // once the settings are loaded
    // Where the web pages really are: the usual port may have been taken, now or when the settings were saved.
    void SetWebPort(int port);

    // Begins anew, with silence, for device blocks of this length. While the audio thread rests.
    void Restart(int blockFrames);

    // --- Audio thread, once for each of its blocks; COutputRing describes them ---
    [[nodiscard]] bool BeginBlock(int frames) { return ring_.BeginBlock(frames); }
    int32_t* const* GetInput() const { return ring_.GetInput(); }  // may go far above 24-bit full scale
    void CommitInput();
    int32_t* const* TakeOutput() { return ring_.TakeOutput(); }  // by COutputRing::Row
    void AwaitNextBlock();  // for devices without a clock: until the next block's composite is there

    // --- Maintenance timers ---
    // Every 250 ms. The local processor has its own clipper drive, bass clipper and clipper set, which then count.
    void UpdateStatus(bool localProcessorInUse, platform::TickMs now);
    void OnSecond();

    // False when there was no memory or no threads for it. The programme comes out all the same, the composite is
    // silence.
    bool HasGenerator() const { return hasGenerator_; }
    int GetLatencyFrames() const;  // from GetInput until the sound card plays the composite
    int64_t GetCompositeSamples() const { return compositeSamples_; }  // that the generator has delivered
    int GetPreEmphasisUs() const { return generatorParams_.GetProgramme().preEmphasisUs; }
    int GetLateBlocks() const { return ring_.GetLateCount(); }
    double GetPowerDbr() const { return feed_.GetPowerLimiter().GetPowerDbr(); }

    void RequestStop();  // waits for nothing
    void Stop();         // audio has stopped

private:
    void ThreadProc(CSimpleThread& thread) override;
    void OnComposite(CCorvex_Trevo* source, const std::complex<float>* frames, const float* pilotReference,
                     float sampleRate, int frameCount) override;
    void WatchLateness();
    void TellGeneratorLatency();

    int sampleRate_ = 48000;
    bool hasGenerator_ = false;
    CLogMgrClient log_;
    CCorvex_Trevo generator_;
    CTrevoParamsNf generatorParams_{generator_};
    CGeneratorFeed feed_{generator_, generatorParams_.GetProgramme()};
    COutputRing ring_;
    CNfParameter* titlesLocation_ = nullptr;  // of the tree
    std::atomic<int64_t> compositeSamples_{0};
    std::deque<int> lateCounts_;  // second by second; of the maintenance timer
    CSimpleThread thread_{"CCorvexInst::threadMainProc", this};
};
