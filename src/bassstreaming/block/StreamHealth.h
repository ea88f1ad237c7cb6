#pragma once

#include <atomic>
#include <vector>

namespace bassstreaming {

// Judges whether a stream can be relied on, early enough for another one to get ready while its buffer still plays.
// Check is one timer's; the rest any thread's.
class CStreamHealth {
public:
    struct Facts {
        bool isPlaying = true;
        double rate1sPercent = 100, rate5sPercent = 100, playFillPercent = 100;
    };
    // Returns what has newly gone wrong, to be logged behind the stream's name.
    std::vector<const char*> Check(const Facts& facts);

    void SetTrouble() { isInTrouble_ = true; }
    void Clear() { isInTrouble_ = isPanicking_ = false; }
    bool IsInTrouble() const { return isInTrouble_; }
    bool IsPanicking() const { return isPanicking_; }

private:
    std::atomic<bool> isInTrouble_{false}, isPanicking_{false};
};

}  // namespace bassstreaming
