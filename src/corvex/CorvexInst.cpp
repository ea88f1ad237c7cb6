#include "corvex/CorvexInst.h"

#include <algorithm>

#include "corvex/FactoryPresets.h"
#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"

namespace {

struct Connection {
    const char* output;
    int source;
};
constexpr Connection kConnections[] = {
    {"pgm_out_l", COutputRing::kLeft},
    {"pgm_out_r", COutputRing::kRight},
    {"mpx_out_1", COutputRing::kComposite},
    {"mpx_out_2", COutputRing::kPilot},
};

int FindSource(const std::string& outputKey) {
    const auto* const found = std::find_if(std::begin(kConnections), std::end(kConnections),
                                           [&](const Connection& row) { return row.output == outputKey; });
    return found == std::end(kConnections) ? -1 : found->source;
}

// The following parameters and objects belong to a new core of the instance.
void EnterCore(CNfBuilder& tree, const CStringAbbr& title) {
    CNfBuilderContext context = tree.GetContext();
    context.core++;
    context.coreTitle = title;
    tree.SetContext(context);
}

}  // namespace

void CCorvexInst::SetChannels(CNfPbAudioList& list) {
    for (const CNfPbAudio* const device : list.GetDevices()) {
        if (device->IsMaster()) device_ = device;
    }
    outputs_.clear();
    for (int i = 0; i < list.GetChannelCount(); ++i) {
        const CNfPbAudioCh& channel = *list.GetChannel(i);
        const auto row = static_cast<size_t>(i);
        if (channel.key == "in_1_l") rowOf_.input1 = row;
        if (channel.key == "in_2_l") rowOf_.input2 = row;
        if (!channel.isInput) outputs_.push_back({row, channel.rateShift, FindSource(channel.key)});
    }
}

// --- Tree ---

bool CCorvexInst::OnInitFramework(CNfBuilder& tree, const Setup& setup, std::string& errorText) {
    sampleRate_ = setup.sampleRate;
    if (!road_.SetUp(sampleRate_, setup.pinsThreads, errorText)) return false;

    CNfBuilderContext context = tree.GetContext();
    context.instance++;
    context.instanceTitle = MakeTitle("Corvex", "CVX");
    context.coreTitle = MakeTitle("Input/Output|I/O", "io");
    tree.SetContext(context);  // a new instance begins with its first core
    DeclareInputOutput(tree, setup);
    EnterCore(tree, MakeTitle("Local Processor|Local Proc", "proc"));
    DeclareLocalProcessor(tree, setup);
    EnterCore(tree, MakeTitle("RDS", "rds"));
    road_.DeclareRds(tree, setup.webPort);
    return true;
}

void CCorvexInst::DeclareInputOutput(CNfBuilder& tree, const Setup& setup) {
    AddPresets(tree, kInputOutputPresets, setup.homeFolder);
    CNfTableDeclarer(tree, nullptr).Declare(NfPresetName("Reference Settings"));
    audioSets_.Create(tree, sampleRate_);
    input_.Declare(tree, sampleRate_, setup.hasConsole);
    processor_.DeclareSwitch(tree);
    input_.DeclareStatus(tree);
    road_.DeclareGenerator(tree);
    output_.Declare(tree);
    status_.Declare(tree, setup.hasConsole);
    // Remote displays put their preset pages here, and so open on the input's page.
    CNfTableDeclarer(tree, nullptr).Declare(NfLabel("page_placeholder_preset", "", NfFlag::WebHidden));
}

void CCorvexInst::DeclareLocalProcessor(CNfBuilder& tree, const Setup& setup) {
    AddPresets(tree, kProcessingPresets, setup.homeFolder);
    processor_.Declare(tree, sampleRate_);
    road_.DeclareLocalClipper(tree);
    processor_.DeclareStatus(tree);
}

void CCorvexInst::StartThreads() {
    FollowSettings(platform::TickCount());
    road_.Start();
}

// --- Audio thread ---

