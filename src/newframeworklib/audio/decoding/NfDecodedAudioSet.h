#pragma once

#include <memory>
#include <vector>

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/audio/decoding/DeEmphasis.h"
#include "newframeworklib/audio/decoding/MpxDecoder.h"
#include "nfcommonlib/audio/streams/StreamBuffer.h"

// A set whose own channels are not fit to be listened to, and that offers decoded ones beside them. They are decoded
// inside the delivery, while somebody listens. The remote client keeps both kinds in a stream buffer of the set's own,
// so that they are played out in step.
class CNfDecodedAudioSet : public CNfAudioSet, private CStreamBufferCallback {
public:
    using CNfAudioSet::CNfAudioSet;

    // A plain set for kinds that have nothing to decode.
    static std::unique_ptr<CNfAudioSet> CreateForKind(CNfObjectServer* tree, const CNfAudioSetDescription& description);

    bool HasOwnStreamBuffer() const override { return true; }
    void ConfigureOwnBuffer(const CStreamBufferSettings& settings) override;
    int32_t* const* GetOwnChannelBuffers(int frames) override;
    void StopOwnBuffer() override;

protected:
    // Both tables have one buffer for each channel of their kind. Answers the decoded frames.
    virtual int Decode(const int32_t* const* own, int frames, int32_t* const* decoded) = 0;
    virtual void ResetDecoder() {}                          // blocks have passed that it did not see
    virtual std::vector<CStringAbbr> PrepareDecoder() = 0;  // once; answers the titles of the decoded channels
    int GetPreEmphasis(int whenAbsent) const;

private:
    void CreateDecodedChannels() override;
    int ProvideDecoded(Feed feed, std::span<const int32_t*> table, int frames) override;
    void QueueForPlayOut(std::span<const int32_t*> table, int frames, int decodedFrames);
    void OnStreamBlock(CStreamBuffer&, int32_t* const* channels, int frames, bool active) override;

    // Of the thread that feeds the set.
    std::unique_ptr<CStreamBufferBlock> decoded_, arriving_;
    bool hasSkipped_ = false;

    CSimpleMutex bufferLock_{"CNfAudioSet::mutexOwnBuffer"};  // never taken by the play-out, which its holder waits for
    CStreamBufferSettings bufferSettings_;                    // they change only while nothing plays
    bool isBufferRunning_ = false;
    int32_t* const* playing_ = nullptr;  // all channels of the block that is being played out
    CStreamBuffer buffer_{this};
};

// A composite, with left and right at a quarter of its rate. Where the rate is too low for a subcarrier, both repeat
// it.
class CNfAudioSetMPX : public CNfDecodedAudioSet {
public:
    using CNfDecodedAudioSet::CNfDecodedAudioSet;

private:
    int GetDecodedShift() const override;
    std::vector<CStringAbbr> PrepareDecoder() override;
    int Decode(const int32_t* const* own, int frames, int32_t* const* decoded) override;
    void ResetDecoder() override { decoder_.Reset(decoder_.GetCompositeRate(), Is24Bit()); }

    CMpxDecoder decoder_{192000, Is24Bit()};
};

// Pre-emphasised audio, with each of its channels de-emphasised as its metadata says.
class CNfAudioSetPreEmph : public CNfDecodedAudioSet {
public:
    using CNfDecodedAudioSet::CNfDecodedAudioSet;

private:
    virtual int GetUsualPreEmphasis() const { return CDeEmphasis::kNone; }
    std::vector<CStringAbbr> PrepareDecoder() override;
    int Decode(const int32_t* const* own, int frames, int32_t* const* decoded) override;

    std::vector<CDeEmphasis> filters_;
};

// The same for AM broadcasting, whose curve holds unless the metadata names another.
class CNfAudioSetNRSC : public CNfAudioSetPreEmph {
public:
    using CNfAudioSetPreEmph::CNfAudioSetPreEmph;

private:
    int GetUsualPreEmphasis() const override { return CDeEmphasis::kNrsc; }
};
