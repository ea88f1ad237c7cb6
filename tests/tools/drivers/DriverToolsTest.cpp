#include <cstdlib>
#include <filesystem>

#include <gmock/gmock.h>

#include "platform/files/FileRights.h"
#include "platform/system/DynamicLibrary.h"
#include "support/TempFolder.h"

namespace fs = std::filesystem;
using testing::EndsWith;

namespace {

// "root" is the system to be cleaned up; what lies beside it must stay.
class DriverTools : public CTempFolderTest {
protected:
    DriverTools() {
        EXPECT_TRUE(library_.Open(TOOLS_FOLDER "Uninstall.so"));
        Put("outside/precious.inf", "[Version]\nProvider=Us\n");
        fs::create_directory(folder_ + "/root");
        Link("root/way_out", "../outside");
        setenv("DRIVER_ROOT", (folder_ + "/root").c_str(), 1);
    }
    ~DriverTools() override { EXPECT_TRUE(Has("outside/precious.inf")); }

    fs::path MakeRoomFor(const std::string& path) {
        const fs::path whole = folder_ + "/" + path;
        fs::create_directories(whole.parent_path());
        return whole;
    }
    void Put(const std::string& path, const std::string& text = "") {
        EXPECT_TRUE(platform::WriteWholeFile(MakeRoomFor(path).native(), text));
    }
    void Link(const std::string& path, const std::string& target) { fs::create_symlink(target, MakeRoomFor(path)); }
    bool Has(const std::string& path) { return fs::exists(fs::symlink_status(folder_ + "/" + path)); }

    template <class... Texts>
    int Call(const char* function, Texts... texts) {
        return reinterpret_cast<int32_t (*)(Texts...)>(library_.Find(function))(texts...);
    }
    int Run(std::vector<std::string> arguments) {
        arguments[0].insert(0, TOOLS_FOLDER);
        platform::CProcess process;
        EXPECT_TRUE(process.Start({.arguments = arguments,
                                   .workingFolder = folder_,
                                   .environment = {"PATH=" + folder_ + "/bin:/usr/bin"},
                                   .captureOutput = true}));
        output_.clear();
        for (std::string more; process.ReadOutput(more, 20000); more.clear()) output_ += more;
        return process.Wait().value_or(-1);
    }

