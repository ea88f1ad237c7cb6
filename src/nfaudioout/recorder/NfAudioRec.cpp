#include "nfaudioout/recorder/NfAudioRec.h"

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfaudioout/recorder/NfAudioRecInstance.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/system/Process.h"

namespace {

using Item = CVirtualPreset_item;
constexpr char kGoesOn[] = "RecordingGoesOn";

// In the settings it stands for a recording to go on with. A later start of the program shall not begin any.
int ThisProcess() {
    return static_cast<int>(platform::CurrentProcessId());
}

}  // namespace

CNfAudioRec::CNfAudioRec() = default;
CNfAudioRec::~CNfAudioRec() = default;

void CNfAudioRec::Init(const CNfAudioRecSettings& settings) {
    settings_ = settings.settings;
    CNfAudioRecInstanceSettings each{settings, this};
    if (!settings.folderChoice && !settings.watcher && !settings.noPlaceholder) {
        ownWatcher_ = std::make_unique<CNfRemovableMedia>();
        ownWatcher_->Init(
            {.builder = settings.builder, .path = settings.folder, .getFreeBytes = GetFreeBytesForFolder});
        ownWatcher_->Poll();
        each.watcher = ownWatcher_.get();
    }
    if (!settings.audioList) {
        each.audioList = settings.builder->GetMasterAudioList();
        each.severalSets = each.audioList->GetCount() > 1;
    }
    if (settings.instanceCount > 0 && !settings.noPlaceholder) {
        auto placeholder = CNfParameter::Create(nullptr);
        placeholder->InitAsReadOnlyInt("page_placeholder_noaudiopage");
        settings.builder->AddParameter(std::move(placeholder));
    }
    for (int i = 0; i < settings.instanceCount; ++i) {
        each.index = i;
        each.hasStartAll = i == 0;
        each.defaultSource = i < std::ssize(settings.defaultSources) ? settings.defaultSources[i] : "";
        instances_.push_back(std::make_unique<CNfAudioRecInstance>(each));
        if (CVirtualPreset_section* const section = FindSettings(i)) {
            instances_.back()->GetParameters().record->SetQuiet(Item::GetInt(section->FindItem(kGoesOn)) ==
                                                                ThisProcess());
            section->RemoveItem(kGoesOn);
        }
        each.recordGrayConditions.AddCondition(NfGray::NotEqual, instances_.back()->GetParameters().startAll, 0);
    }
}

CVirtualPreset_section* CNfAudioRec::FindSettings(int index) const {
    return settings_ ? settings_->FindOrAddSection(FormatString("Rec%i", index).c_str()) : nullptr;
}

void CNfAudioRec::KeepForNextTime() {
    for (int i = 0; settings_ && i < std::ssize(instances_); ++i) {
        if (instances_[i]->GetParameters().record->GetValue() != 0)
            Item::SetInt(FindSettings(i)->FindOrAddItem(kGoesOn), ThisProcess());
    }
}

void CNfAudioRec::PrepareShutdown() {
    for (const auto& instance : instances_) instance->RequestStop();
}

void CNfAudioRec::Shutdown() {
    for (const auto& instance : instances_) instance->Shutdown();
    if (ownWatcher_) ownWatcher_->Stop();
}

void CNfAudioRec::OnRecordSwitched(CNfAudioRecInstance& instance, int index, bool on) {
    if (index != 0 || instance.GetParameters().startAll->GetValue() == 0) return;
    for (size_t i = 1; i < instances_.size(); ++i) {
        const RecorderParameters& other = instances_[i]->GetParameters();
        if (!TrimmedCopy(other.name->GetValueText()).empty()) other.record->SetValue(&instance, on);
    }
}
