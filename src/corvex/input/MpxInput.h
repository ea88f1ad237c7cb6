#pragma once

#include <atomic>
#include <cstdint>
#include <string>

#include "corvex/BlockLimits.h"
#include "corvexlib/rds/RdsStatus.h"
#include "glisseo/mixing/ChannelRows.h"
#include "glisseo/rds/RdsDemod.h"
#include "newframeworklib/audio/decoding/MpxDecoder.h"
#include "newframeworklib/tree/NfBoundRecord.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "tamberlink2/kwl/KWLhost.h"

class CNfBuilder;

// One of the two composite inputs. Its composite can be listened to, sent on as it is, or give its RDS or subcarriers
// to ours; decoded, it is a source of programme. An input that is off or silent costs next to nothing.
class CMpxInput : public CRdsMonitor {
public:
    static constexpr int32_t kLeastSignal = 8126;  // -60 dB; RDS alone has -30

    // What each way in has for the current block; null is silence.
    struct Feeds {
        const int32_t* device = nullptr;
        const int32_t* sonaplex = nullptr;
    };

    explicit CMpxInput(int index) : index_(index) {}  // from 0

    void Declare(CNfBuilder& tree, int sampleRate);  // a column of the current page; the rate of the programme
    void UpdateStatus(int preEmphasisUs);            // every 250 ms
    void OpenNetworkPort();                          // for KWL senders, after Declare
    void RequestStop() { network_.RequestStop(); }
    void Stop() { network_.Stop(); }

    // --- Audio thread; a composite has four samples for each frame ---
    void ProcessBlock(const Feeds& feeds, int32_t* composite, int frames);
    // Left and right, valid until the next call; null when not wanted.
    const int32_t* const* Decode(bool isWanted, const int32_t* composite, int frames);

    std::string GetPs() override { return rds_.GetPs(); }
    std::string GetRt() override { return rds_.GetRt(); }
    bool GetClockTime(platform::SystemTime& time) override { return rds_.GetClockTime(time); }

private:
    enum Source : int32_t { kOff, kDevice, kSonaplex, kNetwork };
    struct Values {
        int32_t source = kDevice;
        float gainDb = 0;
    };

    void Apply(const Values& values);
    const int32_t* ReadNetwork(int samples);
    void Examine(const int32_t* composite, int samples);
    std::string Describe(int32_t peak) const;

    const int index_;
    int compositeRate_ = 0;
    CNfBoundRecord<Values> values_{"CMpxInput", [this](const Values& values) { Apply(values); }};
    CNfParameter* status_ = nullptr;  // of the tree

    std::atomic<int> source_{kDevice}, preEmphasisUs_{0};
    std::atomic<int32_t> peak_{0};  // since the status took it
    std::atomic<bool> hasPilot_{false};
    CDitheredVolumeControl gain_;
    CRdsDemod rds_;
    tamberlink2::CKWLhost network_;

    // Of the audio thread.
    CPilotLoop pilot_;
    CMpxDecoder decoder_;
    bool isDecoding_ = false;
    CChannelRows decoded_{2, kMaxBlockFrames}, fromNetwork_{2, CMpxDecoder::kDecimation*kMaxBlockFrames};
};
