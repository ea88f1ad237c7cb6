#pragma once

#include "glisseo/core/stages/CoreContext.h"
#include "glisseo/dynamics/WidebandComp.h"

// One of the core's wideband compressors, WB1 to WB3 (index 0 to 2). The settings say where in the chain it works.
class CWidebandStage : public CWidebandComp, private CWidebandComp_CallbackHandler {
public:
    CWidebandStage(const CCoreContext& context, int index);

    void Configure();
    bool IsAt(int position) const;

    // Compresses one or two groups of channels with one gain, in place. The key is changed.
    void Compress(int32_t* const* first, int32_t* const* second, int32_t* const* key, const CoreBlock& block);

private:
    void OnWidebandComp(CWidebandComp& sender, const WidebandCompSignal& signal) override;

    const CCoreContext& context_;
    const int index_;
};
