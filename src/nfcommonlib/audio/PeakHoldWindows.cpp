#include "nfcommonlib/audio/PeakHoldWindows.h"

#include <algorithm>

void CPeakHoldWindows::Init(int windowCount, int periodLength) {
    windows = std::clamp(windowCount, 1, kMaxWindows);
    length = periodLength;
    Reset();
    for (int i = 0; i < windows; i++) countdown[i] = i * (length / windows);
}

void CPeakHoldWindows::Reset() {
    peak.fill(0);
    max = 0;
}

void CPeakHoldWindows::Update(int value, int elapsed) {
    if (length < 0) {
        max = std::max(max, value);
        return;
    }
    max = std::max(value, 0);  // windows shorter than a call hold nothing
    for (int i = 0; i < windows; i++) {
        peak[i] = std::max(peak[i], value);
        countdown[i] -= elapsed;
        if (countdown[i] < 0) {
            peak[i] = 0;
            countdown[i] += std::max(length, elapsed);
        }
        max = std::max(max, peak[i]);
    }
}
