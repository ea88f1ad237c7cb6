#pragma once

#include "stereogen/base/buffers/AlignedFloats.h"

// Buffers that modules borrow for the length of one operation, so that nothing is allocated while audio runs. One pool
// belongs to one processing thread and has no lock. Misuse is written to the assert log and leaves the pool intact.
//
// The label says for the reader of the code what a buffer is for.
class ScratchPool {
public:
    static constexpr int max_ss = 26;
    static constexpr int kBufferFloats = 8768;
    static constexpr int kRowFloats = 4224;  // distance of the channels in a planar buffer

    ScratchPool();

    void init();         // all free, every float -1
    void release_all();  // before every block

    // Null when all buffers are out: the caller then skips its step.
    [[nodiscard]] float* claim_ss(const char* label);
    void release_ss(float* buffer);

    // Runs of consecutive buffers as one area of count * kBufferFloats - 1 floats; the last float guards its end. Null
    // when the run is not inside the first 25 buffers or part of it is in use.
    [[nodiscard]] float* claimbigf(const char* label, int first, int count);
    void releasebigf(const char* label, int first, int count);

private:
    float* buffer(int index) const { return ss_.data() + index * kBufferFloats; }

    AlignedFloats ss_;
    int ss_freed_[max_ss];  // returned by release_ss, the latest on top; may hold entries that are out again
    bool ss_inuse_[max_ss];
    int ss_last_freed_index_;  // top of ss_freed_, -1 when empty
};

// A buffer of the pool for the length of a scope.
class ScratchBuffer {
public:
    ScratchBuffer(ScratchPool& pool, const char* label) : pool_(pool), buffer_(pool.claim_ss(label)) {}
    ~ScratchBuffer() {
        if (buffer_) pool_.release_ss(buffer_);
    }
    ScratchBuffer(const ScratchBuffer&) = delete;
    ScratchBuffer& operator=(const ScratchBuffer&) = delete;

    explicit operator bool() const { return buffer_ != nullptr; }
    float* get() const { return buffer_; }

private:
    ScratchPool& pool_;
    float* buffer_;
};
