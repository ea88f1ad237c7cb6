#pragma once

#include "newframeworklib/vis/NfVis.h"

// Bases of those who watch the instruments other than meters. They fetch what they show themselves.

template <int kKind>
class CNfVisClientOfKind : public CNfVisClient {
public:
    int GetVisKind() override { return kKind; }
};

using CNfVisClientOscilloscope = CNfVisClientOfKind<eNfVis_Oscilloscope>;
using CNfVisClientRTA = CNfVisClientOfKind<eNfVis_RTA>;
using CNfVisClientSpectrum = CNfVisClientOfKind<eNfVis_PpSpectrum>;
using CNfVisClientGraph = CNfVisClientOfKind<eNfVis_Graph>;
using CNfVisClientDataSpectrum = CNfVisClientOfKind<eNfVis_DataSpectrum>;
