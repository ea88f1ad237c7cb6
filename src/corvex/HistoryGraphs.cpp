#include "corvex/HistoryGraphs.h"

#include <memory>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/vis/graph/NfVisGraphMgr.h"

namespace {

struct Graph {
    const char *titles, *identifier;
    const char *readout, *unit;
    float bottom, top;
    float firstLabel, labelStep;
};
constexpr Graph kGraphs[] = {
    {"Input Loudness|Loudness", "input_loudness", "status_input_loudness", "LUFS", -50, 0, -48, 6},
    {"MPX Power|MPX Pwr", "mpx_power", "status_mpx_power", "dBr", -12, 12, -12, 3},
};
constexpr int kGraphIntervalMs = 1000;
constexpr float kGraphHeadroomDb = 50;  // is stored above and below what is shown at first
constexpr uint32_t kGraphLowColour = 0x00C000, kGraphHighColour = 0xFFC020;

}  // namespace

void CHistoryGraphs::Declare(CNfBuilder& tree) {
    const int timeBase = tree.GetVisGraphMgr().AddTimeBase(kGraphIntervalMs)->GetIndex();
    for (const Graph& row : kGraphs) {
        const CNfParameter* const readout = tree.FindParameterByName(row.readout);
        if (!readout) continue;
        auto graph = std::make_unique<CNfVisGraph>(MakeTitle(row.titles, row.identifier));
        graph->categoryTitle = MakeTitle("History", "history");
        graph->SetTimeBase(timeBase);
        graph->SetRanges(row.bottom, row.top, row.bottom - kGraphHeadroomDb, row.top + kGraphHeadroomDb);
        for (const float wider : {1.0F, 2.0F, 4.0F}) {  // for displays that are too low for every label
            graph->AddLabelRow({row.firstLabel, row.labelStep * wider, row.top, "%.0f"});
        }
        graph->SetGradient({{.stripeFactor = 1}, {{kGraphLowColour, 0}, {kGraphHighColour, 1000}}});
        graph->AddTrace(row.identifier, MakeTitle(row.unit), &sources_.emplace_back(*readout));
        tree.AddVis(std::move(graph), 0, readout->instance, readout->core);
    }
}

double CHistoryGraphs::CReadoutSource::GetGraphValue(CNfVisGraph*, int) {
    return readout_.GetFloatValue();
}
