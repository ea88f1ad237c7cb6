#include "nfguipages/audio/local/VoDivLocalAudioCore.h"

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace nfgui {
namespace {

constexpr int kEqBandCount = 12;
constexpr int kMicrophoneMeterRing = 1000;

speakercomp::SpeakerCompInit DescribeOutput(const CVoDivLocalAudioSettings& settings) {
    speakercomp::SpeakerCompInit init;
    init.channelCount = settings.has71 ? 8 : settings.has51 ? 6 : 2;
    init.wideSamples = true;
    init.outputTitle = settings.monitorCaption;
    init.options.masterMute = true;
    init.options.signalGenerator = true;
    return init;
}

// Without what serves only loudspeakers in a room.
speakercomp::SpeakerCompInit DescribeMicrophone(const CVoDivLocalAudioSettings& settings) {
    speakercomp::SpeakerCompInit init;
    init.meterRingLength = kMicrophoneMeterRing;
    init.outputTitle = settings.microphoneCaption;
    init.outputMeterGroup = 1;
    speakercomp::SpeakerCompOptions& options = init.options;
    options.inputMeters = options.limiterMeters = options.delays = options.loudness = false;
    options.volumeHighPass = options.channelTest = false;
    return init;
}

}  // namespace

void CVoDivLocalAudioCore::Init(CNfBuilder& tree, CNfVisMeters& meters, const CVoDivLocalAudioSettings& settings,
                                Index index) {
    DebugPrintf("Local Audio Core %i Init 1\n", index);
    if (index == kOutput) tree.AddParameter(NfMakeParameter(NfLabel("page_placeholder_preset", "", NfFlag::WebHidden)));

    DebugPrintf("Local Audio Core %i Init 2\n", index);
    speakercomp::SpeakerCompInit init = index == kOutput ? DescribeOutput(settings) : DescribeMicrophone(settings);
    init.tree = &tree;
    init.meters = &meters;
    init.sampleRate = kRateHz;
    init.options.eq = true;
    init.eqBandCounts.fill(kEqBandCount);
    if (init.channelCount == 2) init.UseStereoNames();

    DebugPrintf("Local Audio Core %i Init 3\n", index);
    processor_.Init(init);

    DebugPrintf("Local Audio Core %i Init 4\n", index);
    CNfAudioList& list = *tree.GetCurrentAudioList();
    list.name = "claud";
    if (index == kOutput) return;
    outputSet_ = list.CreateAudioSet(
        {.title = MakeTitlePair("", "Client Mic Input|Client\nMic Input|Client Mic In|Client\nMic In|Client Mic|C Mic",
                                "Remote Mic Input|Remote\nMic Input|Remote Mic In|Remote\nMic In|Remote Mic|R Mic"),
         .groupTitle = settings.title.first,
         .sampleRate = kRateHz});
    outputSet_->helpId = "client_mic_set";
}

void CVoDivLocalAudioCore::ProcessMic(int32_t* const* channels, int frames) {
    processor_.GetCore()->Process(channels, channels, frames);
    outputSet_->ApplyDelay(channels, frames);
}

}  // namespace nfgui
