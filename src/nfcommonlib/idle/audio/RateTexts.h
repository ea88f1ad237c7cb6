#pragma once

#include "nfcommonlib/text/StringAbbr.h"

class CAsyncResampler_Measurement;

// Idle. A measurement as the title of a parameter. Titles are formats themselves, so their per cent signs are doubled.
CStringAbbr FormatRateAndJitter(const CAsyncResampler_Measurement& measurement);
CStringAbbr FormatJitter(const CAsyncResampler_Measurement& measurement);
