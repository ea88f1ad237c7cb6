#include "corvex/input/HeldSettings.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>
#include <utility>

#include "corvex/input/InputSources.h"
#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr std::string_view kBackupKey = "input_source_backup";

// The fall-back. The switch of the music is not among it: CCorvexInternalPlayback minds it itself, since it is the
// engine that has switched it on. Nor is the primary stream, which is always the programme.
struct HeldRow {
    const char* key;
    const char* off;  // the value that puts nothing on the air
    // The choice that makes its source the programme, of which presets and scripts may say what they like.
    const char* choice = nullptr;
    const char* programme = nullptr;
};
constexpr HeldRow kHeldRows[] = {
    {"input_silence_time", "0"},                               // "Silence Switch-over"
    {"input_auto_internal", "0"},                              // "Play When Input Silent"
    {"input_source_backup", "6"},                              // "Backup Input"
    {"mpx_in1_source", "0", "input_source", "4"},              // what feeds "MPX Input 1"
    {"mpx_in2_source", "0", "input_source", "5"},              // likewise
    {"strm_recv_enable_s2", "0", "strm_recv_enable_s2", "1"},  // "Mode"
    {"strm_recv_url_s2", "", "strm_recv_enable_s2", "1"},      // "URLs"
    {"pb_folder", "", "pb_automatic", "0"},                    // "Folder"; music that is not a stand-in
};
static_assert(kInputOff == 6 && kMpxInput1 == 4 && kMpxInput2 == 5);

constexpr int kLongestText = 32768;  // two lists of addresses, each letter as three

// When the stand-in has died too, another source is better than none. "Off" helps nobody, nor does more patience.
bool MayAct(const HeldRow& row, const std::string& value, CHeldSettings::Air air) {
    const bool helps = value != row.off && row.key != std::string_view("input_silence_time");
    return air == CHeldSettings::kProgramme || (helps && air == CHeldSettings::kNothing);
}

}  // namespace

void CHeldSettings::Declare(CNfBuilder& tree) {
    for (const HeldRow& row : kHeldRows) {
        CNfParameter* const parameter = tree.FindParameterInCurrentCore(row.key);
        if (!parameter) continue;  // without music there is no page for it
        parameters_[row.key] = parameter;
        if (row.choice) choices_[row.key] = tree.FindParameterInCurrentCore(row.choice);
        parameter->SetPresetGate(this);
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

void CHeldSettings::Replace(const std::string& key, const std::optional<std::string>& value) {
    const CGrabSimpleMutex guard(&lock_, "Replace");
    Values values = GetValues();
    values.erase(key);
    if (value) values[key] = *value;
    std::string text;
    for (const auto& [itsKey, itsValue] : values) {
        text += (text.empty() ? "" : " ") + UrlEncode(itsKey) + "=" + UrlEncode(itsValue);
    }
    waiting_->SetValueText(nullptr, text);
}

// --- Presets, scripts and web addresses ---

// Whether the choice has been made that makes its source the programme.
bool CHeldSettings::IsProgramme(const std::string& key, const char* chosen) const {
    const auto choice = choices_.find(key);
    return choice != choices_.end() && choice->second && choice->second->GetValueText() == chosen;
}

bool CHeldSettings::MustWait(const CNfParameter& parameter, const std::string& value) const {
    const HeldRow& row = *std::ranges::find(kHeldRows, parameter.key, &HeldRow::key);
    const std::string inUse = parameter.GetValueText();
    const bool makesIt = row.choice && row.choice == parameter.key && value == row.programme;
    const bool isFree = makesIt || IsProgramme(row.key, row.programme) || MayAct(row, value, getAir_());
    return value != inUse && inUse != row.off && !isFree;
}

void CHeldSettings::Hear(CNfParameter& parameter, const std::string& value, bool mustWait) {
    Replace(parameter.key, mustWait ? std::optional(value) : std::nullopt);
}

std::optional<std::string> CHeldSettings::GetWaitingOrder(const CNfParameter& parameter) const {
    const Values values = GetValues();
    const auto kept = values.find(parameter.key);
    return kept == values.end() ? std::nullopt : std::optional(kept->second);
}

// --- The programme is back ---

bool CHeldSettings::OnSecond(bool isProgrammeBack) {
    const Air present = getAir_(), air = present == kProgramme && !isProgrammeBack ? kStandIn : present;
    for (const HeldRow& row : kHeldRows) {
        const CGrabSimpleMutex guard(&lock_, "OnSecond");  // the last word counts, also one that comes just now
        const Values values = GetValues();
        const auto entry = values.find(row.key);
        const bool isProgramme = IsProgramme(row.key, row.programme);
        if (entry == values.end() || !(isProgramme || MayAct(row, entry->second, air))) continue;

        const std::string& value = entry->second;
        CNfParameter& parameter = *parameters_.at(row.key);
        if (air == kNothing && !isProgramme) {
            // What is in use may only be late: an input has to sound before it takes its place, a server is tried too.
            if (row.key == kBackupKey && !isRowHeard_(std::atoi(value.c_str()))) continue;
            if (parameter.HoldsText()) {
                const std::string inUse = parameter.GetValueText();
                if (!inUse.starts_with(value + " ")) parameter.SetFromFile(nullptr, value + " " + inUse);
                continue;
            }
        }
        Replace(row.key, std::nullopt);
        if (value.empty() || parameter.Understands(value)) parameter.SetFromFile(nullptr, value);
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
