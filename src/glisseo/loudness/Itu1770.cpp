#include "glisseo/loudness/Itu1770.h"

#include <algorithm>
#include <cmath>

#include "nfcommonlib/data/numbers/Decibels.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"

namespace {

constexpr int16_t kFloorCentiDb = -14400;
constexpr double kFullScale = 8388608;
constexpr double kFullEnergy = 1 << 29;
constexpr double kLoudnessOffsetDb = -0.64;
constexpr int kGateStepsPerDb = 5;
constexpr platform::TickMs kOverShownMs = 500;
constexpr platform::TickMs kOverStampMs = 100000;

int ToCentiDb(double db) {
    return static_cast<int>(std::max(db, kLoudnessFloorDb) * 100);
}

double PeakDb(int32_t peak) {
    return peak > 0 ? GainToDb(peak / kFullScale) : kLoudnessFloorDb;
}

// Below -69.1 dB the meter has only some forty steps of energy left. It shows them closer together and then nothing.
int ShowQuietLevel(int centiDb) {
    constexpr int kQuiet = -6910;
    constexpr int8_t kTensBelow[] = {0, 0, 0, 0, 0, 0, 1, 1, 1, 2, 3, 4, 5, 5, 5,  5,  5,
                                     6, 7, 7, 7, 7, 7, 7, 8, 8, 8, 8, 8, 9, 9, 10, 10, 11};
    if (centiDb >= kQuiet) return centiDb;
    const auto step = static_cast<size_t>((kQuiet - centiDb) / 4);
    return step < std::size(kTensBelow) ? kQuiet - 10 * kTensBelow[step] : kFloorCentiDb;
}

uint64_t SquaredWeight(int32_t weight) {
    return static_cast<uint64_t>(int64_t{weight} * weight >> 12);
}

}  // namespace

CItu1770::CItu1770() {
    for (auto& value : values_) value = kLoudnessFloorDb;
    for (auto& flag : runFlags) flag = true;
}

void CItu1770::Clear(Itu1770MeterData& record) {
    Itu1770MeterData::Group idle{kFloorCentiDb, {}};
    idle.channels.fill(kFloorCentiDb);
    record = {};
    record.windows.fill(idle);
    record.peaks.fill(idle);
}

void CItu1770::Init(const Itu1770Settings& settings) {
    const CGrabSimpleMutex grab(&flushMutex_, "Init");
    channels_.clear();
    settings_ = settings;
    settings_.channels = std::clamp(settings.channels, 0, kLoudnessChannels);
    for (int i = 0; i < settings_.channels; ++i)
        channels_.push_back(std::make_unique<CItu1770_Channel>(settings_, runFlags));
    SetSize(settings_.ringLength);
    overStamp_ = 0;
    sampleCount_ = 0;
    wasFed_ = false;
    holds_.Init(settings_);
    gating_.Init(kGateStepsPerDb);
    loudnessRange_ = {};
    initialised_ = true;
}

void CItu1770::ReleaseChannels() {
    const CGrabSimpleMutex grab(&flushMutex_, "ReleaseChannels");
    channels_.clear();
}

void CItu1770::Reset() {
    if (!wasFed_) return;
    const CGrabSimpleMutex grab(settings_.resetLock ? &flushMutex_ : nullptr, "Reset");
    wasFed_ = false;
    for (const auto& channel : channels_) channel->Reset();
    for (auto& value : values_) value = kLoudnessFloorDb;
    ResetRecords();
    holds_.ResetWindows();
    holds_.ClearValues();
    for (auto& peak : peaks_) peak = 0;
    sampleCount_ = 0;
    gating_.Reset();
    loudnessRange_ = {};
}

void CItu1770::Process(const int32_t* const* channels, int channelCount, int samples) {
    if (!initialised_ || samples <= 0 || !flushMutex_.TryLock("Process")) return;
    const size_t count = std::min(static_cast<size_t>(std::max(0, channelCount)), channels_.size());
    const platform::TickMs now = GetTickCountNonZero();
    wasFed_ = true;
    sampleCount_ += samples;

    int32_t blockPeak = 0;
    for (size_t i = 0; i < count; ++i)
        blockPeak = std::max(blockPeak, channels_[i]->Process(channels[i], samples, now));
    blockPeak_ = blockPeak;
    holds_.Update(blockPeak, samples);
    for (size_t i = 0; i < peaks_.size(); ++i) peaks_[i] = holds_.Get(i);

    Itu1770MeterData record{};
    for (size_t i = 0; i < kLoudnessWindows; ++i)
        if (settings_.windowMs[i] != Itu1770Settings::kGated) MeasureWindow(i, count, record);
    MeasureGatedWindow(count, samples, record);
    FillPeaks(count, now, record);
    record.loudnessRange = loudnessRange_;
    for (size_t i = 0; i < status.size(); ++i) record.status[i] = status[i];
    record.hasData = true;
    Push(record);
    flushMutex_.Unlock();
}

