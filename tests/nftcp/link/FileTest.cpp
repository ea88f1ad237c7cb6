#include <deque>

#include <gmock/gmock.h>

#include "LinkTools.h"

using testing::ElementsAre;

namespace {

// Sender and receiver on one link that hands every package back.
class RemoteFile : public CTempFolderTest, public CNfTcpClientInterface, public CNfTcpFile_Callback {
protected:
    RemoteFile() {
        handlers_.Add(&sender_);
        handlers_.Add(&receiver_);
        callbacks_.AddCallback(this);
    }

    // False when a handler ends the link.
    bool Run(const std::function<CPackage(CPackage)>& onTheWay = [](CPackage package) { return package; }) {
        for (std::string text; !wire_.empty(); wire_.pop_front()) {
            if (handlers_.Offer(*this, onTheWay(wire_.front()), text) == CNfTcpPackageHandlerList::Result::Failed) {
                return false;
            }
        }
        return true;
    }
    void Send(CNfTcpOutgoingFile file) {
        file.callback = this;
        std::string error;
        ASSERT_TRUE(SendFile(std::move(file), error)) << error;
    }
    static CNfTcpOutgoingFile InMemory(size_t bytes) {
        CNfTcpOutgoingFile file;
        file.data.assign(bytes, 7);
        return file;
    }

    bool SendFile(CNfTcpOutgoingFile file, std::string& error) override { return sender_.SendFile(file, error); }
    bool SendPackage(CPackage package) override { return wire_.emplace_back(package), true; }
    int GetLinkRate() const override { return 30000; }
    void AddPackageHandler(CNfTcpPackageHandler*) override {}
    void RemovePackageHandler(CNfTcpPackageHandler*) override {}
    void AddFileCallback(CNfTcpFile_Callback*) override {}
    void RemoveFileCallback(CNfTcpFile_Callback*) override {}
    int GetRoundTripMs() const override { return 0; }
    int GetAccessLevel() const override { return 0; }

    bool WantsFile(const CNfTcpIncomingFile& file) override { return file.totalBytes <= 50000; }
    bool OnFileReceived(CNfTcpIncomingFile& file, NfTcpFileStatus status) override {
        received.push_back(kStatusNames[static_cast<int>(status)] + std::to_string(file.data.size()));
        return true;
    }
    bool OnSendProgress(const CNfTcpOutgoingFile&, NfTcpFileStatus status) override {
        sendStatus = status;
        return true;
    }

    std::vector<std::string> received;
    std::optional<NfTcpFileStatus> sendStatus;

private:
    static constexpr const char* kStatusNames[] = {"failed ", "complete ", ""};
    std::deque<CPackage> wire_;
    CNfTcpPackageHandlerList handlers_;
    CNfTcpFileCallbackManager callbacks_;
    CNfTcpFileSend sender_{*this};
    CNfTcpFileRecv receiver_{callbacks_};
};

TEST_F(RemoteFile, GoesBlockByBlock) {
    Send(InMemory(40000));
    ASSERT_TRUE(Run());
    EXPECT_THAT(received, ElementsAre("15000", "30000", "complete 40000"));
    EXPECT_EQ(sendStatus, NfTcpFileStatus::Complete);
}

TEST_F(RemoteFile, FromDiskEvenWhenEmpty) {
    CNfTcpOutgoingFile file;
    file.source = CNfTcpOutgoingFile::Source::Disk;
    file.path = "file";
    std::string error;
    EXPECT_FALSE(SendFile(file, error));
    EXPECT_EQ(error, "Unable to open file");
    for (const char* const content : {"", "abc"}) {
        ASSERT_TRUE(platform::WriteWholeFile("file", content));
        Send(file);
        ASSERT_TRUE(Run());
    }
    EXPECT_THAT(received, ElementsAre("complete 0", "complete 3"));
}

TEST_F(RemoteFile, DamageIsReportedAndTheLinkStays) {
    Send(InMemory(100));
    EXPECT_TRUE(Run([](CPackage package) {
        Bytes payload(package.GetPayload().begin(), package.GetPayload().end());
        if (package.type == eNfTcp_FileData) ++payload.back();
        return CPackage(package.type, payload);
    }));
    EXPECT_THAT(received, ElementsAre("failed 100"));
}

TEST_F(RemoteFile, OneThatNobodyWantsEndsTheLink) {
    Send(InMemory(50001));
    EXPECT_FALSE(Run());
    EXPECT_THAT(received, testing::IsEmpty());
}

TEST(RemoteFileBlocks, FollowRateAndRoundTrip) {
    constexpr int kFast = 100'000'000;
    const int kCases[][3] = {{6000, 0, 4096},    {30000, 0, 15000},    {kFast, 20, 16384},   {kFast, 41, 32768},
                             {kFast, 42, 65536}, {kFast, 167, 131072}, {kFast, 168, 262144}, {kFast, 9000, 262144}};
    for (const auto& [rate, roundTripMs, bytes] : kCases) {
        EXPECT_EQ(CNfTcpFileSend::GetBlockBytes(rate, roundTripMs), bytes) << rate << " " << roundTripMs;
    }
}

}  // namespace
