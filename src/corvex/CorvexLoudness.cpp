#include "corvex/CorvexLoudness.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>

#include "corvex/StatusRows.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/vis/meters/NfMeterTable.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"

namespace {

// The windows of the meters, and the peak hold that never falls.
enum Window : int { kShortTerm = 0, kIntegrated = 1, kMomentary = 9, kHighestPeak = -4 };
constexpr int32_t kNeverFalls = 16384;

constexpr int kReadoutScale = 10;
constexpr float kNothingDb = -144, kNoRangeLu = -1;  // what readouts hold before there is anything to show
constexpr platform::TickMs kOverShownMs = 2000;
constexpr uint32_t kOverColour = 0xFFA0A0;

constexpr NfRow Readout(const char* key, const char* title, const char* whenNothing, float nothing = kNothingDb) {
    NfRow row = ReadoutRow(key, title, nffloat, kReadoutScale);
    row.value = static_cast<int>(nothing * kReadoutScale);
    row.atValue = {whenNothing, row.value};
    return row;
}

struct PointRows {
    NfRow integrated, range, truePeak;
};
constexpr PointRows kInputRows = {
    Readout("loudness_in", "Input Integrated: %.01f LUFS|In: %.01f LUFS", "Input Integrated: --|In: --"),
    Readout("loudness_in_range", "Input Loudness Range: %.01f LU|In LRA: %.01f LU",
            "Input Loudness Range: --|In LRA: --", kNoRangeLu),
    Readout("loudness_in_peak", "Input True Peak: %.01f dBTP|In TP: %.01f dB", "Input True Peak: --|In TP: --")};
constexpr PointRows kCompositeRows = {
    Readout("loudness_mpx", "Composite Integrated: %.01f LUFS|MPX: %.01f LUFS", "Composite Integrated: --|MPX: --"),
    Readout("loudness_mpx_range", "Composite Loudness Range: %.01f LU|MPX LRA: %.01f",
            "Composite Loudness Range: --|MPX LRA: --", kNoRangeLu),
    Readout("loudness_mpx_peak", "Composite True Peak: %.01f dBTP|MPX TP: %.01f",
            "Composite True Peak: --|MPX TP: --")};

// The displays. Bars show the last 0.4 and 3 s, a line the time since the reset.
enum Group : int { kInput = 544702, kComposite };
constexpr int kFullBar = 64000;
constexpr NfMeterRange kRangeLufs{.top = 0, .bottom = -48, .step = 6};

template <auto Point, auto Window>
constexpr NfMeterRow Bar(const char* name, const char* title, int group) {
    return {.name = name,
            .title = title,
            .group = group,
            .items = {{kNfMeterLevel, NfField<Point, Window>},
                      {kNfMeterGradient, NfField<Point, &LoudnessBars::Point::colour>},
                      {kNfMeterPeakLine, NfField<Point, &LoudnessBars::Point::integrated>},
                      {kNfMeterPeakGradient, NfMeterColour::White}}};
}
constexpr NfMeterRow kMeters[] = {
    NfMeterScale("input_range", kInput, kRangeLufs),
    Bar<&LoudnessBars::input, &LoudnessBars::Point::momentary>("input_m", "Input|In", kInput),
    Bar<&LoudnessBars::input, &LoudnessBars::Point::shortTerm>("input_s", "Input|In", kInput),
    NfMeterScale("mpx_range", kComposite, kRangeLufs),
    Bar<&LoudnessBars::composite, &LoudnessBars::Point::momentary>("mpx_m", "Composite|MPX", kComposite),
    Bar<&LoudnessBars::composite, &LoudnessBars::Point::shortTerm>("mpx_s", "Composite|MPX", kComposite),
};

Itu1770Settings MeterSettings(int sampleRate) {
    Itu1770Settings settings{.truePeak = true, .sampleRate = sampleRate, .channels = 2, .samples24 = true};
    settings.windowMs = {};
    settings.windowMs[kShortTerm] = 3000;
    settings.windowMs[kIntegrated] = Itu1770Settings::kGated;
    settings.windowMs[kMomentary] = 400;
    settings.peakDecay.back() = kNeverFalls;
    settings.ringLength = 2;  // only the newest record is read
    return settings;
}

uint16_t BarOf(float lufs) {
    return static_cast<uint16_t>(kFullBar * std::clamp((lufs - kRangeLufs.bottom) / kRangeLufs.span, 0.0F, 1.0F));
}

}  // namespace

// --- Tree ---

