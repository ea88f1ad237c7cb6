#pragma once

#include <string>
#include <vector>

#include "newframeworklib/choices/NfMultistring.h"

// The choices of a parameter that connects a channel to one of a sound device: "Off" (-1), then the device's channels.
// Equal names that follow each other get letters, and what all names have in common is left out of the shorter forms.
std::vector<CNfParameterMultistringItem> MakeDeviceChannelItems(const std::vector<std::string>& names);
