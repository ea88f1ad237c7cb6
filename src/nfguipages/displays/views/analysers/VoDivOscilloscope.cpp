#include "nfguipages/displays/views/analysers/VoDivOscilloscope.h"

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/vis/NfVis.h"
#include "nfcommonlib/audio/rates/MeasureSampleRate.h"
#include "nfcommonlib/data/numbers/Decibels.h"

namespace nfgui {
namespace {

enum Side : int { kUpper, kLower };

}  // namespace

int CVoDivOscilloscope::GetKind() const {
    return eNfVis_Oscilloscope;
}

void CVoDivOscilloscope::Configure(const CNfAudioChannel& channel) {
    samples_->SetRateClass(GetSampleRateShift(channel.GetRate()));
    samples_->SetZoom(GetWholeSetting("scope_zoom"));
    samples_->SetOversampling(GetWholeSetting("scope_oversampling") != 0 ? 2 : 0);
    gain_ = DbToGain(GetSetting("scope_gain"));
    lineLevel_ = DbToGain(GetSetting("scope_lines"));
    screen_.SetRect(placement_.rect);
    screen_.SetPersistence(GetWholeSetting("scope_persistence"));
    screen_.SetOverlay(GetTitle(), &GetTitleFace(), {CDPI::Scaled(7), CDPI::Scaled(5)});
}

double CVoDivOscilloscope::GetLineLevel(int side) const {
    constexpr int kPointsPerMetadataStep = 8;
    const CNfAudioSet* const set = GetAudioSet();
    if (int value = 0;
        set && set->LookupStreamMapping(kNfAudioScopeLevels + 2 * (set->referenceKind == 1) + side, &value)) {
        return value * kPointsPerMetadataStep * gain_;
    }
    return (side == kUpper ? 1 : -1) * lineLevel_ * gain_ * CScopeManagerV2::kTraceFullScale;
}

void CVoDivOscilloscope::PaintSignal(CBitmapDC& bitmap) {
    const int gain = static_cast<int>(gain_ * CScopeManagerV2::kUnityGain);
    queue_.Drain([&](std::span<const int32_t> piece) { samples_->Feed(piece, gain); });
    screen_.DrawTrace(samples_->BuildTrace());
    for (const int side : {kUpper, kLower}) screen_.DrawLevelLine(GetLineLevel(side));
    screen_.Render(bitmap, placement_.mono);
}

}  // namespace nfgui
