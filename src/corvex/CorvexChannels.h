#pragma once

#include <string>

class CNfPbAudioList;
class CVirtualPreset_file;

// The channels between the engine and its sound device, inputs before outputs. Blocks have one row for each, in this
// order.
void AddCorvexChannels(CNfPbAudioList& list);

// Settings with which a new system is on the air before anybody has set it up: the first sound card, and its channels
// in the order of ours, as far as they go. Nothing where a device was chosen before, be it "Disabled", unless another
// one is wanted now.
void WriteFirstAudioSettings(CVirtualPreset_file& options, const std::string& wantedDevice);
