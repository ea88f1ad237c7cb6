#pragma once

#include <cstdint>

#include "newframeworklib/vis/meters/NfVisMeters.h"

class CNfTcpSrvConn;

// Sends one set of meters to one client while it asks for them: the last seconds at once, so that a display that is
// delayed has something to show, then what changes. A slow link gets every second to sixteenth frame, with the highest
// levels of those between.
class CNfTcpVisServerMeters : private CNfVisClientMeters {
public:
    CNfTcpVisServerMeters(CNfVisMeters& meters, CNfTcpSrvConn& connection) : meters_(meters), connection_(connection) {}
    ~CNfTcpVisServerMeters() override { Stop(); }

    // Receive thread.
    void Start(uint32_t windowMs);
    void Stop() { meters_.UnregisterVisClient(this); }

    static int ChooseStride(int linkRate, bool isFastSet);

private:
    void OnVisUpdated(CNfVis*) override;
    void WriteHistory(CSerialize& out, uint32_t windowMs);

    CNfVisMeters& meters_;
    CNfTcpSrvConn& connection_;
    // The vis thread's while it is registered, else the receive thread's.
    CNfMeterData sent_;  // as the client has it
    int stride_ = 1, framesPassed_ = 0;
};
