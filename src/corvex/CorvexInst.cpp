#include "corvex/CorvexInst.h"

#include <algorithm>
#include <utility>

#include "corvex/Cores.h"
#include "corvex/FactoryPresets.h"
#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "platform/sound/SimulatedSound.h"
#include "platform/threads/Thread.h"

namespace {

constexpr int kCompositeFactor = COutputRing::kCompositeFactor;

}  // namespace

void CCorvexInst::SetChannels(CNfPbAudioList& list) {
    device_ = list.FindMaster();
    rowOf_.Find(list);
}

// --- Tree ---

void CCorvexInst::OnInitFramework(CNfBuilder& tree, const Setup& setup) {
    sampleRate_ = setup.sampleRate;
    hasSoundCard_ = setup.hasSoundCard;
    road_.SetUp(sampleRate_, setup.pinsThreads);

    CNfBuilderContext context = tree.GetContext();
    context.instance++;
    context.instanceTitle = MakeTitle("Corvex", "CVX");
    context.coreTitle = MakeTitle("Input/Output|I/O", "io");
    tree.SetContext(context);  // a new instance begins with its first core
    DeclareInputOutput(tree, setup);
    EnterNextCore(tree, MakeTitle("Local Processor|Local Proc|Proc", "proc"));
    DeclareLocalProcessor(tree, setup);
    EnterNextCore(tree, MakeTitle("RDS", "rds"));
    road_.DeclareRds(tree, setup.webPort, mpxInputs_[0]);
    EnterNextCore(tree, MakeTitle("Sonaplex|SX", "sx"));
    sonaplex_.Declare(tree, {setup.hasAudioOverIp, sampleRate_, &audioSets_.GetComposite(), setup.saveSettings});
    monitors_.DeclareCores(tree, sampleRate_, setup.homeFolder);
    automation_.OfferPresets(monitors_.GetHeadphoneContext());
    if (setup.hasNetworkInputs) DeclareNetworkInputs(tree);
    monitors_.RefreshSources();  // behind all that creates audio sets
}

void CCorvexInst::DeclareInputOutput(CNfBuilder& tree, const Setup& setup) {
    AddPresets(tree, kInputOutputPresets, setup.homeFolder);
    automation_.OfferPresets(tree.GetContext());
    CNfTableDeclarer(tree, nullptr).Declare(NfPresetName("Reference Settings"));
    CNfParameter* const presetName = tree.FindParameterInCurrentCore("presetname");
    presetName->confirmMode = kNfConfirmAlways;
    presetName->confirmText = "Output level, pre-emphasis,\npower limit, inputs and\nstreams are replaced.";
    audioSets_.Create(tree, sampleRate_, setup.hasNetworkInputs);
    input_.Declare(tree, sampleRate_, setup.hasConsole);
    silenceLimit_ = tree.FindParameterInCurrentCore("input_silence_time");
    processor_.DeclareSwitch(tree);
    input_.DeclareStatus(tree);
    streams_.Declare(tree, sampleRate_, input_);
    playback_.Init(tree, sampleRate_, setup.playback);
    tree.SetGroupTitle(MakeTitle("MPX Inputs|MPX In"), "mpx_inputs");
    for (CMpxInput& input : mpxInputs_) input.Declare(tree, sampleRate_);
    road_.DeclareGenerator(tree);
    DeclareOutputPage(tree);
    loudness_.Declare(tree, sampleRate_, audioSets_.GetComposite());
    status_.Declare(tree, setup.hasConsole);
    // Remote displays put their preset pages here, and so open on the input's page.
    CNfTableDeclarer(tree, nullptr).Declare(NfLabel("page_placeholder_preset", "", NfFlag::WebHidden));
}

void CCorvexInst::DeclareOutputPage(CNfBuilder& tree) {
    tree.SetGroupTitle(MakeTitle("MPX Output|MPX Out"), "output");
    mpxOut_.Init({.rate = kCompositeFactor * sampleRate_,
                  .tree = &tree,
                  .key = "mpx_out_select",
                  .titles = MakeTitle("MPX1 Output Mode|MPX1 Out Mode|MPX1 Mode|M1 Mode|M1"),
                  .usesResampler = false});
    mpxOut_.AddOwnSource(audioSets_.GetComposite());
    for (CNfAudioSet* const input : audioSets_.GetMpxInputs()) mpxOut_.AddSource(*input);
    for (CNfAudioSet* const input : audioSets_.GetNetworkComposites()) {
        if (input) mpxOut_.AddSource(*input);
    }
    output_.Declare(tree);
    sca_.Declare(tree, kCompositeFactor * sampleRate_);
    monitors_.DeclareVolumeLinks(tree);
}

