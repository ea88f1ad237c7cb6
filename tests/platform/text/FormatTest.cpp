#include <limits>

#include <gtest/gtest.h>

#include "platform/text/Format.h"

using platform::FormatBuffer;
using platform::FormatText;
using platform::FormatValue;

namespace {

// The compiler's format check does not know Microsoft's codes.
std::string Format(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string out = platform::FormatTextV(format, arguments);
    va_end(arguments);
    return out;
}

}  // namespace

TEST(Format, KnowsMicrosoftLengthCodes) {
    const uint64_t big = 0x123456789ABCDEF0;
    EXPECT_EQ(Format("%I64u", uint64_t{42}), "42");
    EXPECT_EQ(Format("<%016I64x> %i%% %-4I32d|", big, 7, -3), "<123456789abcdef0> 7% -3  |");
    EXPECT_EQ(Format("%s %I64ds %*d", "up", int64_t{-5}, 4, 9), "up -5s    9");
    EXPECT_EQ(Format("%Iu Iu 100%%I64u", size_t{8}), "8 Iu 100%I64u");
}

TEST(Format, LongTextsStayWhole) {
    const std::string text(5000, 'x');
    EXPECT_EQ(FormatText("%s!", text.c_str()), text + "!");
}

TEST(Format, BufferIsTerminatedAndTellsWhenCut) {
    char buffer[4] = "???";
    EXPECT_EQ(FormatBuffer(buffer, sizeof buffer, "%i", 123), 3);
    EXPECT_EQ(FormatBuffer(buffer, sizeof buffer, "%i", 45678), -1);
    EXPECT_STREQ(buffer, "456");
    EXPECT_EQ(FormatBuffer(buffer, 0, "x"), -1);
}

TEST(Format, ValueFormatsFromOutside) {
    EXPECT_EQ(FormatValue("Gain: %.01f dB", -3.25), "Gain: -3.2 dB");
    EXPECT_EQ(FormatValue("%i Hz", 99.6), "100 Hz");
    EXPECT_EQ(FormatValue("%.02i:00", 7), "07:00");
    EXPECT_EQ(FormatValue("%5.1f%%", 50), " 50.0%");
    EXPECT_EQ(FormatValue("%08X", -1), "FFFFFFFF");
    EXPECT_EQ(FormatValue("%I64x", -1), "ffffffffffffffff");
    EXPECT_EQ(FormatValue("%i", int64_t{5'000'000'000}), "5000000000");
    EXPECT_EQ(FormatValue("[%-5s]", "ab"), "[ab   ]");
    EXPECT_EQ(FormatValue("%.2s", "abc"), "ab");
    EXPECT_EQ(FormatValue("%s dB", 1.5), "1.5 dB");
    EXPECT_EQ(FormatValue("plain", 1), "plain");
}

TEST(Format, HostileValueFormatsReadNoMemory) {
    EXPECT_EQ(FormatValue("%n%s%s", 1), "%n1%s");
    EXPECT_EQ(FormatValue("%*d %", 1), "%*d %");
    EXPECT_LE(FormatValue("%999999999.999999999f", 1.0).size(), 1100u);
    EXPECT_EQ(FormatValue("%i", std::numeric_limits<double>::infinity()), "9223372036854774784");
    EXPECT_EQ(FormatValue("%d", "text"), "text");
}
