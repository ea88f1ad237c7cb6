#pragma once

#include <cstdint>
#include <vector>

#include "nfcommonlib/threads/RWLock.h"

class CFifoResampler;
class CNfPbAudio;

// Takes some input channels of a sound device. Its fields stay as they are while it is in a list.
class CNfRrClient {
public:
    virtual ~CNfRrClient() = default;

    // On the device's thread; one buffer for each of its channels.
    virtual void Receive(CNfPbAudio& /*device*/, const int32_t* const* /*buffers*/, int /*frames*/) {}

    std::vector<int> channels;            // of the device; one that it does not have is silence
    bool hasPriority = false;             // is served before the others
    CFifoResampler* resampler = nullptr;  // gets the blocks in its place, for a reader on another clock

private:
    friend class CNfRrDeviceClientList;
    std::vector<const int32_t*> buffers_;
};

// The clients of one device's inputs.
class CNfRrDeviceClientList {
public:
    CNfRrDeviceClientList(CNfPbAudio& device, int inputCount) : device_(device), inputCount_(inputCount) {}

    // Any thread but audio threads. Both wait for a block that is being delivered.
    void Add(CNfRrClient& client);
    void Remove(CNfRrClient& client);

    void Deliver(const int32_t* const* inputs, int frames);  // the device's thread

private:
    CNfPbAudio& device_;
    const int inputCount_;
    CRWLock lock_{"CNfRrDeviceClientList::rwlock"};
    std::vector<CNfRrClient*> clients_;  // in the order in which they are served
};
