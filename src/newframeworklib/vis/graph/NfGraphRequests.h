#pragma once

#include <vector>

#include "newframeworklib/vis/graph/NfGraphHistory.h"
#include "platform/threads/Clock.h"

// Positions first to end - 1 in the ring of one level of a trace.
struct CNfVisGraph_DataRequest {
    static constexpr int kMinCount = 2, kMaxCount = 262143;  // the engine answers no others

    int trace = 0, level = 0, first = 0, end = 0;
    bool operator==(const CNfVisGraph_DataRequest&) const = default;
};

// Fetches from the engine what a client's graph has missed. Called on the thread of a display.
class CNfVisGraph_DataRequest_Handler {
public:
    virtual ~CNfVisGraph_DataRequest_Handler() = default;
    virtual void RequestData(const CNfVisGraph_DataRequest& request) = 0;
};

// What a client's graph has asked for. Codes are marked while their answer is awaited, so that nothing is asked twice;
// when none comes they count as missing again. Its owner guards it.
class CNfGraphRequests {
public:
    using Requests = std::vector<CNfVisGraph_DataRequest>;

    // Marks what is missing among the entries that a view shows, and gives the requests for it.
    Requests Plan(CNfGraphHistory& history, int trace, int level, CNfGraphHistory::Entries shown);
    void OnAnswered(const CNfVisGraph_DataRequest& request);
    void Expire(CNfGraphHistory& history, int trace);

private:
    struct Pending {
        CNfVisGraph_DataRequest request;
        platform::TickMs askedAt;
    };
    std::vector<Pending> pending_;
};
