#include <array>

#include <gmock/gmock.h>

#include "newframeworklib/appliance/NfRackmount.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "platform/system/Process.h"
#include "support/UniqueName.h"

namespace {

using Command = CNfRackmount::Command;
using Message = std::array<int32_t, 3>;
using Messages = std::vector<Message>;

class Rackmount : public testing::Test, public CNfRackmount_Callback {
protected:
    void StartShell(platform::CMessageWindow& window, const std::string& name, Messages& into) {
        ASSERT_TRUE(window.Create(name, [&into](const platform::WindowMessage& message) {
            into.push_back({static_cast<int32_t>(message.message), message.wParam, message.lParam});
            return 0;
        }));
    }
    std::optional<int32_t> Tell(const platform::WindowMessage& message) {
        const auto client =
            platform::FindWindowOfProcess("[ Brenn Watchdog Comm Client ]", platform::CurrentProcessId());
        return platform::SendWindowMessage(client, message, 20000);
    }
    void OnWatchdogClose() override { ++closes; }

    const std::string title = UniqueName("Sentrybox");
    platform::CMessageWindow shell;
    Messages heard;
    int closes = 0;
};

TEST_F(Rackmount, SendsOneCommandForEachConnection) {
    CNfRackmount link;
    link.Connect(this, title);
    link.SendWatchdogCommand(Command::RunRemoteUpdater);
    EXPECT_FALSE(link.IsWatchdogFound() || Tell({6428}) || closes != 0);

    StartShell(shell, title, heard);
    for (int kind = 0; kind <= 6; ++kind) {
        link.Connect(this, title);
        link.SendWatchdogCommand(static_cast<Command>(kind), 1234);
        link.SendWatchdogCommand(Command::EndNotice);
    }
    EXPECT_EQ(
        heard,
        (Messages{
            {6429, 73, -73}, {6430, 73, -73}, {6430, 74, -74}, {6430, 7575, 1234}, {6429, 74, -74}, {6429, 75, -75}}));
    EXPECT_EQ(closes, 2);
}

TEST_F(Rackmount, AnswersHeartbeatsAndTurnsToWhoeverGreetsIt) {
    platform::CMessageWindow other;
    StartShell(shell, title, heard);
    StartShell(other, title, heard);
    CNfRackmount link;
    link.Connect(nullptr, title);
    Tell({6427, 74, static_cast<int32_t>(other.GetHandle())});
    EXPECT_EQ(link.GetWatchdogWindow(), shell.GetHandle());
    EXPECT_FALSE(link.IsSupervised());
    Tell({6427, 73, static_cast<int32_t>(other.GetHandle())});
    EXPECT_EQ(link.GetWatchdogWindow(), other.GetHandle());
    EXPECT_TRUE(link.IsSupervised());
    EXPECT_EQ(Tell({6428, 5, 3}), 6);
}

TEST_F(Rackmount, PassesTheEnginesSignalsOn) {
    StartShell(shell, title, heard);
    const auto updater = NfMakeParameter({.key = "update", .max = 9999}),
               stop = NfMakeParameter({.key = "stop", .max = 9});
    CNfRackmount link;
    link.AttachUpdaterParameter(*updater);
    link.AttachUpdaterParameter(*stop);
    link.AttachStopParameter(*stop);
    for (const auto& [parameter, value] :
         {std::pair(updater.get(), 1), {updater.get(), 0}, {updater.get(), 1234}, {stop.get(), 2}, {stop.get(), 1}}) {
        link.Connect(this, title);
        parameter->SetValue(nullptr, value);
    }
    EXPECT_EQ(heard, (Messages{{6430, 74, -74}, {6430, 7575, 1234}, {6429, 74, -74}}));
    EXPECT_EQ(closes, 2);

    heard.clear();
    stop->SetValue(nullptr, 0);  // the computer has refused
    link.SendWatchdogCommand(Command::RunUpdater);
    EXPECT_EQ(heard, (Messages{{6429, 75, -75}, {6430, 73, -73}}));
}

}  // namespace
