#include "nfprocbase/audio/routing/MasterDeviceSelector.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfprocbase/audio/NfPbAudio.h"

void CNfPbDeviceChoiceGroup::DeclareMasterDeviceSelector(CNfBuilder& config, CNfParameterCallback& owner) {
    const std::string key = name + "_master_device_selector";
    auto parameter = NfMakeParameter(
        {.key = key.c_str(), .control = nfmultistring, .max = 1000, .set = NfFlag::StoreByIdentifier}, &owner);
    parameter->title = title;
    for (const CNfPbAudio* const device : devices) {
        CNfParameterMultistringItem choice(device->GetTitle(), parameter->GetMultistringItemCount(),
                                           device->GetKeyPrefix().c_str());
        choice.grayList.AddCondition(NfGray::Less, device->GetDeviceParameter(), 0);
        parameter->AddMultistringItem(choice);
    }
    selector = config.AddParameter(std::move(parameter));
}

void CNfPbDeviceChoiceGroup::TraceMasterDeviceSelector() const {
    if (!selector) return;
    DebugPrintf("debug %x (%s)\n", static_cast<unsigned>(selector->index), selector->key.c_str());
    for (int i = 0; i < selector->GetMultistringItemCount(); ++i) {
        const CNfMultistringItemPtr choice = selector->GetMultistringItem(i);
        DebugPrintf("Item %s gray %i\n", choice->Identifier.c_str(), choice->grayed.load());
    }
}
