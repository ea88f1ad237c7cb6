#pragma once

// Gives the ALSA driver its settings, from alsa_audio.ini in the home folder: what a driver's control panel holds on
// other systems. A section is named as the device is, "[hw:CARD=PCH,DEV=0]", or as the whole driver. It is read
// whenever the driver is initialised.
//
//   rate     Hz; the card's nearest one counts. Without it, or when the card refuses it, the first that it takes of
//            192000, 176400, 48000, 44100, 96000 and 88200
//   buffer   frames a block, rounded down to a power of two. Without it some 5 ms
void InstallAlsaAudio();