void CItu1770::MeasureWindow(size_t window, size_t channelCount, Itu1770MeterData& record) {
    Itu1770MeterData::Group& group = record.windows[window];
    record.runFlags[window] = runFlags[window];
    if (settings_.windowMs[window] == Itu1770Settings::kOff) {
        values_[window] = kLoudnessFloorDb;
        group.total = kFloorCentiDb;
        std::fill_n(group.channels.begin(), channelCount, kFloorCentiDb);
        return;
    }
    const double fullEnergy = std::ldexp(kFullEnergy, -2 * settings_.levelShift);
    const auto toDb = [fullEnergy](uint64_t energy) {
        return energy == 0 ? kLoudnessFloorDb : PowerToDb(static_cast<double>(energy) / fullEnergy);
    };
    uint64_t total = 0;
    for (size_t i = 0; i < channelCount; ++i) {
        const auto energy = static_cast<uint64_t>(channels_[i]->GetMeanEnergy(window));
        total += energy * SquaredWeight(settings_.loudnessWeights[i]) >> 12;
        group.channels[i] =
            static_cast<int16_t>(ToCentiDb(toDb(energy * SquaredWeight(settings_.displayWeights[i]) >> 12)));
    }
    const int centiDb = ToCentiDb(toDb(total) + kLoudnessOffsetDb);
    group.total = static_cast<int16_t>(centiDb);
    values_[window] = static_cast<float>(ShowQuietLevel(centiDb)) * 0.01f;
}

// True once for each period, whose rest carries over.
bool CItu1770::IsFeedDue(int& phase, int samples, int perSecond) const {
    const int period = settings_.sampleRate / perSecond;
    phase += samples;
    if (phase < period) return false;
    phase -= period;
    return true;
}

int CItu1770::GetCentiDb(int window) const {
    return static_cast<int>(std::lround(values_[static_cast<size_t>(window)] * 100));
}

void CItu1770::MeasureGatedWindow(size_t channelCount, int samples, Itu1770MeterData& record) {
    const auto found = std::find(settings_.windowMs.begin(), settings_.windowMs.end(), Itu1770Settings::kGated);
    if (found == settings_.windowMs.end()) return;
    const auto window = static_cast<size_t>(found - settings_.windowMs.begin());
    if (runFlags[window] && settings_.gatingWindow >= 0 && settings_.rangeWindow >= 0) {
        const bool isRangeDue = IsFeedDue(rangePhase_, samples, 4), isGatingDue = IsFeedDue(gatingPhase_, samples, 10);
        if (isRangeDue) gating_.AddShortTerm(GetCentiDb(settings_.rangeWindow));
        if (isGatingDue) gating_.AddMomentary(GetCentiDb(settings_.gatingWindow));
        if (isGatingDue) values_[window] = static_cast<float>(std::max(gating_.GetIntegrated(), kLoudnessFloorDb));
        if (isRangeDue || isGatingDue) loudnessRange_ = gating_.GetRange();
    }
    const auto centiDb = static_cast<int16_t>(ToCentiDb(values_[window]));
    record.windows[window].total = centiDb;
    std::fill_n(record.windows[window].channels.begin(), channelCount, centiDb);
}

void CItu1770::FillPeaks(size_t channelCount, platform::TickMs now, Itu1770MeterData& record) const {
    for (size_t hold = 0; hold < record.peaks.size(); ++hold) {
        Itu1770MeterData::Group& group = record.peaks[hold];
        group.total = static_cast<int16_t>(ToCentiDb(PeakDb(holds_.Get(hold))));
        group.channels.fill(kFloorCentiDb);
        for (size_t i = 0; i < channelCount; ++i)
            group.channels[i] = static_cast<int16_t>(ToCentiDb(PeakDb(channels_[i]->GetHolds().Get(hold))));
    }
    for (size_t i = 0; i < channelCount; ++i) {
        const platform::TickMs overTime = channels_[i]->overTime;
        record.overs[i] = overTime != 0 && now - overTime < kOverShownMs;
        record.anyOver = record.anyOver || record.overs[i];
    }
}

float CItu1770::GetValue(int index) const {
    if (index >= 0) return index < kLoudnessWindows ? values_[static_cast<size_t>(index)].load() : -144.0f;
    const int32_t peak = index == -3 ? blockPeak_ : index == -2 ? peaks_[1] : index == -4 ? peaks_[2] : peaks_[0];
    return static_cast<float>(GainToDb(peak / kFullScale + 1.1920928955078126e-12));
}

uint32_t CItu1770::GetOverStamp() {
    uint32_t stamp = overStamp_;
    if (stamp != 0 && GetTickCountNonZero() - stamp > kOverStampMs) overStamp_.compare_exchange_strong(stamp, 0);
    return overStamp_;
}

void CItu1770::SetOver(CItu1770* meter, int channel, bool on) {
    if (!meter) return;
    const platform::TickMs now = GetTickCountNonZero();
    if (channel >= 0 && static_cast<size_t>(channel) < meter->channels_.size())
        meter->channels_[static_cast<size_t>(channel)]->overTime = on ? now : 0;
    if (on) meter->overStamp_ = now;
}

void CItu1770::SetNoOver(int channel, bool noOver) {
    if (channel >= 0 && static_cast<size_t>(channel) < channels_.size())
        channels_[static_cast<size_t>(channel)]->noOver = noOver;
}
