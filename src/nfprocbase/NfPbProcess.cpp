#include "nfprocbase/NfPbProcess.h"

#include "newframeworklib/tree/NfBuilder.h"

void PlaceGroup(CNfBuilder& tree, const CNfPbGroupPlacement& placement, const CStringAbbr& title, const char* key) {
    if (placement.keepTitle) return;
    if (placement.useSubGroup) {
        tree.SetSectionTitle(title, key);
        tree.MarkNextParameter();
    } else {
        tree.SetGroupTitle(title, key);
    }
}
