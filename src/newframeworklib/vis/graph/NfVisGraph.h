#pragma once

#include <atomic>
#include <cstdint>
#include <span>
#include <vector>

#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/vis/NfVisClients.h"
#include "newframeworklib/vis/graph/NfGraphLayout.h"
#include "newframeworklib/vis/graph/NfGraphRequests.h"
#include "nfcommonlib/threads/SimpleMutex.h"

class CNfVisGraph;
class CNfVisGraph_TimeBase;

class CNfVisGraphSource {
public:
    virtual ~CNfVisGraphSource() = default;
    virtual double GetGraphValue(CNfVisGraph* graph, int trace) = 0;  // vis thread; not a number: there is none now
};

// The history of a few values over minutes to days. The engine collects it all the time. A client gets new values while
// it watches, and asks for the older ones when a view first needs them.
//
//     auto graph = std::make_unique<CNfVisGraph>(MakeTitle("MPX Power", "mpx_power"));
//     graph->SetTimeBase(builder.GetVisGraphMgr().AddTimeBase(1000)->GetIndex());
//     graph->SetRanges(-12, 12, -60, 20);
//     graph->AddLabelRow({-12, 3, 12, "%.0f dBr"});
//     graph->AddTrace("power", MakeTitle("Power"), this);
//     builder.AddVis(std::move(graph));
class CNfVisGraph : public CNfVis {
public:
    explicit CNfVisGraph(const CStringAbbr& title = {});

    // --- Declaring -------------------------------------------------------------------------------------------------
    void SetTimeBase(int timeBase) { layout_.timeBase = timeBase; }
    void SetRanges(float min, float max, float lo, float hi);  // what is shown at first; what can be stored
    void AddLabelRow(const NfGraphLabelRow& row) { layout_.scales.labelRows.push_back(row); }  // the finest first
    int AddTrace(const char* identifier, const CStringAbbr& traceTitle, CNfVisGraphSource* source);

    // --- Any thread, once the tree is finalised ----------------------------------------------------------------------
    int GetTraceCount() const { return static_cast<int>(layout_.traces.size()); }
    CStringAbbr GetTraceTitle(int trace) const;  // empty out of range
    void SetTraceTitle(int trace, const CNfTitle& traceTitle);
    void SetGradient(const CNfGradient& gradient);  // also while declaring
    CNfGradient GetGradient() const;
    int GetGradientVersion() const { return gradientVersion_; }  // 0: it has none

    void PrepareView(GraphRenderRequest& view);
    int GetDataVersion() const { return dataVersion_; }  // changes whenever a view might
    bool IsCollectionDisabled() const;
    CStringAbbr GetDisabledText() const;  // tells where to switch it on

    // --- For its time base and the link ------------------------------------------------------------------------------
    CNfVisGraph_TimeBase* GetTimeBase() const { return timeBase_; }  // null: it stays without data
    void Collect();                                                  // asks the sources and stores the tick
    void StoreTick(const uint16_t* codesOrNull, CNfVisGraph_TimeBase* timeBase);  // one for each trace
    std::vector<uint16_t> GetCurrentValues() const;
    // Both are false unless the request lies inside a ring.
    [[nodiscard]] bool ReadHistory(const CNfVisGraph_DataRequest& request, std::vector<uint16_t>& codes);
    bool DeliverHistory(const CNfVisGraph_DataRequest& request, std::span<const uint16_t> codes);
    void SetRequestHandler(CNfVisGraph_DataRequest_Handler* handler) { requestHandler_ = handler; }

    // CNfVis
    int GetKind() override { return eNfVis_Graph; }
    void Finalize() override;
    void WriteItems(CSerialize& out) override;
    void ResetItems() override { layout_ = {}; }
    bool ReadItem(CSerialize& in) override { return layout_.ReadItem(in); }
    bool FinishItems() override { return layout_.IsSound(); }

    // --- Idle: no program switches these on ---
    void SetEnableKey(const char* path) { layout_.enableKey = path; }  // the switch of its collection
    void SetFillMissing(bool on) { layout_.fillMissing = on; }
    void SetHistory(int finestLength, int levels);  // a multiple of 8 to the power of levels - 1
    void SetLevelSource(int trace, int level, CNfGraphLevelSource* source);

private:
    CNfParameter* FindEnableParameter() const;
    CNfGraphHistory* FindHistory(int trace);
    std::span<uint16_t> FindPositions(const CNfVisGraph_DataRequest& request);
    CNfGraphRequests::Requests FillView(GraphRenderRequest& view);
    int64_t GetReferenceTimeMs(int timeMode) const;

    NfGraphLayout layout_;
    std::vector<CNfVisGraphSource*> sources_;  // for each trace, in the engine
    CNfVisGraph_TimeBase* timeBase_ = nullptr;
    bool isFinalized_ = false;
    std::atomic<CNfVisGraph_DataRequest_Handler*> requestHandler_{nullptr};
    std::atomic<int> dataVersion_{0}, gradientVersion_{0};

    mutable CSimpleCritSec lock_{"CNfVisGraph::mutex"};  // of what follows, and of the titles of the traces
    std::vector<CNfGraphHistory> histories_;
    std::vector<uint16_t> current_;
    int64_t utc_ = 0, engineLocal_ = 0;  // of the newest tick
    CNfGradient gradient_;
    CNfGraphRequests requests_;
};
