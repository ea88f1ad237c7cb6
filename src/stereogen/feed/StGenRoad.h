#pragma once

#include <memory>

#include "stereogen/chain/ProcessingChain.h"
#include "stereogen/framework/Framework.h"

class PelluxLink;

// The road of the blocks: the chain, and the framework that runs it.
struct StGenRoad {
    std::unique_ptr<ProcessingChain> chain;
    std::unique_ptr<Framework> framework;  // destroyed first: it waits for its threads
};

// Idle (idle/feed/IdleRoad.cpp): the one for settings that ask for more than the product does. Throws when memory is
// missing. The link may be null.
StGenRoad StGen_MakeIdleRoad(RdsGenerator& rds, QuillonExternalCallbacks* callbacks, PelluxLink* link);
std::shared_ptr<PelluxLink> StGen_MakeLink(QuillonExternalCallbacks* callbacks, uint64_t affinity);