void CCorvexLoudness::Declare(CNfBuilder& tree, int sampleRate, CNfAudioSet& composite) {
    CNfTableDeclarer declarer(tree, this);
    const auto add = [&](const NfRow& row) {
        declarer.Declare(row);
        return tree.FindParameterInCurrentCore(row.key);
    };
    const auto open = [&](Point& point, const PointRows& rows) {
        point.meter.Init(MeterSettings(sampleRate));
        tree.MarkNextColumn();
        point.integrated = add(rows.integrated);
        point.range = add(rows.range);
        point.truePeak = add(rows.truePeak);
    };
    declarer.Declare(NfGroup("loudness", "Loudness|Loud"));
    open(input_, kInputRows);
    over_ = add(ReadoutRow("loudness_over", "Input Level: %s|Level: %s", nfstring));
    open(composite_, kCompositeRows);
    declarer.Declare(
        {.key = "loudness_reset", .title = "Reset Loudness|Reset", .control = nfcommand, .type = nfnodata});
    DeclareMeters(tree);
    group = kNfAudioGroupListening;
    ConnectToAudioSet(&composite);
}

void CCorvexLoudness::DeclareMeters(CNfBuilder& tree) {
    auto meters = std::make_unique<CNfVisMeters>(MakeTitle("Loudness|Loud", "loudness"));
    meters->categoryTitle = MakeTitle("Meters", "meters");
    CNfMeterDeclarer(*meters, this, bars_).Declare(kMeters);
    tree.AddVis(std::move(meters));
}

std::vector<CNfParameter*> CCorvexLoudness::GetMainItems() const {
    return {input_.integrated,     input_.range,     input_.truePeak,    over_,
            composite_.integrated, composite_.range, composite_.truePeak};
}

void CCorvexLoudness::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || kind != NfKind::Command) return;
    input_.meter.Reset();
    composite_.meter.Reset();
}

// --- Audio thread ---

void CCorvexLoudness::WatchSource(const int32_t* const* source, int frames) {
    for (int c = 0; c < std::ssize(overs_); ++c) {
        if (overs_[c].Find(source[c], frames)) CItu1770::SetOver(&input_.meter, c, true);
    }
}

void CCorvexLoudness::OnAudio(const int32_t* const* decoded, int channels, int frames) {
    if (compositeLevel_ != 1) {
        for (int c = 0; c < channels; ++c) {
            std::transform(decoded[c], decoded[c] + frames, decoded_[c],
                           [this](int32_t sample) { return static_cast<int32_t>(sample / compositeLevel_); });
        }
        decoded = decoded_.Get();
    }
    composite_.meter.Process(decoded, channels, frames);
}

// --- Readouts ---

void CCorvexLoudness::UpdateStatus(platform::TickMs now) {
    const uint32_t over = input_.meter.GetOverStamp();
    isOver_ = over != 0 && now - over < kOverShownMs;
    over_->SetValueText(this, isOver_ ? "Over" : "OK");
    over_->SetColour(this, isOver_ ? kOverColour : kNfNoColour);
    for (Point* const point : {&input_, &composite_}) {
        const int64_t samples = point->meter.GetSampleCount();
        point->isFed = std::exchange(point->samples, samples) != samples;
        Itu1770MeterData newest;
        point->meter.Read(newest);
        const EbuLraResult& range = newest.loudnessRange;
        point->integrated->SetValueFloat(this, point->meter.GetValue(kIntegrated));
        point->range->SetValueFloat(this, range.valid ? range.range : kNoRangeLu);
        point->truePeak->SetValueFloat(this, std::max(point->meter.GetValue(kHighestPeak), kNothingDb));
    }
}

float CCorvexLoudness::GetCompositeLufs() const {
    return composite_.meter.GetValue(kShortTerm);
}

void CCorvexLoudness::OnMeterRefresh(CNfVisMeters*, int phase) {
    if (phase != 0) return;
    const auto show = [](const Point& point, LoudnessBars::Point& bars) {
        bars.momentary = point.isFed ? BarOf(point.meter.GetValue(kMomentary)) : 0;
        bars.shortTerm = point.isFed ? BarOf(point.meter.GetValue(kShortTerm)) : 0;
        bars.integrated = BarOf(point.meter.GetValue(kIntegrated));
    };
    show(input_, bars_.input);
    show(composite_, bars_.composite);
    bars_.input.colour = isOver_ ? NfMeterColour::Red : NfMeterColour::Amber;
}
