#pragma once

#include <cstdint>
#include <span>

class RdsGenerator;
struct UecpLinkState;

// Applies the first message element to the RDS unit and returns its length. 0 when its code is unknown or when it does
// not fit into the bytes given: the rest of the message cannot be read then.
int UecpApplyElement(RdsGenerator& rds, const UecpLinkState& link, std::span<const uint8_t> message);
