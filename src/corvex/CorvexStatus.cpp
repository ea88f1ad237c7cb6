#include "corvex/CorvexStatus.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr platform::TickMs kStandstillMs = 3000;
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
    const bool hasProgramme = programme_.IsMoving(figures.frames, now);
    const bool hasComposite = generator_.IsMoving(figures.compositeSamples, now);
    composite_->SetValueText(this, !hasProgramme || !hasComposite ? "Off"
                                   : figures.lateBlocks == 0      ? "OK"
                                                                  : FormatString("Late (%i)", figures.lateBlocks));
    alarm_->SetValue(this, hasProgramme && !hasComposite);
    power_->SetValueFloat(this, figures.powerDbr);
    latency_->SetValueFloat(this, figures.latencyMs);
    rate_->SetValueFloat(this, MeasureRate(figures.frames, now));
}

// Counts as moving until it has stood still for a while.
bool CCorvexStatus::CProgress::IsMoving(int64_t count, platform::TickMs now) {
    if (count != count_) {
        count_ = count;
        lastChange_ = now;
        hasMoved_ = true;
    }
    if (now - lastChange_ >= kStandstillMs) hasMoved_ = false;
    return hasMoved_;
}

double CCorvexStatus::MeasureRate(int64_t frames, platform::TickMs now) {
    if (!moments_.empty() && moments_.back().frames == frames) moments_.clear();
    moments_.push_back({frames, now});
    while (now - moments_.front().time > kRateWindowMs) moments_.pop_front();
    const platform::TickMs elapsed = now - moments_.front().time;
    return elapsed == 0 ? 0 : static_cast<double>(frames - moments_.front().frames) * 1000 / elapsed;
}
