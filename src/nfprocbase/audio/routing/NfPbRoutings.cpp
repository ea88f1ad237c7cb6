#include "nfprocbase/audio/routing/NfPbRoutings.h"

#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/audio/routing/NfRuntimeRouting.h"

CNfPbRoutings::CNfPbRoutings() = default;
CNfPbRoutings::~CNfPbRoutings() = default;

void CNfPbRoutings::Add(CNfBuilder& tree, CNfPbAudioList& list) {
    routings_.emplace_back(std::make_unique<CNfRuntimeRouting>())->SetupRuntimeRouting({.tree = &tree, .list = &list});
}

void CNfPbRoutings::RequestStop() {
    for (const auto& routing : routings_) routing->HaltRuntimeRouting();
}

void CNfPbRoutings::Stop() {
    for (const auto& routing : routings_) routing->TeardownRuntimeRouting();
}

CNfPbAudioCallback& CNfPbRoutings::For(const CNfPbAudio& device) {
    const int list = device.GetList() ? device.GetList()->GetNumber() : -1;
    if (!device.routing.isOn || list < 0 || list >= std::ssize(routings_)) return nobody_;
    return *routings_[list];
}
