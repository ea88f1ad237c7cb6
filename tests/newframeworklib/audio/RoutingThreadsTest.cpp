#include <array>
#include <atomic>
#include <cstdlib>
#include <memory>
#include <random>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "newframeworklib/audio/NfAudioClient.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "platform/threads/Clock.h"

// Producers deliver while everyone comes and goes. The sanitizers find more than the expectations do; a longer run:
// NF_TEST_SECONDS=10.

namespace {

constexpr int kProducers = 4;
constexpr int kFrames = 64;
constexpr int64_t kEnoughBlocks = 100, kPatienceUs = 60'000'000;

// A busy machine gets the time that it needs to deliver something.
class CRunTime {
public:
    explicit CRunTime(const std::atomic<int64_t>& blocks) : blocks_(blocks) {}
    bool IsOver() const {
        const int64_t late = platform::MonotonicUs() - end_;
        return late >= 0 && (blocks_ > kEnoughBlocks || late > kPatienceUs);
    }

private:
    static int64_t LengthUs() {
        const char* const text = std::getenv("NF_TEST_SECONDS");
        return static_cast<int64_t>(1e6 * (text ? std::atof(text) : 0.3));
    }
    const std::atomic<int64_t>& blocks_;
    const int64_t end_ = platform::MonotonicUs() + LengthUs();
};

// Hearing a block that is not of its source, or any while it is disconnected, is a fault. Every sample of producer p is
// p.
class CVisitor : public CNfAudioClient {
public:
    explicit CVisitor(std::atomic<int64_t>& blocks) : blocks_(blocks) {}
    ~CVisitor() override {
        Disconnect();
        expected_ = kNone;
    }
    void Visit(CNfAudioSet* set, int source, int channel) {
        Leave();
        expected_ = source;
        if (channel < 0) {
            ConnectToAudioSet(set);
        } else {
            ConnectToChannel(set->GetChannel(group, channel));
        }
    }
    void Leave() {
        Disconnect();
        expected_ = kNone;
    }

    void OnAudio(const int32_t* const* buffers, int channels, int frames) override {
        for (int i = 0; i < channels; ++i) OnAudioChannel(buffers[i], frames);
    }
    void OnAudioChannel(const int32_t* buffer, int frames) override {
        if (buffer[0] != expected_ || buffer[frames - 1] != expected_) ++faults;
        ++blocks_;
    }

    static std::atomic<int> faults;

private:
    static constexpr int kNone = -1;
    int expected_ = kNone;  // changes only while no block can come
    std::atomic<int64_t>& blocks_;
};
std::atomic<int> CVisitor::faults{0};

struct CThreadFollower : CNfAudioSetCallback {
    void OnClientsChanged(CNfAudioSet* set) override { isInUse = set->IsInUse(); }
    void OnAudioBlock(CNfAudioSet* set, int group, int, NfAudioPath path) override {
        sum += set->GetChannel(group, 1)->GetBuffer(path)[0];
    }
    std::atomic<bool> isInUse{false};
    std::atomic<int64_t> sum{0};
};

TEST(RoutingThreads, NoBlockReachesWhoHasLeft) {
    CNfBuilder builder;
    builder.usesVisualisation = false;
    std::vector<CNfAudioSet*> sets;
    for (int p = 0; p < kProducers; ++p) {
        CNfAudioSetDescription description;
        description.key = "set" + std::to_string(p);
        sets.push_back(builder.GetCurrentAudioList()->CreateAudioSet(description));
    }
    CNfAudioSet* const link = builder.GetCurrentAudioList()->CreateLinkedSet(sets[0]);
    builder.Finalize();

    std::atomic<int64_t> blocks{0};
    const CRunTime time(blocks);
    std::vector<std::thread> threads;
    for (int p = 0; p < kProducers; ++p) {
        threads.emplace_back([&, p] {
            std::array<int32_t, kFrames> samples;
            samples.fill(p);
            const std::array<const int32_t*, 2> buffers{samples.data(), samples.data()};
            while (!time.IsOver()) {
                for (int i = 0; i < 20; ++i) sets[static_cast<size_t>(p)]->ApplyDelay(buffers.data(), kFrames);
                std::this_thread::yield();
            }
        });
    }
    for (unsigned seed = 0; seed < 3; ++seed) {
        threads.emplace_back([&, seed] {
            std::minstd_rand random(seed + 1);
            const auto pick = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
            std::vector<std::unique_ptr<CVisitor>> visitors(8);
            CThreadFollower follower;
            while (!time.IsOver()) {
                auto& visitor = visitors[static_cast<size_t>(pick(8))];
                const int source = pick(kProducers);
                CNfAudioSet* const set = source == 0 && pick(2) ? link : sets[static_cast<size_t>(source)];
                if (!visitor) visitor = std::make_unique<CVisitor>(blocks);
                switch (pick(6)) {
                    case 0:
                        visitor.reset();
                        break;
                    case 1:
                        visitor->Leave();
                        break;
                    case 2:
                        set->SetTitle(MakeTitle(std::to_string(pick(100)).c_str()));
                        set->SetMetadata(kNfAudioPreEmphasis, pick(50));
                        break;
                    case 3:
                        set->RegisterCallback(&follower);
                        platform::SleepMs(1);
                        set->UnregisterCallback(&follower);
                        break;
                    default:
                        visitor->Visit(set, source, pick(3) - 1);
                }
            }
        });
    }
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(CVisitor::faults, 0);
    EXPECT_GT(blocks, kEnoughBlocks);
    for (const CNfAudioSet* const set : sets) EXPECT_FALSE(set->IsInUse());
}

}  // namespace
