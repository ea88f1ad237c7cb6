#pragma once

#include <atomic>
#include <memory>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfguivis/analysers/spectrum/SpectrumTraces.h"
#include "nfguivis/analysers/spectrum/SpectrumV3Settings.h"

namespace nfgui {

// A spectrum with its grid. As an analyser it is fed audio, and transforms that on a thread of its own; a full-scale
// sine reads 0 dB. Otherwise it is handed the values of its bins.
//
//     CSpectrumV3 spectrum(true);
//     spectrum.Configure(settings);
//     spectrum.AddSamples(block, true);               // where the audio comes by
//     if (spectrum.HasNews()) spectrum.Paint(bitmap);  // at each tick
//
// Everything runs on the owner's thread unless it says otherwise.
class CSpectrumV3 {
public:
    explicit CSpectrumV3(bool isAnalyser);
    ~CSpectrumV3();

    void Configure(const SpectrumV3Settings& settings);  // draws the grid anew; the traces stay while the bins do
    const SpectrumV3Settings& GetSettings() const { return settings_; }

    void AddSamples(std::span<const int32_t> samples, bool is24Bit);  // one other thread; it never waits
    void SetBinValues(std::span<const uint16_t> values);              // in steps of 0.004 dB from -188 dB
    void SetDecay(int thousandthsOfDb);

    void SetHoldDelay(int frames) { wantedHoldDelay_ = frames; }  // any thread
    void ClearPeak();
    void ClearCurrent();

    bool HasNews() const { return hasNews_; }  // since the last Paint
    void Paint(CBitmapDC& target);

    // For the callback. Colour 0 is that of the grid.
    void AddFrequencyLine(double frequency, std::string text = {}, Pixel colour = 0);
    void AddLevelLine(double level);
    int FrequencyToColumn(double frequency) const;
    CBitmapDC& GetGridBitmap() { return draw_.GetGridBitmap(); }  // of the plot's size
    CBitmapDC& GetOverlayBitmap() { return overlay_; }            // premultiplied; its left edge is the plot's
    void KeepLegible(const Rect& label) { draw_.KeepLegible(label); }

    // --- Idle: no program switches these on ---
    std::vector<int32_t> GetCurrentBins();  // see kSpectrumFullScale

private:
    class Analyser;

    void AddFrame(std::span<const int32_t> values);
    void DrawGrid();
    int LevelToHeight(double level) const;
    void MapToColumns(std::span<const int32_t> bins, std::vector<int>& heights) const;

    SpectrumV3Settings settings_;
    double binWidth_ = 0;
    CSpectrumV3_Draw draw_;
    CBitmapDC overlay_;
    std::vector<int> levels_, holds_;  // by column

    CSimpleMutex lock_{"CSpectrumV3::mutex"};  // of these two, and the analyser's transform
    CSpectrumTraces traces_;
    int decay_ = 0;

    std::atomic<int> wantedHoldDelay_{-1};
    std::atomic<bool> hasNews_{false};
    std::unique_ptr<Analyser> analyser_;  // last: its thread ends first
};

}  // namespace nfgui
