#pragma once

#include "stereogen/modules/filters/EmphasisFilter.h"

// For blocks that leave the generator, up to orders 15 and 16.
class EmphasisFilter32k : public EmphasisFilter {
public:
    EmphasisFilter32k(bool pre_emphasis, const EmphasisSettings& settings)
        : EmphasisFilter(pre_emphasis, settings, 15, 8) {}
};

class EmphasisFilter128k : public EmphasisFilter {
public:
    EmphasisFilter128k(bool pre_emphasis, const EmphasisSettings& settings)
        : EmphasisFilter(pre_emphasis, settings, 16, 8) {}
};
