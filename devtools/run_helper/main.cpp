// What run.sh has to know before it starts the engine:
//
//     run_helper demo FILE       writes the demo programme
//     run_helper channels FILE   prints how many channels a programme has
//     run_helper device NAME     prints how many outputs this sound device has
//
// A failure prints one line for the operator and ends with status 1.
#include <cstdio>
#include <string>
#include <vector>

#include "DemoProgramme.h"
#include "nfaudioout/files/SoundFilePlayer.h"
#include "platform/sound/SoundDriver.h"
#include "platform/system/Process.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr int kDeviceRate = 192000;

int Fail(const std::string& text) {
    std::fprintf(stderr, "%s\n", platform::Utf8FromText(text).c_str());
    return 1;
}

int PrintChannels(const std::string& path) {
    const auto file = OpenSoundFile(path);
    std::vector<int32_t> frame(file ? static_cast<size_t>(file->GetChannelCount()) : 0);
    const bool hasSound = file && file->Read(frame.data(), 1) == 1;
    if (!hasSound || !CSoundFilePlayer().Open(path, kDeviceRate, true)) {
        return Fail("The programme cannot be played. It takes MP3, FLAC, or WAV of 16 to 32 bits, at 4 kHz or more.");
    }
    std::printf("%zu\n", frame.size());
    return 0;
}

int CheckDevice(const std::string& name) {
    const auto driver = platform::CreateSoundDriver(name);
    if (driver && driver->Init()) {
        std::printf("%i\n", driver->GetOutputCount());
        return 0;
    }
    std::string text = driver ? name + ": " + driver->GetErrorText() : "There is no sound device \"" + name + "\"";
    text += ". These are here:";
    for (const std::string& known : platform::ListSoundDrivers()) text += "\n    " + known;
    return Fail(text);
}

}  // namespace

int main() {
    const std::vector<std::string> arguments = platform::CurrentArguments();
    const std::string task = arguments.size() == 3 ? arguments[1] : "";
    if (task == "demo") return WriteDemoProgramme(arguments[2]) ? 0 : Fail("Cannot write " + arguments[2]);
    if (task == "channels") return PrintChannels(arguments[2]);
    if (task == "device") return CheckDevice(arguments[2]);
    return Fail("run_helper demo FILE | channels FILE | device NAME");
}
