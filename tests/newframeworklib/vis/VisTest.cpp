#include <atomic>
#include <thread>

#include <gtest/gtest.h>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/vis/NfVisInstruments.h"
#include "newframeworklib/vis/NfVisList.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfcommonlib/data/encodings/Serialize.h"
#include "platform/threads/Clock.h"

namespace {

struct CScreen : CNfVisClientMeters {
    void OnVisUpdated(CNfVis* vis) override {
        isInside = true;
        vis->FetchDelayed(this, 0);
        platform::SleepMs(1);
        isInside = false;
        ++updates;
    }
    std::atomic<bool> isInside{false};
    std::atomic<int> updates{0};
};

struct CWatchedMeters : CNfVisMeters {
    void OnRegisterVisClient(CNfVisClient*) override { ++watched; }
    void OnUnregisterVisClient(CNfVisClient*) override { --watched; }
    std::atomic<int> watched{0};
};

// Screens come and go while the tree refreshes its meters.
TEST(VisTree, RefreshesAndLetsGo) {
    const uint16_t level = 1234;
    CNfBuilder builder;
    auto* const meters = static_cast<CWatchedMeters*>(builder.AddVis(std::make_unique<CWatchedMeters>()));
    auto meter = std::make_unique<CNfMeterSourceDesc>(nullptr);
    meter->AddDataItemSource(kNfMeterLevel, &level);
    meters->AddMeterItem(std::move(meter));
    builder.Finalize();

    std::thread pages[2];
    for (std::thread& page : pages) {
        page = std::thread([&] {
            for (int i = 0; i < 5; ++i) {
                CScreen screen;
                meters->RegisterVisClient(&screen);
                meters->RegisterVisClient(&screen);
                while (screen.updates < 2) platform::SleepMs(1);
                meters->UnregisterVisClient(&screen);
                EXPECT_FALSE(screen.isInside);
                EXPECT_EQ(screen.data.sources.at(0).items[0].value, level);
            }
        });
    }
    for (std::thread& page : pages) page.join();
    EXPECT_EQ(meters->watched, 0);
    builder.Stop();
    const int position = meters->GetWritePosition();
    platform::SleepMs(30);
    EXPECT_EQ(meters->GetWritePosition(), position);
}

TEST(VisTree, ListsAndDefaults) {
    CNfBuilder builder;
    builder.usesVisualisation = false;
    CNfVis* const scope = builder.AddVis(CreateVis(eNfVis_Oscilloscope));
    CNfBuilderContext context;
    context.instance = 1;
    context.core = 0;
    context.audioList = 1;
    context.listTitle = MakeTitle("Processor");
    builder.SetContext(context);
    CNfVis* const spectrum = builder.AddVis(CreateVis(eNfVis_PpSpectrum));
    builder.GetVisList(1)->AddDefaultConfig(
        {.vis = spectrum, .display = 2, .memory = 1, .settings = {{"zoom", "3"}, {"source", "mpx_output"}}});
    builder.Finalize();

    CNfVisList& list = *builder.GetVisList(1);
    EXPECT_EQ(builder.GetVis(1), spectrum);
    EXPECT_EQ(list.FindByName("FFT_Spectrum_Analyzer"), spectrum);
    EXPECT_EQ(list.FindByName("oscilloscope"), nullptr);
    EXPECT_EQ(list.GetTitle().Get(0), "Processor");
    EXPECT_EQ(list.instance, 1);
    EXPECT_EQ(scope->GetParameters()->GetInt("scope_persistence"), 40);
    EXPECT_EQ(spectrum->GetParameters()->FindByName("spectrum_width")->GetDisplayText().Get(0), "Auto");

    CSerialize run;
    list.WriteDefaultConfigs(run);
    CNfVisList copy = list;
    copy.AddDefaultConfig({});
    ASSERT_TRUE(copy.ReadDefaultConfigs(run.GetWritten().data(), static_cast<int>(run.GetWritten().size())));
    ASSERT_EQ(copy.GetDefaultConfigs().size(), 1U);
    const CNfVisList_DefaultConfig& config = copy.GetDefaultConfigs()[0];
    EXPECT_EQ(config.vis, spectrum);
    EXPECT_EQ(config.display, 2);
    EXPECT_EQ(config.settings, list.GetDefaultConfigs()[0].settings);
    EXPECT_FALSE(copy.ReadDefaultConfigs(run.GetWritten().data(), 20));
}

}  // namespace