void CCorvexInst::DeclareLocalProcessor(CNfBuilder& tree, const Setup& setup) {
    CNfPresetManager& presets = AddPresets(tree, kProcessingPresets, setup.homeFolder);
    automation_.OfferPresets(tree.GetContext());
    processor_.Declare(tree, sampleRate_);
    DescribeFirstPreset(tree, presets);
    road_.DeclareLocalClipper(tree);
    processor_.DeclareStatus(tree);
}

void CCorvexInst::DeclareNetworkInputs(CNfBuilder& tree) {
    EnterNextCore(tree, MakeTitle("Tamberlink|TBL", "tamberlink"));
    networkInputs_.Setup(tree, sampleRate_, audioSets_.GetNetworkComposites());
    networkInputs_.CreateAudioSets(tree);
    input_.JoinNetwork(networkInputs_);
    for (CMpxInput& input : mpxInputs_) input.OpenNetworkPort();
}

void CCorvexInst::StartThreads() {
    input_.Start();
    FollowSettings(platform::TickCount());
    road_.Start();
    automation_.Start();
    sonaplex_.Start();
}

// --- Audio thread ---

void CCorvexInst::ProcessBlock(int32_t* const* rows, int frames) {
    if (device_->HasStarted()) frames_ += frames;  // the dry run before a start is no programme
    if (isStopping_ || !road_.BeginBlock(frames)) return rowOf_.SilenceOutputs(rows, frames);

    int32_t* const* const programme = road_.GetInput();
    TakeInput(rows, programme, frames);
    audioSets_.PushInput(programme, frames);
    processor_.Process(programme, frames);
    audioSets_.PushLocalProcessor(programme, frames);
    output_.ProcessProgramme(programme, frames);
    road_.CommitInput();

    SendOutputs(road_.TakeOutput(), rows, frames);
    for (size_t i = 0; i < rowOf_.monitors.size(); ++i) monitors_.GetBlock(i, rows + rowOf_.monitors[i], frames);
    sonaplex_.FeedOutputs({rows + rowOf_.monitors[0], rows + rowOf_.monitors[1], rows + rowOf_.monitors[2]}, frames);
}

void CCorvexInst::TakeInput(int32_t* const* rows, int32_t* const* ring, int frames) {
    InputRows sources{};
    sources[kInput1] = rows + rowOf_.input1;
    sources[kInput2] = rows + rowOf_.input2;
    sonaplex_.ReadInputs(frames);
    sources[kSonaplex1] = sonaplex_.GetInput(0);
    sources[kSonaplex2] = sonaplex_.GetInput(1);
    for (int i = 0; i < std::ssize(mpxInputs_); ++i) {
        int32_t* const composite = ring[COutputRing::kExternal1 + i];
        const auto row = static_cast<InputRow>(kMpxInput1 + i);
        mpxInputs_[i].ProcessBlock({.device = rows[rowOf_.mpxInputs + i], .sonaplex = sonaplex_.GetMpxInput(i)},
                                   composite, frames);
        audioSets_.PushMpxInput(i, composite, frames);
        sources[row] = mpxInputs_[i].Decode(input_.Uses(row), composite, frames);
    }
    input_.Select(sources, ring, frames);
    loudness_.WatchSource(ring, frames);
    input_.InputStage(ring, frames, processor_.IsInUse());
    loudness_.MeasureInput(ring, frames);
}

void CCorvexInst::SendOutputs(int32_t* const* ring, int32_t* const* rows, int frames) {
    const int samples = kCompositeFactor * frames;
    int32_t *const composite = ring[COutputRing::kComposite], *const pilot = ring[COutputRing::kPilot];
    if (foreignRate_ != 0) {  // a pilot off 19 kHz must never go on the air
        for (int32_t* const row : {composite, pilot}) std::fill_n(row, samples, 0);
    }
    gapEdges_.Soften(composite, samples);
    output_.ProcessComposite(composite, samples);
    loudness_.SetCompositeLevel(output_.GetCompositeFactor());
    sca_.Process(ring + COutputRing::kExternal1, composite, samples);  // behind the level, which makes room for it
    int32_t* const* const processed = processedLimiter_.Process(ring, frames);
    audioSets_.PushOutputs(processed, composite, frames);

    CopyRows(processed, rows + rowOf_.processed, 2, frames);
    std::copy_n(composite, samples, rows[rowOf_.composite]);
    std::copy_n(pilot, samples, rows[rowOf_.pilot]);
    narrowOutput_.Process(rows[rowOf_.composite], rows[rowOf_.pilot], samples,
                          kFullModulation * output_.GetCompositeFactor());
    // Not silenced at a foreign rate: what the device's own composite input brings is right at any. A composite from
    // the network is off for the moment until the restart.
    mpxOut_.GetBlock(rows[rowOf_.composite], samples);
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
    narrowOutput_.Restart(device.GetOwnerRate() << device.GetRateShift());
    foreignRate_ = device.GetOwnerRate() != sampleRate_ ? device.GetOwnerRate() : 0;
}

