#include "speakercomp/SpeakerPages.h"

#include <algorithm>
#include <string>
#include <vector>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "speakercomp/AutoMuteNf.h"
#include "speakercomp/SpeakerRows.h"

namespace speakercomp {
namespace {

using namespace rows;

constexpr int kManyChannels = 4;  // fewer have short pages, which become sections of the first
constexpr int kRedirectionChannels = 6;
constexpr int kLoudnessBandsInSection = 2, kEqBandsInSection = 4;

std::string Replaced(std::string text, const char* mark, const std::string& by) {
    SearchReplace(text, mark, by);
    return text;
}

// The longest form once with the longest name; then all forms with the shortest.
CStringAbbr Named(const CStringAbbr& forms, const CStringAbbr& name) {
    CStringAbbr title;
    std::string last;
    const auto add = [&](const std::string& form, const std::string& filling) {
        std::string text = Replaced(form, "{name}", filling);
        if (text != last) title.Add(last = std::move(text));
    };
    add(forms.GetLongestText(), name.GetLongestText());
    for (int i = 0; !forms.Get(i).empty(); ++i) add(forms.Get(i), name.GetShortest());
    return title;
}

// All channels and bands of a row share their help: "eq[{ch}].peq[{i}].level" has "spk_eq.peq.level".
std::string HelpIdOf(const NfRow& row) {
    if (*row.helpId) return row.helpId;
    std::string id = std::string("spk_") + row.key;
    for (const char* mark : {"[{i}]", "[{ch}]", "_{i}", "{i}", "{ch}"}) SearchReplace(id, mark, "");
    return id;
}

class CPageDeclarer {
public:
    explicit CPageDeclarer(const SpeakerPagesSetup& setup)
        : setup_(setup),
          init_(setup.init),
          options_(init_.options),
          tree_(*init_.tree),
          channels_(init_.GetChannelCount()),
          filteredChannels_(options_.perChannelFilters ? channels_ : 1) {}

    KeptParameters Declare();

private:
    // What a row is declared for.
    struct Place {
        int item = 0;
        int channel = 0;
        const CStringAbbr* name = nullptr;  // null: that of the channel
    };

    void DeclareMain();
    void DeclareVolume();
    void DeclareSignalGenerator();
    void DeclareLevels();
    void DeclareBypass();
    void DeclareRedirection();
    void DeclareMuteAndSolo();
    void DeclareBandLimits();
    void DeclareVolumeHighPass();
    void DeclareDelayAndPhase();
    void DeclareCoupling();
    void DeclareProtection();
    void DeclareZoneControl();
    void DeclareRouting();
    void DeclareLoudness();
    void DeclareFilterPages(const char* key, const char* title, std::span<const NfRow> band, int channel, int count);
    void GreyCoupledChannels();

    void Page(const std::string& key, const CStringAbbr& title);
    void Section(const std::string& key, const CStringAbbr& title);
    void ShortPage(const char* key, const char* titles);
    void BandSection(const std::string& pageKey, int first, int count);

    template <class Record>
    CNfParameter* AddTo(CNfParameterCallback* owner, Record& record, const NfRow& row, Place place);
    CNfParameter* Add(const NfRow& row, Place place);
    CNfParameter* Add(const NfRow& row) { return Add(row, Place{}); }
    void AddAll(std::span<const NfRow> rows, int item = 0);
    std::vector<CNfParameter*> AddColumn(const NfRow& row, int channels);
    void AddCoupled(const NfRow& coupler, const NfRow& row);
    void AddLink(CNfParameter* master, const std::string& suffix, const std::string& key = "");
    void AddLevelLinks(const char* suffix);
    CNfParameter* Locked(CNfParameter* parameter);
    CStringAbbr ChannelName(int channel) const;

    const SpeakerPagesSetup& setup_;
    const SpeakerCompInit& init_;
    const SpeakerCompOptions& options_;
    CNfBuilder& tree_;
    const int channels_, filteredChannels_;

