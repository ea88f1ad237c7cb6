#include "nfguipages/audio/local/VoDivLocalAudio.h"

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/vis/NfVisInstruments.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace nfgui {
namespace {

// So that the client's meters stand beside the engine's on the display page.
CStringAbbr FindMeterCategory(CNfObjectMgr& engine) {
    for (int i = 0; i < engine.GetVisCount(); ++i) {
        if (engine.GetVis(i)->GetKind() == eNfVis_Meters) return engine.GetVis(i)->categoryTitle;
    }
    return MakeTitle("Meters", "meters");
}

}  // namespace

// --- Declaring ---

void CVoDivLocalAudio::Init(const CVoDivLocalAudioSettings& settings) {
    settings_ = settings;
    DebugPrintf("Local Audio Init 1\n");
    DeclareInstruments();

    DebugPrintf("Local Audio Init 2\n");
    if (settings.allowsOutput) DeclareOutput();
    if (settings.allowsMicrophone) DeclareMicrophone();
    if (settings.hasMpxMonitor) DeclareMpxOutput();
    if (settings.fileRecorderCount > 0 && settings.client->GetMasterAudioList()->GetCount() > 0) DeclareRecorders();
    if (settings.serverPort != 0) DeclareServers();

    DebugPrintf("Local Audio Init 3\n");
    FinalizeTree();
    servers_.Start(tree_, settings_);
    DebugPrintf("Local Audio Init 4\n");
}

void CVoDivLocalAudio::DeclareInstruments() {
    tree_.SetContext({.listTitle = MakeTitle("Local Audio", "local"), .audioList = 0});
    auto meters = std::make_unique<CNfVisMeters>(settings_.meterCaption);
    meters->categoryTitle = FindMeterCategory(*settings_.client);
    meters->local = true;
    meters_ = meters.get();
    tree_.AddVis(std::move(meters));
    tree_.AddVis(std::make_unique<CNfVisOscilloscope>(MakeTitle("Oscilloscope|Scope|CRO", "oscilloscope")));
    tree_.AddVis(std::make_unique<CNfVisRTA>(MakeTitle("RTA", "rta")));
}

void CVoDivLocalAudio::EnterCore(const CNfTitle& title) {
    CNfBuilderContext context = tree_.GetContext();
    context.instanceTitle = settings_.title;
    context.instance = 0;
    context.coreTitle = title;
    ++context.core;
    tree_.SetContext(context);
    tree_.SetGroupTitle({});
}

void CVoDivLocalAudio::AddPresets(const CStringAbbr& title, const char* folder) {
    if (settings_.folder.empty()) return;
    tree_.AddPresetManager(std::make_unique<CNfPresetFileManager>(title, "amx", "Speakercomp_preset",
                                                                  (settings_.folder + folder).c_str()));
}

void CVoDivLocalAudio::DeclareOutput() {
    EnterCore(settings_.outputTitle);
    AddPresets(MakeTitle("Speaker Presets|Spk Presets", "speaker_presets"), "local_speaker_presets/");
    patchPoint_.Declare(tree_, settings_, kProgrammeOutput);
    auto& core = cores_[CVoDivLocalAudioCore::kOutput] = std::make_unique<CVoDivLocalAudioCore>();
    core->Init(tree_, *meters_, settings_, CVoDivLocalAudioCore::kOutput);
}

void CVoDivLocalAudio::DeclareMicrophone() {
    EnterCore(settings_.microphoneTitle);
    AddPresets(MakeTitle("Microphone Presets|Mic Presets", "mic_presets"), "local_mic_presets/");
    auto& core = cores_[CVoDivLocalAudioCore::kMicrophone] = std::make_unique<CVoDivLocalAudioCore>();
    microphone_.Init(*core, tree_);
    core->Init(tree_, *meters_, settings_, CVoDivLocalAudioCore::kMicrophone);
    microphone_.Start();
}

void CVoDivLocalAudio::DeclareMpxOutput() {
    EnterCore(MakeTitlePair("client_mpx", "Client MPX Output|Client MPX Out|Client MPX|Clnt MPX",
                            "Remote MPX Output|Remote MPX Out|Remote MPX|Rmt MPX"));
    mpxOut_ = std::make_unique<CVoDivMpxOut>();
    mpxOut_->Init(tree_, settings_);
}

void CVoDivLocalAudio::DeclareRecorders() {
    EnterCore(MakeTitlePair("client_recorder",
                            "Client File Recorder|Client File\nRecorder|Client File Rec|Client\nFile Rec|Client "
                            "Rec|Client\nRec|Clnt Rec|Rec",
                            "Remote File Recorder|Remote File\nRecorder|Remote File Rec|Remote\nFile Rec|Remote "
                            "Rec|Remote\nRec|Rmt Rec|Rec"));
    recorders_.Init(tree_, settings_);
}

void CVoDivLocalAudio::DeclareServers() {
    EnterCore(
        MakeTitlePair("client_ip_options",
                      "Client IP Options|Client IP\nOptions|Client IP Opts|Client\nIP Opts|Clnt IP Opts|Clnt IP|IP",
                      "Remote IP Options|Remote IP\nOptions|Remote IP Opts|Remote\nIP Opts|Rem IP Opts|Rem IP|IP"));
    servers_.Declare(tree_, settings_);
}

void CVoDivLocalAudio::FinalizeTree() {
    CNfProductInfo& product = tree_.GetProductInfo();
    product.productName = product.modelTitle = MakeTitle("Farview");
    product.version = settings_.programVersion;
    product.hostName = settings_.client->GetProductInfo().hostName;
    product.flags = (product.flags & ~NfProduct::FlagA) | NfProduct::FlagB;
    product.productInfoValue = 2;
    tree_.settingsSection = settings_.section;
    tree_.Finalize();
}

// --- In use ---

void CVoDivLocalAudio::AddSet(CNfAudioSet& set) {
    if (set.flags & (kNfAudioRoutable | kNfAudioMpxListening)) patchPoint_.AddSet(set);
    if (mpxOut_ && set.type == eNfAudioSet_MPX && (set.flags & kNfAudioRoutable)) mpxOut_->GetPatchPoint().AddSet(set);
}

void CVoDivLocalAudio::FillPatchPoints() {
    if (mpxOut_) mpxOut_->GetPatchPoint().FillPatchPoints();
    patchPoint_.FillPatchPoints();
}

void CVoDivLocalAudio::ShowSet(const CNfAudioSet* set, ClientOutput output) {
    if (output == kProgrammeOutput) patchPoint_.ShowSet(set);
    if (output == kMpxOutput && mpxOut_) mpxOut_->GetPatchPoint().ShowSet(set);
}

CVoDivLocalAudioCore* CVoDivLocalAudio::GetCore(int index) const {
    return index >= 0 && index < std::ssize(cores_) ? cores_[static_cast<size_t>(index)].get() : nullptr;
}

// --- The end ---

void CVoDivLocalAudio::Stop() {
    microphone_.Close();
    recorders_.Stop();
    if (mpxOut_) mpxOut_->GetCalibration().Stop();
    servers_.Stop();
    tree_.Stop();
    for (const auto& core : cores_) {
        if (core) core->GetProcessor().Shutdown();
    }
}

void CVoDivLocalAudio::Close() {
    Stop();
    SaveSettings();
    patchPoint_.Close();
    if (mpxOut_) mpxOut_->Close();
    tree_.Destroy();
}

}  // namespace nfgui
