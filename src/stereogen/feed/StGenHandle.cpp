#include "stereogen/feed/StGenHandle.h"

#include <exception>

#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/windows/FftSpecTable.h"
#include "stereogen/feed/StGenState.h"

StGenHandle::~StGenHandle() = default;

bool StGen_CreateInstance(StGenHandle& handle, const StGenCreateInfo& info) {
    if (!FftSpecTable::setup()) return false;
    try {
        handle.state = std::make_unique<StGenState>(info);
        return true;
    } catch (const std::exception&) {
        StGenAssert(false, "no memory for the stereo generator");
        return false;
    }
}

StGenState& StGen_GetState(const StGenHandle& handle) {
    return *handle.state;
}

void StGen_InitBlock(StGenBlock& block) {
    block = {};
}

void StGen_DestroyInstance(StGenHandle& handle) {
    handle.state.reset();
}

void StGen_ProcessBlock(StGenHandle& handle, StGenBlock& block) {
    StGenState& state = *handle.state;
    block.outputCount = 0;
    block.outputRate = -1;
    if (!state.Configure(block.inputRate, !block.output.empty())) return;
    state.FeedAuxSamples(block.auxiliaryInput, block.inputCount, block.inputRate);
    Framework& framework = state.GetFramework();
    for (int i = 0; i < block.inputCount; ++i) framework.PushFrame(block.input[i]);
    block.outputCount = static_cast<int>(framework.composite_ring.Read(block.output));
    block.outputRate = state.GetOutputRate();
}
