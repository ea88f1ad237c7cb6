#include <gtest/gtest.h>

#include "glisseo/fft/FftSpectrum.h"
#include "support/Signals.h"

namespace {

class CCounter : public CFFT_Spectrum_Callback {
public:
    void OnSpectrum(CFFT_Spectrum* spectrum) override {
        ++frames;
        level = spectrum->GetResult()[100];
        floor = spectrum->GetResult()[300];
    }
    int frames = 0;
    int32_t level = 0, floor = 0;
};

TEST(FftSpectrum, FullScaleReadsItsLevel) {
    for (const auto& [peak, level] : {std::pair(32767.0, 76750), std::pair(8388607.0, 124915)}) {
        for (const bool overlap : {false, true}) {
            CCounter counter;
            CFFT_Spectrum spectrum;
            spectrum.callback = &counter;
            spectrum.overlap = overlap;
            spectrum.lowestLevel = 20000;
            spectrum.Init(10);
            const auto sine = signals::ToInt(signals::Sine(10240, 100, 1024, peak));
            for (int i = 0; i < 10240; i += 640) spectrum.Feed(sine.data() + i, 640);
            EXPECT_EQ(counter.frames, overlap ? 17 : 8);  // the first two are not reported
            EXPECT_NEAR(counter.level, level, 10);
            EXPECT_EQ(counter.floor, 20000);
        }
    }
}

}  // namespace
