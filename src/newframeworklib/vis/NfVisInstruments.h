#pragma once

#include "newframeworklib/vis/NfVis.h"

// Instruments that need nothing from the engine but their place: displays analyse the audio that they listen to. Their
// parameters are the settings that such a display starts with.

class CNfVisOscilloscope : public CNfVis {
public:
    explicit CNfVisOscilloscope(const CStringAbbr& title = {});
    int GetKind() override { return eNfVis_Oscilloscope; }
};

class CNfVisRTA : public CNfVis {
public:
    explicit CNfVisRTA(const CStringAbbr& title = {});
    int GetKind() override { return eNfVis_RTA; }
};

class CNfVisPpSpectrum : public CNfVis {
public:
    explicit CNfVisPpSpectrum(const CStringAbbr& title = {});
    int GetKind() override { return eNfVis_PpSpectrum; }
};

// Drawn by the program that has the tree.
class CNfVisLocalCustom : public CNfVis {
public:
    CNfVisLocalCustom();
    int GetKind() override { return eNfVis_LocalCustom; }
};