// At any other rate a restart would change nothing. Nor while the card does not start, since its clock is missing.
bool CCorvexInst::NeedsRestart() const {
    const int rate = foreignRate_;
    return device_->HasStarted() && (rate == 44100 || rate == 48000);
}

double CCorvexInst::GetLatencyMs() const {
    const int road = road_.GetLatencyFrames();
    if (road == 0) return 0;
    return device_->GetLatencyMs() + 1000.0 * (processor_.GetLatencyFrames() + road) / sampleRate_;
}

// --- Maintenance timers ---

void CCorvexInst::UpdateStatus(bool isAudioExpected) {
    const platform::TickMs now = platform::TickCount();
    FollowSettings(now);
    const CNfPbAudioReport device = device_->GetReport();
    input_.UpdateStatus();
    loudness_.UpdateStatus(now);
    monitors_.UpdateStatus(device, sonaplex_.TakesMonitors());
    status_.Update({.isAudioExpected = isAudioExpected,
                    .device = device,
                    .hasSoundCard = hasSoundCard_ || device.name != platform::kSimulatedSoundName,
                    .lacksPriority = platform::WasPriorityRefused(),
                    .hasGenerator = road_.HasGenerator(),
                    .isRateWrong = foreignRate_ != 0 && device.rateHz != 0,
                    .programmeRateHz = deviceWaits_ ? 0 : sampleRate_.load(),
                    .frames = frames_,
                    .compositeSamples = road_.GetCompositeSamples(),
                    .lateBlocks = road_.GetLateBlocks(),
                    .latencyMs = GetLatencyMs(),
                    .powerDbr = road_.GetPowerDbr(),
                    .hasOtherWays = sonaplex_.IsOn(),
                    .otherSource = mpxOut_.GetOtherSource(),
                    .isOtherSilent = mpxOut_.TakePeak() < CMpxInput::kLeastSignal,
                    .levels = output_.GetLevels(),
                    .loudnessLufs = loudness_.GetCompositeLufs(),
                    .silenceLimitS = silenceLimit_->GetValue()},
                   now);
    FollowClock(device.rateHz, now);
}

// A card that follows the studio's clock mostly refuses its former rate by now, and starts at that of the clock. One
// that still has that rate afterwards would start again and again: it gets no second try before its clock was right.
void CCorvexInst::FollowClock(int deviceRateHz, platform::TickMs now) {
    constexpr platform::TickMs kTrustedMs = 60000;
    if (deviceRateHz == 0) return;
    if (status_.IsClockWrong()) {
        wrongClockTime_ = now;
        if (std::exchange(leftRateHz_, deviceRateHz) != deviceRateHz) device_->RequestRestart();
    } else if (deviceRateHz != leftRateHz_ || now - wrongClockTime_ > kTrustedMs) {
        leftRateHz_ = 0;
    }
}

void CCorvexInst::FollowSettings(platform::TickMs now) {
    processor_.UpdateStatus(road_.GetLatencyFrames());
    road_.UpdateStatus(processor_.IsInUse(), now);
    audioSets_.SetPreEmphasis(road_.GetPreEmphasisUs());
    for (CMpxInput& input : mpxInputs_) input.UpdateStatus(road_.GetPreEmphasisUs());
}

void CCorvexInst::UpdateLeds() {
    leds_.UpdateLeds({frames_, road_.GetCompositeSamples(), input_.IsMain(), processor_.IsInUse()},
                     platform::TickCount());
}

void CCorvexInst::OnSecond() {
    for (int i = 0; i < CCorvexSonaplex::kInputCount; ++i) input_.SetSonaplexText(i, sonaplex_.GetSourceText(i));
    input_.OnSecond();
    // Music from the disk has not passed the station's own processor either.
    processor_.SetOnMainInput(input_.IsMain() && !input_.PlaysMusic());
    road_.OnSecond();
}

std::vector<CNfParameter*> CCorvexInst::GetMainStatusItems() const {
    std::vector<CNfParameter*> items = status_.GetMainItems();
    items.insert(items.begin(), input_.GetStatusItem());
    for (CNfParameter* const item : loudness_.GetMainItems()) items.push_back(item);
    return items;
}

// --- The end ---

void CCorvexInst::RequestStop() {
    isStopping_ = true;
    monitoring_.RequestStop();
    automation_.RequestStop();
    road_.RequestStop();
    sonaplex_.SignalStop();
    streams_.RequestStop();
    networkInputs_.RequestStop();
    for (CMpxInput& input : mpxInputs_) input.RequestStop();
    playback_.RequestStop();
}

void CCorvexInst::OnShutdown() {
    leds_.ClearLeds();
    automation_.Stop();
    monitoring_.Stop();
    road_.Stop();
    sonaplex_.Stop();
    streams_.Stop();
    networkInputs_.Stop();
    for (CMpxInput& input : mpxInputs_) input.Stop();
    playback_.Stop();
    mpxOut_.Shutdown();
    monitors_.Stop();
}
