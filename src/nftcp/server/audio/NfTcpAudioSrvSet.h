#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "newframeworklib/audio/NfAudioSet.h"
#include "nfcommonlib/audio/streams/StreamBuffer.h"
#include "nfcommonlib/data/buffers/MultiFifo.h"
#include "nfcommonlib/net/packages/Package.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// One audio set in one stream format, encoded once for all who listen. The audio thread only fills a FIFO, and not even
// that while nobody listens. A listener is known by the mask of the channels that it wants; 0 is no listener.
class CNfTcpAudioSrv_Set : private CNfAudioSetCallback {
public:
    CNfTcpAudioSrv_Set(CNfAudioSet& audioSet, int blockFrames);
    ~CNfTcpAudioSrv_Set() override;

    CNfAudioSet& GetAudioSet() const { return audioSet_; }
    bool HasUsers() const { return users_ > 0; }

    // --- The threads of the connections ----------------------------------------------------------------------------
    void ChangeUse(uint32_t oldMask, uint32_t newMask);
    // What a listener needs before the audio. Only while it is one.
    virtual std::optional<SimpleComm::CPackage> BuildHeaders() const { return std::nullopt; }

    // --- The encoding thread ---------------------------------------------------------------------------------------
    // False when no whole block waits. Else it is encoded, and BuildPackage may be called from inside deliver.
    bool PullBlock(const std::function<void()>& deliver);
    virtual std::optional<SimpleComm::CPackage> BuildPackage(uint32_t mask) const = 0;
    bool TakeOverrun() { return hasOverrun_.exchange(false); }

protected:
    // All three under the set's lock.
    virtual void OnStart() {}  // the first listener has come
    virtual void OnStop() {}   // the last one has left
    virtual void Encode(const int32_t* const* channels, int frames) = 0;

    virtual uint32_t GetChannelsFor(uint32_t mask) const { return mask; }  // those that such a listener is sent
    int GetChannelUsers(int channel) const { return channelUsers_[channel]; }

private:
    void OnAudioBlock(CNfAudioSet*, int group, int frames, NfAudioPath path) override;

    CNfAudioSet& audioSet_;
    CMultiFifo fifo_;
    std::vector<const int32_t*> arriving_;  // of the audio thread
    std::atomic<bool> hasOverrun_{false};

    CSimpleMutex lock_{"CNfTcpAudioSrv_Set mutex"};  // also of the FIFO's reading end
    std::atomic<int> users_{0};
    std::vector<int> channelUsers_;
    CStreamBufferBlock block_;
};
