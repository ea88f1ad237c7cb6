#pragma once

#include <deque>

#include "newframeworklib/vis/graph/NfVisGraph.h"

class CNfBuilder;

// Graphs of readouts over hours. The engine collects their values all the time; the remote GUI draws them.
class CHistoryGraphs {
public:
    // When the readouts are in the tree. A graph whose readout is missing, as in maintenance mode, is left out.
    void Declare(CNfBuilder& tree);

private:
    class CReadoutSource : public CNfVisGraphSource {
    public:
        explicit CReadoutSource(const CNfParameter& readout) : readout_(readout) {}
        double GetGraphValue(CNfVisGraph*, int) override;

    private:
        const CNfParameter& readout_;
    };

    std::deque<CReadoutSource> sources_;
};
