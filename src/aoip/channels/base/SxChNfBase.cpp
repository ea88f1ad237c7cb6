#include "aoip/channels/base/SxChNfBase.h"

#include <cmath>

#include "aoip/wire/Sdp.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "platform/text/TextCodec.h"

namespace aoip {

void CSxChNfBase::InitBase(const SxManagerSettings& settings) {
    manager_ = settings;
    sampleRate_ = sampleRateOverride != 0 ? sampleRateOverride : settings.sampleRate;
    ConfigureGainAndPeak();
}

std::string CSxChNfBase::GetTextOrTitle(const CNfParameter& edit, size_t length) const {
    const std::string text = platform::TextInWindows1252(edit.GetValueText());
    return (text.empty() ? title.first.GetByLength(static_cast<int>(length)) : text).substr(0, length);
}

bool CSxChNfBase::SetGainDb(float db) {
    if (!gainEnabled || !gain_) return CSxChBase::SetGainDb(db);
    gain_->SetValueFloat(nullptr, db);
    return true;
}

// --- Declaring ---

void CSxChNfBase::CreateSummary(CNfBuilder& tree) {
    if (isFirstInRow) tree.MarkNextColumn();
    summary_ = CChannelPage(tree, this, key + keySuffix).Add(LabelRow("_summary", "sx_status"));
}

CChannelPage CSxChNfBase::OpenPage() {
    manager_.tree->SetGroupTitle(GetShortTitle(), key.c_str());
    const CChannelPage page(*manager_.tree, this, key, &grayList);
    status_ = page.Add(LabelRow("_ch_status", "sx_status"));
    return page;
}

void CSxChNfBase::CreateStatistics(const CChannelPage& page, size_t lines) {
    const NfRow row = LabelRow("_ch_status{i}", IsInput() ? "sx_recv_statistics" : "sx_send_statistics");
    while (lines_.size() < lines) lines_.push_back(page.Add(row, static_cast<int>(lines_.size())));
}

void CSxChNfBase::CreateChannelEdit(const CChannelPage& page, int editStyle, int length) {
    page.Add(CommandRow("_reset_stats", "Reset Statistics|Reset Stats", kResetId, "sx_reset_stats"));
    channel_ = page.Add({.key = "_channel",
                         .title = "Channel|Ch",
                         .control = nftext,
                         .type = nfstring,
                         .clear = NfFlag::Visible,
                         .id = kChannelId,
                         .maxText = length});
    NfRow edit = TextRow("_ch_edit", "Channel|Ch", length, IsInput() ? "sx_recv_channel" : "sx_send_channel");
    edit.set = kNotKept | NfFlag::BreakBefore;
    edit.editStyle = editStyle;
    edit_ = page.Add(edit);
    for (CNfParameter* const text : {channel_, edit_}) text->isOpenText = NamesOnlyGroups;
}

void CSxChNfBase::CreateTake(const CChannelPage& page) {
    std::unique_ptr<CNfParameter> take = page.Make(CommandRow("_take", "Take", kTakeId, "sx_take"));
    std::unique_ptr<CNfParameter> clear = page.Make(CommandRow("_take_or_clear", "Take Or Clear", kTakeOrClearId));
    take->optionText = clear->optionText = "channel_number";
    take->confirmMode = manager_.confirmsTake ? kNfConfirmAlways : 0;
    take->confirmText = manager_.takeConfirmText;
    clear->Set(NfFlag::Visible, false);
    for (CNfParameter* const command : {take.get(), clear.get()}) command->isOpenText = NamesOnlyGroups;
    page.Add(std::move(take));
    page.Add(std::move(clear));
}

void CSxChNfBase::CreateGainParameter(const CChannelPage& page) {
    if (!hasGainParameter) return;
    gain_ = page.Add({.key = "_gain_db",
                      .title = "Gain: %+.01f dB",
                      .type = nffloat,
                      .min = -240,
                      .max = 240,
                      .scale = 10,
                      .set = savesGain ? CNfFlagSet() : kNotKept,
                      .id = kGainId,
                      .atValue = {"Gain: 0.0 dB", 0}});
}

NfRow CSxChNfBase::FifoRow(const char* key, int min, int max, int initial, int id) {
    constexpr int kDoublesEveryTenSteps = 84;
    return {.key = key,
            .title = "Fifo Buffer: %f ms|Buf: %f ms",
            .min = min,
            .max = max,
            .curve = kDoublesEveryTenSteps,
            .value = initial,
            .helpId = "sx_fifo",
            .id = id};
}

CNfParameter* CSxChNfBase::AddFifo(const CChannelPage& page, const NfRow& row) {
    std::unique_ptr<CNfParameter> fifo = page.Make(row);
    fifo->curveArg = 2;  // decimals
    return page.Add(std::move(fifo));
}

int CSxChNfBase::GetFifoSamples(const CNfParameter& fifo) {
    return static_cast<int>(fifo.GetDisplayValue() * kMediaSamplesPerMs);
}

// --- Changes ---

void CSxChNfBase::NfParameterCallback(CNfParameterCallback* /*source*/, CNfParameter* parameter, int notice,
                                      void* data) {
    if (!parameter) return;
    const int id = parameter->callbackId;
    if (notice == NfKind::Command) {
        if (id == kTakeId || id == kTakeOrClearId) return Take(static_cast<const char*>(data), id == kTakeOrClearId);
        return id == kResetId ? ResetStatistics() : OnCommand(*parameter);
    }
    if (notice != NfKind::Changed && notice != NfKind::ClientChanged && notice != NfKind::Loaded) return;
    if (id == kChannelId) return OnChannelText(notice == NfKind::Loaded);
    if (id == kGainId) return gainAndPeak_.SetGainDb(static_cast<float>(parameter->GetDisplayValue()));
    OnValue(*parameter);
}

// It was loaded, or somebody else has set it: a front panel, a script.
void CSxChNfBase::OnChannelText(bool isLoaded) {
    if (!isLoaded && !isLoaded_) return;
    isLoaded_ = true;
    edit_->SetValueText(this, UnfoldSdp(channel_->GetValueText()));
    isLoaded ? ApplyChannel() : ApplyEdit();
}

std::string CSxChNfBase::NormalisePayload(const std::string& payload) const {
    if (HasOption(payload, "ch")) return GetOptionString(payload, "ch");
    return payload == "0" || ParseSxStreamAddressPair(payload, kind).ip != 0 ? payload : "";
}

void CSxChNfBase::Take(const char* payload, bool clears) {
    const std::string text = NormalisePayload(TrimmedCopy(payload ? payload : ""));
    if (clears || !text.empty()) return Offer(text);
    takeAll ? takeAll() : ApplyEdit();
}

void CSxChNfBase::Offer(const std::string& text) {
    edit_->SetValueText(this, text);
    if (!manager_.confirmsTake) ApplyEdit();
}

// --- Status ---

void CSxChNfBase::ShowStatus(const StatusText& status, const CStringAbbr& summary,
                             const std::vector<StatusText>& lines) {
    Show(*status_, status);
    if (summary_)
        Show(*summary_, {summary.IsEmpty() ? Join(GetShortTitle(), ": ", status.text) : summary, status.colour});
    Show(lines_, lines);
    if (onStatus) onStatus(status);
}

void CSxChNfBase::ShowSwitchedOff() {
    ShowStatus({Variants({"Audio over IP is off", "AoIP off"})}, {}, {});
}

}  // namespace aoip
