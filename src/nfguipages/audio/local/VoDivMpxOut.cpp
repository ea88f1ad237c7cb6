#include "nfguipages/audio/local/VoDivMpxOut.h"

#include "newframeworklib/tree/NfBuilder.h"

namespace nfgui {

void CVoDivMpxOut::Init(CNfBuilder& tree, const CVoDivLocalAudioSettings& settings) {
    constexpr int kRateHz = 192000;
    patchPoint_.Declare(tree, settings, kMpxOutput);
    tree.SetGroupTitle(MakeTitle("Calibration|Cal"), "mpx_cal");
    calibration_.Init({.builder = &tree, .sampleRate = kRateHz, .samples24 = false});
}

void CVoDivMpxOut::Close() {
    patchPoint_.Close();
    calibration_.Close();
}

}  // namespace nfgui
