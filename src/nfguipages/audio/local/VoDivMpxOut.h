#pragma once

#include "nfaudioout/calibration/GlInstProcFMCalMPX.h"
#include "nfguipages/audio/local/VoDivPatchPoint.h"

namespace nfgui {

// The parameters of this computer's MPX output: which of the engine's composites it plays, and its calibration.
class CVoDivMpxOut {
public:
    void Init(CNfBuilder& tree, const CVoDivLocalAudioSettings& settings);  // in the tree's current core
    void Close();                                                           // when no more audio comes

    CVoDivPatchPoint& GetPatchPoint() { return patchPoint_; }
    CGlInstProcFMCalMPX& GetCalibration() { return calibration_; }

private:
    CVoDivPatchPoint patchPoint_;
    CGlInstProcFMCalMPX calibration_;
};

}  // namespace nfgui
