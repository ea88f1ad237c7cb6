#include "nfcommonlib/idle/audio/RateTexts.h"

#include "nfcommonlib/audio/rates/AsyncResamplerMeasurement.h"

CStringAbbr FormatRateAndJitter(const CAsyncResampler_Measurement& measurement) {
    constexpr double kLeastKnownHz = 0.1;
    const double slowRate = measurement.GetSlowRate();
    const double rate = slowRate < kLeastKnownHz ? measurement.GetFastRate() : slowRate;
    const double jitter = measurement.GetJitterMax();
    CStringAbbr text;
    text.sprintf_add("%.01f Hz (Jitter %.01f %%%%)", rate, jitter);
    text.sprintf_add("%.01f Hz (Jtr %.01f %%%%)", rate, jitter);
    text.sprintf_add("%.01f Hz (J %.01f)", rate, jitter);
    return text;
}

CStringAbbr FormatJitter(const CAsyncResampler_Measurement& measurement) {
    const double jitter = measurement.GetJitterMax();
    CStringAbbr text;
    text.sprintf_add("Jitter: %.01f %%%%", jitter);
    text.sprintf_add("Jtr: %.01f %%%%", jitter);
    text.sprintf_add("J: %.01f", jitter);
    return text;
}
