#include "nfaudioout/simulated/SimulatedSignals.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <limits>

#include "nfcommonlib/audio/ToneGenerator.h"
#include "nfcommonlib/data/numbers/Decibels.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "platform/text/Console.h"

namespace {

std::atomic<bool> hasRecordingFailed{false};

}  // namespace

CSimulatedSignals::CSimulatedSignals(const platform::SimulatedSoundSettings& settings)
    : sampleRate_(static_cast<int>(std::lround(settings.sampleRate))),
      sources_(static_cast<size_t>(settings.inputCount)),
      lastOutputs_(static_cast<size_t>(settings.outputCount)) {
    log_.SetLogMgr(GetLogMgr(), "ASIO");
}

bool CSimulatedSignals::ConnectInput(int input, const std::string& source, bool loop) {
    sources_.at(static_cast<size_t>(input)) = MakeSource(source, loop);
    return sources_[static_cast<size_t>(input)] != nullptr;
}

CSimulatedSignals::Source CSimulatedSignals::MakeSource(const std::string& text, bool loop) {
    double hz = 0, levelDb = 0;
    if (sscanf(text.c_str(), "sine %lf %lf", &hz, &levelDb) == 2) return MakeTone(hz, levelDb);
    int channel = 0;
    if (sscanf(text.c_str(), "output %d", &channel) == 1) return MakeCable(channel);
    const size_t colon = text.rfind(':');
    if (colon == std::string::npos || sscanf(text.c_str() + colon, ":%d", &channel) != 1) return nullptr;
    return MakeFileSource(text.substr(0, colon), channel, loop);
}

CSimulatedSignals::Source CSimulatedSignals::MakeTone(double hz, double levelDb) const {
    CToneGenerator tone;
    tone.SetFrequency(hz, sampleRate_);
    tone.SetAmplitude(DbToGain(std::min(levelDb, 0.0)));
    tone.SetFullScale24(true);
    return [tone](int32_t* row, int frames) mutable {
        tone.Generate(&row, 1, frames);
        for (int i = 0; i < frames; ++i) row[i] = std::min(row[i], (1 << 23) - 1) * 256;
    };
}

CSimulatedSignals::Source CSimulatedSignals::MakeCable(int output) {
    if (output < 0 || output >= static_cast<int>(lastOutputs_.size())) return nullptr;
    std::vector<int32_t>& last = lastOutputs_[static_cast<size_t>(output)];
    last.resize(1);
    return [&last](int32_t* row, int frames) {
        last.resize(static_cast<size_t>(frames));
        std::copy(last.begin(), last.end(), row);
    };
}

CSimulatedSignals::Source CSimulatedSignals::MakeFileSource(const std::string& path, int channel, bool loop) {
    auto file = std::find_if(files_.begin(), files_.end(), [&path](const File& known) { return known.path == path; });
    if (file == files_.end()) {
        auto player = std::make_unique<CSoundFilePlayer>();
        if (!player->Open(path, sampleRate_, loop)) return nullptr;
        file = files_.insert(files_.end(), {path, std::move(player)});
    }
    const CSoundFilePlayer* const player = file->player.get();
    if (channel < 0 || channel >= player->GetChannelCount()) return nullptr;
    return [player, channel](int32_t* row, int frames) { std::copy_n(player->GetChannel(channel), frames, row); };
}

bool CSimulatedSignals::AddRecording(const std::string& path, const std::vector<int>& outputs, double seconds) {
    const auto isOutput = [this](int output) { return output >= 0 && output < static_cast<int>(lastOutputs_.size()); };
    if (outputs.empty() || !std::all_of(outputs.begin(), outputs.end(), isOutput)) return false;
    auto file = std::make_unique<CWavRecorder>();
    if (!file->Open(path, static_cast<int>(outputs.size()), sampleRate_)) {
        hasRecordingFailed = true;
        return false;
    }
    const int64_t frames = seconds > 0 ? std::llround(seconds * sampleRate_) : std::numeric_limits<int64_t>::max();
    recordings_.push_back({path, std::move(file), outputs, frames});
    return true;
}

void CSimulatedSignals::ReportFullDisk(const Recording& recording) {
    hasRecordingFailed = true;
    const std::string text =
        "Simulated Audio: the recording \"" + recording.path + "\" has ended, the disk takes no more\n";
    log_.Log(kLogError, "%s", text.c_str());
    platform::WriteConsole(text);
}

bool CSimulatedSignals::HasRecordingFailed() {
    return hasRecordingFailed;
}

void CSimulatedSignals::ReadInputs(int32_t* const* inputs, int frames) {
    for (const File& file : files_) file.player->Advance(frames);
    for (size_t i = 0; i < sources_.size(); ++i) {
        if (sources_[i]) {
            sources_[i](inputs[i], frames);
        } else {
            std::fill_n(inputs[i], frames, 0);
        }
    }
}

void CSimulatedSignals::WriteOutputs(const int32_t* const* outputs, int frames) {
    for (size_t i = 0; i < lastOutputs_.size(); ++i) {
        if (!lastOutputs_[i].empty()) lastOutputs_[i].assign(outputs[i], outputs[i] + frames);
    }
    std::vector<const int32_t*> rows;
    for (Recording& recording : recordings_) {
        if (!recording.file->IsOpen()) continue;
        rows.clear();
        for (const int output : recording.outputs) rows.push_back(outputs[output]);
        const auto count = static_cast<int>(std::min<int64_t>(frames, recording.framesLeft));
        recording.framesLeft -= count;
        if (!recording.file->Write(rows.data(), count)) {
            ReportFullDisk(recording);
        } else if (recording.framesLeft == 0) {
            recording.file->Close();
        }
    }
}