void CCorvexInst::ProcessBlock(int32_t* const* rows, int frames) {
    frames_ += frames;
    if (isStopping_ || !road_.BeginBlock(frames)) return WriteOutputs(rows, nullptr, frames);

    int32_t* const* const programme = road_.GetInput();
    TakeInput(rows, programme, frames);
    audioSets_.PushInput(programme, frames);
    processor_.Process(programme, frames);
    audioSets_.PushLocalProcessor(programme, frames);
    output_.ProcessProgramme(programme, frames);
    road_.CommitInput();

    int32_t* const* const finished = road_.GetOutput();
    int32_t* const* const processed = processedLimiter_.Process(finished, frames);
    int32_t* const composite = finished[COutputRing::kComposite];
    if (foreignRate_ != 0) {  // a pilot off 19 kHz must never go on the air
        for (const int row : {COutputRing::kComposite, COutputRing::kPilot}) {
            std::fill_n(finished[row], frames * COutputRing::kCompositeFactor, 0);
        }
    }
    output_.ProcessComposite(composite, frames * COutputRing::kCompositeFactor);
    audioSets_.PushOutputs(processed, composite, frames);
    const int32_t* const sources[] = {processed[0], processed[1], composite, finished[COutputRing::kPilot]};
    WriteOutputs(rows, sources, frames);
    road_.EndBlock();
}

void CCorvexInst::TakeInput(int32_t* const* rows, int32_t* const* programme, int frames) {
    InputRows sources{};
    sources[kInput1] = rows + rowOf_.input1;
    sources[kInput2] = rows + rowOf_.input2;
    input_.Select(sources, programme, frames);
    input_.InputStage(programme, frames);
}

// Without sources every output is silent.
void CCorvexInst::WriteOutputs(int32_t* const* rows, const int32_t* const* sources, int frames) const {
    for (const Output& output : outputs_) {
        const int samples = frames << output.rateShift;
        if (sources && output.source >= 0) {
            std::copy_n(sources[output.source], samples, rows[output.row]);
        } else {
            std::fill_n(rows[output.row], samples, 0);
        }
    }
}

void CCorvexInst::OnBlockEnd() {
    if (deviceWaits_ && !isStopping_) road_.AwaitNextBlock();
}

// --- Latency ---

void CCorvexInst::OnDeviceRestart(CNfPbAudio& device) {
    if (!device.IsMaster()) return;
    deviceWaits_ = device.IsFreeRunning();
    // Offline runs must repeat exactly, and how much of a dry run reaches the generator depends on timing.
    if (deviceWaits_) device.tuning.dryRunSamples = 0;
    road_.Restart(device.GetBufferSize() >> device.GetRateShift());
    foreignRate_ = device.GetOwnerRate() != sampleRate_ ? device.GetOwnerRate() : 0;
}

// At any other rate a restart would change nothing.
bool CCorvexInst::NeedsRestart() const {
    const int rate = foreignRate_;
    return rate == 44100 || rate == 48000;
}

double CCorvexInst::GetLatencyMs() const {
    const int road = road_.GetLatencyFrames();
    return road == 0 ? 0 : 1000.0 * (processor_.GetLatencyFrames() + road) / sampleRate_;
}

// --- Maintenance timers ---

void CCorvexInst::UpdateStatus(bool isAudioExpected) {
    const platform::TickMs now = platform::TickCount();
    FollowSettings(now);
    input_.UpdateStatus();
    status_.Update({.isAudioExpected = isAudioExpected,
                    .device = device_->GetReport(),
                    .isRateWrong = foreignRate_ != 0,
                    .frames = frames_,
                    .compositeSamples = road_.GetCompositeSamples(),
                    .lateBlocks = road_.GetLateBlocks(),
                    .latencyMs = GetLatencyMs(),
                    .powerDbr = road_.GetPowerDbr()},
                   now);
}

void CCorvexInst::FollowSettings(platform::TickMs now) {
    processor_.UpdateStatus(road_.GetLatencyFrames());
    road_.UpdateStatus(processor_.IsInUse(), now);
    audioSets_.SetPreEmphasis(road_.GetPreEmphasisUs());
}

void CCorvexInst::OnSecond() {
    input_.OnSecond();
    processor_.SetOnMainInput(input_.IsMain());
    road_.OnSecond();
}

std::vector<CNfParameter*> CCorvexInst::GetMainStatusItems() const {
    std::vector<CNfParameter*> items = status_.GetMainItems();
    items.insert(items.begin(), input_.GetStatusItem());
    return items;
}

// --- The end ---

void CCorvexInst::RequestStop() {
    isStopping_ = true;
    road_.RequestStop();
}

void CCorvexInst::OnShutdown() {
    road_.Stop();
}
