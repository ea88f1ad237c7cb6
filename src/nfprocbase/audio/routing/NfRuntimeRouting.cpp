#include "nfprocbase/audio/routing/NfRuntimeRouting.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/audio/samples/SampleBuffers.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"

void CNfRrDestination::Render(int32_t* const* outputs, int frames) {
    int32_t* const* const own = outputs + firstChannel;
    renderer.GetBlock(own, channelCount, frames);
    volume.Process(own, channelCount, frames);
    ClipToInt24(own, channelCount, frames);
}

void CNfRuntimeRouting::SetupRuntimeRouting(const Setup& setup) {
    setup_ = setup;
    for (CNfPbAudio* const device : setup.list->GetDevices()) {
        if (!device->routing.isOn || !device->IsEnabled()) continue;
        if (sampleRate_ == 0) sampleRate_ = device->GetSampleRate();
        if (device->HasInputs()) AddInputs(*device);
        if (device->HasOutputs()) AddOutputs(*device);
    }
    setup.tree->RegisterClient(this);
}

// Here and for the outputs: a block has rows only for the channels of the list, however many the device has.
void CNfRuntimeRouting::AddInputs(CNfPbAudio& device) {
    const int count = std::min(device.GetInputCount(), setup_.list->GetDirChannelCount(true));
    device.routing.input = static_cast<int>(clientLists_.size());
    clientLists_.emplace_back(device, count);

    CNfParameterMultistringItem& choice = inputDeviceChoices_.emplace_back(device.GetCurrentDeviceItem());
    choice.Value1 = device.GetListIndex();
    choice.Value2 = device.routing.input;
    choice.Identifier = device.GetKeyPrefix();
    auto& channels = inputChannelChoices_.emplace_back();
    for (int c = 0; c < count; ++c) channels.push_back(device.GetInputItem(c));
}

void CNfRuntimeRouting::AddOutputs(CNfPbAudio& device) {
    const int count = std::min(device.GetOutputCount(), setup_.list->GetDirChannelCount(false));
    const int width = setup_.channelsPerDestination;
    device.routing.destination = static_cast<int>(destinationDevices_.size());
    std::deque<CNfRrDestination>& destinations = destinationDevices_.emplace_back();
    for (int first = 0; first + width <= count; first += width) {
        CNfRrDestination& destination = destinations.emplace_back();
        destination.firstChannel = first;
        destination.channelCount = width;
    }
}

const std::vector<CNfParameterMultistringItem>& CNfRuntimeRouting::GetInputChannelChoices(int input) const {
    return inputChannelChoices_.at(input);
}

void CNfRuntimeRouting::OnAudioListTitleChanged(int /*list*/, const CNfTitle& /*title*/) {
    for (auto& destinations : destinationDevices_) {
        for (CNfRrDestination& destination : destinations) destination.renderer.RefreshSources();
    }
}

void CNfRuntimeRouting::HaltRuntimeRouting() {
    for (auto& destinations : destinationDevices_) {
        for (CNfRrDestination& destination : destinations) destination.renderer.Stop();
    }
}

// The renderers stay, since the tree's parameters refer to them until it is gone.
void CNfRuntimeRouting::TeardownRuntimeRouting() {
    if (CNfBuilder* const tree = std::exchange(setup_.tree, nullptr)) tree->UnregisterClient(this);
    for (auto& destinations : destinationDevices_) {
        for (CNfRrDestination& destination : destinations) destination.renderer.Shutdown();
    }
}

// --- The devices' threads ---

void CNfRuntimeRouting::OnOutputBlock(CNfPbAudio& device, int32_t* const* outputs, int frames) {
    if (device.routing.destination < 0) return;
    for (CNfRrDestination& destination : destinationDevices_[device.routing.destination]) {
        destination.Render(outputs, frames);
    }
}

void CNfRuntimeRouting::OnInputBlock(CNfPbAudio& device, int32_t* const* inputs, int frames) {
    if (device.routing.input >= 0) clientLists_[device.routing.input].Deliver(inputs, frames);
}

void CNfRuntimeRouting::OnDeviceBlock(CNfPbAudio& device, int32_t* const* channels, int frames) {
    OnInputBlock(device, channels, frames);
    OnOutputBlock(device, channels + setup_.list->GetDirChannelCount(true), frames);
}
