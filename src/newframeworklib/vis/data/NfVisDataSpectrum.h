#pragma once

#include <cstdint>
#include <vector>

#include "newframeworklib/vis/NfGradient.h"
#include "newframeworklib/vis/NfVisClients.h"

// The colours of a spectrum, or of a region of it.
struct NfColourScheme {
    CNfGradient first, second;  // of the trace; of its held peaks
    uint32_t colour = 0;        // of the cap on the trace, as 0x00BBGGRR
};

// Shows spectra that the engine computes and publishes as data streams (NfSpectrumDescription.h). Its creator adds the
// settings of its displays: at least "dataspectrum_source", a choice whose identifiers name the families of streams,
// and the empty choices "dataspectrum_sourcech", "dataspectrum_sourceres" and "dataspectrum_sourceflags".
class CNfVisDataSpectrum : public CNfVis {
public:
    explicit CNfVisDataSpectrum(const CStringAbbr& title = {});  // with one green scheme

    using CNfVis::AddParameter;
    void AddColourScheme(const NfColourScheme& scheme) { schemes_.push_back(scheme); }

    const NfColourScheme* GetColourScheme(int i) const;  // the first out of range; null when there is none

    // CNfVis
    int GetKind() override { return eNfVis_DataSpectrum; }
    void WriteItems(CSerialize& out) override;
    void ResetItems() override;
    bool ReadItem(CSerialize& in) override;
    bool FinishItems() override { return GetParameters()->GetCount() == announcedParameters_; }

private:
    bool ReadParameter(const CSerialize& in);

    std::vector<NfColourScheme> schemes_;
    int announcedParameters_ = 0;
};
