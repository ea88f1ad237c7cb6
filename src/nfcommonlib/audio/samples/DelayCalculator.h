#pragma once

// Samples of silence that a FIFO must start with, so that audio written in blocks of one size can be read in blocks of
// another without ever running short. It belongs to one audio path.
//
// When SetBlockSize returns true, empty the FIFO and write GetDelay samples of silence into it.
class CDelayCalculator {
public:
    virtual ~CDelayCalculator() = default;

    void SetBase(int size) { baseSize_ = size; }  // block size on the other side
    bool SetBlockSize(int size);                  // false when nothing changed
    int GetDelayFor(int size);
    int GetDelay() const { return delay_; }
    void ForgetRequest() { requestedSize_ = 0; }  // the next SetBlockSize reports a change

    bool fixed = false;  // the delay is the base size itself

private:
    int baseSize_ = 0;
    int currentSize_ = -1;
    int delay_ = 0;
    int requestedSize_ = 0;
};

struct CDelayCalculatorGlobal {
    static int Lookup(int size, int baseSize);
};