    platform::CDynamicLibrary library_;
    std::string output_;
};

TEST_F(DriverTools, DeleteFilesOnlyInsideTheRootThatTheyAreGiven) {
    Put("root/opt/old");
    ASSERT_TRUE(platform::MakeReadOnly("root/opt/old"));
    for (const char* path : {"/missing", "/../outside/precious.inf", "/way_out/precious.inf", "/opt", "/opt/..", ""}) {
        EXPECT_EQ(Call("DeleteReadOnlyFile", path), 0) << path;
    }
    EXPECT_EQ(Call("DeleteReadOnlyFile", "/opt/old"), 1);
    EXPECT_EQ(Call("DeleteReadOnlyFile", "way_out"), 1);
    EXPECT_FALSE(Has("root/opt/old") || Has("root/way_out"));
    for (const char* root : {"", "/", "/usr/.."}) {
        setenv("DRIVER_ROOT", root, 1);
        EXPECT_EQ(Call("DeleteReadOnlyFile", (folder_ + "/outside/precious.inf").c_str()), 0) << root;
    }
}

TEST_F(DriverTools, DeleteAServiceWithTheLinksThatStartIt) {
    const std::string units = "root/etc/systemd/system/";
    EXPECT_EQ(Call("DeleteThisService", "old"), 0);
    for (const char* name : {"old.service", "older.service", "../other.service"}) Put(units + name);
    Link(units + "multi-user.target.wants/old.service", "/etc/systemd/system/old.service");
    EXPECT_EQ(Call("DeleteThisService", "../other"), 0);
    EXPECT_EQ(Call("DeleteThisService", "old"), 1);
    EXPECT_EQ(Call("DeleteThisService", "old"), 0);
    EXPECT_FALSE(Has(units + "multi-user.target.wants/old.service"));
    EXPECT_TRUE(Has(units + "older.service"));
}

TEST_F(DriverTools, FindAndRemoveDevicesByTheirWholeId) {
    EXPECT_EQ(Call("FindAndRemoveExistingDevice", "pci:v1"), 0);
    const struct {
        std::string bus, place, id, owner;
    } devices[] = {{"pci", "0:1", "pci:v1", "0:1"},
                   {"pci", "0:2", "pci:v12", "0:2"},
                   {"pci", "0:3", "pci:v1", "0:3"},
                   {"usb", "1-1/1-1:1.0", "usb:v10C4", "1-1"},
                   {"acpi", "fixed", "acpi:x", "elsewhere"}};
    for (const auto& [bus, place, id, owner] : devices) {
        Put("root/sys/devices/" + place + "/modalias", id + "\n");
        Put("root/sys/devices/" + owner + "/remove");
        Link("root/sys/bus/" + bus + "/devices/" + fs::path(place).filename().native(), "../../../devices/" + place);
    }
    EXPECT_EQ(Call("FindExistingDevice", "USB:V10c4"), 1);
    EXPECT_EQ(Call("FindExistingDevice", "usb:v10"), 0);
    for (const char* id : {"nobody", "PCI:v1", "usb:v10C4"})
        EXPECT_EQ(Call("FindAndRemoveExistingDevice", id), 1) << id;
    EXPECT_EQ(Call("FindAndRemoveExistingDevice", "acpi:x"), 0);
    std::string removed;
    for (const auto& device : devices) {
        removed += platform::ReadWholeFile("root/sys/devices/" + device.owner + "/remove") == "1" ? 'x' : '-';
    }
    EXPECT_EQ(removed, "x-xx-");
}

TEST_F(DriverTools, RemoveTheDescriptionsThatMatch) {
    const std::string folder = "root/var/lib/driver-inf/";
    for (const char* name : {"ours.INF", "ours.txt"}) Put(folder + name, "[version]\r\nprovider = us\r\n");
    Put(folder + "theirs.inf", "[Version]\nProvider=Us too\n");
    Link(folder + "linked.inf", folder_ + "/outside/precious.inf");
    EXPECT_EQ(Call("SearchAndRemoveInf", "Us", "Version", ""), 0);
    EXPECT_EQ(Call("SearchAndRemoveInf", "Nobody", "Version", "Provider"), 1);
    EXPECT_TRUE(Has(folder + "ours.INF"));
    EXPECT_EQ(Call("SearchAndRemoveInf", "Us", "Version", "Provider"), 1);
    EXPECT_FALSE(Has(folder + "ours.INF") || Has(folder + "linked.inf"));
    EXPECT_TRUE(Has(folder + "ours.txt") && Has(folder + "theirs.inf"));
}

TEST_F(DriverTools, DrvplantHandsAPackageToDkmsAndTakesItAway) {
    const auto makeDkms = [&](const std::string& script) {
        Put("bin/dkms", "#!/bin/sh\n" + script);
        EXPECT_TRUE(platform::MakeExecutable("bin/dkms"));
    };
    const std::string root = fs::canonical(folder_ + "/root");
    Put("card/card.inf");
    Put("card/dkms.conf", "PACKAGE_NAME=\"card\"\nPACKAGE_VERSION=1.2\n");
    makeDkms("exit 3");
    EXPECT_EQ(Run({"Drvplant", "I", "card/card.inf"}), 0);
    EXPECT_THAT(output_, EndsWith("Return Value Install: 0x643\n"));
    EXPECT_FALSE(Has("root/var/lib/driver-inf/card-1.2.inf"));

    makeDkms("echo \"$@\"");
    Run({"Drvplant", "i", "card/card.inf"});
    EXPECT_EQ(output_, "Drvplant args:\ni\ncard/card.inf\ninstall --force card/1.2 --sourcetree " + root +
                           "/usr/src --dkmstree " + root + "/var/lib/dkms --installtree " + root +
                           "/usr/lib/modules --no-depmod\nReturn Value Install: 0x0\n");
    EXPECT_TRUE(Has("root/usr/src/card-1.2/dkms.conf") && Has("root/var/lib/driver-inf/card-1.2.inf"));
    Run({"Drvplant", "U", "card/card.inf"});
    EXPECT_THAT(output_, EndsWith("Return Value Uninstall: 0x0\n"));
    EXPECT_FALSE(Has("root/usr/src/card-1.2") || Has("root/var/lib/driver-inf/card-1.2.inf"));

    Put("card/dkms.conf", "PACKAGE_NAME=x\nPACKAGE_VERSION=/../../../../outside\n");
    Run({"Drvplant", "U", "card/card.inf"});
    EXPECT_THAT(output_, EndsWith("Return Value Uninstall: 0x57\n"));
}

TEST_F(DriverTools, FilecmpTellsByItsExitCode) {
    const std::string block(0x40000, 'a');
    const struct {
        std::string first, second, said;
        int code;
    } cases[] = {{"", "", "Files are identical!\n", 0},
                 {block, block, "Files are identical!\n", 0},
                 {block + "a", block + "b", "Files are different\n", 1},
                 {block, block + "a", "Files are different sizes\n", 1}};
    for (const auto& [first, second, said, code] : cases) {
        Put("a", first);
        Put("b", second);
        EXPECT_EQ(Run({"Filecmp", "a", "b"}), code);
        EXPECT_EQ(output_, said);
    }
    EXPECT_EQ(Run({"Filecmp", "a", "c"}), 2);
    EXPECT_FALSE(Has("c"));
    EXPECT_EQ(Run({"Filecmp", "a"}), 10);
}

}  // namespace
