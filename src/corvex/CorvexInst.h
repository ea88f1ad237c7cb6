#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "nfprocbase/NfPbProcInst.h"

class CNfBuilder;
class CNfPbAudioList;

// The engine's processing: programme in, processed programme out.
class CCorvexInst : public CNfPbProcInst {
public:
    void SetChannels(const CNfPbAudioList& list);  // before audio runs
    bool OnInitFramework(CNfBuilder& tree, int sampleRate, std::string& errorText);
    void RequestStop() { isStopping_ = true; }  // outputs are silent from now on

    std::string GetInstName() const override { return "Corvex"; }
    int GetRate() const override { return sampleRate_; }
    void ProcessBlock(int32_t* const* rows, int frames) override;

private:
    struct Output {
        size_t row;
        int rateShift;
        int source;  // row of the input that it carries, -1: silence
    };

    std::vector<Output> outputs_;
    std::atomic<int> sampleRate_{48000};
    std::atomic<bool> isStopping_{false};
};
