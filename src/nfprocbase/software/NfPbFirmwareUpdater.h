#pragma once

#include <optional>
#include <string>

#include "nfcommonlib/data/buffers/SharedMemory.h"
#include "platform/system/Process.h"
#include "platform/threads/Clock.h"

class CNfParameter;

// Idle: no program has updatesFirmware. Runs a program that writes a card's firmware, and shows what it reports through
// shared memory:
//
//     4  state (int32): 0 nothing new, 1 working, 2 done, 3 failed      8, 56, 88, 108  a text, longest form first
class CNfPbRemoteUpdater_Firmware {
public:
    static constexpr char kBlockName[] = "NfPbRemoteFirmwareUpdater";

    explicit CNfPbRemoteUpdater_Firmware(CNfParameter& status, const std::string& blockName = kBlockName);

    [[nodiscard]] bool Start(const std::string& checkedProgram);
    bool Poll();  // true when it has ended and the operator has had time to read the result

private:
    CNfParameter& status_;
    const std::string blockName_;
    CSharedMemory block_;
    platform::CProcess process_;
    std::optional<platform::TickMs> endedAt_;
};
