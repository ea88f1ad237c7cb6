#include <gmock/gmock.h>

#include "newframeworklib/holdings/NfFileTransfer.h"
#include "nfguipages/fixture/MainWindowBench.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"

namespace nfgui {
namespace {

using testing::ElementsAre;

class GuiFiles : public CMainWindowBench {
protected:
    GuiFiles() {
        EXPECT_TRUE(platform::MakeFolders(folder));
        params.homeFolder = folder;
    }
    ~GuiFiles() override { EXPECT_TRUE(platform::RemoveFolderTree(folder)); }

    void PickFile(const std::string& name) {
        AnswerBox(kKeyReturn, [this, name] {
            HitKey('A', kControlBit);
            Type(folder + name);
        });
    }

    const std::string folder =
        platform::TempFolder() + "/corvex-gui-files-" + std::to_string(platform::CurrentProcessId()) + "/";
};

TEST_F(GuiFiles, SendsTheChosenFileWithinItsLimit) {
    Open();
    ASSERT_TRUE(platform::WriteWholeFile(folder + "fits.txt", "a\r\n" + std::string(1021, 'b')));
    ASSERT_TRUE(platform::WriteWholeFile(folder + "long.txt", std::string(1025, 'b')));
    const CNfFileTransferDescriptor request = {.title = MakeTitle("Upload"), .kb = 1};
    CNfFileTransferJob job;

    PickFile("fits.txt");
    ASSERT_TRUE(Parts().files.OnFileToSend(request, job));
    EXPECT_EQ(job.fileName, "fits.txt");
    EXPECT_EQ(job.data.size(), 1023U);

    PickFile("long.txt");
    desktop.After(500, [this] { AnswerBox(kKeyReturn); });
    EXPECT_FALSE(Parts().files.OnFileToSend(request, job));
    EXPECT_THAT(questions, ElementsAre("Upload", "Upload", "Unable to send file"));
}

TEST_F(GuiFiles, NeverOpensOrPlacesAFileAsTheEngineSays) {
    Open();
    const CNfFileTransferDescriptor request = {.title = MakeTitle("Download")};
    CNfFileTransferJob job = {.fileName = "..\\..\\start.desktop", .action = "open", .data = {'a', '\n'}};
    PickFile("kept.txt");
    Parts().files.OnFileReceived(request, job);
    EXPECT_EQ(platform::ReadWholeFile(folder + "kept.txt"), "a\r\n");

    job.fileName = "../notes.txt";
    AnswerBox(kKeyEscape);
    Parts().files.OnFileReceived(request, job);
    EXPECT_THAT(questions, ElementsAre("Download", "File received"));
    EXPECT_FALSE(platform::FileExists(folder + "notes.txt") || platform::FileExists(folder + "received/notes.txt"));
}

TEST_F(GuiFiles, TheEnginesExtensionLeadsIntoNoOtherFolder) {
    Open();
    ASSERT_TRUE(platform::MakeFolders(folder + "logs.old"));
    PickFile("logs");
    Parts().files.OnFileReceived({.title = MakeTitle("Download"), .extension = "old/start"}, {.data = {'a'}});
    EXPECT_TRUE(platform::ListFolder(folder + "logs.old").empty());
    EXPECT_EQ(platform::ListFolder(folder).size(), 2U);
}

TEST_F(GuiFiles, KeepsLocalCopiesBelowTheirFolder) {
    params.localCopiesFolder = folder + "copies/";
    Mirror([](CNfBuilder& builder) { builder.GetProductInfo().hostName = "../.."; });
    Open();
    Parts().files.KeepLocalPresetCopy(*client.FindCoreDescriptor(0, 1), "../../Jazz?");

    std::string path = params.localCopiesFolder;
    for (int depth = 0; depth < 3; ++depth) {
        const std::vector<platform::FileInfo> entries = platform::ListFolder(path);
        ASSERT_EQ(entries.size(), 1U) << path;
        path += "/" + entries.front().name;
    }
    EXPECT_THAT(path, testing::EndsWith(".amx"));
    EXPECT_THAT(platform::ReadWholeFile(path).value_or(""), testing::HasSubstr("loudness=50"));
}

TEST_F(GuiFiles, ExportsTheSettingsAndLeavesTheirFileToTheOwner) {
    settings.ConstructFromPath((folder + "gui.ini").c_str());
    Open();
    main->SaveGuiSettings();
    Parts().files.ExportGuiSettings(folder + "backup");
    EXPECT_THAT(events, ElementsAre(Event::SaveSettings));
    EXPECT_THAT(platform::ReadWholeFile(folder + "backup/gui.ini").value_or(""), testing::HasSubstr("MainWindowState"));
    EXPECT_FALSE(platform::FileExists(folder + "gui.ini"));
}

}  // namespace
}  // namespace nfgui
