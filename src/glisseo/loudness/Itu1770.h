#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "glisseo/loudness/EbuGating.h"
#include "glisseo/loudness/Itu1770Channel.h"
#include "glisseo/loudness/Itu1770Settings.h"
#include "nfcommonlib/audio/MeterDelayManager.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// What the meter showed after one block. Levels are hundredths of a dB, -14400 and above.
struct Itu1770MeterData {
    struct Group {
        int16_t total;
        std::array<int16_t, kLoudnessChannels> channels;
    };

    int32_t ringPosition;
    int32_t reserved;
    int32_t blocks;
    std::array<Group, kLoudnessWindows> windows;
    std::array<Group, 3> peaks;
    bool anyOver;
    std::array<bool, kLoudnessChannels> overs;
    EbuLraResult loudnessRange;
    std::array<bool, kLoudnessWindows> runFlags;
    std::array<uint8_t, 3> status;
    bool hasData;
};

// Loudness meter after ITU-R BS.1770 and EBU R128: up to ten windows, one of which may show the gated loudness since
// the last reset with the loudness range beside it, and peaks and overs of each channel. Every block leaves a record in
// the ring.
//
// One audio thread processes. Reset waits for it, it never waits for Reset: it leaves a block unmeasured instead.
// Values are read from any thread.
class CItu1770 : public CMeterDelayManager<Itu1770MeterData> {
public:
    CItu1770();

    // Again for new settings, while nobody reads records or reports overs. At most 8 channels.
    void Init(const Itu1770Settings& settings);
    void Process(const int32_t* const* channels, int channelCount, int samples);
    void Reset();

    // dB. Windows from 0; -1, -2 and -4 are the peak holds and -3 is the peak of the last block.
    float GetValue(int index) const;

    // For clipping that somebody else found. The meter may be absent.
    static void SetOver(CItu1770* meter, int channel, bool on);
    // Tick of the last such report, 0 when there was none for 100 s. Overs that the meter finds are in the records.
    uint32_t GetOverStamp();

    const Itu1770Settings& GetSettings() const { return settings_; }
    int64_t GetSampleCount() const { return sampleCount_; }  // since the reset

    LoudnessRunFlags runFlags;                                          // a window whose flag is off stops measuring
    std::array<std::atomic<uint8_t>, 3> status = {0, 0, uint8_t{255}};  // of the owner, for the records

    // --- Idle: no program switches these on ---
    void ReleaseChannels();
    void SetNoOver(int channel, bool noOver);  // this channel never shows any

private:
    void Clear(Itu1770MeterData& record) override;
    void MeasureWindow(size_t window, size_t channelCount, Itu1770MeterData& record);
    void MeasureGatedWindow(size_t channelCount, int samples, Itu1770MeterData& record);
    void FillPeaks(size_t channelCount, platform::TickMs now, Itu1770MeterData& record) const;
    bool IsFeedDue(int& phase, int samples, int perSecond) const;
    int GetCentiDb(int window) const;

    CSimpleMutex flushMutex_{"CItu1770::flush_mutex"};
    Itu1770Settings settings_;
    std::vector<std::unique_ptr<CItu1770_Channel>> channels_;
    std::array<std::atomic<float>, kLoudnessWindows> values_;
    std::atomic<int32_t> blockPeak_{0};
    std::array<std::atomic<int32_t>, 3> peaks_{};
    CLoudnessPeakHolds holds_;
    std::atomic<uint32_t> overStamp_{0};
    std::atomic<bool> initialised_{false};
    std::atomic<bool> wasFed_{false};  // since the reset
    std::atomic<int64_t> sampleCount_{0};
    CEbuGating gating_;
    EbuLraResult loudnessRange_;
    int rangePhase_ = 0, gatingPhase_ = 0;  // samples since the last feed
};
