#pragma once

#include <string>

class CLogMgrClient;
struct CNfHttpOptions;

// What the engine does for the remote GUI, which is a program and a package of its own.

// As a download on the web pages, where it lies beside the engine as "Panel.gui".
void OfferRemoteGui(CNfHttpOptions& options);

// Starts it on this engine's port: as a front panel for the option "fp", as a window for "gui". Their value is the
// program; without one, the copy that this user has installed, else the system's.
void LaunchRemoteGui(const std::string& commandLine, int port, CLogMgrClient& log);
