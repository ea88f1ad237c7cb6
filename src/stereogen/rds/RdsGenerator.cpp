#include "stereogen/rds/RdsGenerator.h"

#include "stereogen/rds/RdsEncoder.h"

RdsGenerator::RdsGenerator(RdsClock clock)
    : encoder(std::make_unique<RdsEncoder>(std::move(clock))),
      modulator([this](bool& bit) { return encoder->NextBit(bit); }) {}

RdsGenerator::~RdsGenerator() = default;
