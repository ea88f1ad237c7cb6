#pragma once

#include "aoip/daemons/DaemonParts.h"

class CSimpleThread;

namespace aoip {

// The GPIO router. As a client of the routing-protocol server it connects that server's GPO ports with the contacts
// that their source addresses name. Runs until the thread is asked to stop.
//
//     gpior [-debug] [-r address:port | address | port]
void GpiorMain(const Arguments& arguments, CSimpleThread& thread, CTcpConsole& console);

}  // namespace aoip
