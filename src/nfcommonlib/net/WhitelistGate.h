#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "nfcommonlib/logs/EventWarnings.h"

// The check of every input that is open to the network and knows no passwords: senders on the process's whitelist get
// in, and with an empty list only this machine does. A refusal is logged in "Event" with the setting that would let the
// sender in, but a sender that keeps trying cannot fill the disk. Any thread but audio threads.
class CWhitelistGate {
public:
    explicit CWhitelistGate(std::string inputName) : inputName_(std::move(inputName)) {}

    [[nodiscard]] bool Admit(uint32_t address);

private:
    const std::string inputName_;
    CEventWarnings refusals_;
};
