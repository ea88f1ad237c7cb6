#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace audiointerface {

// How devices are listed, named and buffered. The numbers are given on command lines.
enum DeviceKind : int {
    kWave = 1,            // through the desktop; opened by name or driver id
    kDirectSound = 2,     // the same with half the latency; its driver ids are UUIDs
    kKernelStreaming = 3  // the card itself, never resampled; there is no default device
};

enum OpenResult : int { kOpened = 0, kOpenFailed = 1, kNoDeviceSelected = 2 };

inline constexpr char kDefaultDeviceName[] = "Default Device", kDefaultDeviceDriver[] = "WAVE_MAPPER";

struct CAudioDeviceEntry {
    std::string name;    // to be shown
    std::string driver;  // to be stored and opened
    int index = -1;      // -1 for the default device
};

struct CAudioInterfaceDeviceSettings {
    void SetDefaults() { *this = {}; }

    std::string device = kDefaultDeviceName;  // the driver id or the name of an entry
    int sampleRate = 0;                       // Hz, at least 8000
    int channels = 0;
    int bufferFrames = 0;
    int bufferCount = 0;
    bool rawMode = false;    // the owner gets the device's buffers, instead of one for each channel
    bool samples24 = false;  // the channel buffers carry 24-bit values, not 16-bit ones

    // --- Idle: no program sets these, so their defaults hold ---
    std::string driver;  // the owner's note; opens nothing
    int bitsPerSample = 16;
    int fifoFrames = 0;              // not 0: the owner gets a FIFO of the device's bytes
    int deviceChannels = 0;          // kKernelStreaming plays two channels on so many; 0: on two
    bool duplicateChannels = false;  // and repeats them on the others, instead of silence
    bool prefillOutput = false;      // kWave asks the owner for all buffers but the first while it opens
    int formatKind = 0;      // kKernelStreaming: 0 and 7 are PCM; 1 to 8 else compressed formats, which are refused
    int workerPriority = 0;  // kKernelStreaming: a thread level; 0: time-critical
};

bool IsNoDeviceName(std::string_view name);  // empty, "Off", "(None)" and their like

enum DeviceSampleType : int {
    kUnsupportedSamples = 0,
    kInt16 = 1,
    kInt24In32 = 3,  // in the upper bits
    kInt32 = 4,
    kPackedInt24 = 8
};

// A stream of PCM as a WAV header describes it.
struct WaveFormat {
    static constexpr uint16_t kPcm = 1, kExtensible = 0xFFFE;

    DeviceSampleType GetSampleType() const;

    uint16_t formatTag = 0;
    int channels = 0;
    int sampleRate = 0;
    int bytesPerSecond = 0;
    int blockAlign = 0;  // bytes of a frame
    int containerBits = 0, validBits = 0;
    int extensionBytes = 0;
    uint32_t channelMask = 0;
};

WaveFormat BuildWaveFormat(int channels, int bits, int sampleRate, bool forceExtensible);

}  // namespace audiointerface
