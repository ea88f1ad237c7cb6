#include "nfprocbase/cards/NfPbProcessorCard.h"

#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/life/Commands.h"
#include "serialcommdev/blocks/VentrixQM424Nf.h"

namespace {

void EnterOwnInstance(CNfBuilder& tree, const std::string& homeFolder) {
    CNfBuilderContext context = tree.GetContext();
    context.instance++;
    context.core = 0;
    context.listTitle = MakeTitle("QM424|QMK");
    context.instanceTitle = MakeTitle("QM424|QMK", "QMK");
    context.coreTitle = MakeTitle("Processor Card|Card", "card");
    tree.SetContext(context);
    tree.AddPresetManager(std::make_unique<CNfPresetFileManager>(
        MakeTitle("Card Preset", "card_preset"), "amx", "QM424_preset", (homeFolder + "card_presets/").c_str()));
}

}  // namespace

CNfPbProcessorCard::CNfPbProcessorCard(const CNfPbProcess& process) : process_(process) {}

CNfPbProcessorCard::~CNfPbProcessorCard() = default;

void CNfPbProcessorCard::CreateProcessorCard(CNfBuilder& config) {
    card_.reset();
    if (!process_.setup->createQm424Card) return;
    card_ = std::make_unique<serialcommdev::CVentrixQM424Nf>();
    process_.hooks->OnProcessorCardCreated(*card_);
    card_->DeclareConfig(config);
}

void CNfPbProcessorCard::StartProcessorCard(CNfBuilder& tree) {
    if (!card_ || !card_->IsEnabled()) return;
    const CNfProcBaseInitStruct& setup = *process_.setup;
    serialcommdev::QM424Capabilities options{.hasPresetName = !setup.qm424SharedContext,
                                             .hasHardwareIoPage = setup.qm424StartOptionA,
                                             .hasRegisters = setup.qm424StartOptionB};
    process_.hooks->OnProcessorCardOptions(options);
    if (!setup.qm424SharedContext) EnterOwnInstance(tree, process_.homeFolder);
    if (card_->Build(tree, options)) return DeclareBacklight(tree);
    process_.log->Log(kLogError, "%s", card_->GetError().c_str());
}

// A front panel that finds this parameter leaves it to us to darken its screen.
void CNfPbProcessorCard::DeclareBacklight(CNfBuilder& tree) {
    CNfTableDeclarer(tree, this)
        .Declare({.key = "panel_monitor_power_mute",
                  .title = "Display Off",
                  .control = nftoggle,
                  .set = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset,
                  .clear = NfFlag::Visible,
                  .id = NfPbCommand::MonitorPowerMute});
}

void CNfPbProcessorCard::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || (kind != NfKind::Changed && kind != NfKind::ClientChanged)) return;
    const bool isLit = parameter->GetValue() == 0;
    DebugPrintf("Monitor power mute parameter\nbacklight bEnable=%i\n", isLit);
    card_->GetManager().SetLcdOn(isLit);
}

void CNfPbProcessorCard::Maintain() {
    if (card_) card_->Maintain(platform::TickCount());
}

void CNfPbProcessorCard::Stop() {
    if (card_) card_->Stop();
}

void CNfPbProcessorCard::StopForUpdate() {
    if (card_) card_->StopForUpdate();
}

void CNfPbProcessorCard::BypassNow() {
    if (card_) card_->GetManager().GetHandler().BypassNow();
}
