#include <string>

#include "platform/net/Socket.h"
#include "stereogen/DenseProgramme.h"
#include "stereogen/clip/ChainBlockBench.h"
#include "stereogen/feed/GeneratorBench.h"
#include "stereogen/idle/link/PelluxFeed.h"
#include "stereogen/idle/link/PelluxLink.h"
#include "stereogen/idle/link/plain/PartsPacket.h"
#include "support/AllocationCounter.h"

namespace {

// Writes down what it is told.
struct RecordingCodec : QuillonPellux {
    template <class Setting>
    void Note(const char* kind, Setting setting, const std::string& value) {
        calls += kind + std::to_string(static_cast<int>(setting)) + "=" + value + " ";
    }
    void initialize() override {}
    void setSetting(UserSettings::IntegerSetting s, int32_t v) override { Note("i", s, std::to_string(v)); }
    void setSetting(UserSettings::BooleanSetting s, bool v) override { Note("b", s, std::to_string(v)); }
    void setSetting(UserSettings::FloatSetting s, float v) override { Note("f", s, std::to_string(v).substr(0, 4)); }
    void setSetting(UserSettings::StringSetting s, std::string_view v) override { Note("s", s, std::string(v)); }
    void setInternalSetting(InternalSettings::IntegerSetting s, int32_t v) override { Note("x", s, std::to_string(v)); }
    std::string_view getSetting(UserSettings::StringSetting) const override { return key; }
    void resetAverageBitrate() override { calls += "reset "; }
    int addDestination(std::string_view host, std::string_view port, std::string_view, bool) override {
        calls += "+" + std::string(host) + ":" + std::string(port) + " ";
        return next_handle++;
    }
    void removeDestination(int handle) override { calls += "-" + std::to_string(handle) + " "; }
    bool feedDemodulatedAudio(const Parts& parts) override {
        phases.push_back(parts.pilot_phase);
        return true;
    }

    std::string calls, key;
    int next_handle = -1;  // the first destination is refused
    std::vector<float> phases;
};

struct RecordedLink {
    RecordingCodec& codec;
    PelluxLink link;
    explicit RecordedLink(std::unique_ptr<RecordingCodec> made = std::make_unique<RecordingCodec>())
        : codec(*made), link(std::move(made)) {}
};

TEST(PelluxLink, TellsTheCodecEachChangeOnce) {
    RecordedLink recorded;
    auto& [codec, link] = recorded;
    PelluxSettings s;
    const auto sync = [&](bool feeds) {
        recorded.link.SetSettings(s);
        EXPECT_EQ(recorded.link.SyncSettings(153600), feeds);
        return std::exchange(recorded.codec.calls, "");
    };
    s.destinations[7] = {.in_use = true, .host = "mast"};
    EXPECT_EQ(sync(false), "i6=3 i0=320 reset i19=32 reset i3=64 i4=4 i2=55000 f5=0.50 x0=153600 b14=1 f8=0.05 ");
    EXPECT_EQ(sync(false), "");

    s.enable = true;
    EXPECT_EQ(sync(true), "");
    EXPECT_EQ(sync(true), "+mast:8854 ");
    EXPECT_EQ(sync(true), "+mast:8854 ");
    EXPECT_EQ(sync(true), "");
    s.destinations[7].extra = 1;
    EXPECT_EQ(sync(true), "-0 +mast:8854 ");

    s.high_mode = s.high_mode_option = true;
    s.data_packets = 4, s.repair_packets = 1, s.margin = 10;
    EXPECT_EQ(sync(true), "i0=256 reset b16=1 reset b17=1 reset i3=4 i4=1 i2=41250 ");
    EXPECT_EQ(link.GetTotalRate(), 320);
    s.repair_packets = 0, s.rate_limit_on = false;
    EXPECT_EQ(sync(true), "i3=0 i4=0 i2=0 ");

    s.use_key = true, s.text3 = "name";
    EXPECT_EQ(sync(true), "s3=name b14=1 ");
    codec.key = "secret";
    EXPECT_EQ(sync(true), "b6=1 ");
    EXPECT_TRUE(link.IsKeyPresent());

    s.rate_high = 0;
    EXPECT_EQ(sync(false), "i0=0 reset ");
    EXPECT_EQ(sync(false), "-1 ");
}

TEST(PelluxLink, FollowsAPilotThatDriftsButNotOneThatJumps) {
    for (const auto& [cycles_gained, hz] : {std::pair{0.1, 19000.94}, {0.45, 19000.0}}) {
        RecordedLink recorded;
        recorded.link.SetSettings({.enable = true});
        ChainBlockBench bench;
        PelluxFeed feed(recorded.link, bench.kSize);
        const float* const silence = bench.rows.data();
        for (int block = 0; block < 2; ++block) {
            const double phase = std::fmod(block * (19000.0 * bench.kHop / bench.kRate + cycles_gained), 1.0);
            feed.Feed({bench.record, silence, silence, silence, silence, static_cast<float>(phase), 0.09f});
        }
        const std::vector<float>& phases = recorded.codec.phases;
        ASSERT_EQ(phases.size(), 16u);
        EXPECT_NEAR(std::remainder(phases[15] - phases[8] - hz * 7 * 256 / bench.kRate, 1.0), 0, 0.001) << hz;
    }
}

// Rebuilds the composite from the packets that arrive.
class Receiver {
public:
    Receiver() {
        EXPECT_TRUE(socket_.Open(platform::CSocket::Kind::Udp) && socket_.Bind({0x7F000001, 0}));
        socket_.SetBufferSizes(0, 1 << 20);
    }

