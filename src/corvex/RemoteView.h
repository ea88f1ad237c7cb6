#pragma once

#include <deque>

#include "newframeworklib/vis/graph/NfVisGraph.h"

class CNfBuilder;
struct CNfProductInfo;

// What the engine declares only for the remote GUI: analysers, history graphs, what the displays and the header show
// until an operator chooses otherwise.
class CRemoteView {
public:
    static void DescribeProduct(CNfProductInfo& info);
    // When everything else is in the tree. What it refers to may be missing, as in maintenance mode.
    void Declare(CNfBuilder& tree);

private:
    // Feeds a graph with the value of a readout.
    class CReadoutSource : public CNfVisGraphSource {
    public:
        explicit CReadoutSource(const CNfParameter& readout) : readout_(readout) {}
        double GetGraphValue(CNfVisGraph*, int) override;

    private:
        const CNfParameter& readout_;
    };

    void DeclareGraphs(CNfBuilder& tree);

    std::deque<CReadoutSource> sources_;
};
