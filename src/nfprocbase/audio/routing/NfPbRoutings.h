#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfprocbase/audio/NfPbAudioCallback.h"

class CNfBuilder;
class CNfParameter;
class CNfPbAudioList;
class CNfRuntimeRouting;

// Devices of which the operator chooses one as the master.
struct CNfPbDeviceChoiceGroup {
    std::string name;
    CStringAbbr title;
    std::vector<CNfPbAudio*> devices;
    CNfParameter* selector = nullptr;  // of the configuration tree, once it is declared; positions in devices
};

// The host's runtime routings, one for each list of devices. Blocks go to that of their device's list.
class CNfPbRoutings : public CNfPbAudioCallback {
public:
    CNfPbRoutings();
    virtual ~CNfPbRoutings();

    // --- With the engine's tree, in this order ---
    void Add(CNfBuilder& tree, CNfPbAudioList& list);
    void Halt();
    void Teardown();  // devices have stopped
    void Clear();     // the tree is gone
    CNfRuntimeRouting* Find(int list) const;  // null when there is none

    void OnOutputBlock(CNfPbAudio& device, int32_t* const* outputs, int frames) override;
    void OnInputBlock(CNfPbAudio& device, int32_t* const* inputs, int frames) override;
    void OnDeviceBlock(CNfPbAudio& device, int32_t* const* channels, int frames) override;

private:
    CNfRuntimeRouting* FindFor(const CNfPbAudio& device) const;

    std::vector<std::unique_ptr<CNfRuntimeRouting>> routings_;
};
