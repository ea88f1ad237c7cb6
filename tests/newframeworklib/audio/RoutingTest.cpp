#include <array>
#include <numeric>
#include <string>
#include <utility>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "newframeworklib/audio/NfAudioClient.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/NfBuilder.h"

namespace {

using testing::ElementsAre;
using Notes = std::vector<std::string>;

// Writes down what it hears: "set 2x3 10 20" for two channels of three frames that begin with 10 and 20.
class CListener : public CNfAudioClient {
public:
    ~CListener() override { Disconnect(); }
    void OnAudio(const int32_t* const* buffers, int channels, int frames) override {
        NoteBlock("set", buffers, channels, frames);
    }
    void OnAudio2(const int32_t* const* buffers, int channels, int frames) override {
        NoteBlock("set2", buffers, channels, frames);
    }
    void OnAudioChannel(const int32_t* buffer, int frames) override { NoteBlock("channel", &buffer, 1, frames); }
    void OnAudioChannel2(const int32_t* buffer, int frames) override { NoteBlock("channel2", &buffer, 1, frames); }
    void OnReset() override { notes_.emplace_back("reset"); }
    void OnSourceChanged() override { notes_.push_back("rate " + std::to_string(GetSourceRate())); }
    void OnTitleChanged() override { notes_.push_back("title " + GetAudioSet()->GetTitle().first.Get(0)); }
    void OnListTitleChanged() override { notes_.emplace_back("list title"); }
    void OnAttached() override {
        notes_.emplace_back("attached");
        if (disconnects) Disconnect();
        if (CNfAudioSet* const set = std::exchange(goesTo, nullptr)) ConnectToAudioSet(set);
    }
    Notes Take() { return std::exchange(notes_, {}); }

    bool disconnects = false;
    CNfAudioSet* goesTo = nullptr;

private:
    void NoteBlock(const std::string& what, const int32_t* const* buffers, int channels, int frames) {
        std::string note = what + " " + std::to_string(channels) + "x" + std::to_string(frames);
        for (int i = 0; i < channels; ++i) note += " " + std::to_string(buffers[i][0]);
        notes_.push_back(note);
    }
    Notes notes_;
};

// Counts what it is told, and takes the samples of each block as the stream servers do.
struct CFollower : CNfAudioSetCallback, CNfAudioChannelCallback {
    void OnClientsChanged(CNfAudioSet* set) override {
        ++changes;
        isInUse = set->IsInUse();
    }
    void OnClientsChanged(CNfAudioChannel*) override { ++channelChanges; }
    void OnAudioBlock(CNfAudioSet* set, int group, int, NfAudioPath path) override {
        lastSample = set->GetChannel(group, 0)->GetBuffer(path)[0];
    }
    int changes = 0, channelChanges = 0;
    bool isInUse = false;
    int32_t lastSample = 0;
};

class RoutingTest : public testing::Test {
protected:
    RoutingTest() { builder_.usesVisualisation = false; }

    CNfAudioSet* Create(const char* title, int kind = eNfAudioSet_Stereo) {
        CNfAudioSetDescription description;
        description.title = MakeTitle(title);
        description.type = kind;
        description.sampleWidth = 1;
        return builder_.GetCurrentAudioList()->CreateAudioSet(description);
    }
    // Each channel begins with 10 times its number.
    static void Feed(CNfAudioSet& set, int frames) {
        std::vector<std::vector<int32_t>> samples;
        std::vector<const int32_t*> buffers;
        for (int i = 1; i <= set.GetChannelCount(); ++i) samples.emplace_back(frames, 10 * i);
        for (const auto& channel : samples) buffers.push_back(channel.data());
        set.ApplyDelay(buffers.data(), frames);
    }

