#include <thread>

#include <gmock/gmock.h>

#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/fixture/PageBench.h"

namespace nfgui {
namespace {

using testing::ElementsAre;
using Watchers = CPageBench;

TEST_F(Watchers, AStormFromAnotherThreadArrivesOnceOnTheGuiThread) {
    std::vector<int> seen;
    CGuiParameterWatch watch([&, gui = std::this_thread::get_id()](CNfParameter& parameter, int kind) {
        EXPECT_EQ(std::this_thread::get_id(), gui);
        if (IsValueChange(kind)) seen.push_back(parameter.GetValue());
    });
    watch.Watch(&tree["delay"]);
    std::thread([this] {
        for (int value = 1; value <= 1000; ++value) tree["delay"].SetValue(nullptr, value);
    }).join();
    EXPECT_TRUE(seen.empty());
    desktop.RunPending();
    EXPECT_THAT(seen, ElementsAre(1000));
}

TEST_F(Watchers, NothingReachesOneThatHasStoppedOrDeletedItself) {
    int calls = 0;
    std::unique_ptr<CGuiParameterWatch> watch;
    watch = std::make_unique<CGuiParameterWatch>([&](CNfParameter&, int) {
        watch.reset();
        ++calls;
    });
    watch->Watch(&tree["delay"]);
    tree["delay"].SetValue(nullptr, 1);
    watch->Stop();
    desktop.RunPending();
    EXPECT_EQ(calls, 0);

    watch->Watch(&tree["delay"]);
    watch->Watch(&tree["gain"]);
    tree["delay"].SetValue(nullptr, 2);
    tree["gain"].SetValue(nullptr, 2);
    desktop.RunPending();
    EXPECT_EQ(calls, 1);
}

TEST_F(Watchers, ATreeAndItsFilesAreHeardLaterInOrderAndCommandsEachTime) {
    struct : CNfObjectClient {
        void OnCoreTitleChanged(int, int, const CNfTitle& title) override { heard.push_back(title.first.Get(0)); }
        void OnConnectionLost() override { heard.emplace_back("lost"); }
        std::vector<std::string> heard;
    } client;
    CGuiTreeWatch watch(client);
    watch.Watch(&tree.builder);
    CGuiParameterWatch commandWatch([&](CNfParameter& command, int) { client.heard.push_back(command.key); });
    commandWatch.Watch(&tree["restart"]);
    CNfFileTransfer files;
    CGuiFileWatch fileWatch("log",
                            [&](const std::string&, CNfFileTransferJob& job) { client.heard.push_back(job.fileName); });
    ASSERT_TRUE(fileWatch.Watch(files));

    std::thread([&] {
        for (int i = 0; i < 2; ++i) tree["restart"].TriggerCommand(nullptr);
        tree.builder.UpdateCoreTitle(0, 0, MakeTitle("Renamed"));
        CNfFileTransferJob job{.fileName = "today.txt"};
        files.SendFile("log", job);
        tree.builder.NotifyConnectionLost();
    }).join();
    EXPECT_TRUE(client.heard.empty());
    desktop.RunPending();
    EXPECT_THAT(client.heard, ElementsAre("restart", "restart", "Renamed", "today.txt", "lost"));
}

}  // namespace
}  // namespace nfgui
