#include "corvex/CorvexOutput.h"

#include <cmath>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/audio/samples/SampleBuffers.h"

namespace {

constexpr float kMutedDb = -144;

}  // namespace

void CCorvexOutput::Declare(CNfBuilder& tree) {
    static constexpr NfRow kRows[] = {
        NfGroup("output", "Output"),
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
         .set = NfFlag::NoSave | NfFlag::NoLoad},
        {.key = "mpx_out_level",
         .title = "MPX Output Level: %.02f dB|MPX Lvl: %.02f",
         .min = -1200,
         .max = 0,
         .scale = 100,
         .field = NfField<&Values::compositeDb>},
    };
    CNfTableDeclarer(tree, this, values_).Declare(kRows);
}

void CCorvexOutput::NfParameterCallback(CNfParameterCallback*, CNfParameter*, int kind, void*) {
    if (kind != NfKind::Changed && kind != NfKind::ClientChanged && kind != NfKind::Loaded) return;
    const Values values = NfCopyBound(values_);
    gain_.SetGainDb(values.isMuted != 0 ? kMutedDb : values.gainDb);
    compositeFactor_ = std::pow(10.0F, values.compositeDb / 20);
}

void CCorvexOutput::ProcessProgramme(int32_t* const* programme, int frames) {
    gain_.Process(programme, 2, frames);
    ClipToInt24(programme, 2, frames);
}

void CCorvexOutput::ProcessComposite(int32_t* composite, int samples) {
    const float factor = compositeFactor_;
    if (factor == 1) return;
    for (int i = 0; i < samples; ++i) composite[i] = static_cast<int32_t>(static_cast<float>(composite[i]) * factor);
}
