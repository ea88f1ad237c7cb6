#pragma once

#include <memory>
#include <vector>

#include "nfprocbase/audio/NfPbAudioCallback.h"

class CNfBuilder;
class CNfPbAudioList;
class CNfRuntimeRouting;

// Idle: the engine takes its devices' blocks itself, so nothing is ever connected here. The host's runtime routings,
// one for each list of devices. Made before the engine's tree is declared, and gone after it.
class CNfPbRoutings {
public:
    CNfPbRoutings();
    ~CNfPbRoutings();

    void Add(CNfBuilder& tree, CNfPbAudioList& list);  // in the order of the lists
    void RequestStop();
    void Stop();  // the devices have stopped

    CNfRuntimeRouting& Get(int list) const { return *routings_.at(list); }
    CNfPbAudioCallback& For(const CNfPbAudio& device);  // who takes its blocks; on its thread

private:
    std::vector<std::unique_ptr<CNfRuntimeRouting>> routings_;
    struct : CNfPbAudioCallback {
    } nobody_;
};
