#include <gtest/gtest.h>

#include "RawPeer.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/LogMgrInstance.h"
#include "nfcommonlib/net/IpWhitelist.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace {

constexpr int kBasePort = 43270;

class TcpConsole : public testing::Test {
protected:
    TcpConsole() {
        settings.name = "Test";
        settings.basePort = kBasePort;
        console.Start(settings);
    }
    std::string BannerEnd() const { return "TcpConsole (" + std::to_string(settings.basePort) + "): Test\r\n"; }

    CTcpConsoleSettings settings;
    CTcpConsole console;
};

TEST_F(TcpConsole, ShowsWhatHappenedBeforeAndThenWhatComes) {
    console.Write("a\nb\r");
    CRawPeer first(console.GetPort());
    const std::string line = std::string(79, '-') + "\r\n";
    const std::string expected = line + "nfcommonlib_tests " + BannerEnd() + line + "a\r\nb";
    EXPECT_EQ(first.Receive(expected.size()), expected);
    for (int i = 0; i < 500; ++i) first.Send("typed text");  // doesn't matter
    console.Printf("%i", 42);
    EXPECT_EQ(first.Receive(2), "42");

    std::string written;
    for (int i = 0; i < 40; ++i) {
        const std::string block = std::to_string(100 + i) + std::string(997, '.');
        console.Write(block);
        written += block;
        EXPECT_EQ(first.Receive(block.size()), block);
    }
    CRawPeer late(console.GetPort());
    EXPECT_EQ(late.Receive(32768), written.substr(written.size() - 32768));
    EXPECT_EQ(console.GetBackBuffer(), written.substr(written.size() - 32768));
}

TEST_F(TcpConsole, RefusesAddressesThatAreNotListed) {
    CRawPeer foreign(console.GetPort(), kForeign);
    EXPECT_EQ(foreign.Receive(), std::string_view("Unauthorized connection, not on whitelist.\r\n", 45));
    GetIpWhitelist().SetEntries({IpWhitelistEntryFromText("127.0.0.2")});
    CRawPeer listed(console.GetPort(), kForeign);
    EXPECT_EQ(listed.Receive(10), std::string(10, '-'));
    GetIpWhitelist().SetEntries({});
}

TEST_F(TcpConsole, TakesTheNextFreePortAndIsListed) {
    CTcpConsole second;
    CTcpConsoleSettings other;
    other.nameFromPath = "/usr/lib/Agent.so";
    other.basePort = settings.basePort;
    second.Start(other);
    EXPECT_GT(other.basePort, settings.basePort);
    RegisterExternalTcpConsole("External", 3230);
    std::string list;
    for (const TcpConsoleEntry& entry : GetTcpConsoleList()) {
        list += entry.title + (entry.port == (entry.console ? entry.console->GetPort() : 3230) ? ";" : "?");
    }
    EXPECT_EQ(list, "Test;Agent;External;");
    UnregisterExternalTcpConsole(3230);
    EXPECT_TRUE(FlushAllConsoles());
    second.Close();
    console.Close();
    EXPECT_FALSE(FlushAllConsoles());
    EXPECT_TRUE(GetTcpConsoleList().empty());
    console.Write("nobody hears this");
}

TEST(TcpConsoleGlobal, ShowsDebugPrints) {
    CTcpConsoleGlobal global;
    global.Start(kBasePort, "Global");
    ASSERT_TRUE(global.IsRunning());
    CRawPeer peer(GetTcpConsoleList().front().port);
    DebugPrintf("printed %s\n", "text");
    const std::string end = "printed text\r\n";
    EXPECT_TRUE(peer.ReceiveUntil(end).ends_with(end));
    SetDebugPrintCallback(nullptr);
}

TEST(TcpConsoleLogs, EchoWhatIsLogged) {
    CLogMgrConfig config;
    config.logs.resize(2);
    config.logs[0].name = "Startup";
    config.logs[1].name = "Event";
    CLogMgr manager;
    manager.Configure(config);
    manager.StartEchoConsoles(kBasePort);
    const std::vector<TcpConsoleEntry> consoles = GetTcpConsoleList();
    ASSERT_EQ(consoles.size(), 2u);
    EXPECT_EQ(consoles[0].title, "Event (log echo)");
    CRawPeer peer(consoles[0].port);
    manager.GetInstance("Event")->Logf(kLogError, "first\nsecond");
    manager.GetInstance("Startup")->Logf(kLogInfo, "elsewhere");
    const std::string end = "EROR first\r\n                  second\r\n";
    const std::string text = peer.ReceiveUntil(end);
    EXPECT_TRUE(text.ends_with(end)) << text;
    EXPECT_EQ(text.find('\0'), std::string::npos);
}

}  // namespace
