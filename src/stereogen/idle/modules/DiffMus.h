#pragma once

#include "stereogen/modules/base/StGenModule.h"

struct ChainBlockRecord;
class ScratchPool;

// Lets an operator hear what a section of the chain removes: keeps the section's input and replaces its output by the
// difference. Audio is planar, its channels ScratchPool::kRowFloats apart.
class DiffMus : public StGenModule {
public:
    void bind(const ChainBlockRecord& block, int channel_count);
    void set_enabled(bool on) { enabled_ = on; }

    // A second begin before end keeps the first copy.
    void begin(const float* audio, bool active);
    void end(float* audio, float gain);  // does nothing without an active begin

private:
    float* saved_ = nullptr;  // from the pool
    ScratchPool* pool_ = nullptr;
    int length_ = 0;
    int channels_ = 0;
    bool enabled_ = true;
};
