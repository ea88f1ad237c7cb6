#include "newframeworklib/tree/NfHoldings.h"

// A tree without audio lists and visualisation.

struct CNfModelHoldings::Holdings {
    CStringAbbr patchPointTitle;
};

CNfModelHoldings::CNfModelHoldings() : holdings_(std::make_unique<Holdings>()) {}
CNfModelHoldings::~CNfModelHoldings() = default;

CNfAudioList* CNfModelHoldings::GetMasterAudioList() {
    return nullptr;
}
int CNfModelHoldings::GetAudioListCount() const {
    return 0;
}
CNfAudioList* CNfModelHoldings::GetAudioList(int) {
    return nullptr;
}
bool CNfModelHoldings::HasAudioSetOfKind(int) {
    return false;
}
void CNfModelHoldings::NeedLists(int, const CStringAbbr&) {}
bool CNfModelHoldings::SetAudioListTitle(int, const CStringAbbr&) {
    return false;
}
bool CNfModelHoldings::SetVisListTitle(int, const CStringAbbr&) {
    return false;
}
int CNfModelHoldings::GetVisCount() const {
    return 0;
}
CNfFileTransfer* CNfModelHoldings::GetFileTransfer() {
    return nullptr;
}

void CNfModelHoldings::SetPatchPointTitle(const CStringAbbr& title) {
    holdings_->patchPointTitle = title;
}
const CStringAbbr& CNfModelHoldings::GetPatchPointTitle() const {
    return holdings_->patchPointTitle;
}

void CNfModelHoldings::FinalizeHoldings() {}
void CNfModelHoldings::StartVis() {}
void CNfModelHoldings::SignalVis() {}
void CNfModelHoldings::StopVis() {}
void CNfModelHoldings::DestroyHoldings() {}
