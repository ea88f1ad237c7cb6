#include <filesystem>
#include <optional>
#include <random>
#include <thread>

#include <gtest/gtest.h>

#include "nfcommonlib/logs/LogMgr.h"
#include "quayserve/FtpClient.h"
#include "quayserve/Quayserve.h"
#include "support/NoDescriptors.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

namespace quayserve {
namespace {

constexpr char kPassword[] = R"(a "b" \c>)";

class FtpServer : public CTempFolderTest, private CQuayserve_Callback {
protected:
    FtpServer() {
        EXPECT_TRUE(platform::MakeFolders("music/private") && platform::WriteWholeFile("music/private/p", "p") &&
                    platform::WriteWholeFile("secret", "secret"));
        server_.AddCallback(this);
    }
    ~FtpServer() override { server_.Stop(); }

    void Start() {
        config_.lines = {"",
                         "MaxConnections 2",
                         "LookupHosts Off",
                         "<User studio>",
                         "Password " + QuoteDirectiveArg(kPassword),
                         "Mount /a/music/ music",
                         "Allow / All",
                         "Deny /a/music/private All",
                         "</User>",
                         "<User open>",
                         "Mount / music",
                         "Allow / All",
                         "</User>"};
        platform::CSocket holder;  // keeps others off the port until the last moment
        ASSERT_TRUE(holder.Open(platform::CSocket::Kind::Tcp) && holder.Bind({}));
        port_ = holder.GetLocalAddress().port;
        config_.lines[0] = "BindPort " + std::to_string(port_);
        holder.Close();
        ASSERT_TRUE(server_.Start(config_)) << server_.GetError();
    }
    CFtpTestClient LogIn() const {
        CFtpTestClient client(port_);
        EXPECT_EQ(client.LogIn("studio", kPassword), 230);
        EXPECT_EQ(client.Say("CWD /a/music"), 250);
        return client;
    }
    std::string TakeNews() {
        const std::lock_guard guard(lock_);
        return std::exchange(news_, {});
    }

    CQuayserveConfig config_{.configFileName = "", .logFileName = "", .minimumFreeMiB = 0};
    CQuayserve server_;
    uint16_t port_ = 0;

private:
    bool OnFtpEvent(FtpEvent event, const std::string& path, const std::string& secondPath) override {
        const std::lock_guard guard(lock_);
        using enum FtpEvent;
        if (event == Uploaded || event == Renamed || event == Deleted) news_ += path + ">" + secondPath + ";";
        return !path.ends_with(".txt");
    }

