#include "corvexlib/processor/parameters/SpeechDefaults.h"

#include <algorithm>
#include <cmath>

#include "glisseo/core/records/GlisseoSettings.h"
#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr double kDbPerStep = 0.18;

// For 2 bands and more.
constexpr struct {
    int agcTarget[kCoreBands];
    double limiterDb[kCoreBands];  // at most this far above the AGC's target; 0: as for music
} kDefaults[] = {
    {{63, 50}, {}},
    {{62, 46, 58}, {0, 0, 8}},
    {{67, 54, 50, 63}, {0, 0, 8, 8}},
    {{67, 54, 38, 56, 57}, {0, 0, 0, 5.5, 8}},
    {{67, 54, 38, 43, 57, 50}, {0, 0, 0, 8, 6, 8}},
    {{67, 54, 38, 48, 67, 53, 50}, {0, 0, 0, 10, 8, 10, 10}},
};

}  // namespace

void InitialiseSpeechTargets(const CNfParameterList& parameters) {
    CNfParameter* const done = parameters.FindByName("mbagc_alt_initialized");
    if (!done || done->GetValue() != 0) return;
    done->SetValue(nullptr, 1);
    const int bands = std::clamp(parameters.GetInt("num_bands"), kFewestBands, kCoreBands);
    const auto& defaults = kDefaults[bands - kFewestBands];
    for (int band = 0; band < bands; ++band) {
        const auto find = [&](const char* key) {
            return parameters.FindByName(FormatString("%s[%i]", key, band).c_str());
        };
        find("mbagc_alt_threshold")->SetValue(nullptr, defaults.agcTarget[band], NF_CLEAR_MODIFIED);
        if (defaults.limiterDb[band] == 0) continue;
        const double musicDb = (100 - find("mblim_threshold")->GetValue()) * kDbPerStep;
        const double lowerByDb = std::max(musicDb - defaults.limiterDb[band], 0.0);
        find("mblim_alt_threshold")
            ->SetValue(nullptr, static_cast<int>(std::lround(100 - lowerByDb / kDbPerStep)), NF_CLEAR_MODIFIED);
    }
}
