#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "newframeworklib/audio/NfAudioChannel.h"
#include "newframeworklib/audio/NfAudioKinds.h"
#include "newframeworklib/audio/NfAudioMetadata.h"
#include "newframeworklib/audio/NfAudioReceivers.h"
#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/threads/NfShared.h"

class CNfAudioCallback;
class CNfAudioClient;
class CNfAudioDelay;
class CNfAudioSet;
class CNfObjectServer;
struct CStreamBufferSettings;

// Follows a whole set: whether somebody listens, and its blocks. Sets it is registered with outlive it, or it
// unregisters first.
class CNfAudioSetCallback : public CClientListClient {
public:
    // After each change, on the thread that made it, under NfRoutingLock. IsInUse tells the state.
    virtual void OnClientsChanged(CNfAudioSet*) {}
    // On the producer's thread, under the rules of CNfAudioCallback. The samples are those of GetBuffer(path) of the
    // set's channels.
    virtual void OnAudioBlock(CNfAudioSet*, int /*group*/, int /*frames*/, NfAudioPath) {}
};

// Why a remote client cannot listen to a set.
enum NfAudioUnavailableReason : int { kNfAudioInsufficientBandwidth = 1, kNfAudioLossyNotSupported };

struct CNfAudioSetDescription {
    CNfTitle title;
    CStringAbbr groupTitle;  // empty: the builder's current group title
    std::string key;         // empty: the identifier of the title
    int32_t type = eNfAudioSet_Stereo;
    int32_t sampleRate = 48000;
    int32_t channelCount = -1;  // -1: as many as the kind has; 0: the creator adds its own
    int32_t sampleWidth = 0;    // 1: samples carry 24-bit values, 0: 16-bit ones
    uint32_t flags = kNfAudioRoutable;
    int32_t setValue = 0;             // importance
    CNfAudioSet* linkedTo = nullptr;  // the set whose channels this one shows
};

// A point where audio can be tapped: a producer pushes blocks in, and everyone who is connected to the set or to one of
// its channels gets them at once, on the producer's thread. One thread at a time feeds a set.
//
// Composite and pre-emphasised sets have decoded channels besides their own; see decoding/NfDecodedAudioSet.h.
//
// A linked set stands for another one under a title of its own: it answers channels, metadata, rate and use from there,
// its clients get the blocks of that set, and feeding it does nothing.
class CNfAudioSet {
public:
    static constexpr int kMaxBlockFrames = 16384;  // longer blocks arrive in pieces
    static constexpr int kMaxDelaySeconds = 2;
    static constexpr int kMaxRateHz = 10'000'000;  // that a client believes

    CNfAudioSet(CNfObjectServer* tree, const CNfAudioSetDescription& description);  // for CNfAudioList
    virtual ~CNfAudioSet();
    CNfAudioSet(const CNfAudioSet&) = delete;
    CNfAudioSet& operator=(const CNfAudioSet&) = delete;

    // --- Producers: audio threads ----------------------------------------------------------------------------------
    // One buffer for each own channel; a missing one counts as silence.
    void ApplyDelay(const int32_t* const* buffers, int frames);
    void PushSilence(int frames);
    // The same in the remote client, where audio is delivered when it arrives and again when it is due.
    void DeliverArrival(const int32_t* const* buffers, int frames);
    void DeliverTimed(const int32_t* const* buffers, int frames);

    // --- Any thread, audio threads too -----------------------------------------------------------------------------
    int GetChannelCount(int group = kNfAudioGroupAll) const;
    CNfAudioChannel* GetChannel(int group, int index) const;  // null out of range
    bool IsInUse() const;                                     // somebody takes one of its channels
    CNfAudioSet* GetRoot();                                   // the set behind the links, or this one
    const CNfAudioSet* GetRoot() const;
    bool LookupStreamMapping(int id, int* value) const;
    int GetSampleRate() const { return GetRoot()->sampleRate_; }
    bool Is24Bit() const { return (flags & kNfAudio24Bit) != 0; }
    int GetLastBlock() const { return GetRoot()->lastBlock_; }     // frames, 0 before the first block
    uint32_t GetLastTime() const { return GetRoot()->lastTime_; }  // object time
    uint32_t GetLastThread() const { return GetRoot()->lastThread_; }

    // --- Any other thread ------------------------------------------------------------------------------------------
    void RegisterCallback(CNfAudioSetCallback* callback);
    void UnregisterCallback(CNfAudioSetCallback* callback);  // returns when no block is being delivered to it
    void RequestFormat(int /*group*/) {}                     // channels of all groups are always there

    CNfTitle GetTitle() const;
    void SetTitle(const CNfTitle& title);
    void SetSampleRate(int hz);
    void SetDelay(int frames);  // at most kMaxDelaySeconds
    int GetDelay() const { return delay_; }
    void SetMetadata(int id, int value);
    void ReplaceMetadata(const std::vector<CNfAudioMetadata>& list);
    std::vector<CNfAudioMetadata> GetMetadata() const;  // by ascending id

