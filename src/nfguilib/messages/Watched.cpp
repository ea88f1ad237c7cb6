#include "nfguilib/messages/Watched.h"

#include "desktop/Desktop.h"
#include "nfguilib/messages/GuiSession.h"

namespace nfgui {

void CWatchable::Retire(std::shared_ptr<void> remains) {
    life_->isAlive = false;
    life_->remains = std::move(remains);
}

// Not freed here: a control that was called by a timer of its own still has code to run after its notification.
CServing::~CServing() {
    if (--life_->servedCount == 0 && life_->remains) DeleteLater(std::move(life_->remains));
}

void DeleteLater(std::shared_ptr<void> object) {
    Desktop().Post([object = std::move(object)] {});
}

}  // namespace nfgui
