#pragma once

#include <atomic>
#include <cstdint>

#include "newframeworklib/audio/NfAudioKinds.h"
#include "nfcommonlib/data/lists/ClientListMgr.h"

class CNfAudioChannel;
class CNfAudioSet;

// What a consumer of audio hears from its source.
//
// The four audio operations run on the thread that produces the audio: do not allocate, wait, log or notify there, take
// locks by TryLock only and lose the block when one is busy, and never connect or disconnect. Buffers belong to the
// producer and are valid during the call. A block has at most CNfAudioSet::kMaxBlockFrames.
//
// Blocks come on two paths. In the engine each block comes on both, one after the other: override one of them. In the
// remote client the first path delivers audio as it arrives, the second when it is due.
//
// The other operations run on the thread that made the change, under NfRoutingLock. There a client may connect
// elsewhere, but must not remove a parameter callback or unregister an object client: both wait for other threads.
class CNfAudioCallback {
public:
    virtual ~CNfAudioCallback() = default;

    virtual void OnAudio(const int32_t* const* /*buffers*/, int /*channels*/, int /*frames*/) {}
    virtual void OnAudioChannel(const int32_t* /*buffer*/, int /*frames*/) {}
    virtual void OnAudio2(const int32_t* const* /*buffers*/, int /*channels*/, int /*frames*/) {}
    virtual void OnAudioChannel2(const int32_t* /*buffer*/, int /*frames*/) {}

    virtual void OnReset() {}          // the stream broke or began again
    virtual void OnSourceChanged() {}  // another sample rate
    virtual void OnTitleChanged() {}
    virtual void OnListTitleChanged() {}
    virtual void OnAttached() {}  // a source was chosen; its blocks follow, unless the client disconnects now
};

// Takes the audio of one set or of one channel.
//
// Any thread but an audio thread may connect and disconnect. When a disconnecting call returns, no block is being
// delivered to the client and none will be, so it may be destroyed. A subclass that overrides audio operations
// disconnects in its own destructor: here it would be half gone already.
class CNfAudioClient : public CNfAudioCallback, public CClientListClient {
public:
    CNfAudioClient() = default;
    ~CNfAudioClient() override;
    CNfAudioClient(const CNfAudioClient&) = delete;
    CNfAudioClient& operator=(const CNfAudioClient&) = delete;

    void ConnectToAudioSet(CNfAudioSet* set);         // null only disconnects
    void ConnectToChannel(CNfAudioChannel* channel);  // null only disconnects
    void Disconnect();

    CNfAudioSet* GetAudioSet() const { return audioSet_; }    // also that of its channel; null when not connected
    CNfAudioChannel* GetChannel() const { return channel_; }  // null when it takes a whole set
    int GetSourceRate() const;                                // Hz, 0 without a source
    bool Is24Bit() const { return samples24_; }

    int group = kNfAudioGroupAll;  // set it before connecting

private:
    friend class CNfAudioSet;
    void Connect(CNfAudioSet* set, CNfAudioChannel* channel);

    std::atomic<CNfAudioSet*> audioSet_{nullptr};
    std::atomic<CNfAudioChannel*> channel_{nullptr};
    std::atomic<bool> samples24_{false};
    int connectedGroup_ = kNfAudioGroupAll;  // as deliveries read it
    int connection_ = 0;                     // counts changes, under the routing lock
};
