#include "corvex/CorvexInst.h"

#include <algorithm>

#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfprocbase/audio/NfPbAudioList.h"

void CCorvexInst::SetChannels(const CNfPbAudioList& list) {
    const auto findRow = [&list](const std::string& key) {
        for (int i = 0; i < list.GetChannelCount(); ++i) {
            if (list.GetChannel(i)->key == key) return i;
        }
        return -1;
    };
    outputs_.clear();
    for (int i = 0; i < list.GetDirChannelCount(false); ++i) {
        const CNfPbAudioCh& channel = *list.GetDirChannel(false, i);
        int source = -1;
        if (channel.key == "pgm_out_l") source = findRow("in_1_l");
        if (channel.key == "pgm_out_r") source = findRow("in_1_r");
        outputs_.push_back({static_cast<size_t>(channel.listIndex), channel.rateShift, source});
    }
}

bool CCorvexInst::OnInitFramework(CNfBuilder& tree, int sampleRate, std::string& /*errorText*/) {
    sampleRate_ = sampleRate;
    CNfBuilderContext context = tree.GetContext();
    context.instance++;
    context.core = 0;
    context.instanceTitle = MakeTitle("Corvex", "CVX");
    context.coreTitle = MakeTitle("Input/Output|I/O", "io");
    tree.SetContext(context);
    return true;
}

void CCorvexInst::ProcessBlock(int32_t* const* rows, int frames) {
    for (const Output& output : outputs_) {
        int32_t* const out = rows[output.row];
        if (output.source >= 0 && !isStopping_) {
            std::copy_n(rows[output.source], frames, out);
        } else {
            std::fill_n(out, frames << output.rateShift, 0);
        }
    }
}
