#include "corvex/RemoteView.h"

#include <string>

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/vis/NfVisInstruments.h"
#include "newframeworklib/vis/NfVisList.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

struct AudioSource {
    const char *group = nullptr, *set = nullptr, *channel = nullptr;
};
constexpr AudioSource kInputTap{"program", "input", "L"}, kProcessedTap{"program", "processed", "L"};
constexpr AudioSource kCompositeTap{"composite", "mpx_output", "MPX"};

struct DefaultDisplay {
    int16_t memory, display;  // from 0
    const char* vis;
    AudioSource source{};
    const char *key = nullptr, *value = nullptr;  // a setting
};
constexpr DefaultDisplay kDefaultDisplays[] = {
    // On air.
    {0, 0, "local_processor"},
    {0, 1, "stereo_generator"},
    {0, 2, "fft_spectrum_analyzer", kCompositeTap},
    // Processing.
    {1, 0, "local_processor"},
    {1, 1, "rta", kProcessedTap},
    // Composite; the lines stand at 100 % modulation.
    {2, 0, "oscilloscope", kCompositeTap, "scope_lines", "-0.3"},
    {2, 1, "fft_spectrum_analyzer", kCompositeTap},
    // Input.
    {3, 0, "oscilloscope", kInputTap},
    {3, 1, "rta", kInputTap},
    {3, 2, "loudness"},
    // History.
    {4, 0, "input_loudness"},
    {4, 1, "mpx_power"},
    // For slow links: streams no audio.
    {5, 0, "local_processor"},
    {5, 1, "stereo_generator"},
};

constexpr int kMemoryCount = 6;
// Of the window's height, in millionths.
constexpr const char *kDisplayShare = "420000", *kNavigationShare = "170000";

constexpr const char* kHeaderItems[] = {"status_input", "status_composite", "status_mpx_power", "alarm_tally"};
constexpr int kHeaderPriority = 1000;

void DeclareAnalysers(CNfBuilder& tree) {
    constexpr int kList = 0, kFirstInstance = 0, kFirstCore = 0;
    for (const int kind : {eNfVis_Oscilloscope, eNfVis_RTA, eNfVis_PpSpectrum}) {
        tree.AddVis(CreateVis(kind), kList, kFirstInstance, kFirstCore);
    }
}

void DeclareDefaultDisplays(CNfVisList& list) {
    for (const DefaultDisplay& row : kDefaultDisplays) {
        CNfVisList_DefaultConfig config{.vis = list.FindByName(row.vis), .display = row.display, .memory = row.memory};
        if (const AudioSource& source = row.source; source.set) {
            config.settings = {{"AudioCat", source.group},
                               {FormatString("ppcat_%s", source.group), source.set},
                               {FormatString("pp_%s_Ch0", source.set), source.channel}};
        }
        if (row.key) config.settings.emplace_back(row.key, row.value);
        if (config.vis) list.AddDefaultConfig(config);
    }
}

// The front panel gets the volume too. On no page, that link stands in the core of its master.
void DeclareHeaderItems(CNfBuilder& tree) {
    for (const char* const key : kHeaderItems) {
        if (CNfParameter* const item = tree.FindParameterByName(key)) item->priority = kHeaderPriority;
    }
    CNfParameter* const volume = tree.FindParameterByName("headphone_volume");
    if (!volume) return;
    const CNfBuilderContext context = tree.GetContext();
    tree.SetContext({.instance = volume->instance, .core = volume->core});
    tree.SetGroupTitle({});
    auto link = CNfParameter::ConstructLinked(nullptr, volume, "header");
    link->Set(NfFlag::Visible | NfFlag::FrontPanelOnly);
    link->priority = kHeaderPriority;
    tree.AddParameter(std::move(link));
    tree.SetContext(context);
}

}  // namespace

void CRemoteView::DescribeProduct(CNfProductInfo& info) {
    info.flags |= NfProduct::FlagA | NfProduct::HelpOffered;  // FlagA: tabs, not a tree, to begin with
    info.mpxMonitor = 1;
}

void CRemoteView::Declare(CNfBuilder& tree) {
    if (tree.GetMasterAudioList()->GetCount() > 0) DeclareAnalysers(tree);
    history_.Declare(tree);
    DeclareDefaultDisplays(*tree.GetVisList(0));
    DeclareHeaderItems(tree);
    for (int memory = 0; memory < kMemoryCount; ++memory) {
        tree.AddUserInterfaceSetting(FormatString("CurSplitFraction_mem%i", memory).c_str(), kDisplayShare);
        tree.AddUserInterfaceSetting(FormatString("CurSplitFraction2_mem%i", memory).c_str(), kNavigationShare);
    }
}
