#pragma once

#include "stereogen/rds/groups/RdsBlock.h"
#include "stereogen/rds/groups/RdsService.h"

// Makes the groups of one kind. Generators run on the encoder's thread; what other threads may call says so.
class RdsGroupGenerator {
public:
    explicit RdsGroupGenerator(const RdsService& service) : service_(service) {}
    virtual ~RdsGroupGenerator() = default;
    RdsGroupGenerator(const RdsGroupGenerator&) = delete;
    RdsGroupGenerator& operator=(const RdsGroupGenerator&) = delete;

    // False when there is nothing (more) to send.
    virtual bool BuildGroup(RdsGroup& group) = 0;

protected:
    // freeBits are the lowest five of block B. In version B groups the PI takes the place of block C.
    RdsGroup MakeGroup(int type, int version, int freeBits, uint16_t c, uint16_t d) const;

    // Block B without its free bits.
    uint16_t BlockB(int type, int version) const;

    // The free bits of groups 0A and 15B: TA, music, and one of the four decoder identification bits with its address.
    int ServiceBits(int segment) const;

    const RdsService& service_;
};
