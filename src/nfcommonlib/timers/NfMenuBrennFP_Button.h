#pragma once

#include <limits>

// Turns the state of a key that is polled at a fixed rate into events: one at the press, and more while it is held.
// A key that is down when the polling begins counts only after it has been released.
class CNfMenuBrennFP_Button {
public:
    static constexpr int kNoRepeat = std::numeric_limits<int>::max();

    struct Record {
        int repeatDelay = kNoRepeat;  // polls
        int holdCount = 0;            // polls since the press
        int countdown = 0;            // polls until the next repetition
        bool held = false;
        bool armed = false;
        bool released = false;  // set when a held key goes up; the reader clears it
    };

    virtual ~CNfMenuBrennFP_Button() = default;
    virtual int GetRepeatInterval() = 0;  // polls without an event between two repetitions

    static void ResetButton(Record& record, int repeatDelay) { record = {.repeatDelay = repeatDelay}; }
    bool CheckButton(Record& record, bool pressed);  // true for an event
};