    CNfBuilder builder_;
};

TEST_F(RoutingTest, BlocksReachEveryoneWhoIsConnected) {
    CNfAudioSet* const set = Create("Processed");
    CNfAudioSet* const link = builder_.GetCurrentAudioList()->CreateLinkedSet(set);
    CListener whole, right, linked;
    CFollower follower;
    set->RegisterCallback(&follower);
    whole.ConnectToAudioSet(set);
    right.ConnectToChannel(set->GetChannel(kNfAudioGroupAll, 1));
    linked.ConnectToAudioSet(link);
    Feed(*set, 3);
    EXPECT_THAT(whole.Take(), ElementsAre("attached", "set 2x3 10 20", "set2 2x3 10 20"));
    EXPECT_THAT(right.Take(), ElementsAre("attached", "channel 1x3 20", "channel2 1x3 20"));
    EXPECT_THAT(linked.Take(), ElementsAre("attached", "set 2x3 10 20", "set2 2x3 10 20"));
    EXPECT_EQ(follower.lastSample, 10);
    EXPECT_EQ(set->GetChannel(kNfAudioGroupAll, 0)->GetBuffer(), nullptr);
    EXPECT_EQ(set->GetLastBlock(), 3);
    EXPECT_TRUE(linked.Is24Bit());

    whole.Disconnect();
    Feed(*link, 3);  // has no audio of its own
    EXPECT_THAT(linked.Take(), ElementsAre());

    set->PushSilence(CNfAudioSet::kMaxBlockFrames + 5);
    EXPECT_THAT(linked.Take(), ElementsAre("set 2x16384 0 0", "set2 2x16384 0 0", "set 2x5 0 0", "set2 2x5 0 0"));
    EXPECT_THAT(whole.Take(), ElementsAre());

    // In the remote client each path has its own time.
    const std::array<int32_t, 2> samples{7, 7};
    const std::array<const int32_t*, 2> buffers{samples.data(), nullptr};
    right.Take();
    set->DeliverArrival(buffers.data(), 2);
    EXPECT_THAT(linked.Take(), ElementsAre("set 2x2 7 0"));
    EXPECT_THAT(right.Take(), ElementsAre("channel 1x2 0"));
    set->DeliverTimed(buffers.data(), 2);
    EXPECT_THAT(linked.Take(), ElementsAre("set2 2x2 7 0"));
    set->UnregisterCallback(&follower);
}

TEST_F(RoutingTest, UseIsCounted) {
    CNfAudioSet* const set = Create("Surround", eNfAudioSet_Quad);
    CNfAudioChannel* const second = set->GetChannel(kNfAudioGroupAll, 1);
    CFollower follower;
    set->RegisterCallback(&follower);
    second->RegisterCallback(&follower);
    const auto counts = [&] {
        std::vector<int> result;
        for (int i = 0; i < set->GetChannelCount(); ++i) {
            result.push_back(set->GetChannel(kNfAudioGroupAll, i)->GetClientCount());
        }
        return result;
    };
    CListener whole, one;
    EXPECT_FALSE(set->IsInUse());
    whole.ConnectToAudioSet(set);
    EXPECT_THAT(counts(), ElementsAre(1, 1, 1, 1));
    one.ConnectToChannel(second);
    EXPECT_THAT(counts(), ElementsAre(1, 2, 1, 1));
    whole.Disconnect();
    whole.Disconnect();
    EXPECT_THAT(counts(), ElementsAre(0, 1, 0, 0));
    EXPECT_TRUE(follower.isInUse);
    one.ConnectToAudioSet(nullptr);
    EXPECT_FALSE(follower.isInUse);
    EXPECT_EQ(follower.changes, 4);
    EXPECT_EQ(follower.channelChanges, 4);
    set->UnregisterCallback(&follower);
    second->UnregisterCallback(&follower);
}

TEST_F(RoutingTest, ClientDecidesWhenItIsAttached) {
    CNfAudioSet* const first = Create("First");
    CNfAudioSet* const second = Create("Second");
    CListener client;
    client.disconnects = true;
    client.ConnectToAudioSet(first);
    Feed(*first, 1);
    EXPECT_THAT(client.Take(), ElementsAre("attached"));
    EXPECT_FALSE(first->IsInUse());
    EXPECT_EQ(client.GetAudioSet(), nullptr);

    client.disconnects = false;
    for (CNfAudioSet* const target : {second, first}) {
        client.goesTo = target;
        client.ConnectToAudioSet(first);
        Feed(*target, 1);
        EXPECT_THAT(client.Take(), ElementsAre("attached", "attached", "set 2x1 10 20", "set2 2x1 10 20"));
        EXPECT_EQ(target->GetChannel(kNfAudioGroupAll, 0)->GetClientCount(), 1);
    }
    EXPECT_FALSE(second->IsInUse());
}

TEST_F(RoutingTest, ChangesAreTold) {
    CNfAudioSet* const set = Create("Input|In");
    CNfAudioSet* const link = builder_.GetCurrentAudioList()->CreateLinkedSet(set);
    struct CTreeClient : CNfObjectClient {
        void OnAudioSetTitleChanged(CNfAudioSet* changed) override { notes.push_back("title " + changed->key); }
        void OnAudioSetStatusChanged(CNfAudioSet* changed) override { notes.push_back("status " + changed->key); }
        void OnAudioSetMetadataChanged(CNfAudioSet* changed) override { notes.push_back("metadata " + changed->key); }
        Notes notes;
    } tree;
    builder_.RegisterClient(&tree);
    CListener direct, linked;
    direct.ConnectToAudioSet(set);
    linked.ConnectToAudioSet(link);
    direct.Take();
    linked.Take();

    set->SetTitle(MakeTitle("Studio"));
    set->SetTitle(MakeTitle("Studio"));
    EXPECT_EQ(set->GetTitle().first.Identifier, "in");  // settings refer to it
    set->SetSampleRate(44100);
    link->SetSampleRate(44100);
    set->NotifyReset();
    builder_.UpdateAudioListTitle(0, MakeTitle("Inputs"));
    EXPECT_THAT(direct.Take(), ElementsAre("title Studio", "rate 44100", "reset", "list title"));
    EXPECT_THAT(linked.Take(), ElementsAre("rate 44100", "reset", "list title"));

    int value = 0;
    link->SetMetadata(kNfAudioPreEmphasis, -1);
    set->SetMetadata(kNfAudioPreEmphasis, -1);
    EXPECT_TRUE(set->LookupStreamMapping(kNfAudioPreEmphasis, &value));
    EXPECT_EQ(value, -1);
    set->ReplaceMetadata({{kNfAudioSurroundPhase, 1}, {1027, -600}});
    EXPECT_FALSE(link->LookupStreamMapping(kNfAudioPreEmphasis, &value));
    EXPECT_THAT(link->GetMetadata(),
                ElementsAre(CNfAudioMetadata{kNfAudioSurroundPhase, 1}, CNfAudioMetadata{1027, -600}));
    EXPECT_THAT(tree.notes, ElementsAre("title in", "status in", "metadata in", "metadata in"));
    builder_.UnregisterClient(&tree);
}

TEST_F(RoutingTest, DelayKeepsEverySample) {
    CNfAudioSet* const set = Create("Delayed", eNfAudioSet_Mono);
    struct CCollector : CNfAudioClient {
        ~CCollector() override { Disconnect(); }
        void OnAudio(const int32_t* const* buffers, int, int frames) override {
            samples.insert(samples.end(), buffers[0], buffers[0] + frames);
        }
        std::vector<int32_t> samples;
    } collector;
    collector.ConnectToAudioSet(set);
    constexpr int kDelay = 60000;
    std::vector<int32_t> input(300000);
    std::iota(input.begin(), input.end(), 1);
    set->SetDelay(kDelay);
    for (size_t done = 0; done < input.size(); done += 1000) {
        if (done == 200000) set->SetDelay(0);
        if (done == 250000) set->SetDelay(10);
        const int32_t* const buffer = &input[done];
        set->ApplyDelay(&buffer, 1000);
    }
    for (size_t i = 0; i < input.size(); ++i) {
        const int delay = i < 200000 ? kDelay : i < 250000 ? 0 : 10;
        ASSERT_EQ(collector.samples[i], std::max(static_cast<int>(i) + 1 - delay, 0)) << i;
    }
    set->SetDelay(1000000);
    EXPECT_EQ(set->GetDelay(), 96000);
}

TEST_F(RoutingTest, SetsHaveTheirPlaces) {
    builder_.SetGroupTitle(MakeTitle("Engine"), "engine");
    CNfAudioSet* const output = Create("MPX Output|MPX Out", eNfAudioSet_MPX);
    CNfBuilderContext context = builder_.GetContext();
    context.audioList = 2;
    context.listTitle = MakeTitle("Client Audio|Claud", "claud");
    builder_.SetContext(context);
    CNfAudioList* const list = builder_.GetCurrentAudioList();
    list->name = "claud";
    builder_.SetGroupTitle(MakeTitle("Client"), "client");
    CNfAudioSet* const microphone = Create("Client Mic|C Mic", eNfAudioSet_5_1);
    CNfAudioSet* const link = list->CreateLinkedSet(microphone);
    CNfAudioSetDescription description;
    description.title = MakeTitle("Tap");
    description.groupTitle = MakeTitle("Engine", "engine");
    description.channelCount = 0;
    CNfAudioSet* const tap = list->CreateAudioSet(description);
    tap->AddChannel(std::make_unique<CNfAudioChannel>(MakeTitle("Tap"), 192000));

    EXPECT_EQ(output->key, "mpx_out");
    EXPECT_EQ(microphone->key, "claud_c_mic");
    EXPECT_EQ(link->key, "claud_c_mic_link_1");
    EXPECT_EQ(list->FindAudioSet("CLAUD_C_MIC"), microphone);
    EXPECT_EQ(microphone->number, 1);
    EXPECT_EQ(microphone->listNumber, 2);
    EXPECT_EQ(output->groupTitle.Value1, 0);
    EXPECT_EQ(microphone->groupTitle.Value1, 1);
    EXPECT_EQ(tap->groupTitle.Value1, 0);
    EXPECT_EQ(tap->GetChannel(kNfAudioGroupAll, 0)->GetRate(), 192000);
    EXPECT_EQ(microphone->GetChannel(kNfAudioGroupAll, 3)->GetRole(), eNfAudioChannel_SW);
    EXPECT_EQ(builder_.GetAudioListCount(), 3);
    EXPECT_EQ(builder_.GetMasterAudioList()->GetCount(), 4);
    EXPECT_TRUE(builder_.HasAudioSetOfKind(eNfAudioSet_5_1));

    builder_.Finalize();
    EXPECT_EQ(list->CreateAudioSet(description), nullptr);

    CListener client;
    client.ConnectToAudioSet(link);
    builder_.Destroy();
    EXPECT_EQ(client.GetAudioSet(), nullptr);
}

}  // namespace
