#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

class CLogMgrClient;
class CNfObjectServer;
class CNfParameter;

namespace nfgpio {

// One run of a task script, on the caller's thread.
//
//     [Task]
//     ; a comment
//     step1=preset proc Talk
//     step2=wait 500
//     step3=set /CVX/rds/rds_ps NEWS
//
// The other steps are "trigger NAME [TEXT]", "task NAME" and "log TEXT". A script reaches what a web client reaches,
// less the passwords.
class CTaskRun {
public:
    using Fault = std::optional<std::string>;  // none: all went well

    struct Surroundings {
        CNfObjectServer& tree;
        CLogMgrClient& log;
        std::function<std::optional<std::string>(const std::string& name)> readScript;
        std::function<bool()> keepsRunning;  // asked before each step, and all the time during a wait
    };

    explicit CTaskRun(Surroundings surroundings) : with_(std::move(surroundings)) {}

    [[nodiscard]] Fault Run(const std::string& name);  // the first faulty step ends it

private:
    Fault RunSteps(const std::string& script);
    Fault RunStep(std::string_view step);
    Fault Set(std::string_view arguments);
    Fault Trigger(std::string_view arguments);
    Fault LoadPreset(std::string_view arguments);
    Fault Wait(std::string_view arguments);
    Fault Call(std::string_view name) { return Run(std::string(name)); }
    Fault Log(std::string_view text);
    CNfParameter* FindParameter(const std::string& name) const;

    const Surroundings with_;
    int depth_ = 0;
};

}  // namespace nfgpio
