#pragma once

#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/audio/streams/StreamBuffer.h"
#include "nfcommonlib/net/packages/Package.h"

class CNfAudioList;
class CNfAudioSet;

// The play-out of one audio set. Each block reaches the set twice: as it arrives, and again when it is due, at a pace
// that follows the engine's clock.
class CNfTcpAudioRecv_Set : private CStreamBufferCallback {
public:
    // The codec's delay is taken off the buffer time.
    CNfTcpAudioRecv_Set(CNfAudioSet& audioSet, std::string name, int codecDelayFrames);
    ~CNfTcpAudioRecv_Set() { SetInUse(false); }

    static CStreamBufferSettings PlayOutSettings(int sampleRate, int channels, int bufferMs, int codecDelayFrames);
    CNfAudioSet& GetAudioSet() const { return audioSet_; }

    // Any thread but that of the play-out.
    bool SetInUse(bool isInUse);  // answers whether that is a change
    void SetBufferTime(int ms);
    void SetSampleRate(int hz);

    // The receive thread. A block begins silent.
    int32_t* const* BeginBlock(int frames);
    void DeliverBlock();
    void DropQueued() { buffer_.Clear(); }

private:
    void Configure();
    void OnStreamBlock(CStreamBuffer&, int32_t* const* channels, int frames, bool active) override;

    CNfAudioSet& audioSet_;
    const std::string name_;
    const int codecDelayFrames_;

    int32_t* const* blockChannels_ = nullptr;
    int blockFrames_ = 0;
    std::unique_ptr<CStreamBufferBlock> block_;  // null where the audio set has the buffers

    CSimpleMutex lock_{"CNfTcpAudioRecv_Set mutex"};
    bool isInUse_ = false;
    int bufferMs_ = 0;
    CStreamBufferSettings settings_;  // of the running buffer; without a name while there is none
    CStreamBuffer buffer_{this};
};

// Turns the audio packages of one link into blocks for the sets of its tree, which outlive it.
class CNfTcpAudioRecv {
public:
    static std::unique_ptr<CNfTcpAudioRecv> Create(int format, const CNfAudioList& audioSets);  // null: no such format
    virtual ~CNfTcpAudioRecv() = default;

    virtual int GetKind() const = 0;
    void SetUsage(const CNfAudioSet& audioSet, uint32_t channelMask);
    void SetBufferTime(int ms);

    // On the receive thread. True for a package that was its own; the error text is set for a damaged one.
    bool HandlePackage(const SimpleComm::CPackage& package, std::string& errorText);

protected:
    // The name as in "NICAM" and "CNfTcpAudioRecvNicamSet".
    CNfTcpAudioRecv(const CNfAudioList& audioSets, const char* formatName, const char* setName, int codecDelayFrames);

    virtual bool HandleAudio(const SimpleComm::CPackage& package, std::string& errorText) = 0;
    CNfTcpAudioRecv_Set* GetSet(uint32_t number) const { return number < sets_.size() ? sets_[number].get() : nullptr; }

private:
    void AudioSetMetadata(const SimpleComm::CPackage& package, std::string& errorText);

    const char* const formatName_;
    std::vector<std::unique_ptr<CNfTcpAudioRecv_Set>> sets_;
};
