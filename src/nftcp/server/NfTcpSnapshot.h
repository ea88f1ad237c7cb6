#pragma once

#include <cstdint>

#include "nftcp/server/NfTcpStreamService.h"

class CNfObjectServer;
class CSerialize;

// Writes the whole tree as a client of this access level may see it, while the engine runs. It pauses so long between
// the larger pieces, which leaves the tree's locks and the processor to others.
void NfTcpWriteSnapshot(CSerialize& out, CNfObjectServer& tree, int level, const CNfTcpStreamServices& services = {},
                        uint32_t pauseMs = 0);
