#pragma once

#include <gmock/gmock.h>

#include "SteppedTime.h"
#include "aoip/receive/SxRecv.h"
#include "aoip/send/SxSend.h"
#include "platform/threads/Event.h"
#include "support/SineAnalysis.h"

namespace aoip {

// A sender and a receiver joined by the loopback interface, on stepped clocks.
class Streams : public CSteppedTimeTest {
protected:
    Streams() { EXPECT_TRUE(portHolder_.Open(platform::CSocket::Kind::Udp) && portHolder_.Bind({kLoopback, 0})); }
    Endpoint Group(int channel) const { return {0xEFC00000 + channel, portHolder_.GetLocalAddress().port}; }
    SxStreamAddress Address(int channel) const { return {.group = Group(channel).ip, .port = Group(channel).port}; }

    void Connect(int streamKind, int packetSamples, const SxSendSetup& sending = {},
                 const SxRecvSetup& receiving = {}) {
        kind = streamKind;
        std::string error;
        SxSendSetup out = sending;
        out.kind = kind;
        out.engineRate = StreamKindSampleRate(kind);
        out.detectsSilence = true;
        sender.Setup(out);
        sender.SetPacketSize(packetSamples);
        sender.SetLatency(960);
        sender.SetDestination({Group(1), Group(2)});
        ASSERT_TRUE(sender.OpenSockets(kLoopback, error));
        SxRecvSetup in = receiving;
        in.kind = kind;
        in.engineRate = out.engineRate;
        in.readEvent = &wake;
        receiver.Setup(in);
        receiver.SetFifoBuffer(1440);
        receiver.SetInterface(kLoopback);
        receiver.SetStream({Address(1), Address(2)});
    }

    // Both sound cards take blocks of 5 ms, for each of which the receiver fetches what has come; the network's clock
    // may be off theirs.
    void Run(int ms, double networkPpm = 0, int receiveEveryMs = 5) {
        const int frames = 240 * StreamKindRateFactor(kind);
        for (int i = 1; i <= ms; ++i, Pass(1)) {
            networkTime += 48 * (1 + networkPpm * 1e-6);
            while (!isSenderStalled && sender.OnClockTick({static_cast<uint32_t>(networkTime), 0, hold}) == 0) {
            }
            if (i % receiveEveryMs == 0) receiver.DoRecv(Now());
            if (i % 5 != 0) continue;
            for (int n = 0; n < frames; ++n, ++position) {
                rows[0][n] = rows[1][n] =
                    static_cast<int32_t>(amplitude * std::sin(2 * std::numbers::pi * kTone * position));
            }
            sender.FeedAudio(rows.Get(), frames);
            receiver.ReadAudio(rows.Get(), false, frames);
            heard.insert(heard.end(), rows[0], rows[0] + frames);
        }
    }

    // A gap or a jump breaks the rule by which each sample of a sine follows from the two before.
    void ExpectUnbrokenTone() {
        double worst = 0;
        const double factor = 2 * std::cos(2 * std::numbers::pi * kTone);
        for (size_t i = 2; i < heard.size(); ++i)
            worst = std::max(worst, std::abs(heard[i] - factor * heard[i - 1] + heard[i - 2]));
        EXPECT_LT(worst / kAmplitude, 0.002);
        EXPECT_NEAR(ToDb(Rms(heard) * std::numbers::sqrt2 / kAmplitude), 0, 0.02);
    }

    static constexpr uint32_t kLoopback = 0x7F000001;
    static constexpr double kAmplitude = 1 << 21;
    static constexpr double kTone = 1000.0 / 48000;  // cycles for each sample
    platform::CEvent wake;
    CSxSend sender;
    CSxRecv receiver;
    int kind = kStreamStandard;
    bool hold = false, isSenderStalled = false;
    double amplitude = kAmplitude, networkTime = 0;
    int64_t position = 0;
    CChannelRows rows{2, 960};
    std::vector<double> heard;

private:
    platform::CSocket portHolder_;
};

}  // namespace aoip
