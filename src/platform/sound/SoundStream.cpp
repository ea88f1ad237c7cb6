#include "platform/sound/SoundStream.h"

#include "platform/sound/AlsaSoundStream.h"
#include "platform/sound/HangProofSoundStream.h"
#include "platform/sound/SimulatedSound.h"
#include "platform/sound/SimulatedSoundStream.h"

namespace platform {

std::vector<SoundStreamDevice> ListSoundStreamDevices(bool isInput, SoundAccess access) {
    std::vector<SoundStreamDevice> devices = ListAlsaStreamDevices(isInput, access);
    if (GetSimulatedSoundSetup()) devices.push_back({kSimulatedSoundName, kSimulatedSoundName});
    return devices;
}

std::unique_ptr<CSoundStream> CSoundStream::Create(const std::string& deviceId) {
    if (deviceId == kSimulatedSoundName) return CreateSimulatedSoundStream();
    return std::make_unique<CHangProofSoundStream>(CreateAlsaSoundStream(deviceId));
}

bool CSoundStream::StartThread(int priority, std::function<bool()> body) {
    const bool isRealtime = priority >= kTimeCriticalLevel;
    const auto run = [=, this] {
        if (!isRealtime) SetThreadPriority(CurrentThreadId(), priority);
        return body();
    };
    const bool hasStarted = thread_.Start("Sound stream", isRealtime, run, [this] { hasFailed_ = true; });
    if (!hasStarted) errorText_ = "No thread for the device";
    return hasStarted;
}

}  // namespace platform
