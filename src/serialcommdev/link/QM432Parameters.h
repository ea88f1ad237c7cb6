#pragma once

#include <cstdint>
#include <string_view>

#include "serialcommdev/link/SpiFrames.h"

namespace serialcommdev {

// One setting of the QM432, as the record that is sent.
struct CQM432_SetParameter {
    static constexpr int kInt32Type = 5, kTextType = 7;

    // Types 0 to 2 have one byte, 3 and 4 two, 5 and 6 four. Any other leaves the record empty.
    static CQM432_SetParameter Set(int category, int parameter, int type, int32_t value);
    static CQM432_SetParameter Set(int category, int parameter, std::string_view text);  // idle: none of ours is a text

    Bytes record;
};

// Records that travel together in one packet.
class CQM432_SetParameterHandler {
public:
    void Add(const CQM432_SetParameter& parameter);
    int GetCount() const { return count_; }
    const Bytes& GetPayload() const { return payload_; }

private:
    Bytes payload_;
    int count_ = 0;
};

}  // namespace serialcommdev
