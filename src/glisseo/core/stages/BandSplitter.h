#pragma once

#include <array>
#include <vector>

#include "glisseo/core/records/GlisseoMeterData.h"
#include "glisseo/core/stages/MainEqualiser.h"
#include "glisseo/crossovers/XoverLowLatency.h"
#include "glisseo/crossovers/XoverPl.h"

// Splits every channel into bands. In stereo it also shapes the image band by band: mono bass and the stereo enhancer.
class CBandSplitter {
public:
    CBandSplitter(const CCoreContext& context, CMainEqualiser& equaliser);

    void SetFormat();  // may allocate
    void Configure();
    void Reset();
    void Process(const int32_t* const* in, CoreBlock& block);

    int GetLatency(int latencyMode) const;  // samples; any thread
    const CXoverTemplate& GetCrossover() const { return Select(channels_.front(), latencyMode_); }
    void FillMeters(glisseoMeterDataTag& record) const;

private:
    struct Channel {
        CXover_PL_Core phaseLinear;
        CXover_LowLatency lowLatency;
    };

    static const CXoverTemplate& Select(const Channel& channel, int latencyMode);
    CXoverTemplate& GetActive(Channel& channel) const;
    bool IsWidened(int band) const;
    void ShapeImage(CoreBlock& block);

    const CCoreContext& context_;
    std::vector<Channel> channels_;
    int latencyMode_ = kPhaseLinear;
    std::array<CVantorWidener, kCoreBands> wideners_;
};
