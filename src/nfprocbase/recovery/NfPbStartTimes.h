#pragma once

#include <cstdint>
#include <string>

struct CNfPbProcess;

// The times of the last starts, in a file of the home folder. They tell a service that keeps failing from one that
// runs. A file that cannot be read or written counts as empty.
class CNfPbStartTimes {
public:
    enum class Verdict { Normal, Forced, TooRapid };

    explicit CNfPbStartTimes(const CNfPbProcess& process) : process_(process) {}

    Verdict NoteStart(int64_t fileTimeNow) const;
    void ForceRecovery() const;  // at the next starts, until the times are forgotten
    void Forget() const;

private:
    std::string GetPath() const;

    const CNfPbProcess& process_;
};
