#pragma once

#include <string>

struct ServiceDescription;

// The unit with which systemd runs a program of ours: started at boot, as a user of its own, again after every end, and
// with folders for its settings and for what several programs share.
std::string MakeServiceUnit(const ServiceDescription& description, const std::string& programPath);

// Unit name without ".service".
std::string GetUnitName(const ServiceDescription& description);
