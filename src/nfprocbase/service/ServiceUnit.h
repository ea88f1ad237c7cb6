#pragma once

#include <string>

struct ServiceDescription;

// The unit with which systemd runs a program of ours: started at boot, again after every failure, and with folders for
// its settings and for what several programs share.
std::string MakeServiceUnit(const ServiceDescription& description, const std::string& programPath);

// Unit name without ".service".
std::string GetUnitName(const ServiceDescription& description);

// These need administrator rights. False when systemd refused or is not there.
[[nodiscard]] bool RegisterServiceUnit(const ServiceDescription& description, const std::string& programPath);
[[nodiscard]] bool RemoveServiceUnit(const ServiceDescription& description);
[[nodiscard]] bool StartServiceUnit(const ServiceDescription& description);
[[nodiscard]] bool StopServiceUnit(const ServiceDescription& description);  // and waits until it has ended
