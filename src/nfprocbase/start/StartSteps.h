#pragma once

#include <string>

class CNfProcBaseInitStruct;
class CServiceMgr;
struct CNfPbProcess;

// Steps on the way from the command line to a running engine that keep no state of their own.

// --- Command lines that start no engine ------------------------------------------------------------------------------
int RunZipScript(const std::string& commandLine);  // "zipscript"; gives the exit status
void WriteIdentity(const CNfPbProcess& process);   // "identify=FILE"
std::string GetIdentityText(const CNfProcBaseInitStruct& setup);

// --- A start ---------------------------------------------------------------------------------------------------------
void FindPlace(CNfPbProcess& process);     // home folder and unique name
void InitHostInfo(CNfPbProcess& process);  // names in the network
void InitCrashReports(const CNfPbProcess& process);

// Gives network and sound cards time to appear; once for each start of the computer. A stop request ends the wait.
void PostBootWait(const CNfPbProcess& process, const CServiceMgr& service);
