#pragma once

#include <array>
#include <string>

#include "nfcommonlib/text/StringAbbr.h"

class CAudioTransfer;
class CNfBuilder;
class CNfParameter;

struct CNfAudioOutStatusOptions {
    bool breakBefore = true;   // the first item begins a column
    bool startsGroup = false;  // or a section
    bool hasSource = true, hasTitle = true, hasBlockSize = true;
};

// The lines that tell what a monitor output plays, and how the audio gets there.
class CNfAudioOutStatus {
public:
    void Declare(CNfBuilder& tree, const std::string& outputKey, const CStringAbbr& title,
                 const CNfAudioOutStatusOptions& options, bool hasSpareLine);
    void Show(const CStringAbbr& source, CAudioTransfer& transfer, double rateHz);  // an empty source: none

private:
    enum Line : size_t { kTitle, kSource, kMode, kRate, kBlockSize, kSpare, kLines };
    void Set(Line line, CStringAbbr text);

    std::array<CNfParameter*, kLines> lines_{};  // of the tree; null where there is none
};
