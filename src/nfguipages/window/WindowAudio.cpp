#include "nfguipages/window/WindowAudio.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfguipages/audio/VoDivPage_FwkAudioState.h"
#include "nfguipages/audio/listening/ListeningPost.h"
#include "nfguipages/audio/local/VoDivLocalAudio.h"
#include "nfguipages/window/WindowContext.h"
#include "nfguipages/window/tree/LevelPages.h"
#include "nfguipages/window/tree/Placeholders.h"

namespace nfgui {
namespace {

// From the moment that a display asks for until that is on the screen: half a meter frame, half a tick, the drawing.
constexpr int kDisplayLagMs = 20;

// Choices that are not the engine's sets stay an ordinary list.
bool MakeRecorderPage(CPlaceholders& placeholders, CWindowContext& context, CNfParameter& source, CLevelPages& pages) {
    if (context.GetTree().GetMasterAudioList()->GetCount() < 2) return false;
    auto state = std::make_unique<CVoDivAudioSetHelperState>(
        context.GetTree(), source, context.GetSection("nfaudiorec_" + source.groupTitle.first.Get(0)));
    state->Rebuild();
    if (state->GetListSet().items.empty()) return false;
    pages.GetPageOf(source).SetKind(PageKind::FileRecorder, &placeholders.Keep(std::move(state)));
    return true;
}

}  // namespace

CWindowAudio::CWindowAudio(CWindowContext& context) : context_(context) {
    if (!context.HasLocalAudioOut() && !context.HasMicInput()) return;
    local_ = std::make_unique<CVoDivLocalAudio>();
    local_->Init(DescribeLocalAudio());
    context.localTree = &local_->GetTree();
    CopyAudioLists();
    local_->FillPatchPoints();
    if (context.HasLocalAudioOut()) CreatePost(kProgrammeOutput);
    if (context.HasMpxMonitor()) CreatePost(kMpxOutput);
}

CWindowAudio::~CWindowAudio() {
    context_.localTree = nullptr;
}

CVoDivLocalAudioSettings CWindowAudio::DescribeLocalAudio() {
    const CVoDivWindowParams& params = context_.params;
    return {.allowsOutput = context_.HasLocalAudioOut(),
            .allowsMicrophone = context_.HasMicInput(),
            .hasMpxMonitor = context_.HasMpxMonitor(),
            .fileRecorderCount = context_.GetFileRecorderCount(),
            .has51 = (context_.GetProduct().flags & NfProduct::Has51Set) != 0,
            .has71 = (context_.GetProduct().flags & NfProduct::Has71Set) != 0,
            .client = &context_.GetTree(),
            .window = &context_.GetPhysicalWindow(),
            .section = params.settings->FindOrAddSection("Local Audio"),
            .folder = params.homeFolder,
            .playSet =
                [this](ClientOutput output, CNfAudioSet& set) {
                    if (CListeningPost* const post = GetPost(output)) post->SelectSet(set);
                    local_->ShowSet(&set, output);
                },
            .programVersion = params.programVersion,
            .serverPort = params.localPort,
            .webPort = params.localWebPort,
            .remoteAudioTitle = params.remoteAudioTitle};
}

void CWindowAudio::CopyAudioLists() {
    const CVoDivLocalAudioCore* const microphone = local_->GetCore(CVoDivLocalAudioCore::kMicrophone);
    for (int number = 0; number < context_.GetTree().GetAudioListCount(); ++number) {
        const CNfAudioList& original = *context_.GetTree().GetAudioList(number);
        CNfAudioList& copy = *lists_.emplace_back(&listCopies_.emplace_back());
        copy.SetTitle(original.GetTitle());
        copy.name = original.name;
        copy.noInputs = original.noInputs;
        copy.excluded = original.excluded;
        for (int i = 0; i < original.GetCount(); ++i) {
            copy.AddSet(original.GetAudioSet(i));
            local_->AddSet(*original.GetAudioSet(i));
        }
        if (microphone && !original.noInputs) copy.AddSet(microphone->GetOutputSet());
    }
}

void CWindowAudio::CreatePost(int number) {
    const auto which = static_cast<ClientOutput>(number);
    CVoDivAudioOutputSettings output;
    output.sources = &context_.GetTree();
    output.audioBuffer = context_.GetTree().GetAudioBufferParameter();
    output.enableTitle = MakeTitle(which == kMpxOutput ? "MPX Out|MPX" : "Listen");
    output.hasStatus = true;
    if (which == kMpxOutput) {
        output.isMpx = true;
        output.calibration = [block = local_->GetMpxCalibration()](int32_t* samples, int frames) {
            block->ProcessBlock(samples, samples, frames);
        };
        output.deviceKind = audiointerface::kKernelStreaming;
    } else {
        output.master = &local_->GetCore(CVoDivLocalAudioCore::kOutput)->GetProcessor();
    }
    posts_[which] = std::make_unique<CListeningPost>(
        CListeningPost::Setup{.output = output,
                              .settings = context_.params.settings,
                              .lists = lists_,
                              .onApplied = [this, which](CNfAudioSet& set) { local_->ShowSet(&set, which); }});
}

// --- Pages ---

void CWindowAudio::AddRules(CPlaceholders& placeholders) {
    placeholders.AddPageRule("page_placeholder_audio", [this](CNfParameter& placeholder, CLevelPages& pages) {
        return AddMonitorPage(placeholder, pages);
    });
    placeholders.AddPageRule(CVoDivPatchPoint::kKey,
                             [](CNfParameter&, CLevelPages& pages) { return pages.GetCore().isLocal; });
    placeholders.AddPageRule("nfaudiorec_audio_sel*", [&, this](CNfParameter& source, CLevelPages& pages) {
        return MakeRecorderPage(placeholders, context_, source, pages);
    });
    placeholders.AddItemRule("placeholder_localoutvolume", [this](CNfParameter&) {
        CListeningPost* const post = GetPost(kProgrammeOutput);
        return post ? post->GetOutput().GetVolumeParameter(1) : nullptr;
    });
}

bool CWindowAudio::AddMonitorPage(const CNfParameter& placeholder, CLevelPages& pages) const {
    CVoDivPageBuilderParams params = pages.MakeParams(context_.params.patchPointTitle, PageKind::AudioMonitor);
    params.outputNumber = HasOption(placeholder.GetOptionText(), "mpx") ? kMpxOutput : kProgrammeOutput;
    if (GetPost(params.outputNumber)) pages.AddPage(params);
    return true;
}

// --- In use ---

CListeningPost* CWindowAudio::GetPost(int output) const {
    return posts_.at(static_cast<size_t>(output)).get();
}

void CWindowAudio::Tick(int shownVisList) {
    for (const auto& post : posts_) {
        if (!post) continue;
        post->GetSelection().Apply(shownVisList);
        post->GetOutput().LookAfterDevice();
    }
    CListeningPost* const programme = GetPost(kProgrammeOutput);
    const int list = programme ? programme->GetSelection().GetIndex() : announcedList_;
    if (std::exchange(announcedList_, list) == list) return;
    for (CVoDivPage_FwkAudioState* const state : context_.frameworkAudioStates) state->SelectFollowed(list);
}

void CWindowAudio::SaveSettings() {
    if (local_) local_->SaveSettings();
}

void CWindowAudio::KeepRecordings() {
    if (local_) local_->KeepRecordings();
}

void CWindowAudio::Stop() {
    for (const auto& post : posts_) {
        if (post) post->GetOutput().Stop();
    }
    if (local_) local_->Stop();
}

// --- For the displays ---

std::vector<CNfVis*> CWindowAudio::GetLocalVis() const {
    if (!local_) return {};
    return {&local_->GetMeters()};
}

bool CWindowAudio::IsMonitorPlaybackActive() const {
    return posts_[kProgrammeOutput] && posts_[kProgrammeOutput]->GetOutput().IsDeviceOpen();
}

int CWindowAudio::GetMonitorLatency() const {
    if (!IsMonitorPlaybackActive()) return 0;
    return std::max(posts_[kProgrammeOutput]->GetOutput().GetMonitorLatencyMs() - kDisplayLagMs, 0);
}

int CWindowAudio::GetMonitorLatency2() const {
    if (!IsMonitorPlaybackActive()) return 0;
    return std::max(posts_[kProgrammeOutput]->GetOutput().GetDeviceLatencyMs() - kDisplayLagMs, 0);
}

}  // namespace nfgui
