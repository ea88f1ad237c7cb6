#include <cmath>
#include <limits>

#include <gtest/gtest.h>

#include "newframeworklib/texts/NfValueCurves.h"

namespace {

TEST(ValueCurves, KnownPoints) {
    const struct {
        int curve;
        double x, display;
    } kCases[] = {
        {0, 33, 33},      {1, 50, 0},      {1, 51, 0.25},   {2, 100, -12}, {3, 0, -6},        {6, 100, 36},
        {14, 100, 0},     {16, 20, -20},   {25, 0, -36},    {36, 100, 0},  {37, 50, 0},       {42, 15, 1.5},
        {45, 100, 22050}, {47, 255, 10},   {50, 100, 0},    {52, 33, -4},  {60, 5000, 96000}, {64, -230, -23},
        {65, 100, 500},   {66, 100, 400},  {71, 4, 100},    {84, 10, 2},   {92, 110, 158.49}, {900001, 50, 2},
        {86, 0, 16},      {86, 192, 3072}, {86, 256, 4096}, {87, 20, 20},  {87, 256, 1024},   {123456, 5, 5},
    };
    for (const auto& c : kCases) {
        EXPECT_NEAR(ParameterCurveToDisplay(c.x, c.curve), c.display, 0.002 * std::abs(c.display) + 0.001)
            << "curve " << c.curve << " at " << c.x;
    }
    EXPECT_EQ(ParameterCurveText(480, 900005), "10.00 ms");
    EXPECT_EQ(ParameterCurveText(125, 900008), "02:05");
}

// What a curve shows leads back to a raw value that shows the same, to the smallest one that does.
TEST(ValueCurves, DisplayValuesLeadBack) {
    for (const int curve : {0,  1,  2,  3,  5,  6,  8,  14, 16, 25, 27, 30, 31, 36, 37, 42, 44,
                            45, 47, 50, 52, 58, 60, 64, 65, 66, 71, 79, 84, 86, 87, 92, 94, 900001}) {
        for (const int x : {1, 37, 50, 99}) {
            const double display = ParameterCurveToDisplay(x, curve);
            const int raw = ParameterCurveToRaw(display, curve);
            EXPECT_EQ(ParameterCurveToDisplay(raw, curve), display) << "curve " << curve << " at " << x;
            EXPECT_LE(raw, x) << "curve " << curve;
        }
    }
    EXPECT_EQ(ParameterCurveToRaw(160, 92), 110);
    EXPECT_EQ(ParameterCurveToRaw(37, 92), 78);
    EXPECT_EQ(ParameterCurveToRaw(std::numeric_limits<double>::quiet_NaN(), 45), 0);
    EXPECT_EQ(ParameterCurveToRaw(1e300, 0), std::numeric_limits<int32_t>::max());
}

}  // namespace
