#include "aoip/channels/SonaplexPpSend.h"

#include <utility>

#include "newframeworklib/audio/NfAudioMetadata.h"
#include "newframeworklib/audio/NfAudioSet.h"

namespace aoip {

static_assert(CNfAudioSet::kMaxBlockFrames <= CSxGainAndPeak::kMaxFrames);

CSonaplexPpSend::CSonaplexPpSend(CSxSendChannelNf& channel, CNfAudioSet& source)
    : channel_(channel), source_(source), rows_(channel.GetChannelCount(), CNfAudioSet::kMaxBlockFrames) {}

void CSonaplexPpSend::SetLevelOverride(float db) {
    overrideDb_ = db;
    volume_.SetGainDbImmediate(db);
}

void CSonaplexPpSend::Init() {
    if (overrideDb_) return;
    channel_.declareOwnControls = [this](const CChannelPage& page) {
        constexpr NfRow kLevel{.title = "Send Level: %.02f dB|Level: %.01f dB",
                               .type = nffloat,
                               .min = -48,
                               .max = 0,
                               .scale = 2,
                               .value = -24,
                               .helpId = "sx_send_level"};
        std::unique_ptr<CNfParameter> level = NfMakeParameter(kLevel, this);
        level->key = "sx_out_level_" + channel_.title.first.GetIdentifier();
        level_ = page.Add(std::move(level));
    };
}

float CSonaplexPpSend::GetLevelDb() const {
    return overrideDb_ ? *overrideDb_ : static_cast<float>(level_->GetDisplayValue());
}

void CSonaplexPpSend::NfParameterCallback(CNfParameterCallback* /*source*/, CNfParameter* parameter, int kind,
                                          void* /*data*/) {
    if (!parameter) return;
    if (kind == NfKind::Loaded) volume_.SetGainDbImmediate(GetLevelDb());
    if (kind == NfKind::Changed || kind == NfKind::ClientChanged) volume_.SetGainDb(GetLevelDb());
}

void CSonaplexPpSend::Maintenance() {
    constexpr int kSettlingTicks = 10;  // what the buffer does in its first two seconds is not counted
    if (const bool isActive = channel_.IsActive(); isActive != std::exchange(wasActive_, isActive)) {
        ConnectToAudioSet(isActive ? &source_ : nullptr);
        settlingTicks_ = isActive ? kSettlingTicks : 0;
    }
    int emphasisUs = 0;
    channel_.SetEmphasis(source_.LookupStreamMapping(kNfAudioPreEmphasis, &emphasisUs) ? emphasisUs : 0);
    if (settlingTicks_ == 0) return;
    --settlingTicks_;
    channel_.RestartStream();
}

void CSonaplexPpSend::OnAudio(const int32_t* const* buffers, int channels, int frames) {
    if (channels != channel_.GetChannelCount()) return;
    CopyRows(buffers, rows_.Get(), channels, frames);
    volume_.Process(rows_.Get(), channels, frames);
    channel_.FeedAudio(rows_.Get(), frames);
}

}  // namespace aoip
