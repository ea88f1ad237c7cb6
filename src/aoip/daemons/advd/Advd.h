#pragma once

#include "aoip/daemons/advd/RemoteTerminals.h"

class CSimpleThread;

namespace aoip {

// The advertisement daemon. It learns our sources as a client of the routing-protocol server, advertises them, lets
// consoles reserve them, and tells the callback of everybody's. Runs until the thread is asked to stop, and is 0 then;
// 1 when it cannot start.
int AdvdMain(const Arguments& arguments, CSimpleThread& thread, CTcpConsole& console, CAdvdCallback& callback);

}  // namespace aoip
