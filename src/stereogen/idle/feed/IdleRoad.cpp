#include "stereogen/feed/StGenRoad.h"
#include "stereogen/idle/chain/IdleChain.h"
#include "stereogen/idle/framework/IdleFramework.h"
#include "stereogen/idle/link/PelluxLink.h"
#include "stereogen/idle/link/plain/PlainPellux.h"

StGenRoad StGen_MakeIdleRoad(RdsGenerator& rds, QuillonExternalCallbacks* callbacks, PelluxLink* link) {
    auto chain = std::make_unique<IdleChain>();
    auto framework = std::make_unique<IdleFramework>(*chain, rds, callbacks, chain.get(), link);
    return {std::move(chain), std::move(framework)};
}

std::shared_ptr<PelluxLink> StGen_MakeLink(QuillonExternalCallbacks* callbacks, uint64_t affinity) {
    return std::make_shared<PelluxLink>(std::make_unique<PlainPellux>(callbacks, affinity));
}
