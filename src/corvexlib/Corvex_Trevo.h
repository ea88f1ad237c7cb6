#pragma once

#include <atomic>
#include <complex>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "corvexlib/ClipMeters.h"
#include "corvexlib/rds/Corvex_Trevo_RDS.h"
#include "nfcommonlib/audio/rates/Averager.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/timers/BenchMark.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "stereogen/feed/StGenHandle.h"
#include "stereogen/feed/StGenState.h"

class CCorvex_Trevo;
class CNfParameter;

// Takes the composite when the generator has threads of its own.
class CCorvex_TrevoClipCallback {
public:
    virtual ~CCorvex_TrevoClipCallback() = default;

    // On the generator's delivering thread, in order and without gaps. The real part of a frame is the composite;
    // others lock to the pilot reference (see QuillonExternalCallbacks). Both are for CompositeToInt24.
    virtual void OnComposite(CCorvex_Trevo* source, const std::complex<float>* frames, const float* pilotReference,
                             float sampleRate, int frameCount) = 0;
};

inline constexpr char kFailedChecksLog[] = "Tessaline_Exceptions_Log";  // of the generator's internal checks

inline constexpr float kFullModulation = 8126464;  // of the engine's composites; 0.28 dB below full scale

// Sample of the engine's composite outputs: 1.0 is 100 % modulation.
int32_t CompositeToInt24(float value);

struct Corvex_Trevo_Setup {
    int sampleRate = -1;       // of the programme, Hz
    int meterDelayMs = 210;    // by which the clip meters lag the clipper
    int workerThreads = 2;     // 0, as tests have it: ProcessBlock does all the work and gives the composite back
    std::vector<int> cpuList;  // a processor for each worker
    bool affinityOn = false;
    uint64_t affinityMask = 0;  // of all threads of the generator, and of the one that calls ProcessBlock
    std::string name = "default";
    CCorvex_TrevoClipCallback* outputCallback = nullptr;

    // --- Idle: no program sets these, so their defaults hold ---
    int mode = 0;             // 1 composite without pilot and RDS, 2 left and right
    bool codecOn = false;     // build the MPX-over-IP link; only in mode 0
    bool bandLimitOn = true;  // the clipper runs at the rate that the bandwidth needs, not at the input's
    bool clipVariant = true;  // the cheaper forms of its measurements
};

// The stereo generator as a block of the engine: programme in, composite out, operator's settings, meters and log.
// When Setup has failed, and after Close, everything else does nothing.
class CCorvex_Trevo : private QuillonExternalCallbacks, private CUtilityTimerCallback {
public:
    CCorvex_Trevo();
    ~CCorvex_Trevo() override;

    [[nodiscard]] bool Setup(const Corvex_Trevo_Setup& setup);
    // Frames of programme by which the composite lags what it is made of, however fast the machine is.
    int GetDelay() const { return state_ ? state_->GetFramework().GetDelay() : 0; }
    void DefineRdsParameters(const Corvex_Trevo_RDS_Setup& setup);
    void DefineClipMeters(CNfVisMeters& meters);

    // The thread that processes audio. The programme is left and right in 24 bits. external are two composite inputs at
    // four times its rate. composite has room for four times the frames, as has the pilot reference behind it; either
    // may be null. Returns the composite samples written, 0 with worker threads.
    void SetInputFlags(bool stereo, bool pilotConfigured);
    int ProcessBlock(const int32_t* const external[2], const int32_t* const programme[2], int32_t* const composite[2],
                     int frames);

    // Settings, from any thread but audio threads. They act from the next block on.
    void SetQuadratureShare(float share);  // of the composite that may be in quadrature to the subcarrier, to 1.5
    void SetPhaseCorrection(float largestDelay);  // between left and right, in 3.344 us; below 20 off
    void SetRfBandwidthControl(bool on);
    void SetLevelB(float pilotPercent);  // "Pilot Level"; 0 is no pilot
    // "Clip Demodulated Peaks": the clipper works on the audio with the pre-emphasis (50 or 75) that receivers take
    // back. There is no other pre-emphasis in the engine, so with 0 the composite has none.
    void SetDemodClip(int emphasisUs);
    void SetHighPass(int selection);     // 0 off
    void SetTestMode(bool keepsRfMask);  // "FM Output Mode": whether the clipper minds the RF spectrum
    void EditSettings(const std::function<void(StGenSettings&)>& change);  // several at once
    void SetOutputLatency(int milliseconds);                               // from ProcessBlock to the antenna

    CCorvex_Trevo_RDS& GetRds() { return rds_; }

    void Stop();   // signals only
    void Close();  // after the last ProcessBlock

    // --- Idle: no program switches these on ---
    PelluxLink* GetLink() const { return state_ ? state_->GetLink() : nullptr; }  // null without codecOn
    // The parameter's title then shows the processing time, in percent of real time. Only without worker threads.
    void SetStatsParameter(CNfParameter* parameter) { statsParameter_ = parameter; }

private:
    void OnLogMessage(uint32_t kind, const char* text) override;
    void OnOutputBlock(const std::complex<float>* frames, const float* pilotReference, float sampleRate,
                       int frameCount) override;
    void OnTimer(CUtilityTimer* timer) override;

    void MakeRoom(size_t frames);
    void DestroyGenerator();
    const float* ConvertExternal(const int32_t* const external[2], int frames);
    void UpdateStats(int frames);
    void LogErrors();

    Corvex_Trevo_Setup setup_;
    CLogMgrClient log_, failedChecksLog_;
    std::string loggedError_;
    StGenHandle handle_;
    StGenState* state_ = nullptr;
    CCorvex_Trevo_RDS rds_;
    CClipMeters meters_;
    CUtilityTimer timer_;

    // Of the thread that processes audio.
    std::vector<std::complex<float>> input_, output_;
    std::vector<float> external_;
    bool stereo_ = true, pilotConfigured_ = true;

    std::atomic<CNfParameter*> statsParameter_{nullptr};
    CBenchMark bench_;
    CAverager averager_;
    std::atomic<float> statsMin_{0}, statsAverage_{0}, statsMax_{0};
};