    KeptParameters kept_;
    CNfParameter *lock_ = nullptr, *bypass_ = nullptr;
    std::array<CNfParameter*, kMaxPairs> commonEq_{}, commonDelay_{};
    PerChannel<std::vector<CNfParameter*>> filtersOf_;
    std::vector<CNfParameter*> delays_;
};

KeptParameters CPageDeclarer::Declare() {
    DeclareMain();
    if (options_.signalGenerator && channels_ >= kManyChannels) DeclareSignalGenerator();
    DeclareLevels();
    DeclareBypass();
    if (options_.bassRedirection && options_.perChannelFilters && channels_ >= kRedirectionChannels) {
        DeclareRedirection();
    }
    if (options_.muteAndSolo) DeclareMuteAndSolo();
    setup_.notify(SpeakerNotice::AfterMuteAndSolo);
    if (options_.filters) DeclareBandLimits();
    DeclareDelayAndPhase();
    if (options_.delays && channels_ >= 2) DeclareCoupling();
    setup_.notify(SpeakerNotice::AfterCoupling);
    if (options_.protection) DeclareProtection();
    DeclareZoneControl();
    setup_.notify(SpeakerNotice::AfterZoneControl);
    if (init_.routingInputCount > 0) DeclareRouting();
    if (options_.loudness) DeclareLoudness();
    setup_.notify(SpeakerNotice::AfterLoudness);
    for (int c = 0; options_.eq && c < filteredChannels_; ++c) {
        DeclareFilterPages("spk_eq_", "{name} EQ", kEqBand, c, std::min(init_.eqBandCounts[c], kEqBands));
    }
    for (int c = 0; c < filteredChannels_; ++c) {
        DeclareFilterPages("spk_allpass_", "{name} Allpass", kAllPass, c, std::min(init_.allPassCount, kAllPasses));
    }
    GreyCoupledChannels();
    setup_.notify(SpeakerNotice::AfterAllPages);
    return kept_;
}

// --- Pages ---

void CPageDeclarer::DeclareMain() {
    Page("spk_main", MakeTitle("Main"));
    if (channels_ < kManyChannels) Section("spk_main", MakeTitle("Main"));
    if (options_.lock) lock_ = Add(kLock);
    Add(NfPresetName("Reference Settings"));
    if (options_.ownVolume) DeclareVolume();
    if (options_.keyboardVolume && kept_.volume) Add(kKeyboardVolume);
    if (options_.masterMute) kept_.mute = Add(kMute);
    bypass_ = Add(kBypass);
    for (const char* key : {"placeholder_audiopage", "placeholder_presetpages"}) {
        NfRow anchor = NfLabel(key, "");
        anchor.clear = NfFlag::Visible;
        CNfTableDeclarer(tree_, nullptr).Declare(anchor);
    }
}

void CPageDeclarer::DeclareVolume() {
    CNfParameter* volume = init_.volume;
    if (!volume) {
        std::unique_ptr<CNfParameter> own = NfMakeParameter(kVolume);
        own->title = init_.volumeTitle;
        own->SetQuiet(init_.startVolume);
        own->Set(NfFlag::Visible, false);
        volume = tree_.AddParameter(std::move(own));
    }
    volume->minValue = 0;
    volume->maxValue = kFullVolume;
    volume->curve = kVolumeDb;
    volume->Set(kNoPreset);
    if (options_.linkVolume && init_.volume) {
        std::unique_ptr<CNfParameter> link = CNfParameter::ConstructLinked(nullptr, volume);
        link->Set(NfFlag::Visible, false);
        volume = tree_.AddParameter(std::move(link));
    }
    volume->Set(NfFlag::Visible, false);
    kept_.volume = Locked(volume);
    AddLink(volume, "main");
}

void CPageDeclarer::DeclareSignalGenerator() {
    Page("spk_pink", MakeTitle("Signal Generator|Signal Gen|Signal"));
    AddColumn(kTestSignal, channels_);
    Add(kSignalType);
    setup_.controls.Declarer(tree_).Declare(kToneFrequency);  // may be swept in spite of the lock
}

void CPageDeclarer::DeclareLevels() {
    ShortPage("spk_levels", "Levels");
    kept_.masterGain = Add(kMasterGain);
    if (options_.stereoWidth && channels_ == 2) Add(kStereoWidth);
    if (options_.ownVolume) AddColumn(kLevel, channels_);
}

void CPageDeclarer::DeclareBypass() {
    ShortPage("spk_bypass", "Bypass");
    AddLink(bypass_, "");
    Add(kMasterBypassGain);
    if (channels_ >= 2) AddColumn(kBypassGain, channels_);
}

void CPageDeclarer::DeclareRedirection() {
    Page("spk_bass_redir", MakeTitle("Bass Redirection|Bass Redir|Bass"));
    AddColumn(kRedirection, channels_);
    const std::vector<CNfParameter*> lowPasses = AddColumn(kRedirectLowPass, channels_);
    for (size_t c = 0; c < lowPasses.size(); ++c) filtersOf_[c].push_back(lowPasses[c]);
}

void CPageDeclarer::DeclareMuteAndSolo() {
    ShortPage("spk_mute", "Mute, Solo");
    const bool hasBoth = channels_ >= kManyChannels;
    if (hasBoth || options_.stereoMutes) AddColumn(kChannelMute, channels_);
    if (hasBoth || !options_.stereoMutes) AddColumn(kChannelSolo, channels_);
}

void CPageDeclarer::DeclareBandLimits() {
    if (options_.loudness && options_.volumeHighPass) {
        DeclareVolumeHighPass();
    } else {
        ShortPage("spk_filters", "X-over");
    }
    const auto addFilters = [&](const NfRow& row) {
        const std::vector<CNfParameter*> filters = AddColumn(row, filteredChannels_);
        for (size_t c = 0; c < filters.size(); ++c) filtersOf_[c].push_back(filters[c]);
    };
    addFilters(kHighPass);
    setup_.notify(SpeakerNotice::BetweenHighAndLowPass);
    addFilters(kLowPass);
}

// Its switch stands both with its own settings and with the filters that it overrides.
void CPageDeclarer::DeclareVolumeHighPass() {
    if (channels_ >= kManyChannels) Page("spk_filters", MakeTitle("X-over"));
    Section("spk_vb_hpf", MakeTitle("Volume-based HPF|VB HPF"));
    CNfParameter* const enable = Add(kVolumeHighPass);
    kept_.highPassReadout = Add(kVolumeHighPassReadout);
    for (const int point : {0, 1}) AddAll(kVolumeHighPassPoint, point);
    Section("spk_filters", MakeTitle("X-over"));
    AddLink(enable, "vb_hpf");
}

void CPageDeclarer::DeclareDelayAndPhase() {
    const bool isOnePage = channels_ >= kManyChannels;
    const bool hasChannelTest = options_.channelTest && channels_ >= kManyChannels;
    if (options_.delays || hasChannelTest) ShortPage("spk_delay", isOnePage ? "Delay, Phase|Delay" : "Delay");
    if (options_.delays) {
        if (!isOnePage) AddLevelLinks("delay");
        NfRow all = kAllDelay, each = kDelay;
        all.min = each.min = -init_.maxDelaySamples;
        all.max = each.max = init_.maxDelaySamples;
        Add(kDefeatDelay);
        Add(all);
        delays_ = AddColumn(each, channels_);
    }
    if (hasChannelTest) AddAll(kChannelTest);
    if (!options_.phase) return;
    if (!isOnePage || !(options_.delays || hasChannelTest)) ShortPage("spk_phase", "Phase");
    AddColumn(kInvert, channels_);
}

void CPageDeclarer::DeclareCoupling() {
    ShortPage("spk_common", "Channel Coupling|Coupling");
    const auto addColumn = [&](NfRow row, const char* helpId, std::array<CNfParameter*, kMaxPairs>& added) {
        row.helpId = helpId;
        tree_.MarkNextColumn();
        const std::string keys = row.key;
        for (int pair = 0; pair < channels_ / 2; ++pair) {
            const std::string key = Replaced(keys, "{pair}", kPairKeys[pair]);
            CStringAbbr name = init_.pairNames[pair];
            if (name.IsEmpty()) name = std::to_string(2 * pair + 1) + "-" + std::to_string(2 * pair + 2);
            row.key = key.c_str();
            added[pair] = Add(row, {.item = pair, .name = &name});
        }
    };
    addColumn(kCommonEq, "spk_common_pair_eq", commonEq_);
    addColumn(kCommonDelay, "spk_common_pair_delay", commonDelay_);
}

void CPageDeclarer::DeclareProtection() {
    ShortPage("spk_protection", "Protection Limiting|Protection");
    AddLevelLinks("protection");
    if (init_.meters && !options_.alwaysShowLimiters && !options_.neverShowLimiters) Add(kShowLimiters);
    AddCoupled(kBassThresholds, kBassThreshold);
    AddCoupled(kThresholds, kThreshold);
    if (options_.volumeLimits) AddCoupled(kVolumeLimits, kVolumeLimit);
}

void CPageDeclarer::DeclareZoneControl() {
    const bool hasAutoMute = options_.autoMute && kept_.volume;
    const bool hasStartupVolume = options_.startupVolume && kept_.volume;
    if (!hasAutoMute && !hasStartupVolume && !options_.ping) return;
    Page("spk_zone", MakeTitle("Zone Control|Zone"));
    if (hasAutoMute) setup_.autoMute.Init(*kept_.volume, tree_);
    if (hasStartupVolume) AddAll(kStartupVolume);
    if (options_.ping) AddAll(kPing);
}

void CPageDeclarer::DeclareRouting() {
    Page("spk_routing", MakeTitle("Source Routing|Routing"));
    const int inputs = std::min(init_.routingInputCount, kMaxInputs);
    for (int c = 0; c < channels_; ++c) {
        RoutingToggles& toggles = setup_.preset.GetFields().routing[c];
        toggles.input[c % inputs] = 1;
        tree_.MarkNextColumn();
        for (int input = 0; input < inputs; ++input) AddTo(&setup_.preset, toggles, kRoute, {input, c});
    }
}

void CPageDeclarer::DeclareLoudness() {
    Page("spk_loudness", MakeTitle("Loudness"));
    const int count = std::min(init_.loudnessBandCount, kLoudnessBands);
    CNfParameter* enable = nullptr;
    for (int band = 0; band < count; ++band) {
        if (band % kLoudnessBandsInSection == 0) {
            const std::string section = std::to_string(band / kLoudnessBandsInSection + 1);
            BandSection("spk_loudness", band, std::min(kLoudnessBandsInSection, count - band));
            AddLink(kept_.volume, "loudness" + section);
            if (enable) {
                AddLink(enable, "", enable->key + "_link" + section);
            } else {
                enable = Add(kLoudnessOn);
            }
        }
        AddAll(kLoudnessBand, band);
        kept_.loudnessReadouts[band] = Add(kLoudnessReadout, {.item = band});
    }
}

void CPageDeclarer::DeclareFilterPages(const char* key, const char* title, std::span<const NfRow> band, int channel,
                                       int count) {
    if (count <= 0) return;
    const std::string pageKey = key + std::to_string(channel);
    Page(pageKey, Named(MakeTitle(title), ChannelName(channel)));
    FilterBlock& block = setup_.preset.GetFields().settings.filters[channel];
    for (int i = 0; i < count; ++i) {
        if (i % kEqBandsInSection == 0) BandSection(pageKey, i, std::min(kEqBandsInSection, count - i));
        for (const NfRow& row : band) filtersOf_[channel].push_back(AddTo(&setup_.preset, block, row, {i, channel}));
    }
}

void CPageDeclarer::GreyCoupledChannels() {
    for (size_t pair = 0; pair < kMaxPairs && commonEq_[pair]; ++pair) {
        const size_t second = 2 * pair + 1;
        for (CNfParameter* filter : filtersOf_[second])
            filter->AddAutoGrayCondition(NfGray::NotEqual, commonEq_[pair], 0);
        delays_[second]->AddAutoGrayCondition(NfGray::NotEqual, commonDelay_[pair], 0);
    }
}

// --- Means ---

void CPageDeclarer::Page(const std::string& key, const CStringAbbr& title) {
    tree_.SetGroupTitle(title, key.c_str());
}

void CPageDeclarer::Section(const std::string& key, const CStringAbbr& title) {
    tree_.SetSectionTitle(title, key.c_str());
    tree_.MarkNextParameter();
}

void CPageDeclarer::ShortPage(const char* key, const char* titles) {
    if (channels_ < kManyChannels) {
        Section(key, MakeTitle(titles));
    } else {
        Page(key, MakeTitle(titles));
    }
}

void CPageDeclarer::BandSection(const std::string& pageKey, int first, int count) {
    const std::string range = std::to_string(first + 1) + "-" + std::to_string(first + count);
    Section(pageKey + "_" + range, MakeTitle(("Bands " + range).c_str()));
}

template <class Record>
CNfParameter* CPageDeclarer::AddTo(CNfParameterCallback* owner, Record& record, const NfRow& row, Place place) {
    const CStringAbbr name = place.name ? *place.name : ChannelName(place.channel);
    CNfParameter* added = nullptr;
    CNfTableDeclarer(tree_, owner, record)
        .BeforeAdd([&](CNfParameter& parameter, const NfRow&, int) {
            added = &parameter;
            if (row.control == nfcoupler) parameter.InitAsCoupler(row.max);
            parameter.helpId = HelpIdOf(row);
            parameter.key = Replaced(parameter.key, "{ch}", std::to_string(place.channel));
            parameter.title = Named(parameter.title.first, name);
            for (auto& special : parameter.valueTitles) special.title = Named(special.title, name);
        })
        .DeclareItem({&row, 1}, place.item);
    return Locked(added);
}

CNfParameter* CPageDeclarer::Add(const NfRow& row, Place place) {
    if (row.field.recordType == &NfTable::kRecordType<PresetValues>) {
        return AddTo(&setup_.preset, setup_.preset.GetFields(), row, place);
    }
    if (row.field.find || row.id >= 0) return AddTo(&setup_.controls, setup_.controls.GetFields(), row, place);
    return AddTo(nullptr, setup_.controls.GetFields(), row, place);
}

void CPageDeclarer::AddAll(std::span<const NfRow> rows, int item) {
    for (const NfRow& row : rows) Add(row, {.item = item});
}

std::vector<CNfParameter*> CPageDeclarer::AddColumn(const NfRow& row, int channels) {
    tree_.MarkNextColumn();
    std::vector<CNfParameter*> column;
    for (int c = 0; c < channels; ++c) column.push_back(Add(row, {c, c}));
    return column;
}

void CPageDeclarer::AddCoupled(const NfRow& coupler, const NfRow& row) {
    CNfParameter* const head = Add(coupler);
    for (int c = 0; c < channels_; ++c) head->AddGroupedParameter(Add(row, {c, c}));
}

void CPageDeclarer::AddLink(CNfParameter* master, const std::string& suffix, const std::string& key) {
    if (!master) return;
    std::unique_ptr<CNfParameter> link = CNfParameter::ConstructLinked(nullptr, master, suffix.c_str());
    if (!key.empty()) link->key = key;
    tree_.AddParameter(std::move(link));
}

void CPageDeclarer::AddLevelLinks(const char* suffix) {
    AddLink(kept_.volume, suffix);
    AddLink(kept_.masterGain, suffix);
}

CNfParameter* CPageDeclarer::Locked(CNfParameter* parameter) {
    if (lock_) parameter->AddAutoGrayCondition(NfGray::NotEqual, lock_, 0);
    return parameter;
}

CStringAbbr CPageDeclarer::ChannelName(int channel) const {
    const CStringAbbr& name = init_.channelNames[channel];
    return name.IsEmpty() ? MakeTitle(std::to_string(channel + 1).c_str()) : name;
}

}  // namespace

KeptParameters DeclareSpeakerPages(const SpeakerPagesSetup& setup) {
    return CPageDeclarer(setup).Declare();
}

}  // namespace speakercomp
