#include "stereogen/modules/base/StGenModule.h"

#include "stereogen/base/windows/FftSpecTable.h"

void StGenModule::BindScratch(ScratchSet& scratch) {
    frame_buffer = scratch.frame_buffer();
    work_a = scratch.work_a();
    work_b = scratch.work_b();
}

void StGenModule::set_fft_order(int order) {
    fft_order = order;
    fft_size = 1 << order;
    half_size = fft_size / 2;
}

void StGenModule::ForwardFft(const float* source, float* spectrum, int order) {
    fft_forward(source, spectrum, order);
}

void StGenModule::InverseFft(const float* spectrum, float* destination, int order) {
    fft_inverse(spectrum, destination, order);
}
