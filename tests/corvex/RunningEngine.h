#pragma once

#include <string>
#include <vector>

#include "nfprocbase/RunningHost.h"
#include "nftcp/client/NfTcpClient.h"
#include "platform/net/Socket.h"

// The engine's program on the simulated sound card.
class CRunningEngineTest : public CRunningHostTest {
protected:
    // The usual port of the web pages belongs to the engine that may run on this machine.
    CRunningEngineTest() { Configure(""); }
    void Configure(const std::string& lines) {
        EXPECT_TRUE(
            platform::WriteWholeFile(folder_ + "/" + name_ + " - CfgOpt.ini",
                                     "[Inst 1: settings]\nhttp_port=" + std::to_string(FindFreePort()) + "\n" + lines));
    }
    static int FindFreePort() {
        platform::CSocket socket;
        EXPECT_TRUE(socket.Open(platform::CSocket::Kind::Tcp) && socket.Bind({}));
        return socket.GetLocalAddress().port;
    }
    platform::CProcess& Run(std::vector<std::string> options = {}) {
        options.insert(options.begin(), {"run", "device=Simulated Audio"});  // never this machine's own sound card
        output_.clear();
        return Start(CORVEX_PROGRAM, std::move(options));
    }
    static void Stop(platform::CProcess& engine) {
        engine.Terminate(false);
        EXPECT_EQ(engine.Wait(kPatienceMs), 0);
    }
    bool AwaitOutput(platform::CProcess& engine, const std::string& text) {
        return Await([&] {
            std::string more;
            (void)engine.ReadOutput(more, 10);
            output_ += more;
            return Count(output_, text) > 0;
        });
    }
    // The port that the engine has printed last after this word.
    int GetPrintedPort(const std::string& word) const {
        return std::stoi(output_.substr(output_.rfind(word + ": port ") + word.size() + 7));
    }
    bool Connect(CNfTcpClient& client, platform::CProcess& engine, const std::string& word, const char* password = "") {
        EXPECT_TRUE(AwaitOutput(engine, "refresh=15\n")) << output_;
        client.Connect({.port = GetPrintedPort(word), .password = password, .forcedBandwidth = 1000000});
        return Await([&] { return !IsUnderWay(client.GetState()); }) && client.GetState() == NfTcpLinkState::Connected;
    }

    std::string output_;  // of the engine that was started last
};
