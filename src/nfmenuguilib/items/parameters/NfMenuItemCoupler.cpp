#include "nfmenuguilib/items/parameters/NfMenuItemCoupler.h"

#include "newframeworklib/params/NfParameter.h"

namespace nfgui {

// The coupler's own value means nothing to the engine or to other clients, so nobody is told of it.
void CNfMenuItemCoupler::OnFocusChanged(bool focused) {
    CNfParameter& coupler = *GetParameter().GetTopMaster();
    coupler.SetQuiet(0);
    members_.clear();
    if (!focused) return;
    const auto capture = [this](const std::vector<CNfParameter*>& group, int direction) {
        for (CNfParameter* const member : group) {
            if (member && mayAccess_(*member)) members_.push_back({member, member->GetValue(), direction});
        }
    };
    capture(coupler.members, 1);
    capture(coupler.members2, -1);
}

void CNfMenuItemCoupler::OnHide() {
    if (!members_.empty()) OnFocusChanged(false);
    CNfMenuItemParameter::OnHide();
}

void CNfMenuItemCoupler::OnTurn(int steps) {
    if (steps == 0 || !IsFocused() || !AcceptsTurn()) return;
    const int64_t offset = GetValueMovedBy(steps);
    GetParameter().GetTopMaster()->SetQuiet(static_cast<int32_t>(offset));
    for (const Member& member : members_) SetValue(*member.parameter, member.startValue + member.direction * offset);
    Refresh();
}

}  // namespace nfgui
