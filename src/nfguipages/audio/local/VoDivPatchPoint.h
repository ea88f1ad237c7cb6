#pragma once

#include <vector>

#include "nfguipages/audio/local/VoDivLocalAudioSettings.h"
#include "nfguipages/base/GuiWatch.h"

class CNfBuilder;

namespace nfgui {

// The source of one of this computer's outputs as a parameter of the local tree, by which a script or the other end of
// a link chooses it. The window shows the audio monitor page in its place. GUI thread only.
class CVoDivPatchPoint {
public:
    static constexpr char kKey[] = "patch_point";

    CVoDivPatchPoint();

    // Also declares the placeholder of that page. The settings outlive it.
    void Declare(CNfBuilder& tree, const CVoDivLocalAudioSettings& settings, ClientOutput output);
    void AddSet(CNfAudioSet& set) { candidates_.push_back(&set); }  // of the engine
    void FillPatchPoints();
    void Close() { watch_.Stop(); }  // before the tree goes

    void ApplyPatchPoint();                // has the output play the set that it names
    void ShowSet(const CNfAudioSet* set);  // which the output plays now; that does not come back

private:
    CStringAbbr MakeSourceTitle(const CNfAudioSet& set) const;

    const CVoDivLocalAudioSettings* settings_ = nullptr;
    ClientOutput output_ = kProgrammeOutput;
    CNfParameter* parameter_ = nullptr;  // the tree's; null until it is declared
    std::vector<CNfAudioSet*> candidates_;
    CGuiParameterWatch watch_;
};

}  // namespace nfgui
