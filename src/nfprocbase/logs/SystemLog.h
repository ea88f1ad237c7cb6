#pragma once

class CLogMgrClient;

// What an engineer wants to know first about the computer: processor, memory, system, disks and network adapters. Reads
// from all of them, so not on a thread that must answer quickly.
void LogSystemInfo(CLogMgrClient& log);
