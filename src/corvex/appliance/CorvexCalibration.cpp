#include "corvex/appliance/CorvexCalibration.h"

#include <cmath>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "platform/files/File.h"

namespace {

constexpr uint32_t kFactoryAccessClass = 1;
constexpr int kStepsPerDb = 100, kRangeSteps = 300;
constexpr int kTrimsInColumn = 5;

}  // namespace

void CCorvexCalibration::Declare(CNfBuilder& tree, const CNfPbAudioList& channels) {
    trims_.clear();
    tree.SetGroupTitle(MakeTitle("Calibration|Cal"), "calibration");
    for (int i = 0; i < channels.GetChannelCount(); ++i) {
        CNfPbAudioCh* const channel = channels.GetChannel(i);
        const std::string key = "cal_" + channel->key;
        const std::string title = channel->title.GetLongestText() + ": %.02f dB|Ch {n}: %.02f";
        const NfRow row{.key = key.c_str(),
                        .title = title.c_str(),
                        .type = nffloat,
                        .min = -kRangeSteps,
                        .max = channel->isInput ? kRangeSteps : 0,  // an output has no room above full scale
                        .scale = kStepsPerDb,
                        .set = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset,
                        .helpId = "calibration_trim"};
        auto parameter = NfMakeParameter(row, this, i);
        parameter->callbackIndex = i;
        parameter->accessBits = kFactoryAccessClass;
        parameter->userMask = 0;
        if (i > 0 && i % kTrimsInColumn == 0) tree.MarkNextColumn();
        trims_.push_back({channel, tree.AddParameter(std::move(parameter))});
    }
}

void CCorvexCalibration::Load(const std::string& homeFolder) {
    path_ = homeFolder + "calibration.cfg";
    const std::vector<std::string> lines = SplitString(platform::ReadWholeFile(path_).value_or(""), '\n');
    for (const Trim& trim : trims_) {
        const std::string start = trim.parameter->key + "=";
        for (const std::string& line : lines) {
            if (line.starts_with(start)) trim.parameter->SetValueText(nullptr, line.substr(start.size()));
        }
    }
    hasChanged_ = false;
}

void CCorvexCalibration::SaveChanges() {
    if (!hasChanged_.exchange(false)) return;
    std::string text;
    for (const Trim& trim : trims_) text += trim.parameter->key + "=" + trim.parameter->GetValueText() + "\n";
    if (!platform::WriteWholeFile(path_, text)) hasChanged_ = true;
}

void CCorvexCalibration::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || (kind != NfKind::Changed && kind != NfKind::ClientChanged)) return;
    CNfPbAudioCh& channel = *trims_[static_cast<size_t>(parameter->callbackIndex)].channel;
    const double gain = CNfPbAudioCh::kUnityGain * std::pow(10.0, parameter->GetFloatValue() / 20);
    (channel.isInput ? channel.inputGain : channel.outputGain) = static_cast<int32_t>(std::lround(gain));
    hasChanged_ = true;
}
