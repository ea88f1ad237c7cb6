#include "corvex/MonitorOutputs.h"

#include <algorithm>

#include "corvex/BlockLimits.h"
#include "corvex/Cores.h"
#include "corvex/FactoryPresets.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfprocbase/audio/NfPbAudioReport.h"
#include "nfprocbase/status/NfPbSystemInfo.h"

namespace {

constexpr int kVolumeCurve = 36;
constexpr int kMinus10Db = 75, kFullVolume = 100;

struct Monitor {
    const char *core, *outputKey, *titles, *sourceTitles;
    const char *volumeKey, *volumeTitles;
    int volume;
    const char *left, *right;
};
constexpr Monitor kMonitors[CMonitorOutputs::kCount] = {
    {"hp", "headphone_out", "Headphone Output|Headphone Out|Headphone|HP Out", "Headphone Source|HP Source|HP Src",
     "headphone_volume", "Headphone Volume: %.01f dB|Headphone: %.01f dB|HP: %.01f dB", kMinus10Db, "hp_out_l",
     "hp_out_r"},
    {"spk", "speaker_out", "Speaker Output|Speaker Out|Speaker|Spk Out", "Speaker Source|Spk Source|Spk Src",
     "speaker_volume", "Speaker Volume: %.01f dB|Speaker: %.01f dB|Spk: %.01f dB", kMinus10Db, "spk_out_l",
     "spk_out_r"},
    {"aux", "aux_out", "Aux Output|Aux Out", "Aux Source|Aux Src", "aux_volume", "Aux Volume: %.01f dB|Aux: %.01f dB",
     kFullVolume, "aux_out_l", "aux_out_r"},
};

CVoDivAudioInitStruct DescribeOutput(CNfBuilder& tree, const Monitor& monitor, int sampleRate) {
    CVoDivAudioInitStruct config;
    config.tree = &tree;
    config.settingsFile = tree.primaryFile;
    config.outputKey = monitor.outputKey;
    config.rate = sampleRate;
    config.maxBlockFrames = kMaxBlockFrames;
    config.fifoAcrossThreads = true;
    config.defaultSourceName = "mpx_output";
    config.minSetValue = 0;  // not the outputs' own sets: they could be made to howl
    config.selectorTitle = config.sourceTitle = MakeTitle(monitor.sourceTitles);
    config.outputTitle = MakeTitle(monitor.titles);
    config.speakers.options.masterMute = config.speakers.options.eq = true;
    return config;
}

}  // namespace

CMonitorOutputs::CMonitorOutputs() {
    for (size_t i = 0; i < volumes_.size(); ++i) {
        const Monitor& monitor = kMonitors[i];
        volumes_[i] = NfMakeParameter({.key = monitor.volumeKey,
                                       .title = monitor.volumeTitles,
                                       .curve = kVolumeCurve,
                                       .value = monitor.volume,
                                       .helpId = "monitor_volume"});
    }
}

void CMonitorOutputs::DeclareVolumeLinks(CNfBuilder& tree) {
    tree.MarkNextColumn();
    for (const auto& volume : volumes_) tree.AddParameter(CNfParameter::ConstructLinked(nullptr, volume.get()));
}

void CMonitorOutputs::DeclareCores(CNfBuilder& tree, int sampleRate, const std::string& homeFolder) {
    CNfPresetManager* presets = nullptr;
    for (size_t i = 0; i < outputs_.size(); ++i) {
        const Monitor& monitor = kMonitors[i];
        EnterNextCore(tree, MakeTitle(monitor.titles, monitor.core));
        if (presets) {
            tree.AssignPresetManager(presets);
        } else {
            presets = &AddPresets(tree, kSpeakerPresets, homeFolder);
            headphoneContext_ = tree.GetContext();
        }
        CVoDivAudioInitStruct config = DescribeOutput(tree, monitor, sampleRate);
        tree.SetGroupTitle(MakeTitle(monitor.titles), monitor.outputKey);
        volumes_[i]->Set(NfFlag::Visible, false);
        config.volume = tree.AddParameter(std::move(volumes_[i]));
        outputs_[i].Init(config);
    }
}

void CMonitorOutputs::RefreshSources() {
    for (CNfAudioOut& output : outputs_) output.RefreshSources();
}

void CMonitorOutputs::AddTo(CNfPbSystemInfo& systemInfo) {
    for (CNfAudioOut& output : outputs_) {
        const auto createItems = [&output](CNfBuilder& tree, const CNfPbMonitorStatusOptions& options) {
            output.CreateStatusItems(tree, {.breakBefore = options.breakBefore, .startsGroup = options.startsGroup});
        };
        systemInfo.AddMonitorOutput({.createStatusItems = createItems});
    }
}

void CMonitorOutputs::GetBlock(size_t output, int32_t* const* leftAndRight, int frames) {
    outputs_[output].GetBlock(leftAndRight, 2, frames);
}

void CMonitorOutputs::UpdateStatus(const CNfPbAudioReport& device, bool areAllTaken) {
    if (device.rateHz == 0) return;  // nothing is known of its channels yet
    for (size_t i = 0; i < outputs_.size(); ++i) {
        const bool isCarried = std::ranges::any_of(device.outputs, [&](const CNfPbAudioReport::Output& output) {
            return output.key == kMonitors[i].left || output.key == kMonitors[i].right;
        });
        outputs_[i].SetConnected(isCarried || areAllTaken);
    }
}

void CMonitorOutputs::Stop() {
    for (CNfAudioOut& output : outputs_) output.Shutdown();
}
