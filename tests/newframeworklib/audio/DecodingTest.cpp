#include <cmath>
#include <mutex>
#include <vector>

#include <gtest/gtest.h>

#include "newframeworklib/audio/NfAudioClient.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/audio/decoding/NfDecodedAudioSet.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "support/AllocationCounter.h"
#include "support/Composite.h"
#include "support/Signals.h"
#include "support/WaitUntil.h"

namespace {

using Samples = std::vector<int32_t>;
constexpr double kFullScale = 1 << 23;

double LevelDb(const Samples& samples, double hz, int rate) {
    const Samples lastTenth(samples.end() - rate / 10, samples.end());
    return signals::Db(std::abs(signals::Line(lastTenth, hz, rate)) / kFullScale);
}

double BoostDb(double hz, double cornerHz) {
    return 10 * std::log10(1 + hz * hz / (cornerHz * cornerHz));
}
double EmphasisDb(double hz, int microseconds) {
    if (microseconds == CDeEmphasis::kNrsc) return BoostDb(hz, 2122) - BoostDb(hz, 8700);
    return microseconds == 0 ? 0 : BoostDb(hz, 1e6 / (2 * std::numbers::pi * microseconds));
}

struct Decoded {
    Samples left, right;
};

Decoded Decode(CMpxDecoder& decoder, const Samples& composite, int blockSamples) {
    Decoded decoded{Samples(composite.size() / 4), Samples(composite.size() / 4)};
    const int samples = static_cast<int>(composite.size());
    for (int done = 0, frames = 0; done < samples; done += blockSamples) {
        frames += decoder.Process(&composite[done], std::min(blockSamples, samples - done),
                                  decoded.left.data() + frames, decoded.right.data() + frames);
    }
    return decoded;
}

TEST(MpxDecoder, SeparatesTheChannelsAndIsFlatTo15Kilohertz) {
    for (const auto& [rate, microseconds] : {std::pair{192000, 0}, {192000, 75}, {176400, 50}}) {
        for (const double hz : {50, 1000, 10000, 15000}) {
            SCOPED_TRACE(testing::Message() << rate << " Hz, " << microseconds << " us, tone " << hz);
            CMpxDecoder decoder(rate);
            decoder.SetDeEmphasis(microseconds);
            const Decoded decoded = Decode(decoder, signals::LeftOnlyComposite({.rate = rate, .toneHz = hz}), 1024);
            const double leftDb = LevelDb(decoded.left, hz, rate / 4);
            EXPECT_NEAR(leftDb, signals::Db(0.8) - EmphasisDb(hz, microseconds), 0.1);
            EXPECT_GT(leftDb - LevelDb(decoded.right, hz, rate / 4), 60);
            EXPECT_LT(LevelDb(decoded.left, 19000, rate / 4), -70);
        }
    }
}

TEST(MpxDecoder, FindsAnyPilotWithinHalfASecondButNoneInNoise) {
    for (const double pilotHz : {18996, 19000, 19004}) {
        for (const double phase : {0.0, 1.5, std::numbers::pi, 4.5}) {
            CMpxDecoder decoder;
            const Decoded decoded = Decode(
                decoder, signals::LeftOnlyComposite({.seconds = 0.5, .pilotHz = pilotHz, .pilotPhase = phase}), 1024);
            EXPECT_TRUE(decoder.IsStereo());
            EXPECT_GT(LevelDb(decoded.left, 1000, 48000) - LevelDb(decoded.right, 1000, 48000), 40);
        }
    }
    CMpxDecoder decoder;
    const Decoded noise = Decode(decoder, signals::ToInt(signals::Noise(5 * 192000, kFullScale)), 1024);
    EXPECT_EQ(noise.left, noise.right);
}

TEST(MpxDecoder, DoesNotDependOnTheLengthOfTheBlocks) {
    const Samples composite = signals::LeftOnlyComposite({.seconds = 0.3});
    CMpxDecoder even, odd;
    EXPECT_EQ(Decode(even, composite, 4096).left, Decode(odd, composite, 7).left);
}

// Keeps the channels of its group, from either path.
class CRecorder : public CNfAudioClient {
public:
    CRecorder(CNfAudioSet* set, int wantedGroup) {
        group = wantedGroup;
        ConnectToAudioSet(set);
    }
    ~CRecorder() override { Disconnect(); }
    void OnAudio2(const int32_t* const* buffers, int count, int frames) override {
        const std::lock_guard guard(lock_);
        channels_.resize(count);
        for (int i = 0; i < count; ++i) channels_[i].insert(channels_[i].end(), buffers[i], buffers[i] + frames);
    }
    Samples Get(size_t channel) {
        const std::lock_guard guard(lock_);
        return channel < channels_.size() ? channels_[channel] : Samples();
    }

private:
    std::mutex lock_;
    std::vector<Samples> channels_;
};

class DecodedSets : public testing::Test {
protected:
    CNfAudioSet* Create(int kind, int rate, uint32_t flags = 0) {
        return tree_.GetCurrentAudioList()->CreateAudioSet(
            {.title = MakeTitle("Set"), .type = kind, .sampleRate = rate, .sampleWidth = 1, .flags = flags});
    }

private:
    CNfBuilder tree_;
};

TEST_F(DecodedSets, ACompositeOffersEachGroupItsChannels) {
    CNfAudioSet* const set = Create(eNfAudioSet_MPX, 192000);
    EXPECT_EQ(Create(eNfAudioSet_MPX, 192000, kNfAudioPlainClass)->GetChannelCount(kNfAudioGroupAnalysis), 1);
    ASSERT_EQ(set->GetChannelCount(kNfAudioGroupAnalysis), 3);
    CNfAudioChannel* const right = set->GetChannel(kNfAudioGroupListening, 1);
    EXPECT_EQ(right, set->GetChannel(kNfAudioGroupAnalysis, 2));
    EXPECT_EQ(right->GetRole(), eNfAudioChannel_Right);

    const Samples composite = signals::LeftOnlyComposite({});
    const int32_t* const buffer = composite.data();
    {
        CNfAudioClient listener;
        listener.ConnectToChannel(right);
        EXPECT_EQ(set->GetChannel(kNfAudioGroupAll, 0)->GetClientCount(), 1);
        const long allocations = AllocationCount();
        set->ApplyDelay(&buffer, 1024);
        EXPECT_EQ(AllocationCount(), allocations);
        EXPECT_EQ(right->GetLastBlock(), 256);
    }
    EXPECT_FALSE(set->IsInUse());

    set->SetMetadata(kNfAudioPreEmphasis, 75);
    CRecorder ear(set, kNfAudioGroupListening), sender(set, kNfAudioGroupComposite);
    set->ApplyDelay(&buffer, static_cast<int>(composite.size()));
    EXPECT_EQ(sender.Get(0), composite);
    EXPECT_EQ(ear.GetSourceRate(), 48000);
    EXPECT_NEAR(LevelDb(ear.Get(0), 1000, 48000), signals::Db(0.8) - EmphasisDb(1000, 75), 0.1);
    EXPECT_LT(LevelDb(ear.Get(1), 1000, 48000), -60);

    set->SetSampleRate(96000);  // no room for a subcarrier
    CRecorder slow(set, kNfAudioGroupListening);
    set->ApplyDelay(&buffer, 100);
    EXPECT_EQ(slow.GetSourceRate(), 96000);
    EXPECT_EQ(slow.Get(1), Samples(buffer, buffer + 100));
}

TEST_F(DecodedSets, PreEmphasisIsTakenOutForListeners) {
    constexpr int kAbsent = 1000;
    for (const auto& [kind, metadata, curve] : {std::array<int, 3>{eNfAudioSet_PreEmph, kAbsent, 0},
                                                {eNfAudioSet_PreEmph, 50, 50},
                                                {eNfAudioSet_NRSC, kAbsent, CDeEmphasis::kNrsc},
                                                {eNfAudioSet_NRSC_Stereo, 75, 75}}) {
        CNfAudioSet* const set = Create(kind, 48000);
        if (metadata != kAbsent) set->SetMetadata(kNfAudioPreEmphasis, metadata);
        for (const double hz : {100, 3000, 8000, 15000}) {
            CRecorder ear(set, kNfAudioGroupListening), analyser(set, kNfAudioGroupAnalysis);
            const Samples tone = signals::ToInt(signals::Sine(9600, hz, 48000, kFullScale));
            const int32_t* const buffers[] = {tone.data(), nullptr};
            set->ApplyDelay(buffers, 9600);
            EXPECT_NEAR(LevelDb(ear.Get(0), hz, 48000), -EmphasisDb(hz, curve), 0.2) << kind << " at " << hz;
            EXPECT_EQ(analyser.Get(0), tone);
        }
    }
}

TEST_F(DecodedSets, TheOwnBufferPlaysOutWhatWasDecodedOnArrival) {
    CNfAudioSet* const set = Create(eNfAudioSet_MPX, 192000);
    const Samples composite = signals::LeftOnlyComposite({.seconds = 0.2});
    const int frames = static_cast<int>(composite.size());
    CMpxDecoder decoder;
    const Samples expected = Decode(decoder, composite, 1024).left;

    CRecorder ear(set, kNfAudioGroupListening);
    set->ConfigureOwnBuffer({.sampleRate = 192000, .target = frames, .channelCount = 1, .outputBlockSize = 480});
    int32_t* const* const room = set->GetOwnChannelBuffers(frames);
    std::ranges::copy(composite, room[0]);
    set->DeliverArrival(room, frames);
    EXPECT_TRUE(WaitUntil([&] {
        const Samples played = ear.Get(0);
        return !std::ranges::search(played, expected).empty();
    }));
    set->StopOwnBuffer();
}

}  // namespace
