#pragma once

#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <string>
#include <variant>

#include "serialcommdev/link/QM432Parameters.h"

namespace serialcommdev {

// For the card's microcontroller: a letter and up to 31 bytes.
struct CQM424_Command {
    char letter = 0;
    Bytes data;
};

// Queries come back to whoever queued them, who knows them by tag and cookie.
struct CQM424_Query {
    CQM424_Command command;
    int32_t tag = 0;
    bool isHexReply = false;  // the result is to be bytes, not the text that the card sends
    std::string result;       // empty when the card did not answer
};

struct CFPGA_Command {
    uint16_t address = 0;
    uint32_t value = 0;
};

struct CFPGA_Query {
    static constexpr int32_t kFailed = -1;

    int device = kFpgaDevice;
    uint16_t address = 0;
    int32_t tag = 0, cookie = 0;
    int32_t result = kFailed;
};

using CCommandQueueItem = std::variant<CQM432_SetParameter, CQM424_Command, CQM424_Query, CFPGA_Command, CFPGA_Query>;

// What waits for a card's thread, first in, first out. Any thread.
class CCommandQueue {
public:
    void PushItem(CCommandQueueItem item);
    std::optional<CCommandQueueItem> PopItem();
    void Clear();
    int GetCount() const;

private:
    mutable std::mutex lock_;
    std::deque<CCommandQueueItem> items_;
};

}  // namespace serialcommdev
