#pragma once

#include <string>

#include "platform/system/HeldKeys.h"

class CNfProcBaseInitStruct;
class CServiceMgr;
struct CNfPbProcess;

// Steps on the way from the command line to a running engine that keep no state of their own.

// --- Command lines that start no engine ------------------------------------------------------------------------------
int RunZipScript(CNfPbProcess& process);          // "zipscript"; gives the exit status
void WriteIdentity(const CNfPbProcess& process);  // "identify=FILE"
std::string GetIdentityText(const CNfProcBaseInitStruct& setup);

// --- A start ---------------------------------------------------------------------------------------------------------
void FindPlace(CNfPbProcess& process);     // home folder and unique name
void InitHostInfo(CNfPbProcess& process);  // names in the network
void InitCrashReports(const CNfPbProcess& process);

// Gives network and sound cards time to appear; once for each start of the computer. A stop request ends the wait.
void PostBootWait(const CNfPbProcess& process, const CServiceMgr& service);

// Ctrl held while an application starts asks for its configuration, Ctrl and Alt for its meta configuration. A service
// has no keys. Where there is a keyboard, this waits a moment for the user's fingers.
platform::HeldKeys ReadStartKeys(const CNfPbProcess& process);
