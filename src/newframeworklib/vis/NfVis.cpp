#include "newframeworklib/vis/NfVis.h"

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "platform/threads/Clock.h"

CNfVis::CNfVis(const CStringAbbr& visTitle)
    : categoryTitle(MakeTitle("Instrumentation|Instr|Ins")), title(visTitle), clients_(NfCallbackListLock()) {}
CNfVis::~CNfVis() = default;

void CNfVis::RegisterVisClient(CNfVisClient* client) {
    if (!clients_.Add(client)) return;
    OnRegisterVisClient(client);
    if (owner) owner->OnVisWatched(this, client);
}

void CNfVis::UnregisterVisClient(CNfVisClient* client) {
    if (!clients_.Remove(client)) return;
    OnUnregisterVisClient(client);
    if (owner) owner->OnVisUnwatched(this, client);
}

void CNfVis::FetchDelayed(CNfVisClient* client, int delayMs) {
    const uint32_t now = owner ? owner->GetSyncedTickCount() : platform::TickCount();
    GetData(client, now - static_cast<uint32_t>(delayMs));
}

void CNfVis::NotifyUpdated() {
    clients_.ForEach([this](CNfVisClient* client) { client->OnVisUpdated(this); });
}

void CNfVis::AddParameter(std::unique_ptr<CNfParameter> parameter) {
    parameter->Finalize();
    parameters_.Add(parameter.get());
    ownedParameters_.push_back(std::move(parameter));
}
