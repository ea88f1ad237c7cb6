#pragma once

#include <string_view>
#include <vector>

#include "stereogen/base/IntList.h"
#include "stereogen/rds/text/RdsString.h"

struct RdsScriptItem;

// The pages of the text that a group kind shows, all of one width. A page that belongs to a scroll has its step as
// kind. It belongs to the encoder's thread and has room for the longest script from the start.
class RdsTextSlot {
public:
    struct Timing {
        float minimumSeconds = -1.0f;  // below 0: none
        int repeatCount = -1;          // complete transmissions at least; below 0: one
    };

    // Short pages are filled up with blanks, or ended by a carriage return as RadioText wants it.
    RdsTextSlot(int width, bool padWithSpaces);

    void Clear();
    void AppendSegment(std::string_view text, int kind);
    void KeepLast();  // of several segments, with no time of its own

    int GetWidth() const { return width_; }
    int GetCount() const { return kinds_.count(); }
    int GetKind(int index) const { return kinds_.at(index); }
    std::string_view GetSegment(int index) const { return segments_.Text().substr(index * width_, width_); }
    Timing& GetTiming(int index) { return timings_[index]; }
    const Timing& GetTiming(int index) const { return timings_[index]; }

private:
    const int width_;
    const bool padWithSpaces_;
    RdsString segments_;
    IntList kinds_;
    std::vector<Timing> timings_;
};

// Cuts the text of a script item into the pages of the slot and gives them their times. autoPages: a plain text that is
// too long is split between its words, as PS texts are.
//
// The timing text is a list such as "2s" (two seconds), "3t" (three transmissions) or "1=1.5s,2..-2=2t,-1=1.5s", where
// the pages of a scroll are counted from 1 or, below 0, from the end.
void RdsBuildSegments(RdsTextSlot& slot, const RdsScriptItem& item, float defaultMinimumSeconds, bool autoPages);
