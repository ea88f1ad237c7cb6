#include "farview/launcher/ControlModes.h"

namespace farview {
namespace {

constexpr ControlMode kControlModes[] = {
    {.choice =
         {"Local Mouse or Touchpad|Local Mouse|Local\nMouse|Mouse",
          "If you are running the remote locally on your PC\nwith a mouse or touchpad, select this option.\n\n"
          "If you are using Remote Desktop, a Virtual Machine,\nVNC, Teamviewer etc, DO NOT select this option."}},
    {.choice = {"Virtual Machine or Remote Desktop|VM or Remote Desktop|VM or RDP|VM/RDP",
                "For any kind of Virtual Machine, VNC, GoToMyPC,\nTeamviewer, Remote Desktop etc, select this option.\n"
                "Wacom Digitizers, use this option too."},
     .remoteDesktop = true,
     .cursorHideDelayMs = 0},
    {.choice = {"Local Mouse (Touch Simulation)|Mouse (Touch Sim)|Mouse\n(Touch Sim)|Touch Sim|Touch\nSim|Touch Sim",
                "Select this option to use the finger-friendly Touch Screen layout\nwith a normal mouse. "
                "Also OK for VM/Remote Desktop/VNC."},
     .touchLayout = true,
     .touchSimulation = true},
    {.choice = {"Touch Screen|Touch\nScreen|Touch",
                "If you are using a touch screen, select\nthis option for a finger-friendly layout."},
     .touchLayout = true,
     .cursorHideDelayMs = 150},
    {.choice = {"Touch Screen (Presentation)|Touch Screen (Preso)|Touch (Preso)|Touch\n(Preso)|Preso",
                "If you are doing a presentation on a big screen,\nuse this option to allow the audience to clearly\n"
                "see what you are doing."},
     .touchLayout = true,
     .presentation = true,
     .cursorHideDelayMs = 250},
};

constexpr Choice kAudioModes[] = {
    {"Audio Streaming: Automatic|Audio Streaming:\nAutomatic|Audio Streaming: Auto|Streaming: Auto|"
     "Streaming:\nAutomatic|Stream: Auto|Strm: Auto|Str: Auto",
     "Automatically select the best audio format based on connection speed.\n"
     "Audio is used for Oscilloscope, RTA, FFT and Client Audio."},
    {"Audio Streaming: Off|Audio Streaming:\nOff|Streaming: Off|Streaming:\nOff|Stream: Off|Strm: Off|Str: Off",
     "Completely disable audio streaming. Please note that Oscilloscope, RTA, FFT etc will not be available."},
    {"Audio Streaming: Force Lossy|Audio Streaming:\nForce Lossy|Audio Streaming: Lossy|Streaming: Lossy|"
     "Streaming:\nForce Lossy|Stream: Lossy|Strm: Lossy|Str: Lossy",
     "Enables Lossy streaming even on connections that are borderline too slow.\n"
     "Forces Lossy streaming even on fast connections."},
    {"Audio Streaming: Force PCM|Audio Streaming:\nForce PCM|Audio Streaming: PCM|Streaming: PCM|"
     "Streaming:\nForce PCM|Stream: PCM|Strm: PCM|Str: PCM",
     "Enables Lossless streaming even on connections that are too slow. Only recommended for local networks."},
};

constexpr Choice kConnectionModes[] = {
    {"Outbound Connection|Outbound\nConnection|Outbound Conn|Outbound|Out", "Normal outbound TCP/IP connection."},
    {"Inbound Connection|Inbound\nConnection|Inbound Conn|Inbound\nConn|Inbound|In",
     "Reverse (inbound) TCP/IP connection. Also known as \"Listen Mode\".\nMostly used by the support department."},
};

}  // namespace

nfgui::CVoDivWindowParams ControlMode::MakeWindowParams() const {
    return {.touchLayout = touchLayout,
            .presentation = presentation,
            .touchSimulation = touchSimulation,
            .remoteDesktop = remoteDesktop};
}

std::span<const ControlMode> GetControlModes() {
    return kControlModes;
}

const ControlMode& GetControlMode(int index) {
    return kControlModes[index > 0 && index < std::ssize(kControlModes) ? index : 0];
}

std::span<const Choice> GetAudioModeChoices() {
    return kAudioModes;
}

std::span<const Choice> GetConnectionModeChoices() {
    return kConnectionModes;
}

}  // namespace farview
