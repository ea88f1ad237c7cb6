#include "nfprocbase/audio/routing/NfRrDeviceClientList.h"

#include <algorithm>

#include "nfcommonlib/audio/resamplers/FifoResampler.h"

namespace {

constexpr int kMaxFrames = 16384;
const int32_t kSilence[kMaxFrames] = {};

}  // namespace

void CNfRrDeviceClientList::Add(CNfRrClient& client) {
    client.buffers_.resize(client.channels.size());
    const CGrabRWLock guard(lock_, false, "Add");
    const auto place =
        client.hasPriority ? std::ranges::find(clients_, false, &CNfRrClient::hasPriority) : clients_.end();
    clients_.insert(place, &client);
}

void CNfRrDeviceClientList::Remove(CNfRrClient& client) {
    const CGrabRWLock guard(lock_, false, "Remove");
    std::erase(clients_, &client);
}

void CNfRrDeviceClientList::Deliver(const int32_t* const* inputs, int frames) {
    frames = std::min(frames, kMaxFrames);
    const CGrabRWLock guard(lock_, true, "RRAC");
    for (CNfRrClient* const client : clients_) {
        std::ranges::transform(client->channels, client->buffers_.begin(), [&](int channel) {
            return channel >= 0 && channel < inputCount_ ? inputs[channel] : kSilence;
        });
        if (client->resampler) {
            client->resampler->PutSamples(client->buffers_.data(), frames);
        } else {
            client->Receive(device_, client->buffers_.data(), frames);
        }
    }
}
