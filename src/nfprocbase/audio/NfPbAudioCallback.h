#pragma once

#include <cstdint>

class CNfPbAudio;

// Callbacks from sound devices to their owner.
class CNfPbAudioCallback {
public:
    // On the device's audio thread, for every block. One row of samples for each channel of the device's list, in the
    // list's order: reads the inputs and writes every output. A channel with a rate shift s has frames << s samples.
    // The device hands on the outputs with its next block.
    virtual void OnDeviceBlock(CNfPbAudio& /*device*/, int32_t* const* /*channels*/, int /*frames*/) {}

    // On the audio thread, when a block of the master device is done; frames at the device's own rate.
    virtual void OnBlockEnd(CNfPbAudio& /*device*/, int /*frames*/) {}

    // Before every start of the driver and after every dry run, never beside a block. Rate and block size are known;
    // the device's tuning may be changed here.
    virtual void OnDeviceRestart(CNfPbAudio& /*device*/) {}

    // --- Idle: no device calls these ---
    // For one that plays or records alone, in place of OnDeviceBlock: the rows of that direction only.
    virtual void OnOutputBlock(CNfPbAudio& /*device*/, int32_t* const* /*outputs*/, int /*frames*/) {}
    virtual void OnInputBlock(CNfPbAudio& /*device*/, int32_t* const* /*inputs*/, int /*frames*/) {}

protected:
    ~CNfPbAudioCallback() = default;
};
