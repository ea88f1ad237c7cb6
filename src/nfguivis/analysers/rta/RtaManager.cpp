#include "nfguivis/analysers/rta/RtaManager.h"

#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfguivis/analysers/rta/RTA.h"

namespace nfgui {
namespace {

std::atomic<bool> isLightMode{false};

}  // namespace

CRtaManager::CRtaManager()
    : feed_("CRtaManager::thread", [this](std::span<const int32_t> samples) { Analyse(samples); }) {}

CRtaManager::~CRtaManager() = default;

void CRtaManager::InitLightMode(std::string_view commandLine) {
    isLightMode = HasOption(commandLine, "rta_light_mode");
}

void CRtaManager::Configure(const RtaSettings& settings) {
    meters_.Layout(settings);
    feed_.SetSampleRate(settings.sampleRate);
    const CGrabSimpleMutex guard(&lock_, "Configure");
    if (!rta_ || settings.resolution != settings_.resolution || settings.sampleRate != settings_.sampleRate) {
        rta_ = std::make_unique<CRTA>(settings.resolution, settings.sampleRate, isLightMode);
    }
    rta_->SetAverages(settings.averages);
    settings_ = settings;
    hasNews_ = true;
}

void CRtaManager::Reset() {
    const CGrabSimpleMutex guard(&lock_, "Reset");
    rta_.reset();
}

void CRtaManager::Analyse(std::span<const int32_t> samples) {
    const CGrabSimpleMutex guard(&lock_, "Analyse");
    if (!rta_) return;
    const int64_t frames = rta_->GetFrameCount();
    rta_->AddSamples(samples);
    if (rta_->GetFrameCount() != frames) hasNews_ = true;
}

void CRtaManager::Paint(CBitmapDC& target) {
    std::vector<float> levels;
    {
        const CGrabSimpleMutex guard(&lock_, "Paint");
        hasNews_ = false;
        if (rta_) levels = rta_->GetLevels();
    }
    meters_.Paint(target, levels);
}

}  // namespace nfgui
