#include <filesystem>

#include <gmock/gmock.h>

#include "newframeworklib/settings/NfSavedValue.h"
#include "nfcommonlib/archive/ZipReader.h"
#include "nfcommonlib/archive/ZipWriter.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/UpkeepBench.h"
#include "nfprocbase/backup/FileExchange.h"
#include "nfprocbase/backup/NfPbAutoBackup.h"
#include "nfprocbase/backup/NfPbDownloadLogs.h"
#include "nfprocbase/backup/NfPbRemoteBackup.h"
#include "nfprocbase/backup/NfPbUserSaveConfig.h"

using testing::HasSubstr;
using testing::Not;

namespace {

constexpr char kSettings[] = "Corvex - Processing.ini", kAccess[] = "Corvex - custom_http_access.txt";

std::string Zip(const BackupFiles& files) {
    const ZipHandle zip = ZipWriterOpen(ZipMemory{4096});
    for (const BackupFile& file : files) {
        EXPECT_EQ(ZipWriterAdd(zip, file.name, std::as_bytes(std::span(file.content))), ZipResult::Ok) << file.name;
    }
    std::span<const uint8_t> bytes;
    EXPECT_EQ(ZipWriterGetMemory(zip, bytes), ZipResult::Ok);
    return {bytes.begin(), bytes.end()};
}

BackupFiles Unzip(const std::string& archive) {
    std::string error;
    return UnpackBackup(archive, "Corvex", error).value();
}

class Backup : public CUpkeepTest {
protected:
    Backup() { SetUpStation("old", "sesame"); }
    ~Backup() override {
        server.Shutdown();
        backup.Stop();
        tree.Destroy();
    }

    void SetUpStation(const std::string& word, const std::string& password) {
        Write(kSettings, "[Sys]\nname=" + word + "\nsecurity_password=" + NfProtectPassword(password).value() + "\n");
        Write("presets/Mine.amx", word);
        Write(kAccess, word);
    }
    static std::string DescribeStation() {
        return ReadProfileString(kSettings, "Sys", "name", "") + " " + Read("presets/Mine.amx") + " " + Read(kAccess) +
               " " + NfReadSavedPassword(ReadProfileString(kSettings, "Sys", "security_password", "")).value();
    }
    std::string ListAll(const std::string& folder = "./") {
        std::string text;
        for (const platform::FileInfo& file : platform::ListFolder(folder)) {
            text += file.isFolder ? ListAll(folder + file.name + "/") : file.name + Read(folder + file.name);
        }
        return text;
    }

