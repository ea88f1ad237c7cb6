#include <cmath>
#include <cstring>

#include <gtest/gtest.h>

#include "nfcommonlib/audio/samples/SampleTypeConversion.h"

namespace {

using enum SampleType;

// One sample through Convert; integers and floats both fit into a double.
double ConvertOne(SampleType from, double value, SampleType to, bool clip) {
    alignas(8) std::byte source[8] = {}, dest[8] = {};
    const auto store = [&](auto sample) { std::memcpy(source, &sample, sizeof(sample)); };
    switch (from) {
        case Int16:
            store(static_cast<int16_t>(value));
            break;
        case Float32:
            store(static_cast<float>(value));
            break;
        case Float64:
            store(value);
            break;
        case UInt8:
            store(static_cast<uint8_t>(value));
            break;
        default:
            store(static_cast<int32_t>(value));
    }
    CSampleTypeConversion::Convert(source, 1, from, dest, 1, to, clip, 1);
    const auto load = [&](auto sample) {
        std::memcpy(&sample, dest, sizeof(sample));
        return static_cast<double>(sample);
    };
    switch (to) {
        case Int16:
            return load(int16_t{});
        case Float32:
            return load(float{});
        case Float64:
            return load(double{});
        case UInt8:
            return load(uint8_t{});
        default:
            return load(int32_t{});
    }
}

}  // namespace

TEST(SampleTypeConversion, ConvertsBetweenAllKinds) {
    const struct {
        SampleType from;
        double value;
        SampleType to;
        bool clip;
        double expected;
    } cases[] = {
        {Int16, -32768, Int24In32, false, -8388608},
        {Int16, -1, Int32, false, -65536},
        {Int16, -32768, Float32, false, -1.0},
        {Int16, -32768, UInt8, false, 0},
        {Int16, 32767, UInt8, false, 254},
        {Int24In32, -1, Int16, false, -1},
        {Int24In32, 8388608, Int16, true, 32767},
        {Int24In32, 8388608, Int16, false, -32768},
        {Int24In32, -9000000, Float64, true, -1.0},
        {Int24In32, 4194304, Float64, false, 0.5},
        {Int32, 0x12345678, Int24In32, false, 0x123456},
        {Float32, 1.0, Int32, false, 2147483647},
        {Float32, 0.5, Int32, false, 1073741824},
        {Float64, 1.0, Int32, false, 2147483647},
        {Float32, -1.0, Int16, false, -32767},
        {Float32, -1.0000002, Int16, true, -32768},
        {Float32, NAN, Int16, true, -32768},
        {Float64, 1.5, Float32, true, 1.0},
        {Float64, 1.5, Float32, false, 1.5},
        {Float32, -0.5, UInt8, false, 63},
        {Float32, -0.5, UInt8, true, 64},
        {Float64, 1.0, UInt8, false, 254},
        {UInt8, 127, Int24In32, false, 0},
        {UInt8, 0, Int16, false, -32512},
        {UInt8, 255, Int16, false, 32767},
        {UInt8, 255, Int24In32, false, 8388607},
        {UInt8, 255, Int32, false, 2147483647},
        {UInt8, 255, Float32, false, 1.0},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(ConvertOne(c.from, c.value, c.to, c.clip), c.expected)
            << static_cast<int>(c.from) << " " << c.value << " to " << static_cast<int>(c.to);
    }
    EXPECT_EQ(ConvertOne(Int16, 5, static_cast<SampleType>(8), false), 0) << "an unknown type converts nothing";
}
