// The real engine's tree as the remote GUI needs it. Whoever adds parameters keeps these green.

#include <map>
#include <set>

#include <gmock/gmock.h>

#include "RunningEngine.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/texts/NfValueFormat.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfScriptAccess.h"
#include "newframeworklib/vis/NfVisList.h"
#include "newframeworklib/vis/graph/NfVisGraph.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfcommonlib/text/StringHelpers.h"

using Faults = std::set<std::string>;

namespace {

constexpr size_t kTabLength = 10, kItemLength = 16, kMostItemsInView = 20, kMostItemsInColumn = 6;
constexpr int kHeaderPriority = 1000;

using Page = std::vector<const CNfParameter*>;

std::string GroupOf(const CNfParameter& parameter) {
    return parameter.groupTitle.first.GetLongestText();
}

// The pages of a core at one adjustment level.
std::vector<Page> ListPages(const CNfParameterList& core, int level, Faults& faults) {
    std::vector<Page> pages;
    std::set<std::string> titles;
    for (const CNfParameter* const item : core) {
        if (!item->Has(NfFlag::Visible) || !item->ShownAtLevel(level) || item->key.starts_with("page_placeholder_"))
            continue;
        if (GroupOf(*item).empty()) {
            if (item->priority < kHeaderPriority) faults.insert(item->key + " is on no page");
            continue;
        }
        if (pages.empty() || GroupOf(*pages.back()[0]) != GroupOf(*item)) {
            if (!titles.insert(GroupOf(*item)).second) faults.insert(item->key + " opens its page a second time");
            pages.emplace_back();
        }
        pages.back().push_back(item);
    }
    return pages;
}

// Texts and messages may be of any length.
void CheckItemTitle(const CNfParameter& item, Faults& faults) {
    if (item.controlType == nftext && !FindPlaceholder(item.GetTitle().first.GetLongestText())) return;
    CNfParameter copy(*item.GetTopMaster());
    copy.title = item.GetTitle();
    const bool isSlider = item.controlType == nfslider;
    for (const int32_t raw : {item.GetValue(), isSlider ? +item.minValue : 0, isSlider ? +item.maxValue : 0}) {
        CStringAbbr title;
        if (isSlider) copy.SetQuiet(raw);
        item.HoldsText() ? copy.GetTitleWithoutValue(title) : copy.GetTitleWithValue(title);
        if (title.GetShortest().size() > kItemLength)
            faults.insert(item.key + " needs a title shorter than " + title.GetShortest());
    }
}

void CheckPage(const Page& page, Faults& faults) {
    if (page[0]->groupTitle.first.GetShortest().size() > kTabLength)
        faults.insert(GroupOf(*page[0]) + " needs a short title");
    for (const CNfParameter* const item : page) CheckItemTitle(*item, faults);
}

// In the engine's own cores; the processor's and the encoder's pages are matrices with rules of their own.
void CheckColumns(const Page& page, Faults& faults) {
    size_t inView = 0, inColumn = 0;
    for (const CNfParameter* const item : page) {
        if (item->Has(NfFlag::GroupBreak)) inView = inColumn = 0;
        if (item->Has(NfFlag::BreakBefore)) inColumn = 0;
        if (++inView > kMostItemsInView) faults.insert(GroupOf(*item) + " needs sections");
        if (++inColumn > kMostItemsInColumn)
            faults.insert(GroupOf(*item) + " needs a column break before " + item->key);
        if (item->Has(NfFlag::BreakAfter)) inColumn = 0;
    }
}

// Each setting names a parameter of the vis object, or is a step of the way from a group of sets to a channel.
void CheckDefault(const CNfVisList_DefaultConfig& entry, CNfAudioList& sets, Faults& faults) {
    std::map<std::string, std::string> settings(entry.settings.begin(), entry.settings.end());
    const std::string name = std::to_string(entry.memory + 1) + "/" + std::to_string(entry.display + 1);
    if (!entry.vis) return void(faults.insert(name + " shows nothing"));
    const auto take = [&settings](const std::string& key) {
        const auto node = settings.extract(key);
        return node ? node.mapped() : "";
    };
    if (entry.vis->GetKind() >= eNfVis_Oscilloscope && entry.vis->GetKind() <= eNfVis_PpSpectrum) {
        const std::string group = take("AudioCat"), key = take("ppcat_" + group), channel = take("pp_" + key + "_Ch0");
        const CNfAudioSet* const set = sets.FindAudioSet(key.c_str());
        const bool isFound = set && set->groupTitle.GetIdentifier() == group &&
                             set->GetChannel(kNfAudioGroupAnalysis, 0)->GetTitle().GetIdentifier() == channel;
        if (!isFound) faults.insert(name + " has no audio");
    }
    for (const auto& [key, value] : settings) {
        CNfParameter* const setting = entry.vis->GetParameters()->FindByName(key.c_str());
        if (!setting || !setting->SetText(value) || setting->GetValueText() != value)
            faults.insert(name + " cannot set " + key);
    }
}

class RemoteView : public CRunningEngineTest {
protected:
    void SetUp() override {
        ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/simulated_audio.ini",
                                             "[Simulated Audio]\nin0=sine 1000 -20\nin1=sine 1000 -20\n"));
        Configure("network_inputs=1\n");
        engine_ = &Run();
        ASSERT_TRUE(Connect(tree, *engine_, "Remote control"));
    }
    void TearDown() override { Stop(*engine_); }

    // The meters that a display shows. They come with its first frame.
    static std::vector<CNfMeterSource> ReadMeters(CNfVis& meters) {
        CNfVisClientMeters display;
        meters.RegisterVisClient(&display);
        EXPECT_TRUE(Await([&] {
            meters.FetchDelayed(&display, 0);
            return !display.data.sources.empty();
        })) << meters.GetIdentifier();
        meters.UnregisterVisClient(&display);
        std::vector<CNfMeterSource> shown;
        for (const size_t place : display.data.order) shown.push_back(display.data.sources.at(place));
        return shown;
    }

    static void ExpectHelpForEverything(CNfTcpClient& tree) {
        EXPECT_TRUE(tree.GetProductInfo().flags & NfProduct::HelpOffered);
        Faults faults;
        const auto need = [&](const std::string& what, const std::string& id) {
            if (!tree.GetOnlineHelpMgr().Find(id)) faults.insert(what + " needs the help text " + id);
        };
        for (int i = 0; i < tree.GetParameterCount(); ++i) {
            const CNfParameter& item = *tree.GetParameter(i);
            if (!item.Has(NfFlag::Visible) || item.key.find("placeholder_") != std::string::npos) continue;
            const bool isLabel = item.controlType == nftext && item.dataType == nfnodata;
            const std::string& id = item.GetTopMaster()->helpId;
            if (!isLabel || !item.helpId.empty()) need(item.key, id.empty() ? item.key : id);
            if (!GroupOf(item).empty())
                need("A page", "cathelp_" + MakeSafeDashNameLower(item.groupTitle.first.GetIdentifier()));
            const CStringAbbr& core = tree.FindCoreDescriptor(item.instance, item.core)->title.first;
            need("A core", "corehelp_" + MakeSafeDashNameLower(core.GetIdentifier()));
        }
        for (int i = 0; i < tree.GetMasterAudioList()->GetCount(); ++i) {
            const CNfAudioSet& set = *tree.GetMasterAudioList()->GetAudioSet(i);
            need("pp_" + set.key, set.helpId);
            need("A group of audio sets", "ppcathelp_" + set.groupTitle.GetIdentifier());
        }
        for (int i = 0; i < tree.GetVisCount(); ++i) {
            CNfVis& vis = *tree.GetVis(i);
            const int kind = vis.GetKind();
            if (kind != eNfVis_Meters && kind != eNfVis_Graph) continue;  // Farview brings the help of its analysers
            need("An instrument", vis.GetHelpId());
            need("An instrument", "vis_type_" + MakeSafeFileNameLower(vis.GetIdentifier()));
            if (kind != eNfVis_Meters) continue;
            for (const CNfMeterSource& meter : ReadMeters(vis)) {
                if (meter.type < kNfMeterStatusValues) need("A meter", vis.GetHelpId() + "_" + meter.GetHelpName());
            }
        }
        for (const std::string& fault : faults) ADD_FAILURE() << fault;
    }

    CNfTcpClient tree;
    platform::CProcess* engine_ = nullptr;
};

