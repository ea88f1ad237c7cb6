#include "speakercomp/SpeakerMeters.h"

#include <algorithm>
#include <tuple>

#include "newframeworklib/vis/meters/NfMeterTable.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"

namespace speakercomp {
namespace {

using Data = speakercompMeterData;

// Displays only compare these numbers. They may change, as long as they differ.
enum Group : int { kInput = 644501, kBassLimiter = 644510, kProtection = 644519, kOutput = 644528 };

constexpr float kReductionFall = 0.975F;
// A full bar is +12 dBFS and an empty one 62 dB less. The scale goes on to its next tick, for displays with room below.
constexpr NfMeterRange kLevelDb{.top = 12, .bottom = -54, .span = 62}, kReductionDb{.top = 0, .bottom = -12.4F};

constexpr NfMeterRow kInputRows[] = {
    NfMeterScale("spk_input_range", kInput, kLevelDb),
    {.name = "spk_input{i}",
     .group = kInput,
     .groupName = "spk_input",
     .repeat = true,
     .items = {{kNfMeterLevel, NfField<&Data::inputLevel>}, {kNfMeterGradient, NfMeterColour::Amber}}},
};
constexpr NfMeterRow kBassLimiterRows[] = {
    NfMeterScale("spk_basslim_range", kBassLimiter, kReductionDb),
    {.type = kNfMeterInvertedBar,
     .name = "spk_basslim{i}",
     .group = kBassLimiter,
     .groupName = "spk_basslim",
     .repeat = true,
     .items = {{kNfMeterLevel, NfField<&Data::bassReduction>, kReductionFall},
               {kNfMeterGradient, NfMeterColour::Amber},
               {kNfMeterLevel + 1, NfField<&Data::bassPeakReduction>, kReductionFall},
               {kNfMeterGradient + 1, NfMeterColour::Red}}},
};
constexpr NfMeterRow kProtectionRows[] = {
    NfMeterScale("spk_lim_range", kProtection, kReductionDb),
    {.type = kNfMeterInvertedBar,
     .name = "spk_lim{i}",
     .group = kProtection,
     .groupName = "spk_lim",
     .repeat = true,
     .items = {{kNfMeterLevel, NfField<&Data::protectionReduction>, kReductionFall},
               {kNfMeterGradient, NfMeterColour::Amber},
               {kNfMeterLevel + 1, NfField<&Data::protectionPeakReduction>, kReductionFall},
               {kNfMeterGradient + 1, NfMeterColour::Red}}},
};
constexpr NfMeterRow kOutputRows[] = {
    NfMeterScale("spk_output_range", kOutput, kLevelDb),
    {.name = "spk_output{i}",
     .group = kOutput,
     .groupName = "spk_output",
     .repeat = true,
     .items = {{kNfMeterLevel, NfField<&Data::outputLevel>},
               {kNfMeterGradient, NfMeterColour::Amber},
               {kNfMeterLevel + 1, NfField<&Data::levelAfterBassLimiter>},
               {kNfMeterGradient + 1, NfMeterColour::Red}}},
};

}  // namespace

void CSpeakerMeters::Declare(const SpeakerCompInit& init, std::function<Data()> read) {
    meters_ = init.meters;
    read_ = std::move(read);
    const int channels = init.GetChannelCount();
    CNfMeterDeclarer declarer(*meters_, this, record_);
    if (init.options.inputMeters) {
        const int inputs = init.inputCount > 0 ? std::min(init.inputCount, channels) : channels;
        declarer.Titled(init.inputTitle).Repeat(inputs).Declare(kInputRows);
    }
    declarer.Repeat(channels);
    if (init.options.limiterMeters) {
        declarer.Titled(init.bassLimiterTitle).Declare(kBassLimiterRows);
        declarer.Titled(init.protectionTitle).Declare(kProtectionRows);
    }
    declarer.BeforeAdd([&init](CNfMeterSourceDesc& meter) { meter.groupId += init.outputMeterGroup; });
    if (init.options.outputMeters) declarer.Titled(init.outputTitle).Declare(kOutputRows);
}

void CSpeakerMeters::OnMeterRefresh(CNfVisMeters*, int phase) {
    if (phase != 0) {
        record_ = {.channelCount = record_.channelCount,
                   .bypass = record_.bypass,
                   .showLimiters = record_.showLimiters,
                   .limitsBass = record_.limitsBass};
        return;
    }
    const auto layout = [this] { return std::tuple(record_.channelCount, record_.showLimiters, record_.limitsBass); };
    const auto before = layout();
    record_ = read_();
    if (layout() != before) meters_->PublishMeterData(this);
}

void CSpeakerMeters::OnMeterItem(CNfMeterDataItemSource* item) {
    item->SetGrey(record_.bypass);
}

void CSpeakerMeters::OnMeterVisibility(std::vector<CNfMeterVisibility>& list) {
    for (CNfMeterVisibility& meter : list) {
        const int group = meter.desc->groupId, channel = meter.desc->id;
        const bool isLimiter = group == kBassLimiter || group == kProtection;
        meter.shown = channel < record_.channelCount && (!isLimiter || record_.showLimiters) &&
                      (group != kBassLimiter || record_.limitsBass);
    }
}

}  // namespace speakercomp
