#pragma once

#include <atomic>
#include <cstdint>
#include <string>

struct CNfPbProcess;

// The times of the last starts, in a file of the home folder. They tell a service that keeps failing from one that
// runs. A file that cannot be read or written counts as empty.
class CNfPbStartTimes {
public:
    enum class Verdict { Normal, Forced, TooRapid };

    explicit CNfPbStartTimes(const CNfPbProcess& process) : process_(process) {}

    Verdict NoteStart(int64_t fileTimeNow);  // which is on trial from now on
    // It has lasted, or obeys a stop: such a service is healthy, however often somebody restarts it. Nothing for a
    // start that is not on trial. Any thread.
    void EndTrial();
    void ForceRecovery();  // at the next starts, until the times are forgotten
    void Forget() const;

private:
    std::string GetPath() const;

    const CNfPbProcess& process_;
    std::atomic<bool> isOnTrial_{false};
};
