#pragma once

#include <vector>

#include "newframeworklib/vis/NfVisClients.h"
#include "newframeworklib/vis/graph/NfGraphView.h"
#include "nfguilib/text/TextDrawParams.h"
#include "nfguipages/displays/VoDivDispObject.h"
#include "nfguivis/meters/objects/FlexMetersGradient.h"

class CNfVisGraph;

namespace nfgui {

// The history of one of the engine's values as a trace over time, with the present at the right.
class CVoDivGraph : public CVoDivDispObject, private CNfVisClientGraph {
public:
    int GetKind() const override { return eNfVis_Graph; }
    void OnParameter(CNfParameterCallback* source, CNfParameter& parameter, int kind) override;

protected:
    void OnAttach() override;
    void OnDetach() override { Watch(nullptr); }
    void Redraw(bool present) override;
    void Paint(CBitmapDC& bitmap, const Rect& area) override;

private:
    void Watch(CNfVisGraph* graph);
    void FetchView(Size plot);
    void DrawGrid(CBitmapDC& bitmap, const Rect& plot) const;
    void DrawTrace(CBitmapDC& bitmap, const Rect& plot) const;
    void DrawGridLabels(CBitmapDC& bitmap, const Rect& plot) const;
    void DrawTitleAndStatus(CBitmapDC& bitmap, const Rect& plot) const;
    CTextDrawParams MakeText(int typeFaceKind, Pixel colour, HorizontalAlign align) const;

    CNfVisGraph* graph_ = nullptr;
    GraphRenderRequest view_;
    float samplesPerColumn_ = 1;
    std::vector<int16_t> columns_;
    CFlexMeters_Gradient gradient_;
    int shownVersion_ = 0;
    int redrawsUntilDue_ = 0;
};

}  // namespace nfgui
