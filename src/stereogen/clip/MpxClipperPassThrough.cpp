#include "stereogen/clip/MpxClipper.h"

void MpxClipper::run_worker_command() {}

void MpxClipper::limit_rf_spectrum(const GeneratorClipSettings&, const ChainBlockRecord&, ScratchSet&,
                                   FrameworkWorkerRecord*, float*, StereoEncoder&, bool) {}
