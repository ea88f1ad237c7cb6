#include "nfprocbase/NfPbProcInst.h"

#include "nfprocbase/audio/NfPbAudio.h"

void CNfPbProcInst::OnDeviceBlock(CNfPbAudio& device, int32_t* const* rows, int frames) {
    if (device.IsMaster()) ProcessBlock(rows, frames);
}
