#pragma once

#include <string>
#include <vector>

#include "sentrybox/ShellSetup.h"

namespace sentrybox {

// What a main program can ask for; the numbers from kFirstRecovery to kLastRecovery are the sections "Recovery%i".
enum UpdateRequest : int {
    kNoRequest = 0,
    kUpdater = 1,
    kRemoteUpdater = 2,
    kFirstRecovery = 1000,
    kLastRecovery = 9999,
};

// The path with each letter of a range such as "D-Z" or "Z-C" as its first character. Any other text: the path itself.
std::vector<std::string> ListDriveTries(const std::string& path, const std::string& letters);

// Finds and runs the programs that bring new software. None runs without a good signature.
class CUpdaters {
public:
    explicit CUpdaters(const ShellSetup& setup) : setup_(setup) {}

    // An updater that brings a new shell renames the present one to "Sentrybox.001" or the like.
    void DeleteOldCopies() const;

    // Waits for their end; true when the shell was replaced. An update that nobody asks for runs once in a boot, since
    // the shell starts anew after each, with the medium still in its slot.
    bool RunUpdater(int request, bool isAskedFor) const;

private:
    bool HasOldCopy() const;
    bool Run(const std::string& section, const std::string& path, bool isAskedFor) const;

    const ShellSetup& setup_;
};

}  // namespace sentrybox
