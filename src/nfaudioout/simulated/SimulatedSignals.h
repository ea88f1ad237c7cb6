#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "nfaudioout/files/SoundFilePlayer.h"
#include "nfaudioout/files/writers/WavRecorder.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "platform/sound/SimulatedSound.h"

// What the simulated sound device hears, and the recordings of its outputs.
class CSimulatedSignals : public platform::ISimulatedSoundSignals {
public:
    explicit CSimulatedSignals(const platform::SimulatedSoundSettings& settings);

    // All before the start. False: the text means nothing, or the file can't be read or written.
    [[nodiscard]] bool ConnectInput(int input, const std::string& source, bool loop);
    [[nodiscard]] bool AddRecording(const std::string& path, const std::vector<int>& outputs, double seconds);

    static bool HasRecordingFailed();  // any of this process so far

    void ReadInputs(int32_t* const* inputs, int frames) override;
    void WriteOutputs(const int32_t* const* outputs, int frames) override;

private:
    using Source = std::function<void(int32_t* row, int frames)>;
    struct File {
        std::string path;
        std::unique_ptr<CSoundFilePlayer> player;
    };
    struct Recording {
        std::string path;
        std::unique_ptr<CWavRecorder> file;
        std::vector<int> outputs;
        int64_t framesLeft = 0;
    };

    void ReportFullDisk(const Recording& recording);
    Source MakeSource(const std::string& text, bool loop);
    Source MakeTone(double hz, double levelDb) const;
    Source MakeCable(int output);
    Source MakeFileSource(const std::string& path, int channel, bool loop);

    CLogMgrClient log_;
    const int sampleRate_;
    std::vector<Source> sources_;  // one for each input, empty for silence
    std::vector<File> files_;      // each is read once, however many inputs it feeds
    std::vector<Recording> recordings_;
    std::vector<std::vector<int32_t>> lastOutputs_;  // only where a cable begins
};
