#include "serialcommdev/blocks/VentrixQM424Nf.h"

#include "newframeworklib/params/NfCopyBound.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace serialcommdev {

bool CVentrixQM424Nf::IsEnabled() const {
    return NfCopyBound(settings_).isEnabled;
}

bool CVentrixQM424Nf::Build(CNfBuilder& tree, const QM424Capabilities& capabilities) {
    const QM424Settings settings = NfCopyBound(settings_);
    if (!settings.isEnabled) return true;
    const bool hasQm432 = capabilities.hasQm432 && settings.encoders > 0;
    registers_.qm440Buttons = settings.pollsButtons;

    const CVentrixQM424::Configuration configuration{.link = {.portName = FormatString("COM%i", settings.port),
                                                              .mode = FormatString("%i,n,8,1", settings.baud),
                                                              .hasQm432 = hasQm432,
                                                              .needsFpga = capabilities.hasRegisters,
                                                              .pollsGpio = capabilities.pollsGpio,
                                                              .reversesBacklight = settings.reversesBacklight},
                                                     .qm424 = capabilities.hasRegisters ? &registers_ : nullptr,
                                                     .qm432 = hasQm432 ? &encoders_ : nullptr,
                                                     .callback = this,
                                                     .pollsButtons = settings.pollsButtons,
                                                     .pollsVolume = settings.pollsVolume,
                                                     .pollsPower = capabilities.pollsPower,
                                                     .pollsAesInputs = capabilities.pollsAesInputs,
                                                     .pollsDevice12 = capabilities.pollsDevice12,
                                                     .isVariant = capabilities.isVariant,
                                                     .logsQueries = settings.logsQueries};
    if (!manager_.Start(configuration, error_)) return false;

    DeclareQM424Pages(tree, *this, capabilities, settings, registers_, encoders_);
    queueStatus_ = tree.FindParameterInCurrentCore(kQueueStatusKey);
    cardStatus_ = tree.FindParameterInCurrentCore(kCardStatusKey);
    sdiEmbed_ = tree.FindParameterInCurrentCore(kSdiEmbedKey);
    clockSource_ = tree.FindParameterInCurrentCore(kClockSourceKey);
    metadataState_ = tree.FindParameterInCurrentCore(kMetadataStateKey);
    metadataMode_ = tree.FindParameterInCurrentCore(kMetadataModeKey);
    metadataDialnorm_ = tree.FindParameterInCurrentCore(kMetadataDialnormKey);
    return true;
}

void CVentrixQM424Nf::Maintain(platform::TickMs now) {
    constexpr uint32_t kStatusMs = 1000;
    if (!manager_.IsRunning()) return;
    if (now - statusTime_ >= kStatusMs) {
        statusTime_ = now;
        ShowStatus();
    }
    manager_.Maintain(now);
    if (metadataState_) ShowMetadata();
}

void CVentrixQM424Nf::StopForUpdate() {
    if (!manager_.IsRunning()) return;
    manager_.GetHandler().SetKeepLcdOn(true);
    Stop();
    manager_.SetFpgaLine("Firmware Update");
    ShowStatus();
}

void CVentrixQM424Nf::ShowStatus() {
    const CardStatus status = manager_.GetStatus();
    queueStatus_->SetValue(this, manager_.GetQueueLength());
    cardStatus_->SetValueText(this, status.cardLine + ", " + status.fpgaLine + ", " + status.qm432Line);
}

void CVentrixQM424Nf::ShowMetadata() {
    const ProgramStatus programme = manager_.GetStatus().GetProgram(0);
    metadataState_->SetValueText(this, programme.isPresent ? "OK" : "FAIL");
    metadataMode_->SetValueText(this, programme.GetCodingModeText());
    metadataDialnorm_->SetValueText(this, programme.isPresent ? std::to_string(programme.dialnorm) : "N/A");
}

// Audio can be embedded only in step with the video.
void CVentrixQM424Nf::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    const bool isChange = kind == NfKind::Changed || kind == NfKind::ClientChanged;
    const bool isDue = parameter ? parameter == sdiEmbed_ && isChange : kind == NfKind::Loaded;
    if (isDue && sdiEmbed_ && clockSource_ && sdiEmbed_->GetValue() != 0) clockSource_->SetValue(this, kSdiClockSource);
}

void CVentrixQM424Nf::OnReinit(int tryNumber) {
    if (innerCallback_) innerCallback_->OnReinit(tryNumber);
}

bool CVentrixQM424Nf::OnHandlerEvent(const CardEvent& event) {
    const auto isGood = ReadPowerAnswer(event);
    if (isGood) hasPowerFailed_ = !*isGood;
    return isGood.has_value();
}

void CVentrixQM424Nf::OnFrontPanelBits(uint8_t bits) {
    if (innerCallback_) innerCallback_->OnFrontPanelBits(bits);
}

}  // namespace serialcommdev
