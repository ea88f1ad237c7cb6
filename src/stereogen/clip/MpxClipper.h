#pragma once

#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/settings/GeneratorClipSettings.h"

class StereoEncoder;
struct ChainBlockRecord;
struct FrameworkWorkerRecord;

// The composite clipper. Each slot's Clip has one inside; one more stands at the end of the chain and limits the RF
// spectrum, for all blocks one after the other.
class MpxClipper : public StGenModule {
public:
    explicit MpxClipper(int worker_code) : worker_code_(worker_code) {}

    // On the assist thread, when it was started with this object's code.
    void run_worker_command();

    // Lowers two planar channels, ScratchPool::kRowFloats apart, where the spectrum of the modulated carrier would
    // leave its mask.
    void limit_rf_spectrum(const GeneratorClipSettings& settings, const ChainBlockRecord& block, ScratchSet& scratch,
                           FrameworkWorkerRecord* worker, float* channels, StereoEncoder& encoder, bool rotate);

private:
    [[maybe_unused]] const int worker_code_;
};
