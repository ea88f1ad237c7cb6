#include "nfguipages/displays/views/data_spectrum/DataSpectrumChoice.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/audio/NfAudioKinds.h"
#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/base/NfHoldings.h"
#include "newframeworklib/vis/data/NfVisData.h"

namespace nfgui {
namespace {

using Titles = std::vector<CStringAbbr>;

constexpr int kMostResolutions = 16;

std::optional<NfSpectrumDescription> Describe(const CNfVisData* stream) {
    const auto description = stream ? NfSpectrumDescription::Read(stream->GetDescriptor()) : std::nullopt;
    const bool isSound = description && description->binCount > 0 && description->binWidthHz > 0 &&
                         std::isfinite(description->binWidthHz) &&
                         description->binCount <= stream->GetConfig().maxItemSize / 2;
    return isSound ? description : std::nullopt;
}

// Answers which is chosen; the first, when the setting is missing or meant for a source that has more.
int Offer(CNfParameter* setting, const Titles& titles) {
    if (!setting) return 0;
    std::vector<CNfParameterMultistringItem> items;
    for (const CStringAbbr& title : titles) items.emplace_back(title, static_cast<int>(items.size()));
    const CNfMultistringList offered = setting->GetMultistringList();
    if (!offered || *offered != items) setting->UpdateMultiStringListTo(&items, nullptr);
    if (setting->FindMultistringIndex(setting->GetValue()) < 0) setting->SetValue(nullptr, 0);
    return std::clamp(setting->GetValue(), 0, std::max(static_cast<int>(titles.size()) - 1, 0));
}

}  // namespace

DataSpectrumChoice DataSpectrumChoice::Resolve(const CNfParameterList& settings, CNfModelHoldings& tree) {
    const CNfParameter* const sources = settings.FindByName("dataspectrum_source");
    const CNfMultistringItemPtr source = sources ? sources->GetCurrentMultistringItem() : nullptr;
    if (!source) return {};
    const std::string family = source->GetIdentifier();
    const auto first = Describe(tree.FindVisData(NfSpectrumStreamName(family, 0, "", 0).c_str()));
    if (!first) return {};

    const std::vector<NfSpectrumMode> modes = MakeSpectrumModes(first->modeFlags);
    Titles channels, resolutions, modeTitles;
    for (const int role : AudioSetRoles(first->audioSetKind)) channels.push_back(AudioChannelTitle(role));
    for (int i = 0; i < std::min(first->resolutionCount, kMostResolutions); ++i) {
        resolutions.emplace_back().sprintf("%iX", 1 << i);
    }
    for (const NfSpectrumMode& mode : modes) modeTitles.push_back(mode.title);
    const int channel = Offer(settings.FindByName("dataspectrum_sourcech"), channels);
    const int resolution = Offer(settings.FindByName("dataspectrum_sourceres"), resolutions);
    const int mode = Offer(settings.FindByName("dataspectrum_sourceflags"), modeTitles);

    const std::string name = NfSpectrumStreamName(family, resolution, modes.empty() ? "" : modes[mode].suffix, channel);
    CNfVisData* const bins = tree.FindVisData(name.c_str());
    const auto description = Describe(bins);
    if (!description) return {};
    const bool hasOwnMetadata = (description->metadataFlags & NfSpectrumDescription::kMetadataPerStream) != 0;
    return {.bins = bins,
            .metadata = tree.FindVisData(((hasOwnMetadata ? name : family) + "_metadata").c_str()),
            .description = *description,
            .sourceTitle = *source,
            .channelTitle = channels.size() > 1 ? channels[channel] : CStringAbbr()};
}

}  // namespace nfgui
