#include <algorithm>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/clip/Clip.h"
#include "stereogen/clip/MpxClipper.h"

Clip::Clip(const GeneratorClipSettings& settings, int worker_command, bool with_composite_clipper)
    : settings_(settings),
      worker_command_(worker_command),
      mpx_clipper_(with_composite_clipper ? std::make_unique<MpxClipper>(worker_command + 1) : nullptr) {}

Clip::~Clip() = default;

void Clip::Reset() {}

void Clip::multicore_process(ScratchSet*, FrameworkWorkerRecord*, const ChainBlockRecord& block, float*,
                             const float* input, const float*, float* output, bool, int channels, bool, StereoEncoder*,
                             int) {
    if (input == output) return;
    for (int c = 0; c < channels; ++c) {
        std::copy_n(input + c * ScratchPool::kRowFloats, block.block_total, output + c * ScratchPool::kRowFloats);
    }
}

void Clip::process_channel(int) {}

void Clip::spectral_pass(ScratchSet*, FrameworkWorkerRecord*, const ChainBlockRecord&, float*, float*, float*, bool,
                         float, float, float, int, int, int, int, float) {}
