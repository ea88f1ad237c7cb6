#include "nfprocbase/status/CpuCoresAltNf.h"

#include <algorithm>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/threads/Thread.h"

namespace {

constexpr uint32_t kSampleIntervalMs = 1000;
constexpr float kScale = 100;  // values are hundredths of a per cent
constexpr uint32_t kRed = 0xFF4040, kYellow = 0xFFFF00;

}  // namespace

CCpuCoresAltNf::CCpuCoresAltNf() : throttle_("CPU Core Pegged", 5, 10000), thread_("CCpuCoresAltNf::thread", this) {}

CCpuCoresAltNf::~CCpuCoresAltNf() {
    Stop();
}

CNfParameter* CCpuCoresAltNf::AddParameter(const std::string& key, const std::string& title) {
    const std::string titleWithLoad = title + ": %.01f %%";
    NfRow row = NfLabel(key.c_str(), titleWithLoad.c_str());
    row.type = nffloat;
    row.scale = kScale;
    return settings_.builder->AddParameter(NfMakeParameter(row, this));
}

bool CCpuCoresAltNf::Init(const CpuCoresSettings& settings) {
    const int count = platform::ProcessorCount();
    if (!settings.builder || count < 1) return false;
    settings_ = settings;
    log_.SetLogMgr(GetLogMgr(), "Event");
    // It waits until the tree is built and loaded. Parameters must not be left behind without it, for they refer to
    // this object.
    loads_.Update();
    if (thread_.Start() != 0) return false;

    highest_ = AddParameter("nt_cpucore_max", "Max");
    lowest_ = AddParameter("nt_cpucore_min", "Min");
    lowest_->Set(NfFlag::BreakAfter);
    const int perColumn = count % 3 == 0 ? 3 : 4;
    for (int i = 0; i < count; ++i) {
        cores_.push_back(AddParameter(FormatString("nt_cpucore_%i", i), FormatString("Core %i", i)));
        if (i > 0 && i % perColumn == 0) cores_.back()->Set(NfFlag::BreakBefore);
    }
    return true;
}

void CCpuCoresAltNf::Wake() {
    thread_.Wake();
}

void CCpuCoresAltNf::Stop() {
    thread_.Stop();
    cores_.clear();
}

void CCpuCoresAltNf::Show(CNfParameter& parameter, float percent) {
    parameter.SetValue(this, static_cast<int32_t>(percent * kScale));
    const auto limit = [percent](int32_t threshold) { return percent >= static_cast<float>(threshold); };
    parameter.SetColour(this, limit(settings_.redThreshold)      ? kRed
                              : limit(settings_.yellowThreshold) ? kYellow
                                                                 : kNfNoColour);
}

void CCpuCoresAltNf::Publish(const std::vector<float>& loads) {
    if (loads.empty()) return;
    for (size_t i = 0; i < std::min(loads.size(), cores_.size()); ++i) Show(*cores_[i], loads[i]);
    Show(*highest_, *std::max_element(loads.begin(), loads.end()));
    Show(*lowest_, *std::min_element(loads.begin(), loads.end()));
}

void CCpuCoresAltNf::ThreadProc(CSimpleThread& thread) {
    while (thread.WaitForStop(kSampleIntervalMs)) {
        if (!isTreeReady_ || !loads_.Update()) continue;
        Publish(loads_.GetCores());
        const std::string pegged = loads_.GetPeggedText();
        if (!pegged.empty()) log_.LogThrottled(throttle_, kLogAlert, "%s", pegged.c_str());
    }
}