    std::mutex lock_;
    std::string news_;
};

TEST_F(FtpServer, FilesGoUpAndDownAndTheOwnerHasASay) {
    Start();
    CFtpTestClient client = LogIn();
    const std::string song(300000, 's');
    EXPECT_EQ(client.Say("MKD Jazz"), 250);
    EXPECT_EQ(client.Put("STOR Jazz/a b.mp3", song + "wrong"), 226);
    EXPECT_EQ(client.Say("REST 300000"), 350);
    EXPECT_EQ(client.Put("STOR jazz/a b.mp3", "12"), 226);
    EXPECT_EQ(client.Put("APPE Jazz/a b.mp3", "34"), 226);
    TakeNews();
    EXPECT_EQ(client.Put("STOR notes.txt", "x"), 550);
    EXPECT_EQ(client.Say("RNFR Jazz/a b.mp3"), 350);
    EXPECT_EQ(client.Say("RNTO c.mp3"), 250);
    EXPECT_EQ(TakeNews(), "music/Jazz/a b.mp3>music/c.mp3;");
    EXPECT_TRUE(client.Get("RETR c.mp3") == song + "1234");
    EXPECT_EQ(client.Say("REST 300001"), 350);
    EXPECT_EQ(client.Get("RETR c.mp3"), "234");
    EXPECT_EQ(client.Say("DELE Jazz"), 550);
    EXPECT_EQ(TakeNews(), "");
    // The owner let go of these files for changes that have failed.
    EXPECT_EQ(client.Say("STOR c.mp3"), 150);
    EXPECT_EQ(client.ReadReply(), 425);
    EXPECT_EQ(client.Say("RNFR c.mp3"), 350);
    EXPECT_EQ(client.Say("RNTO missing/c.mp3"), 553);
    EXPECT_EQ(TakeNews(), "music/c.mp3>;music/c.mp3>music/c.mp3;");
    EXPECT_EQ(client.Say("RMD Jazz"), 250);
    for (const char* all : {"NLST", "NLST *.*"}) EXPECT_EQ(client.Get(all), "c.mp3\r\nprivate/\r\n");
    EXPECT_NE(client.Get("LIST -la").find(" 300004 "), std::string::npos);
    for (const char* unknown : {"EPSV", "AUTH TLS", "OPTS UTF8 ON"}) EXPECT_EQ(client.Say(unknown), 500);
    EXPECT_EQ(client.Say("DELE c.mp3"), 250);
    EXPECT_EQ(TakeNews(), "music/c.mp3>;");
    EXPECT_EQ(client.Say("SIZE c.mp3"), 550);
}

TEST_F(FtpServer, NamesComeBackAsTheyWereSent) {
    Start();
    CFtpTestClient client = LogIn();
    const std::string latin = "S\xC3\xB6ng", cyrillic = "\xD0\xAF";
    EXPECT_EQ(client.Say("MKD " + cyrillic), 250);
    EXPECT_EQ(client.Put("STOR " + cyrillic + "/" + latin, "x"), 226);
    EXPECT_TRUE(TakeNews().ends_with("/S\xF6ng>;"));
    EXPECT_EQ(client.Get("NLST " + cyrillic), latin + "\r\n");
    EXPECT_NE(client.Get("NLST").find(cyrillic + "/"), std::string::npos);
    EXPECT_TRUE(std::filesystem::exists(folder_ + "/music/" + cyrillic + "/" + latin));
}

TEST_F(FtpServer, NothingLeadsOutOfTheServedFolders) {
    std::filesystem::create_symlink("../secret", folder_ + "/music/link");
    std::filesystem::create_symlink("../new", folder_ + "/music/dangling");
    std::filesystem::create_directory_symlink("..", folder_ + "/music/up");
    Start();
    CFtpTestClient client = LogIn();
    const std::string paths[] = {"../secret",
                                 "..\\secret",
                                 "../../../../secret",
                                 "link",
                                 "LINK",
                                 "up/secret",
                                 "dangling",
                                 "up/new",
                                 folder_ + "/secret",
                                 "d:/../../secret",
                                 "private/p",
                                 "PRIVATE/./p",
                                 "x/../private//p"};
    for (const std::string& path : paths) {
        EXPECT_EQ(client.Get("RETR " + path)[0], '5') << path;
        EXPECT_GE(client.Put("STOR " + path, "x"), 500) << path;
        EXPECT_GE(client.Say("DELE " + path), 500) << path;
    }
    EXPECT_EQ(client.Get("NLST up"), "550");
    EXPECT_GE(client.Say("RMD /a/music"), 500);
    EXPECT_EQ(client.Say(std::string("DELE ..\0/secret", 15)), 550) << "the line ends at the zero";
    EXPECT_EQ(platform::ReadWholeFile("secret"), "secret");
    EXPECT_FALSE(platform::FileExists("new"));
}

TEST_F(FtpServer, OnlyThoseWhoMayGetIn) {
    config_.checksWhitelist = true;
    server_.GetWhitelist().SetEntries({IpWhitelistEntryFromText("10.0.0.1")});
    Start();
    CFtpTestClient stranger(port_, CFtpTestClient::kLocalhost + 1);
    EXPECT_NE(stranger.GetReply().find("Access Denied"), std::string::npos);
    EXPECT_EQ(stranger.Say("NOOP"), 0);

    CFtpTestClient guest(port_);
    EXPECT_EQ(guest.Say("RETR /a/music/private/p"), 530);
    std::vector<CFtpTestClient> silent;  // these make room
    for (int i = 0; i < 20; ++i) EXPECT_EQ(silent.emplace_back(port_).GetReply().substr(0, 3), "220");
    EXPECT_EQ(guest.LogIn("open", ""), 530);
    EXPECT_EQ(guest.LogIn("STUDIO", kPassword), 530);
    CFtpTestClient first = LogIn(), second = LogIn();
    EXPECT_EQ(guest.LogIn("studio", kPassword), 421);
    second.Say("QUIT");
    LogIn();
}

TEST_F(FtpServer, TheOperatorLearnsWhoGuessesPasswordsButNotTheGuess) {
    CLogMgrConfig logs{.folder = folder_};
    logs.logs.push_back({.name = "Event"});
    CLogMgr log;
    log.Configure(logs);
    SetGlobalLogMgr(&log);
    Start();
    EXPECT_EQ(CFtpTestClient(port_, CFtpTestClient::kLocalhost + 1).LogIn("studio", "sesame"), 530);
    server_.Stop();
    SetGlobalLogMgr(nullptr);
    log.Shutdown();
    std::string text;
    for (const auto& file : platform::ListFolder("Event logs")) {
        text += platform::ReadWholeFile("Event logs/" + file.name).value_or("");
    }
    EXPECT_NE(text.find("FTP: 127.0.0.2 refused"), std::string::npos) << text;
    EXPECT_EQ(text.find("sesame"), std::string::npos) << text;
}

TEST_F(FtpServer, DataComesFromTheClientAlone) {
    Start();
    CFtpTestClient client = LogIn();
    EXPECT_EQ(client.Say("PORT 127,0,0,2,200,1"), 501);
    const uint16_t port = client.Passive();
    platform::CSocket thief = CFtpTestClient::Connect(port, CFtpTestClient::kLocalhost + 1);
    platform::CSocket own = CFtpTestClient::Connect(port);
    EXPECT_EQ(client.Say("NLST"), 150);
    EXPECT_EQ(CFtpTestClient::ReceiveAll(own), "private/\r\n");
    EXPECT_EQ(CFtpTestClient::ReceiveAll(thief), "");
}

TEST_F(FtpServer, ADataConnectionWaitsForAFreeDescriptor) {
    Start();
    CFtpTestClient client = LogIn();
    const uint16_t port = client.Passive();
    ASSERT_EQ(client.Say("STOR a"), 150);
    platform::CSocket data;
    ASSERT_TRUE(data.Open(platform::CSocket::Kind::Tcp));
    std::optional<CNoDescriptors> noDescriptors(std::in_place);
    EXPECT_TRUE(data.Connect({CFtpTestClient::kLocalhost, port}));
    platform::SleepMs(300);
    noDescriptors.reset();
    CFtpTestClient::Send(data, "song");
    data.Close();
    EXPECT_EQ(client.ReadReply(), 226);
}

TEST_F(FtpServer, AFullDiskRefusesBeforeItTouchesTheOldFile) {
    config_.minimumFreeMiB = uint64_t{1} << 40;
    ASSERT_TRUE(platform::WriteWholeFile("music/a", "old"));
    Start();
    EXPECT_EQ(LogIn().Put("STOR a", "new"), 550);
    EXPECT_EQ(platform::ReadWholeFile("music/a"), "old");
}

TEST_F(FtpServer, AnUploadThatNeverBeganLeavesTheSecondTryAlone) {
    Start();
    CFtpTestClient first = LogIn();
    first.Passive();
    ASSERT_EQ(first.Say("STOR a"), 150);
    EXPECT_FALSE(platform::FileExists("music/a"));
    EXPECT_EQ(LogIn().Put("STOR a", "song"), 226);
    server_.Stop();  // ends the first one's wait for its data connection
    EXPECT_EQ(platform::ReadWholeFile("music/a"), "song");
}

TEST_F(FtpServer, AStopEndsAStalledUploadWhichIsNoUpload) {
    Start();
    CFtpTestClient client = LogIn();
    platform::CSocket data = CFtpTestClient::Connect(client.Passive());
    ASSERT_EQ(client.Say("STOR a"), 150);
    CFtpTestClient::Send(data, "half");
    ASSERT_TRUE(WaitUntil([] { return platform::ReadWholeFile("music/a") == "half"; })) << "else it never began";
    server_.Stop();
    EXPECT_EQ(TakeNews(), "");
}

TEST_F(FtpServer, AbortEndsATransferAtOnceAndHalfAFileIsNoUpload) {
    ASSERT_TRUE(platform::WriteWholeFile("music/long", std::string(32 << 20, 'x')));  // more than sockets hold
    Start();
    CFtpTestClient client = LogIn();
    for (const char* const command : {"RETR long", "STOR half"}) {
        const platform::CSocket data = CFtpTestClient::Connect(client.Passive());
        ASSERT_EQ(client.Say(command), 150);
        client.SendAbort();
        EXPECT_EQ(client.ReadReply(), 426) << command;
        EXPECT_EQ(client.ReadReply(), 226) << command;
    }
    {
        std::filesystem::resize_file(platform::NativePath("music/long"),
                                     uintmax_t{1} << 40);  // sparse: nobody waits for its end
        platform::CSocket data = CFtpTestClient::Connect(client.Passive());
        ASSERT_EQ(client.Say("RETR long"), 150);
        const std::jthread reader([&data] {
            std::vector<uint8_t> piece(1 << 16);
            while (data.Receive(piece) > 0) continue;
        });
        client.SendAbort();
        EXPECT_EQ(client.ReadReply(), 426) << "while the client keeps on reading";
        EXPECT_EQ(client.ReadReply(), 226);
    }
    platform::CSocket data = CFtpTestClient::Connect(client.Passive());
    ASSERT_EQ(client.Say("STOR half"), 150);
    client.SendLine("ABOR");
    data.Close();
    EXPECT_EQ(client.ReadReply(), 426);
    {
        CFtpTestClient killed = LogIn();
        data = CFtpTestClient::Connect(killed.Passive());
        ASSERT_EQ(killed.Say("STOR half"), 150);
    }
    data.Close();
    EXPECT_TRUE(WaitUntil([&] { return CFtpTestClient(port_).LogIn("studio", kPassword) == 230; }));
    EXPECT_EQ(TakeNews(), "");
}

TEST_F(FtpServer, AnswersAnyNonsense) {
    Start();
    CFtpTestClient client = LogIn();
    const char* const commands[] = {"CWD", "SIZE", "MDTM", "DELE", "RNFR", "RNTO", "MKD",
                                    "RMD", "REST", "PORT", "STAT", "TYPE", "X"};
    const std::string pieces[] = {"/",
                                  "..",
                                  "\\",
                                  "a",
                                  "music",
                                  "*",
                                  "?",
                                  " ",
                                  "%s%n",
                                  "\xFF\xF4",
                                  "\"",
                                  ",",
                                  "-",
                                  "d:",
                                  "99999999999999999999",
                                  "20260101120000 ",
                                  std::string(300, 'x')};
    std::minstd_rand random(7);
    for (int i = 0; i < 3000; ++i) {
        std::string line = commands[random() % std::size(commands)] + std::string(" ");
        for (auto count = random() % 6; count > 0; --count) line += pieces[random() % std::size(pieces)];
        ASSERT_NE(client.Say(line), 0) << line;
    }
    EXPECT_EQ(platform::ReadWholeFile("secret"), "secret");
}

TEST(FtpDirectives, MistakesAreToldWithTheirLine) {
    const std::vector<std::string> cases[] = {{"", "BindPort 65536"},   {"# x", "Mount / a"},
                                              {"<User a>", "<User b>"}, {"<User a>", "Allow / Fly"},
                                              {"", "Unknown 1"},        {"", "PasvPort 9 x"}};
    for (const auto& lines : cases) {
        std::string log;
        EXPECT_FALSE(ParseDirectives(lines, [&](const std::string& text) { log += text; })) << lines[1];
        EXPECT_NE(log.find("line 2"), std::string::npos) << log;
    }
}

}  // namespace
}  // namespace quayserve
