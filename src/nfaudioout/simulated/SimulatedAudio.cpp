#include "nfaudioout/simulated/SimulatedAudio.h"

#include <cmath>
#include <cstdlib>
#include <numeric>
#include <sstream>

#include "nfaudioout/simulated/SimulatedSignals.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/files/Links.h"
#include "platform/text/Console.h"

namespace {

constexpr char kSection[] = "Simulated Audio";
constexpr int kMaxRecordings = 16;

std::string ReadText(const std::string& key) {
    return ReadProfileString(kSimulatedAudioFile, kSection, key, "");
}

int ReadInt(const std::string& key, int defaultValue) {
    return ReadProfileInt(kSimulatedAudioFile, kSection, key, defaultValue);
}

double ReadNumber(const std::string& key) {
    const double number = std::strtod(ReadText(key).c_str(), nullptr);
    return std::isfinite(number) ? number : 0;
}

std::vector<int> ReadChannels(const std::string& key, int count) {
    std::istringstream text(ReadText(key));
    std::vector<int> channels;
    for (int channel; text >> channel;) channels.push_back(channel);
    if (channels.empty()) {
        channels.resize(static_cast<size_t>(count));
        std::iota(channels.begin(), channels.end(), 0);
    }
    return channels;
}

// "music.wav", and when that holds something, "music 2.wav" and so on.
std::string FindFreshPath(const std::string& path) {
    const auto isFree = [](const std::string& name) {
        const auto file = platform::GetFileInfo(name);
        return !file || file->size == 0;
    };
    if (isFree(path)) return path;
    std::string folder, name, next;
    SplitPath(platform::FollowLinks(path), &folder, &name);
    const std::string extension = GetExtensionPart(name, 1);
    for (int number = 2; next.empty() || !isFree(next); ++number) {
        next =
            folder + StripExtension(name) + " " + std::to_string(number) + (extension.empty() ? "" : "." + extension);
    }
    platform::WriteConsole("The recording goes on in a new file: " + next + "\n");
    return next;
}

platform::SoundSampleType ReadType() {
    const std::string type = ReadText("type");
    if (EqualNoCase(type, "int16")) return platform::SoundSampleType::Int16;
    return EqualNoCase(type, "int24") ? platform::SoundSampleType::Int32With24 : platform::SoundSampleType::Int32;
}

class CSimulatedAudioSetup : public platform::ISimulatedSoundSetup {
public:
    platform::SimulatedSoundSettings ReadSettings() override;
    std::unique_ptr<platform::ISimulatedSoundSignals> Connect(const platform::SimulatedSoundSettings& settings,
                                                              std::string& errorText) override;
};

platform::SimulatedSoundSettings CSimulatedAudioSetup::ReadSettings() {
    const platform::SimulatedSoundSettings defaults;
    return {.sampleRate = static_cast<double>(ReadInt("rate", static_cast<int>(defaults.sampleRate))),
            .bufferFrames = ReadInt("buffer", defaults.bufferFrames),
            .inputCount = ReadInt("inputs", defaults.inputCount),
            .outputCount = ReadInt("outputs", defaults.outputCount),
            .sampleType = ReadType(),
            .freeRunning = ReadInt("free_run", 0) != 0,
            .clockErrorPpm = ReadNumber("clock_error_ppm"),
            .jitterUs = ReadInt("jitter_us", 0),
            .stallEverySeconds = ReadNumber("stall_every"),
            .resetEverySeconds = ReadNumber("reset_every"),
            .stallMs = ReadInt("stall_ms", defaults.stallMs)};
}

std::unique_ptr<platform::ISimulatedSoundSignals> CSimulatedAudioSetup::Connect(
    const platform::SimulatedSoundSettings& settings, std::string& errorText) {
    auto signals = std::make_unique<CSimulatedSignals>(settings);
    const bool loop = ReadInt("loop", 1) != 0;
    for (int i = 0; i < settings.inputCount; ++i) {
        const std::string source = ReadText("in" + std::to_string(i));
        if (source.empty() || signals->ConnectInput(i, source, loop)) continue;
        errorText = "Cannot play \"" + source + "\"";
        return nullptr;
    }
    for (int i = 0; settings.outputCount > 0 && i < kMaxRecordings; ++i) {
        const std::string key = "record" + std::to_string(i);
        std::string path = ReadText(key);
        if (ReadInt(key + "_keep", 0) != 0) path = FindFreshPath(path);
        if (path.empty() || signals->AddRecording(path, ReadChannels(key + "_channels", settings.outputCount),
                                                  ReadNumber(key + "_seconds"))) {
            continue;
        }
        errorText = "Cannot record \"" + path + "\"";
        return nullptr;
    }
    return signals;
}

}  // namespace

void InstallSimulatedAudio() {
    static CSimulatedAudioSetup setup;
    if (!platform::GetSimulatedSoundSetup()) platform::SetSimulatedSoundSetup(&setup);
}
