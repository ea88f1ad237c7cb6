#include "newframeworklib/vis/NfVis.h"

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "newframeworklib/wire/NfTags.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/threads/Clock.h"

CNfVis::CNfVis(const CStringAbbr& visTitle)
    : categoryTitle(MakeTitle("Instrumentation|Instr|Ins")), title(visTitle), clients_(NfCallbackListLock()) {}
CNfVis::~CNfVis() = default;

void CNfVis::WriteDescriptor(CSerialize& out) {
    out.Clear();
    out.AddInt32(NfVisTag::Instance, instance);
    out.AddInt32(NfVisTag::Core, core);
    out.AddInt32(NfVisTag::Attribute, attribute);
    out.AddString(NfVisTag::HelpName, helpName);
    NfAddForm(out, NfVisTag::Title, title);
    NfAddForm(out, NfVisTag::CategoryTitle, categoryTitle);
    out.AddInteger(NfVisTag::FrontPanel, kSerializeInt8, frontPanel);
    WriteItems(out);
}

bool CNfVis::ReadDescriptor(const void* bytes, int size) {
    ResetItems();
    const bool isSound = NfForEachItem(bytes, size, [this](CSerialize& in) {
        if (ReadItem(in)) return true;
        NfTakeItem(in, NfVisTag::Instance, instance);
        NfTakeItem(in, NfVisTag::Core, core);
        NfTakeItem(in, NfVisTag::Attribute, attribute);
        NfTakeItem(in, NfVisTag::HelpName, helpName);
        NfTakeItem(in, NfVisTag::FrontPanel, frontPanel);
        if (IsBlob(in, NfVisTag::Title)) return NfReadForm(in, title);
        return !IsBlob(in, NfVisTag::CategoryTitle) || NfReadForm(in, categoryTitle);
    });
    return isSound && FinishItems();
}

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

std::string CNfVis::GetHelpId() {
    if (GetKind() != eNfVis_Meters) return "vis_" + GetIdentifier();
    return "vm_" + (helpName.empty() ? MakeSafeFileNameLower(GetIdentifier()) : helpName);
}

void CNfVis::AddParameter(std::unique_ptr<CNfParameter> parameter) {
    parameter->Finalize();
    parameters_.Add(parameter.get());
    ownedParameters_.push_back(std::move(parameter));
}
