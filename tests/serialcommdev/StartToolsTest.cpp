// The two programs that an appliance's start-up scripts run.

#include <gmock/gmock.h>

#include "SimulatedCard.h"
#include "platform/serial/SerialPort.h"
#include "platform/system/Registry.h"
#include "support/TempFolder.h"

namespace {

class StartTools : public CTempFolderTest {
protected:
    std::optional<int> Run(const std::vector<std::string>& arguments) {
        platform::CProcess program;
        EXPECT_TRUE(program.Start(
            {.arguments = arguments, .environment = {"XDG_DATA_HOME=" + folder_}, .captureOutput = true}));
        const auto status = program.Wait();
        program.ReadOutput(output, 0);
        return status;
    }

    std::string output;
};

TEST_F(StartTools, CardwakeReachesOnlyThePortThatTheTableNames) {
    CSimulatedCard card(folder_ + "/port");
    EXPECT_EQ(Run({CARDWAKE_PROGRAM}), 1);

    platform::SetRegistryFolders(folder_ + "/corvex/registry", folder_ + "/volatile");
    ASSERT_TRUE(platform::SetSerialDevice("COM3", card.GetPort()));
    EXPECT_EQ(Run({CARDWAKE_PROGRAM}), 0);
    EXPECT_EQ(Run({CARDWAKE_PROGRAM, "Delayed_Start"}), 0);
    std::vector<std::string> commands = card.GetLines("command");
    std::erase(commands, "command h");  // follows an identification that a busy machine has made slow
    EXPECT_THAT(commands, testing::ElementsAre("command l 0", "command w", "command l 0", "command w", "command x"));
}

TEST_F(StartTools, UwfcheckSaysWhatItsStatusMeans) {
    const auto status = Run({UWFCHECK_PROGRAM});
    EXPECT_THAT(output, testing::MatchesRegex(status == 0 ? "UWF is (disabled|not present)\n" : "UWF is enabled\n"));
}

}  // namespace
