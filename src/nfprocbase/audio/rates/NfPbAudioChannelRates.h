#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "nfprocbase/audio/rates/NfPbAudioSRC.h"

class CMultiASIO_V2_host;
class CNfPbAudioList;

// Brings the channels of a device to their own rates and back: a device at 192 kHz carries programme channels at 48 kHz
// and composite ones at 192 kHz. Set up while no blocks come, used on the audio thread.
class CNfPbAudioChannelRates {
public:
    // False for a rate or a block size with which the channels cannot be served.
    [[nodiscard]] bool Init(const CNfPbAudioList& channels, CMultiASIO_V2_host& connections, int deviceRateHz,
                            int blockFrames);
    void Clear();

    int GetDeviceShift() const { return deviceShift_; }       // -1 before Init
    int GetOversampling() const { return 1 << extraShift_; }  // of the fastest channel against the device

    // One row for each channel of the list, frames at the device's rate.
    void ConvertInputs(int32_t* const* rows, int frames) { Convert(inputs_, rows, frames); }
    void ConvertOutputs(int32_t* const* rows, int frames) { Convert(outputs_, rows, frames); }

private:
    struct Converter {
        size_t row;
        int extraShift;  // of the higher rate against the device's
        std::unique_ptr<CNfPbAudioASIO_SRC> converter;
    };
    void Convert(std::vector<Converter>& converters, int32_t* const* rows, int frames);

    int deviceShift_ = -1;
    int extraShift_ = 0;
    CNfPbAudioSRC designs_;
    std::vector<Converter> inputs_, outputs_;
    std::vector<int32_t> scratch_;
};
