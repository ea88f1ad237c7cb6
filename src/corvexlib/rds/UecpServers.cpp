#include "corvexlib/rds/UecpServers.h"

#include "stereogen/rds/uecp/UecpServer.h"

CUecpServers::CUecpServers() = default;
CUecpServers::~CUecpServers() {
    Stop();
}

void CUecpServers::Bind(RdsGenerator* rds, UecpLinkState* link) {
    rds_ = rds;
    link_ = link;
    // The protocol knows no passwords, so the addresses are all that can be checked.
    link->mayConnect = [this](uint32_t ip) { return gate_.Admit(ip); };
}

void CUecpServers::Apply(int slot, const Settings& wanted) {
    const std::lock_guard guard(mutex_);
    if (!rds_) return;
    Slot& own = slots_[static_cast<size_t>(slot)];
    if (own.settings == wanted) return;
    own.settings = wanted;
    if (own.server) StGen_UecpClose(own.server);

    UecpLinkState::Slot& shared = link_->slots[static_cast<size_t>(slot)];
    shared.enabled = wanted.port != 0;
    if (wanted.port == 0) return;
    shared.textMode = wanted.textMode;
    shared.port = wanted.port;
    own.server = StGen_UecpStart(slot, wanted.transport, static_cast<uint16_t>(wanted.port), *link_, *rds_);
}

void CUecpServers::SignalStop() {
    const std::lock_guard guard(mutex_);
    for (Slot& slot : slots_) {
        if (slot.server) StGen_UecpSignalStop(*slot.server);
    }
}

void CUecpServers::Stop() {
    SignalStop();
    const std::lock_guard guard(mutex_);
    for (Slot& slot : slots_) slot.server.reset();
    rds_ = nullptr;
}
