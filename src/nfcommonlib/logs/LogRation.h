#pragma once

#include <cstdint>
#include <utility>

// Keeps a log readable for months while a sound card is absent or fails again and again: the first events of a kind are
// logged, then one an hour, until an hour has passed without any.
class CLogRation {
public:
    bool IsOpen(int64_t nowUs) const;         // whether an event would be logged now
    [[nodiscard]] bool Admit(int64_t nowUs);  // counts one; true when it should be logged
    int TakeUntoldCount() { return std::exchange(untold_, 0); }

private:
    int toldInDetail_ = 0;
    int untold_ = 0;
    int64_t lastEventUs_ = 0, lastToldUs_ = 0;
};