    CNfPbRemoteBackup backup{host.process, server, calls};
    CNfPbBackupStore& store = backup.GetStore();
    CNfPbUserSaveConfig userSave{host.process, backup};
};

TEST_F(Backup, BringsEverythingBackAndPasswordsOnlyWithTheirPhrase) {
    const struct {
        const char *atBackup, *atRestore, *password, *remark;
    } cases[] = {{"", "", "changed", ""},
                 {"phrase", "", "changed", "Passwords not restored: no pass phrase"},
                 {"phrase", "wrong", "changed", "Passwords not restored: wrong pass phrase"},
                 {"phrase", "phrase", "se same%", ""}};
    for (const auto& [atBackup, atRestore, password, remark] : cases) {
        SetUpStation("old", "se same%");
        const std::string archive = store.CreateBackup("", atBackup).value();
        for (const BackupFile& file : Unzip(archive)) {
            EXPECT_THAT(file.content, Not(testing::AnyOf(HasSubstr("same"), HasSubstr("security_password"))));
        }
        SetUpStation("new", "changed");
        const auto outcome = store.ReadBackup(archive, {.passPhrase = atRestore});
        EXPECT_TRUE(outcome.isGood && isSavingHeld);
        EXPECT_EQ(outcome.text, remark);
        EXPECT_EQ(DescribeStation(), std::string("old old old ") + password);
        EXPECT_THAT(Read(kSettings), Not(HasSubstr(password)));
    }
}

TEST_F(Backup, LoginsInAddressesAndCommunitiesArePasswordsToo) {
    static constexpr char kPreset[] = "io_presets/Night.amx";
    const auto setUp = [](const std::string& address, const std::string& community) {
        Write(kSettings, "[io]\nstrm_recv_url=" + address + "\nname=me@home\n[sys]\nsnmp_community_rw1=" + community);
        Write(kPreset, "[Corvex_io_preset]\nstrm_recv_url=" + address + "\n");
    };
    const auto describe = [] {
        return ReadProfileString(kSettings, "io", "strm_recv_url", "") + " " +
               ReadProfileString(kSettings, "sys", "snmp_community_rw1", "") + " " +
               ReadProfileString(kPreset, "Corvex_io_preset", "strm_recv_url", "");
    };
    const struct {
        const char *present, *atRestore, *after, *remark;
    } cases[] = {
        {"http://me:now@a/", "phrase", "http://me:then@a/ then http://me:then@a/", ""},
        {"http://me:now@a/", "", "http://me:now@a/ now http://me:now@a/", "Passwords not restored: no pass phrase"},
        // A password goes to no other server.
        {"http://me:now@b/", "", "http://***@a/ now http://***@a/",
         "Passwords not restored: no pass phrase. Login missing: http://***@a/"}};
    for (const auto& [present, atRestore, after, remark] : cases) {
        setUp("http://me:then@a/", "then");
        const std::string archive = store.CreateBackup("", "phrase").value();
        const BackupFiles files = Unzip(archive);
        for (const BackupFile& file : files) EXPECT_THAT(file.content, Not(HasSubstr("then")));
        EXPECT_THAT(FindBackupFile(files, kSettings)->content, HasSubstr("me@home"));
        setUp(present, "now");
        EXPECT_EQ(store.ReadBackup(archive, {.passPhrase = atRestore}).text, remark);
        EXPECT_EQ(describe(), after);
    }
}

TEST_F(Backup, OfAnEngineWithAnotherNameIsTakenUnderTheOwnOne) {
    SetUpStation("old", "sesame");
    BackupFiles files = Unzip(store.CreateBackup("", "phrase").value());
    for (BackupFile& file : files) SearchReplace(file.name, "Corvex - ", "Studio - 2 - ");
    SetUpStation("new", "changed");
    EXPECT_TRUE(store.ReadBackup(Zip(files), {.passPhrase = "phrase"}).isGood);
    EXPECT_EQ(DescribeStation(), "old old old sesame");
}

TEST_F(Backup, OfSomebodyElseSetsNoPassword) {
    SetUpStation("new", "sesame");
    const std::string archive =
        Zip({{kSettings, "[Sys]\r\nname=old\r\nsecurity_password=his\r\nSecurity_Password=his\r\n"}});
    EXPECT_EQ(store.ReadBackup(archive, {}).text, "");
    EXPECT_EQ(DescribeStation(), "old new new sesame");
    EXPECT_THAT(Read(kSettings), Not(HasSubstr("=his\r")));
}

TEST_F(Backup, TakesAnEmptyFileAndBringsItBack) {
    const char* const name = "Corvex - custom_guest_access.txt";
    SetUpStation("old", "sesame");
    Write(name, "");
    const std::optional<std::string> archive = store.CreateBackup("", "");
    ASSERT_TRUE(archive);
    Write(name, "0 all");
    EXPECT_TRUE(store.ReadBackup(*archive, {}).isGood);
    EXPECT_EQ(Read(name), "");
}

TEST_F(Backup, HasWhatTheDiskRefuses) {
    SetUpStation("old", "sesame");
    CNfPbUpkeepCalls faulty = calls;
    faulty.getUnsavedText = [](const std::string& name) {
        return name == kSettings ? std::optional<std::string>("[CVX]\r\nnew=1\r\n") : std::nullopt;
    };
    CNfPbBackupStore unlucky(host.process, faulty);
    BackupFiles files = Unzip(unlucky.CreateBackup("", "").value());
    EXPECT_EQ(FindBackupFile(files, kSettings)->content, "[CVX]\r\nnew=1\r\n");
}

TEST_F(Backup, OfAUnitWithoutAPasswordDoesNotOpenOneThatHasOne) {
    SetUpStation("old", "");
    const std::string archive = store.CreateBackup("", "").value();
    SetUpStation("new", "sesame");
    Write("Corvex - custom_guest_access.txt", "0 all");
    EXPECT_TRUE(store.ReadBackup(archive, {.removesOtherAccessFiles = true}).isGood);
    EXPECT_EQ(DescribeStation(), "old old old sesame");
    EXPECT_FALSE(platform::FileExists("Corvex - custom_guest_access.txt"));
}

TEST_F(Backup, HostileArchivesChangeNoFile) {
    const BackupFile good{kSettings, "[Sys]\nname=evil\n"};
    const auto withName = [&](std::string name) {  // the writer would mend some of them
        const std::string standIn(name.size(), 'Q');
        std::string archive = Zip({good, {standIn, "x"}});
        SearchReplace(archive, standIn, name);
        return archive;
    };
    std::string flipped = Zip({good, {"logs/a.txt", std::string(3000, 'a') + "the end"}});
    flipped[flipped.find("PK\1\2") - 4] ^= 0x10;
    const std::string large(kMaxBackupEntryBytes, 'x');
    const std::pair<std::string, const char*> cases[] = {
        {"", "Invalid File"},
        {"PK but nothing else", "Invalid File"},
        {Zip({{"One - Processing.ini", "[a]\n"}, {"Other - Processing.ini", "[a]\n"}}), "Invalid File"},
        {Zip({{"Corvex - studio - Remote.ini", "[a]\n"}}), "Invalid File"},
        {withName("../escaped.amx"), "Invalid File"},
        {withName("presets\\..\\..\\x.amx"), "Invalid File"},
        {withName("/presets/x.amx"), "Invalid File"},
        {withName("d:presets/x.amx"), "Invalid File"},
        {withName("presets/a\n=b.amx"), "Invalid File"},
        {withName("corvex - PROCESSING.ini"), "Invalid File"},
        {Zip({good, {"presets/x.amx", large + "x"}}), "Contents too large"},
        {Zip({good, {"a", large}, {"b", large}, {"c", large}, {"d", large}}), "Contents too large"},
        {flipped, "Corrupt File"},
    };
    const std::string before = ListAll();
    for (const auto& [archive, text] : cases) {
        const auto outcome = store.ReadBackup(archive, {});
        EXPECT_FALSE(outcome.isGood || isSavingHeld);
        EXPECT_EQ(outcome.text, text) << &archive - &cases[0].first;
        EXPECT_EQ(ListAll(), before);
    }

    const char* const foreign[] = {"dev_update.bat", "Corvex.ini", "update/received.pak", "presets/deep/x.amx"};
    for (const char* const name : foreign) {
        EXPECT_TRUE(store.ReadBackup(withName(name), {}).isGood);
        EXPECT_FALSE(platform::FileExists(name));
    }
}

TEST_F(Backup, RestoreThatFailsHalfWayPutsAllBackAndSavingGoesOn) {
    Write("tasks", "a file where a folder is needed");
    Write("shared.amx", "old");
    std::filesystem::create_symlink("../shared.amx", folder_ + "/presets/Linked.amx");
    const std::string before = ListAll();
    const BackupFiles files = {
        {kSettings, "[Sys]\n"}, {"presets/New.amx", "x"}, {"presets/Linked.amx", "x"}, {"tasks/a.task", "x"}};
    const auto outcome = store.ReadBackup(Zip(files), {});
    EXPECT_EQ(outcome.text, "Error writing file");
    EXPECT_FALSE(outcome.isGood || isSavingHeld || platform::FolderExists("restore_old"));
    EXPECT_EQ(ListAll(), before);
}

TEST_F(Backup, KeepsWhatEarlierRestoresHaveReplacedAndDropsOnlyTheOldest) {
    const auto kept = [](const std::string& folder) { return Read(folder + "/presets/Mine.amx"); };
    for (int i = 1; i <= 20; ++i) {
        const BackupFiles files = {{kSettings, "[Sys]\n"}, {"presets/Mine.amx", std::to_string(i)}};
        EXPECT_TRUE(store.ReadBackup(Zip(files), {}).isGood);
        if (i == 13) {
            EXPECT_EQ(kept("restore_older/12"), "old");
        }
    }
    EXPECT_EQ(kept("restore_old") + " " + kept("restore_older/1") + " " + kept("restore_older/15"), "19 18 4");
    EXPECT_EQ(platform::ListFolder("restore_older").size(), 15U);

    ASSERT_TRUE(platform::RemoveFolderTree("restore_older"));
    Write("restore_older", "where nothing can be kept");
    EXPECT_TRUE(store.ReadBackup(Zip({{kSettings, "[Sys]\n"}, {"presets/Mine.amx", "21"}}), {}).isGood);
    EXPECT_EQ(kept("restore_old"), "20");
}

TEST_F(Backup, RestoreThatWasCutOffIsUndoneAtTheNextStart) {
    const std::string before = ListAll();
    Write("restore_journal.txt",
          std::string("=") + kSettings + "\n+presets/New.amx\n=presets/Mine.amx\n=" + kAccess + "\n");
    Write("restore_old/presets/Mine.amx", "old");
    ASSERT_TRUE(platform::DeleteFile("presets/Mine.amx"));
    ASSERT_TRUE(platform::RenameFile(kSettings, std::string("restore_old/") + kSettings, false));
    Write(kSettings, "new");
    Write("presets/New.amx", "new");
    EXPECT_TRUE(UndoInterruptedExchange(folder_ + "/"));
    EXPECT_EQ(ListAll(), before);
    EXPECT_FALSE(UndoInterruptedExchange(folder_ + "/"));
}

TEST_F(Backup, OverTheLinkIsTheAdministratorsAlone) {
    backup.Init(tree);
    StartServer();
    CUpkeepClient admin, guest;
    ASSERT_TRUE(admin.LogIn(server.GetPort(), "abc") && guest.LogIn(server.GetPort(), "guest"));
    const std::string archive = admin.Backup();
    SetUpStation("new", "sesame");
    EXPECT_EQ(guest.Backup(), "5 0 ");
    EXPECT_EQ(guest.Restore(archive), "4 0 Access denied");
    EXPECT_EQ(admin.Restore("PK"), "4 0 Invalid File");
    EXPECT_EQ(DescribeStation(), "new new new sesame");
    EXPECT_EQ(restarts, 0);

    EXPECT_EQ(admin.Restore(archive), "4 1 ");
    EXPECT_EQ(DescribeStation(), "old old old sesame");
    EXPECT_TRUE(WaitUntil([&] { return restarts == 1; }));
}

TEST_F(Backup, GoesToAStickOnlyWhileThatIsThereAndHasRoom) {
    static std::atomic<int64_t> room;
    room = -1;
    CNfRemovableMediaFilter filter = CNfPbUserSaveConfig::GetUserMedia();
    filter.path = folder_ + "/stick";
    filter.polls = false;
    ASSERT_TRUE(platform::MakeFolders(filter.path));
    EXPECT_FALSE(filter.getFreeBytes(filter.path));  // a bare folder is no medium
    filter.getFreeBytes = [](const std::string&) { return room < 0 ? std::nullopt : std::optional<uint64_t>(room); };
    tree.GetProductInfo().productName = MakeTitle("Corvex Recovery Mode");  // which has to find the usual file
    backup.Init(tree);
    userSave.Init(tree, filter);
    tree.Finalize();

    const struct {
        int64_t room;
        const char *result, *label;
    } cases[] = {{-1, "No Media", "No Media"},
                 {(10 << 20) - 1, "Media Full", "USB Drive: 10 MB free"},
                 {int64_t{3} << 30, "Saved", "USB Drive: 3.0 GB free"}};
    for (const auto& step : cases) {
        EXPECT_FALSE(platform::FileExists("stick/Corvex configuration.zip"));
        room = step.room;
        Get("placeholder_remote_backup_0").TriggerCommand(nullptr);
        ASSERT_TRUE(WaitUntil([&] { return TitleOf("placeholder_remote_backup_2") == step.result; })) << step.result;
        EXPECT_THAT(TitleOf("removable_media_status_0"), HasSubstr(step.label));
        EXPECT_EQ(Get("pb_user_save_config").IsGrayed(), step.room < 10 << 20);
    }
    SetUpStation("new", "sesame");
    Get("placeholder_remote_backup_1").TriggerCommand(nullptr);
    EXPECT_TRUE(WaitUntil([&] { return restarts == 1; }));
    EXPECT_EQ(DescribeStation(), "old old old sesame");
}

TEST_F(Backup, AutomaticOnesComeOnceForEachMilestoneAndTwelveStay) {
    const std::string folder = CNfPbAutoBackup::GetFolder(host.process);
    for (int day = 10; day < 25; ++day) Write(folder + FormatString("2001-01-%i_000000.zip", day), "");
    Write(folder + "2001-01-01_studio.zip", "");
    CNfPbAutoBackup automatic(host.process, store);
    for (const int64_t seconds : {3500, 90000, 90010}) automatic.AutoBackupTick(seconds);

    const std::vector<platform::FileInfo> files = platform::ListFolder(folder);
    ASSERT_EQ(files.size(), 13U);
    EXPECT_EQ(files[1].name, "2001-01-15_000000.zip");
    EXPECT_EQ(store.CheckBackup(Read(folder + files[11].name)).label, "1 hour");
    EXPECT_EQ(store.CheckBackup(Read(folder + files[12].name)).label, "1 day");
}

TEST_F(Backup, HoldsTheNewestLogsAndStaysRestorableBesideAHugeDump) {
    for (int day = 10; day < 22; ++day) {
        Write(FormatString("dump/panel_crash_%i.txt", day), "x");
        Write(FormatString("log/Event logs/Event %i.log.txt", day), "x");
    }
    Write("dump/panel_crash_21.dmp", std::string(kMaxBackupEntryBytes + 1, 'x'));
    CNfPbDownloadLogs logs(host.process);
    store.sources.providers = {&logs};
    const BackupFiles files = Unzip(store.CreateBackup("", "").value());
    const auto has = [&](const char* name) { return FindBackupFile(files, name) != nullptr; };
    EXPECT_TRUE(has("dump/panel_crash_21.txt") && has("dump/panel_crash_14.txt") && has("logs/Event 12.log.txt"));
    EXPECT_FALSE(has("dump/panel_crash_13.txt") || has("logs/Event 11.log.txt"));
}

TEST_F(Backup, HoldsTheCrashReportsOfTheFrontPanel) {
    Write("Farview/dump/Farview_crash_1.txt", "x");
    Write("Corvex/log/Event logs/Event 1.log.txt", "x");
    CNfPbProcess engine = host.process;
    engine.homeFolder += "Corvex/";
    CNfPbDownloadLogs logs(engine);
    store.sources.providers = {&logs};
    const BackupFiles files = Unzip(store.CreateBackup("", "").value());
    EXPECT_TRUE(FindBackupFile(files, "dump/Farview_crash_1.txt"));
}

// The GUI's button for a download.
struct DownloadButton : CNfFileTransfer_Client {
    void GetClientName(std::string& name) override { name = "button"; }
    void DeliverFile(const std::string&, CNfFileTransferJob& job) override {
        file = job;
        hasFile = true;
    }
    CNfFileTransferJob file;
    std::atomic<bool> hasFile{false};
};

TEST_F(Backup, LogsAreDownloadedByTheAdministratorAlone) {
    Write("log/Event logs/Event 10.log.txt", "on the air");
    host.setup.offerLogDownload = true;
    CNfPbDownloadLogs logs(host.process);
    logs.Init(tree);
    backup.Init(tree);
    StartServer();
    DownloadButton adminButton, guestButton;
    CUpkeepClient admin, guest;
    ASSERT_TRUE(admin.LogIn(server.GetPort(), "abc") && guest.LogIn(server.GetPort(), "guest"));
    const auto press = [](CUpkeepClient& client, DownloadButton& button) {
        CNfFileTransfer& files = *client.tree.GetFileTransfer();
        CNfFileTransferJob job;
        EXPECT_TRUE(files.AddClient(&button) && files.RequestFile("NfPbDownloadLogs", job, &button, ""));
    };
    press(guest, guestButton);
    guest.Backup();  // refused, and answered behind the request
    press(admin, adminButton);
    const bool hasArrived = WaitUntil([&] { return adminButton.hasFile.load(); });
    logs.Shutdown();
    ASSERT_TRUE(hasArrived);
    EXPECT_FALSE(guestButton.hasFile);

    EXPECT_THAT(adminButton.file.fileName, testing::MatchesRegex("logdata_Corvex_.*\\.zip"));
    const ZipHandle zip = ZipReaderOpen(std::span<const uint8_t>(adminButton.file.data));
    ZipItemInfo item;
    ASSERT_EQ(ZipReaderGetItem(zip, 0, item), ZipResult::Ok);
    EXPECT_EQ(item.name, "Event 10.log.txt");
    EXPECT_EQ(item.uncompressedSize, 10);
}

}  // namespace
