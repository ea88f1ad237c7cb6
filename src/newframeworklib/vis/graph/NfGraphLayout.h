#pragma once

#include <string>
#include <vector>

#include "newframeworklib/vis/graph/NfGraphAxes.h"
#include "nfcommonlib/text/StringAbbr.h"

class CSerialize;

// What the engine declares of a graph, and a client reads from its descriptor.
struct NfGraphLayout {
    struct Trace {
        std::string identifier;
        CStringAbbr title;
    };

    int64_t GetRingBytes() const;  // of all traces; for a sound layout only
    bool IsSound() const;

    void WriteItems(CSerialize& out) const;
    bool ReadItem(CSerialize& in);  // true: taken; a damaged one sets the reader's error flag

    int timeBase = 0;
    std::vector<Trace> traces;
    int finestLength = 131072, levelCount = 5;  // a day and a half of seconds
    NfGraphScales scales;
    std::string enableKey;    // object path of the parameter that switches collection
    bool fillMissing = true;  // a client asks the engine for what it has missed
};
