#pragma once

#include "stereogen/base/FrameworkGeometry.h"
#include "stereogen/feed/StGenSettings.h"
#include "stereogen/settings/BlockSettings.h"

class PelluxLink;

// From the owner's settings to what the framework and the chain do with the next blocks.

// The composite needs this rate to carry RDS. The chain needs twice the bandwidth of what the clipper works on.
inline constexpr float kLowestCompositeRate = 120000, kChainRate = 38400;

// Input rates from 8 to 250 kHz. The output has up to four times the input's rate, and the chain may run faster than
// wanted: a frame must be a whole number of samples everywhere.
FrameworkGeometry StGen_PlanRates(float input_rate, int output_factor, float chain_rate = kChainRate, int order = 12);

// By how much the composite is faster than the input: 1, 2 or 4 times.
int StGen_CompositeFactor(float input_rate);

void StGen_TransferSettings(const StGenSettings& settings, BlockSettings& block);

// --- Idle: no program switches these on ---

struct IdleWishes {
    float input_rate;
    bool output_wanted;      // the owner takes the composite
    const PelluxLink* link;  // null without the MPX-over-IP link
};

// Whether the settings ask for more than the product does; and changes the plan for that.
bool StGen_AsksForIdle(const StGenSettings& settings, const IdleWishes& wishes, const FrameworkGeometry& geometry);
void StGen_PlanIdle(const StGenSettings& settings, const IdleWishes& wishes, FrameworkGeometry& geometry,
                    BlockSettings& block);
