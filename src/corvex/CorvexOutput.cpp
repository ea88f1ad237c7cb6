#include "corvex/CorvexOutput.h"

#include <utility>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/data/numbers/Decibels.h"

namespace {

constexpr float kMutedDb = -144;

}  // namespace

void CCorvexOutput::Declare(CNfBuilder& tree) {
    static constexpr NfRow kRows[] = {
        {.key = "output_gain_db",
         .title = "Output Gain: %.01f dB|Out: %.01f dB",
         .min = -300,
         .max = 0,
         .scale = 10,
         .field = NfField<&Values::gainDb>},
        {.key = "output_mute",
         .title = "Mute Output|Mute",
         .control = nftoggle,
         .field = NfField<&Values::isMuted>,
         .set = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset},
        {.key = "mpx_out_level",
         .title = "MPX Output Level: %.02f dB|MPX Lvl: %.02f",
         .min = -1200,
         .max = 0,
         .scale = 100,
         .field = NfField<&Values::compositeDb>},
    };
    values_.Declarer(tree).Declare(kRows);
}

void CCorvexOutput::Apply(const Values& values) {
    gain_.SetGainDb(values.isMuted != 0 ? kMutedDb : values.gainDb);
    wantedCompositeFactor_ = DbToGain(values.compositeDb);
}

CCorvexOutput::Levels CCorvexOutput::GetLevels() const {
    const Values values = values_.GetCopy();
    return {values.isMuted != 0, values.gainDb, values.compositeDb};
}

void CCorvexOutput::ProcessProgramme(int32_t* const* programme, int frames) {
    gain_.Process(programme, 2, frames);
}

void CCorvexOutput::ProcessComposite(int32_t* composite, int samples) {
    const float begin = std::exchange(compositeFactor_, wantedCompositeFactor_);
    if (begin == 1 && compositeFactor_ == 1) return;
    const float step = (compositeFactor_ - begin) / static_cast<float>(samples);
    for (int i = 0; i < samples; ++i) {
        const float factor = begin + step * static_cast<float>(i);
        composite[i] = static_cast<int32_t>(static_cast<float>(composite[i]) * factor);
    }
}
