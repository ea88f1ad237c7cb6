#include "stereogen/rds/groups/RdsGroupGenerator.h"

uint16_t RdsGroupGenerator::BlockB(int type, int version) const {
    return static_cast<uint16_t>(type << 12 | version << 11 | service_.tp << 10 | service_.pty << 5);
}

RdsGroup RdsGroupGenerator::MakeGroup(int type, int version, int freeBits, uint16_t c, uint16_t d) const {
    const auto pi = static_cast<uint16_t>(service_.pi);
    return {RdsMakeBlock(pi, kRdsOffsetA), RdsMakeBlock(BlockB(type, version) | (freeBits & 31), kRdsOffsetB),
            version ? RdsMakeBlock(pi, kRdsOffsetC2) : RdsMakeBlock(c, kRdsOffsetC), RdsMakeBlock(d, kRdsOffsetD)};
}

int RdsGroupGenerator::ServiceBits(int segment) const {
    const CNfShared<bool>* identification[] = {&service_.dynamicPty, &service_.compressed, &service_.artificialHead,
                                               &service_.stereo};
    return service_.ta << 4 | service_.music << 3 | *identification[segment] << 2 | segment;
}
