#pragma once

// Gives the ALSA driver its settings, from alsa_audio.ini in the home folder: what a driver's control panel holds on
// other systems. A section is named as the device is, "[hw:CARD=PCH,DEV=0]", or as the whole driver. It is read
// whenever the driver is initialised.
//
//   rate     Hz; the card's nearest one counts. Without it 192000, else 176400, else the one nearest 48000
//   buffer   frames a block, rounded down to a power of two. Without it some 5 ms
void InstallAlsaAudio();
