#include "platform/system/PowerSupply.h"
#include "support/TempFolder.h"

using PowerSupplyFiles = CTempFolderTest;

TEST_F(PowerSupplyFiles, TakesTheComputersBatteryAndNotThatOfAMouse) {
    const auto write = [](const std::string& supply, const std::string& name, const std::string& value) {
        ASSERT_TRUE(platform::MakeFolders(supply) && platform::WriteWholeFile(supply + "/" + name, value + "\n"));
    };
    write("A-mouse", "type", "Battery");
    write("A-mouse", "scope", "Device");
    write("A-mouse", "status", "Discharging");
    auto power = platform::ReadPowerSupply(folder_).value();
    EXPECT_TRUE(power.isOnMains && !power.battery);

    write("BAT0", "type", "Battery");
    write("BAT0", "status", "Discharging");
    write("BAT0", "capacity", "41");
    write("BAT0", "charge_now", "3000000");
    write("BAT0", "current_now", "-2000000");
    power = platform::ReadPowerSupply(folder_).value();
    EXPECT_FALSE(power.isOnMains);
    EXPECT_EQ(power.battery.value().percent, 41);
    EXPECT_EQ(power.battery.value().secondsLeft, 5400);
}