TEST_F(RemoteView, EverythingHasItsPlace) {
    Faults faults;
    std::vector<std::string> header;
    for (int instance = 0; instance < tree.GetInstanceCount(); ++instance) {
        for (int number = 0; number < tree.GetCoreCount(instance); ++number) {
            const CNfCoreDescriptor* const core = tree.FindCoreDescriptor(instance, number);
            if (!core) continue;
            const CStringAbbr& title = core->title.first;
            if (title.GetShortest().size() > kTabLength) faults.insert(title.GetLongestText() + " needs a short title");
            const CNfParameterList& items = *tree.GetCoreParameterList(instance, number);
            const CNfParameter* const levels = items.FindByName("preset_adjustment_level");
            for (int i = 0; i < (levels ? levels->GetMultistringItemCount() : 1); ++i) {
                for (const Page& page : ListPages(items, i, faults)) {
                    CheckPage(page, faults);
                    if (title.GetIdentifier() == "io") CheckColumns(page, faults);
                }
            }
            for (const CNfParameter* const item : items) {
                if (item->priority >= kHeaderPriority && item->Has(NfFlag::Visible)) header.push_back(item->key);
            }
        }
    }
    const std::vector<CNfVisList_DefaultConfig>& defaults = tree.GetVisList(0)->GetDefaultConfigs();
    for (const CNfVisList_DefaultConfig& entry : defaults) CheckDefault(entry, *tree.GetAudioList(0), faults);
    for (const std::string& fault : faults) ADD_FAILURE() << fault;

    EXPECT_EQ(defaults.size(), 14U) << "the engine leaves out entries whose vis object it does not find";
    EXPECT_THAT(header, testing::IsSupersetOf(
                            {"status_input", "status_composite", "status_mpx_power", "headphone_volume_header_link"}));
}

