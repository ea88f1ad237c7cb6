#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

#include "newframeworklib/audio/NfAudioReceivers.h"
#include "nfcommonlib/text/StringAbbr.h"

class CNfAudioChannel;
class CNfAudioClient;
class CNfAudioSet;

class CNfAudioChannelCallback {
public:
    virtual ~CNfAudioChannelCallback() = default;
    virtual void OnClientsChanged(CNfAudioChannel*) {}  // on the thread that made the change, under NfRoutingLock
};

// One channel of an audio set. What is read here may be read on audio threads.
class CNfAudioChannel {
public:
    explicit CNfAudioChannel(const CStringAbbr& title, int sampleRate = 0);  // 0: that of its set
    CNfAudioChannel(const CNfAudioChannel&) = delete;
    CNfAudioChannel& operator=(const CNfAudioChannel&) = delete;

    const CStringAbbr& GetTitle() const { return title_; }
    int GetRole() const { return title_.Value1; }
    int GetIndex() const { return index_; }  // in its set
    CNfAudioSet* GetSet() const { return set_; }
    int GetRate() const;

    // The samples of the block that is being delivered on this path, for its clients; null at any other time.
    const int32_t* GetBuffer(NfAudioPath path = NfAudioPath::Arrival) const {
        return buffers_[static_cast<size_t>(path)].load(std::memory_order_relaxed);
    }
    // Of the last delivery: the producer's thread and the frames; 0 before the first.
    uint32_t GetLastThread() const { return lastThread_.load(std::memory_order_relaxed); }
    int GetLastBlock() const { return lastBlock_.load(std::memory_order_relaxed); }

    // For consumers that take the samples with GetBuffer inside a set callback. Never on audio threads.
    void AddClientRef();
    void DropClientRef();
    int GetClientCount() const { return clientCount_; }

    // --- Idle: no program switches these on ---
    // Never from inside an audio operation.
    void RegisterCallback(CNfAudioChannelCallback* callback);
    void UnregisterCallback(CNfAudioChannelCallback* callback);

private:
    friend class CNfAudioSet;
    void ChangeUse(int change);
    void BeginBlock(NfAudioPath path, const int32_t* buffer, int frames, uint32_t thread) {
        buffers_[static_cast<size_t>(path)].store(buffer, std::memory_order_relaxed);
        lastBlock_.store(frames, std::memory_order_relaxed);
        lastThread_.store(thread, std::memory_order_relaxed);
    }
    void EndBlock(NfAudioPath path) { buffers_[static_cast<size_t>(path)].store(nullptr, std::memory_order_relaxed); }

    const CStringAbbr title_;
    std::atomic<int> ownRate_;
    CNfAudioSet* set_ = nullptr;
    int index_ = -1;

    std::array<std::atomic<const int32_t*>, 2> buffers_{};
    std::atomic<uint32_t> lastThread_{0};
    std::atomic<int> lastBlock_{0};
    std::atomic<int> clientCount_{0};
    CNfAudioReceivers<CNfAudioClient> receivers_;
    std::vector<CNfAudioChannelCallback*> callbacks_;
};
