#include "nfgpio/actions/ActionKinds.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/tree/NfScriptAccess.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace nfgpio {
namespace {

CStringAbbr NamedChoice(const std::string& name, const std::string& key) {
    CStringAbbr choice;
    choice = name;
    choice.Identifier = key;
    return choice;
}

CStringAbbr PlainTitleOf(const CNfParameter& parameter) {
    CStringAbbr title;
    parameter.GetTitleWithoutValue(title);
    return title;
}

}  // namespace

// --- Parameter ---

CNfGpiAction_Parameter::CNfGpiAction_Parameter(CNfParameter& target) : CNfGpiAction(target.key), target_(target) {}

CStringAbbr CNfGpiAction_Parameter::GetTitle() const {
    return titleOverride.IsEmpty() ? PlainTitleOf(target_) : titleOverride;
}

int CNfGpiAction_Parameter::GetChoiceCount() const {
    if (target_.controlType == nftoggle) return kToggleChoiceCount;
    if (target_.controlType == nfmultistring) return target_.GetMultistringItemCount() + 1;
    return target_.controlType == nfcommand ? 2 : 0;
}

CStringAbbr CNfGpiAction_Parameter::GetChoice(int index) const {
    if (target_.controlType == nfcommand) return GetCommandChoice(index);
    if (index == 0) return CNfGpiAction::GetChoice(0);
    return target_.controlType == nftoggle ? GetToggleChoice(index) : GetListChoice(index - 1);
}

CStringAbbr CNfGpiAction_Parameter::GetToggleChoice(int index) const {
    if (index == kToggle) return MakeTitle("Toggle", "toggle_state");
    CStringAbbr choice = PlainTitleOf(target_);
    choice.AppendToAll(index == kOn ? " On" : " Off");
    choice.Identifier = index == kOn ? "on" : "off";
    return choice;
}

CStringAbbr CNfGpiAction_Parameter::GetListChoice(int item) const {
    CNfParameterMultistringItem shown;
    CStringAbbr choice = target_.GetMultiString(item, shown);
    choice.Identifier = target_.Has(NfFlag::StoreByIdentifier)
                            ? shown.GetIdentifier()
                            : FormatString("%s_sel%i", target_.key.c_str(), shown.Value1);
    return choice;
}

CStringAbbr CNfGpiAction_Parameter::GetCommandChoice(int index) const {
    if (index == 0) return MakeTitle("Idle", "idle");
    CStringAbbr choice;
    target_.GetTitleWithValue(choice);
    choice.Identifier = "trig";
    return choice;
}

void CNfGpiAction_Parameter::Execute(int choice, const std::string& /*key*/, ExecuteFlags flags) {
    if (choice == 0) return;
    if (target_.controlType == nfcommand) {
        if (!flags.force || !flags.latched) target_.TriggerCommand(nullptr);
    } else if (target_.controlType == nfmultistring) {
        if (const auto item = target_.GetMultistringItem(choice - 1)) target_.SetRaw(item->Value1, NF_UNATTENDED);
    } else if (choice != kToggle) {
        (void)NfSetByScript(target_, choice == kOn ? "On" : "Off");
    } else if (!flags.force) {
        target_.SetRaw(target_.GetValue() == 0, NF_UNATTENDED);
    }
}

bool CNfGpiAction_Parameter::FollowsToggle() const {
    return target_.controlType == nftoggle;
}

bool CNfGpiAction_Parameter::IsToggleOn() const {
    return FollowsToggle() && target_.GetValue() != 0;
}

int CNfGpiAction_Parameter::GetGraySourceCount() const {
    return target_.controlType == nfcommand ? 0 : 1;
}

// --- Preset ---

void CNfGpiAction_Preset::Bind() {
    CNfCoreDescriptor* const core = tree_.FindCoreDescriptor(instance_, coreNumber_);
    if (!core || !core->manager) return;
    core_ = core;
    core->manager->callbacks.AddCallback(this);
    SetChanged();
}

void CNfGpiAction_Preset::Detach() {
    if (CNfCoreDescriptor* const core = core_.exchange(nullptr)) core->manager->callbacks.RemoveCallback(this);
}

void CNfGpiAction_Preset::OnPresetManagerEvent(CNfParameterCallback*, CNfPresetManager*, int event) {
    if (event == ListChanged) SetChanged();
}

int CNfGpiAction_Preset::GetChoiceCount() const {
    CNfCoreDescriptor* const core = core_;
    return core ? static_cast<int>(core->manager->ShareEntries()->size()) + 1 : 0;
}

CStringAbbr CNfGpiAction_Preset::GetChoice(int index) const {
    if (index == 0) return MakeTitle("No Change|No Chg", "do_nothing");
    CNfCoreDescriptor* const core = core_;
    const auto presets = core ? core->manager->ShareEntries() : nullptr;  // asked for one choice after the other
    if (!presets || index < 0 || index > std::ssize(*presets)) return {};
    const std::string& name = (*presets)[index - 1].name;
    return NamedChoice(name, name);
}

void CNfGpiAction_Preset::Execute(int choice, const std::string& key, ExecuteFlags) {
    CNfCoreDescriptor* const core = core_;
    if (!core || choice == 0 || key.empty() || core->LoadPreset(key)) return;
    failures_.Warn("%s: \"%s\" cannot be loaded", title_.GetLongestText().c_str(), key.c_str());
}

// --- Task ---

CStringAbbr CNfGpiAction_Task::GetTitle() const {
    return MakeTitle("Task", "task");
}

CStringAbbr CNfGpiAction_Task::GetChoice(int index) const {
    if (index == 0) return CNfGpiAction::GetChoice(0);
    const std::string name = tasks_.GetTaskName(index - 1);
    return NamedChoice(name, ToLowerString(name));
}

void CNfGpiAction_Task::Execute(int choice, const std::string& key, ExecuteFlags) {
    std::string result;
    if (choice != 0) tasks_.DoTaskByName(key.c_str(), result, true);
}

void CNfGpiAction_Task::OnTaskMgrNotice(const TaskMgrNotice& notice) {
    if (notice.code == TaskMgrNotice::kListRebuilt) SetChanged();
}

}  // namespace nfgpio
