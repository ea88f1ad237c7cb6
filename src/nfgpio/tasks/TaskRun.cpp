#include "nfgpio/tasks/TaskRun.h"

#include <algorithm>
#include <charconv>
#include <vector>

#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/tree/NfScriptAccess.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"

namespace nfgpio {
namespace {

using Fault = CTaskRun::Fault;

constexpr int kMostSteps = 200, kDeepest = 4;
constexpr uint32_t kLongestWaitMs = 60000, kWaitSliceMs = 20;
constexpr char kStopped[] = "stopped";

// Takes the first word off the text, and the blanks behind it.
std::string TakeWord(std::string_view& text) {
    constexpr std::string_view kBlanks = " \t";
    const size_t start = std::min(text.find_first_not_of(kBlanks), text.size());
    const size_t end = std::min(text.find_first_of(kBlanks, start), text.size());
    const std::string word(text.substr(start, end - start));
    text.remove_prefix(std::min(text.find_first_not_of(kBlanks, end), text.size()));
    return word;
}

std::string Quoted(std::string_view text) {
    return "\"" + std::string(text) + "\"";
}

std::string AtStep(int number, const std::string& reason) {
    return FormatString("Step %i: %s", number, reason.c_str());
}

// A gap in the numbers is found before the first step runs: half a script may be worse than none.
Fault ReadSteps(const std::string& script, std::vector<std::string>& steps) {
    CVirtualPreset_file file;
    const std::string utf8 = platform::Utf8FromText(script);
    CVirtualPreset_section* const section =
        file.LoadFromMemory(utf8.data(), static_cast<int>(utf8.size())) ? file.FindSection("Task") : nullptr;
    if (!section) return "no section [Task]";
    for (int number = 1; number <= section->GetItemCount(); ++number) {
        const CVirtualPreset_item* const item = section->FindItem(FormatString("step%i", number).c_str());
        if (!item) return AtStep(number, "missing");
        if (number > kMostSteps) return AtStep(number, "too many steps");
        steps.push_back(TrimmedCopy(CVirtualPreset_item::GetValueText(item)));
    }
    return {};
}

std::string NoPreset(std::string_view name) {
    return "cannot load the preset " + Quoted(name);
}

}  // namespace

Fault CTaskRun::Run(const std::string& name) {
    if (depth_ == kDeepest) return FormatString("tasks are nested more than %i deep", kDeepest);
    const std::optional<std::string> script = with_.readScript(name);
    if (!script) return "cannot read the task " + Quoted(name);
    ++depth_;
    const Fault fault = RunSteps(*script);
    --depth_;
    return fault;
}

Fault CTaskRun::RunSteps(const std::string& script) {
    std::vector<std::string> steps;
    if (const Fault fault = ReadSteps(script, steps)) return fault;
    int number = 0;
    for (const std::string& step : steps) {
        ++number;
        if (const Fault fault = with_.keepsRunning() ? RunStep(step) : kStopped) return AtStep(number, *fault);
    }
    return {};
}

Fault CTaskRun::RunStep(std::string_view step) {
    static constexpr struct {
        const char* verb;
        Fault (CTaskRun::*run)(std::string_view arguments);
    } kSteps[] = {{"set", &CTaskRun::Set},   {"trigger", &CTaskRun::Trigger}, {"preset", &CTaskRun::LoadPreset},
                  {"wait", &CTaskRun::Wait}, {"task", &CTaskRun::Call},       {"log", &CTaskRun::Log}};
    const std::string word = TakeWord(step);
    for (const auto& [verb, run] : kSteps) {
        if (EqualNoCase(word, verb)) return (this->*run)(step);
    }
    return "unknown step " + Quoted(word);
}

CNfParameter* CTaskRun::FindParameter(const std::string& name) const {
    return NfFindForScript(with_.tree, name, NfCaller::Proven);
}

Fault CTaskRun::Set(std::string_view arguments) {
    const std::string name = TakeWord(arguments), value(arguments);
    CNfParameter* const parameter = FindParameter(name);
    if (!parameter) return "no parameter " + Quoted(name);
    if (IsPasswordParameter(*parameter)) return Quoted(name) + " cannot be set";
    switch (NfSetOrLoadByScript(with_.tree, *parameter, value)) {
        case NfOrderResult::Done:
            break;
        case NfOrderResult::ReadOnly:
            return Quoted(name) + " cannot be set";
        case NfOrderResult::NoSuchValue:
            return Quoted(value) + " is no value of " + Quoted(name);
        case NfOrderResult::NoSuchPreset:
            return NoPreset(value);
    }
    return {};
}

Fault CTaskRun::Trigger(std::string_view arguments) {
    const std::string name = TakeWord(arguments);
    CNfParameter* const command = FindParameter(name);
    if (!command || command->controlType != nfcommand) return "no command " + Quoted(name);
    command->TriggerCommand(nullptr, std::string(arguments).c_str());
    return {};
}

Fault CTaskRun::LoadPreset(std::string_view arguments) {
    const std::string key = TakeWord(arguments);
    for (int instance = 0; instance < with_.tree.GetInstanceCount(); ++instance) {
        for (int number = 0; number < with_.tree.GetCoreCount(instance); ++number) {
            CNfCoreDescriptor* const core = with_.tree.FindCoreDescriptor(instance, number);
            if (core && core->HasPresets() && EqualNoCase(core->GetName(), key)) {
                if (core->LoadPreset(std::string(arguments))) return {};
                return NoPreset(arguments);
            }
        }
    }
    return Quoted(key) + " has no presets";
}

Fault CTaskRun::Wait(std::string_view arguments) {
    uint32_t waitMs = 0;
    const char* const end = arguments.data() + arguments.size();
    const auto [rest, error] = std::from_chars(arguments.data(), end, waitMs);
    if (error != std::errc() || rest != end || waitMs > kLongestWaitMs) {
        return FormatString("a wait takes 0 to %u ms", kLongestWaitMs);
    }
    const platform::TickMs start = platform::TickCount();
    for (uint32_t waitedMs = 0; waitedMs < waitMs; waitedMs = platform::TickCount() - start) {
        if (!with_.keepsRunning()) return kStopped;
        platform::SleepMs(std::min(kWaitSliceMs, waitMs - waitedMs));
    }
    return {};
}

Fault CTaskRun::Log(std::string_view text) {
    with_.log.Log(kLogInfo, "%s", std::string(text).c_str());
    return {};
}

}  // namespace nfgpio
