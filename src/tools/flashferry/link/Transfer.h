#pragma once

#include <optional>

#include "flashferry/firmware/HexImage.h"
#include "flashferry/link/Connection.h"

// The three things that are done with a port. Each takes seconds to minutes, and reports through its CProgress.
// Each remembers the port that worked, so that firmware goes to the device for which it was cut into pages.
namespace flashferry {

// Also the program's exit code.
enum class Result {
    Done = 0,
    Cancelled = 10,  // or not begun
    NoDevice = 100,
    WrongId,
    NoId,
    NoBootLoader,
    BlockFailed,
    DeviceLost,
};

std::optional<DeviceType> DetectDevice(Target& target, CProgress& progress);
Result Upload(Target& target, const HexImage& image, CProgress& progress);
Result ScanNetwork(Target& target, CProgress& progress);

}  // namespace flashferry
