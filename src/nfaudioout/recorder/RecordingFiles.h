#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/threads/Clock.h"

// Where recordings go, and when one file ends and the next begins.

struct RecordingNames {
    std::string folder;  // "Rec/2024-03-05/"
    std::string file;    // "2024-03-05 14.07.09 Morning"
};
// Whatever the name holds, the file stays in the folder.
RecordingNames MakeFileNames(std::string folder, std::string name, const platform::SystemTime& time);

// On the disk where this folder is or will be made. Nothing where it is missing and cannot be made: so it looks when
// a stick has been pulled, and the nearest folder that is left lies on the system disk.
std::optional<uint64_t> GetFreeBytesForFolder(const std::string& folder);

class CSplitSchedule {
public:
    // A setting is one of these, or the seconds of audio in a file.
    enum : int { kOff = 0, kOnTheHour = -1, kOnTheHalfHour = -2, kOnTheQuarter = -3 };

    void Start(int setting, const platform::SystemTime& now);
    [[nodiscard]] bool IsDue(int64_t secondsInFile, const platform::SystemTime& now);  // by the clock: true only once

private:
    int GetPeriodOfDay(const platform::SystemTime& time) const;

    int setting_ = kOff;
    int period_ = 0;
};
