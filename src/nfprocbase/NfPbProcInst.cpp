#include "nfprocbase/NfPbProcInst.h"

#include "nfprocbase/audio/NfPbAudio.h"

void CNfPbProcInst::StartInst(int index) {
    constexpr int kFirstPort = 6900;
    if (!WantsKwlHost()) return;
    kwlHost_.SetSampleBits(Is24Bit() ? 24 : 16);
    kwlHost_.SetTimeCriticalApp();
    kwlHost_.StartServer(kFirstPort, {.name = GetInstName() + " Inst " + std::to_string(index),
                                      .inputChannels = GetInputCount(),
                                      .outputChannels = GetOutputCount(),
                                      .sampleRate = GetRate()});
}

void CNfPbProcInst::OnDeviceBlock(CNfPbAudio& device, int32_t* const* rows, int frames) {
    if (device.IsMaster()) ProcessBlock(rows, frames);
}