TEST_F(RemoteView, EverythingHasItsHelp) {
    ExpectHelpForEverything(tree);
    CNfTcpClient config;
    ASSERT_TRUE(Connect(config, *engine_, "configuration"));
    ExpectHelpForEverything(config);
}

// Sent back as it is shown, or as a script reads it, every position of every control comes back the same, and the
// present one stays where it is: several may read alike.
TEST_F(RemoteView, EveryShownValueCanBeSent) {
    constexpr int kPositions = 8;
    Faults faults;
    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        const CNfParameter& item = *tree.GetParameter(i);
        const bool isSlider = item.controlType == nfslider;
        if (item.GetLinkMaster() || !item.IsEditable() || (!isSlider && item.controlType != nftoggle)) continue;
        CNfParameter copy(item);
        const int32_t low = item.minValue, high = isSlider ? +item.maxValue : 1;
        for (int position = 0; position <= kPositions; ++position) {
            const int32_t raw = low + (high - low) * position / kPositions;
            copy.SetQuiet(raw);
            const std::string shown = copy.GetDisplayText().GetLongestText();
            for (const std::string& text : {copy.GetValueText(), shown}) {
                copy.SetQuiet(raw);
                if (NfSetByScript(copy, text) != NfOrderResult::Done || copy.GetValue() != raw)
                    faults.insert(item.key + " moved at " + text);
                copy.SetQuiet(raw == low ? high : low);
                if (NfSetByScript(copy, text) != NfOrderResult::Done || copy.GetDisplayText().GetLongestText() != shown)
                    faults.insert(item.key + " took " + text + " for " + copy.GetDisplayText().GetLongestText());
            }
        }
    }
    for (const std::string& fault : faults) ADD_FAILURE() << fault;
}

TEST_F(RemoteView, MetersAndGraphsShowTheProgramme) {
    CNfVisList& list = *tree.GetVisList(0);
    auto& graph = dynamic_cast<CNfVisGraph&>(*list.FindByName("input_loudness"));
    CNfVis& meters = *list.FindByName("local_processor");
    CNfVisClientGraph graphDisplay;
    CNfVisClientMeters meterDisplay;
    graph.RegisterVisClient(&graphDisplay);
    meters.RegisterVisClient(&meterDisplay);

    EXPECT_TRUE(Await([&] {
        meters.FetchDelayed(&meterDisplay, 0);
        const auto hasLevel = [](const CNfMeterSource& meter) {
            return meter.type == kNfMeterBar && std::ranges::any_of(meter.items, [](const CNfMeterDataItem& item) {
                       return item.kind == kNfMeterLevel && item.value > 0;
                   });
        };
        return std::ranges::any_of(meterDisplay.data.sources, hasLevel);
    }));
    // Two sines of 1 kHz at -20 dBFS are -20 LUFS: two fifths of the way down.
    EXPECT_TRUE(Await([&] {
        int16_t row = 0;
        GraphRenderRequest view{.plotWidth = 1, .columns = &row, .samples = 1, .plotHeight = 500};
        graph.PrepareView(view);
        return std::abs(row - 200) <= 2;
    }));
    graph.UnregisterVisClient(&graphDisplay);
    meters.UnregisterVisClient(&meterDisplay);
}

}  // namespace
