#include "nfprocbase/audio/asio/MultiASIOHost.h"

#include <algorithm>

void CMultiASIO_V2_host::AddChannel(bool isInput, const std::string& name, const std::string& shortName) {
    channels_.push_back({.name = name, .shortName = shortName, .isInput = isInput});
}

int CMultiASIO_V2_host::GetNumInputs() const {
    return static_cast<int>(
        std::count_if(channels_.begin(), channels_.end(), [](const Channel& channel) { return channel.isInput; }));
}

CMultiASIO_V2_host::Channel* CMultiASIO_V2_host::GetChannel(int index) {
    return index >= 0 && index < GetNumChannels() ? &channels_[static_cast<size_t>(index)] : nullptr;
}
