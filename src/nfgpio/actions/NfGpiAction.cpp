#include "nfgpio/actions/NfGpiAction.h"

#include <utility>

#include "newframeworklib/texts/NfTitle.h"

namespace nfgpio {

CStringAbbr CNfGpiAction::GetTitle() const {
    return MakeTitle("Disable");
}

CStringAbbr CNfGpiAction::GetChoice(int /*index*/) const {
    return MakeTitle("Do Nothing|Nothing|None", "do_nothing");
}

void CNfGpiAction::SetActive(bool isActive) {
    if (std::exchange(isActive_, isActive) == isActive) return;
    isActive ? OnActivated() : OnDeactivated();
}

}  // namespace nfgpio
