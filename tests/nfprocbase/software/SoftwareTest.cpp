#include <gmock/gmock.h>

#include "newframeworklib/tree/NfParameterTable.h"
#include "nfprocbase/UpkeepBench.h"
#include "nfprocbase/software/NfPbDevUpload.h"
#include "nfprocbase/software/NfPbFirmwareUpdater.h"
#include "nfprocbase/software/NfPbRemoteUpdater.h"
#include "nftcpweb/WebTools.h"
#include "support/SignedFiles.h"

using testing::HasSubstr;

namespace {

class Software : public CUpkeepTest {
protected:
    Software() {
        platform::SetSystemControl({.installUpdate = [this](const auto&, const auto&) { return ++installs > 1; },
                                    .replaceProgram = [this](const auto&) { return ++installs > 0; }});
    }
    ~Software() override {
        server.Shutdown();
        updater.Stop();
        platform::SetTickOffsetForTest(0);
    }

    const std::string keyPath = folder_ + "/key";
    const CSigner signer{keyPath};
    // Leaves a trace when it runs.
    const std::string script = "#!/bin/sh\ntouch '" + folder_ + "/has_run'\nexit\n";
    std::atomic<int> installs{0};
    CNfPbRemoteUpdater updater{host.process, server, calls};
};

TEST_F(Software, OnlyAnAdministratorsSignedPackageForThisProductIsInstalled) {
    const CNfParameter* const running = updater.Init(tree, {.keyPath = keyPath});
    StartServer();
    const std::string package = signer.Sign(update::Pack(CSigner::Read(UPDATER_PROGRAM), "deb"));
    std::string otherProduct = CSigner::Read(UPDATER_PROGRAM);
    SearchReplace(otherProduct, "=Corvex Updater", "=Tomtit Updater");
    const struct {
        const char* password;
        std::string file;
        const char* status;
    } cases[] = {{"guest", package, "Access denied"},
                 {"abc", script, "Signature invalid"},
                 {"abc", signer.Sign(script), "File Invalid (Code 4)"},
                 {"abc", CSigner::SignAsStranger(script), "Signature invalid"},
                 {"abc", signer.Sign(otherProduct), "File Invalid (Code 6 - Wrong Product)"},
                 {"abc", CSigner::ChangeAByte(package), "Signature invalid"},
                 {"abc", package, "Update failed"}};  // the first that is installed fails here
    for (const auto& step : cases) {
        EXPECT_EQ(installs, 0);
        CUpkeepClient client;
        ASSERT_TRUE(client.LogIn(server.GetPort(), step.password));
        client.Send(kNfTcpUpdateFileKind, step.file);
        ASSERT_TRUE(WaitUntil([&] { return TitleOf("update_status") == step.status; })) << TitleOf("update_status");
        EXPECT_FALSE(platform::FileExists("has_run") || platform::FileExists("update/received.pak"));
        EXPECT_EQ(running->GetValue() + restarts, 0);
    }
    CUpkeepClient client;
    ASSERT_TRUE(client.LogIn(server.GetPort(), "abc"));
    client.Send(kNfTcpUpdateFileKind, package);
    EXPECT_TRUE(WaitUntil([&] { return restarts == 1; }));
    EXPECT_EQ(running->GetValue(), 1);
}

TEST_F(Software, AWatchdogThatTakesTheUpdateStillFindsThePackage) {
    CNfPbUpkeepCalls supervised = calls;
    supervised.handUpdateToWatchdog = [] { return true; };
    CNfPbRemoteUpdater handingOver(host.process, server, supervised);
    handingOver.Init(tree, {.keyPath = keyPath});
    StartServer();
    CUpkeepClient client;
    ASSERT_TRUE(client.LogIn(server.GetPort(), "abc"));
    client.Send(kNfTcpUpdateFileKind, signer.Sign(update::Pack(CSigner::Read(UPDATER_PROGRAM), "deb")));
    EXPECT_TRUE(WaitUntil([&] { return restarts == 1; }));
    server.Shutdown();
    handingOver.Stop();
    EXPECT_TRUE(installs == 0 && platform::FileExists("update/received.pak"));
}

// Here apt knows newer libraries and cannot fetch them, and either program would ask about an edited settings file.
TEST_F(Software, AnUpdateThatNeedsNothingNewIsInstalledOfflineAndAsksNothing) {
    const auto place = [this](const std::string& name, const std::string& content) {
        std::string error;
        EXPECT_TRUE(update::StoreIfSigned(signer.Sign(content), keyPath, folder_ + "/" + name, error)) << error;
    };
    place("apt-get",
          "#!/bin/sh\ncase \"$*\" in check*) exit \"$APT_CHECK\";; "
          "*Options::=--force-confdef*Options::=--force-confold*SourceList=/dev/null*) exit 0;; esac\nexit 100\n");
    place("dpkg",
          "#!/bin/sh\ncase \"$*\" in *--force-confdef*--force-confold*) exit 0;; esac\n: >\"$0.asks\"\nexit 1\n");
    place("package", update::Pack(CSigner::Read(UPDATER_PROGRAM), "deb"));
    for (const char* const aptCheck : {"0", "1"}) {  // sound, or so broken that only dpkg can help
        platform::CProcess package;
        ASSERT_TRUE(package.Start(
            {.arguments = {folder_ + "/package", "/S"},
             .environment = {"PATH=" + folder_ + ":" + std::getenv("PATH"), std::string("APT_CHECK=") + aptCheck}}));
        EXPECT_EQ(package.Wait(), 0) << aptCheck;
    }
    EXPECT_FALSE(platform::FileExists("dpkg.asks"));
}

TEST_F(Software, UploadPageWantsPasswordSignatureAndTheSameIdentity) {
    CNfPbDevUpload page(host.process, {calls.restart, keyPath, UPLOADED_PROGRAM});
    CNfHttp http;
    ASSERT_TRUE(http.Init({.port = 0, .getAdminPassword = [] { return "abc"; }}));
    CNfHttpRegistration registration;
    registration.Enter(&http, page);
    const auto post = [&](const std::string& headers, const std::string& file) {
        const std::string body =
            "--b0undary\r\nContent-Disposition: form-data; name=\"f\"\r\n\r\n" + file + "\r\n--b0undary--\r\n";
        return Exchange(http.GetPort(), "POST /dev_upload HTTP/1.1\r\nHost: 127.0.0.1\r\n" + headers +
                                            "Content-Type: multipart/form-data; boundary=b0undary\r\nContent-Length: " +
                                            std::to_string(body.size()) + "\r\n\r\n" + body);
    };
    const std::string login = "Authorization: Basic OmFiYw==\r\n",
                      program = signer.Sign(CSigner::Read(UPLOADED_PROGRAM));
    EXPECT_EQ(::Get(http.GetPort(), "/dev_upload").status, 400);
    EXPECT_EQ(post("Authorization: Basic OmFiZA==\r\n", signer.Sign(script)).status, 403);
    EXPECT_EQ(post(login + "Origin: http://elsewhere\r\n", signer.Sign(script)).status, 403);
    EXPECT_THAT(post(login, script).body, HasSubstr("Signature invalid"));
    EXPECT_THAT(post(login, signer.Sign(script)).body, HasSubstr("Wrong File (Code 1)"));
    EXPECT_EQ(post(login, program).status, 412);
    EXPECT_FALSE(platform::FileExists("has_run") || installs > 0 || restarts > 0);

    host.setup.identityName = "Test Host";
    EXPECT_EQ(post(login, program).body, "Dev upload OK, Corvex App x64 3.30.73 -> 4.0");
    EXPECT_TRUE(installs == 1 && restarts == 1 && platform::ListFolder("update").empty());
}

TEST_F(Software, FirmwareReportsStayInsideTheirFields) {
    const auto status = NfMakeParameter(NfLabel("update_status", ""));
    const std::string name = UniqueName("firmware");
    CNfPbRemoteUpdater_Firmware firmware(*status, name);
    CSharedMemory block(1024, SharedKind::Open, name.c_str());
    uint8_t* const record = block.Lock();
    ASSERT_TRUE(record);
    std::fill(record + 8, record + 1024, 'x');
    record[4] = 3;
    record[108] = '%';
    block.Unlock();
    EXPECT_FALSE(firmware.Poll());
    EXPECT_THAT(status->GetTitle().first.Variants, testing::ElementsAre(std::string(48, 'x'), std::string(32, 'x'),
                                                                        std::string(20, 'x'), "%%xxxxxxxxxxx"));
    EXPECT_EQ(status->GetColour(), 0xFFA0A0U);
    platform::SetTickOffsetForTest(7000);
    EXPECT_TRUE(firmware.Poll());
}

}  // namespace
