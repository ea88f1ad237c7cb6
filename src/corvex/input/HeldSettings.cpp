#include "corvex/input/HeldSettings.h"

#include <algorithm>
#include <sstream>
#include <utility>

#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

enum class StandIn { Any, BackupInput, MpxInput1, MpxInput2, PrimaryStream, SecondaryStream, Music };

// What each stand-in lives by. The switch of the music is not among them: CCorvexInternalPlayback minds it itself,
// since it is the engine that has switched it on.
struct HeldRow {
    StandIn standIn;
    const char* key;
    const char* off;                  // the value that puts nothing on the air
    const char* programme = nullptr;  // the one that makes the source the programme: it would wait for itself
    const char* standby = nullptr;    // the one that lets it stand in
};
constexpr HeldRow kHeldRows[] = {
    {StandIn::Any, "input_silence_time", "0"},                         // "Silence Switch-over"
    {StandIn::Any, "input_auto_internal", "0"},                        // "Play When Input Silent"
    {StandIn::BackupInput, "input_source_backup", "6"},                // "Backup Input"
    {StandIn::MpxInput1, "mpx_in1_source", "0"},                       // what feeds it
    {StandIn::MpxInput2, "mpx_in2_source", "0"},                       // likewise
    {StandIn::PrimaryStream, "strm_recv_enable", "0", "1"},            // "Enable"
    {StandIn::PrimaryStream, "strm_recv_url", ""},                     // "URLs"
    {StandIn::SecondaryStream, "strm_recv_enable_s2", "0", "1", "2"},  // "Mode"
    {StandIn::SecondaryStream, "strm_recv_url_s2", ""},                // "URLs"
    {StandIn::Music, "pb_folder", ""},                                 // "Folder"
};
static_assert(kInputOff == 6);

constexpr int kLongestText = 32768;  // two lists of addresses, each letter as three

using OnAir = CHeldSettings::OnAir;

// A standby stream steps in for the primary one before there is an alarm.
bool HasStandIn(const OnAir& onAir) {
    return onAir.state != CSilenceRule::kMain || (onAir.isStandby && onAir.layer == kSecondaryStream);
}

bool Lives(StandIn standIn, const OnAir& onAir) {
    const bool isBackup = onAir.state == CSilenceRule::kBackup;
    switch (standIn) {
        case StandIn::BackupInput:
            return isBackup;
        case StandIn::MpxInput1:
            return isBackup && (onAir.row == kMpxInput1 || onAir.backup == kMpxInput1);
        case StandIn::MpxInput2:
            return isBackup && (onAir.row == kMpxInput2 || onAir.backup == kMpxInput2);
        case StandIn::PrimaryStream:
            return HasStandIn(onAir) && onAir.layer == kPrimaryStream;
        case StandIn::SecondaryStream:
            return onAir.state == CSilenceRule::kStream || (HasStandIn(onAir) && onAir.layer == kSecondaryStream);
        case StandIn::Music:
            return onAir.state == CSilenceRule::kPlayback;
        default:
            return HasStandIn(onAir);
    }
}

// When the stand-in has died too, another source is better than none. "Off" helps nobody, nor does more patience.
bool MayAct(const HeldRow& row, const std::string& value, const OnAir& onAir) {
    const bool helps = row.standIn != StandIn::Any && value != row.off;
    return !HasStandIn(onAir) || (helps && onAir.isSilent && onAir.state == CSilenceRule::kSilent);
}

bool MustWait(const HeldRow& row, const std::string& inUse, const std::string& value, const OnAir& onAir) {
    const bool adds = inUse == row.off || (row.programme && value == row.programme);
    return value != inUse && !adds && Lives(row.standIn, onAir) && !MayAct(row, value, onAir);
}

}  // namespace

void CHeldSettings::Declare(CNfBuilder& tree) {
    for (const HeldRow& row : kHeldRows) {
        CNfParameter* const parameter = tree.FindParameterInCurrentCore(row.key);
        if (!parameter) continue;  // without music there is no page for it
        parameters_[row.key] = parameter;
        parameter->SetPresetGate(this);
        parameter->AddCallback(this);
    }
    auto text = NfMakeParameter({.key = "input_preset_waits",
                                 .control = nfedit,
                                 .type = nfstring,
                                 .set = NfFlag::xPreset | NfFlag::NoModified | NfFlag::WebHidden | NfFlag::Volatile,
                                 .clear = NfFlag::Visible,
                                 .maxText = kLongestText});
    text->userMask = 0;
    NfMarkSecret(*text, NfSecret::Word);  // addresses may hold a login
    waiting_ = tree.AddParameter(std::move(text));
}

