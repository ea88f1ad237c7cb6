#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "newframeworklib/vis/graph/NfGraphView.h"

// Value labels from start to end; the format is a title such as "%.0f dB".
struct NfGraphLabelRow {
    float start = 0, step = 1, end = 0;
    std::string format;
};

// What the values of a graph mean and how its axes are labelled.
struct NfGraphScales {
    float min = 0, max = 100;                // bottom and top of a view that is not zoomed
    float lo = 0, hi = 100;                  // what the codes 0 and 65535 stand for
    std::vector<NfGraphLabelRow> labelRows;  // the finest first; a view takes the first that has room
    std::vector<int32_t> timeStepsMs = {60'000,     300'000,    900'000,    3'600'000,
                                        10'800'000, 21'600'000, 86'400'000, 172'800'000};

    uint16_t ToCode(double value) const;  // kNfGraphNoValue for what is not a number
};

// The vertical axis of one view.
class CNfGraphValueAxis {
public:
    CNfGraphValueAxis(const NfGraphScales& scales, const GraphRenderRequest& view) : scales_(scales), view_(view) {}

    int16_t GetRowOfCode(uint16_t code) const;
    std::vector<NfGraphLabel> MakeLabels() const;
    NfGradientRecord PlaceGradient(const CNfGradient& gradient) const;

private:
    double GetRow(double value) const;

    const NfGraphScales& scales_;
    const GraphRenderRequest& view_;
};

// The labels of a view that shows spanMs up to rightEdgeMs, from the right. That time counts from now in the relative
// mode, else from 1601.
std::vector<NfGraphLabel> NfMakeGraphTimeLabels(const NfGraphScales& scales, const GraphRenderRequest& view,
                                                int64_t rightEdgeMs, int64_t spanMs);
