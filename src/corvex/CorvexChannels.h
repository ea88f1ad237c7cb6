#pragma once

class CNfPbAudioList;

inline constexpr char kCompositeChannelKey[] = "mpx_out_1";
inline constexpr int kLowestCompositeRateHz = 4 * 44100;  // of a device that carries stereo and RDS

// The channels between the engine and its sound device, inputs before outputs. Blocks have one row for each, in this
// order.
void AddCorvexChannels(CNfPbAudioList& list);
