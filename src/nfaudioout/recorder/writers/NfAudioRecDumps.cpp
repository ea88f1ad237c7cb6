#include "nfaudioout/recorder/writers/NfAudioRecDumps.h"

#include <algorithm>
#include <array>

#include "newframeworklib/audio/NfAudioSet.h"

namespace {

constexpr int kDumpFrames = 4096;
constexpr int kAudibleDb = -54;

// Up to where audio of this rate fills its spectrum.
int GetBandwidthHz(int sampleRate) {
    constexpr std::pair<int, int> kBandwidths[] = {
        {11025, 4000},    {12000, 4000},    {44100, 16000},  {48000, 16000},  {88200, 32000},
        {96000, 32000},   {128000, 64000},  {176400, 64000}, {192000, 64000}, {256000, 128000},
        {300000, 128000}, {352800, 128000}, {384000, 128000}};
    const auto* const found = std::ranges::find(kBandwidths, sampleRate, &std::pair<int, int>::first);
    return found != std::end(kBandwidths) ? found->second : 8000;
}

CLossyFLACSettings MakeReducerSettings(const CNfAudioRecStartParams& params) {
    const CLossyFLACSettings::Band audio{20, GetBandwidthHz(params.sampleRate)};
    CLossyFLACSettings settings{.channels = params.channels,
                                .sampleRate = params.sampleRate,
                                .samples24 = params.samples24,
                                .floorBands = {audio},
                                .peakBands = {audio}};
    const int kind = params.source ? params.source->type : eNfAudioSet_Unknown;
    const bool isComposite = kind == eNfAudioSet_MPX && params.channels == 1;
    if (isComposite) {
        settings.floorBands = {{20, 59500}};
        settings.peakBands = {{20, 18500}, {19500, 53500}};  // pilot and RDS go on when the programme is silent
    }
    if (isComposite || kind == eNfAudioSet_PreEmph) {
        settings.levelOffsetDb = 0;
        settings.minimumBits = 8;
    }
    return settings;
}

}  // namespace

CNfAudioRecDump::CNfAudioRecDump(const char* extension, bool timeRunsOn)
    : CNfAudioRecCommon({.extension = extension,
                         .channelGroup = kNfAudioGroupAll,
                         .blockFrames = kDumpFrames,
                         .delayFrames = kDumpFrames,
                         .shapeDelayFrames = CLossyFLAC::kDelayFrames,
                         .timeRunsOn = timeRunsOn}) {}

CNfAudioRecCommon::Fault CNfAudioRecDump::Prepare() {
    reducer_.Configure(MakeReducerSettings(GetParams()));
    return Fault::None;
}

CNfAudioRecCommon::Fault CNfAudioRecDump::OpenFile(const std::string& fileName) {
    const CNfAudioRecStartParams& params = GetParams();
    const bool isOpen =
        GetDump().Start(fileName, params.channels, params.sampleRate, CFileDumpInterface::ThreadMode::Direct);
    return isOpen ? Fault::None : Fault::Write;
}

bool CNfAudioRecDump::IsAudible(const int32_t* const* block, int frames) {
    reducer_.Analyse(block, frames);
    return reducer_.GetLevel() >= kAudibleDb;
}

CNfAudioRecCommon::Fault CNfAudioRecDump::Write(const int32_t* const* channels, int frames) {
    std::array<const void*, CFileDumpInterface::kMaxChannels> planes{};
    std::copy_n(channels, GetParams().channels, planes.begin());
    CFileDumpInterface& dump = GetDump();
    dump.FeedPlanar(GetParams().samples24 ? SampleType::Int24In32 : SampleType::Int16In32, planes.data(), frames);
    if (dump.IsActive()) return Fault::None;
    return dump.HasReachedLimit() ? Fault::SizeLimit : Fault::Write;
}

CNfAudioRecCommon::Fault CNfAudioRecDump::CloseFile(bool /*isLast*/) {
    GetDump().CloseDump();
    return Fault::None;
}

void CNfAudioRecFlac::Shape(int32_t* const* block, int frames) {
    CNfAudioRecDump::Shape(block, frames);  // first, so that the spectrum of this very block is known by now
    if (GetParams().reduced) reducer_.Reduce(block, frames);
}

CNfAudioRecWave::CNfAudioRecWave(int64_t limitBytes) : CNfAudioRecDump(".wav", false), limitBytes_(limitBytes) {
    dump_.SetSizeLimit(limitBytes);
}

CNfAudioRecCommon::Fault CNfAudioRecWave::Prepare() {
    dump_.SetFormat(GetParams().waveFormat);
    return CNfAudioRecDump::Prepare();
}
