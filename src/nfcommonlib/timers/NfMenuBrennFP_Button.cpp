#include "nfcommonlib/timers/NfMenuBrennFP_Button.h"

#include <utility>

bool CNfMenuBrennFP_Button::CheckButton(Record& record, bool pressed) {
    if (!pressed) {
        record.armed = true;
        if (std::exchange(record.held, false)) record.released = true;
        return false;
    }
    if (!record.armed) return false;
    if (!std::exchange(record.held, true)) {
        record.holdCount = record.countdown = 0;
        return true;
    }
    if (record.holdCount < kNoRepeat) ++record.holdCount;
    if (record.holdCount <= record.repeatDelay) return false;
    if (record.countdown > 0) {
        --record.countdown;
        return false;
    }
    record.countdown = GetRepeatInterval();
    return true;
}
