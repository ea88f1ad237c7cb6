#include "corvex/CorvexStatus.h"

#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr platform::TickMs kProgrammeRestMs = 1000, kCompositeRestMs = 3000;
constexpr platform::TickMs kRateWindowMs = 10000;

constexpr NfRow Readout(const char* key, const char* title, int type, float scale = 1) {
    NfRow row = NfLabel(key, title);
    row.type = type;
    row.scale = scale;
    return row;
}

constexpr NfRow MissingCompositeAlarm() {
    NfRow row = Readout("alarm_mpx_output", "MPX Output Missing|No MPX", nfint);
    row.control = nfalarm;
    row.min = 0;
    row.max = 1;
    return row;
}

}  // namespace

void CCorvexStatus::Declare(CNfBuilder& tree) {
    log_.SetLogMgr(GetLogMgr(), "Event");
    static constexpr NfRow kRows[] = {
        NfGroup("status", "Status"),
        Readout("status_composite", "Composite: %s", nfstring),
        Readout("status_mpx_power", "MPX Power: %.01f dBr", nffloat, 10),
        Readout("status_inst_latency", "Latency: %.01f ms", nffloat, 10),
        Readout("status_input_rate", "Sample Rate: %.0f Hz", nfint),
        MissingCompositeAlarm(),
    };
    CNfTableDeclarer(tree, this).Declare(kRows);
    composite_ = tree.FindParameterInCurrentCore("status_composite");
    power_ = tree.FindParameterInCurrentCore("status_mpx_power");
    latency_ = tree.FindParameterInCurrentCore("status_inst_latency");
    rate_ = tree.FindParameterInCurrentCore("status_input_rate");
    alarm_ = tree.FindParameterInCurrentCore("alarm_mpx_output");
}

void CCorvexStatus::Update(const Figures& figures, platform::TickMs now) {
    const bool isMissing = IsCompositeMissing(figures, now);
    if (isMissing && alarm_->GetValue() == 0 && logRation_.Admit(platform::MonotonicUs())) {
        log_.Log(kLogError, "The stereo generator has stopped, the composite is silent");
    }
    alarm_->SetValue(this, isMissing);
    composite_->SetValueText(this, !hasProgramme_ || isMissing ? "Off"
                                   : figures.lateBlocks == 0   ? "OK"
                                                               : FormatString("Late (%i)", figures.lateBlocks));
    power_->SetValueFloat(this, figures.powerDbr);
    latency_->SetValueFloat(this, figures.latencyMs);
    rate_->SetValueFloat(this, MeasureRate(figures.frames, now));
}

// Only while programme arrives, which the generator needs for a moment before it delivers anything.
bool CCorvexStatus::IsCompositeMissing(const Figures& figures, platform::TickMs now) {
    if (std::exchange(frames_, figures.frames) != figures.frames) {
        programmeTime_ = now;
        hasProgramme_ = true;
    }
    if (now - programmeTime_ >= kProgrammeRestMs) hasProgramme_ = false;
    const bool isDelivered = std::exchange(compositeSamples_, figures.compositeSamples) != figures.compositeSamples;
    if (isDelivered || !hasProgramme_) compositeTime_ = now;
    return now - compositeTime_ >= kCompositeRestMs;
}

double CCorvexStatus::MeasureRate(int64_t frames, platform::TickMs now) {
    if (!moments_.empty() && moments_.back().frames == frames) moments_.clear();
    moments_.push_back({frames, now});
    while (now - moments_.front().time > kRateWindowMs) moments_.pop_front();
    const platform::TickMs elapsed = now - moments_.front().time;
    return elapsed == 0 ? 0 : static_cast<double>(frames - moments_.front().frames) * 1000 / elapsed;
}
