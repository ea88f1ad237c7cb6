#pragma once

#include <cstdint>
#include <string>

#include "tamberlink2/kwl/KWLhost.h"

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

    // --- Idle: no program switches these on --------------------------------------------------------------------------
    // An instance may have a KWL input of its own, which it mixes in itself. It is open between these two.
    void StartInst(int index);
    void StopInst() { kwlHost_.Stop(); }
    virtual bool WantsKwlHost() const { return false; }
    virtual int GetInputCount() const { return 2; }
    virtual int GetOutputCount() const { return 2; }
    virtual bool Is24Bit() const { return true; }

protected:
    tamberlink2::CKWLhost& GetKwlHost() { return kwlHost_; }

private:
    tamberlink2::CKWLhost kwlHost_;
};
