#include "stereogen/clip/Clip.h"

Clip::Clip(const GeneratorClipSettings& settings) : settings_(settings) {}

void Clip::Reset() {}

void Clip::multicore_process(const Run&, float*) {}

void Clip::spectral_pass(const ChainBlockRecord&, float*, float*, const SpectralLevels&) {}