    void SetAvailable(bool available, int reason = 0);
    bool IsAvailable() const { return available_; }
    std::string UnavailableText() const;
    void NotifyReset();  // tells the clients that the stream broke or began again

    // --- The remote client's receiver ------------------------------------------------------------------------------
    // A set with a stream buffer of its own queues what DeliverArrival gets, and calls DeliverTimed itself.
    virtual bool HasOwnStreamBuffer() const { return false; }
    virtual void ConfigureOwnBuffer(const CStreamBufferSettings&) {}  // as for its own channels
    virtual void StopOwnBuffer() {}
    // Room for the next block, one buffer for each own channel. Valid until the next call.
    virtual int32_t* const* GetOwnChannelBuffers(int /*frames*/) { return nullptr; }

    // --- While the tree is built -----------------------------------------------------------------------------------
    void AddChannel(std::unique_ptr<CNfAudioChannel> channel);
    void Finalize();

    // What the description said; does not change once the tree is finalised.
    std::string key;
    CStringAbbr groupTitle;  // Value1 numbers the groups of the tree
    const int type;
    const uint32_t flags;
    const int setValue;
    CNfAudioSet* const linkedTo;
    int number = -1;        // in the master list
    int listNumber = -1;    // of its audio list
    int linkCount = 0;      // linked copies made of it
    int referenceKind = 0;  // the oscilloscope's level lines: 0 metadata 1024 and 1025, 1 metadata 1026 and 1027
    std::string helpId;

    CNfShared<int> streamFormat = 1;           // in the remote client: 1 PCM, 2 NICAM style, 3 lossy
    CNfShared<int> rfOffset = 0, rfShift = 0;  // Hz; where the grid of a radio spectrum lies

    // --- Idle: no program switches these on ---
    void RemoveMetadata(int id);

protected:
    enum class Feed { Live, Arrival, Timed };  // ApplyDelay, DeliverArrival, DeliverTimed

    // For sets with decoded channels.
    virtual void CreateDecodedChannels() {}            // the own ones are complete; may come twice
    virtual int GetDecodedShift() const { return 0; }  // their rate is the set's, halved so many times
    // The table has the buffers of the own channels, then silence for the decoded ones. Answers the frames of these.
    virtual int ProvideDecoded(Feed, std::span<const int32_t*> /*table*/, int frames) { return frames; }
    void AddDecodedChannel(const CStringAbbr& title);
    bool HasDecodedListeners() const { return decodedListeners_ > 0; }

private:
    friend class CNfAudioChannel;
    friend class CNfAudioClient;
    friend class CNfAudioList;
    struct ChannelRange {
        int first, count;
    };

    ChannelRange GetRange(int group) const;  // of a root set
    void Append(std::unique_ptr<CNfAudioChannel> channel);
    void Deliver(Feed feed, const int32_t* const* buffers, int frames);
    void DeliverPiece(Feed feed, const int32_t* const* buffers, int offset, int frames);

    // Under the routing lock, of a root set. No channel: all its own.
    void Attach(CNfAudioClient* client);
    void Detach(CNfAudioClient* client);
    void ChangeUse(const CNfAudioChannel* channel, int group, int change);
    bool Needs(const CNfAudioChannel* user, const CNfAudioChannel& channel) const;
    void TellUseChanged(const CNfAudioChannel* channel);
    void ForgetCallbacks();
    void TellClients(void (CNfAudioCallback::*notice)(), bool linkedToo);  // also clients of sets linked to this one

    CNfObjectServer* const tree_;  // null for a set outside a tree
    CNfTitle title_;
    CNfShared<int> sampleRate_;
    CNfShared<bool> available_ = true;
    CNfShared<int> unavailableReason_ = 0;
    bool isFinalized_ = false;

    std::vector<std::unique_ptr<CNfAudioChannel>> channels_;  // its own, then the decoded ones
    int ownCount_ = 0;
    std::atomic<int> decodedListeners_{0};
    std::array<std::vector<const int32_t*>, 2> tables_;  // the buffers of a block as clients get them, for each path
    CNfAudioReceivers<CNfAudioClient> receivers_;
    CNfAudioReceivers<CNfAudioSetCallback> callbackReceivers_;
    std::vector<CNfAudioClient*> clients_;  // also those of channels
    std::vector<CNfAudioSetCallback*> callbacks_;

    CNfShared<int> delay_ = 0;
    std::unique_ptr<CNfAudioDelay> ownedDelay_;
    std::atomic<CNfAudioDelay*> delayLines_{nullptr};

    CNfAudioMetadataTable metadata_;
    CNfShared<int> lastBlock_ = 0;
    CNfShared<uint32_t> lastTime_ = 0, lastThread_ = 0;
};
