#pragma once

#include <atomic>
#include <cstdint>
#include <utility>
#include <vector>

#include "glisseo/fft/FftSimpleFilter.h"
#include "newframeworklib/tree/NfBoundRecord.h"

class CNfBuilder;

// Adds what a composite input carries above the RDS to our composite: the subcarriers of an external generator.
class CScaPassThrough {
public:
    void Declare(CNfBuilder& tree, int compositeRate);  // a column of the current page

    // The audio thread. The two inputs are as long as the composite.
    void Process(const int32_t* const* inputs, int32_t* composite, int samples);

private:
    struct Values {
        int32_t source = 0;  // 0 off, else the input
        int32_t lowHz = 60000, highHz = 99000;
        float levelDb = 0;
    };
    void Apply(const Values& values);

    CNfBoundRecord<Values> values_{"CScaPassThrough", [this](const Values& values) { Apply(values); },
                                   NfApply::Together};
    int compositeRate_ = 0;
    std::pair<int, int> designedHz_;
    std::atomic<int> wantedSource_{0};
    std::atomic<float> wantedGain_{1};
    CFFT_SimpleFilter filter_;

    // Of the audio thread. The gain glides within a block, and goes through 0 from one source to another.
    int source_ = 0;
    float gain_ = 0;
    std::vector<int32_t> band_;
};
