#pragma once

#include <mutex>
#include <vector>

#include "newframeworklib/audio/NfAudioClient.h"
#include "newframeworklib/audio/NfAudioList.h"

using Samples = std::vector<int32_t>;

// Keeps what one channel delivers, on both paths.
class CChannelTape : public CNfAudioClient {
public:
    CChannelTape(CNfAudioSet& set, int channel, int channelGroup = kNfAudioGroupAll) {
        ConnectToChannel(set.GetChannel(channelGroup, channel));
    }
    ~CChannelTape() override { Disconnect(); }

    Samples Arrived() { return Copy(arrived_); }
    Samples Played() { return Copy(played_); }

private:
    void OnAudioChannel(const int32_t* buffer, int frames) override { Append(arrived_, buffer, frames); }
    void OnAudioChannel2(const int32_t* buffer, int frames) override { Append(played_, buffer, frames); }
    void Append(Samples& tape, const int32_t* buffer, int frames) {
        const std::lock_guard guard(lock_);
        tape.insert(tape.end(), buffer, buffer + frames);
    }
    Samples Copy(const Samples& tape) {
        const std::lock_guard guard(lock_);
        return tape;
    }

    std::mutex lock_;
    Samples arrived_, played_;
};
