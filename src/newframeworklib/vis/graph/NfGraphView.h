#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "newframeworklib/vis/NfGradient.h"

enum NfGraphTimeMode : int { kNfGraphRelativeTime, kNfGraphLocalTime, kNfGraphRemoteTime, kNfGraphUtc };

struct NfGraphLabel {
    int16_t position = 0;  // row from the top, or column from the left
    std::string text;
    bool operator==(const NfGraphLabel&) const = default;
};

// What a display wants to see of a graph, and what CNfVisGraph::PrepareView answers.
struct GraphRenderRequest {
    static constexpr int16_t kGap = -32768;
    static constexpr int16_t kTopmostRow = -32760;

    int dataLayer = 0;  // the trace
    int plotWidth = 0;
    int16_t* columns = nullptr;  // answer: the row of the largest value in each of plotWidth columns, or kGap
    int samples = 0;             // across the plot; with fewer than it has columns all are gaps
    int plotHeight = 0;
    float zoom = 1.0F;
    float center = 0.5F;   // of the display range, from its low end
    float history = 0.0F;  // 0: up to now; 1: from the oldest value on
    int rowSpacing = 15;   // least distance of value labels
    int maxTimeLabels = 0;
    int timeMode = kNfGraphRelativeTime;

    // The rest of the answer.
    NfGradientRecord gradient;  // moved and stretched with the view
    std::vector<NfGraphLabel> rows, times;
};
