#pragma once

#include <cstdint>
#include <string>

class CNfPbAudio;

// A processing instance: what happens to the audio between the inputs and outputs of one list of sound devices.
class CNfPbProcInst {
public:
    virtual ~CNfPbProcInst() = default;

    virtual std::string GetInstName() const = 0;
    virtual int GetRate() const = 0;  // Hz, of the programme

    // On the master device's audio thread, for every block. One row for each channel of the list, in its order; every
    // output must be written.
    virtual void ProcessBlock(int32_t* const* rows, int frames) = 0;

    // Only the master device drives the processing; blocks of other devices are ignored.
    void OnDeviceBlock(CNfPbAudio& device, int32_t* const* rows, int frames);
};
