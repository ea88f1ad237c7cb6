#include "speakercomp/SpeakerMeters.h"

#include <algorithm>
#include <string>
#include <tuple>

#include "newframeworklib/vis/NfVisMeters.h"

namespace speakercomp {
namespace {

using Data = speakercompMeterData;

// Of a group's scale; its channels follow.
enum Id : int { kInputId = 644501, kBassLimiterId = 644510, kProtectionId = 644519, kOutputId = 644528 };

constexpr int kBarGradients[] = {0, 3};
constexpr float kReductionDecay = 0.975F;

}  // namespace

struct CSpeakerMeters::Group {
    const char* name;
    Id id;
    bool isReduction;
    std::array<PerChannel<uint16_t> Data::*, 2> bars;  // drawn over each other; the second may be null
};

void CSpeakerMeters::Declare(const SpeakerCompInit& init, std::function<Data()> read) {
    meters_ = init.meters;
    read_ = std::move(read);
    const int channels = init.GetChannelCount();
    if (init.options.inputMeters) {
        DeclareGroup({"spk_input", kInputId, false, {&Data::inputLevel}}, init.inputTitle,
                     init.inputCount > 0 ? std::min(init.inputCount, channels) : channels);
    }
    if (init.options.limiterMeters) {
        DeclareGroup({"spk_basslim", kBassLimiterId, true, {&Data::bassReduction, &Data::bassPeakReduction}},
                     init.bassLimiterTitle, channels);
        DeclareGroup({"spk_lim", kProtectionId, true, {&Data::protectionReduction, &Data::protectionPeakReduction}},
                     init.protectionTitle, channels);
    }
    if (init.options.outputMeters) {
        DeclareGroup({"spk_output", kOutputId, false, {&Data::outputLevel, &Data::levelAfterBassLimiter}},
                     init.outputTitle, channels);
    }
}

void CSpeakerMeters::DeclareGroup(const Group& group, const CStringAbbr& title, int count) {
    const std::string name = group.name;
    CNfMeterSourceDesc& scale = meters_->AddMeter(this, kNfMeterScale, name + "_range", group.id, group.id);
    const int topCentiDb = group.isReduction ? 0 : 1200;
    scale.AddConstant(kNfMeterScaleOffset, topCentiDb);
    scale.AddConstant(kNfMeterScaleTop, topCentiDb);
    scale.AddConstant(kNfMeterScaleBottom, group.isReduction ? -1240 : -5400);
    scale.AddConstant(kNfMeterScaleSpan, group.isReduction ? 1240 : 6200);

    for (int c = 0; c < count; ++c) {
        CNfMeterSourceDesc& meter = meters_->AddMeter(this, group.isReduction ? kNfMeterInvertedBar : kNfMeterBar,
                                                      name + std::to_string(c), group.id, group.id + 1 + c);
        meter.groupName = name;
        meter.title = title;
        for (int layer = 0; layer < 2 && group.bars[layer]; ++layer) {
            const uint16_t* const level = &(record_.*group.bars[layer])[c];
            meter.AddDataItemSource(kNfMeterLevel + layer, level)->decay = group.isReduction ? kReductionDecay : 0;
            meter.AddConstant(kNfMeterGradient + layer, kBarGradients[layer]);
        }
    }
}

void CSpeakerMeters::OnMeterRefresh(CNfVisMeters*, int) {
    const auto layout = [this] { return std::tuple(record_.channelCount, record_.showLimiters, record_.limitsBass); };
    const auto before = layout();
    record_ = read_();
    if (layout() != before) meters_->PublishMeterData(this);
}

void CSpeakerMeters::OnMeterItem(CNfMeterDataItemSource* item) {
    if (item->kind < kNfMeterGradient || item->kind >= kNfMeterPeakGradient) return;
    item->value = static_cast<uint16_t>(record_.bypass ? item->value | kNfMeterGrey : item->value & ~kNfMeterGrey);
}

void CSpeakerMeters::OnMeterVisibility(std::vector<CNfMeterVisibility>& list) {
    for (CNfMeterVisibility& meter : list) {
        const int group = meter.desc->groupId;
        const int channel = std::max(meter.desc->id - group - 1, 0);
        const bool isLimiter = group == kBassLimiterId || group == kProtectionId;
        meter.shown = channel < record_.channelCount && (!isLimiter || record_.showLimiters) &&
                      (group != kBassLimiterId || record_.limitsBass);
    }
}

}  // namespace speakercomp