// --- What waits ---

// Somebody may have edited the file: what is no setting of the table is passed over.
CHeldSettings::Values CHeldSettings::GetValues() const {
    Values values;
    std::istringstream entries(waiting_->GetValueText());
    for (std::string entry; entries >> entry;) {
        const size_t equals = std::min(entry.find('='), entry.size() - 1);
        const std::string key = UrlDecode(entry.substr(0, equals));
        if (parameters_.contains(key)) values[key] = UrlDecode(entry.substr(equals + 1));
    }
    return values;
}

bool CHeldSettings::Replace(const std::string& key, const std::optional<std::string>& value) {
    const CGrabSimpleMutex guard(&lock_, "Replace");
    Values values = GetValues();
    const bool wasThere = values.erase(key) > 0;
    if (value) values[key] = *value;
    std::string text;
    for (const auto& [itsKey, itsValue] : values) {
        text += (text.empty() ? "" : " ") + UrlEncode(itsKey) + "=" + UrlEncode(itsValue);
    }
    waiting_->SetValueText(nullptr, text);
    return wasThere;
}

// --- Presets, scripts and web addresses ---

bool CHeldSettings::KeepForLater(CNfParameter& parameter, const std::string& value) {
    const auto row = std::ranges::find(kHeldRows, parameter.key, &HeldRow::key);
    const std::string inUse = parameter.GetValueText();
    const OnAir onAir = getOnAir_();
    const bool mustWait = MustWait(*row, inUse, value, onAir);
    const bool hasWaited = Replace(parameter.key, mustWait ? std::optional(value) : std::nullopt);
    // Made the programme and switched off within a second, it goes on standing in.
    const bool wasProgramme = row->standby && inUse == row->programme && onAir.state == CSilenceRule::kStream;
    if (mustWait && wasProgramme) parameter.SetFromFile(this, row->standby);
    return mustWait || (hasWaited && value == inUse);
}

bool CHeldSettings::MaySetUnattended(CNfParameter& parameter, int32_t raw) {
    if (parameter.key == "input_silence_time" && raw != 0) {  // less or more patience takes nothing off the air
        (void)Replace(parameter.key, std::nullopt);
        return true;
    }
    // As around any change: "Recall Backup" takes this one back too, and the preset's name gets its mark.
    const bool isNew = raw != parameter.GetValue();
    if (isNew) parameter.GetTree()->BeforeClientChange(&parameter, nullptr, NF_UNATTENDED);
    if (!KeepForLater(parameter, std::to_string(raw))) return true;
    if (isNew) parameter.GetTree()->AfterChange(&parameter, parameter.GetOwner(), NfKind::ClientChanged);
    parameter.SetModified(nullptr, raw != parameter.GetStoredValue());
    return false;
}

std::optional<std::string> CHeldSettings::GetKept(const CNfParameter& parameter) const {
    const Values values = GetValues();
    const auto kept = values.find(parameter.key);
    return kept == values.end() ? std::nullopt : std::optional(kept->second);
}

void CHeldSettings::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (parameter && kind == NfKind::ClientChanged) (void)Replace(parameter->key, std::nullopt);
}

// --- The programme is back ---

bool CHeldSettings::OnSecond() {
    const Values values = GetValues();
    const OnAir onAir = getOnAir_();
    if (onAir.isStarting) return false;  // nobody knows yet what will stand in
    for (const HeldRow& row : kHeldRows) {
        const auto entry = values.find(row.key);
        if (entry == values.end() || !MayAct(row, entry->second, onAir)) continue;
        const auto& [key, value] = *entry;
        CNfParameter& parameter = *parameters_.at(key);
        const bool isBent = !value.empty() && !parameter.Understands(value);
        const bool isAddress = !*row.off && row.standIn != StandIn::Music;
        if (isAddress && HasStandIn(onAir)) {  // the old server may only be late, so both are tried until then
            const std::string inUse = parameter.GetValueText();
            if (!inUse.starts_with(value + " ")) parameter.SetFromFile(this, value + " " + inUse);
            continue;
        }
        if (Replace(key, std::nullopt) && !isBent) parameter.SetFromFile(this, value);
    }
    const std::string now = waiting_->GetValueText();
    return std::exchange(seen_, now) != now;
}

std::string CHeldSettings::Describe() const {
    std::string text;
    for (const auto& [key, value] : GetValues()) {
        CStringAbbr title;
        const CNfParameter& parameter = *parameters_.at(key);
        parameter.GetTitleWithoutValue(title);
        text +=
            (text.empty() ? "" : ", ") + parameter.groupTitle.first.GetLongestText() + ": " + title.GetLongestText();
    }
    return text;
}
