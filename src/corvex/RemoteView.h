#pragma once

#include "corvex/HistoryGraphs.h"

class CNfBuilder;
struct CNfProductInfo;

// What the engine declares only for the remote GUI: analysers, history graphs, and what the displays and the header
// show until an operator chooses otherwise.
class CRemoteView {
public:
    static void DescribeProduct(CNfProductInfo& info);
    // When everything else is in the tree. What it refers to may be missing, as in maintenance mode.
    void Declare(CNfBuilder& tree);

private:
    CHistoryGraphs history_;
};