    uint16_t Port() const { return socket_.GetLocalAddress().port; }

    bool ReceiveUpTo(size_t samples) {
        PartsPacket::Bytes bytes;
        while (composite.size() < samples && socket_.WaitReadable(20000)) {
            const auto packet = PartsPacket::Read(std::span(bytes).first(std::max(0, socket_.Receive(bytes))));
            if (!packet) return false;
            rate = packet->rate;
            composite.resize(packet->timestamp);
            for (int i = 0; i < packet->count; ++i) composite.push_back(packet->Composite(i));
        }
        return composite.size() == samples;
    }

    std::vector<float> composite;
    uint32_t rate = 0;

private:
    platform::CSocket socket_;
};

// The composite between its samples, by a windowed sinc.
double Between(const std::vector<StereoFrame>& output, double position) {
    constexpr int kReach = 16;
    double sum = 0;
    for (int i = static_cast<int>(position) - kReach + 1; i <= position + kReach; ++i) {
        const double x = std::numbers::pi * (i - position);
        sum += output.at(i).real() * (x == 0 ? 1 : std::sin(x) / x) * std::pow(std::cos(x / (2 * kReach)), 4);
    }
    return sum;
}

// The link runs at four times the chain's rate. Only at 32 kHz is that the rate of the local output too.
TEST(PelluxLink, AReceiverRebuildsTheCompositeFromThePackets) {
    struct Case {
        float input_rate;
        size_t input_hop;
        uint32_t link_rate;
        int workers;
        bool composite_clipped;
    };
    constexpr size_t kHop = 8192, kBlocks = 8, kFedAtOnce = 1024;
    const auto loud = [](double t) {
        return StereoFrame(std::complex(DenseProgramme(t, 0), -DenseProgramme(t, 1)) * 2.0);
    };
    for (const Case& c : {Case{32000, 2048, 128000, 0, true}, Case{48000, 2560, 153600, 3, true},
                          Case{44100, 2352, 153600, 0, false}}) {
        Receiver receiver;
        GeneratorBench bench(c.workers, c.input_rate, {.link = true});
        bench.Change([&](StGenSettings& s) {
            s.chain.output_kind.clip_composite = c.composite_clipped;
            s.chain.clip.allow_quadrature = c.composite_clipped ? 0.5f : 0;
        });
        PelluxSettings settings{.enable = true};
        settings.destinations[0] = {.in_use = true, .host = "127.0.0.1", .port = receiver.Port()};
        bench.State().GetLink()->SetSettings(settings);

        std::vector<StereoFrame> local;
        for (size_t fed = kFedAtOnce; fed < (kBlocks + 5) * c.input_hop; fed += kFedAtOnce) {
            for (const StereoFrame frame : bench.Run(kFedAtOnce / c.input_rate, loud)) local.push_back(frame);
            const size_t blocks = fed / c.input_hop;  // the first may have no destination
            ASSERT_TRUE(blocks < 2 || receiver.ReceiveUpTo(blocks * kHop)) << c.input_rate << ", " << blocks;
        }
        ASSERT_EQ(receiver.rate, c.link_rate);
        double error = 0, power = 0;
        for (size_t i = 2 * kHop; i < kBlocks * kHop; ++i) {
            const double wanted = Between(local, static_cast<double>(i) * bench.outputRate / c.link_rate);
            error += std::pow(receiver.composite[i] - wanted, 2);
            power += wanted * wanted;
        }
        EXPECT_LT(10 * std::log10(error / power), -70) << c.input_rate;

        std::vector<StereoFrame> input(c.input_hop), output(4 * kHop);
        const long allocations = AllocationCount();
        bench.Process(input, output);
        EXPECT_EQ(AllocationCount(), allocations);
    }
}

}  // namespace
