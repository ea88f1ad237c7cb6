#include <gtest/gtest.h>

#include "glisseo/equaliser/ParametricEQ.h"
#include "support/Signals.h"

namespace {

using namespace signals;

constexpr double kSampleRate = 48000;

std::vector<float> ImpulseResponse(CParametricEQ& section) {
    std::vector<float> response(48000);
    response[0] = 1;
    section.ProcessFloat(response.data(), static_cast<int>(response.size()));
    return response;
}

struct CurvePoint {
    double frequency, db;
};
struct FilterCurve {
    int kind;
    double gainDb, frequency, bandwidth;
    std::vector<CurvePoint> points;
};

// The last curve asks for more than the filter's range and gets 19.2 kHz.
TEST(ParametricEQ, CurvesOfAllKinds) {
    const std::vector<FilterCurve> curves = {
        {kEqLowPass, 0, 1000, 2, {{10, 0}, {1000, -3.5}, {10000, -42}}},
        {kEqHighPass, 0, 1000, 2, {{20000, 0}, {1000, -3.5}, {100, -40}}},
        {kEqBandPass, 0, 1000, 1, {{1000, 0}, {707.1, -3}, {1414.2, -3}}},
        {kEqNotch, 0, 1000, 1, {{10, 0}, {707.1, -3}, {1414.2, -3}}},
        {kEqPeaking, 6, 1000, 1, {{1000, 6}, {707.1, 3}, {1414.2, 3}, {20, 0}, {20000, 0}}},
        {kEqPeaking, -12, 100, 0.1, {{100, -12}, {50, 0}, {200, 0}}},
        {kEqLowShelf, 8, 200, 1, {{10, 8}, {200, 4}, {10000, 0}}},
        {kEqHighShelf, -8, 4000, 1, {{10, 0}, {4000, -4}, {23000, -8}}},
        {kEqPeaking, 6, 23000, 1, {{19200, 6}}},
    };
    for (const FilterCurve& curve : curves) {
        CParametricEQ section;
        section.Design(curve.kind, curve.gainDb, curve.frequency, kSampleRate, curve.bandwidth);
        const std::vector<float> response = ImpulseResponse(section);
        for (const CurvePoint& point : curve.points)
            EXPECT_NEAR(Db(std::abs(ResponseAt(std::span(response), point.frequency, kSampleRate))), point.db,
                        point.db < -30 ? 1 : 0.1)
                << "kind " << curve.kind << " at " << point.frequency;
    }
}

TEST(ParametricEQ, FlatAndUnknownKindsLeaveTheSignal) {
    CParametricEQ section;
    section.Design(kEqPeaking, 0, 1000, kSampleRate, 1);
    section.Design(7, 12, 1000, kSampleRate, 1);
    std::vector<int32_t> samples = {100, -90, 80, 70};
    section.ProcessInt(samples.data(), 4);
    EXPECT_EQ(samples, (std::vector<int32_t>{100, -90, 80, 70}));
    section.Reset();
    section.outputGain = 0.9f;
    samples = {1, -1, 2, 0};
    section.ProcessInt(samples.data(), 4);
    EXPECT_EQ(samples, (std::vector<int32_t>{0, 0, 1, 0}));
}

TEST(BiQuad, IsAtLeastATwentiethOctaveWide) {
    CBiQuad narrow;
    CParametricEQ reference;
    narrow.Design(kEqPeaking, 6, 1000, kSampleRate, 0);
    reference.Design(kEqPeaking, 6, 1000, kSampleRate, 0.05);
    EXPECT_EQ(ImpulseResponse(narrow), ImpulseResponse(reference));
    EXPECT_EQ(narrow.GetGainDb(), 6);
}

}  // namespace
