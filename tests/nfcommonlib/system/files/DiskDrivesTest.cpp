#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/system/files/DiskDrives.h"
#include "platform/files/Disks.h"
#include "platform/files/File.h"
#include "support/TempFolder.h"

namespace {

class DiskDrives : public CTempFolderTest {
protected:
    DiskDrives() { platform::SetDiskFolder(folder_ + "/block"); }
    ~DiskDrives() override { platform::SetDiskFolder("/sys/block"); }

    void Write(const std::string& path, std::string_view text) {
        ASSERT_TRUE(platform::MakeFolders("block/" + path.substr(0, path.rfind('/'))));
        ASSERT_TRUE(platform::WriteWholeFile("block/" + path, text));
    }
};

TEST_F(DiskDrives, ShowsWhatDisksTell) {
    std::vector<DiskDriveInfo> drives;
    EXPECT_FALSE(ListDiskDrives(drives));
    Write("loop0/size", "100\n");
    Write("sr0/size", "100\n");
    Write("sr0/device/model", "DVD\n");
    Write("sdc/size", "0\n");
    Write("sdc/device/model", "Card reader\n");
    EXPECT_FALSE(ListDiskDrives(drives));

    Write("nvme0n1/size", "976773168\n");
    Write("nvme0n1/device/model", "Samsung SSD 970 EVO              \n");
    Write("nvme0n1/device/serial", "S4EWNF0M   \n");
    Write("nvme0n1/device/firmware_rev", "2B2QEXE7\n");
    Write("sda/size", "31250000\n");
    Write("sda/device/vendor", "Kingston\n");
    Write("sda/device/model", "DataTraveler\n");
    Write("sda/device/rev", "PMAP\n");
    Write("sda/device/vpd_pg80", std::string_view("\0\x80\0\x06 ABC12", 10));
    Write("vda/size", "2000000\n");
    Write("vda/device/vendor", "0x1af4\n");
    ASSERT_TRUE(platform::MakeFolders("block/vda/serial"));  // cannot be read as a file

    CLogMgrConfig config;
    config.folder = folder_;
    config.logs.push_back({.name = "Startup"});
    CLogMgr logs;
    logs.Configure(config);
    CLogMgrClient client;
    client.SetLogMgr(&logs, "Startup");
    SetAccessViolationLog(&client);
    ASSERT_TRUE(ListDiskDrives(drives));
    SetAccessViolationLog(nullptr);
    logs.Shutdown();

    std::string text;
    for (const DiskDriveInfo& drive : drives) {
        text += drive.displayName + "|" + drive.devicePath + "|" + drive.serialNumber + "|" + drive.vendorId + "|" +
                drive.productId + "|" + drive.productRevision + "\n";
    }
    EXPECT_EQ(text,
              "Samsung SSD 970 EVO (500.1 GB)|/dev/nvme0n1|S4EWNF0M||Samsung SSD 970 EVO|2B2QEXE7\n"
              "Kingston DataTraveler (16.0 GB)|/dev/sda|ABC12|Kingston|DataTraveler|PMAP\n"
              "/dev/vda (1.0 GB)|/dev/vda|EXCEPTION|||\n");
    const auto files = platform::ListFolder("Startup logs");
    ASSERT_EQ(files.size(), 1u);
    EXPECT_THAT(platform::ReadWholeFile("Startup logs/" + files[0].name).value_or(""),
                testing::HasSubstr("EROR Access Violation exception in LPD: SERNO\r\n"));
}

}  // namespace
