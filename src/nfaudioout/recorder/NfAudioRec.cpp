#include "nfaudioout/recorder/NfAudioRec.h"

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfaudioout/recorder/NfAudioRecInstance.h"
#include "nfcommonlib/text/StringHelpers.h"

CNfAudioRec::CNfAudioRec() = default;
CNfAudioRec::~CNfAudioRec() = default;

void CNfAudioRec::Init(const CNfAudioRecSettings& settings) {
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
        if (settings.settings) settings.settings->FindOrAddSection(FormatString("Rec%i", i).c_str());
        each.index = i;
        each.hasStartAll = i == 0;
        each.defaultSource = i < std::ssize(settings.defaultSources) ? settings.defaultSources[i] : "";
        instances_.push_back(std::make_unique<CNfAudioRecInstance>(each));
        each.recordGrayConditions.AddCondition(NfGray::NotEqual, instances_.back()->GetParameters().startAll, 0);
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
