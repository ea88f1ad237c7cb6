#pragma once

#include <string>
#include <vector>

// The channels of a device block and where each is connected on the sound device. The block's channel buffers have the
// same order.
class CMultiASIO_V2_host {
public:
    struct Channel {
        std::string name;
        std::string shortName;
        bool isInput = false;
        int asioChannel = -1;  // on the device; -1: not connected
        int bufferIndex = -1;  // among the driver's buffers, -1: none
    };

    void AddChannel(bool isInput, const std::string& name, const std::string& shortName);
    void Clear() { channels_.clear(); }

    int GetNumChannels() const { return static_cast<int>(channels_.size()); }
    int GetNumInputs() const;
    int GetNumOutputs() const { return GetNumChannels() - GetNumInputs(); }
    Channel* GetChannel(int index);  // null when there is none
    std::vector<Channel>& GetChannels() { return channels_; }

private:
    std::vector<Channel> channels_;
};
