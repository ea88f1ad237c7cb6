#pragma once

#include <vector>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguilib/graphics/Drawing.h"

class CNfVisDataMetadataMgr;

namespace nfgui {

// What the engine wants drawn with one of its spectra. Frequencies are absolute, in Hz.
struct DataSpectrumMarks {
    struct Series {
        double first = 0, step = 0;  // step 0: none
        bool operator==(const Series&) const = default;
    };
    struct Region {
        int scheme = 0;  // counts from schemeBase
        double from = 0, to = 0;
        bool operator==(const Region&) const = default;
    };
    struct Indicator {
        double frequency = 0;
        Pixel colour = 0;
        bool operator==(const Indicator&) const = default;
    };

    static DataSpectrumMarks Read(const CNfVisDataMetadataMgr& metadata, int significantDigits);
    bool operator==(const DataSpectrumMarks&) const = default;

    CStringAbbr title;  // may be empty
    double offset = 0;  // the frequency of bin 0
    Series labels, lines;
    int schemeBase = 0;
    std::vector<Region> regions;  // in the order of their schemes, so that a higher one covers a lower one
    std::vector<Indicator> indicators;
    std::vector<CStringAbbr> channelBoxes;  // Value1 is the centre, Value2 the width
};

}  // namespace nfgui
