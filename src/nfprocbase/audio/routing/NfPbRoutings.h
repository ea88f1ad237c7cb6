#pragma once

#include <memory>
#include <vector>

#include "nfprocbase/audio/NfPbAudioCallback.h"

class CNfBuilder;
class CNfPbAudioList;
class CNfRuntimeRouting;

// The host's runtime routings, one for each list of devices.
class CNfPbRoutings {
public:
    CNfPbRoutings();
    ~CNfPbRoutings();

    // --- With the engine's tree, in this order ---
    void Add(CNfBuilder& tree, CNfPbAudioList& list);  // in the order of the lists
    void Halt();
    void Teardown();  // the devices have stopped
    void Clear();     // the tree is gone

    CNfRuntimeRouting& Get(int list) const { return *routings_.at(list); }
    CNfPbAudioCallback& For(const CNfPbAudio& device);  // who takes its blocks; on its thread

private:
    std::vector<std::unique_ptr<CNfRuntimeRouting>> routings_;
    struct : CNfPbAudioCallback {
    } nobody_;
};
