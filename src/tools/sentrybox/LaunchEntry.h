#pragma once

#include <optional>
#include <string>

#include "platform/system/Process.h"
#include "platform/threads/Clock.h"
#include "sentrybox/ShellSetup.h"

namespace sentrybox {

// One side program: a section of the settings file. Unless it is forced it starts once, and stays pending while its
// condition file is missing, no file matches its path, or a program of its name runs.
class CLaunchEntry {
public:
    static constexpr int kWaitForEnd = -1;

    explicit CLaunchEntry(const ShellSetup& setup) : setup_(setup) {}

    // `waitMs` takes the place of the section's own "Wait".
    void Load(const std::string& section, std::optional<int> waitMs = {});

    bool NamesProgram() const { return !path_.empty(); }
    bool IsReady() const;  // the files that it names exist
    bool IsRunning() const { return process_.IsRunning(); }
    int GetWaitMs() const { return waitMs_; }

    void Launch(bool isForced);
    void LaunchAfterDelay();  // on every tick; the delay counts from the first

private:
    bool IsRunningAlready() const;

    const ShellSetup& setup_;
    std::string path_, parameters_, conditionPath_;
    int waitMs_ = 0;  // a delay; when negative, the shell waits for the program's end
    bool allowsMultiple_ = false;
    bool isPending_ = false;
    std::optional<platform::TickMs> firstTick_;
    platform::CProcess process_;
};

}  // namespace sentrybox
