#include <gtest/gtest.h>

#include "glisseo/equaliser/GlisseoPeqPreview.h"
#include "support/Signals.h"

namespace {

using namespace signals;

class CRecorder : public GlisseoPeqPreview_Sink {
public:
    void OnPeqPreview(const float* samples, int count, int /*sampleRate*/) override {
        noise.insert(noise.end(), samples, samples + count);
    }
    // Mean power around a frequency.
    double GetLevelDb(double frequency) const {
        double sum = 0;
        for (size_t start = 0; start + 512 <= noise.size(); start += 512)
            sum += std::norm(ResponseAt(std::span(noise).subspan(start, 512), frequency, 48000));
        return 10 * std::log10(sum);
    }
    std::vector<float> noise;
};

// The same curve in both modes: 12 dB up at 6 kHz against the plain noise.
TEST(GlisseoPeqPreview, NoiseHasTheCurveOfTheEqualiser) {
    CFftParametricEq equaliser;
    equaliser.InitSimple(48000, 2, 10, true);
    GlisseoPeqPreview preview;
    preview.Init(&equaliser, true);
    CRecorder plain;
    preview.Run(1000, plain);
    EXPECT_TRUE(plain.noise.empty());
    preview.SetEnabled(true);
    preview.SetMode(false, 48000);
    preview.Run(480000, plain);
    EXPECT_EQ(plain.noise.size(), 480000u);

    equaliser.bands[0] = {12, 6000, 0.5, kEqPeaking};
    equaliser.Update();
    preview.sections[0].Design(kEqPeaking, 12, 6000, 48000, 0.5);
    for (const bool fftMode : {false, true}) {
        SCOPED_TRACE(fftMode);
        CRecorder shaped;
        preview.SetMode(fftMode, 48000);
        preview.Run(255, shaped);
        EXPECT_EQ(shaped.noise.size(), fftMode ? 0u : 255u);
        preview.Run(480000, shaped);
        EXPECT_NEAR(shaped.GetLevelDb(6000) - plain.GetLevelDb(6000), 12, 1);
        EXPECT_NEAR(shaped.GetLevelDb(1500) - plain.GetLevelDb(1500), 0, 1);
    }
}

}  // namespace
