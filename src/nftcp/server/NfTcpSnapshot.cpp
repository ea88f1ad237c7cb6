#include "nftcp/server/NfTcpSnapshot.h"

#include <vector>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/vis/NfVisList.h"
#include "newframeworklib/wire/NfHoldingsForm.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "nfcommonlib/text/KeyValue.h"
#include "nftcp/protocol/NfTcpProtocol.h"
#include "platform/threads/Clock.h"

namespace {

namespace Tag = NfTcpSnapshotTag;
using Place = CNfTcpStreamService::SnapshotPlace;

constexpr int kParametersPerPause = 256, kObjectsPerPause = 4;

class CSnapshotWriter {
public:
    CSnapshotWriter(CSerialize& out, CNfObjectServer& tree, uint32_t pauseMs)
        : out_(out), tree_(tree), pauseMs_(pauseMs) {}

    void AddInstances() {
        out_.AddInt32(Tag::InstanceCount, tree_.GetInstanceCount());
        for (int i = 0; i < tree_.GetInstanceCount(); ++i) {
            AddUnderTextLock(Tag::InstanceTitle, *tree_.GetInstanceTitle(i));
            Pause();
        }
    }

    void AddParameters(int level) {
        out_.AddInt32(Tag::ParameterCount, tree_.GetParameterCount());
        for (int i = 0; i < tree_.GetParameterCount(); ++i) {
            if (const CNfParameter* const parameter = tree_.GetParameter(i)) {
                NfWriteParameter(form_, *parameter, level);
            } else {
                WriteGap(i);
            }
            out_.AddSerialize(Tag::Parameter, form_);
            if (i % kParametersPerPause == 0) Pause();
        }
    }

    void AddVisObjects() {
        out_.AddInt32(Tag::VisCount, tree_.GetVisCount());
        for (int i = 0; i < tree_.GetVisCount(); ++i) {
            CNfVis& vis = *tree_.GetVis(i);
            out_.AddInt32(Tag::VisKind, vis.GetKind());
            vis.WriteDescriptor(form_);
            out_.AddSerialize(Tag::Vis, form_);
            if (i % kObjectsPerPause == 0) Pause();
        }
    }

    void AddVisLists() {
        const int count = tree_.GetVisListCount();
        CSerialize titles, data;
        out_.AddInt32(Tag::VisListCount, count);
        data.AddInt32(Tag::VisListCount, count);
        for (int n = 0; n < count; ++n) {
            const CNfVisList& list = *tree_.GetVisList(n);
            out_.AddInt32(Tag::VisListMembers, list.GetCount());
            for (int i = 0; i < list.GetCount(); ++i) NfAppendRaw(out_, list.GetVis(i)->index);
            NfAddForm(titles, Tag::VisListTitle, list.GetTitle());
            list.WriteDefaultConfigs(form_);
            data.AddSerialize(Tag::VisListData, form_);
            Pause();
        }
        if (count > 0) out_.AddSerialize(Tag::VisListTitles, titles);
        out_.AddSerialize(Tag::VisListData, data);
    }

    void AddUserInterfaceSettings() {
        CSerialize settings;
        for (const CStdStringKeyValue& setting : tree_.GetUserInterfaceSettings()) {
            NfAddForm(settings, Tag::UserInterfaceSettings, setting);
        }
        out_.AddSerialize(Tag::UserInterfaceSettings, settings);
    }

    void AddPresetManagers() {
        const CNfPresetManagerList& managers = tree_.GetPresetManagers();
        out_.AddInt32(Tag::PresetManagerCount, managers.GetCount());
        for (int i = 0; i < managers.GetCount(); ++i) {
            NfAddForm(out_, Tag::PresetManager, *managers.GetItem(i));
            if (i % kObjectsPerPause == 0) Pause();
        }
    }

    void AddCores(int instance) {
        std::vector<const CNfCoreDescriptor*> cores;  // those that have parameters
        for (int core = 0; core < tree_.GetCoreCount(instance); ++core) {
            if (const CNfCoreDescriptor* const found = tree_.FindCoreDescriptor(instance, core)) cores.push_back(found);
        }
        out_.AddInt32(Tag::CoreCount, static_cast<int>(cores.size()));
        for (size_t i = 0; i < cores.size(); ++i) {
            AddUnderTextLock(Tag::Core, *cores[i]);
            if (i % kObjectsPerPause == 0) Pause();
        }
    }

    void AddHoldings() {
        NfWriteAudioModel(form_, tree_);
        out_.AddSerialize(Tag::AudioModel, form_);
        out_.AddInt32(Tag::BitmapCount, tree_.GetBitmapCount());
        for (int i = 0; i < tree_.GetBitmapCount(); ++i) {
            NfAddForm(out_, Tag::Bitmap, *tree_.GetBitmap(i));
            Pause();
        }
        NfAddForm(out_, Tag::OnlineHelp, tree_.GetOnlineHelpMgr());
        for (int i = 0; i < tree_.GetSxSrcListCount(); ++i) {
            NfWriteSourceList(form_, *tree_.GetSxSrcList(i));
            out_.AddSerialize(Tag::SourceList, form_);
        }
    }

private:
    // The place of a parameter that has been deleted: the others keep their indexes.
    void WriteGap(int index) {
        CNfParameter gap(nullptr);
        gap.InitAsLabel("");
        gap.Set(NfFlag::Visible, false);
        gap.index = index;
        NfWriteParameter(form_, gap, 0);
    }

    // For what has a title that the engine may rename at any time.
    template <class Object>
    void AddUnderTextLock(int id, const Object& object) {
        const CNfTextGuard guard("NfTcpWriteSnapshot");
        NfAddForm(out_, id, object);
    }

    void Pause() const {
        if (pauseMs_ > 0) platform::SleepMs(pauseMs_);
    }

    CSerialize& out_;
    CNfObjectServer& tree_;
    const uint32_t pauseMs_;
    CSerialize form_;
};

}  // namespace

void NfTcpWriteSnapshot(CSerialize& out, CNfObjectServer& tree, int level, const CNfTcpStreamServices& services,
                        uint32_t pauseMs) {
    CSnapshotWriter writer(out, tree, pauseMs);
    out.Clear();
    NfAddForm(out, Tag::ProductInfo, tree.GetProductInfo());
    writer.AddInstances();
    writer.AddParameters(level);
    for (const auto& service : services) service->WriteSnapshotItems(Place::AfterParameters, out);
    writer.AddVisObjects();
    writer.AddVisLists();
    writer.AddUserInterfaceSettings();
    writer.AddPresetManagers();
    for (int instance = 0; instance < tree.GetInstanceCount(); ++instance) writer.AddCores(instance);
    writer.AddHoldings();
    out.AddInt32(Tag::AccessLevel, level);
    for (const auto& service : services) service->WriteSnapshotItems(Place::AfterAccessLevel, out);
    out.AddInt32(Tag::ParameterCountAgain, tree.GetParameterCount());
}
