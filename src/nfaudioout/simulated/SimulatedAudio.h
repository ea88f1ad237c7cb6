#pragma once

inline constexpr char kSimulatedAudioFile[] = "simulated_audio.ini";

// Gives the sound driver "Simulated Audio" its settings and signals, from simulated_audio.ini in the home folder,
// section "Simulated Audio". It is read whenever the driver is initialised or started; a missing file means defaults.
//
//   rate, buffer               192000, 1024   Hz, frames a block
//   inputs, outputs            10, 10         channels
//   type                       int32          or int24, int16: what the driver's buffers hold
//   in0 ...                    (silence)      "FILE:0" (a WAV or FLAC file and its channel), "sine 1000 -12" (Hz, dB),
//                                             "output 3" (a cable from that output, both counted from 0)
//   loop                       1              files start again at their end
//   record0 ...                               a 24-bit WAV file that takes outputs
//   record0_channels           (all)          "8" or "0 1"
//   record0_seconds            0              its length; 0: until the driver stops
//   record0_keep               0              1: what the file holds already stays, and a new one is written beside it
//   free_run                   0              1: no clock, as fast as the blocks are processed
//   clock_error_ppm            0              above 0: the device runs fast
//   jitter_us                  0              each block comes up to this much too late
//   stall_every, stall_ms      0, 500         seconds of audio between pauses, and their length
//   reset_every                0              seconds of audio until the device asks for a restart
//
// Other setups, as tests have, stay in force.
void InstallSimulatedAudio();
