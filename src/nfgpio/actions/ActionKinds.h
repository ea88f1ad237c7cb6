#pragma once

#include "newframeworklib/presets/NfPresetManager.h"
#include "nfcommonlib/logs/EventWarnings.h"
#include "nfgpio/actions/NfGpiAction.h"
#include "nfgpio/tasks/NfTaskMgr.h"

namespace nfgpio {

// Sets a switch or a list, or presses a button, as an operator would.
class CNfGpiAction_Parameter : public CNfGpiAction {
public:
    explicit CNfGpiAction_Parameter(CNfParameter& target);

    CStringAbbr GetTitle() const override;
    int GetChoiceCount() const override;
    CStringAbbr GetChoice(int index) const override;
    void Execute(int choice, const std::string& key, ExecuteFlags flags) override;
    bool FollowsToggle() const override;
    bool IsToggleOn() const override;
    int GetGraySourceCount() const override;
    CNfParameter* GetGraySource(int) const override { return &target_; }

    CStringAbbr titleOverride;  // empty: the target's

private:
    enum ToggleChoice : int { kOff = 1, kOn, kToggle, kToggleChoiceCount };

    CStringAbbr GetToggleChoice(int index) const;
    CStringAbbr GetListChoice(int item) const;
    CStringAbbr GetCommandChoice(int index) const;

    CNfParameter& target_;
};

// Loads a preset into one core. One that is damaged or locked leaves a line in the log, since nobody may be watching.
class CNfGpiAction_Preset : public CNfGpiAction, private CNfPresetManagerCallback {
public:
    CNfGpiAction_Preset(std::string key, const CStringAbbr& title, CNfObjectServer& tree, int instance, int core)
        : CNfGpiAction(std::move(key)), title_(title), tree_(tree), instance_(instance), coreNumber_(core) {}

    void Bind() override;
    void Detach() override;
    CStringAbbr GetTitle() const override { return title_; }
    int GetChoiceCount() const override;
    CStringAbbr GetChoice(int index) const override;
    void Execute(int choice, const std::string& key, ExecuteFlags flags) override;

private:
    void OnPresetManagerEvent(CNfParameterCallback* source, CNfPresetManager* manager, int event) override;

    const CStringAbbr title_;
    CNfObjectServer& tree_;
    const int instance_, coreNumber_;
    std::atomic<CNfCoreDescriptor*> core_{nullptr};  // while it is bound to one that has presets
    CEventWarnings failures_;                        // a contact that chatters must not fill the disk
};

// Queues a task script.
class CNfGpiAction_Task : public CNfGpiAction, private CNfTaskMgrClient {
public:
    explicit CNfGpiAction_Task(CNfTaskMgr& tasks) : tasks_(tasks) {}

    void Attach() override { tasks_.AddClient(this); }
    void Detach() override { tasks_.RemoveClient(this); }
    CStringAbbr GetTitle() const override;
    int GetChoiceCount() const override { return tasks_.GetTaskCount() + 1; }
    CStringAbbr GetChoice(int index) const override;
    void Execute(int choice, const std::string& key, ExecuteFlags flags) override;

private:
    void OnTaskMgrNotice(const TaskMgrNotice& notice) override;

    CNfTaskMgr& tasks_;
};

}  // namespace nfgpio
