#pragma once

#include "newframeworklib/vis/NfVis.h"
#include "nfguipages/displays/VoDivDispObject.h"

namespace nfgui {

// Stands in for an instrument that this program cannot draw.
class CVoDivBlankDisplay : public CVoDivDispObject {
public:
    int GetKind() const override { return eNfVis_Blank; }

protected:
    void OnAttach() override { CreateControl(); }
    void RedrawNow() override {}
    void Redraw(bool present) override {
        if (present) Present();
    }
    void Paint(CBitmapDC& bitmap, const Rect& area) override { bitmap.FillRect(area, nfdraw::kAlphaMask); }
};

}  // namespace nfgui
